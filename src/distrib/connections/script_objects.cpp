#include "distrib/connections/script_objects.h"

#include <algorithm>
#include <utility>

#include "class_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/upper_layers.h"

using namespace script_objects;

namespace {

struct Pair {
    ob_obinst* instance;
    Native native;
};

struct Pairs {
    std::vector<Pair> all;   // a session has few
};

std::vector<Pair>::iterator find(std::vector<Pair>& all, const ob_obinst* instance) {
    return std::ranges::find(all, instance, &Pair::instance);
}

}   // namespace

namespace script_objects {

Native nativeOf(obThis* session, ob_obinst* instance) {
    auto& all = partOf<Pairs>(session).all;
    const auto pair = find(all, instance);
    return instance && pair != all.end() ? pair->native : Native();
}

void setNative(obThis* session, ob_obinst* instance, Native native) {
    constexpr uint32_t address_field = system_classes::ConnectionBase::Transport;
    const void* address = native.connection ? static_cast<void*>(native.connection.get()) : native.listener.get();
    auto& all = partOf<Pairs>(session).all;
    const auto pair = find(all, instance);
    Native old;   // what ends with it may look for its pair
    if (pair == all.end()) {
        if (address) all.push_back({instance, std::move(native)});
    } else if (address) {
        old = std::exchange(pair->native, std::move(native));
    } else {
        old = std::move(pair->native);
        all.erase(pair);
    }
    ob_set_ulong_field(session, instance, address_field, nearAddress(address));
}

void endAll(obThis* session) {
    auto& all = partOf<Pairs>(session).all;
    while (!all.empty()) {
        const Native native = all.back().native;
        all.pop_back();
        if (native.connection) native.connection->Close();
        if (native.listener && native.listener->IsListening()) native.listener->StopListening();
    }
}

std::vector<platform::Counted<DKZ_LISTENER>> listenersOf(obThis* session) {
    std::vector<platform::Counted<DKZ_LISTENER>> out;
    for (const Pair& pair : partOf<Pairs>(session).all)
        if (pair.native.listener) out.push_back(pair.native.listener);
    return out;
}

}   // namespace script_objects

void upper_layers::abandonServers(obThis* session) {
    withinMemory([&] {
        const std::vector<Pair> all = partOf<Pairs>(session).all;   // destructors may end some
        for (const Pair& pair : all)
            if (pair.native.connection) pair.native.connection->Abandon();
        return S_OK;
    });
}
