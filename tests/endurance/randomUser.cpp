// Somebody who tries everything, anywhere, in any order, while the scene renders: the program goes on.
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/rendering/pictureViewer.h"
#include "platform/host/steps.h"
#include "platform/host/windows/gadget.h"
#include "tests/endurance/damage.h"
#include "tests/support/host.h"

#include <filesystem>
#include <iostream>

namespace {

class RandomUser : public ModuleTest, public testing::WithParamInterface<int> {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        std::filesystem::copy(LUMORA_EXAMPLES, home.path + "/examples", std::filesystem::copy_options::recursive);
        openExample();
        std::filesystem::current_path(home.path); // for files without a folder
        for (const Registration& each : registrations())
            if (findCommand(each.id)) commands.push_back(each.id);
        answerModal([this](GeDialog&) {
            for (int i = pick(6); i > 0; --i) useWindow();
        });
    }

    void openExample() { openFile(home.path + "/examples/materials.c4d"); }

    // Pasting can double a scene each time, and all pictures of final frames are kept: who has too much begins anew.
    void tidyUp() {
        if (viewerPictures().size() > 20) clearPictureViewer();
        int objects = 0, documents = 0;
        for (BaseDocument* document = GetFirstDocument(); document; document = document->GetNext(), ++documents)
            for (BaseObject* top = document->GetFirstObject(); top; top = top->GetNext())
                forEachNode(top, [&](BaseList2D*) { ++objects; });
        if (objects < 300 && documents < 10) return;
        std::cout << "tidy up " << objects << " objects in " << documents << " documents" << std::endl;
        while (BaseDocument* document = GetFirstDocument()) CloseDocument(document);
        openExample();
    }

    int pick(std::size_t count) { return int(random() % std::max<std::size_t>(count, 1)); } // also of none
    template <class T>
    const T& oneOf(const std::vector<T>& all) {
        return all[std::size_t(pick(all.size()))];
    }
    std::string place(const Gadget& gadget) {
        return std::to_string(pick(std::size_t(gadget.place.width))) + "," +
               std::to_string(pick(std::size_t(gadget.place.height)));
    }

    void act(const std::string& step) {
        std::cout << step << std::endl; // the last ones before a crash tell how to get there
        const std::size_t asked = askedQuestions().size();
        std::string error; // much is refused
        user.act(step, error);
        const std::vector<Question> questions = askedQuestions();
        if (questions.size() == asked || questions.back().kind != Question::popupMenu || questions.back().chosen)
            return;
        std::vector<Int32> entries; // the same again, with an answer
        collect(readMenu(questions.back().entries), entries);
        if (entries.empty()) return;
        act("answer popup " + std::to_string(oneOf(entries)));
        user.act(step, error);
    }

    static void collect(const MenuEntry& menu, std::vector<Int32>& ids) {
        for (const MenuEntry& each : menu.entries) {
            if (each.kind == MenuEntry::entry && each.enabled) ids.push_back(each.id);
            collect(each, ids);
        }
    }

    void useWindow() {
        const auto windows = stackedWindows();
        if (windows.empty()) return;
        const Window& window = pick(3) ? *windows.back() : *oneOf(windows);
        std::vector<Gadget*> gadgets;
        forEachGadget(window.layout->root, [&](Gadget& gadget) {
            if (gadget.isShown() && gadget.kind > Gadget::staticText && gadget.kind != Gadget::separator)
                gadgets.push_back(&gadget);
        });
        std::vector<Int32> entries;
        collect(readMenu(window.menu), entries);
        if (!entries.empty() && pick(4) == 0) return act("menu " + std::to_string(oneOf(entries)));
        if (gadgets.empty()) return;
        const Gadget& gadget = *oneOf(gadgets);
        const std::string id = std::to_string(gadget.id);
        if (gadget.area) {
            const char* const keys[] = {"", "", "shift ", "ctrl ", "alt "};
            const std::string key = keys[pick(std::size(keys))];
            switch (pick(6)) {
            case 0:
                return act("right " + id + " " + place(gadget));
            case 1:
                return act("double " + key + id + " " + place(gadget));
            case 2:
                return act("wheel " + key + id + " " + place(gadget) + (pick(2) ? " 3" : " -2"));
            case 3:
                return act("drag " + id + " " + key + place(gadget) + " " + place(gadget) + " 50 " + place(gadget));
            default:
                return act("click " + key + id + " " + place(gadget));
            }
        }
        constexpr const char* kTexts[] = {"0", "-1", "1e9", "Ähnlich", "", "../x", "0.5"};
        const std::string text = kTexts[pick(std::size(kTexts))];
        if (gadget.kind == Gadget::comboBox && !gadget.choices.empty())
            return act("choose " + id + " " + std::to_string(oneOf(gadget.choices).id));
        if (gadget.kind == Gadget::editText || gadget.kind == Gadget::multiLineText)
            return act("type " + id + " \"" + text + "\"");
        if (gadget.isNumber()) return act("enter " + id + " " + (text.empty() ? "7" : text));
        if (gadget.kind == Gadget::colorField) return act("enter " + id + " 0.2,0.4,1");
        act("click " + id);
    }

    void doSomething() {
        constexpr const char* kSteps[] = {
            "key ctrl Z", "key ctrl Y",      "key delete",   "key escape", "key enter",    "key A",
            "key ctrl C", "key ctrl V",      "key ctrl A",   "wait 30",    "close",        "answer yes",
            "answer no",  "answer name New", "size 300 200", "wait 5",     "size 900 700", "answer color 1,0,0"};
        switch (pick(20)) {
        case 0: {
            const Int32 command = oneOf(commands);
            std::cout << "command " << command << std::endl;
            CallCommand(command);
            bench::settle();
            return;
        }
        case 1:
        case 2:
            return act(kSteps[pick(std::size(kSteps))]);
        case 3: {
            std::vector<BaseList2D*> nodes;
            for (BaseMaterial* each = GetActiveDocument()->GetFirstMaterial(); each; each = each->GetNext())
                nodes.push_back(each);
            for (BaseObject* each = GetActiveDocument()->GetFirstObject(); each; each = each->GetNext())
                nodes.push_back(each);
            if (!nodes.empty()) act("select \"" + std::string(oneOf(nodes)->GetName().ToUtf8()) + "\"");
            return;
        }
        case 4:
            answerFile(Filename(home.path + "/" + (pick(2) ? "new.png" : "new.ivex")));
            return;
        default:
            return useWindow();
        }
    }

    std::mt19937 random{UInt32(GetParam())};
    bench::User user;
    std::vector<Int32> commands;
};

} // namespace

TEST_P(RandomUser, EndsNothing) {
    constexpr Int32 kViewer = 1029499, kSteps = 100;
    constexpr Float64 kLong = 60000; // ms; he may have begun something that takes its time
    CallCommand(kViewer);
    act("click \"Send Scene\"");
    const Float64 end = GeGetMilliSeconds() + kLong * enduranceFactor();
    for (int i = 0; i < kSteps * enduranceFactor() && GeGetMilliSeconds() < end; ++i) {
        doSomething();
        tidyUp();
    }
}
INSTANTIATE_TEST_SUITE_P(Seeds, RandomUser, testing::Range(0, 8));
