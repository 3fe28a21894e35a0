#include "core/objects/ornatrix.h"

OrnatrixAnswer getOrnatrixHair(BaseObject* object) {
    constexpr Int32 kVersion = 1048835;
    if (!object || object->GetType() != objectType::ornatrix) return {nullptr, "Select an Ornatrix Hair Object"};
    GeData value;
    DataRequest request{Int32(String("IInterfaceProvider").GetHash()), &value};
    if (!object->Message(nodeMessage::dataRequest, &request) || !value.GetPointer())
        return {nullptr, "Error retrieving Interface"};
    auto* provider = static_cast<OrnatrixProvider*>(value.GetPointer());
    auto hair = std::static_pointer_cast<const OrnatrixHair>(provider->GetInterface("outputHair", kVersion));
    return {hair, hair ? nullptr : "No Hair found"};
}
