// Files: errors, sharing in one process and between two, replacing, deleting, temporary names, searches.

#include "platform/file.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>
#include <thread>
#include <vector>

#include "platform/path.h"
#include "platform/testing.h"

using namespace platform;

namespace {

constexpr uint32_t read_write = GENERIC_READ | GENERIC_WRITE;
constexpr uint32_t share_all = FILE_SHARE_READ | FILE_SHARE_WRITE;

class File : public testing::Test {
protected:
    std::string in(const std::string& name) const { return folder.path() + "/" + name; }

    std::string write(const std::string& name, const std::string& text = "") const {
        std::ofstream(in(name)) << text;
        return in(name);
    }

    std::string text(const std::string& name) const {
        std::ostringstream all;
        all << std::ifstream(in(name)).rdbuf();
        return all.str();
    }

    testing_platform::TemporaryFolder folder;
};

// What a program of its own would find; the result must fit a byte.
int inOtherProcess(const std::function<int()>& run) {
    pid_t child = fork();
    if (child == 0) _exit(run());
    int status = 0;
    waitpid(child, &status, 0);
    return WEXITSTATUS(status);
}

int errorOfOpening(const std::string& path, uint32_t access, uint32_t share, uint32_t disposition = OPEN_EXISTING) {
    HANDLE file = CreateFileA(path.c_str(), access, share, disposition);
    if (file == INVALID_HANDLE_VALUE) return static_cast<int>(GetLastError());
    CloseHandle(file);
    return 0;
}

TEST_F(File, TellsWhyItCannotBeOpened) {
    write("there.txt", "kept");
    chmod(write("fixed.txt").c_str(), 0444);
    const struct {
        std::string path;
        uint32_t access, disposition, error;
    } cases[] = {
        {in("missing.txt"), GENERIC_READ, OPEN_EXISTING, ERROR_FILE_NOT_FOUND},
        {in("missing/x.txt"), GENERIC_READ, OPEN_EXISTING, ERROR_PATH_NOT_FOUND},
        {in("missing/x.txt"), GENERIC_WRITE, CREATE_ALWAYS, ERROR_PATH_NOT_FOUND},
        {in("there.txt/x.txt"), GENERIC_READ, OPEN_EXISTING, ERROR_PATH_NOT_FOUND},
        {R"(E:\x.txt)", GENERIC_READ, OPEN_EXISTING, ERROR_PATH_NOT_FOUND},
        {"", GENERIC_READ, OPEN_EXISTING, ERROR_PATH_NOT_FOUND},
        {folder.path(), GENERIC_READ, OPEN_EXISTING, ERROR_ACCESS_DENIED},
        {in("fixed.txt"), read_write, OPEN_EXISTING, ERROR_ACCESS_DENIED},
        {in("There.txt"), GENERIC_WRITE, CREATE_NEW, ERROR_FILE_EXISTS},
        {in("There.txt"), GENERIC_READ, OPEN_EXISTING, ERROR_SUCCESS},
        {"nul", GENERIC_WRITE, CREATE_ALWAYS, ERROR_SUCCESS},
    };
    for (const auto& one : cases)
        EXPECT_EQ(errorOfOpening(one.path, one.access, 0, one.disposition), static_cast<int>(one.error)) << one.path;
    EXPECT_EQ(text("there.txt"), "kept");
    EXPECT_FALSE(std::filesystem::exists("nul"));
}

TEST_F(File, IsReadWrittenAndCut) {
    HANDLE file = CreateFileA(in("data").c_str(), read_write, 0, CREATE_ALWAYS, FILE_FLAG_WRITE_THROUGH);
    uint32_t count;
    ASSERT_EQ(WriteFile(file, "0123456789", 10, &count), 1);
    EXPECT_EQ(count, 10u);
    EXPECT_EQ(SetFilePointer(file, -4, FILE_END), 6u);
    char buffer[8];
    EXPECT_EQ(ReadFile(file, buffer, 8, &count), 1);
    EXPECT_EQ(std::string(buffer, count), "6789");
    EXPECT_EQ(ReadFile(file, buffer, 8, &count), 1);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(SetFilePointer(file, -11, FILE_CURRENT), 0xFFFFFFFF);
    EXPECT_EQ(SetFilePointer(file, 3, FILE_BEGIN), 3u);
    EXPECT_EQ(SetEndOfFile(file), 1);
    EXPECT_EQ(GetFileSize(file), 3u);
    EXPECT_EQ(FlushFileBuffers(file), 1);
    CloseHandle(file);
    EXPECT_EQ(text("data"), "012");

    file = CreateFileA(in("data").c_str(), GENERIC_WRITE, 0, OPEN_EXISTING);
    EXPECT_EQ(ReadFile(file, buffer, 8, &count), 0);
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    CloseHandle(file);
    EXPECT_EQ(WriteFile(file, "x", 1, &count), 0);
    EXPECT_EQ(GetLastError(), ERROR_INVALID_HANDLE);
}

// Every pair of openings, in one process and in two: each must allow what the other does.
TEST_F(File, IsSharedAsItsHoldersAllow) {
    const std::string path = write("shared");
    const uint32_t accesses[] = {GENERIC_READ, GENERIC_WRITE, read_write};
    auto allows = [](uint32_t share, uint32_t access) {
        return (!(access & GENERIC_READ) || (share & FILE_SHARE_READ)) &&
               (!(access & GENERIC_WRITE) || (share & FILE_SHARE_WRITE));
    };
    for (uint32_t firstAccess : accesses)
        for (uint32_t firstShare = 0; firstShare <= share_all; ++firstShare) {
            HANDLE first = CreateFileA(path.c_str(), firstAccess, firstShare, OPEN_EXISTING);
            ASSERT_NE(first, INVALID_HANDLE_VALUE);
            for (uint32_t access : accesses)
                for (uint32_t share = 0; share <= share_all; ++share) {
                    bool both = allows(firstShare, access) && allows(share, firstAccess);
                    int expected = both ? 0 : static_cast<int>(ERROR_SHARING_VIOLATION);
                    auto open = [&] { return errorOfOpening(path, access, share); };
                    EXPECT_EQ(open(), expected) << firstAccess << firstShare << access << share;
                    EXPECT_EQ(inOtherProcess(open), expected) << firstAccess << firstShare << access << share;
                }
            CloseHandle(first);
        }
}

TEST_F(File, IsFreeAgainWhenItsHolderIsKilled) {
    const std::string path = write("held");
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    pid_t holder = fork();
    if (holder == 0) {
        CreateFileA(path.c_str(), read_write, 0, OPEN_EXISTING);
        if (::write(ready[1], "x", 1) == 1) pause();
        _exit(1);
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    EXPECT_EQ(errorOfOpening(path, GENERIC_READ, share_all), static_cast<int>(ERROR_SHARING_VIOLATION));
    kill(holder, SIGKILL);
    waitpid(holder, nullptr, 0);
    EXPECT_EQ(errorOfOpening(path, read_write, 0), 0);
}

TEST_F(File, LetsOneOfManyInAtATime) {
    const std::string path = write("wanted");
    std::atomic<int> inside = 0, most = 0, entered = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 6; ++i)
        threads.emplace_back([&] {
            for (int n = 0; n < 50; ++n) {
                HANDLE file = CreateFileA(path.c_str(), read_write, 0, OPEN_EXISTING);
                if (file == INVALID_HANDLE_VALUE) continue;
                most = std::max<int>(most, ++inside);
                ++entered;
                --inside;
                CloseHandle(file);
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(most, 1);
    EXPECT_GT(entered, 0);
}

// Each of them opens the log for every line, and its end is another one as soon as it is found.
TEST_F(File, KeepsAllThatSeveralAddToIt) {
    const std::string path = in("log");
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int n = 0; n < 2000; ++n) {
                HANDLE file = CreateFileA(path.c_str(), GENERIC_WRITE | FILE_APPEND_DATA, share_all, OPEN_ALWAYS);
                uint32_t written = 0;
                SetFilePointer(file, 0, FILE_END);
                WriteFile(file, "line\n", 5, &written);
                CloseHandle(file);
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(std::filesystem::file_size(path), 4 * 2000 * 5);
}

// Which have all files open for a moment, with what their holders said.
TEST_F(File, CanBeMovedWhileAnotherThreadStartsPrograms) {
    std::atomic<bool> isMoved = false;
    std::thread starting([&] {
        while (!isMoved) EXPECT_EQ(std::system("exit 0"), 0);
    });
    const std::string from = in("new"), to = in("old");
    int32_t moved = 0;
    for (int32_t i = 0; i < 2000; ++i) {
        CloseHandle(CreateFileA(from.c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS));
        moved += MoveFileA(from.c_str(), to.c_str());
        DeleteFileA(to.c_str());
    }
    isMoved = true;
    starting.join();
    EXPECT_EQ(moved, 2000);
}

TEST_F(File, StaysWhileSomeoneHasItOpen) {
    const std::string path = write("busy", "kept"), other = in("other");
    HANDLE file = CreateFileA(path.c_str(), GENERIC_READ, share_all, OPEN_EXISTING);
    EXPECT_EQ(DeleteFileA(path.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    EXPECT_EQ(MoveFileA(path.c_str(), other.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    EXPECT_EQ(CopyFileA(path.c_str(), path.c_str(), 0), 0);
    EXPECT_EQ(text("busy"), "kept");
    CloseHandle(file);
    EXPECT_EQ(DeleteFileA(path.c_str()), 1);
    EXPECT_EQ(DeleteFileA(path.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST_F(File, IsReplacedWhileOthersRead) {
    const std::string target = write("settings", "old"), next = in("next");
    chmod(target.c_str(), 0640);
    HANDLE reader = CreateFileA(target.c_str(), GENERIC_READ, share_all, OPEN_EXISTING);
    write("next", "new");
    ASSERT_EQ(ReplaceFileA(target.c_str(), next.c_str()), 1);
    char buffer[4];
    uint32_t count;
    EXPECT_EQ(ReadFile(reader, buffer, 4, &count), 1);
    EXPECT_EQ(std::string(buffer, count), "old");
    EXPECT_EQ(text("settings"), "new");
    EXPECT_EQ(std::filesystem::status(target).permissions(), std::filesystem::perms(0640));
    EXPECT_EQ(GetFileAttributesA(next.c_str()), 0xFFFFFFFF);
    CloseHandle(reader);

    write("next", "newer");
    HANDLE writer = CreateFileA(target.c_str(), read_write, share_all, OPEN_EXISTING);
    EXPECT_EQ(ReplaceFileA(target.c_str(), next.c_str()), 0);   // what the writer still writes would be lost
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    CloseHandle(writer);
    ASSERT_EQ(mkfifo(in("pipe").c_str(), 0600), 0);
    EXPECT_EQ(ReplaceFileA(in("pipe").c_str(), next.c_str()), 0);   // nor would a device be one afterwards
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    EXPECT_EQ(ReplaceFileA(in("first").c_str(), next.c_str()), 1);
    EXPECT_EQ(text("first"), "newer");
    EXPECT_EQ(ReplaceFileA(target.c_str(), next.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(text("settings"), "new");
}

TEST_F(File, IsWrittenAnewBesideTheOldOne) {
    const std::string target = write("letter", "old"), fresh = in("fresh");
    chmod(target.c_str(), 0640);
    const auto begin = [&](const std::string& path) {
        const HANDLE file = CreateFileA(path.c_str(), GENERIC_WRITE, share_all, CREATE_SUCCESSOR);
        uint32_t count;
        EXPECT_EQ(WriteFile(file, "new", 3, &count), 1);
        return file;
    };
    for (const std::string& path : {target, fresh}) {
        CloseHandle(begin(path));   // never finished
        if (const pid_t child = fork(); child == 0) {
            begin(path);
            raise(SIGKILL);
        } else {
            waitpid(child, nullptr, 0);
        }
    }
    EXPECT_EQ(text("letter"), "old");
    std::filesystem::directory_iterator files(folder.path());
    EXPECT_EQ(std::distance(std::filesystem::begin(files), std::filesystem::end(files)), 1);

    for (const std::string& path : {target, fresh}) {
        const HANDLE file = begin(path);
        EXPECT_EQ(FinishFile(file), 1);
        CloseHandle(file);
    }
    EXPECT_EQ(text("letter") + text("fresh"), "newnew");
    EXPECT_EQ(std::filesystem::status(target).permissions(), std::filesystem::perms(0640));
}

TEST_F(File, IsCopiedAndMovedButNotOverAnother) {
    const std::string one = write("one.txt", "one"), two = write("two.txt", "two"), three = in("three.txt");
    EXPECT_EQ(CopyFileA(one.c_str(), two.c_str(), 1), 0);
    EXPECT_EQ(GetLastError(), ERROR_FILE_EXISTS);
    EXPECT_EQ(MoveFileA(one.c_str(), two.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(text("two.txt"), "two");
    EXPECT_EQ(CopyFileA(one.c_str(), two.c_str(), 0), 1);
    EXPECT_EQ(text("two.txt"), "one");
    EXPECT_EQ(MoveFileA(one.c_str(), three.c_str()), 1);
    EXPECT_EQ(GetFileAttributesA(one.c_str()), 0xFFFFFFFF);
    EXPECT_EQ(MoveFileA(three.c_str(), in("THREE.txt").c_str()), 1);   // other letters are a new name
    EXPECT_EQ(text("THREE.txt"), "one");
    EXPECT_EQ(MoveFileA(in("none").c_str(), in("some").c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(MoveFileA(two.c_str(), in("none/two.txt").c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);

    const std::string fixed = write("fixed.txt", "fixed");
    chmod(fixed.c_str(), 0444);
    EXPECT_EQ(GetFileAttributesA(fixed.c_str()), FILE_ATTRIBUTE_READONLY | FILE_ATTRIBUTE_ARCHIVE);
    EXPECT_EQ(DeleteFileA(fixed.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    chmod(fixed.c_str(), 0644);
    EXPECT_EQ(DeleteFileA(fixed.c_str()), 1);
}

// The host tells a file that may grow no further like a full disk.
TEST_F(File, ACopyThatHasNoRoomLeavesTheOldFile) {
    const std::string large = write("large", std::string(1000, 'x')), old = write("old", "old"), none = in("none");
    signal(SIGXFSZ, SIG_IGN);
    rlimit room{};
    getrlimit(RLIMIT_FSIZE, &room);
    const rlimit little{100, room.rlim_max};
    setrlimit(RLIMIT_FSIZE, &little);
    EXPECT_EQ(CopyFileA(large.c_str(), old.c_str(), 0), 0);
    EXPECT_EQ(CopyFileA(large.c_str(), none.c_str(), 0), 0);
    setrlimit(RLIMIT_FSIZE, &room);
    EXPECT_EQ(text("old"), "old");
    EXPECT_FALSE(std::filesystem::exists(none));
    chmod(large.c_str(), 0750);
    EXPECT_EQ(CopyFileA(large.c_str(), old.c_str(), 0), 1);
    EXPECT_EQ(text("old"), text("large"));
    EXPECT_EQ(std::filesystem::status(old).permissions(), std::filesystem::perms(0750));
}

TEST_F(File, MovesToAnotherDeviceWholeOrNotAtAll) {
    struct stat here, there;
    const std::string elsewhere = "/dev/shm/velmorandine-" + std::to_string(getpid());
    if (stat("/dev/shm", &there) != 0 || stat(folder.path().c_str(), &here) != 0 || here.st_dev == there.st_dev)
        GTEST_SKIP() << "there is one device only";
    const std::string fixed = write("fixed.txt", "fixed");
    chmod(fixed.c_str(), 0444);
    EXPECT_EQ(MoveFileA(fixed.c_str(), elsewhere.c_str()), 1);
    EXPECT_EQ(GetFileAttributesA(fixed.c_str()), 0xFFFFFFFF);
    EXPECT_EQ(MoveFileA(elsewhere.c_str(), fixed.c_str()), 1);
    EXPECT_EQ(text("fixed.txt"), "fixed");
    EXPECT_EQ(MoveFileA(folder.path().c_str(), elsewhere.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_NOT_SAME_DEVICE);
    EXPECT_EQ(GetFileAttributesA(elsewhere.c_str()), 0xFFFFFFFF);
}

TEST_F(File, ReplacingKeepsALinkToTheFile) {
    write("real.txt", "old");
    std::filesystem::create_symlink("real.txt", in("link.txt"));
    ASSERT_EQ(ReplaceFileA(in("link.txt").c_str(), write("new.txt", "new").c_str()), 1);
    EXPECT_TRUE(std::filesystem::is_symlink(in("link.txt")));
    EXPECT_EQ(text("real.txt"), "new");
}

// As for the superuser, who could delete `nul` or keep everyone out of it.
TEST_F(File, DevicesAreWrittenToAndOtherwiseLeftAlone) {
    const std::string pipe = in("pipe"), file = write("file.txt", "x");
    ASSERT_EQ(mkfifo(pipe.c_str(), 0622), 0);
    chmod(pipe.c_str(), 0622);
    EXPECT_EQ(CopyFileA(file.c_str(), pipe.c_str(), 0), 1);
    EXPECT_EQ(allowToRun(pipe.c_str()), 0);
    EXPECT_EQ(MoveFileA(pipe.c_str(), in("moved").c_str()), 0);
    EXPECT_EQ(DeleteFileA(pipe.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    struct stat status;
    ASSERT_EQ(stat(pipe.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0622u);
}

TEST_F(File, FoldersAreMadeOnceAndGoOnlyWhenEmpty) {
    const std::string sub = in("Sub");
    EXPECT_EQ(CreateDirectoryA(sub.c_str()), 1);
    EXPECT_EQ(CreateDirectoryA(in("sub").c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(GetFileAttributesA(in("SUB").c_str()), FILE_ATTRIBUTE_DIRECTORY);
    write("Sub/x");
    EXPECT_EQ(RemoveDirectoryA(sub.c_str()), 0);
    EXPECT_EQ(GetLastError(), ERROR_DIR_NOT_EMPTY);
    EXPECT_EQ(DeleteFileA(in("sub/x").c_str()), 1);
    EXPECT_EQ(RemoveDirectoryA(in("sub").c_str()), 1);
}

TEST_F(File, TemporaryNamesAreNewFilesOfTheirOwner) {
    char first[260], second[260], made[260];
    ASSERT_NE(GetTempFileNameA(folder.path().c_str(), "KZT", 0, first), 0u);
    ASSERT_NE(GetTempFileNameA(folder.path().c_str(), "KZT", 0, second), 0u);
    EXPECT_STRNE(first, second);
    EXPECT_EQ(std::filesystem::status(hostPath(first)).permissions(), std::filesystem::perms(0600));
    EXPECT_EQ(GetTempFileNameA(folder.path().c_str(), "KZT", 0xAB, made), 0xABu);
    EXPECT_EQ(made, systemPath(in("KZT00AB.TMP")));
    EXPECT_EQ(GetFileAttributesA(made), 0xFFFFFFFF);
    EXPECT_EQ(GetTempFileNameA(in("none").c_str(), "KZT", 0, made), 0u);
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);
}

TEST_F(File, SearchesMatchNamesWithoutRegardToCase) {
    for (const char* name : {"b.TXT", "a.txt", "ab.txt", "readme", "a.b.ini", ".profile"}) write(name, "four");
    std::filesystem::create_directory(in("Sub"));
    const struct {
        const char *pattern, *names;
    } cases[] = {
        {"*.*", ". .. .profile a.b.ini a.txt ab.txt b.TXT readme Sub"},
        {"*", ". .. .profile a.b.ini a.txt ab.txt b.TXT readme Sub"},
        {"*.txt", "a.txt ab.txt b.TXT"},
        {"?.TXT", "a.txt b.TXT"},
        {"a*b*", "a.b.ini ab.txt"},
        {"README.*", "readme"},
        {"A.TXT", "a.txt"},
        {"*.doc", ""},
        {"none/*", ""},
    };
    for (const auto& one : cases) {
        std::string names;
        WIN32_FIND_DATAA found;
        HANDLE search = FindFirstFileA(in(one.pattern).c_str(), &found);
        for (int32_t more = search != INVALID_HANDLE_VALUE; more; more = FindNextFileA(search, &found))
            names += (names.empty() ? "" : " ") + std::string(found.fileName);
        EXPECT_EQ(names, one.names) << one.pattern;
        EXPECT_EQ(GetLastError(), search != INVALID_HANDLE_VALUE         ? ERROR_NO_MORE_FILES
                                  : std::string(one.pattern) == "none/*" ? ERROR_PATH_NOT_FOUND
                                                                         : ERROR_FILE_NOT_FOUND);
        if (search != INVALID_HANDLE_VALUE) FindClose(search);
    }
    WIN32_FIND_DATAA found;
    FindClose(FindFirstFileA(in(".PROFILE").c_str(), &found));
    EXPECT_EQ(found.size, 4u);
    EXPECT_EQ(found.attributes, FILE_ATTRIBUTE_ARCHIVE | FILE_ATTRIBUTE_HIDDEN);
}

TEST_F(File, NumberedLocksMeetBetweenOpenings) {
    const std::string path = write("x");
    HANDLE a = CreateFileA(path.c_str(), read_write, share_all, OPEN_EXISTING);
    HANDLE b = CreateFileA(path.c_str(), read_write, share_all, OPEN_EXISTING);
    constexpr uint32_t tries = LOCKFILE_FAIL_IMMEDIATELY, alone = LOCKFILE_EXCLUSIVE_LOCK | tries;
    EXPECT_TRUE(LockFileEx(a, tries, 1));
    EXPECT_TRUE(LockFileEx(b, tries, 1));
    EXPECT_FALSE(LockFileEx(b, alone, 1));
    EXPECT_EQ(GetLastError(), ERROR_LOCK_VIOLATION);
    EXPECT_TRUE(LockFileEx(b, alone, 2));
    EXPECT_FALSE(LockFileEx(a, tries, 2));
    UnlockFileEx(b, 2);
    EXPECT_TRUE(LockFileEx(a, alone, 2));
    CloseHandle(a);
    EXPECT_TRUE(LockFileEx(b, alone, 1));
    EXPECT_TRUE(LockFileEx(b, alone, 2));
    CloseHandle(b);
}

}   // namespace
