// A child of `fork` has only the thread that called it. Locks that others held would stay locked for ever, over
// lists that were being changed. So the heap stands still while the process divides.
//
// The free blocks that other threads held by themselves are lost to the child: their lists had no lock.

#include "foundation/memory/heap/labels.h"
#include "foundation/memory/heap/report.h"
#include "foundation/memory/heap/settings.h"
#include "platform/thread.h"

namespace heap {

void surviveForks() {
    platform::aroundFork(holdEverything, releaseEverything, [] {
        resetLogLock();
        releaseEverything();
    });
}

}   // namespace heap
