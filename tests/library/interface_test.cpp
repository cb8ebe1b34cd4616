// The exported functions as their callers use them: results, lists, copies, the registry, text, executables.

#include <filesystem>
#include <thread>

#include "fixture.h"
#include "foundation/formats/display_format.h"
#include "objmgr/build_parameters.h"
#include "objmgr/library/new_library.h"
#include "platform/resources.h"
#include "toolkit/message.h"

using namespace library;

using namespace platform;

namespace {

class Interface : public LibraryTest {
protected:
    // Entries with their names as content.
    std::string createWith(const std::string& file, const std::vector<std::string>& names) {
        // The library is closed again before the path is returned, so a test can open it in the
        // mode it needs or change its bytes directly.
        const std::string path = create(file);
        LMI_LIBRARY* library = open(path, lmi_read_write);
        for (const std::string& name : names) writeEntry(library, name, name, "about");
        LMI_CloseLibrary(library);
        return path;
    }

    std::string contentIn(const std::string& path, const std::string& name) {
        // Each call opens the library anew and so sees what stands in the file, not what an open
        // library may hold in memory.
        LMI_LIBRARY* library = open(path, lmi_read);
        const std::string content = readEntry(library, name);
        LMI_CloseLibrary(library);
        return content;
    }
};

// Names in lower case that are handed in as literals: nothing may write to them.
char* literal(const char* name) {
    return const_cast<char*>(name);
}

TEST_F(Interface, MakesLibrariesByTheirExtension) {
    // `file` is the name under which the library is looked up afterwards: "plain" gets the ending
    // .kzl. The rows depend on their order, since the second "a.kzl" must find the first one there
    // and leave its type as it is.
    constexpr struct {
        const char *name, *file;
        int32_t result, type;
    } cases[] = {
        {"a.kzl", "a.kzl", 0, lmi_type_development},
        {"B.KZD", "B.KZD", 0, lmi_type_deployed},
        {"c.tmp", "c.tmp", 0, lmi_type_temporary},
        {"plain", "plain.kzl", 0, lmi_type_development},
        {"a.kzl", "a.kzl", lmi_exists, lmi_type_development},
        {"d.txt", "d.txt", lmi_bad_name, lmi_type_unknown},
        {"missing/e.kzl", "missing/e.kzl", lmi_file_error, lmi_type_unknown},
        {"", "", lmi_bad_name, lmi_type_unknown},   // a folder
    };
    for (const auto& row : cases) {
        EXPECT_EQ(LMI_CreateLibrary(context, in(row.name).c_str(), nullptr), row.result) << row.name;
        EXPECT_EQ(LMI_GetLibraryType(context, in(row.file).c_str()), row.type) << row.name;
    }
    // A file with the right ending that holds no library must not be deleted.
    std::ofstream(in("text.kzl")) << std::string(5000, 'x');
    EXPECT_EQ(LMI_DeleteLibrary(context, in("text.kzl").c_str()), lmi_file_error);
    EXPECT_EQ(LMI_DeleteLibrary(context, in("a.kzl").c_str()), 0);
    EXPECT_FALSE(std::filesystem::exists(in("a.kzl")));
    // B.KZD, c.tmp, plain.kzl and text.kzl are left; the refused names have left nothing behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 4);
}

TEST_F(Interface, FindsLibrariesWhosePathHasLettersOfSeveralBytes) {
    std::string letters;
    // The letter has two bytes in UTF-8. Folder and file together make 365 bytes but only 185
    // characters, so a limit of 260 that counts bytes would refuse this path.
    for (int i = 0; i < 90; ++i) letters += "ж";
    std::filesystem::create_directory(in(letters));
    EXPECT_EQ(contentIn(createWith(letters + "/" + letters + ".kzl", {"a.win"}), "a.win"), "a.win");
}

TEST_F(Interface, RefusesWhatDoesNotFitTheState) {
    const std::string path = createWith("a.kzl", {"one", "two"});
    // Both are open on the same file at once, each able to do only its own half.
    LMI_LIBRARY *reader = open(path, lmi_read), *writer = open(path, lmi_write);
    char byte;
    EXPECT_EQ(LMI_OpenEntry(reader, literal("one"), 2, nullptr), lmi_bad_type);
    EXPECT_EQ(LMI_OpenEntry(reader, literal("one"), lmi_write, nullptr), lmi_not_writing);
    EXPECT_EQ(LMI_OpenEntry(writer, literal("one"), lmi_read, nullptr), lmi_not_reading);
    EXPECT_EQ(LMI_OpenEntry(reader, literal("three"), lmi_read, nullptr), lmi_no_entry);
    EXPECT_EQ(LMI_CloseEntry(reader), lmi_none_open);
    // Such a name is longer than the 3040 bytes of room in an empty node, so no record could hold
    // it.
    EXPECT_EQ(LMI_OpenEntry(writer, std::string(3100, 'n').data(), lmi_write, nullptr), lmi_bad_name);
    // From here on an entry is open. Questions about other entries are refused until it is closed,
    // but its own size can be asked for and counts the bytes written so far.
    EXPECT_EQ(LMI_OpenEntry(writer, literal("three"), lmi_write, nullptr), 0);
    EXPECT_EQ(LMI_ReadEntry(writer, &byte, 1), lmi_not_reading);
    EXPECT_EQ(LMI_EntryExists(writer, literal("one")), lmi_entry_open);
    LMI_ENTRY_INFO info;
    EXPECT_EQ(LMI_EntryInformation(writer, literal("one"), &info), lmi_entry_open);
    EXPECT_EQ(LMI_WriteEntry(writer, "abc", 3), 3);
    EXPECT_EQ(LMI_EntryInformation(writer, literal("three"), &info), 0);
    EXPECT_EQ(info.size, 3u);
    EXPECT_EQ(LMI_CloseLibrary(writer), 0);   // closes the entry too
    // The reader was opened before "three" was written and must find it nevertheless.
    EXPECT_EQ(readEntry(reader, "three"), "abc");
    EXPECT_EQ(LMI_CloseLibrary(reader), 0);
}

TEST_F(Interface, KeepsCommentsUntilTheyAreReplaced) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    // Gives comment and size as one text, "first/7" for example. The size is that of the content
    // alone, without the comment.
    auto comment = [&] {
        LMI_ENTRY_INFO_EXTENDED info;
        EXPECT_EQ(LMI_EntryInfoExtended(library, literal("e"), &info), 0);
        return std::string(info.comment) + "/" + std::to_string(info.size);
    };
    writeEntry(library, "e", "content", "first  ");
    EXPECT_EQ(comment(), "first/7");
    // An empty comment at opening keeps the one that is there; only LMI_ModifyEntry with an empty
    // text, further down, takes it away.
    writeEntry(library, "e", "new", "");
    EXPECT_EQ(comment(), "first/3");
    // Comments are cut to 255 bytes, and changing one leaves the content as it is.
    EXPECT_EQ(LMI_ModifyEntry(library, literal("e"), std::string(300, 'c').c_str()), 0);
    EXPECT_EQ(comment(), std::string(255, 'c') + "/3");
    EXPECT_EQ(LMI_ModifyEntry(library, literal("e"), ""), 0);
    EXPECT_EQ(comment(), "/3");
    EXPECT_EQ(readEntry(library, "e"), "new");
    LMI_CloseLibrary(library);
}

