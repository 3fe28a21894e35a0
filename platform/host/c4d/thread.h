// Threads of the host, and who runs where.
#pragma once

#include <memory>

#include "c4d/string.h"

// What operations get as "the thread": it can be asked for a break.
class BaseThread {
public:
    virtual ~BaseThread();
    virtual Bool TestBreak(); // true: the host or the user wants the work to end
};

// A thread of a plug-in: Main runs once on it. The thread must have ended before members of the derived class go; the
// destructor only waits for what is left.
class C4DThread : public BaseThread {
public:
    C4DThread();
    ~C4DThread() override;

    Bool Start(Int32 mode, Int32 priority); // false while it runs
    void End(Bool wait = true);             // asks for a break and waits for Main
    Bool IsRunning() const;
    Bool TestBreak() override;

    virtual void Main() = 0;
    virtual Bool TestDBreak(); // asked at each TestBreak
    virtual const char* GetThreadName();

private:
    struct State;
    std::unique_ptr<State> state;
};

// Ends the host's own evaluation and preview threads, never those of a plug-in.
void StopAllThreads();

Int32 GetCurrentThreadId(); // never -1
BaseThread* GetCurrentThread();
Bool IsMainThread(); // the GUI thread
