// Scripts use what other programs serve: they send commands, ask for items, send them, and hear when one changes.
//
// A channel is the server's window. Functions take one that the script has opened, or the names of an application and a topic: then
// they open a conversation for the call and end it afterwards.

#include <algorithm>

#include "objmgr/handlers/call.h"
#include "objmgr/session/session_parts.h"
#include "window/dde/links.h"
#include "window/dde/messages.h"
#include "window/dde/search.h"
#include "window/dde/window_form.h"

using namespace dde;
using namespace sysfunc;

namespace {

class Partner {
public:
    Partner(obThis* session, Arguments& arguments) : session_(session), own(ownWindow(session)) {
        OB_DATA_NODE* first = arguments.cellWithText();
        if (arguments.anyNull()) return;
        if (first->type == type_string) {
            application_ = bytesOf(session, first);
            topic_ = arguments.text();
            isTemporary_ = true;
        } else {
            server = static_cast<HWND>(first->longValue);
            if (arguments.hasMore()) own = static_cast<HWND>(arguments.number());
        }
    }

    bool isThere() {   // looks for it when only its names are known
        if (!isTemporary_) return IsWindow(server);
        const Found found = findServer(session_, own, application_, topic_);
        server = found.server;
        staysOpen_ = found.isOld;
        return server != 0;
    }

    // After the call; `result` when nothing goes wrong.
    int32_t finish(int32_t result) {
        if (!isTemporary_ || staysOpen_) return result;
        WindowLinks* links = linksOf(own);
        // The server has ended it meanwhile, or the own window has with its own end.
        if (!links || std::erase(links->channels, server) == 0) return result;
        return end(session_, own, server) || result != 1 ? result : static_cast<int32_t>(not_ended);
    }
    // The server has ended the conversation, which is confirmed.
    int32_t confirmEnd(int32_t result) {
        WindowLinks* links = linksOf(own);
        if (links) links->forget(server);
        postEnd(server, own);
        return result;
    }

private:
    obThis* session_;
    std::string application_, topic_;
    bool isTemporary_ = false, staysOpen_ = false;

public:
    HWND own, server = 0;
};

}   // namespace

SYSTEM_FUNCTION(fnOpenChannel) {
    Arguments arguments(session, count);
    const std::string application(arguments.text()), topic(arguments.text());
    const HWND own = arguments.hasMore() ? static_cast<HWND>(arguments.number()) : ownWindow(session);
    if (arguments.anyNull()) return giveLong(session, null_given, true);
    const Found found = findServer(session, own, application, topic);
    const HWND server = found.server;
    WindowLinks* links = linksOf(own);
    if (found.isOld && links && std::ranges::find(links->channels, server) == links->channels.end())
        links->channels.push_back(server);   // beside its hot links, which may end before
    return giveLong(session, server ? static_cast<int32_t>(server) : static_cast<int32_t>(not_done));
}

SYSTEM_FUNCTION(fnCloseChannel) {
    Arguments arguments(session, count);
    const auto server = static_cast<HWND>(arguments.number());
    const HWND own = arguments.hasMore() ? static_cast<HWND>(arguments.number()) : ownWindow(session);
    if (arguments.anyNull()) return giveNullGiven(session);
    WindowLinks* links = linksOf(own);
    const bool isChannel = links && std::erase(links->channels, server);
    const Conversation* conversation = links ? links->with(server) : nullptr;
    if (conversation && !conversation->linkedItems.empty())   // its hot links go on
        return giveInteger(session, isChannel ? 1 : not_ended);
    const bool isOpen = !links || isChannel || conversation;   // else nobody would answer
    return giveInteger(session, isOpen && IsWindow(server) && end(session, own, server) ? 1 : not_ended);
}

// ---- commands and items

