// Scripts that answer the questions of secured connections.

#include <gtest/gtest.h>

#include "../compiler/fixture.h"
#include "appserver/security/script_callbacks.h"
#include "fixture.h"
#include "sessions/dispatch.h"
#include "sessions/process_manager.h"

using namespace secured;

namespace {

// Compiles small script classes that answer the questions of a connection about trust, certificate
// and PIN, and checks how calls end with each answer. The sources are put together as text:
// client() gives a caller for one address, and answers() a class with three function bodies pasted
// in. A script names its answering class through SetGlobalProperty, and a registration then stands
// in the property userData. These properties outlive a single application, so two tests empty
// userData before they rely on its state.
const char probe[] = R"(global type probe from NonVisualObject
end type
external prototypes
   function string notes () rpcfunc alias for "notes"
end prototypes
)";
// Gives a script a typed view of the session, which otherwise arrives as a plain CORBAObject.
const char session_info[] = R"(global type sslinfo from NonVisualObject
end type
external prototypes
   function string getProperty (string name) rpcfunc alias for "getProperty"
end prototypes
)";
// Inherits each answer and defines none. It ends after "end type", so answers() can append
// functions to it.
const char silent[] = R"(global type answers from SSLCallbackBase
end type
)";

// Calls the probe at that address.
std::string client(const std::string& address) {
    // The address is pasted between the two halves of the script, inside its quotes. The result
    // tells how far the script came: "not set", "no object", "refused" or "called".
    return R"(global type n_client from NonVisualObject
end type
public function string f ()
   SSLProvider settings
   ObjectRequestBroker broker
   probe p
   GetService("SSLProvider", settings)
   if settings.SetGlobalProperty("CallbackImpl", "answers") <> 0 then return "not set"
   broker = create ObjectRequestBroker
   broker.Init("")
   if broker.StringToObject(")" +
           address + R"(", p) <> 0 then return "no object"
   try
      return "called" + p.notes()
   catch (CORBASystemError e)
      return "refused"
   end try
end function
)";
}

std::string answers(const std::string& trust, const std::string& label, const std::string& pin) {
    // The parentheses make a std::string first, because two character arrays can't be added. The
    // bodies go in as they are, so one with several lines brings its own indentation.
    return silent + ("public function long TrustVerify (CORBAObject session, long reason)\n   " + trust) +
           "\nend function\npublic function string GetCertificateLabel (CORBAObject session, string labels[])\n   " +
           label + "\nend function\npublic function string GetPin (CORBAObject session, boolean flag)\n   " + pin +
           "\nend function\n";
}

}   // namespace

TEST(SecuredScripts, AnswerQuestions) {
    const TestCertificates certificates;
    certificates.authority("stranger");
    // Issued by a stranger, so that trust is asked about. The server below also demands a
    // certificate, which brings the questions of label and PIN.
    certificates.issue("server", "DNS:localhost", 30, "", "stranger");
    certificates.issue("anna", "DNS:anna", 30, "4711");
    setProperty("CAFile", certificates.file("ca"));
    setProperty("Certificates", certificates.folderOf({"anna"}));

    // Answers that lead to a connection. Most cases below replace one of them, so the result can
    // be put down to that one.
    const std::string trust = "return 1", label = "return labels[1]", pin = "return \"4711\"",
                      looks =
                          "sslinfo info\n   session._narrow(info, \"KtxSecurity/SSLSessionInfo\")\n"
                          "   if reason = 1 and info.getProperty(\"host\") = \"localhost\" then return 1\n   return 2";
    // The first case gives a wrong PIN at first and the right one once the flag says so. The
    // others refuse, divide by an n that is 0, throw, name a label that wasn't offered, or give a
    // PIN that stays wrong or is null. The last class answers nothing at all.
    const struct {
        std::string answers, result;
    } cases[] = {
        {answers(looks, label, "if flag then return \"4711\"\n   return \"0815\""), "called"},
        {answers("return 2", label, pin), "refused"},
        {answers("long n\n   return 1 / n", label, pin), "refused"},
        {answers("throw (create ApplicationException)", label, pin), "refused"},
        {answers(trust, "return \"other\"", pin), "refused"},
        {answers(trust, label, "return \"0815\""), "refused"},
        {answers(trust, label, "string s\n   SetNull(s)\n   return s"), "refused"},
        {answers(trust, label, "throw (create ApplicationException)"), "refused"},
        {silent, "refused"},
    };
    for (const auto& each : cases) {
        const OtherProcess server(serving(certificates, "server", {.authority = "ca"}));
        // The address is compiled into the client, so the server has to run before the application
        // is made.
        Compiled application({{"sslinfo.srx", session_info},
                              {"probe.srx", probe},
                              {"answers.sru", each.answers},
                              {"n_client.sru", client("iiops://localhost:" + portOf(server) + "/Probe")}});
        ASSERT_EQ(application.messages, "");
        EXPECT_EQ(application.call("n_client", "f"), each.result) << each.answers;
    }
}

