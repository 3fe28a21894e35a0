#include "platform/host/nodes/attributes.h"

#include "c4d/document.h"
#include "c4d/messages.h"
#include "c4d/nodeData.h"
#include "platform/host/documents/undo.h"
#include "platform/host/nodes/descriptionFile.h"
#include "platform/host/nodes/nodeAccess.h"
#include "platform/host/nodes/registry.h"

#include <algorithm>

Bool describeNode(BaseList2D* node, Description& description, const DescID* single) {
    DescriptionAccess::setSingle(description, single);
    HostCall call;
    Int32 flags = 0;
    NodeData* data = node->GetNodeData();
    if (data && (data->GetDDescription(node, &description, flags) || (flags & parameterFlag::DESCFLAGS_DESC_LOADED)))
        return true;
    return single ? describeNode(node, description) : description.LoadDescription(node->GetType());
}

void writeDescriptionDefaults(BaseList2D* node) {
    const NodeClass* nodeClass = findNodeClass(node->GetType());
    const DescriptionFile* file = nodeClass ? findDescriptionFile(nodeClass->description.ToUtf8()) : nullptr;
    if (!file) return;
    for (const DescriptionElement& element : file->elements)
        if (const GeData* value = element.settings.GetDataPointer(descKey::defaultValue))
            node->GetDataInstance()->SetData(element.id.GetId(), *value);
}

const Description& AttributeView::describe() {
    description.reset(Description::Alloc());
    if (!nodes.empty()) describeNode(nodes.front(), *description);
    return *description;
}

Bool AttributeView::isEnabled(const DescriptionElement& element) const {
    for (BaseList2D* node : nodes) {
        HostCall call;
        GeData value;
        node->GetParameter(element.id, value);
        NodeData* data = node->GetNodeData();
        if (data && !data->GetDEnabling(node, element.id, value, 0, &element.settings)) return false;
    }
    return true;
}

GeData AttributeView::read(const DescID& id) const {
    GeData value;
    if (!nodes.empty()) nodes.front()->GetParameter(id, value);
    return value;
}

Bool AttributeView::hasSeveral(const DescID& id) const {
    if (nodes.size() < 2) return false;
    const GeData first = read(id);
    return std::any_of(nodes.begin() + 1, nodes.end(), [&](const BaseList2D* node) {
        GeData value;
        node->GetParameter(id, value);
        return !(value == first);
    });
}

Bool AttributeView::edit(const DescID& id, const GeData& value) {
    HostCall call;
    Bool taken = false;
    for (BaseList2D* node : nodes) {
        BaseDocument* document = node->GetDocument();
        if (document) document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, node);
        GeData present;
        taken |= node->SetParameter(id, value);
        node->GetParameter(id, present); // pop-ups of presets do their work in this read

        BaseContainer plain;
        DescriptionCommand set{id};
        node->Message(nodeMessage::MSG_UPDATE, &plain);
        node->Message(nodeMessage::parameterSet, &set);
        const Bool videoPost = node->IsInstanceOf(baseType::videoPost);
        node->Message(videoPost ? nodeMessage::parameterCheck : nodeMessage::changed, &plain);
        for (const NodeClass* hook : nodeClasses(0))
            if (BaseList2D* listener = document ? document->FindSceneHook(hook->type) : nullptr)
                listener->Message(nodeMessage::changed, &plain);
    }
    changed();
    return taken;
}

void AttributeView::press(const DescID& id) {
    HostCall call;
    for (BaseList2D* node : nodes) {
        DescriptionCommand pressed{id};
        const BaseLink link(node);
        node->Message(nodeMessage::MSG_DESCRIPTION_COMMAND, &pressed);
        // The class may have written into the container, and the button may have deleted the node.
        if (link.ForceGetLink()) node->SetDirty(dirty::dirtyData);
    }
    changed();
}

AutoFree<BaseBitmap> AttributeView::picture(const DescID& id) const {
    DescriptionBitmap request{id};
    if (!nodes.empty()) nodes.front()->Message(nodeMessage::MSG_DESCRIPTION_GETBITMAP, &request);
    return AutoFree<BaseBitmap>(request.bitmap);
}

void AttributeView::changed() {
    EventAdd();
}
