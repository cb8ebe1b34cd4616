// Calls through the client library, in both directions, with an object request broker of others at the other end.

#include <thread>

#include <gtest/gtest.h>

#include "probes.h"

using namespace probes;
using corvane::Reference;
using corvane::StubCall;

namespace {

constexpr char utf8[] = "-ORBNativeCodeSet utf-8", latin1[] = "-ORBNativeCodeSet iso8859-1";

// A text that leads to no object gives an empty reference and still the status corv_ok, so callers
// that need the object check the reference. It stays usable after the ORB it came from is freed.
Reference objectOf(const std::string& text) {
    int32_t status = -1;
    CorvORB* orb = corvane::library().new_CorvORB(&status, 0, nullptr);
    EXPECT_EQ(status, corv_ok);
    Reference found(corvane::library().CorvORB_string_to_object(&status, orb, text.c_str()));
    EXPECT_EQ(status, corv_ok);
    corvane::library().CorvMemory__free(orb, 1);
    return found;
}

std::string textOf(StubCall& call) {
    corvane::ReceivedText text;
    call->readString(text.out());
    // The pointer is null when no text was received. Making a std::string from it would be
    // undefined, so a comparison sees "(none)" instead.
    return text.get() ? text.get() : "(none)";
}

std::string repeat(const Reference& probe, const std::string& text, int32_t count) {
    StubCall call("Probe", "repeat", probe.get());
    call->writeString(text.c_str());
    call->writeLong(count);
    call.send();
    // The result has to be taken between send and finish, and it is copied into a string of our
    // own before the call ends.
    std::string result = textOf(call);
    call.finish();
    return result;
}

// The status that a call ends with, as its caller finds it before the end.
int32_t statusOfFailure(const Reference& probe, const char* name) {
    StubCall call("Probe", "fail", probe.get());
    call->writeString(name);
    call.send();
    // send leaves an error in the status, and finish is what turns it into a C++ exception. So
    // finish is left out here and the plain number can be compared.
    return call.stream()->status;
}

// The text must exist in the code set of the probe that is called, because it comes back converted
// twice and is compared byte for byte.
void callsAll(const Reference& probe, const std::string& text) {
    {
        Values values;
        values.i = text;
        // The length is given because the first byte is zero. Without it the string would be empty
        // and the octets would test nothing.
        values.j = std::string("\0\xFF", 2);
        values.k = probe.copy();
        StubCall call("Probe", "echo", probe.get());
        values.write(call.stream());
        call.send();
        // The reply starts with twice the value f, here 2 * 1e300 = 2e300, and the values follow
        // in the order in which they were sent. Reading them in another order would shift all that
        // comes after.
        double result = 0;
        EXPECT_TRUE(call->readDouble(&result));
        Values back;
        back.read(call.stream());
        // A read beyond the end must leave its target alone, which the 5 shows.
        int32_t beyond = 5;
        EXPECT_FALSE(call->readLong(&beyond));   // the reply ends there
        EXPECT_EQ(beyond, 5);
        EXPECT_EQ(call->status, corv_marshal);
        // The failed read was intended. Its status is cleared because finish would otherwise throw
        // it as a system exception.
        call->status = corv_ok;
        call.finish();
        EXPECT_EQ(result, 2e300);
        // The probe answers with a negated, so -7 comes back as 7, and with "!" added to i. The
        // other values return unchanged.
        EXPECT_EQ(back.a, 7);
        EXPECT_EQ(back.b, 65535);
        EXPECT_EQ(back.c, INT32_MIN);
        EXPECT_EQ(back.d, UINT32_MAX);
        EXPECT_EQ(back.e, 0.5f);
        EXPECT_EQ(back.f, 1e300);
        EXPECT_EQ(back.g, 1);
        EXPECT_EQ(back.h, 'Z');
        EXPECT_EQ(back.i, text + "!");
        EXPECT_EQ(back.j, values.j);
        EXPECT_EQ(repeat(back.k, "ab", 2), "abab");   // the reference leads to the same object
    }

    // A message of any size, in both directions.
    for (const int32_t size : {0, 1, 2000, 16384, 65536, 3'000'000})
        EXPECT_EQ(repeat(probe, "x", size), std::string(static_cast<size_t>(size), 'x')) << size;
}

void throwsAllSystemExceptions(const Reference& probe) {
    // The names begin with "CORBA_", and + 6 skips these six characters, since the probe puts them
    // in front again before it compares. The last status, corv_unknown, is also what the probe
    // answers to a name it does not find.
    for (int32_t status = 2; status <= corv_unknown; ++status)
        EXPECT_EQ(statusOfFailure(probe, corvErrorName(status) + 6), status) << corvErrorName(status);
}

void throwsItsException(const Reference& probe, const std::string& why) {
    // A local type is enough to prove that the handler's own exception passes through finish to
    // the caller.
    struct Refused {
        std::string why;
    };
    StubCall call("Probe", "fail", probe.get());
    call->writeString("Refused");
    call.send();
    // A user exception is no failure of send. It waits in the status, with its content as the body
    // of the reply, until finish looks for the handler with the same repository id.
    ASSERT_EQ(call->status, corv_user_exception);
    EXPECT_FALSE(call->hasNoBody);
    try {
        // The first handler has an id that the probe does not send, so running it is a failure.
        // The second gets the text that follows the id in the reply.
        call.finish({{"IDL:Probe/Other:1.0", 0, [](const auto&) { FAIL(); }},
                     {"IDL:Probe/Refused:1.0", 1, [](const auto& texts) { throw Refused{texts[0]}; }}});
        FAIL() << "no exception";
    } catch (const Refused& refused) {
        EXPECT_EQ(refused.why, why);
    }
}

}   // namespace

