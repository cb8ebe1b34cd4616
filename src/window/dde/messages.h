// What linked programs tell each other: texts in global blocks, items as atoms, and the wait for an answer.
//
// Who gets a block or an atom frees it, except when it refuses: then the sender does. Numbers in a message may come from anybody,
// so a block is read only if it is one for sharing, and no further than it goes.

#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "objmgr/session/session.h"
#include "platform/global.h"
#include "toolkit/dde.h"
#include "toolkit/message.h"

namespace dde {

enum DataFlags : uint16_t {
    answers_request = 0x1000,
    receiver_frees = 0x2000,
    wants_acknowledgement = 0x8000,
};
inline constexpr uint16_t accepted = 0x8000;   // status of an acknowledgement; 0: refused
inline constexpr uint16_t as_text = 1;         // the only format

struct Data {
    uint16_t flags = 0, format = 0;
    std::string text;
};

HGLOBAL newData(uint16_t flags, std::string_view text);   // also for a hot link, without a text. 0 without memory
HGLOBAL newCommand(std::string_view text);
std::optional<Data> dataIn(HGLOBAL block);
std::optional<std::string> commandIn(HGLOBAL block);

std::optional<std::string> nameOf(uint16_t atom);   // of at most 255 bytes

// Posts a message with a block or a status, and an item. When it can't be posted, pack and atom are freed.
bool post(HWND to, uint32_t message, HWND from, uintptr_t first, uint16_t atom);
bool acknowledge(HWND to, HWND from, bool isAccepted, uintptr_t second);   // an atom or a command's block

struct Values {
    uintptr_t first = 0, second = 0;
};
Values take(uint32_t message, intptr_t value);   // frees the pack

// Waits for a message of the partner to the own window, as long as the application has set. Other events run meanwhile. Nothing
// when none came, or the own window has gone.
std::optional<MSG> await(obThis* session, HWND own, HWND partner, const std::function<bool(const MSG&)>& isAnswer);
bool noteAnswer(obThis* session, const MSG& message);    // true for what somebody waits for, who has it then
bool isAsked(obThis* session, HWND own, HWND partner);   // somebody waits for it

// Whether it ends the conversation, or acknowledges what is named: an item's atom, a command's block, or 0. A partner may ask back before it
// answers, and be asked again for that: then the newest question is answered first.
bool isReplyTo(uintptr_t named, const MSG& message);

// The value of a message that ends a conversation: what the sender hasn't acknowledged never came to it. Partners of another make send 0, for
// they may take a command such as "quit" and only end.
inline constexpr intptr_t all_acknowledged = 1;
bool postEnd(HWND partner, HWND own);   // or the confirmation

// From `ended` on the conversation is over; in the last case before the partner got what was sent.
enum class Reply { none, refused, accepted, ended, ended_before };
Reply awaitReply(obThis* session, HWND own, HWND partner, uintptr_t named, bool isCommand = false);   // frees its atom
// Before a conversation ends: who has sent something whose event still runs learns by this that it has arrived.
void acknowledgeHandled(obThis* session, HWND own, HWND partner);
// Ends a conversation; false when the partner doesn't confirm it. One that has gone, or ended it first, needn't.
bool end(obThis* session, HWND own, HWND partner);

// What a partner hasn't acknowledged in time. It may still read the block, and its late answer says nothing about what was sent
// after that.
struct Unanswered {
    struct Sent {
        HWND own, partner;
        uintptr_t named;   // by the answer: the item's atom, or the command's block
        HGLOBAL block;     // 0 for none
    };
    ~Unanswered();
    bool isLate(const MSG& acknowledgement) const;
    bool end(HWND own, HWND partner, const Values& answer);   // false when there is no such one
    std::vector<Sent> all;
};

}   // namespace dde
