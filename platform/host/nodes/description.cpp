// Descriptions: filled from resources and code, and asked from a node's class.
#include "c4d/description.h"

#include "c4d/nodeData.h"
#include "platform/host/nodes/descriptionFile.h"
#include "platform/host/nodes/registry.h"

#include <algorithm>

BaseContainer GetCustomDataTypeDefault(Int32 type) {
    BaseContainer settings;
    switch (type) {
    case dataType::typeVector:
        settings.SetInt32(descKey::customGui, customGui::vector);
        [[fallthrough]];
    case dataType::typeFloat:
    case dataType::typeColor:
        settings.SetInt32(descKey::unit, unit::unitPlain);
        [[fallthrough]];
    case dataType::typeInt32:
    case dataType::typeBool:
    case dataType::typeMatrix:
    case dataType::typeString:
    case dataType::typeFilename:
    case dataType::typeLink:
    case dataType::typeGradient:
        settings.SetInt32(descKey::animate, 1);
        break;
    default:
        break;
    }
    return settings;
}

Description* Description::Alloc() {
    return new Description;
}
void Description::Free(Description*& description) {
    delete std::exchange(description, nullptr);
}

DescriptionElement* Description::Find(Int32 id) {
    auto found =
        std::find_if(elements.begin(), elements.end(), [&](auto& element) { return element.id.GetId() == id; });
    return found == elements.end() ? nullptr : &*found;
}

// The host's own classes have no resource. Of its images, windows of plug-ins show the parameters.
static Bool describeHostClass(Description& description, Int32 type) {
    using namespace bitmapShaderParam;
    struct Parameter {
        Int32 id, type;
        const char* name;
    };
    constexpr Parameter kOfImages[] = {{file, dataType::typeFilename, "File"},
                                       {firstFrame, dataType::typeInt32, "First frame"},
                                       {lastFrame, dataType::typeInt32, "Last frame"},
                                       {frameRate, dataType::typeInt32, "Frame rate"}};
    if (type != shaderType::bitmapShader) return false;
    for (const Parameter& parameter : kOfImages) {
        BaseContainer settings = GetCustomDataTypeDefault(parameter.type);
        settings.SetString(descKey::name, parameter.name);
        description.SetParameter(DescID(DescLevel(parameter.id, parameter.type)), settings, {});
    }
    return true;
}

Bool Description::LoadDescription(Int32 type) {
    const NodeClass* found = findNodeClass(type);
    return found && (LoadDescription(found->description) || describeHostClass(*this, type));
}

Bool Description::LoadDescription(const String& name) {
    const DescriptionFile* file = findDescriptionFile(name.ToUtf8());
    if (!file) return false;
    const Bool first = elements.empty();
    for (const DescriptionElement& element : file->elements)
        if (first || (element.id.GetId() && !Find(element.id.GetId()))) elements.push_back(element);
    return true;
}

BaseContainer* Description::GetParameterI(const DescID& id) {
    DescriptionElement* found = Find(id.GetId());
    return found ? &found->settings : nullptr;
}

Bool Description::SetParameter(const DescID& id, const BaseContainer& settings, const DescID& parent) {
    if (id.IsEmpty()) return false;
    const Int32 type = id[0].dtype;
    DescriptionElement* present = id.GetId() && type != dataType::typeSeparator ? Find(id.GetId()) : nullptr;
    if (!present || (type == dataType::typeButton && present->fromCode)) {
        elements.push_back({id, parent, settings, true});
        return true;
    }
    present->id = id;
    present->settings = settings;
    present->fromCode = true;
    if (parent.GetId() && parent.GetId() != present->parent.GetId()) {
        present->parent = parent;
        auto place = std::find_if(elements.begin(), elements.end(), [&](auto& element) { return &element == present; });
        elements.splice(elements.end(), elements, place);
    }
    return true;
}

std::vector<const DescriptionElement*> Description::GetMembers(Int32 group) const {
    auto isGroup = [&](Int32 id) {
        return std::any_of(elements.begin(), elements.end(), [&](const DescriptionElement& element) {
            return element.id.GetId() == id && element.id[0].dtype == dataType::typeGroup;
        });
    };
    std::vector<const DescriptionElement*> members;
    for (const DescriptionElement& element : elements) {
        Int32 parent = element.parent.GetId();
        if (parent == group || (!group && !isGroup(parent))) members.push_back(&element);
    }
    return members;
}
