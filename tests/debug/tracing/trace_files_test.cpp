// Traces that are written by hand: what profiles and trees make of them, also of damaged ones.

#include <cstring>
#include <random>

#include "../../compiler/fixture.h"
#include "debug/tracing/profile.h"
#include "debug/tracing/trace_tree.h"
#include "debug/tracing/trace_writer.h"
#include "platform/file.h"

using namespace tracing;

namespace {

// Routines are functions of the system, so that they have names without a library.
constexpr uint32_t function_class = 0x40B50000;
enum Function : uint32_t { A = 26 /* CPU */, B = 128 /* Lower */, C = 320 /* Upper */ };

// Collects records as raw bytes in `records_`, in the order of the chained calls, and counts them.
// `bytes()` then puts a header before them and a table with one group behind them. Nothing checks
// that calls are nested or that times rise, so that damaged traces can be made as well.
class HandMade {
public:
    HandMade& enter(Function function, uint64_t time) { return routine(trace_begin, function_class, function, time); }
    HandMade& leave(Function function, uint64_t time) { return routine(trace_end, function_class, function, time); }
    HandMade& marker(OB_TRACE_PHASE phase, uint64_t time) { return routine(phase, marker_class, marker_routine, time); }
    HandMade& line(uint32_t number, uint64_t time) { return begin(trace_line, trace_point, time).put(number); }
    // A beginning label carries the length of its text and the text, here 1 and "x"; an ending one
    // has nothing after its time.
    HandMade& label(OB_TRACE_PHASE phase, uint64_t time) {
        begin(trace_label, phase, time);
        return phase == trace_begin ? put(uint32_t{1}).put('x') : *this;
    }
    // Kind, phase and time take 1 + 1 + 8 bytes, and what belongs to the kind is put behind them.
    // Each record has to start here, since this is where `count_` grows.
    HandMade& begin(uint8_t kind, uint8_t phase, uint64_t time) {
        ++count_;
        return put(kind).put(phase).put(time);
    }
    // Writes as many bytes as the type of the argument has. Numbers of the file are therefore
    // spelled `uint32_t{7}`, and characters are passed as `char`.
    template <class Number>
    HandMade& put(Number number) {
        records_.append(reinterpret_cast<const char*>(&number), sizeof number);
        return *this;
    }

    // With 0, which is also the initial value, nothing is cut. Otherwise the table of groups is
    // left out as well, though the header goes on pointing to it.
    HandMade& cut(uint32_t size) {   // the file ends with so many bytes of the records
        left_ = size;
        return *this;
    }

    std::string bytes() const {
        Header header{};
        std::strcpy(header.magic, magic_text);
        std::strcpy(header.version, version_text);
        std::strcpy(header.application, "hand");
        header.timer = timer_clock;
        // One unit of the times in these tests is a microsecond: 1000 is shown as 0.0010 seconds.
        header.ticksPerSecond = 1000000;
        // Offsets count from the start of the file and come from the whole records, also when
        // these are cut afterwards.
        header.groupTable = static_cast<uint32_t>(sizeof header + records_.size());
        const std::string name = "_typedef.grp";
        // Six zero bytes, the length of the name in four bytes with the lowest first, and the
        // name: 10 + 12 = 22 bytes. The length fits into its first byte, so the other three are
        // zero.
        const std::string group = std::string(6, 0) + static_cast<char>(name.size()) + std::string(3, 0) + name;
        header.libraryTable = static_cast<uint32_t>(header.groupTable + group.size());
        header.groupCount = 1;
        header.recordCount = count_;
        return std::string(reinterpret_cast<const char*>(&header), sizeof header) +
               (left_ ? records_.substr(0, left_) : records_ + group);
    }

private:
    // A routine's record takes 22 bytes: 10 from `begin` and three numbers of 4 each.
    HandMade& routine(OB_TRACE_PHASE phase, uint32_t type, uint32_t row, uint64_t time) {
        return begin(trace_routine, phase, time).put(type).put(row).put(uint32_t{0});
    }