TEST_F(Interface, ListsByPattern) {
    LMI_LIBRARY* library = open(createWith("a.kzl", {"w_a.srw", "w_b.srw", "d_a.srd"}), lmi_read);
    // The list comes in the order of writing, not by name.
    EXPECT_EQ(entryNames(library), (std::vector<std::string>{"w_a.srw", "w_b.srw", "d_a.srd"}));
    // A pattern may match any part of a name unless it is anchored: "w$" finds the two that end in
    // w, "b" the one that has a b in it.
    EXPECT_EQ(entryNames(library, "w$").size(), 2u);
    EXPECT_EQ(entryNames(library, "b"), std::vector<std::string>{"w_b.srw"});
    // The pattern is checked before the callback is needed, so null will do for it here.
    EXPECT_EQ(LMI_ListEntries(library, "[", nullptr, nullptr), lmi_bad_pattern);
    int32_t found = 0;
    // The result is 0 whether or not a name matches; the answer is in `found`.
    EXPECT_EQ(LMI_ListEntryExists(library, "x", &found), 0);
    EXPECT_EQ(found, 0);
    EXPECT_EQ(LMI_ListEntryExists(library, "^d", &found), 0);
    EXPECT_EQ(found, 1);
    LMI_CloseLibrary(library);
}

TEST_F(Interface, AListThatEndsForLackOfMemoryLeavesTheLibraryUsable) {
    LMI_LIBRARY* library = open(createWith("a.kzl", {"one"}), lmi_read_write);
    // The exception must not leave the exported function; it comes back as an error code, and the
    // library can still be read afterwards.
    auto fail = [](const LMI_ENTRY_INFO*, void*) { throw std::bad_alloc(); };
    EXPECT_EQ(LMI_ListEntries(library, ".*", fail, nullptr), lmi_file_error);
    EXPECT_EQ(readEntry(library, "one"), "one");
    LMI_CloseLibrary(library);
}

