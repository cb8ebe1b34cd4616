// Trace switches, lines and their formats, outputs, and traces of several threads at once.

#include "foundation/process/trace.h"

#include <sys/stat.h>

#include <algorithm>
#include <functional>
#include <sstream>
#include <thread>
#include <vector>

#include "../file_fixture.h"
#include "foundation/objects/counted.h"
#include "foundation/process/debug_console.h"
#include "foundation/process/trace_format.h"
#include "velmorandine/utilities.h"

using namespace objects;

namespace {

// Tests trace states: which ids are heard, how lines are formatted, and where they go, be it a
// file, a standard stream or the system log. Each test starts with a state that is on, hears id 12
// and writes to a file, which the tests read back and compare as text. TRACE takes no state but
// works through the current one, so creating, choosing and ending states affects what it writes.
// The destructor ends the state held in the member, so a test that ends it early must put a new
// one there.
class Trace : public FileTest {
protected:
    Trace() {
        sh_dbg_outfile(trace, in("trace").c_str());
        sh_dbg_set(trace, 12);
        sh_dbg_on(trace);
    }
    ~Trace() override { sh_dbg_term(trace); }

    std::string traced() const { return text("trace"); }

    // Created before the constructor's body runs, in the context that the base class has already
    // made.
    SH_DBG* trace = sh_dbg_init(context);
};

// The id is padded to twelve characters, the same width by which continuation lines are indented.
constexpr char header[] = "(12)        ";

}   // namespace

TEST_F(Trace, SwitchesIds) {
    sh_dbg_del(trace, 12);
    EXPECT_FALSE(isTraceHeard());
    sh_dbg_set(trace, 7);
    sh_dbg_set(trace, 5);
    // Setting an id twice keeps it once: a single removal further down is enough, and the second
    // answers 0.
    sh_dbg_set(trace, 7);
    EXPECT_TRUE(isTraceHeard());
    EXPECT_EQ(sh_dbg_query(trace, 6), 0);
    EXPECT_EQ(sh_dbg_query(trace, 7), 1);
    // Id 0 was not set, yet it answers 1 while the state is on.
    EXPECT_EQ(sh_dbg_query(trace, 0), 1);
    // Switching off keeps the ids, so 7 is heard again after switching on.
    sh_dbg_off(trace);
    EXPECT_EQ(sh_dbg_query(trace, 7), 0);
    EXPECT_FALSE(isTraceHeard());
    sh_dbg_on(trace);
    EXPECT_EQ(sh_dbg_query(trace, 7), 1);
    EXPECT_EQ(sh_dbg_del(trace, 7), 1);
    EXPECT_EQ(sh_dbg_del(trace, 7), 0);
    EXPECT_EQ(sh_dbg_query(trace, 5), 1);

    // These 49 ids and the 5 still held make 50, which fills the state; the next one is refused.
    for (int32_t id = 148; id >= 100; --id) EXPECT_EQ(sh_dbg_set(trace, id), 1);
    EXPECT_EQ(sh_dbg_set(trace, 200), 0);
    EXPECT_EQ(sh_dbg_query(trace, 100) + sh_dbg_query(trace, 148) + sh_dbg_query(trace, 149), 2);
}

TEST_F(Trace, WritesWhatFormatsSay) {
    std::string longText(2000, 'x');
    // Conversions that are not supported print nothing but still take their argument, so the "%s"
    // after them finds the right one. The longest line has 1024 bytes: 1022 of text and the line
    // end.
    const struct {
        const char* what;
        std::function<void()> write;
        std::string line;
    } cases[] = {
        {"line feed", [] { TRACE(12, "x=%d\n", 3); }, "x=3\r\n"},
        {"complete line end", [] { TRACE(12, "a\r\n"); }, "a\r\n"},
        {"continuation", [] { TRACE(12, "a\n%Ib"); }, "a\r\n            b"},
        {"doubled sign", [] { TRACE(12, "5%%"); }, "5"},
        {"unknown conversion", [] { TRACE(12, "%o%s", 8, "text"); }, "text"},
        {"floating point", [] { TRACE(12, "%5.2f%s", 1.5, "text"); }, "text"},
        {"nothing is stored", [] { TRACE(12, "%n%-4d|", 0, 5); }, "5   |"},
        {"sign at the end", [] { TRACE(12, "a%"); }, "a"},
        {"cut", [&] { TRACE(12, "%s and more\n", longText.c_str()); }, longText.substr(0, 1022) + "\r\n"},
        {"another id", [] { TRACE(13, "unheard"); }, ""},
    };
    std::string before;
    for (auto& row : cases) {
        row.write();
        std::string all = traced();
        // The file keeps growing, so only the part added since the row before is compared.
        EXPECT_EQ(all.substr(before.size()), row.line.empty() ? "" : header + row.line) << row.what;
        before = all;
    }
}

