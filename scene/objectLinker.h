// Which engine node stands for which host object.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <memory>

struct ObjectLink {};

class ObjectLinker {
public:
    void clear();
    Int32 count() const;
    ObjectLink* findByNode(const Lumora::ApiItem* node);
};

extern std::unique_ptr<ObjectLinker> objectLinker; // of the full send