TEST_F(Interface, CopiesAndMoves) {
    const std::string a = createWith("a.kzl", {"one", "two", "three"}), b = createWith("b.kzl", {"old"});
    // A null `newName` keeps the name, and a null `target` stays within the library `a`.
    auto copy = [&](const char* name, const char* newName, const std::string* target) {
        return LMI_CopyEntry(context, literal(name), literal(newName), a.c_str(), target ? target->c_str() : nullptr);
    };
    EXPECT_EQ(copy("one", nullptr, &b), 0);
    EXPECT_EQ(copy("one", "old", &b), 0);
    EXPECT_EQ(copy("one", "again", nullptr), 0);
    // Within one library the new name must differ. Naming the source as the target is refused too,
    // even with another name; the target has to be null for that.
    EXPECT_EQ(copy("one", "one", nullptr), lmi_bad_name);
    EXPECT_EQ(copy("one", "x", &a), lmi_bad_name);
    EXPECT_EQ(copy("none", "x", &b), lmi_no_entry);
    EXPECT_EQ(contentIn(b, "one") + contentIn(b, "old") + contentIn(a, "again"), "oneoneone");

    EXPECT_EQ(LMI_MoveEntry(context, literal("two"), nullptr, a.c_str(), b.c_str()), 0);
    EXPECT_EQ(contentIn(b, "two") + contentIn(a, "two"), "twoerror -12");
    // A move onto a name that exists replaces that entry. The next line moves an entry onto
    // itself, which succeeds and must not delete it, whereas the copy above refuses this.
    EXPECT_EQ(LMI_MoveEntry(context, literal("three"), literal("one"), a.c_str(), nullptr), 0);
    EXPECT_EQ(LMI_MoveEntry(context, literal("one"), literal("one"), a.c_str(), nullptr), 0);
    // "one" now has the content of "three", and "three" is gone, which reads as error -12.
    EXPECT_EQ(contentIn(a, "one") + contentIn(a, "three"), "threeerror -12");
    for (const std::string& path : {a, b}) {
        LMI_LIBRARY* library = open(path, lmi_read);
        EXPECT_EQ(faultsOf(library), "");
        LMI_CloseLibrary(library);
    }
}

TEST_F(Interface, CopiesWithinALibraryUseItsFreeBlocksAgain) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    writeEntry(library, "one", contentOf(9000, 1), "about");
    LMI_CloseLibrary(library);
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(LMI_CopyEntry(context, literal("one"), literal("two"), path.c_str(), nullptr), 0);
    EXPECT_TRUE(contentIn(path, "two") == contentOf(9000, 1));
    // Content and comment are 9005 bytes, which take 18 blocks of 502. If each of the ten copies
    // took new blocks, the file would have 11 * 18 of them.
    EXPECT_LE(std::filesystem::file_size(path), 4096u + 3 * 18 * 512);   // two entries, and room for one
}

