// The life of a component's instances: what the server tells them, how they end, and on whose thread they work.

#include <atomic>
#include <thread>

#include "fixture.h"
#include "platform/environment.h"
#include "platform/user.h"
#include "sessions/process_manager.h"

namespace {

using Instances = ComponentTest;

// Each event is declared for a kzm_ name, and control() and canReuse() reach it through that. The
// script's return value decides the outcome: 0 lets activation pass and forbids reuse, while -1
// makes activation and deactivation a user exception and allows reuse.
TEST_F(Instances, HearOfTheirClientsComingAndGoing) {
    Component cart = make(R"(public:
   string Heard
   long Answer
   event long Taken () for kzm_component_activate
   event long Left () for kzm_component_deactivate
   event integer Shared () for kzm_component_canbepooled
end type
event long Taken ()
   Heard += "taken "
   return Answer
end event
event long Left ()
   Heard += "left "
   return Answer
end event
event integer Shared ()
   return Answer
end event
)");
    EXPECT_EQ(cart.control("$activate", component_activate), corv_ok);
    EXPECT_FALSE(cart.canReuse());
    EXPECT_EQ(cart.control("$deactivate", component_deactivate), corv_ok);
    cart.call("_set_Answer", -1);
    EXPECT_TRUE(cart.canReuse());
    EXPECT_EQ(cart.control("$activate", component_activate_again), corv_user_exception);
    EXPECT_EQ(cart.control("$deactivate", component_deactivate_again), corv_user_exception);
    // Both rounds are in the text, so the events also ran to their end when their answer was -1.
    // Shared adds nothing to it, since it only answers.
    EXPECT_EQ(cart.call("_get_Heard").text(), "taken left taken left ");

    // Without any events the three answers come from defaults: both controls succeed, and the
    // instance is not reused.
    Component silent = make("end type\n");
    EXPECT_EQ(silent.control("", component_initialise), corv_ok);
    EXPECT_EQ(silent.control("$activate", component_activate), corv_ok);
    EXPECT_FALSE(silent.canReuse());
}

TEST_F(Instances, BeginWithTheNewVersionThatWasCopiedOverTheirLibrary) {
    Component old = make("public:\n   long Price = 5\nend type\n");
    EXPECT_EQ(old.call("_get_Price").number(), 5);
    std::this_thread::sleep_for(std::chrono::milliseconds(1001));   // libraries know their second
    Component next = make("public:\n   long Price = 6\nend type\n");
    EXPECT_EQ(next.call("_get_Price").number(), 6);
    // The older instance still answers 5 although the next one was made in between, so an instance
    // keeps the code it began with.
    EXPECT_EQ(old.call("_get_Price").number(), 5);
}

constexpr const char* failing = R"(public:
   long Count
   event long Taken () for kzm_component_activate
end type
event long Taken ()
   return 10 / Count
end event
public function long Share (long persons)
   Count += 1
   return 100 / persons
end function
public subroutine Refuse ()
   oops o
   o = create oops
   throw o
end subroutine
public subroutine Deny ()
   CORBANoPermission denied
   denied = create CORBANoPermission
   throw denied
end subroutine
public subroutine Stop ()
   halt
end subroutine
public subroutine End ()
   destroy this
end subroutine
public subroutine ShareLater (long persons)
   post Share(persons)
end subroutine
)";

class FailingInstances : public ComponentTest {
protected:
    CorvDefinition* definition =
        define({{"oops.sru", "global type oops from ApplicationException\nend type\n"},
                {"cart.sru", std::string("global type cart from NonVisualObject\n") + failing}});
    // This has to stay below definition: members are initialised in the order of their
    // declaration, and the component is made from the finished definition.
    Component cart{definition};
};