TEST(Calls, ReachAnotherBroker) {
    const OtherProcess probe([] { serveByTcl(utf8); });
    const Reference object = objectOf(probe.reference);
    ASSERT_TRUE(object);
    // Both answers are needed: a narrow that agreed to whatever it was asked would pass the first
    // check alone.
    EXPECT_TRUE(object.narrow("IDL:Probe:1.0"));
    EXPECT_FALSE(object.narrow("IDL:Other:1.0"));
    callsAll(object, "Łódź");
    throwsItsException(object, "Łódź");

    // A one-way call gets no reply, and "nothing" gets one without content, so both must end with
    // hasNoBody set. OwnProbe has no operation "nothing", which is why only the probe in Tcl is
    // asked for it.
    for (const int32_t isOneWay : {1, 0}) {
        int32_t status = -1;
        CorvStream* call =
            corvane::library().new_CorvStream(&status, object.get(), isOneWay, isOneWay ? "note" : "nothing");
        ASSERT_EQ(status, corv_ok);
        if (isOneWay) call->writeString("noted");
        call->invoke(call);
        EXPECT_EQ(call->status, corv_ok);
        EXPECT_TRUE(call->hasNoBody);
        // These streams are made directly, without a StubCall around them, so they have to be
        // ended by hand.
        call->end(call);
    }
    StubCall notes("Probe", "notes", object.get());
    notes.send();
    EXPECT_EQ(textOf(notes), "noted");
    notes.finish();
}