TEST_F(Interface, TheSequentialCopyFindsWhatStandsAtAWrongPlace) {
    std::vector<std::string> names;
    // With 33 bytes for each record, 200 entries need several nodes, so a search by name has to
    // choose between them.
    for (int i = 100; i < 300; ++i) names.push_back("entry" + std::to_string(i));
    const std::string a = createWith("a.kzl", names), b = create("b.kzl");
    const size_t place = bytesOf(a).find(std::string("entry299\0", 9));
    // The new name is as long as the old one, so the record keeps its shape. But it sorts before
    // all the others and stands where the last one belongs, so a search by order does not get
    // there, while the sequential copy does.
    std::string lost = "aaaaa299";
    std::fstream(a, std::ios::in | std::ios::out | std::ios::binary).seekp(static_cast<int>(place)) << lost;
    EXPECT_EQ(LMI_CopyEntry(context, lost.data(), nullptr, a.c_str(), b.c_str()), lmi_no_entry);
    EXPECT_EQ(LMI_CopyEntrySequential(context, lost.data(), nullptr, a.c_str(), b.c_str()), 0);
    EXPECT_EQ(contentIn(b, lost), "entry299");
    LMI_LIBRARY* library = open(a, lmi_read);
    EXPECT_NE(faultsOf(library).find("Entry 'aaaaa299' stands at a wrong place of the directory.\n"),
              std::string::npos);
    LMI_CloseLibrary(library);
}

std::string shown_line;

TEST_F(Interface, ShowsAnEntryAsALineOfAListBox) {
    const WNDCLASSA list = {"list",
                            [](HWND, uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
                                // The window procedure is a lambda without captures, because it
                                // has to become a plain function pointer; the line is therefore
                                // handed out through a global, as a copy.
                                if (message == 0x0180) shown_line = reinterpret_cast<const char*>(value);
                                return 0;
                            },
                            0};
    RegisterClassA(&list);
    char date[100], time[100];
    // The masks are compiled into these buffers, and `box` gets only pointers to them, so they
    // must live until the call is over.
    shformatCmplDateTimeMask(date, "yyyy-mm-dd", sizeof date);
    shformatCmplDateTimeMask(time, "hh:mm", sizeof time);
    const LMI_LIST_BOX box = {CreateWindowA("list", "", 0, nullptr), date, time};
    // The expected line shows this date and time; the seconds do not appear because the mask has
    // none.
    testing_platform::setClock(2001, 2, 3, 4, 5);
    const LMI_ENTRY_INFO_EXTENDED entry = {"a comment", 0, 120, "d_people.srq", 'x'};
    EXPECT_EQ(LMI_GetLibEntryListInfo(&entry, &box), 0);
    EXPECT_EQ(shown_line, "qd_people.qry (x) (120) 2001-02-03 04:05 a comment");
    DestroyWindow(box.window);
}

TEST_F(Interface, ChecksOutAndInAcrossLibraries) {
    const std::string a = createWith("a.kzl", {"one", "two"}), b = create("b.kzl");
    auto status = [&](const std::string& path, const char* name) {
        LMI_LIBRARY* library = open(path, lmi_read);
        char user[260], state, other[260];
        // When the result is 0 the buffers are not looked at. Otherwise code, state, user and the
        // other library's file name are joined: "-20dann b.kzl" is -20, d, ann and b.kzl.
        int32_t result = LMI_IsEntryCheckedOut(library, literal(name), user, &state, other);
        LMI_CloseLibrary(library);
        return result ? std::to_string(result) + state + user + " " + std::filesystem::path(other).filename().string()
                      : "free";
    };
    char other[260];
    // Both libraries know of the check-out: the source has the state d and names the target, the
    // target has s and names the source.
    EXPECT_EQ(LMI_CheckOutEntry(context, literal("one"), a.c_str(), b.c_str(), "ann"), 0);
    EXPECT_EQ(status(a, "one"), "-20dann b.kzl");
    EXPECT_EQ(status(b, "one"), "-20sann a.kzl");
    // The caller does not name the target; it gets its path back in `other`. Afterwards the entry
    // is free on both sides.
    EXPECT_EQ(LMI_CheckInEntry(context, literal("one"), a.c_str(), other, "ann", 0), 0);
    EXPECT_EQ(other, b);
    EXPECT_EQ(status(a, "one") + status(b, "one"), "freefree");
    EXPECT_EQ(LMI_ListCheckOutEntries(context, a.c_str(), nullptr, nullptr), lmi_file_error);   // none left

    // "./A.KZL" is another spelling of the same path and must be recognised as the library itself.
    EXPECT_EQ(LMI_CheckOutEntry(context, literal("two"), a.c_str(), in("./A.KZL").c_str(), "bob"), 0);   // in place
    EXPECT_EQ(LMI_CheckClearRegEntry(context, a.c_str(), literal("two")), 0);
    EXPECT_EQ(status(a, "two"), "free");

    EXPECT_EQ(LMI_CheckOutEntry(context, literal("two"), a.c_str(), b.c_str(), "bob"), 0);
    EXPECT_EQ(LMI_CheckRegisterEntry(context, a.c_str(), literal("one")), 0);
    EXPECT_EQ(status(a, "one"), "-22r ");
    LMI_LIBRARY* library = open(a, lmi_read_write);
    // Deleting an entry that is checked out succeeds and clears its mark in both libraries, while
    // the registration of "one" stays. That one has the code -22, the state r and neither user nor
    // library.
    EXPECT_EQ(LMI_DeleteEntry(library, literal("two")), 0);
    EXPECT_EQ(faultsOf(library), "");
    LMI_CloseLibrary(library);
    EXPECT_EQ(status(a, "two") + status(b, "two") + status(a, "one"), "freefree-22r ");
}

