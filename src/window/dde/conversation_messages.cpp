// What a window does with the messages of linked programs: it answers for what it serves, and turns the rest into events.

#include "window/dde/conversation_messages.h"

#include <algorithm>
#include <utility>

#include "objmgr/session/session_parts.h"
#include "sessions/runtime_data.h"
#include "toolkit/messages/dispatching.h"
#include "window/active_objects.h"
#include "window/dde/links.h"
#include "window/dde/messages.h"
#include "window/dde/search.h"
#include "window/events/dispatch.h"
#include "window/windows/window_data.h"

using namespace dde;
using platform::highHalf;
using platform::lowHalf;

namespace {

struct Incoming {
    obThis* session;
    HWND own, partner;
    intptr_t value;
};

// An answer may come to the loop of a box, which somebody has opened while a script waits for it.
bool isAwaited(const Incoming& message, uint32_t number) {
    return noteAnswer(message.session, {message.own, number, message.partner, message.value, 0, {}});
}

// ---- beginning and ending

bool serve(obThis* session, HWND window, HWND client, const std::string& application, const std::string& topic) {
    WindowLinks* links = linksOf(window);
    const bool isServed = links && links->service && isSameName(links->service->application, application) &&
                          isSameName(links->service->topic, topic);
    if (isServed) {
        const bool isOld = links->with(client);
        noteConversation(client, isOld);
        if (!isOld) links->conversations.push_back({client, links->service->application, links->service->topic, {}});
        const uint32_t names = platform::halves(GlobalAddAtomA(application.c_str()), GlobalAddAtomA(topic.c_str()));
        intptr_t unused;
        const auto limit = static_cast<uint32_t>(std::max(session->window_data->ddeTimeout, 0));
        if (SendMessageTimeoutA(client, WM_DDE_ACK, window, names, limit, &unused)) return true;
        GlobalDeleteAtom(lowHalf(names));
        GlobalDeleteAtom(highHalf(names));
        links = linksOf(window);
        if (links && !isOld) links->forget(client);
        return true;
    }
    for (HWND within : FN_WndList(session, window)) {
        const WindowState* state = windowStateOf(within);
        if (state && (state->kind == window_child || state->kind == window_sheet) &&
            serve(session, within, client, application, topic))
            return true;
    }
    return false;
}

void initiate(const Incoming& message) {
    if (hasFound(message.partner)) return;
    const auto application = nameOf(lowHalf(message.value)), topic = nameOf(highHalf(message.value));
    if (application && topic) serve(message.session, message.own, message.partner, *application, *topic);
}

void takeAcknowledgement(const Incoming& message) {
    if (noteServer(message.own, message.partner)) {
        GlobalDeleteAtom(lowHalf(message.value));
        GlobalDeleteAtom(highHalf(message.value));
        return;
    }
    if (isAwaited(message, WM_DDE_ACK)) return;
    const Values late = take(WM_DDE_ACK, message.value);
    if (!partOf<Unanswered>(message.session).end(message.own, message.partner, late))
        GlobalDeleteAtom(static_cast<uint16_t>(late.second));
}

void terminate(const Incoming& message) {
    WindowLinks* links = linksOf(message.own);
    if (!links || !links->forget(message.partner)) return;
    acknowledgeHandled(message.session, message.own, message.partner);
    postEnd(message.partner, message.own);
}

// ---- events

struct Decision {
    bool isAccepted;
    std::optional<uintptr_t> unanswered;   // nothing when the partner knows it already
};

// Fires the event, in which scripts may ask for the message and refuse it. `named` by its acknowledgement, if there will be one. Nothing
// when the event has ended the session.
std::optional<Decision> fire(const Incoming& message, uint32_t number, uint32_t token, std::optional<uintptr_t> named,
                             std::optional<std::string> item, std::optional<std::string> text = {}) {
    HandledMessage& handled = partOf<HandledMessage>(message.session);
    HandledMessage outer = std::exchange(
        handled, {number, message.own, message.partner, std::move(item), std::move(text), true, named, nullptr});
    handled.outer = &outer;
    FN_WndEvent(message.own, 0, 0, token);
    const HandledMessage done = std::exchange(handled, std::move(outer));
    return message.session->window_data ? std::optional(Decision{done.isAccepted, done.unanswered}) : std::nullopt;
}

void answer(const Incoming& message, const Decision& decision) {
    if (decision.unanswered) acknowledge(message.partner, message.own, decision.isAccepted, *decision.unanswered);
}

// The item as the window has named it, if this partner may have to do with it in this format. An empty name stands for all.
std::optional<std::string> servedItem(const Incoming& message, const std::string& item, uint16_t format) {
    WindowLinks* links = linksOf(message.own);
    const Conversation* conversation = links ? links->with(message.partner) : nullptr;
    if (!conversation || !links->service || format != as_text) return {};
    const Service& service = *links->service;
    if (!isSameName(service.application, conversation->application) || !isSameName(service.topic, conversation->topic))
        return {};
    if (item.empty() || service.items.empty()) return item;
    const auto named =
        std::ranges::find_if(service.items, [&](const std::string& each) { return isSameName(each, item); });
    return named == service.items.end() ? std::nullopt : std::optional(*named);
}

void changeHotLinks(const Incoming& message, const std::string& item, bool isStart) {
    WindowLinks* links = linksOf(message.own);
    if (!links) return;
    for (Conversation& each : links->conversations) {
        if (each.partner != message.partner) continue;
        if (!isStart)
            std::erase_if(each.linkedItems,
                          [&](const std::string& name) { return item.empty() || isSameName(name, item); });
        else if (!item.empty() && !hasName(each.linkedItems, item))
            each.linkedItems.push_back(item);
    }
}

void startHotLink(const Incoming& message) {
    const Values values = take(WM_DDE_ADVISE, message.value);
    const auto block = static_cast<HGLOBAL>(values.first);
    const auto atom = static_cast<uint16_t>(values.second);
    const std::optional<std::string> item = nameOf(atom);
    if (!item) return;
    const std::optional<Data> wanted = dataIn(block);
    std::optional<Decision> decision = Decision{false, atom};
    if (const auto served = servedItem(message, *item, wanted ? wanted->format : 0)) {
        decision = fire(message, WM_DDE_ADVISE, tokenOf("ddeadvise"), atom, served);
        if (!decision) return;
        if (decision->isAccepted) changeHotLinks(message, *item, true);
    }
    if (decision->isAccepted) GlobalFree(block);
    answer(message, *decision);
}

void stopHotLink(const Incoming& message) {
    const uint16_t atom = highHalf(message.value);   // 0 for all items
    const std::optional<std::string> item = atom ? nameOf(atom) : "";
    if (!item) return;
    std::optional<Decision> decision = Decision{false, atom};
    if (const auto served = servedItem(message, *item, as_text)) {
        decision = fire(message, WM_DDE_UNADVISE, tokenOf("ddeunadvise"), atom, served);
        if (!decision) return;
        if (decision->isAccepted) changeHotLinks(message, *item, false);
    }
    answer(message, *decision);
}

void request(const Incoming& message) {
    const uint16_t atom = highHalf(message.value);
    const std::optional<std::string> item = nameOf(atom);
    if (!item) return;
    if (const auto served = servedItem(message, *item, lowHalf(message.value)))
        fire(message, WM_DDE_REQUEST, tokenOf("dderequest"), {}, served);   // the script sends the data
    else
        acknowledge(message.partner, message.own, false, atom);
}

// Data of a hot link, or such that a client sends.
void takeData(const Incoming& message, uint32_t number) {
    const bool isSent = number == WM_DDE_POKE;
    if (!isSent && isAwaited(message, number)) return;
    const Values values = take(number, message.value);
    const auto block = static_cast<HGLOBAL>(values.first);
    const auto atom = static_cast<uint16_t>(values.second);
    std::optional<std::string> item = nameOf(atom);
    const std::optional<Data> data = dataIn(block);
    if (isSent && !item) return;
    if (isSent) item = servedItem(message, *item, data ? data->format : 0);
    if (isSent && !item) {
        acknowledge(message.partner, message.own, false, atom);
        return;
    }
    const uint16_t flags = data ? data->flags : 0;
    const bool isLate =
        !isSent && flags & answers_request;   // who has asked waits no more, and a hot link tells nothing by it
    const bool isAwaited = isSent || flags & wants_acknowledgement;
    std::optional<Decision> decision = Decision{true, isAwaited ? std::optional<uintptr_t>(atom) : std::nullopt};
    if (!isLate)
        decision = fire(message, number, isSent ? tokenOf("ddepoke") : tokenOf("ddedata"), decision->unanswered, item,
                        data ? std::optional(data->text) : std::nullopt);
    if (!decision) return;
    if (flags & receiver_frees && (decision->isAccepted || !isAwaited)) GlobalFree(block);
    if (isAwaited)
        answer(message, *decision);
    else
        GlobalDeleteAtom(atom);
}

// A window that closes has ended its conversations, and no script waits for commands any more.
bool hasClosed(const Incoming& message) {
    const WindowState* state = windowStateOf(message.own);
    WindowLinks* links = linksOf(message.own);
    return state && state->isClosing && links && !links->with(message.partner);
}

void execute(const Incoming& message) {
    const auto block = static_cast<HGLOBAL>(message.value);
    std::optional<std::string> command = commandIn(block);
    std::optional<Decision> decision = Decision{false, block};
    if (command && !hasClosed(message))
        decision = fire(message, WM_DDE_EXECUTE, tokenOf("ddeexecute"), block, std::nullopt, std::move(command));
    if (decision) answer(message, *decision);
}

}   // namespace

void application::FN_DdeMessage(HWND window, uint32_t number, uintptr_t word, intptr_t value) {
    obThis* session = FN_RtFromHwnd(window);
    if (!session || !session->window_data) return;
    const platform::Unprompted partner(true);
    const Incoming message{session, window, static_cast<HWND>(word), value};
    switch (number) {
    case WM_DDE_INITIATE: initiate(message); break;
    case WM_DDE_ACK: takeAcknowledgement(message); break;
    case WM_DDE_TERMINATE: terminate(message); break;
    case WM_DDE_ADVISE: startHotLink(message); break;
    case WM_DDE_UNADVISE: stopHotLink(message); break;
    case WM_DDE_REQUEST: request(message); break;
    case WM_DDE_POKE:
    case WM_DDE_DATA: takeData(message, number); break;
    case WM_DDE_EXECUTE: execute(message); break;
    default: break;
    }
}
