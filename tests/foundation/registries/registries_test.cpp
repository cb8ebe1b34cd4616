// Every kind of registry answers the same questions in the same way.

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <sstream>
#include <string>

#include "foundation/objects/counted.h"
#include "foundation/registries/registry.h"
#include "platform/testing.h"

using objects::Counted;

namespace {

// Puts the same questions to registries kept in a text file, in the platform's registry and in a
// static table, and to a dual registry that joins two of them, and compares the answers. The
// fixture gives a test a folder of its own and helpers that open registries, while text() and
// read() carry characters into and out of IString objects. Tests that look at the written file do
// so after the block holding its registry has ended, because by then it has been written. A new
// registry on the same path then reads it back.
Counted<IString> text(const std::string& characters) {
    Counted<IString> made;
    CreateString(characters.c_str(), made.out());
    return made;
}
// A null string, a failing GetText and a null text all give "(null)", so that no std::string is
// made from a null pointer.
std::string read(const Counted<IString>& string) {
    const char* characters = nullptr;
    return string && string->GetText(&characters) >= 0 && characters ? characters : "(null)";
}

// A file that cannot be opened gives an empty string, just like an empty file, so a failing
// comparison does not tell the two apart.
std::string contents(const std::string& path) {
    std::stringstream all;
    all << std::ifstream(path).rdbuf();
    return all.str();
}

class Registries : public testing::Test {
protected:
    // Each call makes a new registry on the same path, so a test can write through one, let it go
    // and read with the next. The check is an EXPECT because an ASSERT cannot stand in a function
    // that returns a value.
    Counted<IRegistry> file(uint32_t access = registry_all) {
        Counted<IRegistry> made;
        EXPECT_EQ(KZ_CreateFileRegistry(path.c_str(), access, made.out()), S_OK);
        return made;
    }
    Counted<IRegistry> platformKey(const char* name) {
        Counted<IRegistry> made;
        EXPECT_EQ(KZ_CreateNTRegistry(HKEY_CURRENT_USER, text(name).get(), registry_all, made.out()), S_OK);
        return made;
    }