// Another thread makes the connection. The questions come to the session that has the answers, on its own thread; and to nobody when it
// has ended.
TEST(SecuredScripts, AnswerOnTheirOwnThread) {
    const TestCertificates certificates;
    certificates.authority("stranger");
    certificates.issue("server", "DNS:localhost", 30, "", "stranger");
    setProperty("CAFile", certificates.file("ca"));
    const OtherProcess server(serving(certificates, "server"));
    const std::string address = "iiops://localhost:" + portOf(server) + "/Probe";
    // Set by the other thread. It stays at -1 until the call has ended, which ends the loop below.
    std::atomic<int32_t> status = -1;
    {
        // The enclosing block ends this application, and its session with it, before the second
        // server is called.
        Compiled application({{"answers.sru", answers("return 1", "return \"\"", "return \"\"")},
                              {"n_client.sru", R"(global type n_client from NonVisualObject
end type
public function long f ()
   SSLProvider p
   GetService("SSLProvider", p)
   return p.SetGlobalProperty("callbackimpl", "answers")
end function
)"}});
        ASSERT_EQ(application.messages, "");
        ASSERT_TRUE(ob_register_runtime_thread(application.session()));
        ASSERT_EQ(application.call("n_client", "f"), "0");
        // The call waits for an answer that this thread has to give. If this one went straight to
        // join(), both would wait forever, so it handles messages until the status is there.
        std::thread other([&] { status = call(address); });
        int32_t more = 0;
        while (status == -1) ob_execute_single_message(application.session(), 0, 0, &more);
        other.join();
        EXPECT_EQ(status, corv_ok);

        setProperty("callbackImpl", "");   // ends the component, and that takes the class's registration away
        const KtxSecurity::SSLServiceProvider provider(corvane::Broker().find("SSLServiceProvider"));
        EXPECT_STREQ(provider.getGlobalProperty("userData")[0].get(), "kzsslcbimpl::dtor");
        // Registers the class again, so that the session ends with its registration in place.
        ASSERT_EQ(application.call("n_client", "f"), "0");
    }
    // Another server, so that the trust given to the first doesn't count. The question finds
    // nobody, and the call is refused.
    const OtherProcess second(serving(certificates, "server"));
    EXPECT_TRUE(isRefused(call("iiops://localhost:" + portOf(second) + "/Probe")));
}

TEST(SecuredScripts, FailInOneOfTwoWays) {
    // Two of the answers throw, and the third gives a PIN of twelve characters.
    Compiled application({{"answers.sru", answers("throw (create ApplicationException)",
                                                  "throw (create ApplicationException)", "return \"123456789012\"")},
                          {"silent.sru", std::string(silent).replace(12, 7, "silent")},
                          {"n_client.sru", R"(global type n_client from NonVisualObject
end type
public function long f ()
   SSLProvider p
   GetService("SSLProvider", p)
   return p.SetGlobalProperty("callbackimpl", "answers")
end function
public function long g ()
   SSLProvider p
   GetService("SSLProvider", p)
   return p.SetGlobalProperty("callbackimpl", "silent")
end function
)"}});
    ASSERT_EQ(application.messages, "");
    // Stands in the place of the session. The scripts of this test never look at it, so any object
    // will do.
    const KtxSecurity::SSLSessionInfo any(corvane::Broker().find("SSLServiceProvider"));
    KtxSecurity::OctetSeq pin;
    setProperty("userData", "");
    EXPECT_THROW(corvane::getPin(any, false, pin), KtxSecurity::UserAbortedException);   // nobody is there
    // With nobody to ask, the question of trust gets a 2, which refuses, where the others throw.
    EXPECT_EQ(corvane::trustVerify(any, 1), 2);

    ASSERT_EQ(application.call("n_client", "f"), "0");
    corvane::getPin(any, false, pin);
    EXPECT_EQ(std::string(pin.begin(), pin.end()), "123456789012");
    // What a script throws arrives as an abort by the user, whatever it threw.
    EXPECT_THROW(corvane::getCertificateLabel(any, {}), KtxSecurity::UserAbortedException);
    EXPECT_THROW(corvane::trustVerify(any, 1), KtxSecurity::UserAbortedException);

    // The second way: a question that the class doesn't define ends in a system exception with a
    // code of its own.
    ASSERT_EQ(application.call("n_client", "g"), "0");
    try {
        corvane::getCredentialAttribute(any, 1, {"a"});
        FAIL() << "no exception";
    } catch (const CORBA::SystemException& exception) {
        EXPECT_EQ(exception.code, corv_no_implement);
    }
    // Neither way may leave an exception behind in the session, where it would disturb the next
    // call.
    EXPECT_FALSE(application.session()->exception);
}

TEST(SecuredScripts, SetAndReadWhatHoldsForAllConnections) {
    // Takes away what an earlier test may have registered, since the script first expects to find
    // nothing.
    setProperty("userData", "");
    Compiled application({{"answers.sru", silent}, {"n_client.sru", R"(global type n_client from NonVisualObject
end type
public function string f ()
   SSLProvider p
   string v[], t, none
   GetService("SSLProvider", p)
   t = String(p.SetGlobalProperty("CAFile", "/nothing")) + String(p.SetGlobalProperty("colour", "red"))
   t += String(p.GetGlobalProperty("colour", v)) + String(p.SetGlobalProperty("callbackimpl", "n_client"))
   t += String(p.GetGlobalProperty("userData", v)) + String(UpperBound(v))
   t += " " + String(p.SetGlobalProperty("callbackimpl", "answers"))
   t += String(p.GetGlobalProperty("userData", v)) + Left(v[1], 10) + String(Len(v[1]))
   t += " " + String(p.GetGlobalProperty("CALLBACKIMPL", v)) + v[1] + " "
   SetNull(none)
   if IsNull(p.SetGlobalProperty("CAFile", none)) then t += "null"
   return t
end function
)"}});
    ASSERT_EQ(application.messages, "");
    // In order: a file that isn't there (-3), an unknown name set and read (-1, -1), a class that
    // is no SSLCallbackBase (-3), and userData while empty (-3, with 0 items). Then the class is
    // accepted (0) and userData read (0), with a text of 18 characters that begins with
    // "KZ80SSLCB:". The component is found under a name in capitals, and a null argument gives
    // null.
    EXPECT_EQ(application.call("n_client", "f"),
              "-3-1-1-3-30 00KZ80SSLCB:18 0rari80.dll/kzsslcbpkg/kzsslcbpseudocomp null");
}
