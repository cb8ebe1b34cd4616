// Scripts keep documents in compound files, which other programs read.

#include <cstdio>
#include <fstream>

#include "../compiler/fixture.h"

namespace {

// What the statements return, with two storages and two streams that they may use, and `file`, which isn't there.
class Storages : public testing::Test {
protected:
    // Compiles the statements into a function and calls it; they have to end with a return.
    // Messages of the compiler come back in place of the result, so a script with a mistake fails
    // its comparison and shows why. Runs within one test share the folder, so a later run finds
    // the files of an earlier one.
    std::string run(const std::string& statements) {
        Compiled application(
            {{"n_test.sru",
              "global type n_test from NonVisualObject\nend type\n"
              "public function string f ()\n"
              "OleStorage root, inner\nOleStream a, b\nstring text, file\nblob bytes\nlong size\nboolean found\n"
              "root = create OleStorage\ninner = create OleStorage\na = create OleStream\nb = create OleStream\n"
              "file = \"" +
                  file() + "\"\n" + statements + "\nend function\n"}});
        return application.messages.empty() ? application.call("n_test", "f") : application.messages;
    }
    std::string file() const { return folder_.path() + "/file.ole"; }
    const std::string& folder() const { return folder_.path(); }

private:
    // The test framework makes a new fixture for each test, so no test sees the files of another.
    testing_platform::TemporaryFolder folder_;
};

// Takes what a shell command writes to its standard output. Reading ends at the first empty part,
// and appending by size keeps zero bytes.
std::string printedBy(const std::string& command) {
    std::string all;
    FILE* pipe = popen(command.c_str(), "r");
    for (char part[4096]; const size_t size = fread(part, 1, sizeof part, pipe);) all.append(part, size);
    pclose(pipe);
    return all;
}

}   // namespace

// Closing the root is enough to bring everything into the file, though the inner storage and both
// streams are still open.
TEST_F(Storages, KeepWhatScriptsWriteForOtherPrograms) {
    EXPECT_EQ(run("root.Open(file)\n"
                  "inner.Open(\"Objects\", StorageReadWrite, ShareExclusive, root)\n"
                  "a.Open(inner, \"Größe\")\n"
                  "a.Write(Fill(\"0123456789\", 70000))\n"
                  "inner.MemberExists(\"gRÖSSE\", found)\n"
                  "b.Open(root, \"list\")\n"
                  "b.Write(Blob(\"abc\"))\nb.Length(size)\n"
                  "return String(size) + inner.GetDocName() + a.GetName() + String(root.Close())"),
              "3ObjectsGröße0");
    // The gsf tool of libgsf reads the file independently of the runtime.
    EXPECT_EQ(printedBy("gsf cat " + file() + " list"), "abc");
    EXPECT_EQ(printedBy("gsf cat " + file() + " 'Objects/Größe' | wc -c"), "70000\n");
    // The last five of 70000 characters are 56789. A read at the end gives -100, and Seek(0)
    // returns the new position 0. A read without a length stops at 32767 bytes, which appears
    // twice: as the result and as the length of the blob.
    EXPECT_EQ(
        run("root.Open(file, StorageRead)\n"
            "inner.Open(\"Objects\", StorageRead, ShareExclusive, root)\n"
            "a.Open(inner, \"Größe\", StorageRead)\n"
            "a.Seek(-5, FromEnd)\na.Read(text, 100)\n"
            "return text + String(a.Read(text)) + String(a.Seek(0)) + String(a.Read(bytes)) + String(Len(bytes))"),
        "56789-10003276732767");
}

