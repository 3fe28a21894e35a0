/*
 * Finds the words that scene text uses for lists, node classes and animated members, and finds
 * classes from their names. Where no word fits, track parameters fall back to their number.
 */
#include "platform/host/documents/sceneWords.h"

#include <algorithm>
#include <cctype>

const ListWord* wordOf(const BaseList2D& node) {
    NodeListKind kind = node.GetList()->GetKind();
    // Object children match the earlier "object" entry, so the "child" entry serves only children
    // that are not objects.
    if (kind == listChildren && node.IsInstanceOf(baseType::object)) kind = listObjects;
    for (const ListWord& word : kListWords)
        if (word.kind == kind) return &word;
    return nullptr;
}

Bool isWord(std::string_view text) {
    return !text.empty() && !std::isdigit(UInt8(text[0])) && std::all_of(text.begin(), text.end(), [](char c) {
        return std::isalnum(UInt8(c)) || c == '_' || c == '-' || c == '.';
    });
}

const NodeClass* findClassByName(std::string_view name, Int32 base) {
    const String written = name, wanted = written.ToLower();
    const NodeClass* found = nullptr;
    for (const Int32 each : {Int32(baseType::object), Int32(baseType::tag), Int32(baseType::material),
                             Int32(baseType::shader), Int32(baseType::videoPost)}) {
        if (base && base != each) continue;
        for (const NodeClass* nodeClass : nodeClasses(each)) {
            if (nodeClass->name == written) return nodeClass;
            // An exact match returns at once; the first caseless match is only kept in case no
            // exact one follows.
            if (!found && nodeClass->name.ToLower() == wanted) found = nodeClass;
        }
    }
    return found;
}

std::string trackWord(Int32 parameter) {
    for (const auto& [word, member] : kMemberWords)
        if (member == parameter) return word;
    return std::to_string(parameter);
}
