// The bytes of library files: what is written, and what others have written.

#include "fixture.h"
#include "objmgr/library/checksum.h"
#include "objmgr/library/new_library.h"

using namespace library;

namespace {

template <class Record>
Record recordAt(const std::string& bytes, size_t position) {
    Record record;
    // Copying works at a position of any alignment. The whole record must lie within `bytes`; `at`
    // throws only when its first byte is beyond the end.
    std::memcpy(&record, &bytes.at(position), sizeof record);
    return record;
}

class Format : public LibraryTest {};

TEST_F(Format, ANewLibraryIsAHeaderABitmapAndAnEmptyRoot) {
    testing_platform::setClock(2001, 9, 9, 1, 46, 40);
    const std::string bytes = bytesOf(create("new.kzd", "What it holds"));
    // 512 bytes of header, 512 of bitmap and a root node of 3072 that begins at byte 1024.
    ASSERT_EQ(bytes.size(), 4096u);
    const auto header = recordAt<LibraryHeader>(bytes, 0);
    // The length is given because the text has zeros inside. The literal is split before 0600,
    // since `\0` followed directly by those digits would be read as one longer octal escape.
    EXPECT_EQ(bytes.substr(0, 22), std::string("HDR*Velmorandine\0\0"
                                               "0600",
                                               22));
    EXPECT_EQ(header.type, type_deployed);
    EXPECT_STREQ(header.comment, "What it holds");
    // The bits begin at byte 520, after the magic and four bytes for the next bitmap. 0xFF marks
    // the eight blocks that the 4096 bytes consist of.
    EXPECT_EQ(bytes.substr(512, 10), std::string("FRE*\0\0\0\0\xFF\0", 10));
    const auto root = recordAt<NodeHeader>(bytes, 1024);
    EXPECT_TRUE(hasMagic(&root, node_magic));
    // The node's 3072 bytes without its header of 32.
    EXPECT_EQ(root.freeBytes, 3040);
    EXPECT_EQ(root.count, 0);
}

TEST_F(Format, EntriesAreRecordsWithChainsOfBlocks) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    // The name is stored in lower case and the comment loses its blank at the end. The comment
    // stands in front of the content in the blocks: 1 + 501 + 2 = 504 bytes, of which 502 fill the
    // first block and "?!" goes into the second.
    writeEntry(library, "W_Main.SRW", contentOf(501, 1) + "?!", "c ");   // with its comment one block and two bytes
    writeEntry(library, "empty", "");
    writeEntry(library, "full", contentOf(502, 2));
    LMI_CloseLibrary(library);

    const std::string bytes = bytesOf(path);
    const auto root = recordAt<NodeHeader>(bytes, 1024);
    const auto first = recordAt<EntryRecord>(bytes, 1024 + 32);
    EXPECT_EQ(root.count, 3);
    // Each record takes 24 bytes and its name with the closing zero: 11 for "w_main.srw", 6 for
    // "empty" and 5 for "full".
    EXPECT_EQ(root.freeBytes, 3040 - 3 * 24 - 11 - 6 - 5);
    // `smallest` and `greatest` are offsets from the start of the node and go by name, while the
    // records themselves lie in the order in which they were written.
    EXPECT_STREQ(&bytes[1024 + root.smallest], "empty");
    EXPECT_STREQ(&bytes[1024 + root.greatest], "w_main.srw");
    EXPECT_EQ(bytes.substr(1024 + 32, 8), "ENT*0600");
    EXPECT_EQ(first.length, 504u);
    EXPECT_EQ(first.commentLength, 1);
    EXPECT_EQ(first.nameLength, 11);

    const auto block = recordAt<DataBlock>(bytes, first.firstBlock), next = recordAt<DataBlock>(bytes, block.next);
    EXPECT_TRUE(hasMagic(&block, data_magic));
    EXPECT_EQ(block.used, 502);
    EXPECT_EQ(block.payload[0], 'c');
    EXPECT_EQ(next.used, 2);
    EXPECT_EQ(next.next, 0u);
    EXPECT_EQ(std::string(next.payload, next.payload + 3), std::string("?!\0", 3));

    // The first record with its name takes 24 + 11 bytes, the first two together 48 + 17. An entry
    // without content and comment gets no block, so its `firstBlock` is 0.
    const auto empty = recordAt<EntryRecord>(bytes, 1024 + 32 + 24 + 11),
               full = recordAt<EntryRecord>(bytes, 1024 + 32 + 48 + 17);
    EXPECT_EQ(empty.firstBlock, 0u);
    EXPECT_EQ(recordAt<DataBlock>(bytes, full.firstBlock).next, 0u);
    EXPECT_EQ(bytes.size(), 4096u + 3 * 512);
    // Byte 521 holds the bits of blocks 8 to 15, the highest bit first: 0xE0 is 11100000, two
    // blocks for the first entry and one for "full".
    EXPECT_EQ(static_cast<uint8_t>(bytes[521]), 0xE0);   // three blocks after the first eight
}

