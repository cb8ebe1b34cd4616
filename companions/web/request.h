// What a visitor asks for, as the web server hands it over: the address, the fields of the query and of a form.
//
// A visitor may send anything. What isn't an address or a form in the usual encoding is refused with the status that the web knows
// for it, before any application hears of it.

#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct Field {
    std::string name;   // empty for one that has only its place
    std::string value;
};

struct Request {
    std::string className, method;
    std::vector<Field> fields;      // the visitor's
    std::vector<Field> variables;   // the web server's
};

struct Refusal {
    const char* status;   // "404 Not Found"
    std::string reason;   // for the log
};

Request readRequest();   // throws a Refusal

// "part=bolts&colour=dark+blue"; "bolts" alone is a value without a name. Nothing when it is encoded wrongly.
std::optional<std::vector<Field>> readFields(std::string_view text);
