#include "plugins/textures/instanceColor.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/instanceColor.h"
#include "core/files/texturePath.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"

namespace file = nodes::imageTexture;
namespace param = nodes::instanceColor;

// Young particles are blue, old ones white.
Bool InstanceColor::Init(BaseList2D* node) {
    if (!ImageFileNode::Init(node)) return false;
    constexpr Int32 kSmooth = 2;
    Gradient ramp;
    ramp.FlushKnots();
    ramp.InsertKnot({.color = Vector(0, 0, 1), .position = 0, .interpolation = kSmooth});
    ramp.InsertKnot({.color = Vector(1), .position = 1, .interpolation = kSmooth});
    node->GetDataInstance()->SetData(param::gradient, GeData(ramp));
    return true;
}

Bool InstanceColor::GetDDescription(BaseList2D* node, Description* description, Int32& flags) {
    const Bool result = ImageFileNode::GetDDescription(node, description, flags);
    if (!(flags & parameterFlag::DESCFLAGS_DESC_LOADED)) return false;
    const DescID* singleId = description->GetSingleDescID();
    const auto hide = [&](Int32 id, Bool hidden) { hideDescElement(description, singleId, id, hidden); };
    const Bool fromObject = getPrmInt(node, param::source, 0) == 1;
    hide(param::imageGroup, fromObject);
    hide(param::objectGroup, !fromObject);
    enum Mode : Int32 { ownColor, age };
    const Int32 mode = getPrmInt(node, param::particleMode, ownColor);
    for (const Int32 id : {param::minimum, param::maximum}) hide(id, mode == age);
    hide(param::gradientGroup, mode == ownColor);
    describeRange(node, description);
    BaseContainer accepted;
    accepted.SetString(baseType::object, "Object");
    accepted.SetString(tagType::vertexColor, "Vertex color tag");
    accepted.SetString(tagType::type1036433, "Tag");
    if (fromObject)
        DynamicGui(description, singleId)
            .addLink(param::sourceLink, param::objectGroup, "Source object", accepted, false);
    return result;
}

Vector InstanceColor::Output(BaseShader* shader, ChannelData* data) {
    const Bool hasFile = !getPrmString(shader, file::fileText).IsEmpty();
    return hasFile ? ImageFileNode::Output(shader, data) : Vector(0.7);
}

void InstanceColor::press(BaseList2D* node, Int32 button, const String&) {
    BaseContainer& values = *node->GetDataInstance();
    if (button == param::reloadButton) {
        values.SetBool(file::reload, true);
        forgetPath(values);
        node->SetDirty(dirty::dirtyAll);
    } else if (button == param::openFile) {
        openImage(getImageTexturePath(node->GetDocument(), node));
    } else if (button == file::reloadDone) {
        values.SetBool(file::reload, false);
    }
}
