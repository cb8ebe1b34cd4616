#include "window/dde/links.h"

#include <algorithm>

#include "platform/text.h"
#include "sessions/runtime_data.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/windows/window_data.h"

namespace dde {

bool isSameName(const std::string& a, const std::string& b) {
    return lstrcmpiA(a.c_str(), b.c_str()) == 0;
}

bool hasName(const std::vector<std::string>& names, const std::string& name) {
    return std::ranges::any_of(names, [&](const std::string& each) { return isSameName(each, name); });
}

Conversation* WindowLinks::with(HWND partner) {
    const auto found = std::ranges::find(conversations, partner, &Conversation::partner);
    return found == conversations.end() ? nullptr : &*found;
}

Conversation* WindowLinks::about(const std::string& application, const std::string& topic) {
    const auto found = std::ranges::find_if(conversations, [&](const Conversation& each) {
        return isSameName(each.application, application) && isSameName(each.topic, topic);
    });
    return found == conversations.end() ? nullptr : &*found;
}

bool WindowLinks::forget(HWND partner) {
    const bool hadChannel = std::erase(channels, partner) > 0;
    const auto found = std::ranges::find(conversations, partner, &Conversation::partner);
    if (found == conversations.end()) return hadChannel;
    conversations.erase(found);
    return true;
}

WindowLinks* linksOf(HWND window) {
    WindowState* state = windowStateOf(window);
    if (!state) return nullptr;
    if (!state->links) state->links = std::make_unique<WindowLinks>();
    return static_cast<WindowLinks*>(state->links.get());
}

// An event of a control in a user object runs for the window around both.
HWND ownWindow(obThis* session) {
    HWND window = session->window_data ? session->window_data->eventWindow : 0;
    while (window && !windowStateOf(window)) window = GetParent(window);
    return window;
}

bool isServed(obThis* session, const std::string& application, const std::string& topic) {
    return std::ranges::any_of(FN_WndList(session, 0), [&](HWND window) {
        const WindowLinks* links = linksOf(window);
        return links && links->service && isSameName(links->service->application, application) &&
               isSameName(links->service->topic, topic);
    });
}

}   // namespace dde
