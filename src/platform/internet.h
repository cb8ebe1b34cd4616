// Fetching and posting over the Internet.
//
// The work is done by the machine's own library for it, which is loaded at the first request: a program that makes none
// doesn't need it. The calling thread waits for the whole answer, but gives up when a minute brings nothing. Whatever status
// a server gives, its text is an answer.

#pragma once

#include <cstdint>
#include <string>

namespace internet {

bool isAvailable();   // whether there is such a library

// The address with everything escaped that needs it. Empty when it is none.
std::string canonical(const char* address);
std::string schemeOf(const std::string& address);   // "http", in lower case

// Of http, https and ftp. False without an answer.
bool fetch(const std::string& address, std::string* answer);

struct Post {
    const std::string& address;
    uint16_t port;         // 0: that of the address
    const char* headers;   // lines, divided by CR LF
    const void* data;
    uint32_t length;
};
bool post(const Post& request, std::string* answer);

}   // namespace internet
