// A process is killed while it writes, or the machine loses its power: whatever the moment, the library opens
// afterwards, is sound, and holds the state before an operation or the one after it.

#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <functional>

#include "disk_calls.h"
#include "fixture.h"

namespace {

using State = std::map<std::string, std::string>;
using Operation = std::function<void(LMI_LIBRARY*)>;

// Everything that a crash must not mix up, in one comparable value: the entries, who has checked
// out "a", and the comment. The keys "registry" and "comment" would hide entries of these names,
// so tests don't use them.
State stateOf(LMI_LIBRARY* library) {
    State state;
    for (const std::string& name : entryNames(library)) state[name] = readEntry(library, name);
    char user[260] = "", status = 0, other[260] = "";
    std::string name = "a";
    LMI_IsEntryCheckedOut(library, name.data(), user, &status, other);
    state["registry"] = user;
    LMI_LIBRARY_INFO info;
    LMI_LibraryInformation(library, &info);
    state["comment"] = info.comment;
    return state;
}

// Records the disk calls of an operation once and then replays them onto a copy of the old bytes,
// broken off at each call. Each file that results must be sound and equal one of the allowed
// states.
class CrashTest : public LibraryTest {
protected:
    // Opening and closing are recorded as well, so crashes also hit what is written only at the
    // end.
    void crashEverywhere(const std::string& path, const Operation& operation) {
        crashInside(path, [&] { change(path, operation); });
    }

    void crashInside(const std::string& path, const std::function<void()>& run) { crashInside(path, {}, run); }

    // Takes all states of the file that a crash can leave. At the end the operation is done.
    void crashInside(const std::string& path, std::vector<State> allowed, const std::function<void()>& run) {
        const std::string start = bytesOf(path);
        // The old state must come last in the list here, as the check after the run compares with
        // back().
        allowed.push_back(stateAt(path));
        const std::vector<DiskCall> calls = testing_platform::diskCallsOf(run);
        const std::string end = bytesOf(path);
        // An operation that changes nothing visible would pass every check and prove nothing.
        ASSERT_NE(allowed.back(), stateAt(path));
        allowed.push_back(stateAt(path));
        // A fixed seed, so that a failure comes back in the next run.
        std::mt19937 random(1);
        // Goes one past the last call, where everything has been done; an empty call stands in
        // there. Stops at the first failure, as later ones would mostly repeat it.
        for (size_t call = 0; call <= calls.size() && !HasFailure(); ++call) {
            SCOPED_TRACE("crash in call " + std::to_string(call) + " of " + std::to_string(calls.size()));
            for (size_t part : partsOf(call < calls.size() ? calls[call] : DiskCall()))
                expectWhole(path, afterKill(start, calls, call, part), allowed);
            // Each subset of the unflushed pages could be what survives. That is too many to try,
            // so twelve are drawn for each call.
            for (int i = 0; i < 12; ++i) expectWhole(path, afterPowerLoss(start, calls, call, random), allowed);
        }
        // The checks have overwritten the file many times. This puts the finished one back, so
        // that a test can look at it or go on with another operation.
        std::ofstream(path, std::ios::binary) << end;
    }

    // Does all of them in one opening.
    void crashAmong(const std::string& path, const std::vector<Operation>& operations) {
        // The first pass does each operation in an opening of its own, only to learn the states
        // between them. Then the old bytes are put back, and the second pass, which is the one
        // recorded, does all in one opening.
        const std::string start = bytesOf(path);
        std::vector<State> allowed;
        for (const Operation& operation : operations) {
            change(path, operation);
            allowed.push_back(stateAt(path));
        }
        std::ofstream(path, std::ios::binary) << start;
        crashInside(path, allowed, [&] {
            change(path, [&](LMI_LIBRARY* library) {
                for (const Operation& operation : operations) operation(library);
            });
        });
    }

    // A killed process may have written nothing, half of the sectors, or all up to the end of a page.
    static std::vector<size_t> partsOf(const DiskCall& call) {
        // For 10000 bytes at position 6000 this gives 0, then 9 * 512 = 4608, then 4096 - 1904 =
        // 2192, where the page ends. A call without bytes gives zeros, which write nothing.
        const size_t size = call.bytes.size();
        return {0, size / 1024 * 512, std::min(size, 4096 - call.position % 4096)};
    }

    // Looks first as a reader, then opens for writing, when repairs may happen: these must not
    // change the state. The new entry at the end shows that the library can still be used and not
    // only read.
    void expectWhole(const std::string& path, const std::string& bytes, const std::vector<State>& allowed) {
        std::ofstream(path, std::ios::binary) << bytes;
        const State found = stateAt(path);
        EXPECT_TRUE(std::ranges::find(allowed, found) != allowed.end());
        LMI_LIBRARY* library = open(path, lmi_read_write);
        ASSERT_TRUE(library);
        library->store.keepOffDisk();   // what follows need not last
        EXPECT_EQ(faultsOf(library), "");
        EXPECT_EQ(stateOf(library), found);
        EXPECT_EQ(writeEntry(library, "zz later", contentOf(3000, 1)), "written");
        EXPECT_EQ(faultsOf(library), "");
        LMI_CloseLibrary(library);
    }

