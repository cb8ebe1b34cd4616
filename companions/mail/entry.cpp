// The functions of Simple MAPI over a mailbox and the machine's mail programs (velmorandine/mail.h).
//
// The settings lie in `mail.ini`, with those of the person. A profile is a section "Profile NAME", or "Profile" for the one without
// a name. The address book says who the people are that a script names.
//
//     [Profile]
//     Folder = /home/bert/Maildir          else $MAILDIR, or Maildir in the home folder
//     Address = bert@example.org           else the login name, which the mail server completes
//     Name = Bert Smith
//
//     [Addresses]
//     anna = Anna Berg <anna@example.org>
//
// The mailbox is the person's own: who may read its files may read the mail, and a password adds nothing to that.

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <ranges>
#include <utility>

#include "address_book.h"
#include "letter.h"
#include "mailbox.h"
#include "platform/within_memory.h"
#include "sending.h"
#include "toolkit/user.h"
#include "velmorandine/mail.h"

using namespace mail;

namespace {

struct Profile {
    std::string folder;
    Person owner;
};

// The profile is filled in before `MAPILogon` puts the session into the map and only read after
// that, so it needs no lock. Calls hold a session by `shared_ptr`: one that is under way keeps it
// alive when another thread logs off.
struct Session {
    Profile profile;
    std::mutex lock;                     // guards the list
    std::vector<Mailbox::Entry> found;   // when the search for messages began

