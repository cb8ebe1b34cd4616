// A host runs several applications at once, each on a thread of its own: each has its own shared objects.

#include <atomic>
#include <thread>

#include "../compiler/fixture.h"
#include "platform/near_stack.h"
#include "velmorandine/sessions.h"

namespace {

// One application does this many rounds and the other three times as many, so 10 and 30 make 40
// notes.
constexpr int rounds = 10;

// Both have a class Shelf. One application ends before the other one does.
Compiled::Sources sourcesOf(const std::string& owner, int times) {
    // The owner's name is compiled into Owner(), so an object that came from the other application
    // would answer with the wrong name. Both register under the same name "shelf" and take it back
    // in each round. A failed registration notes "none" against an empty name, which counts as
    // wrong.
    return {
        {"reader.sra",
         "global type reader from Application\n   event long Open (string commandline)\nend type\n"
         "external prototypes\n   subroutine noteOwner (readonly string expected, readonly string owner) library "
         "\"rari80.dll\"\nend prototypes\n"
         "event long Open (string commandline)\n   Shelf mine\n   long i\n   for i = 1 to " +
             std::to_string(times) +
             "\n      if SharedObjectRegister(\"Shelf\", \"shelf\") <> ResultSuccess then noteOwner(\"\", \"none\")\n"
             "      SharedObjectGet(\"shelf\", mine)\n"
             "      noteOwner(\"" +
             owner +
             "\", mine.Owner())\n      SharedObjectUnregister(\"shelf\")\n   end for\n   return 0\nend event\n"},
        {"shelf.sru",
         "global type shelf from NonVisualObject\nend type\n"
         "public function string Owner ()\n   return \"" +
             owner + "\"\nend function\n"}};
}

// Runs one application from start to end on the calling thread, with memory, trace and session of
// its own. What is set up first is taken down last. Adds isDone to the count, so two finished
// applications make 2.
void run(const std::string& library, std::atomic<int>& succeeded) {
    onNearStack([&] {
        STG_CONTEXT* memory = kzstg_begin(0);
        SH_DBG* trace = sh_dbg_init(memory);
        obThis* session = ob_mgr_init(trace, memory);
        rt_init(session, memory);
        FN_Init(session, memory, nullptr, 1);
        const char* libraries[] = {library.c_str()};
        ob_set_liblist(session, libraries, 1);
        const std::string classes = platform::programFolder() + "../system_classes.kzl";
        ob_open_typedef_group(session, classes.c_str(), "_typedef.grp", 0);
        ob_set_default_appl(session, library.c_str(), "reader");
        int32_t exitCode = 0, isDone = 0;
        FN_RunApplicationChecked(session, library.c_str(), "reader", "", &exitCode, &isDone);
        succeeded += isDone;
        FN_Uninit(session);
        ob_mgr_terminate(session);
        sh_dbg_term(trace);
        kzstg_end(memory);
    });
}

// Global, as the scripts reach them through noteOwner, which gets nothing but two strings. Atomic,
// as both threads count at once.
std::atomic<int> right, wrong;

TEST(SeveralApplications, HaveTheirOwnSharedObjects) {
    const Compiled anna(sourcesOf("anna", rounds)), bert(sourcesOf("bert", 3 * rounds));
    ASSERT_EQ(anna.messages + bert.messages, "");
    std::atomic<int> succeeded = 0;
    right = wrong = 0;
    std::thread other([&] { run(anna.library(), succeeded); });
    run(bert.library(), succeeded);
    // The thread uses locals of this test by reference, and the counts are final only when it has
    // ended.
    other.join();
    EXPECT_EQ(succeeded, 2);
    EXPECT_EQ(right, 4 * rounds);
    EXPECT_EQ(wrong, 0);
}

}   // namespace

// Scripts call this as an external subroutine. The view makes the comparison one of characters,
// not of addresses.
KZ_API void noteOwner(const char* expected, const char* owner) {
    ++(std::string_view(expected) == owner ? right : wrong);
}
