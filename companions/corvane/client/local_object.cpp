#include "local_object.h"

#include <map>
#include <mutex>

namespace local_objects {

namespace {

std::mutex guard;
std::map<std::string, std::function<CorvObjectRef*()>>& makers() {
    static auto* made =
        new std::map<std::string, std::function<CorvObjectRef*()>>;   // objects may be asked for until the very end
    return *made;
}

}   // namespace

void offer(const std::string& name, std::function<CorvObjectRef*()> make) {
    std::lock_guard lock(guard);
    makers()[name] = std::move(make);
}

CorvObjectRef* find(const std::string& name) {
    std::function<CorvObjectRef*()> make;
    {
        std::lock_guard lock(guard);
        const auto found = makers().find(name);
        if (found == makers().end()) return nullptr;
        make = found->second;
    }
    return make();
}

}   // namespace local_objects
