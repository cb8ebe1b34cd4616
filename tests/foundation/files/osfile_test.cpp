// Opening by flags, buffered files and streams, and the ends of lines.

#include "foundation/files/osfile.h"

#include <cstring>

#include "../file_fixture.h"
#include "platform/file.h"
#include "platform/path.h"

using namespace platform;

namespace {

using OsFile = FileTest;

// Takes no more than `room` bytes and gives them back three at a time.
class ShortStream final : public ISequentialStream {
public:
    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
    // The count is fixed because the stream is a local variable of the test, and Release must not
    // destroy it.
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    // Hands out at most three bytes and still answers S_OK, so a caller wanting more has to ask
    // again. At the end it gives zero bytes, also with S_OK.
    HRESULT Read(void* buffer, uint32_t size, uint32_t* read) override {
        *read = bytes.copy(static_cast<char*>(buffer), std::min(size, 3u), at);
        at += *read;
        return S_OK;
    }
    // When the room runs out the answer is still S_OK, and the smaller count is the sole sign of
    // it. The subtraction cannot wrap, since no more than the room is ever stored.
    HRESULT Write(const void* data, uint32_t size, uint32_t* written) override {
        *written = std::min<uint32_t>(size, room - bytes.size());
        bytes.append(static_cast<const char*>(data), *written);
        return S_OK;
    }

    std::string bytes;
    size_t at = 0, room = 10;
};

}   // namespace

TEST_F(OsFile, AnswersByFlagsAndLeavesPathAndError) {
    std::string there = write("there.txt", "kept"), missing = in("missing.txt"), tooLong = in(std::string(300, 'x'));
    // The order matters: the row that deletes the file comes last, because the rows before it
    // expect its text to be kept. Parsing succeeds for a missing file, as it does no more than
    // work out the path.
    const struct {
        std::string path;
        uint32_t flags;
        int32_t result;
        uint32_t error;
        const char* thereAfterwards;
    } cases[] = {
        {there, os_exist, 1, 0, "kept"},
        {missing, os_exist, -1, ERROR_FILE_NOT_FOUND, "kept"},
        {missing, os_parse, 1, 0, "kept"},
        {missing, os_read, -1, ERROR_FILE_NOT_FOUND, "kept"},
        {in("no/file"), os_create, -1, ERROR_PATH_NOT_FOUND, "kept"},
        {tooLong, os_parse, -1, ERROR_BUFFER_OVERFLOW, "kept"},
        {missing, os_delete, -1, ERROR_FILE_NOT_FOUND, "kept"},
        {there, os_delete, 1, 0, ""},
    };
    for (auto& row : cases) {
        // The record is new and unset for each row, so the length and error checked below must
        // come from this call, even when it fails.
        OS_OPEN record;
        EXPECT_EQ(osOpenFile(row.path.c_str(), &record, row.flags), row.result) << row.path << row.flags;
        EXPECT_EQ(record.length, 268);
        EXPECT_EQ(record.error, row.error) << row.path << row.flags;
        EXPECT_EQ(text("there.txt"), row.thereAfterwards);
    }
    EXPECT_EQ(osOpenFile("x", nullptr, os_parse), -1);

    OS_OPEN record;   // the path that an earlier call has left there can be used for the next one
    ASSERT_EQ(osOpenFile(there.c_str(), &record, os_parse), 1);
    EXPECT_EQ(record.path, systemPath(there));
    // The path passed in lies inside the record that the call fills, so it must be read before it
    // is overwritten.
    int32_t file = osOpenFile(record.path, &record, os_create);
    // Descriptors 0 to 2 belong to the standard streams, so a file opened here starts at 3 and
    // cannot be confused with the plain answer 1.
    EXPECT_GE(file, 3);
    CloseHandle(file);
    EXPECT_EQ(osFileExists(there.c_str()), 1);
}

// Beside the program lies a file of this name, which a bare name may find for reading only.
TEST_F(OsFile, WritesOnlyWhereThePathLeads) {
    OS_OPEN record;
    // The folder is empty, so the bare name cannot be found in the current directory. The change
    // holds for the whole process and outlasts this test.
    SetCurrentDirectoryA(folder.path().c_str());
    const int32_t file = osOpenFile("rari80.dll", &record, os_read);
    EXPECT_GE(file, 3);
    CloseHandle(file);
    EXPECT_EQ(osOpenFile("rari80.dll", &record, os_read_write), -1);
    EXPECT_EQ(record.error, ERROR_FILE_NOT_FOUND);
}