    std::string records_;
    uint32_t count_ = 0, left_ = 0;
};

// What a script makes of the trace, whose name is in `file`: the text `s`.
std::string read(const HandMade& trace, const std::string& statements, const std::string& functions = "") {
    testing_platform::TemporaryFolder folder;
    const std::string file = folder.path() + "/hand.trace";
    const std::string bytes = trace.bytes();
    const HANDLE out = CreateFileA(file.c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS);
    uint32_t written;
    EXPECT_TRUE(WriteFile(out, bytes.data(), static_cast<uint32_t>(bytes.size()), &written));
    // Closed before the script opens the file by its name.
    CloseHandle(out);
    Compiled application({{"n_reads.sru",
                           "global type n_reads from NonVisualObject\n"
                           "   long Told\n"
                           "   Profiling Model\n"
                           "   event boolean Progress (long done, long all)\n"
                           "end type\n" +
                               functions + "public function string Run ()\n   string s, file = \"" + file + "\"\n" +
                               statements + "\n   return s\nend function\n"}});
    // If the script does not compile, its messages are the result, so that a failing comparison
    // shows them.
    return application.messages.empty() ? application.call("n_reads", "Run") : application.messages;
}

// Gives a line for each routine: name, hits, own time, total time, and both times in percent. The
// expected texts begin with the routine `<System>`, which stands for the whole trace.
constexpr const char* profile_of_routines = R"(
   Profiling p
   ProfileRoutine all[]
   long i
   p = create Profiling
   if p.SetTraceFileName(file) <> ResultSuccess or p.BuildModel() <> ResultSuccess then return "no model"
   p.RoutineList(all)
   for i = 1 to UpperBound(all)
      s += all[i].GetName() + " " + String(all[i].GetHitCount()) + " " + String(all[i].GetAbsoluteSelfTime(), "0.0000") + &
         " " + String(all[i].GetAbsoluteTotalTime(), "0.0000") + " " + String(all[i].GetPercentSelfTime()) + " " + &
         String(all[i].GetPercentTotalTime()) + "~n"
   end for
)";

}   // namespace

TEST(TraceFiles, GiveOwnTimesAndTotals) {
    // The outer routine runs for 1000, of which the inner one takes 200 to 500. That leaves 700 of
    // its own, or 70 percent, while its total stays 1000. The lines in between change nothing
    // here.
    EXPECT_EQ(read(HandMade().enter(A, 0).line(10, 100).enter(B, 200).leave(B, 500).line(11, 600).leave(A, 1000),
                   profile_of_routines),
              "<System> 1 0.0000 0.0010 0 100\n"
              "cpu() long 1 0.0007 0.0010 70 100\n"
              "lower(string) string 1 0.0003 0.0003 30 30\n");
}

TEST(TraceFiles, CountTheOutermostOfRecursiveCalls) {
    // The inner call from 100 to 300 is a second hit, and its 200 count as own time with the 800
    // around them. The total takes the outer call alone; with both it would be 1200, more than the
    // trace has.
    EXPECT_EQ(read(HandMade().enter(A, 0).enter(A, 100).leave(A, 300).leave(A, 1000), profile_of_routines),
              "<System> 1 0.0000 0.0010 0 100\ncpu() long 2 0.0010 0.0010 100 100\n");
}

TEST(TraceFiles, EndWhatRunsWhenTheTraceEnds) {
    // The first `leave` has no `enter` and is passed over. What runs is ended with the trace: the
    // inner routine at 800, after 200, and the outer one at 1000, with 1000 - 200 = 800 of its
    // own. So the `leave` at 1100 finds nothing to end. The pause until 2000 belongs to nobody:
    // the whole is 1000 + 1000, and 800 of 2000 are 40 percent.
    EXPECT_EQ(read(HandMade()
                       .label(trace_begin, 0)
                       .marker(trace_begin, 0)
                       .leave(C, 0)   // the function that has begun the trace
                       .enter(A, 0)
                       .enter(B, 600)
                       .marker(trace_end, 800)
                       .label(trace_end, 1000)
                       .leave(A, 1100)
                       .enter(C, 2000)
                       .leave(C, 3000),
                   profile_of_routines),
              "<System> 1 0.0000 0.0020 0 100\n"
              "cpu() long 1 0.0008 0.0010 40 50\n"
              "lower(string) string 1 0.0002 0.0002 10 10\n"
              "upper(string) string 1 0.0010 0.0010 50 50\n");
}

