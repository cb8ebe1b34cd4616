#include "sysfunc/mail/mail_values.h"

#include <algorithm>

#include "class_fields.h"
#include "objmgr/handlers/call.h"
#include "objmgr/handlers/object_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/assignment.h"
#include "platform/path.h"

using namespace sysfunc;

namespace {

constexpr ob_class_hndl recipient_class = system_classes::MailRecipient::class_code,
                        file_class = system_classes::MailFile::class_code;

enum MessageField : uint32_t {
    receipt_requested = system_classes::MailMessage::ReceiptRequested,
    sent = system_classes::MailMessage::Sent,
    unread = system_classes::MailMessage::Unread,
    subject = system_classes::MailMessage::Subject,
    text = system_classes::MailMessage::Text,
    message_type = system_classes::MailMessage::MessageType,
    date_received = system_classes::MailMessage::DateReceived,
    conversation_id = system_classes::MailMessage::ConversationId,
    recipients = system_classes::MailMessage::Recipients,
    files = system_classes::MailMessage::Files,
};
enum RecipientField : uint32_t {
    entry_id = system_classes::MailRecipient::EntryId,
    recipient_kind = system_classes::MailRecipient::Kind,
    recipient_name = system_classes::MailRecipient::Name,
    recipient_address = system_classes::MailRecipient::Address,
};
enum FileField : uint32_t {
    file_kind = system_classes::MailFile::Kind,
    path_name = system_classes::MailFile::PathName,
    file_name = system_classes::MailFile::FileName,
    file_position = system_classes::MailFile::Position,
};
constexpr uint32_t message_ids = system_classes::MailSession::MessageIds;

// Scripts number the kinds of recipients in another way. What they don't know goes to the recipient.
constexpr uint32_t kinds[] = {mapi_to, mapi_copy, mapi_originator, mapi_blind_copy};

const char* textIn(obThis* session, ob_obinst* instance, uint32_t field) {
    const auto* value = static_cast<const char*>(ob_get_ptr_field(session, instance, field));
    return value ? value : "";
}

std::string_view orEmpty(const char* value) {
    return value ? value : "";
}

// A new list of objects in a field. `fill` gets each with its place.
template <class Fill>
void fillList(obThis* session, ob_obinst* instance, uint32_t field, ob_class_hndl type, size_t count, Fill fill) {
    ob_narray* list = made(ot_array_create_unbounded(session, {session->typedef_group_id, type}, 0));
    for (uint32_t i = 0; i < count; ++i) {
        OB_DATA_NODE* item = made(ot_array_index(session, list, i));
        if (!item->instance) {
            ob_obinst* created = nullptr;
            ob_instantiate_system_object(session, type, &created);
            ot_assign_lvalue_obinst(session, item, made(created), 0);
        }
        fill(item->instance.get(), i);
    }
    ob_set_array_field(session, instance, field, list);
}

}   // namespace

namespace mail_values {

MapiRecipDesc recipientOf(obThis* session, ob_obinst* recipient) {
    const auto kind = static_cast<uint32_t>(ob_get_int_field(session, recipient, recipient_kind));
    auto* id = static_cast<OB_BLOB*>(ob_get_ptr_field(session, recipient, entry_id));
    return {.reserved = 0,
            .kind = kind < std::size(kinds) ? kinds[kind] : uint32_t{mapi_to},
            .name = textIn(session, recipient, recipient_name),
            .address = textIn(session, recipient, recipient_address),
            .idSize = id ? id->length : 0,
            .id = id ? id->bytes() : nullptr};
}

GivenMessage::GivenMessage(obThis* session, ob_obinst* message) {
    for (ob_obinst* each : objectsIn(session, message, recipients)) recipients_.push_back(recipientOf(session, each));
    for (ob_obinst* each : objectsIn(session, message, files)) {
        const std::string& path = paths_.emplace_back(platform::hostPath(textIn(session, each, path_name)));
        const auto kind = static_cast<uint32_t>(ob_get_int_field(session, each, file_kind));
        files_.push_back({.reserved = 0,
                          .flags = kind <= 2 ? kind : 0,
                          .position = ob_get_ulong_field(session, each, file_position),
                          .path = path.c_str(),
                          .name = textIn(session, each, file_name),
                          .type = nullptr});
    }
    const char* type = textIn(session, message, message_type);
    record_ = {.reserved = 0,
               .subject = textIn(session, message, subject),
               .text = textIn(session, message, text),
               .type = *type ? type : nullptr,
               .received = nullptr,
               .conversation = textIn(session, message, conversation_id),
               .flags = ob_get_int_field(session, message, receipt_requested) ? message_wants_receipt : 0u,
               .originator = nullptr,
               .recipientCount = static_cast<uint32_t>(recipients_.size()),
               .recipients = recipients_.data(),
               .fileCount = static_cast<uint32_t>(files_.size()),
               .files = files_.data()};
}

void fillRecipient(obThis* session, ob_obinst* recipient, const MapiRecipDesc& from) {
    const uint32_t idSize = from.id ? from.idSize : 0;
    ob_set_ptr_field(session, recipient, entry_id, newBlob(session, from.id, idSize));
    const auto kind = std::ranges::find(kinds, from.kind);
    ob_set_int_field(session, recipient, recipient_kind,
                     kind == std::end(kinds) ? 0 : static_cast<int32_t>(kind - std::begin(kinds)));
    setTextField(session, recipient, recipient_name, orEmpty(from.name));
    setTextField(session, recipient, recipient_address, orEmpty(from.address));
}

void fillRecipients(obThis* session, ob_obinst* message, const std::vector<const MapiRecipDesc*>& from) {
    fillList(session, message, recipients, recipient_class, from.size(),
             [&](ob_obinst* each, uint32_t i) { fillRecipient(session, each, *from[i]); });
}

void fillMessage(obThis* session, ob_obinst* message, const MapiMessage& from) {
    ob_set_int_field(session, message, receipt_requested, (from.flags & message_wants_receipt) != 0);
    ob_set_int_field(session, message, sent, (from.flags & message_sent) != 0);
    ob_set_int_field(session, message, unread, (from.flags & message_unread) != 0);
    const std::pair<MessageField, const char*> texts[] = {{subject, from.subject},
                                                          {text, from.text},
                                                          {message_type, from.type},
                                                          {date_received, from.received},
                                                          {conversation_id, from.conversation}};
    for (const auto& [field, value] : texts) setTextField(session, message, field, orEmpty(value));

    const MapiRecipDesc nobody{};
    std::vector<const MapiRecipDesc*> people{from.originator ? from.originator : &nobody};
    for (uint32_t i = 0; i < from.recipientCount; ++i) people.push_back(from.recipients + i);
    fillRecipients(session, message, people);
    fillList(session, message, files, file_class, from.fileCount, [&](ob_obinst* each, uint32_t i) {
        const MapiFileDesc& file = from.files[i];
        ob_set_int_field(session, each, file_kind, file.flags <= 2 ? static_cast<int32_t>(file.flags) : 0);
        setTextField(session, each, path_name, platform::systemPath(orEmpty(file.path)));
        setTextField(session, each, file_name, orEmpty(file.name));
        ob_set_ulong_field(session, each, file_position, file.position);
    });
}

void fillIds(obThis* session, ob_obinst* mailSession, const std::vector<std::string>& ids) {
    ob_set_array_field(session, mailSession, message_ids, newTexts(session, ids));
}

}   // namespace mail_values