TEST_F(Interface, TextCarriesEveryLength) {
    LMI_LIBRARY* library = open(create("a.kzl"), lmi_read_write);
    // The text is made of words of four bytes, so the lengths lie on both sides of multiples of
    // four, 1996 among them.
    for (uint32_t size : {0, 1, 2, 3, 4, 5, 1995, 1996, 1997, 9001}) {
        const std::string content = contentOf(size, size);
        writeEntry(library, "with blank.bin", content);
        char* text = nullptr;
        ASSERT_EQ(LMI_GetHexAsciiForEntry(library, literal("with blank.bin"), context, &text), 0);
        // Reading back has to skip whatever stands before the encoded part.
        std::string source = std::string("some source\r\n") + text;
        EXPECT_EQ(LMI_EntryFromHexAscii(library, literal("back"), source.data(), static_cast<int32_t>(source.size())),
                  0)
            << size;
        EXPECT_TRUE(readEntry(library, "back") == content) << size;
        const int32_t part = static_cast<int32_t>(source.size()) - 200;   // without the closing line
        // Text that breaks off is refused at each length, and the check after the loop shows that
        // no entry "part" has been left behind.
        EXPECT_LT(LMI_EntryFromHexAscii(library, literal("part"), source.data(), part), 0) << size;
        // The text comes from the storage of the context that was passed in, and the caller gives
        // it back.
        kzstg_fee(context, text);
    }
    EXPECT_EQ(readEntry(library, "part"), "error -12");
    writeEntry(library, "ab", "\x01\x02\x03\x04z");
    char* text = nullptr;
    LMI_GetHexAsciiForEntry(library, literal("ab"), context, &text);
    // The 5 is the length of the content. The bytes 01 02 03 04 are written as one word with the
    // lowest byte last, 04030201, and the single z is filled up to 0000007a; the length tells how
    // much of that counts.
    EXPECT_NE(std::string(text).find("\r\n03ab 5 "), std::string::npos) << text;
    EXPECT_NE(std::string(text).find("\r\n20040302010000007a\r\n"), std::string::npos) << text;
    LMI_CloseLibrary(library);
}

TEST_F(Interface, AnExecutableCarriesALibrary) {
    const std::string library = createWith("a.kzl", {"ob.exe", "w_main"}), executable = in("app.exe");
    // The length is no multiple of 512, so the library cannot begin directly behind these bytes.
    const std::string stub = contentOf(70001, 1);
    std::ofstream(executable, std::ios::binary) << stub;
    // Neither failure may change the executable; its size is compared afterwards.
    EXPECT_EQ(LMI_AppendExecutable(context, in("none.exe").c_str(), library.c_str()), lmi_no_executable);
    EXPECT_EQ(LMI_AppendExecutable(context, executable.c_str(), in("none.kzl").c_str()), lmi_file_error);
    EXPECT_EQ(std::filesystem::file_size(executable), stub.size());
    EXPECT_EQ(LMI_AppendExecutable(context, executable.c_str(), library.c_str()), 0);
    EXPECT_EQ(contentIn(executable, "w_main"), "w_main");
    // An executable with a library inside serves as a target like any library file.
    EXPECT_EQ(LMI_CopyEntry(context, literal("w_main"), literal("more"), library.c_str(), executable.c_str()), 0);
    // The variable hides the method of the same name even in its own initialiser, hence `this->`.
    LMI_LIBRARY* open = this->open(executable, lmi_read);
    EXPECT_EQ(faultsOf(open), "");
    EXPECT_EQ(entryNames(open).size(), 3u);
    LMI_CloseLibrary(open);
    std::ifstream file(executable, std::ios::binary);
    std::string bytes(stub.size(), '\0');
    file.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    EXPECT_TRUE(bytes == stub);
}

