// Several openings of one library at a time, and disks that fail.

#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <thread>

#include "fixture.h"
#include "toolkit/user.h"

static std::atomic<int> flushes = 0;

// In place of the host's, for all that this program does.
extern "C" int fdatasync(int file) {
    ++flushes;
    return static_cast<int>(syscall(SYS_fdatasync, file));
}

namespace {

class Together : public LibraryTest {};

TEST_F(Together, AnOpenEntryStaysAsItWas) {
    const std::string path = create("a.kzl"), old = contentOf(200000, 1);
    LMI_LIBRARY* writer = open(path, lmi_read_write);
    writeEntry(writer, "e", old, "old");
    LMI_LIBRARY* reader = open(path, lmi_read, 512);
    std::string name = "e", content(1000, '\0');
    ASSERT_EQ(LMI_OpenEntry(reader, name.data(), lmi_read, nullptr), 0);
    ASSERT_EQ(LMI_ReadEntry(reader, content.data(), 1000), 1000);
    LMI_DeleteEntry(writer, name.data());
    for (int i = 0; i < 50; ++i) writeEntry(writer, "other" + std::to_string(i), contentOf(9000, i));
    for (int i = 0; i < 50; ++i) LMI_DeleteEntry(writer, ("other" + std::to_string(i)).data());
    content.resize(old.size());
    EXPECT_EQ(LMI_ReadEntry(reader, &content[1000], 200000), 199000);
    EXPECT_TRUE(content == old);
    LMI_CloseEntry(reader);
    EXPECT_EQ(readEntry(reader, "e"), "error -12");
    writeEntry(writer, "last", "");
    LMI_CloseLibrary(writer);
    EXPECT_EQ(std::filesystem::file_size(path), 4096u);
    EXPECT_EQ(readEntry(reader, "last"), "");
    LMI_CloseLibrary(reader);
}

TEST_F(Together, AReaderSeesEachOperationAtOnce) {
    testing_platform::setClock(2000, 1, 1);
    const std::string path = create("a.kzl");
    LMI_LIBRARY *writer = open(path, lmi_read_write), *reader = open(path, lmi_read);
    for (const char* content : {"first", "second", "third", "fourth"}) {
        writeEntry(writer, "e", content);
        writeEntry(writer, "empty", "");   // from the second time on, this changes nothing
        EXPECT_EQ(readEntry(reader, "e"), content);
    }
    LMI_CloseLibrary(reader);
    LMI_CloseLibrary(writer);
}

TEST_F(Together, GatheredChangesComeAboutAsOne) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY *writer = open(path, lmi_read_write), *reader = open(path, lmi_read);
    writeEntry(writer, "old", "old");
    EXPECT_EQ(LMI_EndChanges(writer, 1), lmi_none_open);
    ASSERT_EQ(LMI_BeginChanges(writer), 0);
    EXPECT_EQ(LMI_BeginChanges(writer), lmi_entry_open);
    const int before = flushes;
    for (int i = 0; i < 100; ++i) writeEntry(writer, "e" + std::to_string(i), contentOf(2000, i));
    LMI_DeleteEntry(writer, std::string("old").data());
    EXPECT_TRUE(readEntry(writer, "e7") == contentOf(2000, 7));
    EXPECT_EQ(entryNames(reader), std::vector<std::string>{"old"});
    EXPECT_EQ(flushes, before);
    EXPECT_EQ(LMI_EndChanges(writer, 1), 0);
    EXPECT_LE(flushes, before + 2);
    EXPECT_EQ(entryNames(reader).size(), 100u);
    EXPECT_TRUE(readEntry(reader, "e99") == contentOf(2000, 99));
    EXPECT_EQ(faultsOf(writer), "");

