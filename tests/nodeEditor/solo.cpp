// One shader seen alone in the live render, and what stays when the user goes on.
#include "core/dialogs.h"
#include "core/nodes/shaderOwner.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "settings/settings.h"

#include "tests/live/liveScene.h"

namespace {

class Solo : public LiveScene {
protected:
    static Lumora::NodeType sentKernel() {
        return Lumora::ApiRenderEngine::getRenderTargetNode()->inputNode(Lumora::Pin::kernel)->type();
    }
    static Int32 storedKernel(BaseDocument* owner) {
        return owner->GetDataInstance()->GetContainer(1029499).GetInt32(3001);
    }
    NodeGraphArea& selectTexture() {
        constexpr Int32 kAlbedoLink = 2517;
        auto* noise = static_cast<BaseShader*>(BaseList2D::Alloc(pluginId::MarbleTexture));
        connectShader(material, kAlbedoLink, noise);
        document->SetActiveMaterial(material);
        openWindow(nodeEditorWindow);
        bench::settle();
        NodeGraphArea& canvas = *g_nodeEditorDialog->canvas;
        canvas.selectOnly(canvas.findBox(noise));
        return canvas;
    }
    static void show(BaseDocument* next) {
        SetActiveDocument(next);
        EventAdd();
        bench::settle();
    }
};

TEST_F(Solo, LeavesTheSettingsOfANewDocumentWhereNothingWasRendered) {
    const auto* stored = document->GetDataInstance();
    ASSERT_FALSE(stored->GetContainerInstance(1029499));
    NodeGraphArea& canvas = selectTexture();
    canvas.enableSolo();
    bench::settle();
    EXPECT_EQ(storedKernel(document), kernelInfoChannels);
    canvas.disableSolo();
    bench::settle();
    EXPECT_EQ(storedKernel(document), kernelDirectLight);
    constexpr Int32 kPathTracingSamples = 3063;
    EXPECT_EQ(stored->GetContainerInstance(1029499)->GetInt32(kPathTracingSamples), 16000);
}

TEST_F(Solo, GivesBackTheInformationChannelThatWasChosen) {
    constexpr Int32 kChannel = 3025, kMaterialColors = 4;
    BaseContainer settings;
    settings.SetInt32(3001, kernelInfoChannels);
    settings.SetInt32(kChannel, kMaterialColors);
    document->GetDataInstance()->SetContainer(1029499, settings);
    startLive();
    NodeGraphArea& canvas = selectTexture();
    const auto sentChannel = [] {
        return Lumora::ApiRenderEngine::getRenderTargetNode()
            ->inputNode(Lumora::Pin::kernel)
            ->getPinInt(Lumora::Pin::infoChannelType);
    };
    const auto before = sentChannel();
    canvas.enableSolo();
    bench::settle();
    EXPECT_NE(sentChannel(), before);
    canvas.disableSolo();
    bench::settle();
    EXPECT_EQ(sentChannel(), before);
    EXPECT_EQ(document->GetDataInstance()->GetContainer(1029499).GetInt32(kChannel), kMaterialColors);
}

TEST_F(Solo, EndsWithoutATraceWhenAnotherDocumentIsChosen) {
    startLive();
    send(privateMessage::kernelChanged, kernelPathTracing, UInt64(-1));
    const Lumora::NodeType before = sentKernel();
    NodeGraphArea& canvas = selectTexture();
    send(privateMessage::renderMode, 10); // wires: a look that solo replaces
    canvas.enableSolo();
    bench::settle();
    EXPECT_NE(sentKernel(), before);

    BaseDocument* other = BaseDocument::Alloc();
    BaseContainer settings;
    settings.SetInt32(3001, kernelDirectLight);
    other->GetDataInstance()->SetContainer(1029499, settings);
    InsertDocument(other);
    show(other);
    EXPECT_FALSE(matMngr->soloMode);
    EXPECT_EQ(storedKernel(other), kernelDirectLight);
    EXPECT_EQ(storedKernel(document), kernelPathTracing);
    show(document);
    EXPECT_EQ(liveSettings->kernelType, kernelPathTracing);
    EXPECT_EQ(sentKernel(), before);
}

} // namespace
