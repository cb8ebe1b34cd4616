// Functions of mail sessions. Each asks the mail module, and answers by the items of the enumeration MailResult.

#include <cstring>
#include <initializer_list>

#include "class_fields.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/references.h"
#include "sysfunc/mail/mail_sessions.h"
#include "sysfunc/mail/mail_values.h"

using namespace sysfunc;
using namespace mail_values;

namespace {

constexpr uint16_t mail_result = system_enumerations::MailResult;
constexpr uint32_t session_handle = system_classes::MailSession::SessionHandle;

enum MailResult : int32_t {
    succeeded = 0,
    failed = 1,
    aborted = 2,
    login_failed = 3,
    disk_full = 4,
    no_memory = 5,
    too_many_sessions = 7,
    too_many_files = 8,
    too_many_recipients = 9,
    attachment_not_found = 10,
    attachment_not_written = 12,
    unknown_recipient = 13,
    no_messages = 17,
};

struct Meaning {
    MAPI_RESULT result;
    MailResult answer;
};

// What the module may answer, as the function tells it to the script. Anything else is a failure.
MailResult meaningOf(uint32_t result, std::initializer_list<Meaning> meanings) {
    if (result == mapi_success) return succeeded;
    for (const Meaning& each : meanings)
        if (each.result == result) return each.answer;
    return failed;
}

constexpr std::initializer_list<Meaning> usual = {{mapi_user_abort, aborted}, {mapi_no_memory, no_memory}};

int32_t give(obThis* session, MailResult result) {
    return giveItem(session, result, mail_result);
}
int32_t giveNullResult(obThis* session) {
    return giveItem(session, failed, mail_result, true);
}

struct MailSession {
    explicit MailSession(obThis* session) : object(calledObject(session)), state(partOf<MailState>(session)) {
        if (object) handle = static_cast<uint32_t>(ob_get_long_field(session, object, session_handle));
    }
    bool isLoggedOn() const { return handle && state.library; }

    ob_obinst* const object;
    MailState& state;
    uint32_t handle = 0;
};

// The frame of a function: null for null, a failure before the logon. `call` does the rest.
template <class Call>
int32_t answer(obThis* session, const MailSession& mail, const Arguments& arguments, Call call) {
    if (!mail.object || arguments.anyNull()) return giveNullResult(session);
    return give(session, mail.isLoggedOn() ? call() : failed);
}

ob_obinst* objectIn(obThis* session, const OT_REFPAK* variable) {
    const OB_DATA_NODE* cell = variable ? references::target(session, variable) : nullptr;
    return cell && !cell->isNull() && cell->holdsObject() ? cell->instance.get() : nullptr;
}

}   // namespace

// ---- sessions

SYSTEM_FUNCTION(fnmailLogon) {
    Arguments arguments(session, count);
    std::string profile, password;
    if (count >= 2) {
        profile = arguments.text();
        password = arguments.text();
    }
    const int32_t option = arguments.hasMore() ? arguments.item() : -1;
    const MailSession mail(session);
    if (!mail.object || arguments.anyNull()) return giveNullResult(session);
    if (!mail.state.load() || !mail.state.module.logon) return give(session, failed);

    const uint32_t flags = option == 0   ? mapi_logon_dialog | mapi_download
                           : option == 1 ? mapi_logon_dialog | mapi_new_session
                           : option == 2 ? mapi_logon_dialog | mapi_new_session | mapi_download
                                         : mapi_logon_dialog;
    uint32_t handle = 0;
    const uint32_t result = mail.state.module.logon(0, profile.c_str(), password.c_str(), flags, 0, &handle);
    if (result == mapi_success) {
        mail.state.sessions.push_back(handle);
        ob_set_long_field(session, mail.object, session_handle, static_cast<int32_t>(handle));
    }
    return give(session, meaningOf(result, {{mapi_user_abort, aborted},
                                            {mapi_login_failure, login_failed},
                                            {mapi_no_memory, no_memory},
                                            {mapi_too_many_sessions, too_many_sessions}}));
}

SYSTEM_FUNCTION(fnmailLogoff) {
    const MailSession mail(session);
    return answer(session, mail, Arguments(session, count), [&] {
        if (!mail.state.module.logoff) return failed;
        const uint32_t result = mail.state.module.logoff(mail.handle, 0, 0, 0);
        if (result == mapi_success) {
            ob_set_long_field(session, mail.object, session_handle, 0);
            std::erase(mail.state.sessions, mail.handle);
        }
        return meaningOf(result, {{mapi_no_memory, no_memory}});
    });
}

