// The scene in the engine's own program.
#include "core/lumoraLive.h"
#include "core/pluginPrefs.h"
#include "lumora.h"
#include "tests/support/host.h"

#include <filesystem>
#include <fstream>

using StandaloneTest = ModuleTest;
namespace fs = std::filesystem;

TEST_F(StandaloneTest, ScenesAreSavedAndOpenedThere) {
    BaseDocument* document = BaseDocument::Alloc();
    document->InsertObject(BaseObject::Alloc(objectType::cube));
    InsertDocument(document);
    SetActiveDocument(document);
    liveController->initLumoraLive();
    const fs::path folder = GeGetC4DPath(hostFolder::preferencesFolder).GetString().ToUtf8();
    const std::string scene = (folder / "room.lms").string(), program = (folder / "lumora").string();

    answerFile(Filename(scene));
    answerYesNo(true);
    liveController->exportStandaloneScene("lms"); // nobody has said where the program is
    ASSERT_TRUE(fs::exists(scene));
    EXPECT_TRUE(outsideCalls().empty());

    std::ofstream(program) << "-";
    pluginPrefs->standalonePath = String(program);
    liveController->editInStandalone(String(scene));
    ASSERT_EQ(outsideCalls().size(), 1u);
    EXPECT_EQ(outsideCalls()[0].file, String(scene));

    ASSERT_TRUE(Lumora::ApiProjectManager::loadProject(scene.c_str()));
    EXPECT_TRUE(Lumora::ApiProjectManager::rootNodeGraph()->findFirstNode(Lumora::NodeType::renderTarget));

    answerFile(Filename((folder / "gone" / "room.lms").string()));
    liveController->exportStandaloneScene("lms");
    EXPECT_FALSE(fs::exists(folder / "gone"));
    EXPECT_EQ(liveController->renderState, stateIdle);
}