TEST_F(Trace, EvaluatesArgumentsOnlyWhenSomebodyListens) {
    // Counts how often the argument is evaluated, which shows that TRACE skips its arguments and
    // not just the output.
    int evaluated = 0;
    sh_dbg_off(trace);
    TRACE(12, "%d", ++evaluated);
    EXPECT_EQ(evaluated, 0);
    sh_dbg_on(trace);
    TRACE(12, "%d", ++evaluated);
    EXPECT_EQ(evaluated, 1);
}

TEST_F(Trace, IndentsCallsAndTellsTheSystemLog) {
    ILogManager* manager = nullptr;
    Counted<IString> name;
    Counted<ILog> log;
    GetGlobalLM(&manager);
    CreateString("System Debug Log", name.out());
    CreateDebugLog(in("log").c_str(), log.out());
    log->Enable(13);
    // With the state off, whatever is heard from here on is due to the log alone.
    sh_dbg_off(trace);
    // A fixed clock makes the times in the log predictable.
    testing_platform::setClock(2001, 2, 3);
    manager->AddLog(name.get(), log.get());
    sh_dbg_enter(trace, 13, "f");
    // The log enabled 13, and that is enough for the query, though the state does not hold this
    // id.
    EXPECT_EQ(sh_dbg_query(trace, 13), 1);
    TRACE(13, "unheard");
    // Messages reach the log only between this call and the one with 0; entering and leaving are
    // logged regardless.
    EXPECT_EQ(SetKZDevDebugTrace(3), 3u);
    TRACE(13, "%d\n", 1);
    SetKZDevDebugTrace(0);
    TRACE(13, "unheard");
    sh_dbg_leave(trace, 13, "f");
    manager->RemoveLog(name.get());
    EXPECT_FALSE(isTraceHeard());
    EXPECT_EQ(text("log"),
              "(13) BEGINNING | f |  | 2001.2.3 0:0:0.0"
              "\t(13) DEV_DBG_EVENT | SHDEBUG | MSG | 2001.2.3 0:0:0.0  1\r\n"
              "(13) END | f |  | 2001.2.3 0:0:0.0");

    sh_dbg_on(trace);
    sh_dbg_enter(trace, 12, "outer");
    sh_dbg_enter(trace, 12, "inner");
    TRACE(12, "x=%d\n", 3);
    sh_dbg_leave(trace, 12, "inner");
    // Headers can be switched off between two lines: "Leaving outer" comes without one. Each call
    // entered indents by two spaces, so "x=3" has four.
    sh_dbg_header(trace, 0);
    sh_dbg_leave(trace, 12, "outer");
    EXPECT_EQ(traced(), std::string(header) + "Entering outer\r\n" + header + "  Entering inner\r\n" + header +
                            "    x=3\r\n" + header + "  Leaving inner\r\n" + "Leaving outer\r\n");
}

TEST_F(Trace, EmptiesTheFileOnceAndAppendsThen) {
    write("trace", "old");
    // The first line empties the file, so "old" is gone. The text written next stays, because
    // later lines are appended.
    TRACE(12, "1");
    write("trace", "changed ");
    sh_dbg_header(trace, 0);
    TRACE(12, "2");
    EXPECT_EQ(sh_dbg_open(trace), 1);
    TRACE(12, "3");
    // Opening is counted: after two calls it takes two closes, and lines are written before,
    // between and after them.
    EXPECT_EQ(sh_dbg_open(trace), 2);
    sh_dbg_close(trace);
    TRACE(12, "4");
    sh_dbg_close(trace);
    TRACE(12, "5");
    EXPECT_EQ(traced(), "changed 2345");

    sh_dbg_outfile(trace, in("other").c_str());
    TRACE(12, "6");
    // Returning to a file used before does not empty it again.
    sh_dbg_outfile(trace, in("trace").c_str());
    TRACE(12, "7");
    EXPECT_EQ(traced(), "changed 23457");

    sh_dbg_outfile(trace, in("none/trace").c_str());
    EXPECT_EQ(_sh_dbg_out(12, "lost"), 0);

    // Each letter takes two bytes in UTF-8, so folder and file name have 180 letters but 360
    // bytes; a limit counted in bytes would refuse them.
    std::string letters;   // the path has fewer than 260 characters, and more bytes
    for (int i = 0; i < 90; ++i) letters += "ж";
    mkdir(in(letters).c_str(), 0700);
    EXPECT_NE(sh_dbg_outfile(trace, in(letters + "/" + letters).c_str()), 0);
    TRACE(12, "8");
    EXPECT_EQ(text(letters + "/" + letters), "8");
}

