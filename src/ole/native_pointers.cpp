#include "ole/native_pointers.h"

#include <unordered_set>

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
        made.detach();
        return address;
    });
}

bool ole::releaseNativePointer(uint32_t address) {
    {
        const Locked locked(given().lock);
        if (!given().addresses.erase(address)) return false;
    }
    nearPointer<IUnknown>(address)->Release();
    return true;
}