    // This has to stay before path, whose initializer asks the folder for its own path; members
    // are initialized in the order of their declaration.
    testing_platform::TemporaryFolder folder;
    std::string path = folder.path() + "/settings.txt";
};

// The rows are a tree told in sequence: static_key opens a key and static_end_of_key closes the
// innermost. So name and number belong to Inner, while percent and place belong to the root, which
// is the registry itself and is not opened by name. The number is given as text and still has to
// answer QueryLong.
KZ_STATIC_ROW table[] = {
    {static_key, "root", nullptr, nullptr, nullptr},         {static_key, "Inner", nullptr, nullptr, nullptr},
    {static_value, "name", "Anna", nullptr, nullptr},        {static_value, "number", "-12", nullptr, nullptr},
    {static_end_of_key, nullptr, nullptr, nullptr, nullptr}, {static_value, "percent", "100%% 50%x", nullptr, nullptr},
    {static_value, "place", "%1\\data", nullptr, nullptr},   {static_end, nullptr, nullptr, nullptr, nullptr},
};

// What each kind says of a key "Inner" that has a name and a number.
std::string ask(IRegistry* registry) {
    std::stringstream out;
    Counted<IRegistry> inner, other;
    Counted<IString> name, value;
    int32_t number = 0;
    // Three bytes are too few for "Anna", which takes five with its final zero, so the first
    // QueryValue has to fail.
    uint32_t type = 0, size = 3;
    char data[10] = "";
    // The keys and values were stored as "Inner" and "name"; asking for "inner" and "NAME" shows
    // that case does not matter.
    if (registry->OpenKey(text("inner").get(), registry_read, inner.out()) < 0) return "no key";
    out << (registry->OpenKey(text("inner\\none").get(), registry_read, other.out()) < 0);
    // Since C++17 the left side of << is evaluated before the right one, so the call has filled
    // value before read() looks at it. The lines for the number and the raw data rely on the same
    // order.
    out << " " << inner->QueryString(text("NAME").get(), value.out()) << read(value);
    out << " " << inner->QueryLong(text("number").get(), &number) << number;
    out << " " << (inner->QueryString(text("none").get(), value.out()) == registry_not_found);
    out << " " << (inner->QueryLong(text("name").get(), &number) == registry_no_number);
    out << " " << (inner->QueryValue(text("name").get(), &type, data, &size) == registry_buffer_too_small);
    size = sizeof data;
    out << " " << inner->QueryValue(text("name").get(), &type, data, &size) << type << data << size;
    // The count goes up until a call fails, and so ends as the number of values. The size is set
    // anew in the argument itself, because the call gets its address and may leave the length of
    // the last value there.
    uint32_t values = 0;
    while (inner->EnumValues(values, name.out(), &type, data, &(size = sizeof data)) >= 0) ++values;
    out << " " << values << (inner->EnumKeys(0, name.out()) == registry_no_more_items);
    return out.str();
}

TEST_F(Registries, AnswerAlike) {
    // In order: "inner\none" does not open (1); the name is found (0Anna); the number is found
    // (0-12); a missing value, a text that is no number and a short buffer each give their own
    // error (1 1 1); the raw value has result 0, type 1, its text and 5 bytes; and there are 2
    // values and no key below (21).
    const char* expected = "1 0Anna 0-12 1 1 1 01Anna5 21";
    Counted<IRegistry> fixed, pair;
    ASSERT_EQ(KZ_CreateStaticRegistry(table, fixed.out()), S_OK);
    const auto stored = file(), kept = platformKey("Software\\Kept"), empty = platformKey("Software\\Empty");
    for (const auto& registry : {stored, kept}) {
        Counted<IRegistry> inner;
        ASSERT_EQ(registry->CreateKey(text("Inner").get(), registry_all, inner.out()), S_OK);
        inner->SetString(text("name").get(), text("Anna").get());
        inner->SetLong(text("number").get(), -12);
    }
    // The first of the pair has no Inner, so what the pair answers must come from the second. That
    // the first alone says "no key" is checked below.
    ASSERT_EQ(KZ_CreateDualRegistry(empty.get(), kept.get(), pair.out()), S_OK);
    EXPECT_EQ(ask(fixed.get()), expected);
    EXPECT_EQ(ask(stored.get()), expected);
    EXPECT_EQ(ask(kept.get()), expected);
    EXPECT_EQ(ask(pair.get()), expected);
    EXPECT_EQ(ask(empty.get()), "no key");

    // Deleting comes after all the questions, since pair reads from kept and would lose its Inner
    // too.
    EXPECT_EQ(kept->DeleteKey(text("Inner").get()), S_OK);
    EXPECT_EQ(stored->DeleteKey(text("Inner").get()), S_OK);
    // The key is already gone, which is a failure and not a success without effect. A static table
    // answers differently again: it does not implement deleting.
    EXPECT_EQ(stored->DeleteKey(text("Inner").get()), E_FAIL);
    EXPECT_EQ(fixed->DeleteKey(text("Inner").get()), E_NOTIMPL);
}

TEST_F(Registries, StandOneBehindTheOther) {
    const auto first = platformKey("Software\\First"), second = platformKey("Software\\Second");
    Counted<IRegistry> key, pair;
    for (const char* name : {"x", "y"}) first->CreateKey(text(name).get(), registry_all, key.out());
    second->CreateKey(text("z").get(), registry_all, key.out());
    // The order of setting counts here: index 0 of the values has to meet these bytes, and index 1
    // the text "a".
    first->SetValue(text("bytes").get(), REG_BINARY, "ab", 2);
    first->SetString(text("a").get(), text("1").get());
    second->SetString(text("b").get(), text("2").get());
    ASSERT_EQ(KZ_CreateDualRegistry(first.get(), second.get(), pair.out()), S_OK);
    Counted<IString> name, value;
    std::string all;
    uint32_t index = 0;
    // Indices run on from the first registry into the second: x and y are 0 and 1, z is 2. The
    // index lives outside the loop, so that it stands at 3 afterwards and the exact error past the
    // end can be checked.
    for (; pair->EnumKeys(index, name.out()) >= 0; ++index) all += read(name);
    EXPECT_EQ(all, "xyz");
    EXPECT_EQ(pair->EnumKeys(index, name.out()), registry_no_more_items);
    EXPECT_EQ(pair->EnumStringValues(0, name.out(), value.out()), registry_no_text);   // and none is told twice
    EXPECT_EQ(pair->EnumStringValues(1, name.out(), value.out()), S_OK);
    // The first registry has two values, the bytes among them, so index 2 is the first value of
    // the second registry, "b" with the text "2".
    EXPECT_EQ(pair->EnumStringValues(2, name.out(), value.out()), S_OK);
    EXPECT_EQ(read(value), "2");
}

TEST_F(Registries, ExpandTextsOfTables) {
    Counted<IRegistry> fixed;
    Counted<IString> value;
    ASSERT_EQ(KZ_CreateStaticRegistry(table, fixed.out()), S_OK);
    // A doubled percent sign becomes a single one, and one before a character without meaning
    // stays as it is.
    fixed->QueryString(text("percent").get(), value.out());
    EXPECT_EQ(read(value), "100% 50%x");
    // What replaces %1 depends on where the program lies, so just the end of the text is compared.
    fixed->QueryString(text("place").get(), value.out());
    EXPECT_TRUE(read(value).ends_with("bin\\data")) << read(value);
}

TEST_F(Registries, AreWrittenAsText) {
    file();   // is new, and so written
    EXPECT_EQ(contents(path), "Save Format v3.0(19990112)\n");
    {
        const auto root = file();
        Counted<IRegistry> paths;
        root->CreateKey(text("Paths").get(), registry_all, paths.out());
        // This text holds a backslash, a tab and a letter of two bytes, each of which is written
        // in another way than it is read.
        paths->SetString(text("dir").get(), text("C:\\x\t\xC3\xA9").get());
        paths->SetLong(text("n").get(), -5);
        paths->SetString(text("").get(), text("own").get());
        root->SetValue(text("picture").get(), REG_BINARY, "\x01\xFF", 2);
        // A refused type must leave the earlier value alone: the two bytes set before are read
        // back at the end.
        EXPECT_EQ(root->SetValue(text("picture").get(), REG_MULTI_SZ, "a", 1), E_FAIL);
    }
    const std::string written = contents(path);
    EXPECT_NE(written.find("@begin Paths\n"), std::string::npos);
    // In the file the backslash is doubled, the tab becomes \t and each byte of the é becomes \x
    // with two digits; the literal here doubles every backslash once more.
    EXPECT_NE(written.find("\n dir \"C:\\\\x\\t\\xc3\\xa9\";\n"), std::string::npos) << written;
    EXPECT_NE(written.find("@begin-binary picture;\n01ff@end-binary;\n"), std::string::npos) << written;

    const auto root = file(registry_read);
    Counted<IRegistry> paths;
    Counted<IString> value;
    int32_t number = 0;
    char bytes[8] = "";
    uint32_t type = 0, size = sizeof bytes;
    ASSERT_EQ(root->OpenKey(text("PATHS").get(), registry_read, paths.out()), S_OK);
    EXPECT_EQ(paths->QueryString(text("dir").get(), value.out()), S_OK);
    EXPECT_EQ(read(value), "C:\\x\t\xC3\xA9");
    EXPECT_EQ(paths->QueryString(text("").get(), value.out()), S_OK);
    EXPECT_EQ(read(value), "own");
    EXPECT_EQ(paths->QueryLong(text("n").get(), &number), S_OK);
    EXPECT_EQ(number, -5);
    EXPECT_EQ(root->QueryValue(text("picture").get(), &type, bytes, &size), S_OK);
    // The size has come back as 2 and bounds the string, as binary data has no final zero to rely
    // on.
    EXPECT_EQ(std::string(bytes, size), "\x01\xFF");
}

// Names that would end where a word does, or mean something at the beginning of a line.
TEST_F(Registries, KeepValuesOfAllNames) {
    // Each name is used for a number, a text and bytes, because the three are written in different
    // forms and a name has to survive in all of them.
    constexpr const char* names[] = {"font.size", "page count", "@end", "@begin-binary", "", "5", "a\"b", "plain"};
    {
        const auto root = file();
        Counted<IRegistry> numbers, texts, bytes, behind;
        root->CreateKey(text("numbers").get(), registry_all, numbers.out());
        root->CreateKey(text("texts").get(), registry_all, texts.out());
        root->CreateKey(text("bytes").get(), registry_all, bytes.out());
        // This key has no values and comes last, by creation as by alphabet. If an odd name made
        // the reader lose its place, the key would be missing afterwards.
        root->CreateKey(text("zebra").get(), registry_all, behind.out());
        for (const char* name : names) {
            numbers->SetLong(text(name).get(), 12);
            texts->SetString(text(name).get(), text("some").get());
            bytes->SetValue(text(name).get(), REG_BINARY, "\x01\x02", 2);
        }
    }
    // An ordinary name is still written without quotes.
    EXPECT_NE(contents(path).find("\n plain 12;\n"), std::string::npos) << contents(path);
    const auto root = file(registry_read);
    Counted<IRegistry> numbers, texts, bytes, behind;
    root->OpenKey(text("numbers").get(), registry_read, numbers.out());
    root->OpenKey(text("texts").get(), registry_read, texts.out());
    root->OpenKey(text("bytes").get(), registry_read, bytes.out());
    EXPECT_EQ(root->OpenKey(text("zebra").get(), registry_read, behind.out()), S_OK);
    for (const char* name : names) {
        Counted<IString> value;
        int32_t number = 0;
        char data[8] = "";
        uint32_t type = 0, size = sizeof data;
        EXPECT_EQ(numbers->QueryLong(text(name).get(), &number), S_OK) << name;
        EXPECT_EQ(number, 12) << name;
        EXPECT_EQ(texts->QueryString(text(name).get(), value.out()), S_OK) << name;
        EXPECT_EQ(read(value), "some") << name;
        EXPECT_EQ(bytes->QueryValue(text(name).get(), &type, data, &size), S_OK) << name;
        EXPECT_EQ(std::string(data, size), "\x01\x02") << name;
    }
}

TEST_F(Registries, ReadWhatOthersHaveWritten) {
    // The stray @end, the junk and the line without meaning are passed over. The 3 bytes of b are
    // spread over two lines. "\101" is octal and "\x42" hexadecimal, which makes "AB", and the
    // word behind it is ignored. The @end closes deep, so m belongs to "a b", which is itself
    // still open when the text ends.
    std::ofstream(path)
        << "Save Format v2.1(7)\n@end;\n;junk\nnothing here\n@begin-binary b 3;\n0a0b\n0c\n@end-binary;\n"
           "@begin \"a b\"\n  \"x y\" \"\\101\\x42\" trailing\n@begin deep\n n 5;\n@end;\n m -7;\n";
    const auto root = file();
    Counted<IRegistry> key;
    Counted<IString> value;
    char bytes[8] = "";
    uint32_t type = 0, size = sizeof bytes;
    int32_t number = 0;
    EXPECT_EQ(root->QueryValue(text("b").get(), &type, bytes, &size), S_OK);
    EXPECT_EQ(size, 3u);
    ASSERT_EQ(root->OpenKey(text("a b").get(), registry_read, key.out()), S_OK);
    EXPECT_EQ(key->QueryString(text("x y").get(), value.out()), S_OK);
    EXPECT_EQ(read(value), "AB");
    EXPECT_EQ(key->QueryLong(text("m").get(), &number), S_OK);
    EXPECT_EQ(number, -7);
    // The key below the root gives access to the file as well. Saving keeps the first line that
    // was read, and does not raise it to the v3.0 of new files.
    EXPECT_EQ(objects::query<IFileRegistry>(key.get())->Save(), S_OK);
    EXPECT_TRUE(contents(path).starts_with("Save Format v2.1(7)\n"));

    // Neither a file that is none of these nor one that nests without end does any harm.
    std::string nested = "Save Format v3.0(1)\n";
    // Every key lies in the one before and none is closed, so a reader calling itself once for
    // each level could run out of stack. The check opens the first three levels.
    for (int i = 0; i < 100'000; ++i) nested += "@begin a\n";
    std::ofstream(path) << nested;
    EXPECT_EQ(file(registry_read)->OpenKey(text("a\\a\\a").get(), registry_read, key.out()), S_OK);
    std::ofstream(path) << "a letter to somebody";
    Counted<IRegistry> none;
    // A missing file is made anew, but one with a foreign beginning is refused even with full
    // access, and its text has to remain.
    EXPECT_EQ(KZ_CreateFileRegistry(path.c_str(), registry_all, none.out()), E_FAIL);
    EXPECT_EQ(contents(path), "a letter to somebody");
}

TEST_F(Registries, KeepFoldersOfWebTargetsRelative) {
    {
        const auto root = file();
        Counted<IRegistry> build;
        root->SetString(text("Type").get(), text("web").get());
        // One call makes both levels, as opening Build by itself below shows.
        root->CreateKey(text("Build\\Debug").get(), registry_all, build.out());
        build->SetString(text("CopyDir").get(), text(folder.path() + "/out").get());
        root->OpenKey(text("Build").get(), registry_all, build.out());
        build->SetString(text("Order").get(), text("Debug").get());
    }
    // CopyDir was given as a full path inside the folder of the settings file, but that folder
    // must not appear anywhere in the text.
    EXPECT_EQ(contents(path).find(folder.path()), std::string::npos) << contents(path);
    Counted<IRegistry> build;
    Counted<IString> value;
    const auto root = file(registry_read);
    root->OpenKey(text("Build\\Debug").get(), registry_read, build.out());
    EXPECT_EQ(build->QueryString(text("CopyDir").get(), value.out()), S_OK);
    EXPECT_NE(read(value).find("out"), std::string::npos);
    // On reading, the folder is put in front again: the value is longer than the folder's path
    // alone, where a relative one would be just a few characters.
    EXPECT_GT(read(value).size(), folder.path().size());
}

}   // namespace
