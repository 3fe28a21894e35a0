#include "tools/versionDialog.h"

#include "core/edition.h"
#include "core/files/textFile.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "tools/pythonScript.h"

namespace {

constexpr char kListAddress[] = "https://updates.lumora.example/lumora/updates2020.txt";
constexpr char kReleases[] = "https://forum.lumora.example/cinema4d-releases";
constexpr char kDownloads[] = "https://www.lumora.example/downloads";
constexpr char kNoConnection[] = "connection error!";

// ---- The list

// In single quotes, as a text of the script.
String quote(String text) {
    for (const auto& [from, to] :
         {std::pair<const char*, String>("\\", "\\\\"), {"'", "\\'"}, {"\n", "\\n"}, {"\r", "\\r"}})
        for (Int32 at = text.FindFirst(from); at >= 0; at = text.FindFirst(from, at + to.GetLength()))
            text.Replace(at, 1, to);
    return "'" + text + "'";
}

// Empty: there is no answer. What an earlier check has left does not count. The host stands still meanwhile, so a slow
// server is left alone after three seconds.
String fetchList() {
    const Filename folder = GeGetC4DPath(hostFolder::startupWriteFolder);
    const Filename script = folder + "loader.py", list = folder + "updates2020.txt";
    writeTextFile(list, kNoConnection);
    writeTextFile(script, "import threading\n"
                          "try:\n"
                          "    from urllib.request import urlopen\n"
                          "except ImportError:\n"
                          "    from urllib2 import urlopen\n"
                          "def loader(address, target):\n"
                          "    answers = []\n"
                          "    def ask():\n"
                          "        try:\n"
                          "            answers.append(urlopen(address, timeout=1).read())\n"
                          "        except Exception:\n"
                          "            pass\n"
                          "    asking = threading.Thread(target=ask)\n"
                          "    asking.daemon = True\n"
                          "    asking.start()\n"
                          "    asking.join(3)\n"
                          "    with open(target, 'wb') as file:\n"
                          "        file.write(answers[0] if answers else b'" +
                              String(kNoConnection) +
                              "')\n"
                              "loader(" +
                              quote(kListAddress) + ", " + quote(list.GetString()) + ")\n");
    runPythonFile(script);
    String text;
    if (!readTextFile(list, text) || text == kNoConnection) return {};
    return text;
}

// ---- The page. What the list says is shown as text, and its links must be safe ones.

String escape(const String& text) {
    String safe;
    for (Int32 i = 0; i < text.GetLength(); ++i) {
        const char32_t character = text[i];
        safe += character == '<'   ? String("&lt;")
                : character == '>' ? String("&gt;")
                : character == '&' ? String("&amp;")
                : character == '"' ? String("&quot;")
                                   : String(1, character);
    }
    return safe;
}

// Text that may be bold or slanted, and have line breaks.
String format(const String& text) {
    String safe = escape(text);
    for (const char* tag : {"b", "/b", "i", "/i", "br", "br/"}) {
        const String shown = String("&lt;") + tag + "&gt;", real = String("<") + tag + ">";
        for (Int32 at = safe.FindFirst(shown); at >= 0; at = safe.FindFirst(shown, at))
            safe.Replace(at, shown.GetLength(), real);
    }
    return safe;
}

String link(const String& address, const String& text, const char* attributes = "rel=\"noopener noreferrer\"") {
    if (!address.StartsWith("https://")) return {};
    return "<a style=\"color:#80c080\" href=\"" + escape(address) + "\" " + attributes + " target=\"_self\">" + text +
           "</a><br/>\n";
}

// Empty: nothing newer than this module.
String describeVersion(const String& entry) {
    Int32 end = 0;
    const auto get = [&](const char* name) { return getTagValue(entry, name, end); };
    const String number = get("number"), title = get("title"), page = get("plink");
    if (number.IsEmpty() || number.ToInt32() < kModuleVersion || title == kModuleVersionText) return {};
    String text = "<hr width=\"100%\" size=\"2\" align=\"center\" >\n<h2>Version:" + escape(title) + " [" +
                  escape(get("type")) + "] </h2>\n";
    text +=
        page.IsEmpty() ? link(kReleases, "Cinema 4D plugin releases") : link(page, "Forum link for Cinema 4D plugin");
    text += link(get("slink"), "Forum link for Standalone", "download") + link(kDownloads, "Tavelle downloads section");
    text += "<p style=\"color:#c08080\">Change list</p>\n<ul style=\"list-style-type:square\">\n";
    String changes = get("changes");
    for (Int32 next = 0;; changes = changes.SubStr(next), next = 0) {
        const String feature = getTagValue(changes, "feature", next);
        if (next == 0) break;
        text += "<li>" + format(feature) + "</li>\n";
    }
    return text + "</ul>\n <p style=\"color:#a0a0a0\">" + format(get("notes")) + "\n</p>";
}

constexpr char kHead[] =
    "<!DOCTYPE html>\n<html>\n<head>\n<style>\n"
    "body { background-color: #333333; }\n"
    "h2 { color: #a0ffa0; font-family: verdana; font-size: 12px; }\n"
    "h1 { color: #d0d0d0; font-family: verdana; font-size: 18px; }\n"
    "p { color: white; font-family: verdana; font-size: 12px; }\n"
    "a { color: white; font-family: verdana; font-size: 12px; }\n"
    "li { color: #c0c0c0; font-family: verdana; font-size: 12px; }\n"
    "hr { display: block; margin-top: 0.5em; margin-bottom: 0.5em; margin-left: auto; margin-right: auto; "
    "border-style: inset; border-width: 1px; border-color:#0fa500; } \n"
    "</style>\n<title>Lumora X for Cinema 4d </title>\n</head>\n<body>\n";

String headline(Bool connected, Int32 count) {
    if (!connected) return "<h1>Connection error!</h1>\n";
    if (count == 0)
        return "<p>You are using the latest version of the plugin. There are not any newer versions to download!</p>\n";
    return count == 1 ? "<h1>There is a newer version to update.</h1>\n"
                      : "<h1>There are newer versions to update.</h1>\n";
}

// ---- The window

enum Gadget : Int32 { onStartup = 111, page = 5030, closeButton = 10510 };

void openLink(void* userData, const String& address) {
    const Int32 start = address.FindFirst("https:");
    if (start < 0 || address.Contains("facebook")) return;
    OpenWebAddress(address.SubStr(start));
    constexpr Int32 kStop = 5;
    static_cast<HtmlViewGui*>(userData)->DoAction(kStop, 0);
}

} // namespace

