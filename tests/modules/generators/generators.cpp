// A module with one generator, as others write them.

#include "velmorandine/generators.h"

namespace {

// Offers a single generator through a factory. Both are global objects that live as long as the
// module, so their reference counts are constant and nobody deletes them. A caller gets the
// factory first and asks it for the generator.
template <class Interface>
class Lasting : public Interface {   // as long as the module
public:
    int32_t QueryInterface(const KZIID& id, void** out) override {
        if (id != KZIObject::id && id != Interface::id) return KZRESULT_FAIL;
        *out = static_cast<Interface*>(this);
        return 0;
    }
    int32_t AddRef() override { return 1; }
    int32_t Release() override { return 1; }
};

class Wizard final : public Lasting<IKZIGenerator> {
public:
    int32_t Generate(void*) override { return 0; }
    int32_t GetDisplayName(IKZIString** out) override { return CreateKZIString("Window with a list", out); }
} wizard;

class Factory final : public Lasting<IKZIGeneratorFactory> {
public:
    int32_t CreateGenerator(const KZCLSID* generator, KZIObject** out) override {
        // Only the first part of the identifier is compared. For any other number *out stays
        // untouched.
        if (generator->Data1 != 7) return KZRESULT_FAIL;
        *out = &wizard;
        return 0;
    }
} factory;

}   // namespace

KZ_API int32_t CreateKZIGeneratorFactory(IKZIGeneratorFactory** out) {
    *out = &factory;
    return 0;
}
