#include "core/nodes/parameter.h"

namespace {

// Empty when the parameter is missing or, with a type asked for, of another one. Empty values read as the fallback.
GeData read(const BaseList2D* node, Int32 id, Int32 type = dataType::typeNone) {
    GeData value;
    if (!node || !node->GetParameter(id, value) || (type && value.GetType() != type)) return {};
    return value;
}

} // namespace

Int32 getPrmInt(const BaseList2D* node, Int32 id, Int32 fallback) {
    return read(node, id, dataType::typeInt32).GetInt32(fallback);
}

Float getPrmFloat(const BaseList2D* node, Int32 id, Float fallback) {
    return read(node, id, dataType::typeFloat).GetFloat(fallback);
}

Vector getPrmVector(const BaseList2D* node, Int32 id, const Vector& fallback) {
    return read(node, id, dataType::typeVector).GetVector(fallback);
}

Bool getPrmBool(const BaseList2D* node, Int32 id, Bool fallback) {
    const GeData value = read(node, id);
    return value.IsEmpty() ? fallback : value.GetInt32() != 0;
}

String getPrmString(const BaseList2D* node, Int32 id) {
    return read(node, id).GetString();
}

Filename getPrmFilename(const BaseList2D* node, Int32 id, const Filename& fallback) {
    return read(node, id).GetFilename(fallback);
}

BaseList2D* getPrmLink(const BaseList2D* node, Int32 id) {
    return getPrmLinkOfType(node, id, 0);
}

BaseList2D* getPrmLinkOfType(const BaseList2D* node, Int32 id, Int32 type) {
    const GeData value = read(node, id, dataType::typeLink);
    return value.IsEmpty() ? nullptr : value.GetLink(node->GetDocument(), type);
}

BaseShader* getShader(const BaseList2D* node, Int32 id) {
    return static_cast<BaseShader*>(getPrmLinkOfType(node, id, baseType::shader));
}

std::vector<BaseList2D*> getInExcludeObjects(const BaseDocument* document, const BaseList2D* node, Int32 id) {
    std::vector<BaseList2D*> nodes;
    const GeData value = read(node, id);
    const InExcludeData* list = value.GetCustomData<InExcludeData>();
    for (Int32 i = 0; list && i < list->GetObjectCount(); ++i) {
        BaseList2D* entry = list->ObjectFromIndex(document, i);
        if (entry && list->GetFlags(i) != 0) nodes.push_back(entry);
    }
    return nodes;
}

void setPrmInt(BaseList2D* node, Int32 id, Int32 value) {
    if (node) node->SetParameter(id, value);
}

void setPrmFloat(BaseList2D* node, Int32 id, Float value) {
    if (node) node->SetParameter(id, value);
}
