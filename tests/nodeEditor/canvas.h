// The node editor with a material and two of its textures: Noise, in Mix, in Stone.
#pragma once

#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/nodes/shaderOwner.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/nodeEditorDialog.h"

#include "tests/support/document.h"

#include <cmath>

class NodeEditorTest : public DocumentTest {
protected:
    // Parameters of the material and of the noise.
    static constexpr Int32 kKind = 2509, kAlbedoLink = 2517, kRoughness = 2532, kRoughnessLink = 2533,
                           kPowerLink = 1120, kPower = 1131;

    void SetUp() override {
        DocumentTest::SetUp();
        material = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMaterial));
        material->SetName("Stone");
        material->SetParameter(kKind, 2511); // glossy
        document->InsertMaterial(material);
        document->SetActiveMaterial(material);
        mix = add(pluginId::MixTexture, "Mix");
        noise = add(pluginId::MarbleTexture, "Noise");
        link(material, kAlbedoLink, mix);
        link(mix, 1131, noise);
        bench::settle();
        openWindow(nodeEditorWindow);
        bench::settle();
        canvas = g_nodeEditorDialog->canvas.get();
        bench::resizeWindow(*g_nodeEditorDialog, 1400, 900);
        bench::settle();
    }

    BaseShader* add(Int32 type, const char* name) {
        auto* shader = static_cast<BaseShader*>(BaseList2D::Alloc(type));
        shader->SetName(name);
        insertShader(material, shader);
        return shader;
    }
    static void link(BaseList2D* node, Int32 parameter, BaseList2D* target) {
        node->SetParameter(parameter, GeData(BaseLink(target)));
    }
    // What comes of a node that is copied and pasted, while it feeds the material.
    BaseList2D* copyOf(BaseShader* node) {
        link(material, kRoughnessLink, node);
        EventAdd();
        bench::settle();
        bench::click(*canvas, title(node));
        for (const Int32 key : {'C', 'V'}) bench::pressKey(*g_nodeEditorDialog, key, qualifier::qualifierCtrl);
        bench::settle();
        const GuiBox* pasted = canvas->firstSelectedBox();
        if (!pasted || pasted->getObject() == node) throw std::runtime_error("no copy");
        return pasted->getObject();
    }

    GuiBox& box(const BaseList2D* node) {
        GuiBox* found = canvas->findBox(node);
        if (!found) throw std::runtime_error("no box");
        return *found;
    }
    bench::Point pixel(const BLPoint& point) const {
        const BLPoint at = canvas->view.toScreen(point);
        return {Int32(std::round(at.x)), Int32(std::round(at.y))};
    }
    bench::Point title(const BaseList2D* node) { return pixel({box(node).x + 40, box(node).y + 9}); }
    bench::Point output(const BaseList2D* node) { return pixel(box(node).pinPosition(0, true)); }
    bench::Point input(const BaseList2D* node, Int32 link) {
        for (const BoxPin& row : box(node).rows)
            if (row.linkParamId == link && row.available) return pixel(box(node).pinPosition(row));
        throw std::runtime_error("no row");
    }
    void drag(const bench::Point& from, const bench::Point& to) {
        bench::drag(*canvas, {from, to});
        bench::settle();
    }
    void undo() {
        document->DoUndo();
        EventAdd();
        bench::settle();
    }
    std::string wires() const {
        std::vector<std::string> all;
        for (const BoxConnection& line : canvas->lines) {
            const GuiBox *from = canvas->findBoxById(line.fromBoxId), *to = canvas->findBoxById(line.toBoxId);
            all.push_back((from->title + ">" + to->title + "." + to->rows[std::size_t(line.toPin)].label).ToUtf8());
        }
        std::ranges::sort(all);
        std::string text;
        for (const std::string& each : all) text += (text.empty() ? "" : " ") + each;
        return text;
    }

    BaseMaterial* material = nullptr;
    BaseShader *mix = nullptr, *noise = nullptr;
    NodeGraphArea* canvas = nullptr;
};
