// The server as its clients and its administrator meet it: calls through another broker, and the process from its start to its end.

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <filesystem>
#include <thread>

#include "fixture.h"
#include "tunnel.h"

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
        puts "[$a Share 5] [$a Who] [string length [$a Line 2000000]]"
        try {$a Stop}
        try {$a Add 1}
        puts [$b Add 1]
    )"),
              "2 5 7\n"
              "1\n"
              "failed: IDL:KTX/KZUserException:1.0 {text {Divide by zero at line 31 in function share of object "
              "cart.;1;31;cart;cart;share;}}\n"
              "failed: IDL:omg.org/CORBA/BAD_OPERATION:1.0 {minor_code_value 0 completion_status COMPLETED_MAYBE}\n"
              "1 taken  2000000\n"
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

// What a component calls in its server works for the same client.
TEST(ApplicationServer, KnowsForWhomAComponentWorks) {
    const Server server;
    EXPECT_EQ(server.tell("set a [" + cart + "]; set b [cart boss \"till's secret\"]\n" + R"(
        puts "[$a IsIn cashier] [$a IsIn reader] [$a IsIn clerk] [$b IsIn cashier]"
        puts "[$a AddElsewhere 4] [$b AddElsewhere 4] [$a Add 1]"
    )"),
              "1 1 0 0\n12 -2 1\n");
}

TEST(ApplicationServer, EndsWhatVanishedClientsLeft) {
    const Server server("idle=1\n");
    EXPECT_EQ(server.tell("set a [" + cart + "]; puts [$a Add 5]; after 4000; try {$a Add 1}"),
              "5\nfailed: IDL:omg.org/CORBA/OBJECT_NOT_EXIST:1.0 {minor_code_value 1330446337 completion_status "
              "COMPLETED_NO}\n");
}

// A person may think for a long time. The library says each minute that the client lives, or whenever it is told to.
TEST(ApplicationServer, KeepsWhatClientsHaveWhoLive) {
    const Server server("idle=3\n");
    const corvane::Reference cart = server.cart(server.port);
    EXPECT_EQ(Server::add(cart, 5), 5);
    const auto tell = corvane::functionOfLibrary<decltype(CorvORB_tellThatWeLive)>("CorvORB_tellThatWeLive");
    for (int i = 0; i < 30; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        tell();
    }
    EXPECT_EQ(Server::add(cart, 1), 6);
}

// All that a server gives out is called where it was reached: other places may be closed to the client.
TEST(ApplicationServer, IsCalledWhereItWasReached) {
    const Server server;
    Tunnel tunnel(server.port);
    EXPECT_EQ(Server::add(server.cart(tunnel.port), 5), 5);
    const std::string sent = tunnel.close();
    for (const char* operation : {"createSession", "lookup", "create", "Add"})
        EXPECT_NE(sent.find(operation + std::string(1, '\0')), std::string::npos) << operation;
}

// Nobody says that a server has vanished from the network: its clients' sockets have to ask.
TEST(ApplicationServer, IsMissedWhenItVanishes) {
    const Server server;
    const corvane::Reference cart = server.cart(server.port);
    int lines = 0;
    for (const auto& each : std::filesystem::directory_iterator("/proc/self/fd")) {
        const int socket = std::stoi(each.path().filename());
        sockaddr_in other = {};
        socklen_t size = sizeof other;
        if (getpeername(socket, reinterpret_cast<sockaddr*>(&other), &size) || other.sin_port != htons(server.port))
            continue;
        ++lines;
        int asks = 0, patience = 0;
        size = sizeof(int);
        getsockopt(socket, SOL_SOCKET, SO_KEEPALIVE, &asks, &size);
        getsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &patience, &size);
        EXPECT_TRUE(asks && patience > 0 && patience <= 60000) << asks << " " << patience;
    }
    EXPECT_GT(lines, 0);
}

TEST(ApplicationServer, FinishesRunningCallsWhenItEnds) {
    Server server;
    std::string reply;
    std::thread client([&] { reply = server.tell("set a [" + cart + "]; puts [$a Wait 2]"); });
    EXPECT_TRUE(server.logs("it waits"));
    EXPECT_EQ(server.end(), 0);
    client.join();
    EXPECT_EQ(reply, "2\n");
}

