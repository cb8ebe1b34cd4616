// Objects of scripts, as other programs see them.

#pragma once

#include "objmgr/instances/instance.h"
#include "velmorandine/automation.h"

namespace ole {

// Every `IDispatch` that stands for an object of a script also answers this.
class IScriptObject : public IUnknown {
public:
    static constexpr GUID id = {0x4E1B7C21, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x01, 0x01}};
    virtual ob_obinst* instanceIn(obThis* session) = 0;   // null when it belongs to another session, or has gone
};

// With a reference for the caller. It holds the object, and stays harmless when the session ends first.
HRESULT wrapScriptObject(obThis* session, ob_obinst* instance, IDispatch** out);

}   // namespace ole
