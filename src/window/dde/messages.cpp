#include "window/dde/messages.h"

#include <algorithm>
#include <cstring>
#include <ranges>
#include <span>
#include <utility>

#include "objmgr/session/session_parts.h"
#include "platform/clock.h"
#include "sessions/runtime_data.h"
#include "toolkit/dialog.h"
#include "toolkit/held_timers.h"
#include "toolkit/input.h"
#include "toolkit/pictures.h"
#include "window/active_objects.h"
#include "window/dde/links.h"

namespace dde {

namespace {

constexpr uint32_t size_of_head = 4;   // flags and format

bool isShared(HGLOBAL block) {
    return GlobalFlags(block) != GMEM_INVALID_HANDLE && GlobalFlags(block) & GMEM_DDESHARE;
}

class WaitPointer {
public:
    WaitPointer() : outer_(SetCursor(LoadCursorA(nullptr, platform::atomName(IDC_WAIT)))) {}
    ~WaitPointer() { SetCursor(outer_); }
    WaitPointer& operator=(WaitPointer&&) = delete;

private:
    HCURSOR outer_;
};

class TimeLimit {
public:
    explicit TimeLimit(obThis* session)
        : milliseconds_(
              static_cast<uint32_t>(std::max(session->window_data ? session->window_data->ddeTimeout : 0, 0))),
          start_(GetTickCount()) {}

    // The next message with such a number; false when none came before the limit, or when none of the partners is there any more. A wish
    // to quit ends the wait, and stays.
    bool take(MSG* message, uint32_t first, uint32_t last, std::span<const HWND> partners) const {
        constexpr uint32_t look_around = 200;
        for (bool isTaken = false; !isTaken;) {
            const uint32_t passed = GetTickCount() - start_;
            if (passed > milliseconds_) return false;
            isTaken = platform::takeMessageInTime(message, first, last, std::min(milliseconds_ - passed, look_around));
            if (!isTaken && std::ranges::none_of(partners, [](HWND each) { return IsWindow(each); })) return false;
        }
        if (message->message != WM_QUIT) return true;
        PostQuitMessage(static_cast<int32_t>(message->word));
        return false;
    }

private:
    uint32_t milliseconds_, start_;
};

}   // namespace

// ---- blocks and atoms

HGLOBAL newData(uint16_t flags, std::string_view text) {
    std::string bytes(reinterpret_cast<const char*>(&flags), sizeof flags);
    bytes.append(reinterpret_cast<const char*>(&as_text), sizeof as_text).append(text).append(3, '\0');
    return platform::blockWith(bytes, GMEM_MOVEABLE | GMEM_DDESHARE);
}

HGLOBAL newCommand(std::string_view text) {
    return platform::blockWith(std::string(text) + '\0', GMEM_MOVEABLE | GMEM_DDESHARE);
}

std::optional<Data> dataIn(HGLOBAL block) {
    const std::string bytes = isShared(block) ? platform::bytesOf(block) : "";
    if (bytes.size() < size_of_head) return {};
    Data data;
    std::memcpy(&data.flags, bytes.data(), sizeof data.flags);
    std::memcpy(&data.format, bytes.data() + sizeof data.flags, sizeof data.format);
    data.text = bytes.c_str() + size_of_head;
    return data;
}

std::optional<std::string> commandIn(HGLOBAL block) {
    return isShared(block) ? std::optional<std::string>(platform::bytesOf(block).c_str()) : std::nullopt;
}

std::optional<std::string> nameOf(uint16_t atom) {
    char name[256];
    const uint32_t length = atom ? GlobalGetAtomNameA(atom, name, sizeof name) : 0;
    return length ? std::optional<std::string>(std::in_place, name, length) : std::nullopt;
}

Unanswered::~Unanswered() {
    for (const Sent& each : all) GlobalFree(each.block);
}

bool Unanswered::isLate(const MSG& acknowledgement) const {
    uintptr_t status = 0, named = 0;
    return !all.empty() && UnpackDDElParam(WM_DDE_ACK, acknowledgement.value, &status, &named) &&
           std::ranges::any_of(all, [&](const Sent& each) {
               return each.own == acknowledgement.window && each.partner == acknowledgement.word && each.named == named;
           });
}

bool Unanswered::end(HWND own, HWND partner, const Values& answer) {
    const auto sent = std::ranges::find_if(all, [&](const Sent& each) {
        return each.own == own && each.partner == partner && each.named == answer.second;
    });
    if (sent == all.end()) return false;
    const bool isCommand = sent->block && sent->named == sent->block;
    const bool isAccepted = static_cast<uint16_t>(answer.first) != 0;
    if (isCommand || !isAccepted) GlobalFree(sent->block);   // else the partner has done that
    if (!isCommand) GlobalDeleteAtom(static_cast<uint16_t>(answer.second));
    all.erase(sent);
    return true;
}

// ---- messages

bool post(HWND to, uint32_t message, HWND from, uintptr_t first, uint16_t atom) {
    const intptr_t value = PackDDElParam(message, first, atom);
    if (value && PostMessageA(to, message, from, value)) return true;
    if (value) FreeDDElParam(message, value);
    GlobalDeleteAtom(atom);
    return false;
}

bool acknowledge(HWND to, HWND from, bool isAccepted, uintptr_t second) {
    const intptr_t value = PackDDElParam(WM_DDE_ACK, isAccepted ? accepted : 0, second);
    if (value && PostMessageA(to, WM_DDE_ACK, from, value)) return true;
    if (value) FreeDDElParam(WM_DDE_ACK, value);
    return false;
}

Values take(uint32_t message, intptr_t value) {
    Values values;
    const bool isPacked = message != WM_DDE_REQUEST && message != WM_DDE_UNADVISE;
    if (isPacked && !isShared(static_cast<HGLOBAL>(value))) return values;
    if (UnpackDDElParam(message, value, &values.first, &values.second)) FreeDDElParam(message, value);
    return values;
}

namespace {

// Who waits for an answer. Events that run meanwhile may ask the same partner, or open a box whose loop gets the answer. Of two that wait for
// the same, the newest gets it first: the other one can't go on before.
struct Wait;
struct Waits {
    std::vector<Wait*> all;
};
struct Wait {
    obThis* session;
    HWND own, partner;
    const std::function<bool(const MSG&)>& isAnswer;
    std::optional<MSG> answer;

