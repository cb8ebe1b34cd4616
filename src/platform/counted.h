// Reference-counted objects, and the pointer that callers hold them by: those that programs and modules of others have, too.

#pragma once

#include "platform/com.h"
#include "platform/lock.h"
#include "velmorandine/counted.h"

namespace platform {

using automation::Counted;
using automation::CountedObject;
using automation::query;

// What an interface's own operation `deleteThis` does: ends the object, and with bit 0 frees its memory.
template <class Object>
void deleteObject(Object* object, int32_t flags) {
    if (flags & 1)
        delete object;
    else
        object->~Object();
}

}   // namespace platform