Int32 checkNewVersions(const Filename& report) {
    writeLog(LOG_RENDER, true, "checkNewVersions()\n");
    String list = fetchList(), versions;
    const Bool connected = !list.IsEmpty();
    Int32 count = 0;
    for (Int32 end = 0;; list = list.SubStr(end), end = 0) {
        const String entry = getTagValue(list, "version", end);
        if (end == 0) break;
        const String text = describeVersion(entry);
        if (!text.IsEmpty()) ++count;
        versions += text;
    }
    writeTextFile(report, kHead + headline(connected, count) + versions + "</body>\n</html>\n");
    return count;
}

Bool VersionDialog::CreateLayout() {
    constexpr Int32 kLeastSize = 250, kLocalFile = 1;
    SetTitle("Version Checker - Lumora X For Cinema 4D");
    AddButton(closeButton, layoutFlag::fitWidth, 0, 0, "Close");
    auto* view = static_cast<HtmlViewGui*>(
        AddCustomGui(page, customGui::guiHtmlView, "HTML_WINDOW", layoutFlag::fillBoth, kLeastSize, kLeastSize, {}));
    AddCheckBox(onStartup, layoutFlag::fillWidth, 0, 0, "Check updates on startup");
    SetBool(onStartup, pluginPrefs->checkUpdatesOnStart);
    const Filename report = GeGetC4DPath(hostFolder::startupWriteFolder) + "test.html";
    checkNewVersions(report);
    if (!view) return false;
    view->SetUrl(report.GetString(), kLocalFile);
    view->SetLinkCallback(openLink, view);
    return true;
}

Bool VersionDialog::Command(Int32 id, const BaseContainer&) {
    if (id == closeButton) Close();
    if (id == onStartup) {
        GetBool(onStartup, pluginPrefs->checkUpdatesOnStart);
        writePluginPrefs(*pluginPrefs);
    }
    return true;
}

Bool VersionDialog::AskClose() {
    SpecialEventAdd(privateMessage::versionCheckerClosed);
    return false;
}