namespace {

// What the server makes of what was sent to it in this block, and `named` by its answer. An accepted item's block is the server's.
int32_t answerTo(obThis* session, Partner& partner, uintptr_t named, HGLOBAL block) {
    const Reply reply = awaitReply(session, partner.own, partner.server, named, named == block);
    const bool isRead = reply != Reply::none && reply != Reply::ended_before;
    if (!isRead)
        partOf<Unanswered>(session).all.push_back({partner.own, partner.server, named, block});
    else if (named == block || reply == Reply::refused)
        GlobalFree(block);
    const int32_t result = isRead && reply != Reply::refused ? 1 : refused;
    return reply >= Reply::ended ? partner.confirmEnd(result) : partner.finish(result);
}

int32_t execute(obThis* session, Partner& partner, const std::string& command) {
    const HGLOBAL block = newCommand(command);
    if (block && PostMessageA(partner.server, WM_DDE_EXECUTE, partner.own, block))
        return answerTo(session, partner, block, block);
    GlobalFree(block);
    return partner.finish(not_done);
}

// The item's data; nothing when the server refuses, or `isEnded`.
std::optional<std::string> ask(obThis* session, const Partner& partner, const std::string& item, bool& isPosted,
                               bool& isEnded) {
    const uint16_t atom = GlobalAddAtomA(item.c_str());
    isPosted = PostMessageA(partner.server, WM_DDE_REQUEST, partner.own, platform::halves(as_text, atom)) != 0;
    if (!isPosted) {
        GlobalDeleteAtom(atom);
        return {};
    }
    // A hot link may bring data meanwhile, which is an event as ever.
    std::optional<Data> data;
    const WindowLinks* links = linksOf(partner.own);
    const bool isLinked = links && std::ranges::any_of(links->conversations, [&](const Conversation& each) {
                              return each.partner == partner.server && hasName(each.linkedItems, item);
                          });
    const auto isAnswer = [&](const MSG& message) {
        if (isReplyTo(atom, message)) return true;
        uintptr_t block = 0, sentItem = 0;
        const bool isRead =
            message.message == WM_DDE_DATA && UnpackDDElParam(WM_DDE_DATA, message.value, &block, &sentItem);
        if (!isRead || !isSameName(nameOf(static_cast<uint16_t>(sentItem)).value_or(item), item)) return false;
        data = dataIn(static_cast<HGLOBAL>(block));
        return (data && data->flags & answers_request) || (sentItem == atom && !isLinked);
    };
    const std::optional<MSG> answer = await(session, partner.own, partner.server, isAnswer);
    if (!answer) return {};
    isEnded = answer->message == WM_DDE_TERMINATE;
    if (isEnded) return {};
    const Values values = take(answer->message, answer->value);
    const auto sentAtom = static_cast<uint16_t>(values.second);
    if (answer->message == WM_DDE_ACK) {
        GlobalDeleteAtom(sentAtom);
        return {};
    }
    GlobalDeleteAtom(atom);   // of the request, which came to an end with this
    const uint16_t flags = data ? data->flags : 0;
    if (flags & receiver_frees) GlobalFree(static_cast<HGLOBAL>(values.first));
    if (flags & wants_acknowledgement)
        acknowledge(partner.server, partner.own, true, sentAtom);
    else
        GlobalDeleteAtom(sentAtom);
    return data ? std::optional(data->text) : std::nullopt;
}

int32_t send(obThis* session, Partner& partner, const std::string& item, const std::string& value) {
    const HGLOBAL block = newData(receiver_frees, value);
    const uint16_t atom = GlobalAddAtomA(item.c_str());
    if (block && post(partner.server, WM_DDE_POKE, partner.own, block, atom))
        return answerTo(session, partner, atom, block);
    GlobalFree(block);
    return partner.finish(not_done);
}

}   // namespace

SYSTEM_FUNCTION(fnExecRemote) {
    Arguments arguments(session, count);
    const std::string command(arguments.text());
    Partner partner(session, arguments);
    if (arguments.anyNull()) return giveNullGiven(session);
    if (!partner.isThere()) return giveInteger(session, not_done);
    return giveInteger(session, execute(session, partner, command));
}

SYSTEM_FUNCTION(fnGetRemote) {
    Arguments arguments(session, count);
    const std::string item(arguments.text());
    OT_REFPAK* value = arguments.variable();
    Partner partner(session, arguments);
    if (arguments.anyNull() || !value) return giveNullGiven(session);
    if (!partner.isThere()) return giveInteger(session, not_done);
    bool isPosted = false, isEnded = false;
    const std::optional<std::string> text = ask(session, partner, item, isPosted, isEnded);
    if (isEnded) return giveInteger(session, partner.confirmEnd(refused));
    if (text) assignText(session, value, *text);
    return giveInteger(session, partner.finish(text ? 1 : isPosted ? refused : not_done));
}

SYSTEM_FUNCTION(fnSetRemote) {
    Arguments arguments(session, count);
    const std::string item(arguments.text()), value(arguments.text());
    Partner partner(session, arguments);
    if (arguments.anyNull()) return giveNullGiven(session);
    if (!partner.isThere()) return giveInteger(session, not_done);
    return giveInteger(session, send(session, partner, item, value));
}

// ---- hot links

