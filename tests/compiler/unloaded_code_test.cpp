// Machine code ends with the classes that it was made for: a process that has had many sessions still has room for more.

#include <atomic>
#include <filesystem>
#include <fstream>
#include <memory>
#include <thread>

#include "engine/machine/code_memory.h"
#include "engine/machine/machine.h"
#include "fixture.h"
#include "platform/near_stack.h"

namespace {

void codeGivesItsPlaceBack() {
    const Compiled::Sources sources = {{"n_sum.sru",
                                        "global type n_sum from NonVisualObject\nend type\n"
                                        "forward prototypes\npublic:\n   function long Sum ()\nend prototypes\n"
                                        "public function long Sum ()\n   long i, sum\n   for i = 1 to 5000\n"
                                        "      sum += Mod(i, 7)\n   end for\n   return sum\nend function\n"}};
    const std::vector<uint8_t> code(512);
    uint32_t places[4];
    for (uint32_t& place : places) {
        Compiled application(sources);
        ASSERT_EQ(application.messages, "");
        EXPECT_EQ(application.call("n_sum", "Sum"), "14997");
        place = machine::keepCode(code);
    }
    EXPECT_EQ(places[3] - places[2], code.size());   // nothing else stays
}

// In a process of its own: places that other classes have given back would be taken first.
TEST(UnloadedCode, GivesItsPlaceBack) {
    if (!machine::warmth) GTEST_SKIP() << "no machine code in this form";
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT((codeGivesItsPlaceBack(), std::exit(testing::Test::HasFailure())), testing::ExitedWithCode(0), "");
}

// What scripts remember of other classes holds for all sessions of a server: also for one that has never asked for them itself, and
// still needs them when the one that did has ended.
TEST(UnloadedCode, StaysWhileAnotherSessionRunsIt) {
    const std::string waiting = R"( function string Waiting (string begun, string goes_on, long n)
   CreateDirectory(begun)
   while not FileExists(goes_on)
   end while
   if n > 0 then return "waited " + Waiting(begun, goes_on, n - 1)
   return "to the end"
end function
)";
    const std::pair<std::string, std::string> cases[] = {// a call, and the ancestor of the class that makes it
                                                         {"Waiting", "NonVisualObject"},
                                                         {"this.Waiting", "n_base"},
                                                         {"other.Waiting", "NonVisualObject"}};
    for (const auto& [call, ancestor] : cases) {
        SCOPED_TRACE(call);
        const testing_platform::TemporaryFolder folder;
        const std::string begun = folder.path() + "/begun", goesOn = folder.path() + "/goes on";
        const Compiled::Sources sources = {
            {"waiting.srf", "global" + waiting},
            {"n_base.sru", "global type n_base from NonVisualObject\nend type\npublic" + waiting},
            {"n_other.sru", "global type n_other from NonVisualObject\nend type\npublic" + waiting},
            {"n_test.sru",
             "global type n_test from " + ancestor +
                 "\nend type\n"
                 "public function long Ready ()\n   return 1\nend function\n"
                 "public function string Run ()\n   n_other other\n   other = create n_other\n   return " +
                 call + "(\"" + begun + "\", \"" + goesOn + "\", 3)\nend function\n"}};
        Compiled application(sources);
        ASSERT_EQ(application.messages, "");
        const int32_t usual = std::exchange(TestSession::usual_mode, mode_deployed);
        auto first = std::make_unique<Compiled>(Compiled::already, application.library());
        std::ofstream(goesOn).put('1');
        std::atomic<bool> isReady = false, isRemembered = false;
        std::string result;
        std::thread other([&] {
            onNearStack([&] {
                Compiled second(Compiled::already, application.library());
                second.call("n_test", "Ready");
                isReady = true;
                while (!isRemembered) std::this_thread::yield();
                result = second.call("n_test", "Run");
            });
        });
        while (!isReady) std::this_thread::yield();
        EXPECT_EQ(first->call("n_test", "Run"), "waited waited waited to the end");
        std::filesystem::remove(goesOn);
        std::filesystem::remove(begun);
        isRemembered = true;
        while (!std::filesystem::exists(begun)) std::this_thread::yield();
        first.reset();
        std::ofstream(goesOn).put('1');
        other.join();
        TestSession::usual_mode = usual;
        EXPECT_EQ(result, "waited waited waited to the end");
    }
}

// Visitors of a server come and go while others make objects of the same classes. Each class here lies in a file of its own.
TEST(UnloadedCode, LeavesClassesToTheSessionsThatMakeTheirObjects) {
    const Compiled application(
        Compiled::Sources{{"n_base.sru", "global type n_base from NonVisualObject\n   long Number = 7\nend type\n"},
                          {"n_heir.sru", "global type n_heir from n_base\n   string Text\nend type\n"},
                          {"n_test.sru", R"(global type n_test from NonVisualObject
end type
public function long Run ()
   long i, sum
   n_heir heir
   for i = 1 to 50
      heir = create n_heir
      sum += heir.Number
   end for
   return sum
end function
)"}});
    ASSERT_EQ(application.messages, "");
    const int32_t usual = std::exchange(TestSession::usual_mode, mode_deployed);
    std::atomic<int> wrong = 0;
    std::vector<std::thread> visitors;
    for (int i = 0; i < 8; ++i)
        visitors.emplace_back([&] {
            onNearStack([&] {
                for (int visit = 0; visit < 500; ++visit)
                    wrong += Compiled(Compiled::already, application.library()).call("n_test", "Run") != "350";
            });
        });
    for (std::thread& visitor : visitors) visitor.join();
    TestSession::usual_mode = usual;
    EXPECT_EQ(wrong, 0);
}

}   // namespace
