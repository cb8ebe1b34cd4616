/*
 * Finds three functions of the server's module by name and hands out copies of one table; the
 * mutex guards it, so threads may ask for it and replace it at once.
 */
#include "appserver/component/repository.h"

#include <mutex>

#include "platform/module.h"

namespace {

std::mutex guard;
corvane::Repository found;

}   // namespace

corvane::Repository corvane::repository() {
    std::lock_guard lock(guard);
    // The first function stands for the whole table: one set without it is overwritten from the
    // module.
    if (found.propertiesOf) return found;
    const HMODULE module = LoadLibraryA("kzcorv80.dll");
    if (!module) return found;
    const auto find = [&](auto& function, const char* name) {
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(GetProcAddress(module, name));
    };
    find(found.propertiesOf, "obGetCorvRepPropertyInfo");
    find(found.callBegins, "DebugNotify");
    find(found.callHasEnded, "DebugNotifyEvent");
    return found;
}

void corvane::useRepository(const Repository& other) {
    std::lock_guard lock(guard);
    found = other;
}
