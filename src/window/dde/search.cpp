#include "window/dde/search.h"

#include <algorithm>
#include <vector>

#include "platform/clock.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/thread.h"
#include "sessions/runtime_data.h"
#include "toolkit/dde.h"
#include "toolkit/message.h"
#include "toolkit/window.h"
#include "window/dde/distant_partners.h"
#include "window/dde/links.h"

namespace dde {

namespace {

struct Search {
    HWND client;
    Found found;
};

// Searches that run now, on all threads. A script that runs meanwhile may begin another one for the same window.
struct Searches {
    CRITICAL_SECTION lock;
    std::vector<Search*> running;

    Search* of(HWND client) {
        const auto newest =
            std::find_if(running.rbegin(), running.rend(), [=](const Search* each) { return each->client == client; });
        return newest == running.rend() ? nullptr : *newest;
    }
};

class Running {
public:
    explicit Running(Search& search) : search_(search) {
        const Locked lock(searches_.lock);
        searches_.running.push_back(&search_);
    }
    ~Running() {
        const Locked lock(searches_.lock);
        std::erase(searches_.running, &search_);
    }
    Running& operator=(Running&&) = delete;

    Found found() const {
        const Locked lock(searches_.lock);
        return search_.found;
    }

private:
    Searches& searches_ = platform::lasting<Searches>();
    Search& search_;
};

// With whom the client talks already.
std::vector<HWND> distantPartnersOf(HWND client) {
    const WindowLinks* links = linksOf(client);
    std::vector<HWND> partners = links ? links->channels : std::vector<HWND>();
    if (links)
        for (const Conversation& each : links->conversations) partners.push_back(each.partner);
    std::erase_if(partners, [](HWND each) { return !isDistant(each); });
    return partners;
}

}   // namespace

std::vector<HWND> windowsToAsk() {
    std::vector<HWND> windows;
    EnumWindows(
        [](HWND each, intptr_t list) -> int32_t {
            if (!isDistant(each)) reinterpret_cast<std::vector<HWND>*>(list)->push_back(each);
            return 1;
        },
        reinterpret_cast<intptr_t>(&windows));
    std::ranges::stable_partition(windows, [](HWND each) { return GetWindowThreadId(each) == GetCurrentThreadId(); });
    return windows;
}

Found findServer(obThis* session, HWND client, const std::string& application, const std::string& topic) {
    if (!IsWindow(client) || !session->window_data) return {};
    const uint16_t applicationAtom = GlobalAddAtomA(application.c_str()), topicAtom = GlobalAddAtomA(topic.c_str());
    Search search{client, {}};
    {
        const Running running(search);
        const auto limit = static_cast<uint32_t>(std::max(session->window_data->ddeTimeout, 0));
        const uint32_t start = GetTickCount();
        // A thread that doesn't look for messages, and perhaps waits for this one, must not hold it up for ever.
        const auto left = [&] { return limit - std::min(GetTickCount() - start, limit); };
        const auto ask = [&](HWND window) {
            intptr_t unused;
            SendMessageTimeoutA(window, WM_DDE_INITIATE, client, platform::halves(applicationAtom, topicAtom), left(),
                                &unused);
            return running.found().server != 0;
        };
        if (applicationAtom && topicAtom && !std::ranges::any_of(windowsToAsk(), ask) &&
            !std::ranges::any_of(distantPartnersOf(client), ask))
            ask(askerOfOtherProcesses(left()));
    }
    GlobalDeleteAtom(applicationAtom);
    GlobalDeleteAtom(topicAtom);
    if (search.found.server && !search.found.isOld)
        if (WindowLinks* links = linksOf(client)) links->channels.push_back(search.found.server);
    return search.found;
}

bool hasFound(HWND client) {
    Searches& searches = platform::lasting<Searches>();
    const Locked lock(searches.lock);
    const Search* search = searches.of(client);
    return search && search->found.server;
}

void noteConversation(HWND client, bool isOld) {
    Searches& searches = platform::lasting<Searches>();
    const Locked lock(searches.lock);
    if (Search* search = searches.of(client)) search->found.isOld = isOld;
}

bool noteServer(HWND client, HWND server) {
    Searches& searches = platform::lasting<Searches>();
    const Locked lock(searches.lock);
    Search* search = searches.of(client);
    if (search) search->found.server = server;
    return search;
}

}   // namespace dde