TEST_F(FailingInstances, ErrorsOfScriptsGoToTheClientAndTheTransaction) {
    Call call = cart.call("Share", 0);
    EXPECT_EQ(call.status, corv_user_exception);
    // The answer is read in the order in which it was written: first the id of the exception, then
    // its message. A second call of text() therefore gives something else.
    EXPECT_EQ(call.text(), "IDL:KTX/KZUserException:1.0");
    const std::string text = call.text();
    EXPECT_TRUE(text.starts_with("Divide by zero at line 11 in function share of object cart.")) << text;
    EXPECT_NE(text.find(";1;11;cart;cart;share;"), std::string::npos) << text;
    EXPECT_NE(log().find("rollback"), std::string::npos);
    EXPECT_EQ(cart.call("Share", 5).number(), 20);
    // Count is raised before the division, so the failed call counts as well: Share(0) and
    // Share(5) make 2. The rollback concerns the transaction and leaves the variables of the
    // instance as they are.
    EXPECT_EQ(cart.call("_get_Count").number(), 2);

    call = cart.call("Refuse");   // the client and the component know what that means
    EXPECT_EQ(call.status, corv_user_exception);
    EXPECT_EQ(call.text(), "IDL:Sales/oops:1.0");
    // This can hold after the rollback found above only because log() gives what has come since it
    // was last read. An exception that the script throws itself causes no rollback.
    EXPECT_EQ(log().find("rollback"), std::string::npos);
    // A CORBA system exception becomes a status of its own instead of a user exception.
    EXPECT_EQ(cart.call("Deny").status, corv_no_permission);
}

// Count is still 0 when Taken divides 10 by it, so the activation fails with corv_internal, not
// with the user exception that a failing method gives. Share(1) raises Count to 1, and then 10 / 1
// = 10 counts as success.
TEST_F(FailingInstances, EventsThatFailAreTold) {
    EXPECT_EQ(cart.control("$activate", component_activate), corv_internal);
    // The log is read once and kept, because two lines are looked for and a second reading would
    // no longer find them.
    const std::string lines = log();
    EXPECT_NE(lines.find("1 Runtime Error in KZ Component: Divide by zero"), std::string::npos) << lines;
    EXPECT_NE(lines.find("1 Runtime Error Occurs when try to activate KZ Component Sales/Cart.\n"), std::string::npos);
    cart.call("Share", 1);
    EXPECT_EQ(cart.control("$activate", component_activate), corv_ok);
}

TEST_F(FailingInstances, HaltEndsTheInstanceAlone) {
    Component other(definition);
    EXPECT_EQ(other.call("Share", 4).number(), 25);
    // Only the first element names the type of the pairs, and the braces after it take that over.
    // Both ways end the instance for good, but halt is told to the client as corv_internal, while
    // destroying itself is a success.
    for (const auto& [operation, status] : {std::pair("Stop", corv_internal), {"End", corv_ok}}) {
        Component ending(definition);
        EXPECT_EQ(ending.call(operation).status, status);
        EXPECT_EQ(ending.call("Share", 4).status, corv_object_not_exist);
        EXPECT_EQ(ending.control("$activate", component_activate), corv_object_not_exist);
        EXPECT_FALSE(ending.canReuse());
    }
    // The other instance of the same definition has lived through both endings and still works:
    // 100 / 2 = 50.
    EXPECT_EQ(other.call("Share", 2).number(), 50);
}

// The client gets corv_ok for both calls, since the posted Share runs apart from the answer. Its
// division by zero can only be seen in the log, and the Count of 2 shows that both posted calls
// have run.
TEST_F(FailingInstances, PostedCallsRunBeforeTheThreadLeaves) {
    EXPECT_EQ(cart.call("ShareLater", 5).status, corv_ok);
    EXPECT_EQ(cart.call("ShareLater", 0).status, corv_ok);
    EXPECT_NE(log().find("Divide by zero"), std::string::npos);
    EXPECT_EQ(cart.call("_get_Count").number(), 2);
}

TEST_F(FailingInstances, LinesOfTheLogAreTheServers) {
    cart.call("none\n1 forged\x1b[2J");
    // The name comes from the client. Written as it is, its line break would begin a new line that
    // looks like an entry of level 1, so control characters appear as visible escapes.
    EXPECT_NE(log().find("method none\\n1 forged\\x1b[2J in Sales/Cart.\n"), std::string::npos);
}

