// Mail, as the run time asks a module named MAPI32.DLL for it. `companions/mail/` has ours; another one may take its place.
//
// A session belongs to a profile: a mailbox with its owner. Messages are known by ids, which are texts without a certain form.
// Texts are UTF-8, paths those of this machine. What a function hands out is freed with `MAPIFreeBuffer`; what it is given stays
// the caller's.

#pragma once

#include <cstddef>
#include <cstdint>

#include "velmorandine/export.h"

enum MAPI_RESULT : uint32_t {
    mapi_success = 0,
    mapi_user_abort = 1,
    mapi_failure = 2,
    mapi_login_failure = 3,
    mapi_disk_full = 4,
    mapi_no_memory = 5,
    mapi_too_many_sessions = 8,
    mapi_too_many_files = 9,
    mapi_too_many_recipients = 10,
    mapi_attachment_not_found = 11,
    mapi_attachment_not_opened = 12,
    mapi_attachment_not_written = 13,
    mapi_unknown_recipient = 14,
    mapi_no_messages = 16,
    mapi_invalid_message = 17,
    mapi_invalid_session = 19,
    mapi_not_supported = 26,
};

enum MAPI_MESSAGE_FLAGS : uint32_t { message_unread = 1, message_wants_receipt = 2, message_sent = 4 };
enum MAPI_RECIPIENT_KIND : uint32_t { mapi_originator = 0, mapi_to = 1, mapi_copy = 2, mapi_blind_copy = 3 };

struct MapiFileDesc {
    uint32_t reserved, flags;   // 0 data, 1 an embedded document, 2 a static one
    uint32_t position;          // in the message's text; all bits set: nowhere
    const char* path;
    const char* name;   // null or empty: the one in the path
    void* type;
};

struct MapiRecipDesc {
    uint32_t reserved, kind;
    const char* name;
    const char* address;
    uint32_t idSize;
    const void* id;   // what the module knows the person by
};

struct MapiMessage {
    uint32_t reserved;
    const char *subject, *text;
    const char* type;       // null for ordinary mail
    const char* received;   // "2027/03/31 14:05"
    const char* conversation;
    uint32_t flags;
    MapiRecipDesc* originator;
    uint32_t recipientCount;
    MapiRecipDesc* recipients;
    uint32_t fileCount;
    MapiFileDesc* files;
};

// Flags of the functions.
inline constexpr uint32_t mapi_logon_dialog = 0x1, mapi_new_session = 0x2, mapi_dialog = 0x8, mapi_unread_only = 0x20,
                          mapi_envelope_only = 0x40, mapi_peek = 0x80, mapi_body_as_file = 0x200,
                          mapi_read_only = 0x400, mapi_without_attachments = 0x800, mapi_download = 0x1000;
inline constexpr size_t mapi_id_size = 512;   // room for a message's id, with its NUL

KZ_API uint32_t MAPILogon(uint32_t window, const char* profile, const char* password, uint32_t flags, uint32_t reserved,
                          uint32_t* session);
KZ_API uint32_t MAPILogoff(uint32_t session, uint32_t window, uint32_t flags, uint32_t reserved);

KZ_API uint32_t MAPISendMail(uint32_t session, uint32_t window, const MapiMessage* message, uint32_t flags,
                             uint32_t reserved);
// Opens the person's mail program with files attached. `delimiter` parts the paths, and the names.
KZ_API uint32_t MAPISendDocuments(uint32_t window, const char* delimiter, const char* paths, const char* names,
                                  uint32_t reserved);

// The message after `seed`, or the first one for null. `type` null: ordinary mail.
KZ_API uint32_t MAPIFindNext(uint32_t session, uint32_t window, const char* type, const char* seed, uint32_t flags,
                             uint32_t reserved, char* id);
KZ_API uint32_t MAPIReadMail(uint32_t session, uint32_t window, const char* id, uint32_t flags, uint32_t reserved,
                             MapiMessage** message);
// An empty id makes a new message, and receives its id.
KZ_API uint32_t MAPISaveMail(uint32_t session, uint32_t window, const MapiMessage* message, uint32_t flags,
                             uint32_t reserved, char* id);
KZ_API uint32_t MAPIDeleteMail(uint32_t session, uint32_t window, const char* id, uint32_t flags, uint32_t reserved);

KZ_API uint32_t MAPIAddress(uint32_t session, uint32_t window, const char* caption, uint32_t fields, const char* labels,
                            uint32_t count, const MapiRecipDesc* recipients, uint32_t flags, uint32_t reserved,
                            uint32_t* newCount, MapiRecipDesc** newRecipients);
KZ_API uint32_t MAPIDetails(uint32_t session, uint32_t window, const MapiRecipDesc* recipient, uint32_t flags,
                            uint32_t reserved);
KZ_API uint32_t MAPIResolveName(uint32_t session, uint32_t window, const char* name, uint32_t flags, uint32_t reserved,
                                MapiRecipDesc** recipient);
KZ_API uint32_t MAPIFreeBuffer(void* buffer);