    Mailbox mailbox() const { return Mailbox(profile.folder); }
};

struct Buffer {   // behind what a function has handed out
    virtual ~Buffer() = default;
};

// What the sessions have in common. The one lock guards the other three members and is held just
// for a step on the maps, not while mail is read or sent.
struct State {
    std::mutex lock;
    uint32_t lastSession = 0;
    std::map<uint32_t, std::shared_ptr<Session>> sessions;
    // The key is the pointer the caller got, which needn't be the start of the Buffer.
    // `MAPIFreeBuffer` refuses a pointer that isn't in here, without a look at the memory behind
    // it.
    std::map<const void*, std::unique_ptr<Buffer>> buffers;
};

State& state() {
    static State* const only = new State;   // threads may outlive the end of `main`
    return *only;
}

std::shared_ptr<Session> sessionOf(uint32_t session) {
    const std::lock_guard lock(state().lock);
    const auto found = state().sessions.find(session);
    return found == state().sessions.end() ? nullptr : found->second;
}

// From here on the map owns the buffer until `MAPIFreeBuffer` gets the same pointer; logging off
// doesn't release it. Take the record's address before the buffer is moved into this call.
void handOut(const void* record, std::unique_ptr<Buffer> buffer) {
    const std::lock_guard lock(state().lock);
    state().buffers[record] = std::move(buffer);
}

// ---- settings

std::optional<Profile> readProfile(const std::string& name) {
    const std::string section = name.empty() ? "Profile" : "Profile " + name;
    Profile profile{setting(section, "Folder"), {setting(section, "Name"), setting(section, "Address")}};
    // A named profile needs a folder or an address to count; a Name alone isn't enough. The one
    // without a name goes on with the defaults. This check has to come before them, as they fill
    // both fields.
    if (!name.empty() && profile.folder.empty() && profile.owner.address.empty()) return {};   // there is none
    const passwd* user = getpwuid(getuid());
    if (profile.owner.address.empty()) profile.owner.address = user ? user->pw_name : "nobody";
    if (!isAddress(profile.owner.address)) return {};
    if (profile.folder.empty()) profile.folder = orEmpty(std::getenv("MAILDIR"));
    if (profile.folder.empty()) {
        const char* home = std::getenv("HOME");
        profile.folder = (home ? std::string(home) : user ? orEmpty(user->pw_dir) : ".") + "/Maildir";
    }
    if (!profile.folder.ends_with('/')) profile.folder += '/';
    return profile;
}

// ---- records

std::optional<Person> personOf(const MapiRecipDesc& recipient) {
    // The address counts first, then the id, which `recordOf` fills with the address too, and the
    // name only when both are empty. An address that is given but malformed yields nobody and
    // doesn't fall back to the name.
    std::string address = orEmpty(recipient.address);
    if (address.empty() && recipient.id) address.assign(static_cast<const char*>(recipient.id), recipient.idSize);
    address.resize(std::min(address.size(), std::strlen(address.c_str())));
    if (strncasecmp(address.c_str(), "smtp:", 5) == 0) address.erase(0, 5);
    std::optional<Person> person;
    if (address.empty())
        person = resolve(orEmpty(recipient.name));
    else if (isAddress(address))
        person = Person{orEmpty(recipient.name), address, 0};
    if (person) person->kind = recipient.kind;
    return person;
}

uint32_t readFiles(const MapiMessage& message, std::vector<AttachedFile>& files) {
    for (uint32_t i = 0; i < message.fileCount; ++i) {
        const MapiFileDesc& file = message.files[i];
        const std::string path = orEmpty(file.path), name = orEmpty(file.name);
        std::optional<std::string> content = readFile(path);
        if (!content) return access(path.c_str(), F_OK) == 0 ? mapi_attachment_not_opened : mapi_attachment_not_found;
        // Without a name the last part of the path serves: "/home/bert/plan.txt" becomes
        // "plan.txt". A path without a slash stays whole, since `npos + 1` is 0.
        files.push_back({name.empty() ? path.substr(path.rfind('/') + 1) : name, std::move(*content), path, file.flags,
                         file.position});
    }
    return mapi_success;
}

// Recipients that nobody knows are an error only for a message that goes out.
uint32_t readLetter(const MapiMessage& message, const Profile& profile, bool isSent, Letter& letter) {
    letter.subject = orEmpty(message.subject);
    letter.text = orEmpty(message.text);
    letter.type = orEmpty(message.type);
    letter.conversation = orEmpty(message.conversation);
    letter.wantsReceipt = message.flags & message_wants_receipt;
    // The owner is the sender unless a record below replaces it, which happens only when `isSent`
    // is false. In a message that goes out directly, an originator record is passed over and isn't
    // taken for a recipient.
    letter.originator = profile.owner;
    for (uint32_t i = 0; i < message.recipientCount; ++i) {
        const std::optional<Person> person = personOf(message.recipients[i]);
        if (person && person->kind == mapi_originator) {   // of a message that was read before
            if (!isSent) letter.originator = *person;
        } else if (person)
            letter.recipients.push_back(*person);
        else if (isSent)
            return mapi_unknown_recipient;
    }
    return readFiles(message, letter.files);
}

// The record only points into `person`, which must stay where it is for as long as the record is
// used. The id is the address with its NUL.
MapiRecipDesc recordOf(const Person& person) {
    return {.reserved = 0,
            .kind = person.kind,
            .name = person.name.c_str(),
            .address = person.address.c_str(),
            .idSize = static_cast<uint32_t>(person.address.size() + 1),
            .id = person.address.c_str()};
}

// Keeps a letter together with the records that point into its strings, so that one call to
// `MAPIFreeBuffer` releases both. It must stay where it was made: `record` points at its own
// members, and a copy would still point into the old object.
struct ReadMessage final : Buffer {
    // `originator` is made from the member, not from `given`, which has been moved from by then.
    // That works because `letter` is declared first, and members are set up in the order of
    // declaration.
    explicit ReadMessage(Letter given) : letter(std::move(given)), originator(recordOf(letter.originator)) {
        for (const Person& each : letter.recipients) recipients.push_back(recordOf(each));
        for (const AttachedFile& each : letter.files)
            files.push_back({0, each.kind, each.position, each.path.c_str(), each.name.c_str(), nullptr});
        // Comes after both loops, since a vector may move its elements while it grows, and
        // `data()` has to be their final place.
        record = {.reserved = 0,
                  .subject = letter.subject.c_str(),
                  .text = letter.text.c_str(),
                  .type = letter.type.c_str(),
                  .received = letter.received.c_str(),
                  .conversation = letter.conversation.c_str(),
                  .flags = letter.wantsReceipt ? message_wants_receipt : 0u,
                  .originator = &originator,
                  .recipientCount = static_cast<uint32_t>(recipients.size()),
                  .recipients = recipients.data(),
                  .fileCount = static_cast<uint32_t>(files.size()),
                  .files = files.data()};
    }
    const Letter letter;
    MapiRecipDesc originator;
    std::vector<MapiRecipDesc> recipients;
    std::vector<MapiFileDesc> files;
    MapiMessage record;
};

struct ChosenPeople final : Buffer {
    explicit ChosenPeople(std::vector<Person> given) : people(std::move(given)) {
        for (const Person& each : people) records.push_back(recordOf(each));
    }
    const std::vector<Person> people;
    std::vector<MapiRecipDesc> records;
};

// Into a new folder, which only this person can read. Whoever reads the message deletes the files.
bool writeFiles(std::vector<AttachedFile>& files) {
    if (files.empty()) return true;
    std::string folder = orEmpty(std::getenv("TMPDIR"));
    folder = (folder.empty() ? "/tmp" : folder) + "/mail-XXXXXX";
    if (!mkdtemp(folder.data())) return false;
    for (AttachedFile& each : files) {
        each.path = folder + "/" + each.name;
        // Equal names get a number in front: a second "plan.txt" becomes "2-plan.txt" and a third
        // "3-plan.txt".
        for (int32_t i = 2; access(each.path.c_str(), F_OK) == 0; ++i)
            each.path = folder + "/" + std::to_string(i) + "-" + each.name;
        if (!writeFile(each.path, each.content)) return false;
        each.content.clear();
    }
    return true;
}

// `mapi_id_size` counts the NUL, so an id of just that many characters no longer fits. Nothing is
// written to `out` then.
bool handOutId(const std::string& id, char* out) {
    if (id.size() >= mapi_id_size) return false;
    std::memcpy(out, id.c_str(), id.size() + 1);
    return true;
}

// Relies on the errno of the call that has just failed, so nothing that may change it can come in
// between.
uint32_t writeFailure() {
    return errno == ENOSPC || errno == EDQUOT ? mapi_disk_full : mapi_failure;
}

template <class Work>
uint32_t answer(Work work) {
    return withinMemory<uint32_t>(mapi_no_memory, work);
}
template <class Work>
uint32_t answer(uint32_t session, Work work) {
    return answer([&] {
        // Looked up once and held until `work` is done, so a logoff in the meantime affects only
        // later calls. An unknown session doesn't reach `work`.
        const std::shared_ptr<Session> opened = sessionOf(session);
        return opened ? work(*opened) : uint32_t{mapi_invalid_session};
    });
}

}   // namespace