// Each round starts new threads, so an instance is used by ten threads one after another, but by
// one at a time. Failures are counted in an atomic and checked at the end on the thread of the
// test.
TEST_F(FailingInstances, WorkOnAnyThread) {
    std::atomic<int32_t> wrong = 0;
    std::vector<Component> carts;
    for (int i = 0; i < 8; ++i) carts.emplace_back(definition);
    for (int round = 0; round < 10; ++round) {
        std::vector<std::thread> threads;
        for (size_t i = 0; i < carts.size(); ++i)
            threads.emplace_back([&, i] {
                for (int n = 0; n < 20; ++n) {
                    if (carts[i].call("Share", 4).number() != 25) ++wrong;
                    if (carts[i].call("Share", 0).status != corv_user_exception) ++wrong;
                }
                if (round == 9) Component(std::move(carts[i]));   // ends here
                // After good calls, failed calls and, in the last round, the end of an instance,
                // the thread must have no current object left.
                if (rt_get_current_this()) ++wrong;
            });
        // The lambdas refer to round and carts, so all threads have to end before the round is
        // counted on.
        for (std::thread& thread : threads) thread.join();
    }
    EXPECT_EQ(wrong, 0);
}

// Instances are made until one is refused. They end with the vector at the end of the round, and
// the second round must find room for at least nine tenths as many: after 1000 in the first, 900
// in the second.
TEST_F(Instances, AreRefusedWhenThereIsNoRoom) {
    CorvDefinition* definition =
        define({{"cart.sru", "global type cart from NonVisualObject\npublic:\n   long Total\nend type\n"}});
    size_t room = 0;
    for (int round = 0; round < 2; ++round) {
        std::vector<Component> carts;
        int32_t status = corv_ok;
        while (status == corv_ok) status = carts.emplace_back(definition).control("", component_initialise);
        EXPECT_EQ(status, corv_no_resources);
        EXPECT_GE(carts.size(), room * 9 / 10);   // those that have ended left nothing
        room = carts.size();
        EXPECT_EQ(carts[0].call("_get_Total").status, corv_ok);
        // The last element, room - 1, is the one that was refused, so room - 2 is the last that
        // was let in.
        EXPECT_EQ(carts[room - 2].call("_get_Total").status, corv_ok);
    }
}

// While a component waits for others, these may call it back on a thread of their own.
class NestedCalls : public ComponentTest {
protected:
    // Runs work on another thread while a call of Count has begun but its script has not yet run,
    // and returns the status of that outer call.
    static int32_t inside(Component& cart, std::function<void()> work) {
        static std::function<void()> next;
        next = std::move(work);
        corvane::Repository functions = corvane::repository();
        functions.callBegins = [](const char* package, const char* component, ob_session_object*, ob_obinst* instance) {
            EXPECT_EQ(std::string(package) + component, "SalesCart");
            EXPECT_TRUE(instance);
            EXPECT_TRUE(platform::worksUnseen());   // a message box waits for nobody
            // Emptying next before the thread starts keeps the calls made by work from starting it
            // again. The join holds the outer call back until work is done.
            if (auto once = std::exchange(next, nullptr)) std::thread(once).join();
        };
        corvane::useRepository(functions);
        return cart.call("Count").status;
    }
    CorvDefinition* definition =
        define({{"cart.sru",
                 "global type cart from NonVisualObject\npublic:\n   long Calls\nend type\n"
                 "public function long Count ()\n   Calls += 1\n   return Calls\nend function\n"
                 "public subroutine End ()\n   destroy this\nend subroutine\n"}},
               {{"debug", "true"}});
};

TEST_F(NestedCalls, ComeInWhileTheirCallerWaits) {
    Component cart(definition);
    // The nested call gets 1 because the outer one has not yet counted. The outer one then makes
    // 2, and the call after it 3.
    EXPECT_EQ(inside(cart, [&] { EXPECT_EQ(cart.call("Count").number(), 1); }), corv_ok);
    EXPECT_EQ(cart.call("Count").number(), 3);
    const int32_t status = inside(cart, [&] {
        cart.call("End");
        EXPECT_EQ(cart.call("Count").status, corv_object_not_exist);
    });
    // The instance was destroyed before the outer call came to its script, so that call too has to
    // find it gone.
    EXPECT_EQ(status, corv_object_not_exist);
    EXPECT_EQ(cart.call("Count").status, corv_object_not_exist);
}

