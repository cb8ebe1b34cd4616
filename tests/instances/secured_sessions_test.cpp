// What a secured session may not do, the sessions that it makes may not do either, and `create` gives it no more than GetService.

#include "../compiler/fixture.h"
#include "sessions/process_manager.h"
#include "sessions/shared_objects.h"

namespace {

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
    ASSERT_EQ(ob_register_runtime_thread(session), 1);
    EXPECT_EQ(application.call("n_user", "First"), "false, true");
    EXPECT_EQ(application.call("n_user", "Own"), "true, true");
    session->secured = secured_plugin;
    EXPECT_EQ(application.call("n_user", "Second"), "Function FileExists cannot be , Function create Inet cannot");
    EXPECT_EQ(application.call("n_user", "Own"), "Function create Inet cannot, Function create Inet cannot");
    EXPECT_EQ(rt_get_current_this(), session);   // though it has made others
    ob_shared_object_cleanup(session);
    ob_destroy_process_mgr();
}

}   // namespace