TEST(TraceFiles, GoOnAfterDamagedNesting) {
    // The `leave` at 20 names a routine that does not run. All calls that are open then are lost,
    // and just the one from 100 to 200 is counted. Routines that were met on the way stay in the
    // list with no hits.
    EXPECT_EQ(read(HandMade().enter(A, 0).enter(B, 10).leave(C, 20).leave(A, 30).enter(A, 100).leave(A, 200),
                   profile_of_routines),
              "<System> 1 0.0000 0.0001 0 100\ncpu() long 1 0.0001 0.0001 100 100\n"
              "lower(string) string 0 0.0000 0.0000 0 0\nupper(string) string 0 0.0000 0.0000 0 0\n");
}

TEST(TraceFiles, AreReadUpToWhereTheyAreCut) {
    // 60 bytes hold two routine records of 22, a line of 14, and 2 bytes of the last line. The
    // first three are read, and the torn one is dropped. The groups are cut off too, so the
    // routine has no name.
    const HandMade trace = HandMade().enter(A, 0).leave(A, 100).line(5, 200).line(6, 300).cut(60);
    EXPECT_EQ(read(trace, profile_of_routines), "<System> 1 0.0000 0.0001 0 100\n<unknown> 1 0.0001 0.0001 100 100\n");
    // A dot for each of the three whole records, twice, because `Reset` goes back to the first.
    // Reading takes the cut for the end of the trace, but `DumpTrace` reports it as an error.
    EXPECT_EQ(read(trace, R"(
   TraceFile f
   long i
   f = create TraceFile
   s = String(f.Open(file) = ResultSuccess)
   for i = 1 to 2
      while not IsNull(f.NextActivity())
         s += "."
      end while
      s += String(f.GetLastError() = ResultEndOfTrace) + String(f.Reset() = ResultSuccess)
   end for
   s += String(DumpTrace(file, file + ".txt") = ResultFileReadError)
)"),
              "true...truetrue...truetruetrue");
}

TEST(TraceFiles, AreNoneWhileTheyAreWritten) {
    // `OpenTrace` replaces the file made by hand. Until `CloseTrace`, reading it is refused as if
    // it were no trace.
    EXPECT_EQ(read(HandMade(), R"(
   TraceFile f
   f = create TraceFile
   s = String(OpenTrace(file, TimerClock) = ResultSuccess) + String(f.Open(file) = ResultNotATrace)
   CloseTrace()
)"),
              "truetrue");
}

TEST(TraceFiles, WeighCallsFromTheirMarker) {
    // A name that cannot be opened is refused by `SetTraceFileName` and again by `BuildModel`, but
    // the object can still be given another one. The routine has one incoming call, which makes up
    // all of its time: hence 100 for its own time and its total.
    EXPECT_EQ(read(HandMade().marker(trace_begin, 0).enter(A, 0).leave(A, 100).marker(trace_end, 100), R"(
   Profiling p
   ProfileRoutine all[]
   ProfileCall calls[]
   p = create Profiling
   s = String(p.SetTraceFileName("nowhere") = ResultFileOpenError) + String(p.BuildModel() = ResultFileOpenError)
   p.SetTraceFileName(file)
   p.BuildModel()
   p.RoutineList(all)
   all[2].IncomingCallList(calls, 0)
   s += " " + String(calls[1].GetPercentCallerTotalTime()) + " " + String(calls[1].GetPercentCalleeSelfTime()) + " " + &
      String(calls[1].GetPercentCalleeTotalTime())
)"),
              "truetrue 0 100 100");
}

