// What a transaction server tells an object that it keeps for its clients: it is taken into use, and given back. A class of scripts hears
// of it by events for `kzm_component_activate`, `kzm_component_deactivate` and `kzm_component_canbepooled`.

#pragma once

#include "native/subject.h"
#include "velmorandine/com.h"

class IObjectControl : public IUnknown {
public:
    static constexpr GUID id = {0x4E1B7C21, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x01, 0x03}};
    virtual HRESULT Activate() = 0;
    virtual void Deactivate() = 0;
    virtual int32_t CanBePooled() = 0;   // whether another client may get it
};

namespace ole {

// What the event returns; 0 when the class has none.
int16_t fireComponentEvent(native::Subject& object, const char* token);
void endTransactionsOf(native::Subject& object);   // what a client has left open

}   // namespace ole
