// Library files, as others than scripts list and add them.

#pragma once

#include "foundation/export.h"
#include "objmgr/library/lmi.h"

struct FN_LIBLISTCTX {                 // one listing
    char dateMask[64], timeMask[64];   // compiled
    char* text;                        // in the heap (`KzHeap_free`); null while it is empty
    uint32_t used, room;               // without and with the NUL at its end
    int32_t isExecutable;              // also compiled entries are listed
    int32_t hasKinds;                  // each line tells the kind of the object
};
// Adds a line for an entry; as `LMI_ListEntriesExtended` calls it. Entries that are no objects are left out.
KZ_API void FN_LibraryEntryList(const LMI_ENTRY_INFO_EXTENDED* entry, FN_LIBLISTCTX* list);

// For the session of this thread. 1, or negative: -2 when it names none, or one can't be added.
KZ_API int32_t AddToLibraryList(const char* list /* parted by commas */);