TEST_F(OsFile, SharesAsTheFlagsSay) {
    std::string path = write("shared");
    // The first opening reads and sets the sharing, and the second one tests it. With
    // os_deny_write a second reader gets in and a writer does not; without a flag nothing is
    // denied.
    const struct {
        uint32_t first, second;
        bool opens;
    } cases[] = {
        {os_deny_none, os_read_write, true}, {0, os_write, true},
        {os_deny_write, os_read, true},      {os_deny_write, os_write, false},
        {os_deny_read, os_read, false},      {os_deny_read, os_write, true},
        {os_exclusive, os_read, false},      {0x50, os_read, false},
    };
    for (auto& row : cases) {
        OS_OPEN record;
        int32_t first = osOpenFile(path.c_str(), &record, os_read | row.first);
        int32_t second = osOpenFile(path.c_str(), &record, row.second);
        EXPECT_EQ(second != -1, row.opens) << row.first << " " << row.second;
        // Both are closed before the next row, since the first would go on denying access. A
        // refused second opening passes -1 here.
        for (int32_t file : {first, second}) CloseHandle(file);
    }
}

TEST_F(OsFile, BuffersPiecesOfAnySize) {
    std::string path = in("buffered"), all;
    OS_FILE file;
    ASSERT_EQ(osFileOpenNew(context, nullptr, &file, path.c_str(), 7), 1);
    // Lengths 0 to 20 against a buffer of 7 cover pieces that are smaller, equal, larger and a
    // multiple of it, 210 bytes in all.
    for (uint32_t length = 0; length <= 20; ++length) {
        std::string piece(length, static_cast<char>('a' + length));
        EXPECT_EQ(osFileWrite(&file, piece.data(), length), length);
        all += piece;
    }
    char byte;
    EXPECT_EQ(osFileRead(&file, &byte, 1), 0u);
    EXPECT_EQ(osFileClose(&file, 1), 1);
    // The file is read after closing, because the last bytes may wait in the buffer until then.
    EXPECT_EQ(text("buffered"), all);

    // A buffer of 5 puts the joins in other places than the writing did.
    ASSERT_EQ(osFileOpenRead(context, nullptr, &file, path.c_str(), 5), 1);
    EXPECT_EQ(osFileWrite(&file, "x", 1), 0u);
    std::string read(all.size() + 10, '\0');
    uint32_t at = 0;
    // The lengths add up to 210 again, exactly the size of the file, so the next read must find
    // nothing.
    for (uint32_t length = 0; length <= 20; ++length) at += osFileRead(&file, read.data() + at, length);
    EXPECT_EQ(osFileSize(&file), all.size());
    EXPECT_EQ(osFileRead(&file, read.data() + at, 10), 0u);
    EXPECT_EQ(read.substr(0, at), all);
    EXPECT_EQ(osFileClose(&file, 0), 0);

    EXPECT_EQ(osFileOpenRead(context, nullptr, &file, in("missing").c_str(), 0), 0);
    EXPECT_EQ(file.handle, -1);
}

TEST_F(OsFile, ReportsAFullDisk) {
    OS_FILE file;
    // On Linux, writes to this device fail for want of space. The first three bytes fit the buffer
    // of four and seem to succeed; the next three force it out, and the failure shows there and
    // again on closing.
    ASSERT_EQ(osFileOpenNew(context, nullptr, &file, "/dev/full", 4), 1);
    EXPECT_EQ(osFileWrite(&file, "abc", 3), 3u);
    EXPECT_EQ(osFileWrite(&file, "def", 3), 0u);
    EXPECT_EQ(osFileClose(&file, 1), 0);
}

TEST_F(OsFile, BuffersStreams) {
    ShortStream stream;
    uint8_t buffer[4];
    OS_STREAM_FILE file{buffer, &stream, 0, 0, sizeof buffer};
    // The first four bytes go to the stream, and "456" waits in the buffer.
    EXPECT_EQ(osStgFileWrite(&file, "0123456", 7), 7u);
    EXPECT_EQ(stream.bytes, "0123");
    // A write of length zero empties the buffer and answers 1 for success. The stream then holds 7
    // of its 10 bytes, so the next four cannot all go in and the write gives 0.
    EXPECT_EQ(osStgFileWrite(&file, nullptr, 0), 1u);
    EXPECT_EQ(osStgFileWrite(&file, "7890", 4), 0u);

    char out[20] = {};
    file = {buffer, &stream, 0, 0, sizeof buffer};
    // The stream yields three bytes at a time, so this takes several reads. The next call finds
    // two bytes left and returns that short count.
    EXPECT_EQ(osStgFileRead(&file, out, 8), 8u);
    EXPECT_EQ(osStgFileRead(&file, out + 8, 8), 2u);
    EXPECT_STREQ(out, "0123456789");
}

