// The check-out registry of a library: who works on which of its entries.
//
// It is one chain of data blocks with a record for each entry: other library, entry name and user, each with its NUL,
// and a status byte. It is small and always read and written as a whole.

#pragma once

#include "objmgr/library/library.h"

namespace library {

struct CheckOut {
    std::string otherLibrary;   // empty for an entry that is only registered
    std::string name;
    std::string user;
    char status;
};

// Takes the first record of an entry out, as part of the operation under way. None when there is none.
std::optional<CheckOut> dropFromRegistry(LMI_LIBRARY& library, const char* name);

// Frees an entry that has been deleted here in the library that it was checked out with.
void clearInOtherLibrary(const LMI_LIBRARY& library, const CheckOut& checkOut);

}   // namespace library
