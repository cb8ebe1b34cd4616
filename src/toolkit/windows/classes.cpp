// Window classes: what the windows of one kind have in common.
//
// A class belongs to the module that registered it. Classes with CS_GLOBALCLASS, those of the program itself and the
// system's own are seen by all modules. A program makes a variant of a system class by reading it, keeping its procedure,
// and registering the record under another name.

#include "toolkit/windows/classes.h"

#include <algorithm>

#include "platform/hand_out.h"
#include "platform/lasting.h"
#include "platform/within_memory.h"
#include "toolkit/windows/names.h"

using namespace platform;
using namespace platform::windows;

namespace {

struct Classes : ByName<std::map<HMODULE, ClassRecord>> {};   // the null module's are seen by all

HMODULE homeOf(const WNDCLASSA& values) {
    return values.style & CS_GLOBALCLASS ? nullptr : values.instance;
}

ClassRecord* classOf(HWND window) {   // under the lock
    const Window* found = find(window);
    return found ? found->windowClass : nullptr;
}

}   // namespace

ClassRecord* platform::windows::findClass(const char* name, HMODULE instance) {
    constexpr uintptr_t dialog_atom = 0x8002;   // the only class that has a number too
    if (isAtom(name)) name = reinterpret_cast<uintptr_t>(name) == dialog_atom ? "#32770" : nullptr;
    auto& classes = lasting<Classes>();
    if (auto found = name ? classes.find(name) : classes.end(); found != classes.end()) {
        auto& homes = found->second;
        if (auto own = homes.find(instance); own != homes.end()) return &own->second;
        if (auto shared = homes.find(nullptr); shared != homes.end()) return &shared->second;
    }
    SetLastError(ERROR_INVALID_PARAMETER);
    return nullptr;
}

void SystemClasses::beThere() {
    static const bool done = [] {
        for (const SystemClasses* each = first_; each; each = each->next_) each->register_();
        return true;
    }();
    static_cast<void>(done);
}

int32_t RegisterClassA(const WNDCLASSA* values) {
    if (!values->name || !values->procedure) return refuse(ERROR_INVALID_PARAMETER);
    return withinMemory(0, [&] {
        ClassRecord made{.name = values->name, .values = *values};
        made.values.name = nullptr;
        Locked guard(tables_lock);
        auto& homes = lasting<Classes>()[values->name];
        return homes.emplace(homeOf(*values), std::move(made)).second ? 1 : refuse(ERROR_ALREADY_EXISTS);
    });
}

int32_t UnregisterClassA(const char* name, HMODULE instance) {
    Locked guard(tables_lock);
    const ClassRecord* found = findClass(name, instance);
    if (!found || found->windows > 0) return refuse(ERROR_INVALID_PARAMETER);
    auto named = lasting<Classes>().find(name);
    std::erase_if(named->second, [=](const auto& home) { return &home.second == found; });
    if (named->second.empty()) lasting<Classes>().erase(named);
    return 1;
}

int32_t GetClassInfoA(HMODULE instance, const char* name, WNDCLASSA* windowClass) {
    SystemClasses::beThere();
    Locked guard(tables_lock);
    const ClassRecord* found = findClass(name, instance);
    if (!found) return 0;
    *windowClass = found->values;
    windowClass->name = name;
    return 1;
}

int32_t GetClassNameA(HWND window, char* buffer, int32_t size) {
    Locked guard(tables_lock);
    const ClassRecord* found = classOf(window);
    const std::string_view name = found ? std::string_view(found->name) : std::string_view();
    return static_cast<int32_t>(handOutCut(name, buffer, static_cast<uint32_t>(std::max(size, 0))));
}

namespace {

// Hands the value at an offset to `use`, as a reference; 0 when there is none.
template <class Use>
intptr_t withValue(HWND window, int32_t offset, Use use) {
    Locked guard(tables_lock);
    ClassRecord* found = classOf(window);
    if (!found) return 0;
    WNDCLASSA& values = found->values;
    switch (offset) {
    case GCL_HBRBACKGROUND: return use(values.background);
    case GCL_HCURSOR: return use(values.cursor);
    case GCL_HICON: return use(values.icon);
    case GCL_CBWNDEXTRA: return use(values.extraBytes);
    case GCL_STYLE: return use(values.style);
    case GCL_WNDPROC: return use(values.procedure);
    default: return refuse(ERROR_INVALID_PARAMETER);
    }
}

}   // namespace

intptr_t GetClassLongA(HWND window, int32_t offset) {
    return withValue(window, offset, [](auto& value) { return (intptr_t)value; });
}

intptr_t SetClassLongA(HWND window, int32_t offset, intptr_t changed) {
    return withValue(window, offset, [=](auto& value) {
        return (intptr_t)std::exchange(value, (std::remove_reference_t<decltype(value)>)changed);
    });
}
