// Nothing that can be pressed leads nowhere: each command and each button of an attribute view does something.
#include "catalogues/pluginIds.h"
#include "core/commandIds.h"
#include "core/dialogs.h"
#include "core/flags.h"
#include "platform/host/nodes/attributes.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/program/events.h"
#include "tests/live/liveScene.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerCommand.h"

#include <array>
#include <map>

namespace {

class EveryButton : public LiveScene {
protected:
    // What a press can change, as counts that only grow.
    using Counts = std::array<UInt64, 4>;
    static Counts counts() {
        return {coreMessageNumber(), consoleLines().size(), askedQuestions().size(), openWindows().size()};
    }
    template <class Press>
    static Counts changesOf(Press press) {
        bench::settle();
        const Counts before = counts();
        press();
        bench::settle();
        Counts changes = counts();
        for (std::size_t i = 0; i < changes.size(); ++i) changes[i] -= before[i];
        return changes;
    }

    BaseList2D* insert(const NodeClass& kind) const {
        BaseList2D* node = BaseList2D::Alloc(kind.type);
        if (node->IsInstanceOf(baseType::object)) {
            document->InsertObject(static_cast<BaseObject*>(node));
        } else if (node->IsInstanceOf(baseType::tag)) {
            BaseObject* object = BaseObject::Alloc(objectType::cube);
            document->InsertObject(object);
            object->InsertTag(static_cast<BaseTag*>(node));
        } else if (node->IsInstanceOf(baseType::material)) {
            document->InsertMaterial(static_cast<BaseMaterial*>(node));
        } else if (node->IsInstanceOf(baseType::shader)) {
            BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
            document->InsertMaterial(material);
            material->InsertShader(static_cast<BaseShader*>(node));
        } else if (node->IsInstanceOf(baseType::videoPost)) {
            RenderData* data = RenderData::Alloc();
            document->InsertRenderData(data);
            data->InsertVideoPost(static_cast<BaseVideoPost*>(node));
        }
        return node;
    }

    // What is stored in another type than in a new node reads as missing.
    void expectTypes(const BaseList2D& node) {
        AutoFree<BaseList2D>& fresh = freshNodes[node.GetType()];
        if (!fresh) fresh.reset(BaseList2D::Alloc(node.GetType()));
        const BaseContainer &values = *node.GetDataInstance(), &expected = *fresh->GetDataInstance();
        for (Int32 i = 0; i < values.GetCount(); ++i) {
            const Int32 id = values.GetIndexId(i);
            EXPECT_TRUE(!expected.Has(id) || values.GetType(id) == expected.GetType(id))
                << node.GetTypeName().ToUtf8() << " " << id;
        }
        for (const BaseShader* shader = node.GetFirstShader(); shader; shader = shader->GetNext()) expectTypes(*shader);
        if (!node.IsInstanceOf(baseType::shader)) return;
        for (const BaseShader* child = static_cast<const BaseShader&>(node).GetDown(); child; child = child->GetNext())
            expectTypes(*child);
    }

private:
    std::map<Int32, AutoFree<BaseList2D>> freshNodes;
};

} // namespace

// These rightly find nothing to do here.
constexpr Int32 kIdleCommands[] = {
    1033954, 1033955,          // the render may have ended by then
    1050444, 1050448, 1050462, // nothing has changed since the last update
    1031194,                   // for whoever wants to try something out
};
constexpr std::pair<Int32, Int32> kIdleButtons[] = {
    {pluginId::LumoraMixMaterial, 1292}, // two materials to swap
    {pluginId::LumoraLightTag, 1194},    // the lamp decides which page helps
    {pluginId::VPrenderer, 1129},        // machines on the network
    {pluginId::VPrenderer, 1150},        // a file to write
    {pluginId::VPrenderer, 1161},        // an output to remove
    {pluginId::VPrenderer, 1169},        // an AOV to remove
    {pluginId::VPrenderer, 1173},        // a list that was saved
    {pluginId::ImageTexture, 1125},      // these three want an image
    {pluginId::ImageTexture, 1134},      {pluginId::ImageTexture, 1136},  {pluginId::InstanceColor, 1123},
    {pluginId::ImageTiles, 1145},        {pluginId::VolumeObject, 24},    // a file
    {pluginId::GeodexObject, 4125},                                       // a script
    {pluginId::Transform, 1282},                                          // what is reset is new
    {pluginId::TextureProjection, 1950}, {pluginId::MaterialLayer, 2062}, // a layer to remove
    {pluginId::CompositeTexture, 3005},
};

TEST_F(EveryButton, CommandsDoSomething) {
    startLive();
    for (const Registration& each : registrations()) {
        if (!findCommand(each.id) || std::ranges::count(kIdleCommands, each.id)) continue;
        document->SetActiveMaterial(material);
        EXPECT_NE(changesOf([&] { CallCommand(each.id); }), Counts{}) << each.id << " " << each.name.ToUtf8();
    }
}

TEST_F(EveryButton, NothingBreaksWithoutAnEngine) {
    activityEnded = true; // so it does not start
    for (const Registration& each : registrations()) {
        if (!findCommand(each.id)) continue;
        CallCommand(each.id);
        bench::settle();
    }
    for (Int32 id = viewerCommand::resolutionScale; id <= viewerCommand::nodeGraph; ++id) {
        if (!renderDlg) CallCommand(commandId::openViewer); // some close it
        renderDlg->commandDispatch(id, {});
        bench::settle();
    }
    activityEnded = false;
    startLive();
}

TEST_F(EveryButton, ButtonsDoSomething) {
    BaseDocument* const first = document;
    for (const Registration& each : registrations()) {
        const NodeClass* kind = findNodeClass(each.id);
        if (!kind || !kind->baseType) continue;
        document = BaseDocument::Alloc(); // a small one: all of it is looked at after each press
        InsertDocument(document);
        SetActiveDocument(document);
        const auto press = [&](const DescID& button) {
            BaseList2D* node = insert(*kind);
            const Int64 data = node->GetDirty(dirty::dirtyAll);
            const Counts changes = changesOf([&] { AttributeView({node}).press(button); });
            expectTypes(*node);
            return std::pair(changes, node->GetDirty(dirty::dirtyAll) - data);
        };
        const auto nothing = press(DescID(999999, dataType::typeButton));
        AttributeView view({insert(*kind)});
        std::vector<DescID> buttons;
        for (const DescriptionElement& element : view.describe().GetElements())
            if (const Int32 type = element.id[0].dtype;
                type == dataType::typeButton || type == dataType::CUSTOMDATATYPE_BITMAPBUTTON)
                if (!std::ranges::count(kIdleButtons, std::pair(each.id, element.id.GetId())))
                    buttons.push_back(element.id);
        for (const DescID& button : buttons)
            EXPECT_NE(press(button), nothing) << each.name.ToUtf8() << " " << button.GetId();
        CloseDocument(document);
    }
    document = first;
}