TEST_F(Format, AnExecutableHasItsLibraryAtAWholeBlockAndATrailerAtItsEnd) {
    const std::string executable = in("x.exe"), path = create("a.kzl");
    std::ofstream(executable, std::ios::binary) << std::string(1000, 's');
    LMI_LIBRARY* library = open(path, lmi_read_write);
    writeEntry(library, "e", "ten bytes.");
    LMI_CloseLibrary(library);
    ASSERT_EQ(LMI_AppendExecutable(context, executable.c_str(), path.c_str()), 0);
    for (int opening = 0; opening < 2; ++opening) {
        const std::string bytes = bytesOf(executable);
        // The 1000 bytes are filled up to 1024; then come 4096 bytes of library, one data block
        // and the trailer of 512.
        ASSERT_EQ(bytes.size(), 6144u);
        const auto trailer = recordAt<Trailer>(bytes, 6144 - 512);
        EXPECT_TRUE(hasMagic(&trailer, trailer_magic));
        EXPECT_EQ(trailer.start, 1024u);
        EXPECT_EQ(recordAt<EntryRecord>(bytes, 1024 + 1024 + 32).firstBlock, 5120u);   // from the file's start
        // Opening for writing and closing without a change must leave the layout alone, which the
        // second round checks.
        LMI_CloseLibrary(open(executable, lmi_read_write));
    }
}

// Other programs know nothing of journals.
TEST_F(Format, EachClosedEntryStandsInTheFileAtOnce) {
    const std::string path = create("a.tmp");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    for (int i = 0; i < 2000; ++i) writeEntry(library, "e", contentOf(1000, i));
    // The file is read while the library is still open, so nothing here depends on what closing
    // the library does.
    const std::string bytes = bytesOf(path);
    const auto block = recordAt<DataBlock>(bytes, recordAt<EntryRecord>(bytes, 1024 + 32).firstBlock);
    EXPECT_EQ(std::string(block.payload, std::end(block.payload)), contentOf(1000, 1999).substr(0, 502));
    // A content of 1000 bytes needs two blocks. There is room for the old and the new content side
    // by side, but blocks must be used again over the 2000 rounds.
    EXPECT_LE(bytes.size(), 4096u + 4 * 512);
    EXPECT_EQ(bytes.substr(292, 220), std::string(220, '\0'));
    LMI_CloseLibrary(library);
}

TEST_F(Format, NothingIsWrittenWhereABitmapCallsUsedBlocksFree) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    writeEntry(library, "long", contentOf(40 * 502, 1));
    LMI_CloseLibrary(library);
    // The entry has blocks 8 to 47. Byte 523 covers blocks 24 to 31, and 0xFE clears the last of
    // these bits, so a block in the middle of the entry is called free.
    std::fstream(path, std::ios::in | std::ios::out | std::ios::binary).seekp(520 + 3).put('\xFE');   // block 31
    library = open(path, lmi_read_write);
    EXPECT_EQ(writeEntry(library, "e", "new"), "error -11");
    EXPECT_TRUE(readEntry(library, "long") == contentOf(40 * 502, 1));
    LMI_CloseLibrary(library);
}

TEST(Checksum, IsTheKnownOne) {
    const std::pair<std::string_view, uint64_t> cases[] = {
        {"", 0xEF46DB3751D8E999},
        {"abc", 0x44BC2CF5AD770999},
        {"Nobody inspects the spammish repetition", 0xFBCEA83C8A378BF1},
    };
    for (const auto& [text, sum] : cases) EXPECT_EQ(checksumOf(text.data(), text.size()), sum) << text;
}

// Free bytes and the places of the last and the first name can be found out again. Other programs rely on them.
TEST_F(Format, WrongFieldsOfANodeAreFaultsUntilItIsWritten) {
    for (int field : {16, 18, 22}) {
        const std::string path = create("field" + std::to_string(field) + ".kzl");
        LMI_LIBRARY* library = open(path, lmi_read_write);
        // The names are written out of order, so the first and the last name are not the first and
        // the last record.
        for (const char* name : {"b", "c", "a"}) writeEntry(library, name, name);
        LMI_CloseLibrary(library);
        std::fstream(path, std::ios::in | std::ios::out | std::ios::binary).seekp(1024 + field).write("\x55\0", 2);
        library = open(path, lmi_read_write);
        EXPECT_EQ(faultsOf(library),
                  "A directory node states its room or its first or last name wrongly (at byte 1024).\n");
        // Writing another entry into the node works out all three fields anew, so the fault is
        // gone afterwards.
        EXPECT_EQ(writeEntry(library, "d", "d"), "written");
        EXPECT_EQ(faultsOf(library), "");
        LMI_CloseLibrary(library);
    }
}

