#include "tools/helpDialog.h"

#include "core/dialogs.h"
#include "core/files/textFile.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "gui/helpPage.h"

namespace {

constexpr Int32 kPageView = 5000;
constexpr char kWebFolder[] = "https://help.lumora.example/cinema4d"; // unless the list of topics names another one
enum AddressMode : Int32 { asWritten, fileOrWeb };

} // namespace

// A line for each topic, id and page; what stands before the first comma of the file is the manual's place on the web.
HelpDialog::HelpDialog() {
    String text;
    if (!readTextFile(GeGetPluginPath() + "res" + "help.ini", text)) return;
    webFolder = text.Left(std::max(0, text.FindFirst(",")));
    for (Int32 end = text.FindFirst("\n"); end >= 0; end = text.FindFirst("\n")) {
        const String line = text.Left(end);
        text = text.SubStr(end + 1);
        if (const Int32 comma = line.FindFirst(","); comma >= 0)
            topics.SetString(line.Left(comma).ToInt32(), line.SubStr(comma + 1));
    }
}

Bool HelpDialog::CreateLayout() {
    constexpr Int32 kLeastSize = 250;
    SetTitle("Lumora Help Window");
    return AddCustomGui(kPageView, customGui::guiHtmlView, "HTML_WINDOW", layoutFlag::fillBoth, kLeastSize, kLeastSize,
                        {}) != nullptr;
}

void HelpDialog::openPage(const String& page, const String& webPage) {
    auto* view = FindCustomGui<HtmlViewGui>(kPageView, customGui::guiHtmlView);
    if (!view) return;
    const Filename local = GeGetPluginPath() + "manual" + "html" + page;
    if (page.StartsWith("http"))
        view->SetUrl(page, asWritten);
    else if (!page.IsEmpty() && GeFExist(local))
        view->SetUrl(local.GetString(), fileOrWeb);
    else
        view->SetUrl((webFolder.IsEmpty() ? String(kWebFolder) : webFolder) + "/" +
                         (webPage.IsEmpty() ? page : webPage),
                     fileOrWeb);
}

void HelpDialog::showTopic(Int32 pluginId) {
    const String page = topics.GetString(pluginId);
    logPrint("s1:" + page + "  ID:" + numberText(pluginId));
    openPage(page, page);
}

// What the user works with turns the page while the window is open.
Bool HelpDialog::CoreMessage(Int32 id, const BaseContainer& message) {
    if (id == privateMessage::helpPage)
        if (const String page = getHelpPage(UInt64(GetCoreValue(message, 1))); !page.IsEmpty()) openPage(page, page);
    return GeDialog::CoreMessage(id, message);
}

Bool HelpDialog::AskClose() {
    SpecialEventAdd(privateMessage::helpClosed);
    return false;
}

void showHelpPage(const String& page, const String& webPage) {
    if (openWindow(helpWindow) && !page.IsEmpty()) helpDlg->openPage(page, webPage);
}
void showHelpTopic(Int32 pluginId) {
    if (openWindow(helpWindow)) helpDlg->showTopic(pluginId);
}