TEST(Calls, ReachAnotherProcess) {
    // The other process is this same program, started again to run just the disabled test in
    // probes.cpp.
    const OtherProcess probe(serveOwnProbe);
    const Reference object = objectOf(probe.reference);
    callsAll(object, "Łódź");
    throwsItsException(object, "Łódź");
    throwsAllSystemExceptions(object);
    // The broker's buffers have 8 KB, and one that a message fills is followed by an empty piece.
    for (int32_t size = 7800; size <= 8200; size += 4) {
        const std::string text(static_cast<size_t>(size), 'x');
        // The first call makes only the reply long, the second the request as well. The sizes go
        // in steps of 4 past 8192 because the headers take a share of the buffer, so the text that
        // fills it is somewhat shorter.
        EXPECT_EQ(repeat(object, "x", size), text) << size;
        EXPECT_EQ(repeat(object, text, 1), text) << size;
    }

    // The probe lives in another process, so its counters cannot be looked at directly and have to
    // be asked for by a call.
    const auto state = [&] {
        StubCall call("Probe", "state", object.get());
        call.send();
        int32_t done = -1, transaction = -1;
        call->readLong(&done);
        call->readLong(&transaction);
        call.finish();
        return std::pair(done, transaction);
    };
    // Only the first byte of the transaction is set, to 9, and the rest are zero. The context
    // belongs to the thread, so the calls below carry it without being given it.
    const CorvCallContext context = {{9}};
    SERVED(CorvORB_setCallContext)(&context);
    {
        StubCall call("Probe", "other", object.get());
        call.send();
        Reference single;
        call->readObjectRef(single.out());
        call.finish();
        EXPECT_EQ(repeat(single, "x", 2), "xx");
        // While single is alive its server must not have heard that the client is done. The end of
        // this block drops the only reference.
        EXPECT_EQ(state(), std::pair(0, 9));
    }
    // The notice travels apart from the calls, so it may arrive later. This asks up to 100 times
    // with 20 ms between, about two seconds, and the check after it also catches a second notice.
    for (int i = 0; i < 100 && state().first == 0; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_EQ(state(), std::pair(1, 9));
}

TEST(Calls, ConvertTextsForABrokerWithAnotherCodeSet) {
    const OtherProcess probe([] { serveByTcl(latin1); });
    // Latin-1 has the ü but neither Ł nor ź, so the text of the other tests could not come back
    // whole.
    callsAll(objectOf(probe.reference), "Zürich");
}

TEST(Calls, ComeFromAnotherBroker) {
    OwnProbe probe;
    int32_t status = -1;
    char* text = corvane::library().CorvORB_object_to_string(&status, nullptr, probe.reference.get());
    ASSERT_EQ(status, corv_ok);
    std::string arguments = text;
    // The reference comes first and the names follow it, without their prefix as in
    // throwsAllSystemExceptions. The status of the loop hides the outer one, which is no longer
    // needed.
    for (int32_t status = 2; status <= corv_unknown; ++status)
        arguments += std::string(" ") + (corvErrorName(status) + 6);
    EXPECT_EQ(callByTcl(latin1, arguments),
              "result 2e+300\n"
              "values 7 65535 -2147483648 4294967295 0.5 1e+300 1 Z Łódź! 00ff 1\n"
              "IDL:Probe/Refused:1.0 {why Łódź code 7}\n"
              "long 3000000\n"
              "notes one\n");
    // The text belongs to the library's memory and goes back there. The arguments hold a copy of
    // it.
    corvane::library().CorvMemory__free(text, 1);
}

TEST(Calls, WithinAProcessCopyTheirValues) {
    OwnProbe probe;
    callsAll(probe.reference, "Łódź");
    throwsItsException(probe.reference, "Łódź");
    throwsAllSystemExceptions(probe.reference);
    try {
        StubCall call("Probe", "unknown", probe.reference.get());
        call.send();
        // An operation that the probe does not know ends with corv_bad_operation, and finish
        // throws it.
        call.finish();
        FAIL() << "no exception";
    } catch (const CORBA::SystemException& exception) {
        EXPECT_STREQ(exception.name, "CORBA::BAD_OPERATION");
        EXPECT_EQ(exception.code, corv_bad_operation);
    }
}

TEST(Calls, CarryTheTransactionOfTheirThread) {
    OwnProbe probe;
    CorvCallContext context = {{1, 2, 3}}, after = {};
    SERVED(CorvORB_setCallContext)(&context);
    repeat(probe.reference, "x", 1);
    // The probe stores the context it finds during each call, and as it lives in this process the
    // test can compare it directly.
    EXPECT_EQ(std::memcmp(&probe.context, &context, sizeof context), 0);
    SERVED(CorvORB_getCallContext)(&after);
    // Serving a call in the same process must leave the caller's own context as it was.
    EXPECT_EQ(std::memcmp(&after, &context, sizeof context), 0);
    // A new thread starts without a transaction, so the probe now sees 0 where it saw 1. The join
    // makes sure that the call is over before the probe is looked at.
    std::thread([&] { repeat(probe.reference, "x", 1); }).join();
    EXPECT_EQ(probe.context.transaction[0], 0);
}

TEST(Calls, FailWhenNobodyListens) {
    const Reference object = objectOf("iiop://127.0.0.1:1");
    // Making a reference from an address connects to nobody, so it succeeds. The failure comes
    // with narrow, which has to ask the server.
    ASSERT_TRUE(object);
    try {
        object.narrow("IDL:Probe:1.0");
        FAIL() << "no exception";
    } catch (const CORBA::SystemException& exception) {
        // Which of the two codes comes depends on how the connection fails, so both are accepted.
        EXPECT_TRUE(exception.code == corv_comm_failure || exception.code == corv_transient) << exception.name;
    }
    EXPECT_FALSE(objectOf("NobodyKnowsThis"));
}

TEST(References, TellTheServerWhenItsOnlyClientIsDone) {
    OwnProbe probe(nullptr, true), other;
    const auto received = [&] {
        StubCall call("Probe", "self", probe.reference.get());
        call.send();
        Reference object;
        call->readObjectRef(object.out());
        call.finish();
        return object;
    };
    {
        // Two references were received and one was copied here, all for one object. The server may
        // be told once, after the last of the three has gone, and not once for each.
        const Reference first = received(), second = received(), third = first.copy();
        EXPECT_EQ(probe.done, 0);
    }
    EXPECT_EQ(probe.done, 1);

    // Nobody knows who has it once it was handed on.
    OwnProbe shared(nullptr, true);
    {
        StubCall call("Probe", "self", shared.reference.get());
        call.send();
        Values values;
        call->readObjectRef(values.k.out());
        call.finish();
        // Writing the reference as an argument is what hands it on. From then on the end of our
        // own copies proves nothing, so done has to stay 0 after the block.
        StubCall handOn("Probe", "echo", other.reference.get());
        values.write(handOn.stream());
        handOn.send();
        handOn.finish();
    }
    EXPECT_EQ(shared.done, 0);
}

TEST(References, OfObjectsThatWentLeadNowhere) {
    OwnProbe probe;
    EXPECT_EQ(repeat(probe.reference, "x", 1), "x");
    // The reference outlives the object on purpose. As gone is set afterwards, the destructor of
    // the probe does not remove it a second time.
    SERVED(CorvServer_removeObject)(&probe);
    EXPECT_EQ(probe.gone, 1);
    EXPECT_EQ(statusOfFailure(probe.reference, "UNKNOWN"), corv_object_not_exist);
}

TEST(References, NameTheServerItself) {
    OwnProbe manager("SessionManager");
    // Host 0 and port 0 without a name lead to the object that this process's own server has under
    // "SessionManager".
    EXPECT_EQ(repeat(objectOf("iiop://0:0"), "x", 3), "xxx");
}