    // One that is too long, a change of mind, and nobody who ends them: all is as it was.
    const std::string tooLong(3100, 'x');
    signal(SIGXFSZ, SIG_IGN);
    const rlimit small = {400'000, RLIM_INFINITY}, usual = {RLIM_INFINITY, RLIM_INFINITY};
    LMI_BeginChanges(writer);
    EXPECT_EQ(writeEntry(writer, "e1", "new"), "written");
    EXPECT_EQ(writeEntry(writer, tooLong, "x"), "error -10");   // which changes nothing, so the others stand
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(writeEntry(writer, "e2", contentOf(500'000, 1)), "error -17");
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_EQ(LMI_CloseEntry(writer), lmi_disk_full);
    EXPECT_EQ(writeEntry(writer, "e3", "new"), "error -17");
    EXPECT_EQ(LMI_EndChanges(writer, 1), lmi_disk_full);
    LMI_BeginChanges(writer);
    writeEntry(writer, "e1", "new");
    EXPECT_EQ(LMI_EndChanges(writer, 0), 0);
    LMI_BeginChanges(writer);
    writeEntry(writer, "e1", "new");
    LMI_CloseLibrary(writer);
    EXPECT_TRUE(readEntry(reader, "e1") == contentOf(2000, 1));
    EXPECT_EQ(faultsOf(reader), "");
    LMI_CloseLibrary(reader);
}

TEST_F(Together, ReplacedEntriesMakeRoomForTheNextOnes) {
    const std::string path = create("a.tmp");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    for (int i = 0; i < 400; ++i) writeEntry(library, "e" + std::to_string(i % 3), contentOf(100000, i));
    EXPECT_LT(std::filesystem::file_size(path), 15'000'000u);
    LMI_CloseLibrary(library);
}

// Every entry holds one number many times. Readers must never see two of them mixed, nor an entry missing.
TEST_F(Together, ReadersSeeWholeEntriesWhileAWriterWrites) {
    const std::string path = create("a.tmp");
    constexpr int entries = 200;
    auto content = [](int version) {
        return std::string(static_cast<size_t>(100 + version % 40 * 100), static_cast<char>('A' + version % 26));
    };
    LMI_LIBRARY* writer = open(path, lmi_read_write);
    for (int i = 0; i < entries; ++i) writeEntry(writer, "entry with a longer name " + std::to_string(i), content(i));
    std::atomic<bool> done = false;
    std::atomic<int> reads = 0;
    std::vector<std::thread> readers;
    for (int thread = 0; thread < 3; ++thread)
        readers.emplace_back([&, thread] {
            STG_CONTEXT* own = kzstg_begin(0);
            LMI_LIBRARY* reader = LMI_OpenLibrary(own, path.c_str(), lmi_read, 0);
            std::mt19937 random(thread);
            while (!done) {
                const std::string read =
                    readEntry(reader, "entry with a longer name " + std::to_string(random() % entries));
                ASSERT_EQ(read.find_first_not_of(read[0]), std::string::npos) << read;
                ASSERT_GE(read.size(), 100u) << read;
                ++reads;
            }
            LMI_CloseLibrary(reader);
            kzstg_end(own);
        });
    for (int version = 0; version < 5000 || reads < 2000; ++version) {
        writeEntry(writer, "entry with a longer name " + std::to_string(version * 7 % entries), content(version));
        if (version % 50 == 0)
            LMI_DeleteEntry(writer, ("extra " + std::string(800, 'x') + std::to_string(version - 50)).data());
        if (version % 50 == 0) writeEntry(writer, "extra " + std::string(800, 'x') + std::to_string(version), "");
    }
    done = true;
    for (std::thread& reader : readers) reader.join();
    EXPECT_EQ(faultsOf(writer), "");
    LMI_CloseLibrary(writer);
}

TEST_F(Together, ASecondWriterWaitsForTheFirst) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY* first = open(path, lmi_read_write);
    std::thread finishing([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        writeEntry(first, "a", "first");
        LMI_CloseLibrary(first);
    });
    LMI_LIBRARY* second = open(path, lmi_read_write);
    finishing.join();
    EXPECT_EQ(readEntry(second, "a"), "first");

    testing_platform::setClock(2000, 1, 1);
    std::atomic<bool> returned = false;
    std::thread clock([&] {
        while (!returned) testing_platform::advanceClock(100);
    });
    EXPECT_EQ(LMI_OpenLibrary(context, path.c_str(), lmi_write, 0), nullptr);
    returned = true;
    clock.join();
    LMI_CloseLibrary(second);
}

TEST_F(Together, AFullDiskLeavesTheOldEntry) {
    const std::string path = create("a.kzl");
    LMI_LIBRARY* library = open(path, lmi_read_write);
    writeEntry(library, "e", "old");
    signal(SIGXFSZ, SIG_IGN);
    const rlimit small = {60000, RLIM_INFINITY}, usual = {RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &small);
    testing_platform::answerBoxes({IDRETRY});
    EXPECT_EQ(writeEntry(library, "e", contentOf(100000, 1)), "error -17");
    EXPECT_EQ(LMI_CloseEntry(library), lmi_disk_full);
    setrlimit(RLIMIT_FSIZE, &usual);
    const std::vector<testing_platform::Box> boxes = testing_platform::takeBoxes();
    ASSERT_EQ(boxes.size(), 2u);
    EXPECT_EQ(boxes[0].caption + ": " + boxes[0].text, "Library Manager: Out of space on disk, retry?");
    EXPECT_EQ(readEntry(library, "e"), "old");
    EXPECT_EQ(LMI_DeleteEntry(library, std::string("e").data()), 0);
    EXPECT_EQ(faultsOf(library), "");
    EXPECT_EQ(writeEntry(library, "e", contentOf(100000, 1)), "written");
    EXPECT_EQ(faultsOf(library), "");
    LMI_CloseLibrary(library);
}

}   // namespace
