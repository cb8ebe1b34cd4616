// What a secured session may not do: the functions that `classes/secured.lst` refuses, and what others would reach of the machine. The
// sessions that it makes may not do it either, and `create` gives it no more than GetService.

#include <filesystem>
#include <fstream>

#include "../compiler/fixture.h"
#include "class_fields.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/interpreter.h"
#include "refusals.h"
#include "sessions/process_manager.h"
#include "sessions/shared_objects.h"

namespace {

// Runs scripts in sessions with and without restrictions, and compares their results or the texts
// of the errors they catch. In n_user, Shared registers an n_keeper as a shared object and calls
// it there, while Own creates one in its own session. The keeper tries a file function and creates
// Inet, and returns the start of the error if that is refused. The other tests call the refused
// native functions directly, and try scripts that would reach files or libraries by less direct
// ways.
const Compiled::Sources sources = {
    {"n_application.sra", "global type n_application from Application\nend type\n"},
    {"n_keeper.sru",
     "global type n_keeper from NonVisualObject\nend type\n"
     "forward prototypes\npublic:\n   function string Files ()\n   function string Service (boolean named)\nend "
     "prototypes\n"
     "public function string Files ()\n   try\n      return String(FileExists(\"none\"))\n"
     "   catch (RuntimeError e)\n      return Left(e.GetText(), 30)\n   end try\nend function\n"
     "public function string Service (boolean named)\n   Inet i\n   try\n"
     "      if named then i = create using \"Inet\" else i = create Inet\n      return String(IsValid(i))\n"
     "   catch (RuntimeError e)\n      return Left(e.GetText(), 27)\n   end try\nend function\n"},
    {"n_user.sru",
     "global type n_user from NonVisualObject\nend type\n"
     "forward prototypes\npublic:\n   function string Shared (string name)\n   function string First ()\n"
     "   function string Second ()\n   function string Own ()\nend prototypes\n"
     "public function string Shared (string name)\n   n_keeper keeper\n"
     "   if SharedObjectRegister(\"n_keeper\", name) <> ResultSuccess then return \"not made\"\n"
     "   SharedObjectGet(name, keeper)\n   return keeper.Files() + \", \" + keeper.Service(false)\nend function\n"
     "public function string First ()\n   return Shared(\"a\")\nend function\n"
     "public function string Second ()\n   return Shared(\"b\")\nend function\n"
     "public function string Own ()\n   n_keeper own\n   own = create n_keeper\n   return own.Service(false) + \", \" "
     "+ own.Service(true)\nend "
     "function\n"}};

TEST(SecuredSessions, PassTheirRestrictionsOn) {
    Compiled application(sources);
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    // The thread is registered with this session before any shared object is made, and the end of
    // the test checks that it still belongs to it.
    ASSERT_EQ(ob_register_runtime_thread(session), 1);
    // FileExists finds no file "none" and so gives false, and creating Inet succeeds: both are
    // allowed as yet.
    EXPECT_EQ(application.call("n_user", "First"), "false, true");
    EXPECT_EQ(application.call("n_user", "Own"), "true, true");
    // Set only now, after the unrestricted calls. Second uses the name "b" instead of "a", so it
    // registers a new shared object, which has to take over the restriction.
    session->secured = secured_plugin;
    // The script cuts the first text to 30 characters, which ends with the space after "be", and
    // the second to 27. That is why a space stands before the comma.
    EXPECT_EQ(application.call("n_user", "Second"), "Function FileExists cannot be , Function create Inet cannot");
    // Own tries both forms, the class written directly and the class named by a string, and both
    // are refused with the same text.
    EXPECT_EQ(application.call("n_user", "Own"), "Function create Inet cannot, Function create Inet cannot");
    EXPECT_EQ(rt_get_current_this(), session);   // though it has made others
    // The shared objects are cleaned up before the process manager is destroyed.
    ob_shared_object_cleanup(session);
    ob_destroy_process_mgr();
}

// The arguments aren't read, and the object isn't asked for.
TEST(SecuredSessions, RefuseWhatTheListSays) {
    Compiled application(sources);
    obThis* session = application.session();
    for (const sysfunc::Refusal& refusal : sysfunc::refusals) {
        const std::string handler(refusal.handler);
        // The handler's prefix decides which library exports it: RS_ and fngr belong to one, rtc
        // to another, and the rest to the third.
        const char* module = handler.starts_with("RS_") || handler.starts_with("fngr") ? "vezuv80.dll"
                             : handler.starts_with("rtc")                              ? "kzrtc80.dll"
                                                                                       : "rari80.dll";
        const auto function =
            reinterpret_cast<OB_NATIVE_FUNC>(ot_get_dll_funcptr_by_name(session, module, handler.c_str()));
        ASSERT_TRUE(function) << handler;
        session->secured = refusal.restrictions & secured_printing;
        // Called with a count of 0 and nothing prepared, so the refusal has to come before the
        // function looks for its arguments.
        EXPECT_EQ(function(session, 0), refusal.result) << handler;
        ASSERT_TRUE(session->exception) << handler;
        const auto* text =
            static_cast<const char*>(ob_get_ptr_field(session, session->exception, system_classes::ThrownObject::Text));
        EXPECT_EQ(text,
                  "Function " + std::string(refusal.function) + " cannot be called from a secured runtime session");
        // The exception must be gone before the next round, or the check there would be met by the
        // one left over from this function.
        ob_clear_instance_ref(session, &session->exception);
    }
}

// Functions that are allowed don't lead around those that aren't.
TEST(SecuredSessions, FindNoOtherWayToTheMachine) {
    // The process number keeps runs at the same time from sharing a folder. The file in it serves
    // as a target that the scripts try to log to or open.
    const std::string folder = testing::TempDir() + "secured." + std::to_string(getpid()), kept = folder + "/kept";
    std::filesystem::create_directory(folder);
    std::ofstream(kept) << "text";
    const std::string begin = "Function ", end = " cannot be called from a secured runtime session";
    // Each case is the body of a script function and the answer expected from it, either an error
    // text or a result. Results are joined without a separator: "-10" is -1 from
    // GetContextKeywords, then 0 for the upper bound of an array that stayed empty.
    const struct {
        std::string script, answer;
    } cases[] = {
        {"Connection c\n c = create Connection\n c.DriverName = \"Evil@./evil.so\"\n return "
         "String(c.ConnectToRemote())",
         begin + "ConnectToRemote" + end},
        {"Connection c\n c = create Connection\n c.TraceOptions = \"Connection=1, log='" + kept + "'\"\n return \"\"",
         begin + "TraceOptions" + end},
        {"TransportListener l\n l = create TransportListener\n l.TraceOptions = \"ActivityLog='" + kept +
             "'\"\n return \"\"",
         begin + "TraceOptions" + end},
        {"Connection c\n c = create Connection\n c.TraceOptions = \"Connection=1\"\n return c.TraceOptions",
         "Connection=1"},
        {"string other[]\n other[1] = \"/other.kzl\"\n return String(IsNull(FindClassDefinition(\"x\", other)))",
         begin + "FindClassDefinition" + end},
        {"return FindClassDefinition(\"n_user\").Name", "n_user"},
        {"ContextKeyword k\n string values[]\n GetService(\"Keyword\", k)\n"
         " return String(k.GetContextKeywords(\"PATH\", values)) + String(UpperBound(values))",
         "-10"},
        // What scripts write there isn't the host's.
        {"ContextInformation i\n string name\n GetService(\"ContextInformation\", i)\n i.HostObject = 4096\n"
         " return String(i.GetName(name)) + name",
         "1Velmorandine Runtime"},
        // It was the address of a record with code to run.
        {"Pipeline p\n p = create Pipeline\n p.Handle = 4096\n return String(p.Cancel())", "-1"},
        {"OleStorage s\n s = create OleStorage\n return String(s.Open(\"" + kept + "\"))", begin + "Open" + end},
    };
    std::string text = "global type n_ways from NonVisualObject\nend type\n";
    // Wraps case i in a function named Try and its number. The error text is returned like an
    // ordinary result, so both kinds of answer are compared in the same way.
    for (size_t i = 0; i < std::size(cases); ++i)
        text += "public function string Try" + std::to_string(i) + " ()\n try\n " + cases[i].script +
                "\n catch (RuntimeError e)\n return e.GetText()\n end try\nend function\n";
    Compiled::Sources all = sources;
    all.emplace_back("n_ways.sru", text);
    Compiled application(all);
    ASSERT_EQ(application.messages, "");
    // The restriction is set after compiling, so it applies to the calls below and not to the
    // building of the classes.
    application.session()->secured = secured_plugin;
    for (size_t i = 0; i < std::size(cases); ++i) {   // the place of an error follows its text
        const std::string answer = application.call("n_ways", "Try" + std::to_string(i));
        // Cuts off the place where the error happened. An answer without " at line" stays whole,
        // because find then gives npos and substr takes everything.
        EXPECT_EQ(answer.substr(0, answer.find(" at line")), cases[i].answer) << cases[i].script;
    }
    // Still the four bytes of "text": no script has written a log or a storage over the file.
    EXPECT_EQ(std::filesystem::file_size(kept), 4u);
    std::filesystem::remove_all(folder);
}

}   // namespace
