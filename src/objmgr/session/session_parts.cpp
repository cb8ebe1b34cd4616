#include "objmgr/session/session_parts.h"

#include <cstdlib>

#include "foundation/memory/skzheap.h"

namespace {

constexpr uint32_t most_kinds = 64;

constexpr uint32_t inSteps(uint32_t size) {
    return (size + 7) & ~7u;
}

// Filled by the initializers of global objects, so it needs none itself.
constinit struct {
    session_parts::Kind kinds[most_kinds];
    uint32_t places[most_kinds];
    uint32_t count;
    uint32_t size = inSteps(sizeof(obThis));
} known = {};

}   // namespace

uint32_t session_parts::add(const Kind& kind) {
    if (known.count == most_kinds) std::abort();
    const uint32_t place = known.size;
    known.size += inSteps(kind.size);
    known.kinds[known.count] = kind;
    known.places[known.count++] = place;
    return place;
}

obThis* session_parts::makeSession() {
    auto* memory = static_cast<char*>(KzHeap_malloc(known.size));
    if (!memory) return nullptr;
    auto* session = new (memory) obThis();
    for (uint32_t i = 0; i < known.count; ++i) known.kinds[i].make(memory + known.places[i]);
    return session;
}

void session_parts::endSession(obThis* session) {
    for (uint32_t i = 0; i < known.count; ++i) known.kinds[i].end(reinterpret_cast<char*>(session) + known.places[i]);
}

void session_parts::freeSession(obThis* session) {
    KzHeap_free(session);
}