SYSTEM_FUNCTION(fnmailHandle) {
    const MailSession mail(session);
    return giveUnsignedLong(session, mail.handle, !mail.object);
}

// ---- the mailbox

SYSTEM_FUNCTION(fnmailGetMessages) {
    Arguments arguments(session, count);
    std::string type;
    bool isUnreadOnly = false;
    while (arguments.hasMore()) {
        OB_DATA_NODE* argument = arguments.cellWithText();
        if (arguments.lastWasNull()) continue;
        if (argument->type == type_boolean)
            isUnreadOnly = argument->unsignedInteger != 0;
        else
            type = bytesOf(session, argument);
    }
    const MailSession mail(session);
    return answer(session, mail, arguments, [&] {
        if (!mail.state.module.findNext) return failed;
        std::vector<std::string> ids;
        uint32_t result;
        for (;;) {
            char id[mapi_id_size] = "";
            result = mail.state.module.findNext(mail.handle, 0, type.empty() ? nullptr : type.c_str(),
                                                ids.empty() ? nullptr : ids.back().c_str(),
                                                isUnreadOnly ? mapi_unread_only : 0, 0, id);
            if (result != mapi_success) break;
            ids.emplace_back(id, strnlen(id, sizeof id));
        }
        fillIds(session, mail.object, ids);
        return meaningOf(result, {{mapi_user_abort, aborted},
                                  {mapi_no_memory, no_memory},
                                  {mapi_no_messages, ids.empty() ? no_messages : succeeded}});
    });
}

SYSTEM_FUNCTION(fnmailReadMessage) {
    Arguments arguments(session, count);
    const std::string id(arguments.text());
    const OT_REFPAK* variable = arguments.variableWithValue();
    const int32_t option = arguments.item();
    const bool marksAsRead = arguments.item() != 0;
    const MailSession mail(session);
    return answer(session, mail, arguments, [&] {
        ob_obinst* message = objectIn(session, variable);
        if (!mail.state.module.readMail || !message) return failed;
        const uint32_t flags = option == 1   ? mapi_envelope_only
                               : option == 2 ? mapi_without_attachments
                               : option == 3 ? mapi_body_as_file
                                             : 0;
        MapiMessage* read = nullptr;
        const uint32_t result =
            mail.state.module.readMail(mail.handle, 0, id.c_str(), flags | (marksAsRead ? 0 : mapi_peek), 0, &read);
        if (result == mapi_success && read) {
            fillMessage(session, message, *read);
            if (mail.state.module.freeBuffer) mail.state.module.freeBuffer(read);
        }
        return meaningOf(result, {{mapi_disk_full, disk_full},
                                  {mapi_no_memory, no_memory},
                                  {mapi_too_many_files, too_many_files},
                                  {mapi_too_many_recipients, too_many_recipients},
                                  {mapi_attachment_not_written, attachment_not_written}});
    });
}

SYSTEM_FUNCTION(fnmailSaveMessage) {
    Arguments arguments(session, count);
    const std::string given(arguments.text());
    ob_obinst* message = arguments.object();
    const MailSession mail(session);
    return answer(session, mail, arguments, [&] {
        char id[mapi_id_size] = "";
        if (!mail.state.module.saveMail || !message || given.size() >= sizeof id) return failed;
        given.copy(id, given.size());
        const GivenMessage content(session, message);
        return meaningOf(mail.state.module.saveMail(mail.handle, 0, &content, 0, 0, id), usual);
    });
}

SYSTEM_FUNCTION(fnmailDeleteMessage) {
    Arguments arguments(session, count);
    const std::string id(arguments.text());
    const MailSession mail(session);
    return answer(session, mail, arguments, [&] {
        if (!mail.state.module.deleteMail) return failed;
        return meaningOf(mail.state.module.deleteMail(mail.handle, 0, id.c_str(), 0, 0), usual);
    });
}

// ---- sending

namespace {

// Somebody is to fill in the rest when it isn't clear who gets it.
bool needsPerson(const GivenMessage& message) {
    return message->recipientCount == 0 || !*message->recipients[0].name;
}

}   // namespace