TEST_F(Trace, GoesOnWhenAnotherStateEnds) {
    SH_DBG* other = sh_dbg_init(context);
    EXPECT_EQ(sh_dbg_this(), other);
    // A new state becomes the current one at once, so the old one has to be chosen again before
    // TRACE reaches it.
    sh_dbg_set_this(trace);
    sh_dbg_term(other);
    TRACE(12, "heard");
    sh_dbg_term(trace);
    TRACE(12, "unheard");
    EXPECT_EQ(traced(), std::string(header) + "heard");
    // The destructor ends whatever this member holds, and the former state has already been ended.
    trace = sh_dbg_init(context);
}

TEST_F(Trace, WritesToStreamsAndEchoes) {
    sh_dbg_header(trace, 0);
    testing::internal::CaptureStdout();
    EXPECT_EQ(sh_dbg_outfile(trace, "stdout"), 1);
    TRACE(12, "out");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "out");

    testing::internal::CaptureStderr();
    // Only the first line names the output file; the rest must be ignored.
    write("settings", in("trace") + "\r\nmore");
    EXPECT_EQ(sh_dbg_read_input(trace, in("settings").c_str()), 1);
    EXPECT_EQ(sh_dbg_read_input(trace, in("missing").c_str()), 0);
    // Id 1 is a switch: while it is set, lines are also echoed to the standard error stream.
    sh_dbg_set(trace, 1);
    TRACE(12, "both");
    sh_dbg_del(trace, 1);
    TRACE(12, "one");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "both");
    EXPECT_EQ(traced(), "bothone");
}

TEST_F(Trace, KeepsLinesOfManyThreadsWhole) {
    constexpr int thread_count = 8, line_count = 200;
    sh_dbg_header(trace, 0);
    std::vector<std::string> expected, found;
    std::vector<std::thread> threads;
    for (int thread = 0; thread < thread_count; ++thread) {
        // Each thread has its own letter and length, from 1 to 701 characters, so a mixed or torn
        // line equals none of the expected ones.
        std::string text(static_cast<size_t>(100 * thread + 1), static_cast<char>('a' + thread));
        // Lines end in "\r\n" and getline removes only the line feed, so the carriage return is
        // expected.
        for (int line = 0; line < line_count; ++line) expected.push_back(text + std::to_string(line) + "\r");
        // The text is captured by value, since the local string is gone before the thread ends.
        threads.emplace_back([text] {
            for (int line = 0; line < line_count; ++line) TRACE(12, "%s%d\n", text.c_str(), line);
        });
    }
    for (int turn = 0; turn < 1000; ++turn) {   // the file is held open now and then
        sh_dbg_open(trace);
        sh_dbg_close(trace);
    }
    for (auto& thread : threads) thread.join();
    std::istringstream all(traced());
    for (std::string line; std::getline(all, line);) found.push_back(line);
    // The order between threads is not fixed, so both lists are sorted and only their contents
    // compared.
    std::ranges::sort(expected);
    std::ranges::sort(found);
    EXPECT_EQ(found, expected);
}

TEST_F(Trace, MayCarryTheHeapsOwnLog) {
    KzHeap_free(KzHeap_malloc(10));   // the first of its size needs memory, which is traced too
    // The heap reports through the trace, which runs while the heap is at work; a line that
    // allocated memory would add lines of its own to the count.
    KzHeap_log(nullptr, [](const char* line) { _sh_dbg_out(12, "%s\n", line); });
    KzHeap_traceOn();
    KzHeap_free(KzHeap_malloc(10));
    // Switched off before the file is read, because reading it allocates as well. One allocation
    // and one release leave two lines.
    KzHeap_traceOff();
    KzHeap_log(nullptr, nullptr);
    EXPECT_EQ(std::ranges::count(traced(), '\n'), 2) << traced();
}