TEST(ApplicationServer, GivesUpCallsThatTakeTooLong) {
    Server server;
    std::thread client([&] { server.tell("set a [" + cart + "]; puts [$a Wait 60]"); });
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
    kill(first, SIGABRT);
    ASSERT_TRUE(server.logs("by signal 6, and starts again"));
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

#ifndef KZ_SANITIZE   // which has other limits
// A header that announces 50 million parts, in a message of 1.9 GB of which little comes.
TEST(ApplicationServer, BelievesNoStranger) {
    const Server server;
    std::string message("GIOP\x01\x02\x01\x00", 8);
    const auto add = [&message](uint32_t number) { message.append(reinterpret_cast<const char*>(&number), 4); };
    add(1'900'000'000), add(1), add(3), add(0);
    add(14), message.append("SessionManager\0\0", 16);
    add(5), message.append("ping\0\0\0\0", 8);
    add(50'000'000), message.append(9000, '\0');
    const long before = server.state("VmRSS");
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(server.port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    const int stranger = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    ASSERT_EQ(connect(stranger, reinterpret_cast<sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(send(stranger, message.data(), message.size(), 0), static_cast<ssize_t>(message.size()));
    const timeval patience = {3, 0};
    setsockopt(stranger, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    char answer[64];
    EXPECT_NE(recv(stranger, answer, sizeof answer, 0), -1);   // refused, and not waited for
    close(stranger);
    EXPECT_LT(server.state("VmRSS"), before + 10'000);
    EXPECT_EQ(server.tell("puts [[" + cart + "] Add 3]"), "3\n");
}

#endif

// Some of the instances go to others, and some end.
TEST(ApplicationServer, KeepsNothingOfClientsThatAreDone) {
    const Server server;
    const auto buy = [&server](int clients) {
        for (int i = 0; i < clients; ++i) EXPECT_GE(server.buy(i % 2 ? 1000 : 1), 1);
    };
    const auto buyTogether = [&] {
        std::vector<std::thread> threads;
        for (int i = 0; i < 40; ++i) threads.emplace_back(buy, 5);
        for (std::thread& thread : threads) thread.join();
    };
    for (int i = 0; i < 4; ++i) buyTogether();   // until each thread has what it keeps
    const long before = server.state("VmRSS"), threads = server.state("Threads");
    for (int i = 0; i < 8; ++i) buyTogether();
    buy(500);
#ifndef KZ_SANITIZE   // keeps freed memory for a while
    EXPECT_LT(server.state("VmRSS"), before + 6000) << threads << " " << server.state("Threads");
#else
    EXPECT_GT(before + threads, 0);
#endif
}

// What goes wrong there reaches a script as an exception of its own class.
TEST(ApplicationServer, ServesScripts) {
    const Server server;
    Compiled client({{"cart.srx",
                      "global type cart from NonVisualObject\nend type\nforward prototypes\npublic:\n"
                      "   function long Add (long count)\n   function long Share (long persons)\n"
                      "   subroutine Stop ()\n   subroutine Nothing ()\nend prototypes\n"},
                     {"till.sru",
                      "global type till from NonVisualObject\nend type\n"
                      "public function string Buy ()\n   Connection server\n   cart c\n   string told\n"
                      "   server = create Connection\n   server.DriverName = \"Corvane\"\n"
                      "   server.Location = \"127.0.0.1:" +
                          std::to_string(server.port) +
                          "\"\n   server.ApplicationName = \"Sales\"\n   server.UserId = \"till\"\n"
                          "   server.Password = \"wrong\"\n   told = String(server.ConnectToRemote())\n"
                          "   server.Password = \"till's secret\"\n"
                          "   told += \" \" + String(server.ConnectToRemote())\n"
                          "   told += \" \" + String(server.CreateInstance(c, \"none\"))\n"
                          "   told += \" \" + String(server.CreateInstance(c)) + \" \" + String(c.Add(3))\n"
                          "   try\n      c.Share(0)\n   catch (DivideByZeroError e)\n"
                          "      told += \" \" + String(e.Line)\n   end try\n"
                          "   try\n      c.Nothing()\n   catch (CORBABadOperation b)\n"
                          "      told += \" unknown\"\n   end try\n"
                          "   try\n      c.Stop()\n   catch (CORBAInternal i)\n"
                          "      told += \" halted\"\n   end try\n"
                          "   try\n      c.Add(1)\n   catch (CORBAObjectNotExist o)\n"
                          "      told += \" gone\"\n   end try\n"
                          "   return told\nend function\n"}});
    ASSERT_EQ(client.messages, "");
    EXPECT_EQ(client.call("till", "Buy"), "57 0 50 0 3 31 unknown halted gone");
}
