// Components of a server that work with two databases, and clients that begin transactions themselves.

#include <algorithm>
#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include "../corvane_server/fixture.h"
#include "appserver/client_library/stub_call.h"
#include "appserver/transactions/transaction_number.h"
#include "login.h"

namespace {

constexpr const char* till = R"(global type till from NonVisualObject
end type
private function Transaction Connected (string place)
   Transaction t
   t = create Transaction
   t.DBMS = "ODBC"
   t.DBParm = "ConnectString='" + place + "'"
   connect using t;
   return t
end function
// Puts an item into each database, and then does what is asked for.
public function string Sell (string first, string second, long owner, string deed)
   Transaction t
   TransactionServer server
   CORBACurrent current
   othertill other
   tillhome home
   string places[], log
   long i
   places[1] = first
   places[2] = second
   GetService("TransactionServer", server)
   if deed = "begin" or deed = "begin and end" then
      GetService("CORBACurrent", current)
      log = String(current.Init()) + String(current.BeginTransaction())
   end if
   for i = 1 to 2
      t = Connected(places[i])
      insert into item values (1, :owner) using t;
      log += String(t.StatusCode)
      if deed = "roll back" and i = 2 then
         rollback using t;
      else
         commit using t;
      end if
      disconnect using t;
   end for
   case deed
   when "begin and end"
      log += String(current.CommitTransaction(1))
   when "ask"
      log = String(server.WhichServer()) + String(server.IsSecurityEnabled()) + String(server.IsCallerInRole("cashier")) + String(server.IsCallerInRole("boss")) + String(server.Lookup(home)) + ClassName(home)
   when "fail"
      i = i / (i - i)
   when "throw"
      soldout told
      told = create soldout
      throw told
   when "it waits", "it waits again"
      ErrorLogging logging
      GetService("ErrorLogging", logging)
      logging.LogReport(deed)
      Sleep(30)
   when "sell more", "sell and fail"
      server.CreateInstance(other, "Sales/Till")
      if deed = "sell more" then deed = "" else deed = "roll back"
      log += other.Sell(first, second, owner, deed)
   end case
   return log + String(server.IsInTxn())
end function
)";
constexpr const char* proxy =
    " from NonVisualObject\nend type\nforward prototypes\npublic:\n"
    "   function string Sell (string first, string second, long owner, string deed)\nend prototypes\n";

const std::string& compiledTill() {
    static Compiled* const made =
        new Compiled({{"shop.sra", "global type shop from Application\nend type\n"},
                      {"othertill.srx", std::string("global type othertill") + proxy},
                      {"soldout.sru", "global type soldout from ApplicationException\nend type\n"},
                      {"tillhome.sru", "global type tillhome from NonVisualObject\nend type\n"},
                      {"till.sru", till}});
    EXPECT_EQ(made->messages, "");
    return made->library();
}

class ServerTransactions : public testing::Test {
protected:
    ServerTransactions() {
        for (const auto& [name, more] : {std::pair{"Till", "transaction=required\n"}, {"FreeTill", ""}}) {
            const std::string component = "Repository/Component/Sales/" + std::string(name);
            std::filesystem::create_directories(server.folder + "/" + component + "/C3");
            std::filesystem::copy_file(compiledTill(), server.folder + "/" + component + "/C3/till.kzl");
            server.write(component + "/properties",
                         std::string("class=till\nappname=shop\nlibrarylist=$till.kzl\ncookie=3\n") + more);
        }
        for (const std::string& database : {first, second}) {
            Login login(database);
            login.makeTables();
            login.run("insert into owner values (1)");
        }
    }

    // A client with two components, `c` and `free`, and `current`, which has found the server.
    std::string run(const std::string& body) {
        const std::string place = "127.0.0.1:" + std::to_string(server.port);
        const Compiled::Sources sources{
            {"till.srx", std::string("global type till") + proxy},
            {"soldout.sru", "global type soldout from ApplicationException\nend type\n"},
            {"n_client.sru",
             "global type n_client from NonVisualObject\npublic:\n   Connection server\n   till c\n   till free\n"
             "   CORBACurrent current\nend type\n"
             "public function string Sell (till which, long owner, string deed)\n   try\n"
             "      return which.Sell(\"" +
                 first + "\", \"" + second +
                 "\", owner, deed)\n"
                 "   catch (CORBATransactionRolledback e)\n      return \"rolled back\"\n"
                 "   catch (CORBAInvalidTransaction s)\n      return \"too late\"\n"
                 "   catch (soldout o)\n      return \"all is sold\"\n   catch (RuntimeError r)\n      return "
                 "Left(r.GetText(), 14)\n   end try\nend function\n"
                 "public function string Run ()\n   server = create Connection\n   server.DriverName = \"corvane\"\n"
                 "   server.Location = \"" +
                 place +
                 "\"\n   server.UserId = \"till\"\n"
                 "   server.Password = \"till's secret\"\n   server.ApplicationName = \"Sales\"\n"
                 "   if server.ConnectToRemote() <> 0 then return server.ErrorText\n"
                 "   if server.CreateInstance(c, \"Sales/Till\") <> 0 then return server.ErrorText\n"
                 "   if server.CreateInstance(free, \"Sales/FreeTill\") <> 0 then return server.ErrorText\n"
                 "   GetService(\"CORBACurrent\", current)\n"
                 "   if current.Init(\"iiop://" +
                 place + "\") <> 0 then return \"no current\"\n" + body + "\nend function\n"}};
        Compiled client(sources);
        EXPECT_EQ(client.messages, "");
        return client.call("n_client", "run");
    }
    std::string items() { return std::to_string(Login(first).items()) + " " + std::to_string(Login(second).items()); }

