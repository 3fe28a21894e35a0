// The undo steps of a document.
#pragma once

#include "c4d/node.h"

#include <deque>

// Stands around each call of the host into the module (one message, command or event) on the GUI thread. Undo entries
// of one call that come after the module has closed its step still belong to that step.
class HostCall {
public:
    HostCall();
    ~HostCall();
    static UInt64 Current(); // 0 outside
};

struct NodeState;

struct UndoEntry {
    Int32 type = 0;
    std::unique_ptr<NodeState> state;
};

struct RecordedStep {
    std::vector<UndoEntry> entries;
    UInt64 hostCall = 0;
};

class UndoSteps {
public:
    UndoSteps();
    ~UndoSteps();

    void Start();
    void End();
    void Add(UndoEntry entry);
    const std::vector<UndoEntry>& Last() const; // the step that is open, or was closed last
    Bool Swap(Bool undo);                       // undoes or redoes one step
    Bool Has(Bool undo) const { return !(undo ? done_ : undone_).empty(); }
    void Clear();

private:
    std::deque<RecordedStep> done_, undone_;
    Int32 open_ = 0;
    Bool fresh_ = false; // the open step has no entry yet
};