SYSTEM_FUNCTION(fnmailSend) {
    Arguments arguments(session, count);
    const bool hasMessage = arguments.hasMore();
    ob_obinst* message = hasMessage ? arguments.object() : nullptr;
    const MailSession mail(session);
    return answer(session, mail, arguments, [&] {
        uint32_t result = mapi_failure;
        if (message && mail.state.module.sendMail) {
            const GivenMessage content(session, message);
            result = mail.state.module.sendMail(mail.handle, 0, &content, needsPerson(content) ? mapi_dialog : 0, 0);
        } else if (!hasMessage && mail.state.module.sendDocuments) {
            result = mail.state.module.sendDocuments(0, "", "", "", 0);
        }
        return meaningOf(result, {{mapi_user_abort, aborted},
                                  {mapi_login_failure, login_failed},
                                  {mapi_disk_full, disk_full},
                                  {mapi_no_memory, no_memory},
                                  {mapi_too_many_sessions, too_many_sessions},
                                  {mapi_too_many_files, too_many_files},
                                  {mapi_too_many_recipients, too_many_recipients},
                                  {mapi_attachment_not_found, attachment_not_found},
                                  {mapi_unknown_recipient, unknown_recipient}});
    });
}

// ---- people

SYSTEM_FUNCTION(fnmailAddress) {
    Arguments arguments(session, count);
    const bool hasMessage = arguments.hasMore();
    const OT_REFPAK* variable = hasMessage ? arguments.variableWithValue() : nullptr;
    const MailSession mail(session);
    return answer(session, mail, arguments, [&] {
        ob_obinst* message = objectIn(session, variable);
        if (!mail.state.module.address || (hasMessage && !message)) return failed;
        uint32_t newCount = 0;
        MapiRecipDesc* chosen = nullptr;
        uint32_t result;
        if (message) {
            const GivenMessage content(session, message);
            result = mail.state.module.address(mail.handle, 0, nullptr, 2, nullptr, content->recipientCount,
                                               content->recipients, 0, 0, &newCount, &chosen);
        } else {
            result =
                mail.state.module.address(mail.handle, 0, nullptr, 0, nullptr, 0, nullptr, 0, 0, &newCount, &chosen);
        }
        if (result == mapi_success && chosen) {
            std::vector<const MapiRecipDesc*> people;
            for (uint32_t i = 0; i < newCount; ++i) people.push_back(chosen + i);
            if (message && newCount) fillRecipients(session, message, people);
            if (mail.state.module.freeBuffer) mail.state.module.freeBuffer(chosen);
        }
        return meaningOf(result, usual);
    });
}

constexpr std::initializer_list<Meaning> for_people = {
    {mapi_user_abort, aborted}, {mapi_no_memory, no_memory}, {mapi_unknown_recipient, unknown_recipient}};

SYSTEM_FUNCTION(fnmailRecipientDetails) {
    Arguments arguments(session, count);
    ob_obinst* recipient = arguments.object();
    const bool allowsChanges = arguments.hasMore() && arguments.item();
    const MailSession mail(session);
    return answer(session, mail, arguments, [&] {
        if (!mail.state.module.details || !recipient) return failed;
        const MapiRecipDesc content = recipientOf(session, recipient);
        const uint32_t flags = allowsChanges ? 0 : mapi_read_only;
        return meaningOf(mail.state.module.details(mail.handle, 0, &content, flags, 0), for_people);
    });
}

SYSTEM_FUNCTION(fnmailResolveRecipient) {
    Arguments arguments(session, count);
    OT_REFPAK* variable = arguments.variableWithValue();
    const bool allowsChanges = arguments.hasMore() && arguments.item();
    const MailSession mail(session);
    return answer(session, mail, arguments, [&] {
        OB_DATA_NODE* target = variable ? references::target(session, variable) : nullptr;
        ob_obinst* recipient = objectIn(session, variable);
        if (!mail.state.module.resolveName || !target || target->isNull()) return failed;
        const std::string name(recipient ? std::string_view(recipientOf(session, recipient).name)
                                         : bytesOf(session, target));
        MapiRecipDesc* resolved = nullptr;
        const uint32_t flags = allowsChanges ? mapi_dialog : mapi_dialog | mapi_read_only;
        const uint32_t result = mail.state.module.resolveName(mail.handle, 0, name.c_str(), flags, 0, &resolved);
        if (result == mapi_success && resolved) {
            if (recipient)
                fillRecipient(session, recipient, *resolved);
            else
                assignText(session, variable, resolved->name ? resolved->name : "");
            if (mail.state.module.freeBuffer) mail.state.module.freeBuffer(resolved);
        }
        return meaningOf(result, for_people);
    });
}
