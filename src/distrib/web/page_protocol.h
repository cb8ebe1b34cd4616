// What a web server's extension and an application say to each other: one request, then the page in one or more replies.
//
// The request is one of the session protocol (distrib/protocol/session_protocol.h), without a session: class and function, the fields
// of the visitor, the variables of the web server. Each of both lists has a count before its pairs of name and value. A reply begins
// with one of these kinds, without the protocol's header:

#pragma once

#include <cstdint>

namespace web {

enum ReplyKind : uint8_t {
    reply_text = 0xF0,
    reply_blob = 0xF1,      // length and bytes; more follow as long as the message says so
    reply_failure = 0xF2,   // a text for those who run the server
};

}   // namespace web