// ---- sessions

uint32_t MAPILogon(uint32_t, const char* profile, const char*, uint32_t, uint32_t, uint32_t* session) {
    return answer([&]() -> uint32_t {
        std::optional<Profile> found = readProfile(orEmpty(profile));
        if (!found) return mapi_login_failure;
        auto opened = std::make_shared<Session>();
        opened->profile = std::move(*found);
        const std::lock_guard lock(state().lock);
        *session = ++state().lastSession;
        state().sessions[*session] = std::move(opened);
        return mapi_success;
    });
}

uint32_t MAPILogoff(uint32_t session, uint32_t, uint32_t, uint32_t) {
    return answer([&]() -> uint32_t {
        const std::lock_guard lock(state().lock);
        return state().sessions.erase(session) ? mapi_success : mapi_invalid_session;
    });
}

uint32_t MAPIFreeBuffer(void* buffer) {
    return answer([&]() -> uint32_t {
        const std::lock_guard lock(state().lock);
        // Null counts as done, which suits the empty result of `MAPIAddress`. A second call with
        // the same pointer finds no entry and fails.
        return !buffer || state().buffers.erase(buffer) ? mapi_success : mapi_failure;
    });
}

// ---- sending

uint32_t MAPISendMail(uint32_t session, uint32_t, const MapiMessage* message, uint32_t flags, uint32_t) {
    return answer(session, [&](Session& opened) -> uint32_t {
        // With a dialog the person can still complete the letter, so `readLetter` is told that it
        // isn't sent yet and drops unknown recipients instead of failing.
        const bool isEdited = flags & mapi_dialog;
        Letter letter;
        if (const uint32_t failure = readLetter(*message, opened.profile, !isEdited, letter)) return failure;
        if (isEdited) {
            std::vector<std::string> files;
            for (const AttachedFile& each : letter.files) files.push_back(each.path);
            return openComposer(letter, files) ? mapi_success : mapi_user_abort;
        }
        if (letter.recipients.empty()) return mapi_unknown_recipient;
        // Blind copies are missing from this text but still in `letter.recipients`, which `send`
        // gets beside it. So the other recipients can't read of them.
        const std::string content = compose(letter, false);
        if (canSend()) return send(content, letter.recipients);
        for (const Person& each : letter.recipients)   // without a mail server only notes to oneself arrive
            if (each.address != opened.profile.owner.address) return mapi_failure;
        return opened.mailbox().add(content, true).empty() ? writeFailure() : mapi_success;
    });
}

