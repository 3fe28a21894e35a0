// One look at the objects of a document: a record for each that the engine has to know, sorted by what becomes of it.
// It remembers what it met, so that the next look reads only what has changed since.
#pragma once

#include "core/objects/objectSettings.h"

#include <array>

struct SceneRecords {
    std::array<std::vector<ObjectSettings>, 4> groups;
    std::vector<ObjectSettings> instances, particles, hairs;

    // With `named` the records get their paths. False: cancelled.
    Bool read(BaseDocument* document, Bool named);
    // Reads the objects that changed into the records that they have, and adds these to the list. False: there are
    // other records now, and all has to be read.
    Bool readEdits(BaseDocument* document, std::vector<ObjectSettings*>& edited);
    void forget() { canFollow = false; } // the next look reads all

private:
    friend class RecordWalk;
    class Search;

    struct Met {
        const BaseObject* object = nullptr;
        Int64 state = 0;
        std::size_t end = 0;          // behind the last one that lies below
        Int32 group = -1, place = -1; // of its record
        Bool isElsewhere = false;     // it gave records that are in no group
        Bool isClosed = false;        // what lies below was left out
        Bool isRestless = false;      // it may change without a change of its own
    };
    Bool readAgain(BaseDocument* document, std::size_t index, std::vector<ObjectSettings*>& edited);

    std::vector<Met> met; // every object in the order of the walk
    Int64 common = 0;     // state of what all records depend on
    Bool canFollow = true;
};
