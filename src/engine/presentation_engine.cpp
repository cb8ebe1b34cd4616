#include "engine/presentation_engine.h"

#include <atomic>

#include "platform/lock.h"
#include "platform/module.h"

namespace presentation_engine {

namespace {

CRITICAL_SECTION loading;
std::atomic<bool> is_loaded = false;
Entries all;

}   // namespace

// A failure is forgotten, so the next caller tries again.
const Entries& entries() {
    if (is_loaded.load(std::memory_order_acquire)) return all;
    Locked guard(loading);
    HMODULE module = all.isThere ? nullptr : LoadLibraryA("vezuv80.dll");
    if (!module) return all;
#define ENTRY(name, result, parameters) all.name = reinterpret_cast<decltype(all.name)>(GetProcAddress(module, #name));
    PRESENTATION_ENGINE_ENTRIES(ENTRY)
#undef ENTRY
    all.isThere = true;
    is_loaded.store(true, std::memory_order_release);
    return all;
}

bool isLoaded() {
    return is_loaded.load(std::memory_order_acquire);
}

}   // namespace presentation_engine
