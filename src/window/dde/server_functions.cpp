// Scripts serve other programs: they say what a window serves, and read and answer what a partner sends.

#include "objmgr/handlers/call.h"
#include "objmgr/session/session_parts.h"
#include "window/active_objects.h"
#include "window/dde/distant_partners.h"
#include "window/dde/links.h"
#include "window/dde/messages.h"
#include "window/dde/window_form.h"

using namespace dde;
using namespace sysfunc;

namespace {

int32_t giveWithoutWindow(obThis* session) {
    fail(session, error_null_object);
    return giveInteger(session, without_window);
}

// The window, or none for that in whose event the script runs; then application and topic.
struct Served {
    Served(obThis* session, Arguments& arguments) {
        OB_DATA_NODE* first = arguments.cellWithText();
        if (arguments.anyNull()) return;
        if (first->type == type_string) {
            window = ownWindow(session);
            application = bytesOf(session, first);
        } else {
            const FN_CTLDATA* control = FN_CtlFromInst(session, first->instance);
            window = control ? control->window : 0;
            application = arguments.text();
        }
        topic = arguments.text();
    }
    HWND window = 0;
    std::string application, topic;
};

bool sendData(HWND own, HWND partner, uint16_t flags, const std::string& text, const std::string& item) {
    const HGLOBAL block = newData(flags, text);
    if (block && post(partner, WM_DDE_DATA, own, block, GlobalAddAtomA(item.c_str()))) return true;
    GlobalFree(block);
    return false;
}

const HandledMessage& handledBy(obThis* session) {
    return partOf<HandledMessage>(session);
}

bool hasData(const HandledMessage& message) {
    return message.number == WM_DDE_DATA || message.number == WM_DDE_POKE;
}

const Conversation* conversationOf(const HandledMessage& message) {
    WindowLinks* links = linksOf(message.own);
    return links ? links->with(message.partner) : nullptr;
}

}   // namespace

SYSTEM_FUNCTION(fnStartServerDDE) {
    Arguments arguments(session, count);
    const Served served(session, arguments);
    if (arguments.anyNull()) return giveNullGiven(session);
    WindowLinks* links = linksOf(served.window);
    if (!links) return giveWithoutWindow(session);
    if (links->service || isServed(session, served.application, served.topic)) return giveInteger(session, not_done);
    Service service{served.application, served.topic, {}};
    while (arguments.hasMore()) {
        const std::string item(arguments.text());
        if (arguments.lastWasNull()) break;
        service.items.push_back(item);
    }
    links->service = std::move(service);
    answerOtherProcesses();
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnStopServerDDE) {
    Arguments arguments(session, count);
    const Served served(session, arguments);
    if (arguments.anyNull()) return giveNullGiven(session);
    WindowLinks* links = linksOf(served.window);
    if (!links) return giveWithoutWindow(session);
    if (!links->service) return giveInteger(session, not_done);
    links->service.reset();
    while (links) {
        const Conversation* conversation = links->about(served.application, served.topic);
        if (!conversation) break;
        const HWND partner = conversation->partner;
        if (!end(session, served.window, partner)) return giveInteger(session, not_ended);
        links = linksOf(served.window);   // the script of another event may have closed it
        if (links) links->forget(partner);
    }
    return giveInteger(session, 1);
}

// ---- the message whose event runs

