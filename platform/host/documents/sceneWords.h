// Words that scene files use for lists, types and animated members.
#pragma once

#include "c4d/animation.h"
#include "platform/host/nodes/nodeAccess.h"

#include <string>
#include <string_view>

struct ListWord {
    NodeListKind kind;
    const char* word;
    Int32 base;     // what the nodes in the list are
    Int32 onlyType; // 0: the file names the type of each
};

constexpr ListWord kListWords[] = {
    {listObjects, "object", baseType::object, 0},
    {listMaterials, "material", baseType::material, 0},
    {listTags, "tag", baseType::tag, 0},
    {listShaders, "shader", baseType::shader, 0},
    {listRenderData, "renderdata", baseType::renderData, baseType::renderData},
    {listVideoPosts, "videopost", baseType::videoPost, 0},
    {listMultipass, "pass", multipassObject::Zmultipass, multipassObject::Zmultipass},
    {listLayers, "layer", baseType::layer, baseType::layer},
    {listChildren, "child", 0, 0}, // objects say "object" here too
};

const ListWord* wordOf(const BaseList2D& node);
const NodeClass* findClassByName(std::string_view name, Int32 base); // whatever the case; base 0: any
Bool isWord(std::string_view text);                                  // could stand in a file without quotes

constexpr std::pair<const char*, Int32> kMemberWords[] = {
    {"position", animatedMember::position}, {"rotation", animatedMember::rotation}, {"scale", animatedMember::scale}};
std::string trackWord(Int32 parameter);