    Server server;
    const std::string first = fileDatabase(server.folder + "/first.db"),
                      second = secondDatabase(server.folder + "/second.db");
};

TEST_F(ServerTransactions, EndWithTheCallThatRequiresOne) {
    const struct {
        const char *call, *result, *items;
    } cases[] = {
        {"c, 1, \"\"", "00true", "1 1"},
        {"c, 1, \"roll back\"", "00true", "1 1"},
        {"c, 1, \"fail\"", "Divide by zero", "1 1"},
        {"c, 1, \"throw\"", "all is sold", "2 2"},   // that says nothing against it
        {"c, 77, \"\"", "rolled back", "2 2"},       // the owner isn't there, as the commit finds out
        {"c, 1, \"sell more\"", "0000truetrue", "4 4"},
        {"c, 1, \"sell and fail\"", "rolled back", "4 4"},   // the other component has forbidden what this one wants
        {"free, 1, \"\"", "00false", "5 5"},
        {"free, 1, \"roll back\"", "00false", "6 5"},   // outside a transaction databases work as ever
        {"free, 1, \"begin and end\"", "0true000false", "7 6"},
        {"free, 1, \"begin\"", "rolled back", "7 6"},   // nobody could ever end it
        {"c, 1, \"ask\"", "1truetruefalse0tillhometrue", "8 7"},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(run("return Sell(" + std::string(one.call) + ")"), one.result) << one.call << server.log();
        EXPECT_EQ(items(), one.items) << one.call;
    }
    EXPECT_EQ(server.log().find("PWD"), std::string::npos);
}

TEST_F(ServerTransactions, AreBegunByClients) {
    const struct {
        const char *body, *result, *items;
    } cases[] = {
        {"string s\n s = String(current.GetStatus()) + String(current.BeginTransaction()) + "
         "String(current.GetStatus())\n"
         " s += Sell(c, 1, \"\") + Sell(free, 1, \"\")\n"
         " return s + String(current.CommitTransaction(1)) + String(current.GetStatus()) + Sell(c, 77, \"\")",
         "7true100true00true07rolled back", "2 2"},
        {"current.BeginTransaction()\n Sell(free, 1, \"\")\n return String(current.BeginTransaction()) + "
         "String(current.RollbackTransaction()) + String(current.RollbackTransaction()) + "
         "String(current.CommitTransaction(1))",
         "false0-2-2", "2 2"},
        {"current.BeginTransaction()\n Sell(free, 1, \"roll back\")\n return String(current.GetStatus()) + "
         "String(current.CommitTransaction(1)) + String(current.GetStatus())",
         "2-17", "2 2"},
        {"current.BeginTransaction()\n Sell(c, 1, \"fail\")\n return String(current.RollbackOnly()) + "
         "String(current.CommitTransaction(1))",
         "0-1", "2 2"},
        // What is laid aside doesn't hold up others, and is taken up again.
        {"unsignedlong handle\n string s\n current.BeginTransaction()\n s = String(Len(current.GetTransactionName()))\n"
         " handle = current.SuspendTransaction()\n s += Sell(free, 1, \"\")\n"
         " s += String(current.ResumeTransaction(handle + 1)) + String(current.ResumeTransaction(handle))\n"
         " s += Sell(free, 1, \"\") + String(current.RollbackTransaction())\n"
         " return s + String(current.ResumeTransaction(handle))",
         "1200false-1000true0-1", "3 3"},
        // A connection tells where its server is.
        {"string s\n s = String(current.Init(server)) + String(current.BeginTransaction()) + Sell(free, 1, \"\")\n"
         " s += String(current.RollbackTransaction())\n server.DisconnectRemote()\n"
         " return s + String(current.Init(server))",
         "0true00true0-2", "3 3"},
        // Time ends what nobody does.
        {"current.SetTimeout(1)\n current.BeginTransaction()\n Sell(free, 1, \"\")\n Sleep(4)\n"
         " return String(current.GetStatus()) + Sell(free, 1, \"\") + String(current.CommitTransaction(1))",
         "7too late-2", "3 3"},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(run(one.body), one.result) << one.body << server.log();
        EXPECT_EQ(items(), one.items) << one.body;
    }
}