// The stub that executables begin with.
const std::vector<std::byte> stub(1000, std::byte{'s'});
// Globals of one file are initialised in the order of their declaration, so the bytes must stand
// before the resource that is made from them.
const BinaryResource stub_resource(256, 305, stub);

TEST_F(Interface, WithoutATrailerTheLibraryStandsBehindTheStub) {
    const std::string executable = in("app.exe"), library = createWith("a.kzl", {"one"});
    std::ofstream(executable, std::ios::binary) << std::string(1000, 's');
    // The file is only the stub so far, and there is no library to open.
    EXPECT_EQ(LMI_OpenLibrary(context, executable.c_str(), lmi_read, 0), nullptr);
    const NewLibrary empty = newLibrary(type_deployed, "");
    // The library is appended directly at byte 1000, not at a whole block and without a trailer,
    // so it can only be found by the length of the stub resource. Writing to it must not move it:
    // "HDR*" is still expected at byte 1000.
    std::ofstream(executable, std::ios::binary | std::ios::app)
        .write(reinterpret_cast<const char*>(&empty), sizeof empty);
    EXPECT_EQ(LMI_CopyEntry(context, literal("one"), nullptr, library.c_str(), executable.c_str()), 0);
    EXPECT_EQ(contentIn(executable, "one"), "one");
    EXPECT_EQ(bytesOf(executable).substr(0, 1004), std::string(1000, 's') + "HDR*");

    KZ_BUILD_PARAMETERS build = {};
    build.target = executable.c_str();
    EXPECT_EQ(LMI_CreateExecutable(context, &build, 0), nullptr);   // it exists already
    EXPECT_EQ(contentIn(executable, "one"), "one");
}

TEST_F(Interface, AnExecutableThatCannotBeFinishedLeavesNoTemporaryLibrary) {
    const std::string executable = in("app.exe");
    KZ_BUILD_PARAMETERS build = {};
    build.target = executable.c_str();
    LMI_LIBRARY* library = LMI_CreateExecutable(context, &build, 0);
    // The executable is taken away while the library is open, so that finishing it has to fail. It
    // is removed only if the creation succeeded.
    ASSERT_TRUE(library && std::filesystem::remove(executable));
    EXPECT_EQ(LMI_CloseExecutable(library), lmi_no_executable);
    // Closing returns an error but still has to clear away the temporary library; an empty folder
    // shows that.
    EXPECT_TRUE(std::filesystem::is_empty(folder.path()));
}

TEST_F(Interface, CopiesResourcesByALine) {
    const std::string objects = createWith("objects.kzl", {"d_list.rso", "d_list.bin", "d_plain.rso"}),
                      target = create("app.kzd");
    std::ofstream(in("logo.bmp"), std::ios::binary) << contentOf(9000, 1);
    // The lines differ on purpose in their form: blanks in front, an empty line, both kinds of
    // line end and none after the last. "gone.bmp" does not exist.
    const std::string text =
        "  " + in("logo.bmp") + "\r\n\r\n" + in("gone.bmp") + "\n" + objects + "(d_list)\r\n" + objects + "(d_plain)";
    LMI_LIBRARY* library = open(target, lmi_read_write);
    // One line that fails makes the whole result an error, but the lines after it are still
    // carried out.
    EXPECT_EQ(LMI_CopyResourceFileBuffer(context, 0, library, nullptr, text.data(), static_cast<int32_t>(text.size())),
              lmi_file_error);
    // The picture, two entries for "d_list" with the endings .rso and .bin, and one for "d_plain".
    // The picture's entry is named by its path as it stands in the line.
    EXPECT_EQ(entryNames(library).size(), 4u);
    EXPECT_TRUE(readEntry(library, in("logo.bmp")) == contentOf(9000, 1));
    EXPECT_EQ(readEntry(library, "d_list.bin"), "d_list.bin");
    LMI_CloseLibrary(library);
}

}   // namespace
