// What means nothing to the artist, and changes no picture.
#pragma once

#include "platform/host/nodes/nodeAccess.h"
#include "tests/endurance/randomScene.h"

#include <algorithm>
#include <functional>
#include <initializer_list>

constexpr Int32 kWidth = 120, kHeight = 80; // of all pictures

// An open scene, in a process that renders it and ends.
struct OpenScene {
    BaseDocument* document = nullptr; // the active one
    std::string folder;               // that it was read from, with its images in "tex"
    RandomScene& random;              // deals whatever a change needs
    enum { finalFrame, newLiveRender, runningLiveRender } picture = finalFrame;
};

struct NeutralChange {
    std::string name;
    std::function<Bool(OpenScene&)> make; // false: there is nothing to change
};

std::vector<NeutralChange> objectChanges(); // also lengths and time
std::vector<NeutralChange> lookChanges();   // materials and textures
std::vector<NeutralChange> hostChanges();   // what host and live render do on the way

// ---- For all of them

std::vector<BaseList2D*> allNodes(BaseDocument& document);
inline Bool isAnyOf(const BaseList2D* node, std::initializer_list<Int32> types) {
    return std::ranges::find(types, node->GetType()) != types.end();
}
template <class T = BaseList2D>
std::vector<T*> allOf(BaseDocument& document, std::initializer_list<Int32> types) {
    std::vector<T*> found;
    for (BaseList2D* node : allNodes(document))
        if (isAnyOf(node, types)) found.push_back(static_cast<T*>(node));
    return found;
}
template <class T>
std::vector<T*> listFrom(T* first) {
    std::vector<T*> found;
    for (; first; first = first->GetNext()) found.push_back(first);
    return found;
}
inline Bool has(BaseDocument& document, std::initializer_list<Int32> types) {
    return !allOf(document, types).empty();
}
void startLiveRender();                   // of the active document
void followEdits();                       // until the live render has seen them
Bool hasRenderer(BaseDocument& document); // with settings of its own
Bool isDisplaced(BaseDocument& document); // which begins at the corners of the polygons
