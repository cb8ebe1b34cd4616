// Services that a script asks for by name: which class it gets, what a secured session refuses, and data from the Internet.

#include "../compiler/fixture.h"
#include "../http_server.h"
#include "platform/environment.h"

namespace {

// Compiles three small classes and calls functions of n_client, which ask GetService for services
// by name. Keyword reads the server's address from the environment, and Fetch passes that address
// to GetUrl together with the client itself. The data comes back through InternetData, which keeps
// it in Got for Fetch to return. Refused joins the results of four requests into one string, so a
// single comparison shows which were granted.
const Compiled::Sources sources = {
    {"n_own.sru", "global type n_own from Service\nend type\n"},
    {"n_net.sru", "global type n_net from Inet\nend type\n"},
    {"n_client.sru",
     "global type n_client from InternetReceiver\n"
     "public:\n   string Got\nend type\n"
     "forward prototypes\npublic:\n"
     "   function string Keyword ()\n   function string Own ()\n   function string Refused ()\n"
     "   function string Fetch ()\n   function long InternetData (blob data)\n"
     "end prototypes\n"
     "public function string Keyword ()\n   ContextKeyword service\n   string values[]\n"
     "   if GetService(\"keyword of the host\", service) <> 1 then return \"none\"\n"
     "   service.GetContextKeywords(\"KZ_TEST_ADDRESS\", values)\n   return values[1]\nend function\n"
     "public function string Own ()\n   VelObject service\n   GetService(\"n_own\", service)\n"
     "   return service.ClassName()\nend function\n"
     "public function string Refused ()\n   VelObject service\n"
     "   return String(GetService(\"Internet\", service)) + String(GetService(\"Inet\", service)) +\n"
     "      String(GetService(\"n_net\", service)) + String(GetService(\"n_own\", service))\nend function\n"
     "public function string Fetch ()\n   Inet service\n   integer done\n   GetService(\"Internet\", service)\n"
     "   done = service.GetUrl(Keyword(), this)\n   return String(done) + Got\nend function\n"
     "public function long InternetData (blob data)\n   Got = String(data)\n   return 1\nend function\n"},
};

TEST(NamedServicesTest, GiveTheirClassOrOneThatDescendsFromThem) {
    Compiled application(sources);
    ASSERT_EQ(application.messages, "");
    HttpServer server("what was wanted");
    const std::string address = "http://127.0.0.1:" + std::to_string(server.port) + "/";
    // Must be set before Keyword or Fetch runs, since both get the address from this variable.
    SetEnvironmentVariableA("KZ_TEST_ADDRESS", address.c_str());
    EXPECT_EQ(application.call("n_client", "Keyword"), address);
    EXPECT_EQ(application.call("n_client", "Own"), "n_own");
    // The 1 is the result of GetUrl, followed by the text that InternetData received.
    EXPECT_EQ(application.call("n_client", "Fetch"), "1what was wanted");
    server.asked();
    EXPECT_EQ(application.call("n_client", "Refused"), "1111");
    application.session()->secured = secured_internet;
    // The digits stand for Internet, Inet, n_net and n_own in that order. n_net is refused because
    // it descends from Inet, while n_own remains available.
    EXPECT_EQ(application.call("n_client", "Refused"), "0001");
}

}   // namespace
