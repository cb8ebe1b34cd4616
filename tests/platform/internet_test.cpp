// Requests over the Internet, against a server of the test's own.

#include "platform/internet.h"

#include <gtest/gtest.h>

#include <string>

#include "../http_server.h"
#include "platform/testing.h"

TEST(InternetTest, FetchesATextFromAnAddressWithBlanks) {
    HttpServer server("what was wanted");
    const std::string address =
        internet::canonical(("http://127.0.0.1:" + std::to_string(server.port) + "/a b?c=d e").c_str());
    std::string answer;
    EXPECT_TRUE(internet::fetch(address, &answer));
    EXPECT_EQ(answer, "what was wanted");
    EXPECT_EQ(server.asked().find("GET /a%20b?c=d"), 0u);
}

TEST(InternetTest, PostsBytesWithTheCallersHeaders) {
    HttpServer server("taken");
    std::string answer;
    const std::string address = "http://127.0.0.1/form";
    EXPECT_TRUE(internet::post({address, server.port, "X-One: 1\r\nContent-Type: text/plain", "a\0b", 3}, &answer));
    EXPECT_EQ(answer, "taken");
    const std::string asked = server.asked();
    EXPECT_EQ(asked.find("POST /form HTTP/1.0\r\n"), 0u);
    EXPECT_NE(asked.find("X-One: 1\r\n"), std::string::npos);
    EXPECT_NE(asked.find("Content-Type: text/plain\r\n"), std::string::npos);
    EXPECT_EQ(asked.substr(asked.size() - 3), std::string("a\0b", 3));
}

TEST(InternetTest, GivesASilentServerUp) {
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(listener, 1), 0);   // the machine takes the call, and nobody answers it
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    testing_platform::setInternetPatience(1);
    std::string answer;
    EXPECT_FALSE(internet::fetch("http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)), &answer));
    testing_platform::setInternetPatience(60);
    close(listener);
}

TEST(InternetTest, ReadsNoFilesAndNamesNoAddress) {
    std::string answer;
    EXPECT_FALSE(internet::fetch("file:///etc/hostname", &answer));
    EXPECT_EQ(answer, "");
    EXPECT_EQ(internet::canonical("no address at all"), "");
    EXPECT_EQ(internet::schemeOf("FTP://host/file"), "ftp");
}
