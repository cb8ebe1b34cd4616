#include "objmgr/session/after_scripts.h"

#include <algorithm>
#include <vector>

#include "objmgr/session/session_parts.h"
#include "platform/within_memory.h"

namespace {

struct WaitingMessage {
    HWND window;
    uint32_t number;
    int32_t waits;

    bool operator==(const WaitingMessage&) const = default;
};

struct Waiting {
    std::vector<WaitingMessage> messages;
};

}   // namespace

void after_scripts::post(obThis* session, HWND window, uint32_t message, int32_t waits) {
    auto& messages = partOf<Waiting>(session).messages;
    const WaitingMessage wanted{window, message, waits};
    if (std::ranges::find(messages, wanted) != messages.end()) return;
    withinMemory(false, [&] {
        messages.push_back(wanted);
        return true;
    });
}

void after_scripts::hasEnded(obThis* session) {
    std::erase_if(partOf<Waiting>(session).messages, [&](const WaitingMessage& each) {
        if (each.waits < session->depth_count) return false;
        PostMessageA(each.window, each.number, platform::isUnprompted(), 0);
        return true;
    });
}
