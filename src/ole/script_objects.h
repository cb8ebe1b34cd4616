// Objects of scripts, as other programs see them.
//
// A program that knows nothing of this run time drives such an object by the names of its public fields and functions, in any case. Each
// has a number from 1, the same for reading and writing. A field that is an array takes subscripts.
//
// What a script throws and doesn't catch is told to the program: as DISP_E_EXCEPTION, and for the thread with text and place
// (`GetErrorInfo`). It never ends the program.

#pragma once

#include <string>

#include "native/subject.h"
#include "objmgr/instances/instance.h"
#include "velmorandine/automation.h"

namespace ole {

// Every `IDispatch` that stands for an object of a script also answers this.
class IScriptObject : public IUnknown {
public:
    static constexpr GUID id = {0x4E1B7C21, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x01, 0x01}};
    virtual ob_obinst* instanceIn(obThis* session) = 0;   // null when it belongs to another session, or has gone
    virtual native::Subject& subject() = 0;
};

// With a reference for the caller. It holds the object, and stays harmless when the session ends first. The class id is that under
// which others create the class, or IID_NULL.
HRESULT wrapScriptObject(obThis* session, ob_obinst* instance, IDispatch** out, const GUID& classId = IID_NULL);

// In descriptions each overload of a function has a number of its own. All of them call the function that fits.
constexpr DISPID overloadOf(int32_t member, int32_t overload) {
    return member | overload << 16;
}
constexpr int32_t memberOf(DISPID id) {
    return id & 0xFFFF;
}

// What the objects of a session keep alive: the program that made it may let go of it first. Null for none.
void serveObjectsOf(obThis* session, IUnknown* server);

// ---- problems

enum class Problem { memory = 1, unknownClass, notCreated, otherCode, noArray, failed, noSuchFunction, notConverted };
// For `Invoke`. Null is nobody who wants to know. Always DISP_E_EXCEPTION.
HRESULT tellProblem(EXCEPINFO* out, const std::string& source, Problem problem);
void tellError(const native::ScriptError& error);   // for `GetErrorInfo`

}   // namespace ole

// The problem as a number. 0.
KZ_API int32_t KZROI_PopulateOLEException(EXCEPINFO* out, const char* source /* null for the system */,
                                          int32_t problem);