    Wait(obThis* session, HWND own, HWND partner, const std::function<bool(const MSG&)>& isAnswer)
        : session(session), own(own), partner(partner), isAnswer(isAnswer) {
        partOf<Waits>(session).all.push_back(this);
    }
    ~Wait() { std::erase(partOf<Waits>(session).all, this); }
    Wait& operator=(Wait&&) = delete;
};

}   // namespace

bool noteAnswer(obThis* session, const MSG& message) {
    if (message.message == WM_DDE_ACK && partOf<Unanswered>(session).isLate(message)) return false;
    bool isAwaited = false;
    for (Wait* each : std::views::reverse(partOf<Waits>(session).all)) {
        const bool isForIt = !each->answer && message.window == each->own && message.word == each->partner;
        if (!isForIt || !each->isAnswer(message)) continue;
        each->answer = message;
        isAwaited = true;
        if (message.message != WM_DDE_TERMINATE) break;   // which ends all
    }
    return isAwaited;
}

bool isAsked(obThis* session, HWND own, HWND partner) {
    return std::ranges::any_of(partOf<Waits>(session).all,
                               [=](const Wait* each) { return each->own == own && each->partner == partner; });
}

std::optional<MSG> await(obThis* session, HWND own, HWND partner, const std::function<bool(const MSG&)>& isAnswer) {
    const WaitPointer pointer;
    const TimeLimit limit(session);
    platform::HeldTimers timers;
    Wait wait(session, own, partner, isAnswer);
    for (MSG message; !wait.answer && limit.take(&message, 0, 0, {&partner, 1});) {
        if (noteAnswer(session, message) || timers.hold(message)) continue;
        platform::handOver(message);
        if (!IsWindow(own) || !session->window_data) break;
    }
    return wait.answer;
}

bool isReplyTo(uintptr_t named, const MSG& message) {
    uintptr_t status = 0, answered = 0;
    return message.message == WM_DDE_TERMINATE ||
           (message.message == WM_DDE_ACK && UnpackDDElParam(WM_DDE_ACK, message.value, &status, &answered) &&
            answered == named);
}

bool postEnd(HWND partner, HWND own) {
    return PostMessageA(partner, WM_DDE_TERMINATE, own, all_acknowledged);
}

Reply awaitReply(obThis* session, HWND own, HWND partner, uintptr_t named, bool isCommand) {
    const std::optional<MSG> answer =
        await(session, own, partner, [=](const MSG& each) { return isReplyTo(named, each); });
    if (!answer) return Reply::none;
    if (answer->message == WM_DDE_TERMINATE)
        return answer->value == all_acknowledged ? Reply::ended_before : Reply::ended;
    const Values values = take(WM_DDE_ACK, answer->value);
    if (!isCommand) GlobalDeleteAtom(static_cast<uint16_t>(values.second));
    return static_cast<uint16_t>(values.first) ? Reply::accepted : Reply::refused;
}

void acknowledgeHandled(obThis* session, HWND own, HWND partner) {
    for (HandledMessage* each = &partOf<HandledMessage>(session); each; each = each->outer)
        if (each->unanswered && each->own == own && each->partner == partner)
            acknowledge(partner, own, each->isAccepted, *std::exchange(each->unanswered, std::nullopt));
}

bool end(obThis* session, HWND own, HWND partner) {
    acknowledgeHandled(session, own, partner);
    if (!postEnd(partner, own)) return true;
    const Reply reply = awaitReply(session, own, partner, 0);
    return reply >= Reply::accepted || !IsWindow(partner);
}

}   // namespace dde

// ---- a window closes

inline namespace application {

// All partners are told at once, and only their messages are taken meanwhile: the window is half closed already.
void FN_DdeServerStop(HWND window) {
    const FN_CTLDATA* control = FN_CtlFromHwnd(window);
    dde::WindowLinks* links = dde::linksOf(window);
    if (!links) return;
    std::vector<HWND> partners = std::exchange(links->channels, {});
    for (const dde::Conversation& each : std::exchange(links->conversations, {})) partners.push_back(each.partner);
    links->service.reset();
    std::ranges::sort(partners);
    partners.erase(std::ranges::unique(partners).begin(), partners.end());
    for (const HWND each : partners) dde::acknowledgeHandled(control->session, window, each);
    std::erase_if(partners, [=](HWND each) { return !dde::postEnd(each, window); });
    if (partners.empty()) return;

    const dde::TimeLimit limit(control->session);
    for (MSG message; !partners.empty() && limit.take(&message, WM_DDE_INITIATE, WM_DDE_EXECUTE, partners);) {
        const bool isConfirmed = message.window == window && message.message == WM_DDE_TERMINATE;
        if (!isConfirmed || std::erase(partners, static_cast<HWND>(message.word)) == 0) DispatchMessageA(&message);
        std::erase_if(partners, [](HWND each) { return !IsWindow(each); });
    }
}

}   // namespace application
