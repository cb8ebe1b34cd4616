/*
 * Puts the listeners that a session's scripts have set up to work, either all of those with a
 * driver or none. Those that start go into the caller's list, which is what isListening and stop
 * work on later. When one fails, the ones before it are stopped and the user is told why.
 */
#include "distrib/connections/hosting.h"

#include <algorithm>
#include <string>

#include "distrib/connections/script_objects.h"
#include "distrib/connections/server_session.h"
#include "distrib/transport/property_list.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/errors.h"
#include "objmgr/session/session.h"
#include "platform/process.h"
#include "platform/user.h"

using namespace hosting;

namespace {

constexpr char property_local_only[] = "__LocalOnly";
constexpr char open_door[] =
    "The application has no event ConnectionBegin, so it lets everybody in. It listens on this computer alone.\n";

bool asksClients(obThis* session) {
    OB_DATA_NODE texts[3];
    // Three null strings: the search needs the types of the arguments, not their values.
    for (OB_DATA_NODE& text : texts) text.set(0, pointer_flags | cell_null, type_string);
    ob_vtable_id row = ob_vtable_id::none;
    return rtRoutineSearch(session, session->appl_class, session->appl_instance, class_of_instance, 0,
                           "ConnectionBegin", texts, 3, 1, &row) &&
           row != ob_vtable_id::none;
}

bool hasProperty(DKZ_LISTENER* listener, const char* name) {
    // Looks at the first character, so an empty value counts as no property.
    return *listener->settings()->properties.GetProperty(name, "");
}

void reportFailure(obThis* session, DKZ_LISTENER* listener) {
    transport::Settings& settings = *listener->settings();
    const char* text = settings.errors.text();
    const auto number = static_cast<int32_t>(settings.errors.number());
    std::string shown = text ? text : "";
    // The socket error is recognised by its name in the text. With the application "5000" the
    // message begins "Port 5000 is taken", and the original text follows.
    if (shown.find("WSAEADDRINUSE") != shown.npos) {
        shown = "Port " + std::string(settings.properties.GetProperty(property_application, "")) +
                " is taken: another program listens there, or this application runs already.\n\n" + shown;
    }
    rt_show_error_message(session, shown.c_str(), number, 0);
}

}   // namespace

namespace hosting {

bool hasListeners(obThis* session) {
    return withinMemory(false, [&] {
        return std::ranges::any_of(script_objects::listenersOf(session),
                                   [](const auto& listener) { return hasProperty(listener.get(), property_driver); });
    });
}

bool start(obThis* session, Listeners* out) {
    bool isSaid = false;
    for (const auto& listener : script_objects::listenersOf(session)) {
        // Passed over without counting as a failure.
        if (!hasProperty(listener.get(), property_driver)) continue;
        // Whoever wants to let everybody in from everywhere names the address.
        const bool isOpen = !hasProperty(listener.get(), property_location) && !asksClients(session);
        // Has to be set before StartListening. A location or an event ConnectionBegin is enough to
        // leave it out.
        if (isOpen) listener->settings()->properties.SetProperty(property_local_only, "1");
        if (listener->StartListening() < 0) {
            // The one that failed isn't in the list yet, so this stops just its predecessors, and
            // does so before the message box waits for the user.
            stop(*out);
            platform::endWhenAsked();   // nobody is served, and a box may tell of it for long
            reportFailure(session, listener.get());
            return false;
        }
        // Said once, however many listeners are open, and not before one really listens.
        if (isOpen && !std::exchange(isSaid, true)) platform::tellPerson(open_door);
        out->push_back(listener);
    }
    return true;
}

bool isListening(const Listeners& listeners) {
    return std::ranges::any_of(listeners, [](const auto& one) { return one->IsListening() != 0; });
}

void stop(const Listeners& listeners) {
    for (const auto& listener : listeners)
        if (listener->IsListening()) listener->StopListening();
}

uint32_t countClients() {
    return countServedClients();
}

}   // namespace hosting
