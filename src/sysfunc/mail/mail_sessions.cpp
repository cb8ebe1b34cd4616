#include "sysfunc/mail/mail_sessions.h"

#include <utility>

#include "objmgr/session/session_parts.h"
#include "platform/path.h"
#include "platform/within_memory.h"

namespace {

constexpr char module_name[] = "MAPI32.DLL";

template <class Function>
void find(HMODULE library, const char* name, Function& function) {
    function = reinterpret_cast<Function>(GetProcAddress(library, name));
}

}   // namespace

bool MailState::load() {
    if (library) return true;
    library = LoadLibraryA(module_name);
    if (!library) return false;
    find(library, "MAPILogon", module.logon);
    find(library, "MAPILogoff", module.logoff);
    find(library, "MAPISendMail", module.sendMail);
    find(library, "MAPISendDocuments", module.sendDocuments);
    find(library, "MAPIFindNext", module.findNext);
    find(library, "MAPIReadMail", module.readMail);
    find(library, "MAPISaveMail", module.saveMail);
    find(library, "MAPIDeleteMail", module.deleteMail);
    find(library, "MAPIFreeBuffer", module.freeBuffer);
    find(library, "MAPIAddress", module.address);
    find(library, "MAPIDetails", module.details);
    find(library, "MAPIResolveName", module.resolveName);
    return true;
}

void MailState::close() {
    for (const uint32_t each : std::exchange(sessions, {}))
        if (module.logoff) module.logoff(each, 0, 0, 0);
    if (library) FreeLibrary(std::exchange(library, nullptr));
    module = {};
}

void FN_MailSessionsClose(obThis* session) {
    partOf<MailState>(session).close();
}

int32_t FN_MailIsAvailable() {
    HMODULE library = LoadLibraryA(module_name);
    if (!library) return 0;
    const bool canSend = GetProcAddress(library, "MAPISendDocuments") != nullptr;
    FreeLibrary(library);
    return canSend;
}

int32_t FN_MailWithAttachment(const MAIL_CONTEXT* context, HWND window, const char* path) {
    if (!context || !path || !context->session || !context->session->window_data) return 0;
    return withinMemory(0, [&] {
        HMODULE library = LoadLibraryA(module_name);
        if (!library) return 0;
        decltype(&MAPISendDocuments) send = nullptr;
        find(library, "MAPISendDocuments", send);
        const std::string file = platform::hostPath(path);
        if (send) send(window, ";", file.c_str(), platform::hostName(file).c_str(), 0);
        FreeLibrary(library);
        return send ? 1 : 0;
    });
}
