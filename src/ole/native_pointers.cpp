/*
 * Wraps an outside object in a Forwarder, whose 32-bit address is noted in a set shared by the
 * whole process and given to the script. Releasing looks the number up in that set first, and only
 * a number found there is used as a pointer.
 */
#include "ole/native_pointers.h"

#include <unordered_set>

#include "objmgr/values/references.h"
#include "platform/counted.h"
#include "platform/lasting.h"
#include "platform/near.h"

namespace {

// The addresses that scripts haven't released yet.
struct Given {
    CRITICAL_SECTION lock;
    std::unordered_set<uint32_t> addresses;
};
Given& given() {
    return platform::lasting<Given>();
}

class Forwarder final : public platform::CountedObject<Forwarder, IUnknown> {
public:
    explicit Forwarder(IUnknown* object) : object_(object) {}
    HRESULT QueryInterface(const GUID& id, void** out) override { return object_->QueryInterface(id, out); }

private:
    const platform::Counted<IUnknown> object_;
};

}   // namespace

uint32_t ole::giveNativePointer(IUnknown* object) {
    return withinMemory(0u, [&] {
        platform::Counted<IUnknown> made;
        *made.out() = new Forwarder(object);
        const uint32_t address = nearAddress(made.get());
        const Locked locked(given().lock);
        given().addresses.insert(address);
        // Only now does the script own the reference: had the insertion thrown, made would have
        // freed the Forwarder.
        made.detach();
        return address;
    });
}

int32_t ole::releaseNativePointer(obThis* session, OT_REFPAK* variable) {
    const OB_DATA_NODE* cell = variable ? references::target(session, variable) : nullptr;
    if (!cell) return -1;
    const uint32_t address = cell->value;
    if (!address) return 0;
    {
        const Locked locked(given().lock);
        // Erasing under the lock lets just one of two releases of the same address succeed; the
        // other gets -1.
        if (!given().addresses.erase(address)) return -1;
    }
    nearPointer<IUnknown>(address)->Release();
    ot_assign_ref_ulong(session, variable, 0, 0);
    return 0;
}
