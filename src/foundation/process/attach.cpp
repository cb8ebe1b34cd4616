// Runs the library's start-up and shut-down chains.
//
// This file is the last one of the library that is linked, so its object is made after all others and destroyed
// before them: the subsystems find everything in order.

#include "foundation/process/tasks.h"
#include "platform/module.h"

namespace {

struct Attachment {
    Attachment() { DllMain(GetModuleHandleA("rari80.dll"), DLL_PROCESS_ATTACH, nullptr); }
    ~Attachment() { DllMain(process::libraryModule(), DLL_PROCESS_DETACH, nullptr); }
} attachment;

}   // namespace
