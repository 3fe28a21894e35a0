// The engine's composite and layered materials. Each of their parts is a shader that holds a material's parameters.
#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/registrations.h"
#include "gui/popupMenu.h"
#include "plugins/materials/blendedMaterial.h"
#include "plugins/materials/materialElements.h"

#include <algorithm>

namespace {

namespace param = nodes::blendMaterial;

constexpr const char* kMaskHelp =
    "How much of the material shows over those before it: 0 hides it, a grey texture paints it. The first has nothing "
    "below, and always shows.";

String numbered(const char* name, Int32 number) {
    return name + numberText(number);
}

// One class makes both materials. The template argument is the plugin id handed to the base, and
// through kLayered it settles at compile time whether the places hold masked materials or a base
// with layers.
template <Int32 kType>
class LumoraBlendMaterial : public BlendedMaterial {
public:
    // No parameter of today holds materials for the host's renderer; those of old documents may.
    LumoraBlendMaterial()
        : BlendedMaterial(kType, {param::preview, param::editorButton},
                          {param::firstMask + 2, param::firstMask + 3, param::hostFirst, param::hostSecond}) {}

    Bool Init(BaseList2D* node) override {
        if (!BlendedMaterial::Init(node)) return false;
        BaseContainer& values = *node->GetDataInstance();
        // Runs over all places, not just those the count shows, so one that appears when the count
        // is raised already has its defaults.
        for (Int32 i = 0; i < param::most; ++i) {
            values.SetBool(param::firstOn + i, true);
            values.SetBool(param::firstStored + i, false);
            values.SetLink(param::firstPart + i, nullptr);
            // Mask ids come in pairs: the even offset links a texture, the odd one holds the
            // number. Place 1 has firstMask + 2 and firstMask + 3, the ids the constructor hands
            // to the base.
            values.SetFloat(param::firstMask + 2 * i + 1, 0);
            values.SetLink(param::firstMask + 2 * i, nullptr);
        }
        return true;
    }

protected:
    static constexpr Bool kLayered = kType == pluginId::LumoraLayeredMaterial;

    void traceNew(const BaseList2D* node) const override {
        GePrint("---------------INIT UBER MATERIAL------------ " + String::PointerToString(node));
    }

    void describe(BaseList2D* node, Description* description, const DescID* singleId) override {
        constexpr Int32 kUnwrittenCount = 3;
        DynamicGui gui(description, singleId);
        // The upper limit keeps the ids inside their blocks of `most`, the range that Init fills
        // and press recognises.
        const Int32 count = std::clamp(getPrmInt(node, param::count, kUnwrittenCount), 0, Int32(param::most));
        for (Int32 i = 0; i < count; ++i) kLayered ? addLayer(gui, node, i) : addMaterial(gui, node, i);
        for (Int32 i = 0; !kLayered && i < count; ++i)
            setDescHelp(description, param::firstMask + 2 * i + 1, kMaskHelp);
        if (kLayered)
            for (const Int32 id : {param::displacementOn, param::displacementGroup})
                hideDescElement(description, singleId, id, true);
    }

    Press press(BaseList2D* node, Int32 button) override {
        // Buttons of one sort have consecutive ids, so the distance from the first is the place:
        // firstMaskButton + 2 gives 2, and the texture goes to the link firstMask + 4. An id
        // outside the block gives -1.
        const auto indexOf = [&](Int32 first) {
            return button >= first && button < first + param::most ? button - first : -1;
        };
        if (const Int32 part = indexOf(param::firstPartButton); part >= 0) return addPart(node, part);
        const Int32 mask = indexOf(param::firstMaskButton);
        if (mask < 0) return Press::unknown;
        if (const Int32 type = showShaderTypeMenu(kTextureCategories); type > 0) {
            // Opened only after a type was chosen: a menu left without a choice changes nothing
            // and makes no undo step, yet the press counts as done.
            const UndoStep step(node->GetDocument());
            addShaderToLink(node, param::firstMask + 2 * mask, type);
        }
        return Press::done;
    }

private:
    // Place 0 is the base, so a layer's number is simply its place. The row is a button while the
    // place is empty, and the link once addPart has filled it.
    static void addLayer(DynamicGui& gui, const BaseList2D* node, Int32 i) {
        const Int32 group = param::firstGroup + i;
        const String title = i == 0 ? String("Base material") : numbered("Layer", i);
        gui.addGroup(group, 0, title, 1, false);
        gui.addBool(param::firstOn + i, group, "Enabled", 1);
        if (getPrmLink(node, param::firstPart + i))
            gui.addShaderLink(param::firstPart + i, group, title);
        else
            gui.addButton(param::firstPartButton + i, group, i == 0 ? "Add material" : "Add Layer",
                          "Makes a material for this place.");
    }

    static void addMaterial(DynamicGui& gui, const BaseList2D* node, Int32 i) {
        const Int32 group = param::firstGroup + i, inner = param::firstInnerGroup + i;
        const Int32 maskLink = param::firstMask + 2 * i, maskGroup = param::firstMaskGroup + i;
        const String title = numbered("Material", i + 1);
        gui.addGroup(group, 0, title, 1, false);
        // An empty place ends here with its button: the mask rows appear only when there is a
        // material for them to act on.
        if (!getPrmLink(node, param::firstPart + i))
            return gui.addButton(param::firstPartButton + i, group, "Add material", "Makes a material for this place.");
        gui.addGroup(inner, group, {}, 1, true);
        if (getPrmLink(node, maskLink)) {
            gui.addShaderLink(maskLink, inner, title + " mask");
        } else {
            gui.addGroup(maskGroup, inner, {}, 2, true);
            gui.addRealSlider(maskLink + 1, maskGroup, "mask", false, unit::unitPlain, 0, 1, 0.01, 0, 1,
                              pluginId::LumoraFloatSlider);
            gui.addButton(param::firstMaskButton + i, maskGroup, "Tex");
        }
        gui.addShaderLink(param::firstPart + i, inner, title);
    }

    // A part that is there stays.
    static Press addPart(BaseList2D* node, Int32 i) {
        // Only a layer has a kind to ask for. Other parts go on with 0, which passes the check
        // below; a negative answer leaves before the undo step is opened.
        const Bool isLayer = kLayered && i > 0;
        const Int32 kind = isLayer ? showAddLayerMenu() : 0;
        if (kind < 0) return Press::cancelled;
        const UndoStep step(node->GetDocument());
        const Int32 link = param::firstPart + i;
        BaseList2D* part = getPrmLinkOfType(node, link, baseType::shader);
        if (!part) part = addShaderToLink(node, link, isLayer ? pluginId::MaterialLayer : pluginId::LumoraSubMaterial);
        if (!part) return Press::done;
        // Has to come before the name and the kind are set, so that undo can return to the state
        // before them.
        recordChange(part);
        part->SetName(numbered(isLayer ? "Material layer" : "Material", i + 1));
        if (isLayer) setPrmInt(part, nodes::materialLayer::kind, kind);
        return Press::done;
    }
};

} // namespace

Bool RegisterLumoraBlendMaterial(Int32 id, const String& name) {
    using namespace pluginId;
    // Any id but the layered one gets the composite class. The leading :: picks the class
    // template: the using directive also brings in an id of the same name, and the bare name would
    // be ambiguous.
    return registerMaterial(id, viewportTextureFlags(),
                            id == LumoraLayeredMaterial
                                ? makeNode<::LumoraBlendMaterial<LumoraLayeredMaterial>>
                                : makeNode<::LumoraBlendMaterial<pluginId::LumoraBlendMaterial>>,
                            name);
}