uint32_t MAPISendDocuments(uint32_t, const char* delimiter, const char* paths, const char*, uint32_t) {
    return answer([&]() -> uint32_t {
        const std::string all = orEmpty(paths);
        const char mark = delimiter && *delimiter ? *delimiter : ';';
        std::vector<std::string> files;
        // Empty pieces are skipped: "a.txt;;b.txt" has its marks at 5 and 6, so the pieces are 0
        // to 5, an empty one at 6, and 7 to 12. The last has no mark behind it, so `npos` is
        // brought down to the size.
        for (size_t start = 0; start < all.size();) {
            const size_t end = std::min(all.find(mark, start), all.size());
            if (end > start) files.push_back(all.substr(start, end - start));
            start = end + 1;
        }
        for (const std::string& file : files)
            if (access(file.c_str(), R_OK) != 0) return mapi_attachment_not_found;
        return openComposer({}, files) ? mapi_success : mapi_user_abort;
    });
}

// ---- the mailbox

uint32_t MAPIFindNext(uint32_t session, uint32_t, const char* type, const char* seed, uint32_t flags, uint32_t,
                      char* id) {
    return answer(session, [&](Session& opened) -> uint32_t {
        const std::string wanted = orEmpty(type), last = orEmpty(seed);
        const std::lock_guard lock(opened.lock);
        // An empty seed starts a search and takes the list anew. Later calls go on in that same
        // list, so mail that arrives in between doesn't turn up before the next search.
        if (last.empty()) opened.found = opened.mailbox().entries();
        // Finds the place behind the seed, not the seed itself, by halving. This needs the list
        // sorted by `isOlder`.
        const auto next = std::ranges::upper_bound(opened.found, last, isOlder, &Mailbox::Entry::id);
        for (const Mailbox::Entry& each : std::ranges::subrange(next, opened.found.end())) {
            if (flags & mapi_unread_only && !each.isUnread()) continue;
            constexpr size_t longest_head = 1 << 16;
            const std::optional<std::string> content = readFile(each.path(), longest_head);
            const std::optional<Letter> letter = content ? parse(*content, false) : std::nullopt;
            // An empty `type` matches only messages without a type header. An id too long for the
            // caller's buffer is skipped like a wrong type.
            if (letter && strcasecmp(letter->type.c_str(), wanted.c_str()) == 0 && handOutId(each.id, id))
                return mapi_success;
        }
        return mapi_no_messages;
    });
}

uint32_t MAPIReadMail(uint32_t session, uint32_t, const char* id, uint32_t flags, uint32_t, MapiMessage** message) {
    return answer(session, [&](Session& opened) -> uint32_t {
        const Mailbox mailbox = opened.mailbox();
        const std::optional<Mailbox::Entry> entry = mailbox.find(orEmpty(id));
        const std::optional<std::string> content = entry ? readFile(entry->path()) : std::nullopt;
        std::optional<Letter> letter = content ? parse(*content, !(flags & mapi_envelope_only)) : std::nullopt;
        if (!letter) return mapi_invalid_message;
        if (flags & mapi_without_attachments) letter->files.clear();
        // Comes after the attachments were dropped, so the text is still written as a file when
        // both flags are set. `exchange` empties the text in the record, and ~0u is the same
        // position that `parse` gives a file without one.
        if (flags & mapi_body_as_file)
            letter->files.insert(letter->files.begin(), {"message.txt", std::exchange(letter->text, ""), "", 0, ~0u});
        // Must come before `ReadMessage` is built, whose file records point at the paths set here.
        // It also precedes `markRead`: a message whose files can't be written isn't marked as
        // read.
        if (!writeFiles(letter->files)) return mapi_attachment_not_written;
        const bool isSent = letter->originator.address == opened.profile.owner.address;
        auto read = std::make_unique<ReadMessage>(std::move(*letter));
        read->record.flags |= (entry->isUnread() ? message_unread : 0u) | (isSent ? message_sent : 0u);
        MapiMessage* record = &read->record;
        handOut(record, std::move(read));
        if (!(flags & mapi_peek)) mailbox.markRead(*entry);
        *message = record;
        return mapi_success;
    });
}