// Before version 0200 the header area had 2,048 bytes and nodes had 1,024.
TEST_F(Format, OldLibrariesKeepTheirSmallNodes) {
    NewLibrary old = newLibrary(type_development, "old");
    std::memcpy(old.header.version, "0100", 4);
    // 0xF0 marks four blocks, the 2048 bytes that are written below: header, bitmap and a node of
    // 1024, whose room is 1024 - 32 = 992.
    old.bitmap.bits[0] = 0xF0;
    old.root.freeBytes = 992;
    std::ofstream(in("old.kzl"), std::ios::binary).write(reinterpret_cast<const char*>(&old), 2048);

    LMI_LIBRARY* library = open(in("old.kzl"), lmi_read_write);
    // 37 and 300 have no common divisor, so each name comes once, in scattered order; i = 1 gives
    // "entry37" the content "1". With more than 30 bytes for each entry they cannot fit into one
    // node of 992, so the directory has to grow with nodes of the old size.
    for (int i = 0; i < 300; ++i)
        ASSERT_EQ(writeEntry(library, "entry" + std::to_string(i * 37 % 300), std::to_string(i)), "written");
    EXPECT_EQ(faultsOf(library), "");
    LMI_CloseLibrary(library);
    library = open(in("old.kzl"), lmi_write);
    LMI_LIBRARY_INFO info = {0, 0, "still old"};
    EXPECT_EQ(LMI_ModifyLibrary(library, &info), 0);
    LMI_CloseLibrary(library);

    library = open(in("old.kzl"), lmi_read);
    EXPECT_EQ(entryNames(library).size(), 300u);
    EXPECT_EQ(readEntry(library, "entry37"), "1");
    EXPECT_STREQ(library->header.comment, "still old");
    EXPECT_EQ(std::string(library->header.version, 4), "0100");
    LMI_CloseLibrary(library);
}

// Another writer may put a bitmap into the range before the one that it covers.
TEST_F(Format, BitmapsMayStandAnywhere) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    writeEntry(library, "long", contentOf(4020 * 502, 1));
    LMI_CloseLibrary(library);
    {
        BitmapBlock first, second = {};
        std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
        file.seekg(512).read(reinterpret_cast<char*>(&first), sizeof first);
        // The entry fills blocks 8 to 4027. One bitmap has 504 bytes of bits and covers blocks 0
        // to 4031, so the second, for 4032 and later, stands here in the range of the first.
        first.next = 4028 * 512;   // right after the entry
        // This byte covers blocks 4024 to 4031. The entry uses the first four and the new bitmap
        // the fifth, which gives 11111000.
        first.bits[503] = 0xF8;
        setMagic(second, bitmap_magic);
        file.seekp(512).write(reinterpret_cast<char*>(&first), sizeof first);
        file.seekp(4028 * 512).write(reinterpret_cast<char*>(&second), sizeof second);
    }
    library = open(path, lmi_read_write);
    EXPECT_EQ(faultsOf(library), "");
    EXPECT_EQ(writeEntry(library, "more", contentOf(8000 * 502, 2)), "written");
    EXPECT_EQ(faultsOf(library), "");
    EXPECT_TRUE(readEntry(library, "more") == contentOf(8000 * 502, 2));
    EXPECT_EQ(LMI_DeleteEntry(library, std::string("more").data()), 0);
    EXPECT_TRUE(readEntry(library, "long") == contentOf(4020 * 502, 1));
    EXPECT_EQ(faultsOf(library), "");
    LMI_CloseLibrary(library);
    // The file ends right behind the long entry again: the blocks of the deleted entry and the
    // bitmaps after it are cut off.
    EXPECT_EQ(std::filesystem::file_size(path), 4028u * 512);
}

// Blocks that no bitmap covers are what a killed process has left; but not when an entry lies there.
TEST_F(Format, AChainOfBitmapsThatIsTooShortIsAnError) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    writeEntry(library, "long", contentOf(5000 * 502, 1));
    LMI_CloseLibrary(library);
    // The entry goes beyond the 4032 blocks of the first bitmap. Zeros in that bitmap's `next` end
    // the chain there. Opening for writing then fails, while reading follows the entry's own
    // blocks and still works.
    std::fstream(path, std::ios::in | std::ios::out | std::ios::binary).seekp(516).write("\0\0\0\0", 4);
    EXPECT_EQ(LMI_OpenLibrary(context, path.c_str(), lmi_read_write, 0), nullptr);
    library = open(path, lmi_read);
    EXPECT_TRUE(readEntry(library, "long") == contentOf(5000 * 502, 1));
    LMI_CloseLibrary(library);
}

}   // namespace