// Nobody is told that all was rolled back, or that all is well.
TEST_F(ServerTransactions, MayEndInParts) {
    if (std::getenv("VELMORANDINE_SERVER")) GTEST_SKIP() << "that one says before what it can't do";
    Login(second).run("delete from owner");
    EXPECT_EQ(run("current.BeginTransaction()\n Sell(free, 1, \"\")\n return String(current.CommitTransaction(1)) + "
                  "String(current.GetStatus())"),
              "-57");
    EXPECT_EQ(run("try\n c.Sell(\"" + first + "\", \"" + second +
                  "\", 1, \"\")\n catch (CORBAUnknown e)\n return \"nobody knows\"\n end try\n return \"done\""),
              "nobody knows");
    EXPECT_EQ(items(), "2 0");
    EXPECT_NE(server.log().find("Committed: SQLite " + server.folder + "/first.db. Rolled back: SQLite " +
                                server.folder + "/second.db."),
              std::string::npos)
        << server.log();
}

// The client's own transaction, too: what it calls afterwards belongs to none.
TEST_F(ServerTransactions, EndWithTheServer) {
    const struct {
        const char *begin, *deed, *items;
    } cases[] = {{"", "it waits", "1 1"}, {"current.BeginTransaction()\n ", "it waits again", "2 2"}};
    for (const auto& one : cases) {
        std::string later;
        std::thread client([&] {
            later = run(std::string(one.begin) + "Sell(c, 1, \"" + one.deed +
                        "\")\n current.CommitTransaction(1)\n server.DisconnectRemote()\n"
                        " while server.ConnectToRemote() <> 0\n  Sleep(0.1)\n end while\n"
                        " server.CreateInstance(free, \"Sales/FreeTill\")\n return Sell(free, 1, \"\")");
        });
        EXPECT_TRUE(server.logs(one.deed));
        kill(server.worker(), SIGKILL);
        client.join();
        EXPECT_EQ(later, "00false") << one.begin;
        EXPECT_EQ(items(), one.items) << one.begin;
    }
}

// Who isn't logged in can't begin any. Those of clients that do nothing with them give way to others.
TEST_F(ServerTransactions, OfStrangersGiveWay) {
    using corvane::StubCall;
    int32_t status;
    CorvORB* broker = corvane::library().new_CorvORB(&status, 0, nullptr);
    corvane::Reference current(corvane::library().CorvORB_string_to_object(
        &status, broker, ("iiop://127.0.0.1:" + std::to_string(server.port) + "/TransactionCurrent").c_str()));
    corvane::library().CorvMemory__free(broker, 1);
    auto* setContext = corvane::functionOfLibrary<decltype(CorvORB_setCallContext)>("CorvORB_setCallContext");
    const auto statusOf = [&](uint16_t number, const char* operation) {
        TransactionNumber transaction;
        transaction.bytes[0] = 1, transaction.bytes[1] = static_cast<uint8_t>(number >> 8);
        transaction.bytes[2] = static_cast<uint8_t>(number);
        const CorvCallContext context = transaction.context();
        setContext(&context);
        StubCall call("Current", operation, current.get());
        call.send();
        uint32_t answer = 99;
        if (!std::strcmp(operation, "get_status")) call->readUnsignedLong(&answer);
        call.finish();
        return answer;
    };
    EXPECT_THROW(statusOf(0, "begin"), CORBA::SystemException);
    corvane::Reference session;
    {
        const corvane::Reference manager(corvane::library().CorvORB_string_to_object(
            &status, nullptr, ("iiop://127.0.0.1:" + std::to_string(server.port)).c_str()));
        StubCall call("Manager", "createSession", manager.get());
        call->writeString("till");
        call->writeString("till's secret");
        call.send();
        call->readObjectRef(session.out());
        call.finish();
    }
    for (uint16_t number = 0; number < 3000; ++number) statusOf(number, "begin");
    EXPECT_EQ(statusOf(0, "get_status"), 6u);
    EXPECT_EQ(statusOf(2999, "get_status"), 0u);
    const CorvCallContext none = {};
    setContext(&none);
}

}   // namespace