TEST(TraceFiles, GiveLinesAndTheirCalls) {
    HandMade trace;
    trace.enter(A, 0).line(10, 0);
    for (uint64_t time = 100; time < 300; time += 100) trace.enter(B, time).leave(B, time + 50);
    trace.line(10, 300).line(11, 400).enter(B, 500).leave(B, 700).leave(A, 1000);
    EXPECT_EQ(
        read(trace, R"(
   Profiling p
   ProfileRoutine all[], root
   ProfileLine lines[]
   ProfileCall calls[]
   long i
   p = create Profiling
   s = String(p.BuildModel() = ResultNoTraceFile) + String(p.RoutineList(all) = ResultNoModel)
   p.SetTraceFileName(file)
   p.BuildModel()
   s += String(p.BuildModel() = ResultModelExists) + String(p.SetTraceFileName(file) = ResultModelExists)
   p.RoutineList(all)
   all[2].LineList(lines)
   for i = 1 to UpperBound(lines)
      s += " " + String(lines[i].GetLineNumber()) + ":" + String(lines[i].GetHitCount()) + "," + &
         String(lines[i].GetPercentSelfTime()) + "," + String(lines[i].GetPercentTotalTime())
   end for
   all[2].OutgoingCallList(calls, 0)
   s += " calls " + String(UpperBound(calls)) + String(calls[1].GetHitCount()) + String(calls[2].GetHitCount())
   s += String(calls[2].GetPercentCalleeTotalTime())
   all[3].IncomingCallList(calls, 1)
   s += " joined " + String(UpperBound(calls)) + String(calls[1].GetHitCount())
   s += String(IsNull(calls[1].GetCallingLine())) + String(calls[1].GetCallingRoutine() = all[2])
   p.SystemRoutine(root)
   s += String(root = all[1]) + String(IsNull(root.GetClass()))
   p.DestroyModel()
   s += String(IsValid(root)) + String(p.DestroyModel() = ResultNoModel)
)"),
        "truetruetruetrue 0:1,0,0 10:1,42.857,40 11:1,57.142,60 calls 22166.666 joined 13truetruetruetruefalsetrue");
}

TEST(TraceFiles, TellHowFarTheModelIs) {
    const HandMade trace = HandMade().enter(A, 0).leave(A, 1).enter(A, 2).leave(A, 3);
    // An event that the object does not have is refused before a model exists, so the next
    // `BuildModel` can succeed. `Told` adds up what the event is given as done; 6 fits calls after
    // 2 and 4 of the four records.
    const char* tells = R"(
   Model = create Profiling
   Model.SetTraceFileName(file)
   s = String(Model.BuildModel(this, "Nobody", 50) = ResultNoProgressEvent)
   s += String(Model.BuildModel(this, "Progress", 50) = ResultSuccess) + String(Told)
)";
    EXPECT_EQ(read(trace, tells,
                   "event boolean Progress (long done, long all)\n   Told += done\n   return true\nend event\n"),
              "truetrue6");
    // It may end the model, and get rid of the object.
    const char* ends = R"(
   Model = create Profiling
   Model.SetTraceFileName(file)
   s = String(Model.BuildModel(this, "Progress", 0) = ResultNoModel)
   Model = create Profiling
   s += String(Model.SetTraceFileName(file) = ResultSuccess)
)";
    // `other` is not created, so the assignment takes away the reference to the object whose
    // `BuildModel` is still running.
    EXPECT_EQ(read(trace, ends,
                   "event boolean Progress (long done, long all)\n   Model.DeleteModel()\n   Profiling other\n   Model "
                   "= other\n"
                   "   return true\nend event\n"),
              "truetrue");
}

TEST(TraceFiles, BecomeATree) {
    HandMade trace;
    // The label is no node of the tree: the list at the top has the routine as its one entry.
    trace.label(trace_begin, 0).enter(A, 1).line(10, 2).enter(B, 3);
    trace.begin(trace_user, trace_point, 4).put(uint32_t{7}).put(uint32_t{2}).put('h').put('i');
    // The routine inside the statement becomes a node beside it, not below it. The activity types
    // "2 1 4 1" are the line, the inner routine, the statement and this one.
    trace.leave(B, 5).begin(trace_sql, trace_begin, 6).put(uint32_t{15}).enter(C, 7).leave(C, 8);
    trace.begin(trace_sql, trace_end, 9).put(uint32_t{15}).leave(A, 10);
    // Begin and end of a routine or a statement make one node, which knows the time of its end: 10
    // and 9 microseconds. `b` and `statement` are taken out of `parts` before `EntryList` fills
    // that array again.
    EXPECT_EQ(read(trace, R"(
   TraceTree t
   TraceTreeNode top[], parts[]
   TraceTreeRoutine a, b
   TraceTreeUser told
   TraceTreeESQL statement
   long i
   t = create TraceTree
   s = String(t.EntryList(top) = ResultNoModel) + String(IsNull(t.GetTraceFileName()))
   t.SetTraceFileName(file)
   t.BuildModel()
   t.EntryList(top)
   a = top[1]
   s += String(UpperBound(top)) + a.GetName() + a.GetClassName() + String(a.GetExitTimerValue(), "0.000000")
   a.EntryList(parts)
   for i = 1 to UpperBound(parts)
      s += " " + String(parts[i].GetActivityType())
   end for
   s += String(parts[2].GetParentNode() = a) + String(IsNull(a.GetParentNode()))
   b = parts[2]
   statement = parts[3]
   b.EntryList(parts)
   told = parts[1]
   s += " " + told.GetMessage() + String(told.GetArgument()) + statement.GetName() + String(statement.GetExitTimerValue(), "0.000000")
)"),
              "truetrue1cpu() long0.000010 2 1 4 1truetrue hi7DB Select0.000009");
}

