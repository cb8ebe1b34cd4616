// The server as its clients and its administrator meet it: calls through another broker, and the process from its start to its end.

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <thread>

#include "fixture.h"

namespace {

const std::string cart = "cart till \"till's secret\"";

std::chrono::duration<double> timeOf(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::steady_clock::now() - start;
}

}   // namespace

TEST(ApplicationServer, RunsComponentsForItsClients) {
    const Server server;
    EXPECT_EQ(server.tell("set a [" + cart + "]; set b [" + cart + " sales/cart]\n" + R"(
        puts "[$a Add 2] [$a Add 3] [$b Add 7]"
        puts [$a _is_a IDL:Sales/Cart:1.0]
        try {$a Share 0}
        try {$a Nothing}
        puts "[$a Share 5] [$a Who]"
        try {$a Stop}
        try {$a Add 1}
        puts [$b Add 1]
    )"),
              "2 5 7\n"
              "1\n"
              "failed: IDL:KTX/KZUserException:1.0 {text {Divide by zero at line 30 in function share of object "
              "cart.;1;30;cart;cart;share;}}\n"
              "failed: IDL:omg.org/CORBA/BAD_OPERATION:1.0 {minor_code_value 0 completion_status COMPLETED_MAYBE}\n"
              "1 taken \n"
              "failed: IDL:omg.org/CORBA/INTERNAL:1.0 {minor_code_value 0 completion_status COMPLETED_MAYBE}\n"
              "failed: IDL:omg.org/CORBA/OBJECT_NOT_EXIST:1.0 {minor_code_value 0 completion_status COMPLETED_MAYBE}\n"
              "8\n");
}

TEST(ApplicationServer, LetsInWhoHasAPassword) {
    const Server server;
    const std::string refused =
        "failed: IDL:omg.org/CORBA/NO_PERMISSION:1.0 {minor_code_value 0 completion_status COMPLETED_MAYBE}\n";
    EXPECT_EQ(server.tell(R"(
        foreach {user password} {till wrong  nobody "till's secret"  till ""  "till\nforged" x} {
            try {$manager createSession $user $password}
        }
        set session [$manager createSession till "till's secret"]
        foreach name {Sales/None ../Component/Sales/Cart Sales "" Sales/Cart/C3} { puts "none [$session lookup $name]" }
    )"),
              refused + refused + refused + refused + "none 0\nnone 0\nnone 0\nnone 0\nnone 0\n");
    const std::string log = server.log();
    EXPECT_NE(log.find("The login of \"till\\x0Aforged\" from 127.0.0.1:"), std::string::npos) << log;
    EXPECT_NE(log.find("\"../Component/Sales/Cart\", which isn't there"), std::string::npos) << log;
    EXPECT_EQ(log.find("secret"), std::string::npos) << log;
}

// Between two of its client's calls the component may belong to another one.
TEST(ApplicationServer, GivesInstancesToTheNextClient) {
    const Server server;
    EXPECT_EQ(server.tell("set a [" + cart + "]; set b [" + cart + "]\n" + R"(
        puts "[$a Add 5] [$a Finish] [$b Add 1]"
        puts "[$a Who][$a Add 0]"
    )"),
              "5 5 1\ntaken left taken 5\n");
}

TEST(ApplicationServer, EndsWhatVanishedClientsLeft) {
    const Server server("idle=1\n");
    EXPECT_EQ(server.tell("set a [" + cart + "]; puts [$a Add 5]; after 4000; try {$a Add 1}"),
              "5\nfailed: IDL:omg.org/CORBA/OBJECT_NOT_EXIST:1.0 {minor_code_value 1330446337 completion_status "
              "COMPLETED_NO}\n");
}

TEST(ApplicationServer, FinishesRunningCallsWhenItEnds) {
    Server server;
    std::string reply;
    std::thread client([&] { reply = server.tell("set a [" + cart + "]; $a Note {it waits}; puts [$a Wait 2]"); });
    EXPECT_TRUE(server.logs("it waits"));
    EXPECT_EQ(server.end(), 0);
    client.join();
    EXPECT_EQ(reply, "2\n");
}

TEST(ApplicationServer, GivesUpCallsThatTakeTooLong) {
    Server server;
    std::thread client([&] { server.tell("set a [" + cart + "]; $a Note {it waits}; puts [$a Wait 60]"); });
    EXPECT_TRUE(server.logs("it waits"));
    const double seconds = timeOf([&] { EXPECT_EQ(server.end(), 0); }).count();
    EXPECT_GT(seconds, 9);
    EXPECT_LT(seconds, 15);
    client.join();
}

TEST(ApplicationServer, StartsAgainAfterAFault) {
    Server server;
    const int first = server.worker();
    ASSERT_GT(first, 0);
    kill(first, SIGSEGV);
    ASSERT_TRUE(server.logs("by signal 11, and starts again"));
    for (int i = 0; i < 1000 && server.tell("puts here") != "here\n"; ++i) {
    }
    EXPECT_NE(server.worker(), first);
    EXPECT_EQ(server.tell("puts [[" + cart + "] Add 3]"), "3\n");
    int last = server.worker();
    for (int i = 0; i < 2; ++i) {
        ASSERT_GT(last, 0);
        kill(last, SIGKILL);
        int next = last;
        while (i == 0 && (next == last || next == 0)) next = server.worker();
        last = next;
    }
    EXPECT_EQ(server.wait(), 1);
    EXPECT_TRUE(server.logs("three times within ten seconds"));
}

TEST(ApplicationServer, RefusesSettingsThatItCannotKeep) {
    const Server taken;
    const std::pair<std::string, std::string> cases[] = {
        {"colour=red\n", "line 2: the setting \"colour\" is unknown."},
        {"port=many\n", "the setting \"port\" is no number"},
        {"certificate=none.pem\n", "names a file that can't be read"},
        {"address=0.0.0.0\n", "needs a certificate, or \"plain=yes\""},
        {"port=" + std::to_string(taken.port) + "\n", "can't listen on 127.0.0.1:" + std::to_string(taken.port)}};
    for (const auto& [settings, message] : cases) {
        Server server(settings);
        EXPECT_EQ(server.wait(), 1) << settings;
        EXPECT_NE(server.log().find(message), std::string::npos) << server.log();
    }
}

TEST(ApplicationServer, ServesOtherMachinesInPlainWhenToldSo) {
    const Server server("address=0.0.0.0\nplain=yes\n");
    EXPECT_EQ(server.tell("puts [[" + cart + "] Add 3]"), "3\n");
    EXPECT_NE(server.log().find("in plain: passwords can be read"), std::string::npos);
}

// The log tells of it, and what is mended works for whoever comes next.
TEST(ApplicationServer, LivesWithDamagedComponents) {
    const Server server;
    const auto set = [&](const std::string& properties) {
        server.write("Repository/Component/Sales/Cart/properties", properties);
    };
    set("class=cart\nappname=shop\n");
    EXPECT_EQ(
        server.tell("try {" + cart + "}"),
        "failed: IDL:omg.org/CORBA/OBJECT_NOT_EXIST:1.0 {minor_code_value 0 completion_status COMPLETED_MAYBE}\n");
    EXPECT_TRUE(
        server.logs("Unable to get component class, application name or librarylist from repository for "
                    "Sales/Cart"));
    set("class=cart\nappname=shop\nlibrarylist=$shop.kzl\ncookie=3\n");
    EXPECT_EQ(server.tell("puts [[" + cart + "] Add 3]"), "3\n");
}
