// Objects that are no structures: references to other servers' objects, result sets, and unions.

#pragma once

#include "appserver/marshaller/values.h"

namespace corvane {

// Without an instance: an empty one, or no reference. A union has to be there.
HRESULT writeObject(const ValueContext& context, ValueWriter& writer, ObjectKind kind, ob_obinst* instance,
                    bool isNull);
HRESULT readObject(const ValueContext& context, ValueReader& reader, ObjectKind kind, const Place& place, Parcel& out);

// On the session's thread, once there are cells for them: else the parcel's end asks the session to do it later.
void letGoOfObjects(Parcel& parcel);

// What was read, as long as it is no cell yet.
struct ReceivedValue : Parcel {
    ReceivedValue() = default;
    ReceivedValue(ReceivedValue&&) = default;
    ~ReceivedValue() { letGoOfObjects(*this); }
};

}   // namespace corvane
