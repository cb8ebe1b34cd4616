// Named values, registered components and their icons.

#include "foundation/registries/tool_services.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/objects/counted.h"
#include "platform/testing.h"

using objects::Counted;

namespace {

Counted<IString> text(const std::string& characters) {
    Counted<IString> made;
    CreateString(characters.c_str(), made.out());
    return made;
}
// Values arrive as IUnknown, so the string interface is asked for first; an object without it
// gives "(null)".
std::string read(IUnknown* string) {
    const char* characters = nullptr;
    const auto found = objects::query<IString>(string);
    return found && found->GetText(&characters) >= 0 ? characters : "(null)";
}

TEST(PropertySet, KeepsTwoValuesForAName) {
    Counted<IPropertySet> set;
    Counted<IUnknown> value;
    int32_t number = 0;
    ASSERT_EQ(KZ_CreatePropertySet(set.out()), S_OK);
    // An extra value needs a property of that name, so this fails here and succeeds once the name
    // has been set.
    EXPECT_EQ(set->SetExtra(text("a").get(), text("x").get()), E_FAIL);
    EXPECT_EQ(set->SetLong(text("a").get(), -7), S_OK);
    EXPECT_EQ(set->GetLong(text("a").get(), &number), S_OK);
    EXPECT_EQ(number, -7);
    // Names differ by case here, unlike those of the registries.
    EXPECT_EQ(set->GetLong(text("A").get(), &number), E_FAIL);
    EXPECT_EQ(set->GetExtra(text("a").get(), value.out()), S_OK);
    EXPECT_EQ(read(value.get()), "");
    EXPECT_EQ(set->SetExtra(text("a").get(), text("x").get()), S_OK);
    EXPECT_EQ(set->SetProperty(text("a").get(), text("42x").get()), S_OK);
    // The "x" behind the digits makes the call fail, yet the 42 read so far is still stored in
    // number.
    EXPECT_EQ(set->GetLong(text("a").get(), &number), E_FAIL);
    EXPECT_EQ(number, 42);
    // Setting the property again has replaced the first value and kept the extra one; removing the
    // property takes both away.
    EXPECT_EQ(set->GetExtra(text("a").get(), value.out()), S_OK);
    EXPECT_EQ(read(value.get()), "x");
    EXPECT_EQ(set->RemoveProperty(text("a").get()), S_OK);
    EXPECT_EQ(set->GetExtra(text("a").get(), value.out()), E_FAIL);
}

// Answers 100 more than the icon it is asked for, so that "SYSTEM,3" has to appear as 103.
struct SystemImages final : objects::CountedObject<SystemImages, ISystemImageService> {
    HRESULT GetImageIndex(int32_t icon, int32_t* index) override {
        ++asked;
        *index = 100 + icon;
        return S_OK;
    }
    // Static, because the test holds the object through its interface alone. It is not set back,
    // so a second test using it would have to count from its present value.
    static inline int32_t asked = 0;
};

TEST(RegistryUtilities, ListComponentsWithTheirIcons) {
    Counted<IServiceContext> services;
    Counted<IRegistry> registry, key;
    Counted<ISystemImageService> images;
    Counted<IImageService> icons;
    Counted<IRegistryUtilities> utilities;
    ASSERT_EQ(KZ_CreateContext(services.out()), S_OK);
    KZ_CreateNTRegistry(HKEY_CURRENT_USER, text("Software\\Parts").get(), registry_all, registry.out());
    const std::string id = "{7C1F4A80-3D5B-4E62-9A01-5B0E2D661001}";
    // The second entry differs by its name alone, which is no GUID, so that must be the reason why
    // the list ends after one component.
    for (const std::string& name : {id, std::string("no id")}) {
        registry->CreateKey(text("CLSID\\" + name).get(), registry_all, key.out());
        key->SetString(text("").get(), text("Painter").get());
        key->SetString(text("DefaultIcon").get(), text("SYSTEM,3").get());
    }
    objects::createObject<SystemImages>(images.out());
    services->SetService(IRegistry::id, registry.get());
    services->SetService(ISystemImageService::id, images.get());
    ASSERT_EQ(KZ_CreateRegistryImageService(services.get(), icons.out()), S_OK);
    services->SetService(IImageService::id, icons.get());
    ASSERT_EQ(KZ_CreateRegistryUtilities(services.get(), utilities.out()), S_OK);

    // The second round has to give the same answers without asking for the image again; the count
    // of 1 at the end shows that the index was kept.
    for (int32_t round = 0; round < 2; ++round) {
        Counted<IUnknownEnumerator> components;
        Counted<IUnknown> one;
        Counted<IString> name;
        GUID component;
        int32_t image = 0;
        ASSERT_EQ(utilities->EnumComponents(0, components.out()), S_OK);
        ASSERT_EQ(components->Next(1, one.out(), nullptr), S_OK);
        EXPECT_EQ(objects::query<IComponentEntry>(one.get())->GetInfo(&component, name.out(), &image), S_OK);
        EXPECT_EQ(read(name.get()), "Painter");
        EXPECT_EQ(image, 103);
        EXPECT_EQ(KZ_StringFromGUID(&component, name.out()), S_OK);
        EXPECT_EQ(read(name.get()), id);
        EXPECT_NE(components->Next(1, one.out(), nullptr), S_OK);
    }
    EXPECT_EQ(SystemImages::asked, 1);
}

}   // namespace
