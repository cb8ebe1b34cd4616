// The registry of generators (velmorandine/generators.h): a key for each in the platform's registry, unless the development
// environment is there and offers another one.

#include "velmorandine/generators.h"

#include <string>
#include <vector>

#include "foundation/registries/registry_values.h"
#include "native/object.h"
#include "platform/module.h"
#include "velmorandine/utilities.h"

using namespace native;

namespace {

constexpr char product_key[] = "Software\\Talvex\\Velmorandine\\8.0", components_key[] = "CLSID";

Counted<IString> name(const std::string& characters) {
    Counted<IString> made;
    CreateString(characters.c_str(), made.out());
    return made;
}

std::string textOf(const KZCLSID* generator) {
    Counted<IKZIString> text;
    if (!generator || KZUtil_StringForKZCLSID(generator, text.out()) < 0) return "";
    return native::textOf(text.get());
}

Counted<IRegistry> productKey(const std::string& path, uint32_t access) {
    Counted<IRegistry> key;
    KZ_CreateNTRegistry(HKEY_LOCAL_MACHINE, name(std::string(product_key) + "\\" + path).get(), access, key.out());
    return key;
}

// The key as the development environment has it, when it is loaded; else that of the product.
Counted<IRegistry> openKey(const std::string& path) {
    const HMODULE tools = GetModuleHandleA("zorev80.dll");
    using GetContext = IServiceContext* (*)();
    const auto getContext = tools ? reinterpret_cast<GetContext>(GetProcAddress(tools, "KZ_GetContext")) : nullptr;
    IServiceContext* services = getContext ? getContext() : nullptr;
    Counted<IUnknown> service;
    Counted<IRegistry> key;
    if (services && services->GetService(IRegistry::id, service.out()) >= 0)
        if (const auto registry = objects::query<IRegistry>(service.get()))
            registry->OpenKey(name(path).get(), registry_read, key.out());
    return key ? key : productKey(path, registry_read);
}

std::string valueOf(IRegistry& key, const char* value) {
    Counted<IString> found;
    if (key.QueryString(name(value).get(), found.out()) < 0) return "";
    return registries::nameOf(found.get());
}

// The module's entry, or null. `module` is to be freed unless a generator was made.
KZIGeneratorEntry load(const std::string& path, HMODULE* module) {
    *module = path.empty() ? nullptr : LoadLibraryA(path.c_str());
    if (!*module) return nullptr;
    const auto entry = reinterpret_cast<KZIGeneratorEntry>(GetProcAddress(*module, "CreateKZIGeneratorFactory"));
    if (!entry) FreeLibrary(*module);
    return entry;
}

// Empty when the module's factory doesn't make it.
Counted<IKZIGenerator> make(KZIGeneratorEntry entry, const KZCLSID& generator) {
    Counted<IKZIGeneratorFactory> factory;
    Counted<KZIObject> made;
    if (entry(factory.out()) < 0 || !factory || factory->CreateGenerator(&generator, made.out()) < 0) return {};
    return query<IKZIGenerator>(made.get());
}

class Enumerator final : public Object<Enumerator, IKZIGeneratorEnumerator> {
public:
    explicit Enumerator(int32_t objectType) {
        const Counted<IRegistry> keys = openKey(components_key);
        Counted<IString> id;
        for (uint32_t index = 0; keys && keys->EnumKeys(index, id.out()) >= 0; ++index) {
            Counted<IRegistry> key;
            int32_t type = 0;
            if (keys->OpenKey(id.get(), registry_read, key.out()) < 0) continue;
            const std::string written = valueOf(*key.get(), "KZObjectType");
            if (written.empty()) continue;
            registries::readNumber(written.c_str(), &type);
            if (type != objectType) continue;

            HMODULE module;
            const KZIGeneratorEntry entry = load(valueOf(*key.get(), "InProcServer32"), &module);
            if (!entry) return;   // the others are not looked at
            Counted<IKZIString> text;
            KZCLSID generator;
            CreateKZIString(registries::nameOf(id.get()), text.out());
            Counted<IKZIGenerator> made;
            if (KZUtil_KZCLSIDForString(text.get(), &generator) >= 0) made = make(entry, generator);
            if (made)
                generators_.push_back(std::move(made));
            else
                FreeLibrary(module);
        }
    }

    int32_t First(IKZIGenerator** out) override { return give(cursor_ = 0, out); }
    int32_t Next(IKZIGenerator** out) override {
        if (cursor_ < generators_.size()) ++cursor_;
        return give(cursor_, out);
    }
    int32_t GetCount(int32_t* out) override { return answer(generators_.size(), out); }

private:
    int32_t give(size_t index, IKZIGenerator** out) {
        return handOut(index < generators_.size() ? generators_[index].get() : nullptr, out);
    }

    std::vector<Counted<IKZIGenerator>> generators_;
    size_t cursor_ = 0;
};

class Registry final : public Object<Registry, IKZIGeneratorRegistry> {
public:
    int32_t Register(const KZCLSID* generator, int32_t objectType, IKZIString* module) override {
        return attempt([&]() -> int32_t {
            const std::string id = textOf(generator);
            const char* path = native::textOf(module);
            if (id.empty() || !path) return KZRESULT_FAIL;
            const Counted<IRegistry> key = productKey(std::string(components_key) + "\\" + id, registry_all);
            const auto write = [&](const char* value, const std::string& text) {
                return key->SetString(name(value).get(), name(text).get()) >= 0;
            };
            if (!key || !write("InProcServer32", path)) return KZRESULT_FAIL;
            Counted<IKZIGenerator> made;
            Counted<IKZIString> shown;
            if (CreateGenerator(generator, made.out()) < 0 || made->GetDisplayName(shown.out()) < 0 ||
                !native::textOf(shown.get()))
                return KZRESULT_FAIL;
            const bool isWritten = write("", native::textOf(shown.get())) &&
                                   write("URL", "project://?action=new&guid=" + id) &&
                                   write("KZObjectType", std::to_string(objectType)) &&
                                   write("DefaultIcon", std::string(path) + ",0") && write("ProjectTool", " ");
            return isWritten ? 0 : KZRESULT_FAIL;
        });
    }

    int32_t Unregister(const KZCLSID* generator) override {
        return attempt([&]() -> int32_t {
            const std::string id = textOf(generator);
            if (id.empty()) return KZRESULT_FAIL;
            if (const auto keys = productKey(components_key, registry_read)) keys->DeleteKey(name(id).get());
            return 0;
        });
    }

    int32_t Enumerate(int32_t objectType, IKZIGeneratorEnumerator** out) override {
        return create<Enumerator>(out, objectType);
    }

    int32_t CreateGenerator(const KZCLSID* generator, IKZIGenerator** out) override {
        if (!out) return KZRESULT_FAIL;
        *out = nullptr;
        return attempt([&]() -> int32_t {
            const std::string id = textOf(generator);
            const Counted<IRegistry> key =
                id.empty() ? Counted<IRegistry>() : openKey(std::string(components_key) + "\\" + id);
            HMODULE module;
            const KZIGeneratorEntry entry = key ? load(valueOf(*key.get(), "InProcServer32"), &module) : nullptr;
            return entry ? handOver(make(entry, *generator), out) : KZRESULT_FAIL;
        });
    }
};

}   // namespace

int32_t CreateKZIGeneratorRegistry(IKZIGeneratorRegistry** out) {
    return create<Registry>(out);
}