uint32_t MAPISaveMail(uint32_t session, uint32_t, const MapiMessage* message, uint32_t, uint32_t, char* id) {
    return answer(session, [&](Session& opened) -> uint32_t {
        Letter letter;
        if (const uint32_t failure = readLetter(*message, opened.profile, false, letter)) return failure;
        const Mailbox mailbox = opened.mailbox();
        // Keeps the blind copies, which would otherwise be lost when the message is read again.
        const std::string content = compose(letter, true);
        // An empty id asks for a new message, whose id is then written into the same buffer.
        // Otherwise the message of that id is replaced, and the buffer stays as it is.
        if (*id) {
            const std::optional<Mailbox::Entry> entry = mailbox.find(id);
            if (!entry) return mapi_invalid_message;
            return mailbox.replace(*entry, content) ? mapi_success : writeFailure();
        }
        const std::string added = mailbox.add(content, message->flags & message_unread);
        return !added.empty() && handOutId(added, id) ? mapi_success : writeFailure();
    });
}

uint32_t MAPIDeleteMail(uint32_t session, uint32_t, const char* id, uint32_t, uint32_t) {
    return answer(session, [&](Session& opened) -> uint32_t {
        const Mailbox mailbox = opened.mailbox();
        const std::optional<Mailbox::Entry> entry = mailbox.find(orEmpty(id));
        return entry && mailbox.remove(*entry) ? mapi_success : mapi_invalid_message;
    });
}

// ---- people

uint32_t MAPIAddress(uint32_t session, uint32_t window, const char* caption, uint32_t fields, const char*,
                     uint32_t count, const MapiRecipDesc* recipients, uint32_t, uint32_t, uint32_t* newCount,
                     MapiRecipDesc** newRecipients) {
    *newCount = 0;
    *newRecipients = nullptr;
    return answer(session, [&](const Session&) -> uint32_t {
        std::vector<Person> people;
        for (uint32_t i = 0; i < count; ++i)
            if (std::optional<Person> person = personOf(recipients[i])) people.push_back(std::move(*person));
        if (!chooseRecipients(window, orEmpty(caption), people, fields != 0)) return mapi_user_abort;
        // An empty choice is a success with a count of 0 and a null pointer. No buffer is handed
        // out, as the data of an empty vector may be null and couldn't serve as a key.
        if (people.empty()) return mapi_success;
        auto chosen = std::make_unique<ChosenPeople>(std::move(people));
        MapiRecipDesc* records = chosen->records.data();
        *newCount = static_cast<uint32_t>(chosen->records.size());
        handOut(records, std::move(chosen));
        *newRecipients = records;
        return mapi_success;
    });
}

uint32_t MAPIDetails(uint32_t session, uint32_t window, const MapiRecipDesc* recipient, uint32_t, uint32_t) {
    return answer(session, [&](const Session&) -> uint32_t {
        const std::optional<Person> person = personOf(*recipient);
        if (!person) return mapi_unknown_recipient;
        MessageBoxA(window, (person->name + "\n" + person->address).c_str(), "Recipient", MB_OK);
        return mapi_success;
    });
}

uint32_t MAPIResolveName(uint32_t session, uint32_t, const char* name, uint32_t, uint32_t, MapiRecipDesc** recipient) {
    return answer(session, [&](const Session&) -> uint32_t {
        std::optional<Person> person = resolve(orEmpty(name));
        if (!person) return mapi_unknown_recipient;
        person->kind = mapi_to;
        // A list of one, so the record is kept and freed in the same way as those of
        // `MAPIAddress`.
        auto resolved = std::make_unique<ChosenPeople>(std::vector{std::move(*person)});
        *recipient = resolved->records.data();
        handOut(*recipient, std::move(resolved));
        return mapi_success;
    });
}
