// What scripts ask of a transaction server when there is none.

#include "../compiler/fixture.h"
#include "appserver/transactions/hosting_server.h"

namespace {

struct Case {
    const char* name;
    const char* body;
    const char* result;
};

const Case cases[] = {
    {"Votes",
     "TransactionServer t\n GetService(\"TransactionServer\", t)\n"
     " return string(t.WhichServer()) + string(t.SetComplete()) + string(t.SetAbort()) + string(t.EnableCommit())"
     " + string(t.DisableCommit()) + string(t.IsInTxn()) + string(t.IsTxnAborted())",
     "0-1-1-1-1falsetrue"},
    {"Callers",
     "TransactionServer t\n string none\n GetService(\"TransactionServer\", t)\n SetNull(none)\n"
     " return string(t.IsSecurityEnabled()) + string(t.ImpersonateClient()) + string(t.RevertToSelf())"
     " + string(t.IsImpersonating()) + string(t.IsCallerInRole(\"clerk\")) + string(IsNull(t.IsCallerInRole(none)))",
     "false-1-1falsefalsetrue"},
    {"Components",
     "TransactionServer t\n n_test other\n string none\n GetService(\"TransactionServer\", t)\n SetNull(none)\n"
     " return string(t.Lookup(other)) + string(t.Lookup(other, \"Sales/Cart\")) + string(IsNull(t.Lookup(other, none)))"
     " + string(t.CreateInstance(other, \"Sales/Cart\")) + string(IsValid(other))",
     "-1-1true-1false"},
    {"Log", "ErrorLogging l\n GetService(\"ErrorLogging\", l)\n l.LogReport(\"sold\")\n return l.LogCreate()", "0"},
    {"Current",
     "CORBACurrent c\n Connection n\n GetService(\"CORBACurrent\", c)\n n = create Connection\n"
     " return string(c.Init()) + string(c.Init(n)) + string(c.Init(\"iiop://127.0.0.1:1\"))"
     " + string(c.Init(Fill(\"x\", 493))) + \" \" + string(c.BeginTransaction()) + string(c.CommitTransaction(1))"
     " + string(c.RollbackTransaction()) + string(c.RollbackOnly()) + string(c.GetStatus()) + c.GetTransactionName()"
     " + string(c.SetTimeout(5)) + string(c.SuspendTransaction()) + string(c.ResumeTransaction(0))",
     "-2-2-5-3 false-1-1-1-1false0-1"},
    {"ComponentServers", "OleTransaction t\n t = create OleTransaction\n return string(t.Commit()) + string(t.Abort())",
     "-1-1"},
};

class OutsideAServer : public testing::TestWithParam<Case> {};

TEST_P(OutsideAServer, HasFixedAnswers) {
    Compiled application({{"n_test.sru", std::string("global type n_test from NonVisualObject\nend type\n"
                                                     "public function any Run ()\n") +
                                             GetParam().body + "\nend function\n"}});
    ASSERT_EQ(application.messages, "");
    EXPECT_EQ(application.call("n_test", "run"), GetParam().result);
}

INSTANTIATE_TEST_SUITE_P(All, OutsideAServer, testing::ValuesIn(cases),
                         [](const auto& info) { return info.param.name; });

// The other kind of server, COM+. It is found by its module.
TEST(InAComponentServer, VotesGoToTheContext) {
    const HMODULE server = LoadLibraryA(PROGRAMS "/in_place/comsvcs.dll");
    ASSERT_TRUE(server);
    KZROI_TxnServerFigureOutWhich();
    auto* told = reinterpret_cast<const char* (*)()>(GetProcAddress(server, "whatWasTold"));
    Compiled application(
        Compiled::Sources{{"n_test.sru",
                           "global type n_test from NonVisualObject\nend type\n"
                           "public function any Run ()\n TransactionServer t\n OleObject other\n"
                           " GetService(\"TransactionServer\", t)\n"
                           " return string(t.WhichServer()) + string(t.SetComplete()) + string(t.SetAbort())"
                           " + string(t.EnableCommit()) + string(t.DisableCommit()) + string(t.IsInTxn())"
                           " + string(t.IsTxnAborted()) + string(t.IsSecurityEnabled())"
                           " + string(t.IsCallerInRole(\"Kassierer Łódź\")) + string(t.IsCallerInRole(\"x\"))"
                           " + string(t.Lookup(other)) + string(t.CreateInstance(other, \"No.Such\"))"
                           "\nend function\n"}});
    ASSERT_EQ(application.messages, "");
    EXPECT_EQ(application.call("n_test", "run"), "21111truetruetruetruefalse-1-1");
    EXPECT_NE(std::string(told()).find("complete released abort released enable released disable released "),
              std::string::npos)
        << told();
}

}   // namespace
