// A message as its parts, and as the text that travels (RFC 5322 and MIME).
//
// What comes from outside may be anything. Names of attached files keep no folder, and nothing that is put into a header can begin
// another one.

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace mail {

inline std::string orEmpty(const char* text) {
    return text ? text : "";
}

struct Person {
    std::string name, address;
    uint32_t kind = 0;   // a MAPI_RECIPIENT_KIND
};

struct AttachedFile {
    std::string name, content;
    std::string path;   // of one that was read, once it has been written
    uint32_t kind = 0, position = ~0u;
};

struct Letter {
    std::string subject, text, type, conversation, received;
    bool wantsReceipt = false;
    Person originator;
    std::vector<Person> recipients;
    std::vector<AttachedFile> files;
};

// With blind copies for the own mailbox only.
std::string compose(const Letter& letter, bool withBlindCopies);
std::optional<Letter> parse(const std::string& content, bool isWhole);   // or without text and files

// "Bert <bert@example.org>", or one without the name. Nothing for any other text.
std::optional<Person> personIn(const std::string& text);
// Whether mail may be sent to it: programs for that take some addresses for options, files or commands.
bool isAddress(const std::string& address);

}   // namespace mail
