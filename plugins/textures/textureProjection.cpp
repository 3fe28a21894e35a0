#include "plugins/textures/textureProjection.h"

#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "materials/osl/osl.h"

using namespace nodes::projectionNode;
using namespace nodes::projectionKind;

namespace {

const char* kindTitle(Int32 kind) {
    switch (kind) {
    case box:
        return "Box";
    case cylindrical:
        return "Cylindrical";
    case perspective:
        return "Perspective";
    case spherical:
        return "Sphere";
    case xyzToUvw:
        return "XYZ to UVW";
    default:
        return "";
    }
}

void resetValues(BaseContainer& values) {
    for (Int32 id : {rotationX, rotationY, rotationZ, translationX, translationY, translationZ}) values.SetFloat(id, 0);
    for (Int32 id : {scaleX, scaleY, scaleZ}) values.SetFloat(id, 1);
    for (Int32 id = distorted; id <= distortedEnd; ++id)
        values.SetFloat(id, id == distortedScaleX || id == distortedScaleY ? 1 : 0);
}

void hideUnusedTransform(const BaseList2D* node, Description* description, const DescID* singleId) {
    const auto hide = [&](Int32 id, Bool on) {
        if (on) hideDescElement(description, singleId, id, true);
    };
    const Int32 type = getPrmInt(node, transformType, 0);
    const Bool known = type >= 0 && type <= 4, rotates = type == 1, scales = type == 2;
    hide(rotationGroup, !known || scales);
    hide(scaleGroup, !known || rotates);
    hide(translationGroup, !known || rotates || scales);
    const Bool uniform = getPrmBool(node, scaleLock, true);
    hide(scaleY, uniform);
    hide(scaleZ, uniform);
    hide(transformGroup, getPrmLink(node, transformLink) != nullptr);
}

} // namespace

Bool TextureProjection::Message(BaseList2D* node, Int32 type, void* data) {
    if (node && data && type == nodeMessage::MSG_DESCRIPTION_COMMAND) {
        switch (getDescCommandId(data)) {
        case editCode:
            editOslCode(node);
            break;
        case compile:
            node->GetDataInstance()->SetBool(oslSlot::compileRequest, true);
            node->SetDirty(dirty::dirtyAll);
            break;
        case resetButton:
            changeValues(node, resetValues);
            break;
        default:
            break;
        }
    }
    return WithScriptLists::Message(node, type, data);
}

Bool TextureProjection::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    if (!node) return false;
    const Int32 kind = getPrmInt(node, nodes::projectionNode::kind, meshUv);
    if (kind == oslProjection) learnOslInputs(node);
    const Bool result = NodeShader::GetDDescription(node, description, flags);
    if (!(flags & parameterFlag::DESCFLAGS_DESC_LOADED)) return false;

    const DescID* singleId = description->GetSingleDescID();
    if (BaseContainer* group = description->GetParameterI(DescID(kindGroup)))
        group->SetString(descKey::name, kindTitle(kind));
    if (singleId || description->GetParameterI(DescID(placementGroup))) {
        BaseContainer accepted;
        accepted.SetString(baseType::object, "Object");
        accepted.SetString(tagType::texture, "Texture tag");
        DynamicGui(description, singleId).addLink(reference, placementGroup, "Object or texture tag", accepted, false);
    }
    hideUnusedTransform(node, description, singleId);
    if (kind == oslProjection) addScriptElements(node, description, singleId);
    return result;
}

void TextureProjection::addScriptElements(BaseList2D* node, Description* description, const DescID* singleId) {
    showInOslEditor(node);
    hideDescElement(description, singleId, oslSlot::file, !getPrmBool(node, oslSlot::fileMode, false));
    addScriptInputs(node, oslGroup, description, singleId);
    scripts.describe(node, scriptGroup, description, singleId);
}
