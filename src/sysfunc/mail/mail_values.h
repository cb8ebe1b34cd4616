// Messages, recipients and files as scripts have them, and as the mail module does.

#pragma once

#include <list>
#include <string>
#include <vector>

#include "objmgr/session/session.h"
#include "velmorandine/mail.h"

struct ob_obinst;

namespace mail_values {

// A message of a script for a call of the module. Texts and paths belong to this record.
class GivenMessage {
public:
    GivenMessage(obThis* session, ob_obinst* message);
    GivenMessage& operator=(GivenMessage&&) = delete;

    const MapiMessage* operator&() const { return &record_; }
    const MapiMessage* operator->() const { return &record_; }

private:
    MapiMessage record_{};
    std::vector<MapiRecipDesc> recipients_;
    std::vector<MapiFileDesc> files_;
    std::list<std::string> paths_;
};

MapiRecipDesc recipientOf(obThis* session, ob_obinst* recipient);

void fillMessage(obThis* session, ob_obinst* message, const MapiMessage& from);
void fillRecipient(obThis* session, ob_obinst* recipient, const MapiRecipDesc& from);
void fillRecipients(obThis* session, ob_obinst* message, const std::vector<const MapiRecipDesc*>& from);
void fillIds(obThis* session, ob_obinst* mailSession, const std::vector<std::string>& ids);

}   // namespace mail_values
