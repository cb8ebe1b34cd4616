// Generators are registered, listed by the kind of object that they make, and loaded.

#include "velmorandine/generators.h"

#include "fixture.h"
#include "foundation/registries/registry.h"

namespace {

// The steps build on each other: what Register writes is read back from the registry, then listed,
// then removed, so their order matters.
TEST(Generators, AreRegisteredAndFound) {
    Counted<IKZIGeneratorRegistry> registry;
    Counted<IKZIGeneratorEnumerator> found;
    Counted<IKZIGenerator> generator;
    Counted<IKZIString> name;
    int32_t count = -1;
    ASSERT_EQ(CreateKZIGeneratorRegistry(registry.out()), 0);
    // The ids differ in their first number only, which is written as eight hexadecimal digits: 7
    // becomes the 00000007 in the key and the URL below.
    const KZCLSID ours = {{7, 0, 0, {}}}, unknown = {{8, 0, 0, {}}};
    EXPECT_EQ(registry->Register(&ours, 5, text("Generators80.dll").get()), 0);
    EXPECT_EQ(registry->Register(&unknown, 5, text("Generators80.dll").get()),
              KZRESULT_FAIL);   // the module doesn't make it
    EXPECT_EQ(registry->Register(&unknown, 5, text("missing.dll").get()), KZRESULT_FAIL);

    Counted<IRegistry> key;
    Counted<IString> path, value;
    CreateString("Software\\Talvex\\Velmorandine\\8.0\\CLSID\\{00000007-0000-0000-0000-000000000000}", path.out());
    ASSERT_EQ(KZ_CreateNTRegistry(HKEY_LOCAL_MACHINE, path.get(), registry_read, key.out()), S_OK);
    // The kind 5 given to Register comes back as the text "5", and the name of the module gains
    // ",0" to become the icon.
    const std::pair<const char*, std::string> values[] = {
        {"", "Window with a list"},
        {"URL", "project://?action=new&guid={00000007-0000-0000-0000-000000000000}"},
        {"KZObjectType", "5"},
        {"DefaultIcon", "Generators80.dll,0"},
        {"ProjectTool", " "}};
    for (const auto& [label, expected] : values) {
        const char* characters = nullptr;
        CreateString(label, path.out());
        ASSERT_EQ(key->QueryString(path.get(), value.out()), S_OK) << label;
        value->GetText(&characters);
        EXPECT_EQ(characters, expected);
    }

    // The two refused registrations must have left nothing behind, or the count would be more than
    // 1.
    ASSERT_EQ(registry->Enumerate(5, found.out()), 0);
    EXPECT_EQ(found->GetCount(&count), 0);
    EXPECT_EQ(count, 1);
    ASSERT_EQ(found->First(generator.out()), 0);
    EXPECT_EQ(generator->GetDisplayName(name.out()), 0);
    EXPECT_EQ(read(name), "Window with a list");
    EXPECT_EQ(found->Next(generator.out()), KZRESULT_FAIL);
    // A kind without generators still gets an enumerator; it is First that fails.
    ASSERT_EQ(registry->Enumerate(6, found.out()), 0);
    EXPECT_EQ(found->First(generator.out()), KZRESULT_FAIL);

    EXPECT_EQ(registry->Unregister(&ours), 0);
    // Removing what is already gone succeeds too.
    EXPECT_EQ(registry->Unregister(&ours), 0);
    EXPECT_EQ(registry->CreateGenerator(&ours, generator.out()), KZRESULT_FAIL);
}

}   // namespace
