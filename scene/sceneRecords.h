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
    // Reads the objects that changed into the records that they have. False: there are other records now, and all has
    // to be read.
    struct Edits {
        std::vector<ObjectSettings*> objects, hairs; // records of the groups, and of hair
        Bool instancesRead = false, instancesMoved = false;
    };
    Bool readEdits(BaseDocument* document, Bool named, Edits& edits);
    void forget() { isCurrent = false; } // the next look reads all

private:
    friend class RecordWalk;
    class Search;

    // The groups come first.
    enum List : Int32 { noList = -1, instanceList = 4, particleList, hairList, listCount };
    std::vector<ObjectSettings>& listAt(Int32 list);

    struct Met {
        const BaseObject* object = nullptr;
        UInt64 state = 0;
        std::size_t end = 0;             // behind the last one that lies below
        Int32 list = noList, place = -1; // of its record
        Bool isClosed = false;           // what lies below was left out
        Bool isRestless = false;         // it may change without a change of its own
        Bool isNumbered = false;         // numbers go on from here to what comes later: all has to be read with it
    };
    Bool readAgain(std::size_t index, Edits& edits);

    std::vector<Met> met; // every object in the order of the walk
    UInt64 common = 0;    // state of what all records depend on
    Bool isCurrent = false, isNamed = false;
};
