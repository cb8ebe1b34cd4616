// The component layer: how objects of programs and modules are made and called. Its face is velmorandine/automation.h; this is what
// the run time and its companions need besides.
//
// Classes stand in the registry, and their modules stay loaded. Nothing crosses the border of a process: a module that speaks to
// another program does so itself, and waits in `CoWaitForReply`. What is registered and what went wrong is kept for each thread, since
// an object is used on the thread that made it.

#pragma once

#include <string>
#include <vector>

#include "platform/com.h"
#include "velmorandine/automation.h"

// Says what a thread does while a call of another program lasts. Times are in milliseconds since the call began.
class IMessageFilter : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000016);
    // Asked several times a second: PENDINGMSG_CANCELCALL ends the call with an error.
    virtual uint32_t MessagePending(uint32_t elapsed) = 0;
};
inline constexpr uint32_t PENDINGMSG_CANCELCALL = 0;
inline constexpr uint32_t PENDINGMSG_WAITNOPROCESS = 1;

#pragma GCC visibility push(default)   // modules beside the library call these, too

// Of the calling thread. It keeps a reference, and hands out the one before with the reference that it had. Both may be null.
HRESULT CoRegisterMessageFilter(IMessageFilter* filter, IMessageFilter** before);

#pragma GCC visibility pop

namespace platform {

// Calls what belongs to another module. What it throws is `failure`; modules may have a C++ run time of their own.
template <class Call>
HRESULT callOutside(HRESULT failure, Call call) {
    try {
        return call();
    } catch (...) {
        return failure;
    }
}

std::string utf8Of(BSTR text);
inline std::string takeUtf8(BSTR text) {   // and frees it
    std::string taken = utf8Of(text);
    SysFreeString(text);
    return taken;
}

std::string idText(const GUID& id);   // {4E1B7C20-…}

bool isThisMachine(const std::string& name);   // as others call it, or it itself

// `enter` enters the classes that the system brings along. It is called when a class isn't found.
void deliverClassesWith(void (*enter)());

// Of a key below HKEY_CLASSES_ROOT: its value, empty when there is none; whether it is there; the names of those below it.
std::string classesText(const std::string& path, const char* name = nullptr);
bool isClassesKey(const std::string& path);
std::vector<std::string> classesKeys(const std::string& path);

}   // namespace platform