TEST(TraceFiles, AreReadRecordByRecord) {
    // An `Open` that fails still occupies the object: the next one is refused until `Close`. The
    // time 1234567 reads as 1.234567 seconds. After `Reset` the first record comes again, whose
    // phase is 1, a begin.
    EXPECT_EQ(read(HandMade().marker(trace_begin, 1234567).line(5, 3), R"(
   TraceFile f
   TraceActivityNode n
   TraceRoutine r
   TraceLine l
   f = create TraceFile
   s = String(f.GetLastError() = ResultFileNotOpen) + String(f.Open("nowhere") = ResultFileOpenError)
   s += String(f.Open(file) = ResultFileAlreadyOpen) + String(f.Close() = ResultSuccess)
   s += String(f.Open(file) = ResultSuccess) + f.GetApplicationName() + String(f.GetNumberOfActivities())
   r = f.NextActivity()
   s += r.Signature + r.ClassName + String(r.IsEvent) + String(r.TimerValue, "0.000000")
   l = f.NextActivity()
   s += String(l.LineNumber) + String(IsNull(f.NextActivity())) + String(f.GetLastError() = ResultEndOfTrace)
   f.Reset()
   n = f.NextActivity()
   s += String(n.Phase)
)"),
              "truetruetruetruetruehand2<unknown>01.2345675truetrue1");
}

// They would replace any file.
TEST(TraceFiles, AreRefusedToSecuredSessions) {
    testing_platform::TemporaryFolder folder;
    const std::string file = folder.path() + "/secured.trace";
    Compiled application({{"n_opens.sru",
                           "global type n_opens from NonVisualObject\nend type\n"
                           "public function string Run ()\n   try\n      OpenTrace(\"" +
                               file +
                               "\", TimerNone)\n   catch (RuntimeError e)\n      return e.GetText()\n"
                               "   end try\n   return \"opened\"\nend function\n"}});
    application.session()->secured = secured_printing;
    // 70 characters is the length of the expected text; where in the script it happened comes
    // after them and is not compared.
    EXPECT_EQ(application.call("n_opens", "Run").substr(0, 70),
              "Function OpenTrace cannot be called from a secured runtime session at ");
    // This value means that there is no such file: the refusal must come before the file is
    // created.
    EXPECT_EQ(GetFileAttributesA(file.c_str()), UINT32_MAX);
}