TEST_F(OsFile, ConvertsLineEnds) {
    // For reading, \n, \r and \r\n each become \r\n, but \n\r is two line ends. For writing, the
    // default type changes nothing.
    const struct {
        int32_t direction, type;
        std::string before, after;
    } cases[] = {
        {os_text_reading, os_text_default, "a\nb\rc\r\nd\n\re\n\n", "a\r\nb\r\nc\r\nd\r\n\r\ne\r\n\r\n"},
        {os_text_reading, os_text_crlf, "a\r", "a\r\n"},
        {os_text_writing, os_text_default, "a\r\nb\n", "a\r\nb\n"},
        {os_text_writing, os_text_cr, "a\r\nb\r\n", "a\rb\r"},
        {os_text_writing, os_text_lf, "a\r\nb\r\n", "a\nb\n"},
    };
    for (auto& row : cases) {
        uint32_t length = osConvTextLen(row.before.data(), row.before.size(), row.direction, row.type);
        ASSERT_EQ(length, row.after.size());
        // With too little room the output is cut exactly there, even between \r and \n. The #
        // characters beyond it show that nothing was written past the room.
        for (uint32_t room = 0; room <= length; ++room) {
            std::string out(length + 1, '#');
            osConvText(row.before.data(), row.before.size(), out.data(), room, row.direction, row.type);
            EXPECT_EQ(out, row.after.substr(0, room) + std::string(length + 1 - room, '#'));
        }
    }
    char out;
    EXPECT_EQ(osConvText("a", 1, &out, 1, os_text_reading, os_text_lf), 0);
    EXPECT_EQ(osConvText("a", 1, &out, 1, os_text_writing, 4), 0);
}

TEST_F(OsFile, ReadsALineEndAcrossTwoReadsAsOne) {
    std::string path = write("lines", "one\r\n\r\ntwo\n\nthree\r\rfour\r\n\nfive\r");
    // The 31 bytes of the file are cut at many places, among them between \r and \n, where the
    // second read must not add another line end. Sizes above 31 take it all at once.
    for (uint32_t size = 1; size < 40; ++size) {
        OS_OPEN record;
        int32_t file = osOpenFile(path.c_str(), &record, os_read), length;
        std::string all;
        do {
            // The call gets the address of this pointer, so the one freed afterwards is whatever
            // it left there. With size 1 a lone \n already grows to two bytes.
            auto* buffer = static_cast<char*>(kzstg_alc(context, size, nullptr));
            length = osTextFileRead(context, nullptr, file, &buffer, size, os_text_default);
            ASSERT_GE(length, 0);
            all.append(buffer, length);
            kzstg_fee(context, buffer);
        } while (length > 0);
        CloseHandle(file);
        EXPECT_EQ(all, "one\r\n\r\ntwo\r\n\r\nthree\r\n\r\nfour\r\n\r\nfive\r\n") << size;
    }
    char* none = nullptr;
    EXPECT_EQ(osTextFileRead(context, nullptr, -1, &none, 0, os_text_crlf), -1);
}

TEST_F(OsFile, WritesTextByType) {
    OS_OPEN record;
    uint32_t written;
    int32_t file = osOpenFile(in("text").c_str(), &record, os_create);
    EXPECT_EQ(osTextFileWrite(context, file, "a\r\n", 3, &written, os_text_lf), file);
    // The count is of bytes after conversion: three went in and two were written.
    EXPECT_EQ(written, 2u);
    EXPECT_EQ(osTextFileWrite(context, file, "b\r\n", 3, &written, os_text_crlf), file);
    // An unknown type is refused before anything is written, as the missing "c" in the final text
    // shows.
    EXPECT_EQ(osTextFileWrite(context, file, "c", 1, &written, 9), -1);
    CloseHandle(file);
    EXPECT_EQ(osTextFileWrite(context, file, "d", 1, &written, os_text_lf), -1);
    EXPECT_EQ(text("text"), "a\nb\r\n");
}
