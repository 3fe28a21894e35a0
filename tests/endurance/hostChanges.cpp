// What host and live render do on the way from the scene to its picture.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/messages.h"
#include "platform/host/testing.h"
#include "scene/mainGroup.h"
#include "tests/endurance/neutralChanges.h"
#include "tests/live/engineDescription.h"
#include "tests/support/renderData.h"
#include "viewer/imageSize.h"

#include <filesystem>

namespace {

void openAgain(OpenScene& scene, const std::string& path) {
    if (!SaveDocument(scene.document, Filename(path))) throw std::runtime_error("not saved");
    CloseDocument(scene.document);
    if (!LoadFile(Filename(path))) throw std::runtime_error("not opened");
    scene.document = GetActiveDocument();
}

// Into another folder, with its images; the old one is gone.
Bool saveElsewhere(OpenScene& scene) {
    const std::string folder = std::filesystem::path(scene.folder).parent_path() / "elsewhere";
    std::filesystem::create_directories(folder);
    std::filesystem::rename(scene.folder + "/tex", folder + "/tex");
    std::filesystem::remove_all(scene.folder);
    openAgain(scene, folder + "/scene.c4d");
    return true;
}

// By "Save project", which brings all files along. It is opened on another machine, where nothing else is.
Bool saveWholeProject(OpenScene& scene) {
    const std::filesystem::path home = std::filesystem::path(scene.folder).parent_path();
    answerFile(Filename((home / "project.c4d").string()));
    saveProject();
    CloseDocument(GetActiveDocument());
    std::filesystem::remove_all(scene.folder);
    std::filesystem::rename(home / "project", home / "other");
    if (!LoadFile(Filename((home / "other/project.c4d").string()))) throw std::runtime_error("no project");
    scene.document = GetActiveDocument();
    return true;
}

// Its files were chosen on another machine, and now lie beside it. The live render has found them before.
Bool chooseElsewhere(OpenScene& scene) {
    const auto isBare = [](const Filename& file) { return !file.IsEmpty() && file.GetDirectory().IsEmpty(); };
    const Filename elsewhere("/home/anna/film");
    Bool any = false;
    for (BaseList2D* node : allNodes(*scene.document)) {
        const BaseContainer values = node->GetData();
        for (Int32 i = 0; i < values.GetCount(); ++i) {
            const Int32 id = values.GetIndexId(i), type = values.GetIndexData(i)->GetType();
            const Filename file =
                type == dataType::typeFilename ? values.GetFilename(id) : Filename(values.GetString(id));
            const Bool isImage = node->GetType() == pluginId::ImageTexture && id == nodes::imageTexture::fileText;
            if (!isBare(file) || (type != dataType::typeFilename && !isImage)) continue;
            node->SetParameter(id, isImage ? GeData((elsewhere + file).GetString()) : GeData(elsewhere + file));
            any = true;
        }
    }
    startLiveRender();
    followEdits();
    return any;
}

// All but the camera, into another document.
Bool paste(OpenScene& scene) {
    auto* other = static_cast<BaseDocument*>(scene.document->GetClone());
    for (BaseObject* object : listFrom(other->GetFirstObject()))
        if (object->GetType() != objectType::camera) BaseList2D::Free(object);
    for (BaseMaterial* material : listFrom(other->GetFirstMaterial())) BaseList2D::Free(material);
    const AutoFree<AtomArray> copied(AtomArray::Alloc());
    for (BaseObject* object : listFrom(scene.document->GetFirstObject()))
        if (object->GetType() != objectType::camera) copied->Append(object);
    copyNodes(scene.document, *copied);
    SetActiveDocument(other);
    CloseDocument(std::exchange(scene.document, other));
    return pasteNodes(other);
}

// Each object and material is deleted and comes back.
Bool deleteAndUndo(OpenScene& scene, const std::function<void()>& after) {
    std::vector<BaseList2D*> nodes;
    for (BaseObject* object : listFrom(scene.document->GetFirstObject())) nodes.push_back(object);
    for (BaseMaterial* material : listFrom(scene.document->GetFirstMaterial())) nodes.push_back(material);
    for (BaseList2D* node : nodes) {
        scene.document->StartUndo();
        scene.document->AddUndo(undo::UNDOTYPE_DELETE, node);
        node->Remove();
        scene.document->EndUndo();
        after();
        scene.document->DoUndo();
        after();
    }
    return true;
}

// ---- Any edits beside the live render

// Moves, hides or deletes an object, gives any node other values, undoes and redoes.
std::string editAtRandom(OpenScene& scene) {
    BaseDocument& document = *scene.document;
    RandomScene& random = scene.random;
    std::vector<BaseList2D*> nodes = allNodes(document);
    if (random.chance(0.5)) std::erase_if(nodes, [](BaseList2D* node) { return !dynamic_cast<BaseObject*>(node); });
    if (nodes.empty()) return document.DoUndo() ? "undo, " : "";
    BaseList2D* node = random.one(nodes);
    const std::string name = " " + std::string(node->GetName().ToUtf8()) + ", ";
    const std::size_t kind = random.pick(10);
    if (kind == 0) return document.DoUndo() ? "undo, " : "";
    if (kind == 1) return document.DoRedo() ? "redo, " : "";
    auto* object = dynamic_cast<BaseObject*>(node);
    document.StartUndo();
    const char* done = "deal";
    if (kind == 2 && (object || dynamic_cast<BaseTag*>(node))) {
        document.AddUndo(undo::UNDOTYPE_DELETE, node);
        node->Remove();
        done = "delete";
    } else {
        document.AddUndo(undo::UNDOTYPE_CHANGE, node);
        if (object && kind == 3) {
            object->SetRenderMode(Int32(random.pick(3)));
            done = "hide or show";
        } else if (object && kind < 7) {
            object->SetRelPos(object->GetRelPos() + Vector(random.between(-30, 30), random.between(-30, 30), 0));
            done = "move";
        } else if (kind < 6 && isAnyOf(node, {pluginId::LumoraMaterial, pluginId::StandardSurface})) {
            const std::vector<BaseShader*> before = listFrom(node->GetFirstShader());
            random.dealInputs(*node, 0.2, 1);
            for (BaseShader* shader : listFrom(node->GetFirstShader()))
                if (!std::ranges::count(before, shader)) document.AddUndo(undo::UNDOTYPE_NEW, shader);
            done = "new inputs";
        } else {
            random.dealValues(*node, 0.3);
        }
    }
    document.EndUndo();
    return done + name;
}

// Where two long texts begin to differ.
std::string showDifference(const std::string& a, const std::string& b) {
    constexpr std::size_t kBefore = 60, kShown = 120;
    const auto at = std::size_t(std::ranges::mismatch(a, b).in1 - a.begin());
    const std::size_t from = at > kBefore ? at - kBefore : 0;
    std::string text = a.substr(from, kShown) + " INSTEAD OF " + b.substr(from, kShown);
    std::ranges::replace(text, '\n', ' ');
    return text;
}

// The engine ends where a new send would, and once all is undone, where it began.
Bool editBesideLiveRender(OpenScene& scene) {
    constexpr Int32 kRounds = 6, kEdits = 5;
    const auto describeEngine = [] { return EngineDescription().of(engineContent->renderTarget); };
    startLiveRender();
    followEdits();
    for (Int32 round = 0; round < kRounds; ++round) {
        std::string done;
        for (Int32 i = 0; i < kEdits; ++i) {
            done += editAtRandom(scene);
            followEdits();
        }
        const std::string followed = describeEngine();
        startLiveRender();
        followEdits();
        if (const std::string sent = describeEngine(); followed != sent)
            throw std::runtime_error("after " + done + "the engine has " + showDifference(followed, sent));
    }
    while (scene.document->DoUndo()) followEdits();
    scene.picture = OpenScene::runningLiveRender;
    return true;
}

// A document that is as different as can be has been rendered before.
Bool renderAnother(OpenScene& scene) {
    BaseDocument* own = scene.document;
    RandomScene("plain0").open(scene.folder + "/other");
    UnitScaleData unit;
    unit.metres = 1;
    GetActiveDocument()->SetParameter(documentParam::unitScale, GeData(unit));
    startLiveRender();
    followEdits();
    SetActiveDocument(own);
    scene.picture = OpenScene::newLiveRender;
    return true;
}

} // namespace