// Bytes from a file must not do more than give a wrong profile.
TEST(TraceFiles, MayBeDamaged) {
    HandMade trace;
    trace.label(trace_begin, 0)
        .enter(A, 1)
        .line(10, 2)
        .enter(B, 3)
        .leave(B, 4)
        .line(11, 5)
        .leave(A, 10)
        .label(trace_end, 11);
    trace.begin(trace_error, trace_point, 4).put(uint32_t{7}).put(uint32_t{2}).put('h').put('i');
    const std::string whole = trace.bytes();
    testing_platform::TemporaryFolder folder;
    const std::string file = folder.path() + "/damaged.trace", text = folder.path() + "/damaged.txt";
    TestSession session;
    // A fixed seed gives the same files in each run, so that a failure can be repeated.
    std::mt19937 random(1);
    for (int round = 0; round < 500; ++round) {
        // Every third round, from the first on, cuts the file at a random length, which may be 0
        // and is less than the whole. The others keep it whole.
        std::string bytes = whole.substr(0, round % 3 ? whole.size() : random() % whole.size());
        // Replaces up to three bytes, all behind the first 64. The size is checked before the
        // remainder is taken, since a file of just 64 bytes would mean a division by zero.
        for (uint32_t i = random() % 4; i && bytes.size() > 64; --i)
            bytes[64 + random() % (bytes.size() - 64)] = static_cast<char>(random());
        const HANDLE out = CreateFileA(file.c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS);
        uint32_t written;
        WriteFile(out, bytes.data(), static_cast<uint32_t>(bytes.size()), &written);
        CloseHandle(out);
        Progress nobody;
        const auto profile = std::make_unique<Profile>();
        const auto tree = std::make_unique<TraceTree>();
        // Results are not compared. The test passes if building and dumping come to an end without
        // a crash, whatever the bytes say.
        if (profile->setFile(file) == done) profile->build(session, nobody);
        if (tree->setFile(file) == done) tree->build(session, nobody);
        ob_dump_trace(session, file.c_str(), text.c_str());
    }
}

TEST(TraceFiles, FollowTheirStates) {
    testing_platform::TemporaryFolder folder;
    const std::string file = folder.path() + "/states.trace", text = folder.path() + "/states.txt";
    TestSession session;
    EXPECT_EQ(ob_close_trace(session), file_not_open);
    EXPECT_EQ(ob_begin_trace(session, ""), file_not_open);
    EXPECT_EQ(ob_open_trace(session, (folder.path() + "/no/where").c_str(), timer_none), open_failed);
    EXPECT_EQ(ob_open_trace(session, file.c_str(), timer_none), done);
    EXPECT_EQ(ob_open_trace(session, file.c_str(), timer_none), file_is_open);
    // An open file is not enough for an end: a trace has to be begun in it first.
    EXPECT_EQ(ob_end_trace(session), trace_not_begun);
    EXPECT_EQ(ob_enable_event_trace(session, trace_line), done);   // and routines
    EXPECT_EQ(ob_begin_trace(session, "hi"), done);
    EXPECT_TRUE(upper_layers::isTraced(session, trace_routine) && upper_layers::isTraced(session, trace_line));
    EXPECT_EQ(ob_begin_trace(session, "hi"), trace_has_begun);
    // What is traced can be changed between two traces, but not during one.
    EXPECT_EQ(ob_disable_event_trace(session, trace_routine), trace_has_begun);
    EXPECT_EQ(_ob_trace_event(session, trace_line, trace_point, 5), done);
    EXPECT_EQ(_ob_trace_event(session, trace_user, trace_point, 5, "abc"), done);
    EXPECT_EQ(ob_end_trace(session), done);
    EXPECT_EQ(ob_disable_event_trace(session, trace_routine), done);
    EXPECT_EQ(ob_begin_trace(session, ""), done);
    // Lines need routines: switching routines off has switched lines off as well, just as enabling
    // lines enabled both.
    EXPECT_FALSE(upper_layers::isTraced(session, trace_line));
    EXPECT_EQ(ob_dump_trace(session, file.c_str(), text.c_str()), file_is_open);
    EXPECT_EQ(ob_close_trace(session), done);   // which ends it

    EXPECT_EQ(ob_dump_trace(session, file.c_str(), text.c_str()), done);
    const HANDLE in = CreateFileA(text.c_str(), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
    std::string dumped(GetFileSize(in), 0);
    uint32_t read;
    ReadFile(in, dumped.data(), static_cast<uint32_t>(dumped.size()), &read);
    CloseHandle(in);
    // Six records: begin, line, user and end of the first trace, then begin and end of the second,
    // whose end was written by closing the file.
    EXPECT_NE(dumped.find("Num Activities:  6\n"), std::string::npos) << dumped;
    // The number in the first row is the length of the label "hi", 2; the other two are the 5 that
    // the events were given.
    EXPECT_NE(dumped.find("Begin Entry       00000002 hi\n"
                          "Line              00000005 \n"
                          "User              00000005 abc\n"
                          "Begin Exit        \n"),
              std::string::npos)
        << dumped;
}
