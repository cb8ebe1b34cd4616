#include "objmgr/session/after_scripts.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "objmgr/session/session_parts.h"
#include "platform/within_memory.h"

namespace {

struct Waiting {
    std::vector<std::pair<HWND, uint32_t>> messages;
};

}   // namespace

void after_scripts::post(obThis* session, HWND window, uint32_t message) {
    auto& messages = partOf<Waiting>(session).messages;
    const std::pair wanted(window, message);
    if (std::ranges::find(messages, wanted) != messages.end()) return;
    withinMemory(false, [&] {
        messages.push_back(wanted);
        return true;
    });
}

void after_scripts::hasEnded(obThis* session) {
    for (const auto& [window, message] : std::exchange(partOf<Waiting>(session).messages, {}))
        PostMessageA(window, message, platform::isUnprompted(), 0);
}