void followEdits() {
    EventAdd();
    bench::settle(); // nobody is so quick that his next edit comes before the host has told of this one
    if (!bench::waitUntil([] { return pendingUpdateFlags == 0 && isEngineFree(); }))
        throw std::runtime_error("the live render does not follow");
}

void startLiveRender() {
    SpecialEventAdd(privateMessage::startEngine);
    bench::settle();
    imageSize->setResolution(kWidth, kHeight);
    SpecialEventAdd(privateMessage::startRender, 0, 1); // which keeps it
    bench::settle();
}

Bool hasRenderer(BaseDocument& document) {
    const RenderData* data = document.GetActiveRenderData();
    return data && data->GetFirstVideoPost();
}

std::vector<NeutralChange> hostChanges() {
    std::vector<NeutralChange> changes{
        {"saved",
         [](OpenScene& scene) {
             openAgain(scene, scene.folder + "/saved.c4d");
             return true;
         }},
        {"saved elsewhere", saveElsewhere},
        {"saved as a project", saveWholeProject},
        {"chosen elsewhere", chooseElsewhere},
        {"pasted", paste},
        {"deleted and undone", [](OpenScene& scene) { return deleteAndUndo(scene, [] {}); }},
        {"without passes",
         [](OpenScene& scene) {
             if (hasRenderer(*scene.document)) return false;
             addRenderer(scene.document);
             return true;
         }},
        {"live",
         [](OpenScene& scene) {
             scene.picture = OpenScene::newLiveRender;
             return true;
         }},
        {"after another document", renderAnother},
        {"live: edited at random", editBesideLiveRender},
        {"live: deleted and undone", [](OpenScene& scene) {
             startLiveRender();
             scene.picture = OpenScene::runningLiveRender;
             return deleteAndUndo(scene, followEdits);
         }}};
    // The running live render follows each change.
    std::vector<NeutralChange> edits = objectChanges();
    for (NeutralChange& each : lookChanges()) edits.push_back(std::move(each));
    for (const NeutralChange& edit : edits)
        changes.push_back({"live: " + edit.name, [make = edit.make](OpenScene& scene) {
                               startLiveRender();
                               followEdits();
                               scene.picture = OpenScene::runningLiveRender;
                               return make(scene);
                           }});
    return changes;
}