    void change(const std::string& path, const Operation& operation) {
        LMI_LIBRARY* library = open(path, lmi_read_write);
        operation(library);
        LMI_CloseLibrary(library);
    }

    // As a reader sees it, who repairs nothing.
    State stateAt(const std::string& path) {
        LMI_LIBRARY* library = open(path, lmi_read);
        // An empty state stands for a library that doesn't open. It never equals a real one, which
        // has at least the keys "registry" and "comment", so it counts as a failure.
        if (!library) return {};
        EXPECT_EQ(faultsOf(library), "");
        State state = stateOf(library);
        LMI_CloseLibrary(library);
        return state;
    }

    std::string fill(const std::string& path, int entries) {
        change(path, [&](LMI_LIBRARY* library) {
            // Sizes go from 0 to 1800 bytes in steps of 300, so there are empty entries too.
            for (int i = 0; i < entries; ++i)
                writeEntry(library, nameOfEntry(i), contentOf(i % 7 * 300, i), "a comment");
        });
        return path;
    }
    static std::string nameOfEntry(int i) {
        // 7919 has no factor in common with 1000, so the first thousand names differ. They come in
        // mixed order: 0, 919, 838, 757.
        return "entry " + std::to_string(i * 7919 % 1000) + " with a name of some length";
    }
};

TEST_F(CrashTest, ReplacingAnEntryIsAllOrNothing) {
    crashEverywhere(fill(create("a.kzl"), 150),
                    [](LMI_LIBRARY* library) { writeEntry(library, nameOfEntry(3), contentOf(40000, 9)); });
}

TEST_F(CrashTest, ANewNameThatSplitsNodesIsAllOrNothing) {
    const std::string path = fill(create("a.kzl"), 150), name = "entry 5";
    crashEverywhere(path, [&](LMI_LIBRARY* library) { writeEntry(library, name + std::string(900, 'x'), "new"); });
}

// A crash may leave the start or the state after any of the five operations, but nothing in
// between. Entry 3 is replaced twice, so the last operation replaces what the first one wrote in
// the same opening.
TEST_F(CrashTest, EachOfManyOperationsIsAllOrNothing) {
    crashAmong(
        fill(create("a.kzl"), 100),
        {
            [](LMI_LIBRARY* library) { writeEntry(library, nameOfEntry(3), contentOf(9000, 9)); },
            [](LMI_LIBRARY* library) { writeEntry(library, nameOfEntry(4), contentOf(3000, 8)); },
            [](LMI_LIBRARY* library) { LMI_DeleteEntry(library, nameOfEntry(5).data()); },
            [](LMI_LIBRARY* library) { writeEntry(library, "entry 5" + std::string(900, 'x'), "splits a node"); },
            [](LMI_LIBRARY* library) { writeEntry(library, nameOfEntry(3), contentOf(5000, 7)); },
        });
}

TEST_F(CrashTest, GatheredChangesAreAllOrNothing) {
    // Much the same operations as above, but here the states between them aren't allowed: a crash
    // leaves none of the changes or all of them.
    crashEverywhere(fill(create("a.kzl"), 100), [](LMI_LIBRARY* library) {
        LMI_BeginChanges(library);
        writeEntry(library, nameOfEntry(3), contentOf(9000, 9));
        LMI_DeleteEntry(library, nameOfEntry(5).data());
        writeEntry(library, "entry 5" + std::string(900, 'x'), "splits a node");
        writeEntry(library, nameOfEntry(3), contentOf(5000, 7));
        EXPECT_EQ(LMI_EndChanges(library, 1), 0);
    });
}

TEST_F(CrashTest, DeletingIsAllOrNothing) {
    const std::string path = fill(create("a.kzl"), 60);
    change(path, [](LMI_LIBRARY* library) {
        writeEntry(library, "entry 5" + std::string(2500, 'x'), contentOf(30000, 1));   // alone in its node
    });
    // This entry fills a node by itself, so deleting it leaves that node empty.
    crashEverywhere(path,
                    [](LMI_LIBRARY* open) { LMI_DeleteEntry(open, ("entry 5" + std::string(2500, 'x')).data()); });
}

TEST_F(CrashTest, GrowingPastABitmapIsAllOrNothing) {
    const std::string path = create("a.kzl");
    // Writes about 2 MB before the recording starts, so that the crashes fall only into the small
    // write that goes past the limit.
    change(path, [](LMI_LIBRARY* library) { writeEntry(library, "long", contentOf(4015 * 502, 1)); });
    crashEverywhere(path, [](LMI_LIBRARY* open) { writeEntry(open, "next", contentOf(20 * 502, 2)); });
}

TEST_F(CrashTest, ShrinkingIsAllOrNothing) {
    const std::string path = create("a.kzl");
    change(path, [](LMI_LIBRARY* library) {
        writeEntry(library, "first", contentOf(3000, 1));
        writeEntry(library, "long", contentOf(5000 * 502, 1));
    });
    crashEverywhere(path, [](LMI_LIBRARY* open) { LMI_DeleteEntry(open, std::string("long").data()); });
    // The long entry took 2.5 MB. The file can be this small only if it was cut, so crashes around
    // the cut were tried too.
    EXPECT_LT(std::filesystem::file_size(path), 20000u);
}

TEST_F(CrashTest, ALibraryInAnExecutableIsNeverLost) {
    const std::string executable = in("tool.exe"), library = fill(create("a.kzl"), 100);
    // An odd length, so that the stub doesn't end at a sector or a page.
    std::ofstream(executable, std::ios::binary) << contentOf(10001, 5);
    ASSERT_EQ(LMI_AppendExecutable(context, executable.c_str(), library.c_str()), 0);
    crashEverywhere(executable, [](LMI_LIBRARY* open) { writeEntry(open, nameOfEntry(3), contentOf(40000, 9)); });
    // Starts from the file that the first run left, in which entry 3 has its new content.
    crashEverywhere(executable, [](LMI_LIBRARY* open) { LMI_DeleteEntry(open, nameOfEntry(3).data()); });
    std::ifstream stub(executable, std::ios::binary);
    std::string bytes(10001, '\0');
    stub.read(bytes.data(), 10001);
    // Neither operation may have touched the program in front of the library.
    EXPECT_TRUE(bytes == contentOf(10001, 5));
}

TEST_F(CrashTest, TheRegistryIsAllOrNothing) {
    const std::string path = fill(create("a.kzl"), 10);
    // These functions take a path and open the library themselves, so they are recorded as they
    // are. "a" is the name whose registry entry stateOf asks for.
    crashInside(path, [&] { LMI_CheckOutWithMode(context, path.c_str(), std::string("a").data(), "someone", 'd'); });
    crashInside(path, [&] { LMI_CheckClearRegEntry(context, path.c_str(), std::string("a").data()); });
}

// A process writes versions of some entries without a pause and says which one is complete. Killed after some of them,
// in the middle of a later one, it leaves the last version that it told of or the next.
TEST_F(CrashTest, SurvivesBeingKilledWhileItWrites) {
    const std::string path = create("a.tmp");
    constexpr int entries = 40;
    // Begins with the version, so that no two are equal, and varies in length so that writes take
    // different paths.
    auto content = [](int version) { return std::to_string(version) + " " + contentOf(version * 37 % 9000, version); };
    // Carried from round to round: each new writer goes on where the last one was killed, in the
    // same file.
    int version = 0;
    std::mt19937 random(3);
    for (int round = 0; round < 150 && !HasFailure(); ++round) {
        int progress[2];
        ASSERT_EQ(pipe(progress), 0);
        const pid_t writer = fork();
        if (writer == 0) {
            LMI_LIBRARY* library = open(path, lmi_read_write);
            // The child never leaves this loop by itself; it writes until it is killed or can't
            // report.
            for (int next = version + 1;; ++next) {
                writeEntry(library, "entry " + std::to_string(next % entries), content(next));
                // Told only after the write has returned, so each version that arrives must be
                // found in the library.
                if (write(progress[1], &next, sizeof next) != sizeof next) _exit(1);
            }
        }
        // The child must hold the only writing end. Otherwise the loop that empties the pipe after
        // the kill would wait forever instead of meeting its end.
        close(progress[1]);
        for (int complete = 1 + random() % 4; complete > 0; --complete)
            ASSERT_EQ(read(progress[0], &version, sizeof version), ssize_t{sizeof version});
        // Up to 299999 empty turns, so that the kill comes at any point of a write. The asm keeps
        // the compiler from removing the loop.
        for (uint32_t pause = random() % 300000; pause > 0; --pause) asm volatile("");
        kill(writer, SIGKILL);
        // After this nothing more can arrive, so the last number in the pipe is the last version
        // told.
        waitpid(writer, nullptr, 0);
        while (read(progress[0], &version, sizeof version) == sizeof version) continue;
        close(progress[0]);

        LMI_LIBRARY* library = open(path, lmi_read);
        ASSERT_TRUE(library);
        EXPECT_EQ(faultsOf(library), "");
        // The writer may have been killed between finishing a version and telling it. That version
        // then counts as complete, and the next round starts after it.
        if (readEntry(library, "entry " + std::to_string((version + 1) % entries)) == content(version + 1)) ++version;
        // Each entry keeps only its latest version: at version 100, the forty entries must hold 61
        // to 100.
        for (int old = std::max(1, version - entries + 1); old <= version; ++old)
            EXPECT_TRUE(readEntry(library, "entry " + std::to_string(old % entries)) == content(old)) << old;
        LMI_CloseLibrary(library);
    }
}

}   // namespace
