// The node editor on a large material: 500 boxes and 700 wires.
#include "benchmarks/figures.h"
#include "benchmarks/sentScene.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/nodes/shaderOwner.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/host/iconPreviewThread.h"
#include "nodeEditor/nodeEditorDialog.h"

#include <cmath>
#include <ctime>

namespace {

constexpr Int32 kBoxes = 500, kWires = 700, kWidth = 1600, kHeight = 1000;

void placeBox(BaseList2D& node, const Vector& position) {
    BaseContainer layout;
    layout.SetVector(boxLayoutEntry::boxPosition, position);
    layout.SetVector(boxLayoutEntry::boxSize, Vector(110, 120, 0));
    node.GetDataInstance()->SetContainer(nodeEntry::boxLayout, layout);
}

// Each texture is fed by the one to its left, some by the one below that as well. Some 60 boxes fill the canvas.
BaseMaterial* makeMaterial(BaseDocument& document) {
    constexpr Int32 kAlbedoLink = 2517, kTexture1 = 1131, kTexture2 = 1132, kColumns = 25;
    auto* material = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMaterial));
    document.InsertMaterial(material);
    std::vector<BaseShader*> mixes;
    for (Int32 i = 0; i < kBoxes - 1; ++i) {
        mixes.push_back(static_cast<BaseShader*>(BaseList2D::Alloc(pluginId::MixTexture)));
        insertShader(material, mixes.back());
        placeBox(*mixes.back(), Vector((kColumns - i % kColumns) * 160, i / kColumns * 166, 0));
    }
    placeBox(*material, Vector((kColumns + 1) * 160, 0, 0));
    material->SetParameter(kAlbedoLink, GeData(BaseLink(mixes[0])));
    Int32 wires = 1;
    for (const std::size_t distance : {1, kColumns + 1})
        for (std::size_t i = 0; i + distance < mixes.size() && wires < kWires; ++i, ++wires)
            mixes[i]->SetParameter(distance == 1 ? kTexture1 : kTexture2, GeData(BaseLink(mixes[i + distance])));
    return material;
}

// The processor time of this thread, in milliseconds: that of the quickest run.
Float64 workOf(const std::function<void()>& run) {
    const auto now = [] {
        std::timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return Float64(time.tv_sec) * 1000 + Float64(time.tv_nsec) / 1e6;
    };
    Float64 best = INFINITY;
    for (Int32 i = 0; i < 5; ++i) {
        const Float64 start = now();
        run();
        best = std::min(best, now() - start);
    }
    return best;
}

// Of one step.
Float64 workOfDrag(NodeGraphArea& canvas, bench::Point from, Int32 button) {
    constexpr Int32 kSteps = 20;
    std::vector<bench::Point> path;
    for (Int32 i = 0; i <= kSteps; ++i) path.push_back({from.x + i * 3, from.y + i});
    return workOf([&] { bench::drag(canvas, path, {.button = button}); }) / kSteps;
}

} // namespace

void measureNodeEditor() {
    SentDocument& sent = sentScene();
    BaseMaterial* material = makeMaterial(*sent.document);
    BaseShader* shader = material->GetFirstShader();
    openWindow(nodeEditorWindow);
    bench::resizeWindow(*g_nodeEditorDialog, Int32(kWidth / 0.7) + 8, kHeight + 12);
    g_nodeEditorDialog->suspend(); // no previews
    NodeGraphArea& canvas = *g_nodeEditorDialog->canvas;
    const Float64 opening = workOf([&] { g_nodeEditorDialog->showObjectGraph(material, true); });
    print("Node editor, 500 boxes and 700 wires: opening it without previews", opening, "ms");

    canvas.view = {1, {-1600, -332}};
    canvas.Redraw();
    print("The same, 60 boxes in view: a frame while the canvas is moved",
          workOfDrag(canvas, {800, 500}, mouseChannel::mouseMiddle), "ms");
    const GuiBox& box = *canvas.boxAtPoint(canvas.view.toCanvas({800, 500}).x, canvas.view.toCanvas({800, 500}).y, 60);
    const BLPoint title = canvas.view.toScreen({box.x + 40, box.y + 9});
    print("The same: a frame while a box is moved",
          workOfDrag(canvas, {Int32(title.x), Int32(title.y)}, mouseChannel::mouseLeft), "ms");

    const auto edit = [&] {
        shader->SetName(shader->GetName() + "x");
        g_nodeEditorDialog->checkConnections();
    };
    print("The same: following an edit of one node", workOf(edit), "ms");
    const Float zoom = std::min(kWidth / 4300.0, kHeight / 3500.0);
    canvas.view = {zoom, {0, 0}};
    canvas.Redraw();
    print("The same, all boxes in view: a frame while the canvas is moved",
          workOfDrag(canvas, {800, 500}, mouseChannel::mouseMiddle), "ms");
    closeWindow(nodeEditorWindow);
}
