// Values in the messages of connections: parcels (sessions/parcels.h) as bytes, and back.
//
// Each begins with a tag, whose lowest 7 bits say what follows; with the highest it is null, and mostly nothing does:
//
//     0 to 19   a simple value of that type, most significant byte first. A text has its length before it, and its NUL
//     120       a variable: the class it is declared with here, the flags of its cell, its value
//     121       an array: what its items are, their class and flags, the bounds of a bounded one, their number, the items
//     122       an item of an enumeration: the name of the type, 16 bits
//     124       an object that is copied: class, number of fields, fields
//     125       no object
//     126       an object that stays where it is: 0, the number of its session, its id there, two names of its class. When the reader
//               has given it to the writer itself: 1, the reader's own id of it, and the writer's proxy as above, for older readers
//
// An item of an array of copied objects has neither tag nor class, unless there is none.
//
// The reader believes nothing. What a cell's flags are follows from the tag, items have the array's type, a count fits the bounds and
// the bytes that are left, and nesting ends at 100.

#pragma once

#include "distrib/transport/connection.h"
#include "sessions/parcels.h"

struct ValueContext {
    SMI_CONNECTION* connection;         // gets the errors, and holds objects for the other side. Null: there is none
    SMI_TRACE_OPTIONS* trace;           // or null
    uint32_t session;                   // of the writer, for traces
    ob_session_link* link;              // to the session at the other end: objects that were read are used through it
    ob_session_object* own = nullptr;   // of this side: its objects may come home
};

// A failure leaves a useless message.
HRESULT writeValue(const ValueContext& context, SMIMSG* message, const session_calls::Parcel& value);

// With `isArgument`, the value may be a variable.
HRESULT readValue(const ValueContext& context, DataIter* reader, bool isArgument, session_calls::Parcel* out);

// The class that the next type of a signature names, or null; *signature moves on to the one after it. A signature that ends too
// early is at its end from then on.
const char* nextArgumentClassName(const char** signature, std::string* className);

namespace value_tags {

inline constexpr uint8_t null_flag = 0x80, reference = 120, array = 121, enumeration = 122, invalid = 123,
                         structure = 124, no_object = 125, object = 126;

}   // namespace value_tags
