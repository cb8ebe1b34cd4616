// Mail of scripts: the module that does it, and the sessions that are logged on.
//
// `MAPI32.DLL` is loaded with the first logon and stays until the session of scripts ends, which also logs off what is still open.

#pragma once

#include <vector>

#include "objmgr/session/session.h"
#include "platform/module.h"
#include "velmorandine/mail.h"

struct MailModule {   // null: it lacks the function
    decltype(&MAPILogon) logon;
    decltype(&MAPILogoff) logoff;
    decltype(&MAPISendMail) sendMail;
    decltype(&MAPISendDocuments) sendDocuments;
    decltype(&MAPIFindNext) findNext;
    decltype(&MAPIReadMail) readMail;
    decltype(&MAPISaveMail) saveMail;
    decltype(&MAPIDeleteMail) deleteMail;
    decltype(&MAPIFreeBuffer) freeBuffer;
    decltype(&MAPIAddress) address;
    decltype(&MAPIDetails) details;
    decltype(&MAPIResolveName) resolveName;
};

struct MailState {   // a part of the session
    ~MailState() { close(); }
    bool load();   // false without a module
    void close();

    HMODULE library = nullptr;
    MailModule module{};
    std::vector<uint32_t> sessions;
};

struct MAIL_CONTEXT {   // of a module that shows data
    uint32_t unused[7];
    Near<obThis> session;
};

KZ_API int32_t FN_MailIsAvailable();
// Opens the person's mail program with this file attached. 0 when it can't be asked to.
KZ_API int32_t FN_MailWithAttachment(const MAIL_CONTEXT* context, HWND window, const char* path);

void FN_MailSessionsClose(obThis* session);