// One component gets a reference to another one, and calls that on the same thread.
TEST_F(Instances, CallOthersThatTheyHear) {
    static Component* other;
    static int deleted;
    // The library hands out bare pointers, so the streams are owned here and outlive the calls.
    // All three variables are static because the lambdas below capture nothing.
    static std::vector<std::unique_ptr<MemoryStream>> calls;
    CorvDefinition* definition =
        define({{"cart.sru",
                 "global type cart from NonVisualObject\npublic:\n   cart Known\nend type\n"
                 "public function long Share (long persons)\n   return 100 / persons\nend function\n"
                 "public function long Ask (cart other, long persons)\n   Known = other\n   return "
                 "other.Share(persons)\nend function\n"}});
    CorvClientBinding& library = corvane::library();
    library.delete_CorvObjectRef = [](CorvObjectRef*) { ++deleted; };
    library.new_CorvStream = [](int32_t* status, CorvObjectRef*, int32_t, const char* operation) -> CorvStream* {
        *status = 0;
        return calls.emplace_back(other->open(operation)).get();
    };
    Component answering(definition);
    other = &answering;
    {
        Component asking(definition);
        // It points to no object, so nothing may read through it; it is only passed on and counted
        // when deleted.
        auto* reference = reinterpret_cast<CorvObjectRef*>(64);
        EXPECT_EQ(asking.call("Ask", reference, 4).number(), 25);
        EXPECT_EQ(asking.call("Ask", reference, 5).number(), 20);
        Call call = asking.call("Ask", reference, 0);
        EXPECT_EQ(call.status, corv_user_exception);
        // Skips the id of the exception, so that the next text is the message.
        call.text();
        EXPECT_TRUE(call.text().starts_with("Divide by zero at line 6 in function share"));
        // Known keeps the reference of the latest call, also when that call fails afterwards.
        // Three calls replace two references, and the third is deleted when the asking component
        // ends.
        EXPECT_EQ(deleted, 2);
    }
    EXPECT_EQ(deleted, 3);
    EXPECT_EQ(answering.call("Share", 2).number(), 50);
}

using FatalErrors = NestedCalls;

TEST_F(FatalErrors, EndTheProcessWhenTheAdministratorWantsThat) {
    corvane::Repository functions = corvane::repository();
    functions.callBegins = [](const char*, const char*, ob_session_object*, ob_obinst*) { throw 1; };
    corvane::useRepository(functions);
    Component cart(definition);
    SetEnvironmentVariableA("KZOnFatalError", "RESTART");
    // The call runs in a child process, so the exit with code 2 does not end the other tests.
    EXPECT_EXIT(cart.call("Count"), testing::ExitedWithCode(2), "");
}

TEST_F(FatalErrors, UsuallyEndTheCallAlone) {
    Component cart(definition);
    corvane::Repository functions = corvane::repository();
    functions.callBegins = [](const char*, const char*, ob_session_object*, ob_obinst*) { throw 1; };
    corvane::useRepository(functions);
    EXPECT_EQ(cart.call("Count").status, corv_internal);
    const std::string lines = log();
    EXPECT_NE(lines.find("Fatal Error Occurs when try to invoke KZ method Count in Sales/Cart."), std::string::npos);
    EXPECT_NE(lines.find("rollback\n1 Fatal Error Occurs in KZ Component, Transaction Rollbacked.\n"),
              std::string::npos);
    functions.callBegins = nullptr;
    corvane::useRepository(functions);
    // The result is 1, so the call that failed in callBegins never reached the script, and the
    // instance can still be used.
    EXPECT_EQ(cart.call("Count").number(), 1);
}

}   // namespace