namespace {

struct HotLink {
    explicit HotLink(Arguments& arguments)
        : item(arguments.text()), application(arguments.text()), topic(arguments.text()) {}
    const std::string item, application, topic;
};

int32_t startHotLink(obThis* session, HWND own, const HotLink& link) {
    const Conversation* known = linksOf(own)->about(link.application, link.topic);
    if (known && hasName(known->linkedItems, link.item)) return not_done;
    const Found found = known ? Found{known->partner, true} : findServer(session, own, link.application, link.topic);
    const HWND server = found.server;
    if (!server) return not_done;

    const HGLOBAL block = newData(wants_acknowledgement, "");
    const uint16_t atom = GlobalAddAtomA(link.item.c_str());
    if (!block || !post(server, WM_DDE_ADVISE, own, block, atom)) {
        GlobalFree(block);
        return not_done;
    }
    const Reply reply = awaitReply(session, own, server, atom);
    WindowLinks* links = linksOf(own);
    if (reply == Reply::accepted && links) {
        if (!found.isOld) std::erase(links->channels, server);
        Conversation* conversation = links->about(link.application, link.topic);
        if (!conversation) conversation = &links->conversations.emplace_back(server, link.application, link.topic);
        conversation->linkedItems.push_back(link.item);
        return 1;
    }
    if (reply == Reply::none)
        partOf<Unanswered>(session).all.push_back({own, server, atom, block});
    else
        GlobalFree(block);
    if (found.isOld && reply < Reply::ended) return refused;   // other hot links, or a channel, go on
    if (links) links->forget(server);
    if (reply >= Reply::ended)
        postEnd(server, own);
    else
        end(session, own, server);
    return refused;
}

int32_t stopHotLink(obThis* session, HWND own, const HotLink& link) {
    Conversation* conversation = linksOf(own)->about(link.application, link.topic);
    if (!conversation || !hasName(conversation->linkedItems, link.item)) return not_done;
    std::erase_if(conversation->linkedItems, [&](const std::string& each) { return isSameName(each, link.item); });
    const bool wasLast = conversation->linkedItems.empty();
    const HWND server = conversation->partner;

    const uint16_t atom = GlobalAddAtomA(link.item.c_str());
    if (!PostMessageA(server, WM_DDE_UNADVISE, own, platform::halves(0, atom))) GlobalDeleteAtom(atom);
    const Reply reply = IsWindow(server) ? awaitReply(session, own, server, atom) : Reply::ended;
    if (reply >= Reply::ended) {
        if (WindowLinks* links = linksOf(own)) links->forget(server);
        postEnd(server, own);
        return 1;
    }
    if (reply == Reply::none) partOf<Unanswered>(session).all.push_back({own, server, atom, 0});
    if (reply != Reply::accepted) return refused;
    WindowLinks* links = linksOf(own);
    if (!wasLast || !links) return 1;
    std::erase_if(links->conversations,
                  [&](const Conversation& each) { return each.partner == server && each.linkedItems.empty(); });
    const bool isChannel = std::ranges::find(links->channels, server) != links->channels.end();
    if (isChannel) return 1;
    if (!isAsked(session, own, server)) return end(session, own, server) ? 1 : not_ended;
    links->channels.push_back(server);   // an answer is still to come by it; it ends with the window
    return 1;
}

int32_t changeHotLink(obThis* session, Arguments& arguments, int32_t (*change)(obThis*, HWND, const HotLink&)) {
    const HotLink link(arguments);
    if (arguments.anyNull()) return giveNullGiven(session);
    const HWND own = ownWindow(session);
    if (linksOf(own)) return giveInteger(session, change(session, own, link));
    fail(session, error_null_object);
    return giveInteger(session, without_window);
}

}   // namespace

SYSTEM_FUNCTION(fnStartHotLink) {
    Arguments arguments(session, count);
    return changeHotLink(session, arguments, startHotLink);
}

SYSTEM_FUNCTION(fnStopHotLink) {
    Arguments arguments(session, count);
    return changeHotLink(session, arguments, stopHotLink);
}

WINDOW_FORM(fnwOpenChannel, fnOpenChannel)
WINDOW_FORM(fnwCloseChannel, fnCloseChannel)
WINDOW_FORM(fnwExecRemote, fnExecRemote)
WINDOW_FORM(fnwGetRemote, fnGetRemote)
WINDOW_FORM(fnwSetRemote, fnSetRemote)
WINDOW_FORM(fnwStartHotLink, fnStartHotLink)
WINDOW_FORM(fnwStopHotLink, fnStopHotLink)