TEST_F(Storages, TellWhatFails) {
    std::ofstream(folder() + "/letter.txt") << "no storage";
    // The results are joined, one for each call. "000-6-20-20" is three opens with 0, then -6
    // because "Y" is taken by "y", -2 for the missing z, 0 for renaming x to z, -2 as x is gone,
    // and 0 for deleting z. "000-1" with the inner storage shows that closing the root closes it
    // too. "0-90" shows that a refused SaveAs into itself leaves the root open and able to save.
    const std::pair<const char*, const char*> cases[] = {
        {"String(root.Open(file, StorageRead))", "-1"},
        {"String(root.Open(\"/letter.txt\"))", "-1"},
        {"String(root.Open(\"/letter.none/x.ole\"))", "-1"},
        {"String(root.Open(\"\"))", "-1"},
        {"String(root.Open(\"/tmp\"))", "-1"},
        {"String(root.Save())", "-1"},
        {"String(root.Open(file)) + String(a.Open(root, \"x\")) + String(a.Open(root, \"x\"))", "00-3"},
        {"String(root.Open(file)) + String(a.Open(root, \"x\", StorageRead))", "0-1"},
        {"String(root.Open(file)) + String(a.Open(root, \"x\")) + String(root.Save()) + String(a.Read(text))", "000-1"},
        {"String(root.Open(file)) + String(a.Open(root, \"x\")) + String(b.Open(root, \"y\"))"
         " + String(root.MemberRename(\"x\", \"Y\")) + String(root.MemberRename(\"z\", \"a\"))"
         " + String(root.MemberRename(\"x\", \"z\")) + String(root.MemberDelete(\"x\")) + "
         "String(root.MemberDelete(\"z\"))",
         "000-6-20-20"},
        {"String(root.Open(file)) + String(root.Clear()) + String(root.Save())", "00-99"},
        {"String(root.Open(file)) + String(inner.Open(\"i\", StorageReadWrite, ShareExclusive, root))"
         " + String(root.Close()) + String(inner.Save())",
         "000-1"},
        {"String(a.Open(inner, \"x\"))", "-4"},
        {"String(root.SaveAs(file))", "-1"},
        {"String(root.Open(file)) + String(root.SaveAs(\"r\", root)) + String(root.Save())", "0-90"},
        {"String(root.Open(file)) + String(root.SaveAs(\"/none/x.ole\"))", "0-9"},
        {"String(a.Read(text)) + String(a.Write(\"\"))", "-1-1"},
    };
    for (const auto& [expression, expected] : cases) {
        std::string statement = expression;
        // Only paths that begin with "/letter" are moved into the temporary folder; the others are
        // used as written.
        if (const size_t place = statement.find("/letter"); place != std::string::npos)
            statement.insert(place, folder());
        EXPECT_EQ(run("return " + statement), expected) << expression;
        // The next case must find no file, or an "x" left in it could let an open succeed that is
        // expected to fail.
        std::remove(file().c_str());
    }
}

// Writing gives 3 and reading at most two gives 2, so size is 10 * 3 + 2 = 32, followed by the
// "ab" that was read.
TEST_F(Storages, TakeArraysOfCharacters) {
    EXPECT_EQ(run("character some[]\nroot.Open(file)\na.Open(root, \"x\")\n"
                  "some = \"abc\"\nsize = a.Write(some)\na.Seek(0)\nsome = \"\"\n"
                  "size = 10 * size + a.Read(some, 2)\n"
                  "text = some\nreturn String(size) + text"),
              "32ab");
}

// The name differs only in case, so the target would be the storage itself. SaveAs gives -7, and
// the stream must still have its text afterwards.
TEST_F(Storages, NeverReplaceThemselves) {
    EXPECT_EQ(run("root.Open(file)\ninner.Open(\"Objects\", StorageReadWrite, ShareExclusive, root)\n"
                  "a.Open(inner, \"x\")\na.Write(\"kept\")\na.Close()\n"
                  "size = inner.SaveAs(\"objects\", root)\n"
                  "a.Open(inner, \"x\")\na.Read(text)\nreturn String(size) + text"),
              "-7kept");
}

// After SaveAs the root stands for the copy, so "new" goes there and the first file keeps "old".
// Both files are opened again to read what was really stored.
TEST_F(Storages, GoOnInTheCopyThatWasSaved) {
    EXPECT_EQ(run("root.Open(file)\n"
                  "a.Open(root, \"x\")\na.Write(\"old\")\na.Close()\n"
                  "root.SaveAs(file + \"2\")\n"
                  "a.Open(root, \"x\")\na.Write(\"new\")\nroot.Close()\n"
                  "root.Open(file)\na.Open(root, \"x\")\na.Read(text)\n"
                  "inner.Open(file + \"2\")\nb.Open(inner, \"x\")\nb.Read(bytes)\n"
                  "return text + String(bytes)"),
              "oldnew");
}

// Scripts write the numbers of storages as they like, and let them go in any order.
TEST_F(Storages, FollowNoNumberThatTheyDidNotGiveOut) {
    // The variable lets its storage go while the stream is still open. The stream must go on
    // working, so Write gives 3 and Close 0, and then the new storage can open the same file.
    EXPECT_EQ(run("root.Open(file)\na.Open(root, \"x\")\n"
                  "root = create OleStorage\n"
                  "return String(a.Write(\"abc\")) + String(a.Close()) + String(root.Open(file))"),
              "300");
    // A number that belongs to no storage gives -99, unlike the -1 of a storage that was never
    // opened.
    EXPECT_EQ(run("inner.Handle = 123456789\nreturn String(inner.Save())"), "-99");
}
