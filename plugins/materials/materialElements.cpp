#include "plugins/materials/materialElements.h"

#include "catalogues/nodes/boxRows.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/pluginPrefs.h"

Bool registerMaterial(Int32 type, Int32 info, DataAllocator* allocator, const String& name) {
    const nodes::Node& table = *nodes::findForBox(type);
    const String known = table.nameString ? GeLoadString(table.nameString) : String(table.name);
    return RegisterMaterialPlugin(type, name.IsEmpty() ? known : name, info, allocator, table.className, 0);
}

Int32 viewportTextureFlags() {
    const Bool alpha = pluginPrefs->glPreviewAlpha;
    return pluginFlag::ownViewportTexture | (alpha ? pluginFlag::viewportAlpha : 0);
}

void nameElements(Description* description, std::span<const ElementName> names, Int32 type, Int32 key) {
    for (const ElementName& each : names) {
        BaseContainer* settings = each.type == type ? description->GetParameterI(DescID(each.element)) : nullptr;
        const Bool isShort = settings && settings->Has(descKey::shortName); // it stands in the group of that name
        if (settings && (key != descKey::shortName || !isShort)) settings->SetString(key, each.name);
    }
}

void removeChoice(Description* description, Int32 element, Int32 choice) {
    if (BaseContainer* settings = description->GetParameterI(DescID(element)))
        if (BaseContainer* choices = settings->GetContainerInstance(descKey::choices)) choices->RemoveData(choice);
}

void addToonRamp(BaseList2D* node, Int32 link) {
    if (getPrmLink(node, link)) return;
    const UndoStep step(node->GetDocument());
    BaseShader* ramp = addShaderToLink(node, link, pluginId::ToonRampTexture);
    if (!ramp) return;
    BaseContainer& values = *ramp->GetDataInstance();
    if (auto* gradient = values.GetCustomData<Gradient>(nodes::gradientNode::knots)) gradient->RemoveKnot(0);
    values.SetInt32(nodes::gradientNode::interpolation, 0);
}

void shrinkPreviewObject(const PreviewSceneMessage& scene) {
    if (BaseObject* object = scene.document ? scene.document->SearchObject("Polygon") : nullptr)
        object->SetRelScale(Vector(0.1));
}

const char* getMaterialHelpPage(Int32 kind) {
    using namespace nodes::materialKind;
    switch (kind) {
    case glossy:
        return "GlossyMaterial.html";
    case specular:
        return "SpecularMaterial.html";
    case metallic:
        return "MetallicMaterial.html";
    case toon:
        return "ToonMaterial.html";
    case universal:
        return "UniversalMaterial.html";
    default:
        return "DiffuseMaterial.html";
    }
}

void showInNodeEditor(BaseList2D* node) {
    if (openWindow(nodeEditorWindow)) SpecialEventAdd(privateMessage::showGraph, UInt64(node));
}