SYSTEM_FUNCTION(fnGetDataDDE) {
    Arguments arguments(session, count);
    OT_REFPAK* data = arguments.variable();
    const HandledMessage& message = handledBy(session);
    if (!hasData(message) || !message.item) return giveInteger(session, not_done);
    if (!data || !message.text) return giveNullGiven(session);
    assignText(session, data, *message.text);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnGetCommandDDE) {
    Arguments arguments(session, count);
    OT_REFPAK* command = arguments.variable();
    const HandledMessage& message = handledBy(session);
    if (message.number != WM_DDE_EXECUTE || !message.text) return giveInteger(session, not_done);
    if (!command) return giveNullGiven(session);
    assignText(session, command, *message.text);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnGetDataDDEOrigin) {
    Arguments arguments(session, count);
    OT_REFPAK* const application = arguments.variable();
    OT_REFPAK* const topic = arguments.variable();
    OT_REFPAK* const item = arguments.variable();
    const HandledMessage& message = handledBy(session);
    if (!message.number || message.number == WM_DDE_EXECUTE || !message.item) return giveInteger(session, not_done);
    if (!application || !topic || !item) return giveInteger(session, refused, true);
    const Conversation* conversation = conversationOf(message);
    if (!conversation) return giveInteger(session, not_done);
    const Conversation found = *conversation;   // a variable may be a window's field, whose change runs events
    const std::string name = *message.item;
    assignText(session, application, found.application);
    assignText(session, topic, found.topic);
    assignText(session, item, name);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnGetCommandDDEOrigin) {
    Arguments arguments(session, count);
    OT_REFPAK* application = arguments.variable();
    const HandledMessage& message = handledBy(session);
    if (message.number != WM_DDE_EXECUTE) return giveInteger(session, not_done);
    if (!application) return giveNullGiven(session);
    const Conversation* conversation = conversationOf(message);
    if (!conversation) return giveInteger(session, not_done);
    assignText(session, application, std::string(conversation->application));
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnRespondRemote) {
    Arguments arguments(session, count);
    const bool isAccepted = arguments.item() != 0;
    HandledMessage& message = partOf<HandledMessage>(session);
    if (!message.number) return giveInteger(session, not_done);
    if (arguments.anyNull()) return giveNullGiven(session);
    message.isAccepted = isAccepted;
    return giveInteger(session, 1);
}

// ---- sending data

namespace {

int32_t answerRequest(obThis* session, const std::string& text) {
    const HandledMessage& message = handledBy(session);
    const uint16_t flags = message.number == WM_DDE_REQUEST ? receiver_frees | answers_request : receiver_frees;
    return sendData(message.own, message.partner, flags, text, *message.item) ? 1 : not_done;
}

// To every client that has a hot link to the item.
int32_t tellLinked(obThis* session, const std::string& text, const Conversation& about, const std::string& item) {
    const HWND own = ownWindow(session);
    bool isTold = false;
    for (const Conversation& each : linksOf(own)->conversations)
        if (isSameName(each.application, about.application) && isSameName(each.topic, about.topic) &&
            hasName(each.linkedItems, item))
            isTold |= sendData(own, each.partner, receiver_frees, text, item);
    if (isTold) partOf<HandledMessage>(session).isAccepted = true;
    return isTold ? 1 : not_done;
}

}   // namespace

SYSTEM_FUNCTION(fnSetDataDDE) {
    if (count != 1 && count != 4) return giveInteger(session, not_done);
    Arguments arguments(session, count);
    const std::string text(arguments.text());
    if (count == 1) {
        const HandledMessage& message = handledBy(session);
        if (!message.number || !message.item || message.item->empty()) return giveInteger(session, not_done);
        return arguments.anyNull() ? giveNullGiven(session) : giveInteger(session, answerRequest(session, text));
    }
    Conversation about{0, "", "", {}};
    about.application = arguments.text();
    about.topic = arguments.text();
    const std::string item(arguments.text());
    if (arguments.anyNull()) return giveNullGiven(session);
    if (!linksOf(ownWindow(session))) return giveWithoutWindow(session);
    return giveInteger(session, tellLinked(session, text, about, item));
}

WINDOW_FORM(fnwStartServerDDE, fnStartServerDDE)
WINDOW_FORM(fnwStopServerDDE, fnStopServerDDE)
WINDOW_FORM(fnwGetDataDDE, fnGetDataDDE)
WINDOW_FORM(fnwGetCommandDDE, fnGetCommandDDE)
WINDOW_FORM(fnwGetDataDDEOrigin, fnGetDataDDEOrigin)
WINDOW_FORM(fnwGetCommandDDEOrigin, fnGetCommandDDEOrigin)
WINDOW_FORM(fnwRespondRemote, fnRespondRemote)
WINDOW_FORM(fnwSetDataDDE, fnSetDataDDE)
