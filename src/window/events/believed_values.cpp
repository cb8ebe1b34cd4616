#include "window/events/believed_values.h"

#include <set>
#include <utility>

#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/within_memory.h"

namespace {

thread_local intptr_t number_of_script = 0;

struct OwnValues {
    CRITICAL_SECTION lock;
    std::multiset<std::pair<uint32_t, intptr_t>> posted;
};

}   // namespace

bool believed_values::isAddress(intptr_t value) {
    if (!value || value == number_of_script) return false;
    const MSG* posted = platform::dispatchedMessage();
    return !posted || posted->value != value || platform::isPostedText(value);
}

believed_values::NumberOfScript::NumberOfScript(intptr_t number) : outer_(std::exchange(number_of_script, number)) {}

believed_values::NumberOfScript::~NumberOfScript() {
    number_of_script = outer_;
}

bool believed_values::postOwn(HWND window, uint32_t message, intptr_t value) {
    return withinMemory(false, [&] {
        OwnValues& own = platform::lasting<OwnValues>();
        const Locked lock(own.lock);
        const auto place = own.posted.emplace(message, value);
        const bool isPosted = PostMessageA(window, message, 0, value) != 0;
        if (!isPosted) own.posted.erase(place);
        return isPosted;
    });
}

bool believed_values::takeOwn(uint32_t message, intptr_t value) {
    OwnValues& own = platform::lasting<OwnValues>();
    const Locked lock(own.lock);
    const auto found = own.posted.find({message, value});
    if (found == own.posted.end()) return false;
    own.posted.erase(found);
    return true;
}
