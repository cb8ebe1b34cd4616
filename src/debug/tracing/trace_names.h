// Names of what a trace has as numbers.
//
// The classes and routines are looked up in a session of types with the libraries of the trace (reflection/type_session.h).
// There, each group is loaded when somebody first asks for something of it. One that was compiled since has other numbers: it
// counts as missing, and what is missing has no name.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "debug/tracing/trace_reader.h"
#include "reflection/script_definition.h"

namespace tracing {

class Names {
public:
    // Null when a library of the trace isn't there any more. Moves the reader.
    static std::unique_ptr<Names> of(obThis* session, Reader& reader);
    ~Names();
    Names& operator=(Names&&) = delete;

    std::string library(uint16_t group);   // empty for system classes
    std::string group(uint16_t group);
    std::string classOf(uint16_t group, uint16_t type);
    std::string qualifiedClass(uint16_t group,
                               uint16_t type);   // "orders`find"; the class alone when its entry is named so
    // "<unknown>" for what isn't there. An event's begins with "+", unless `isPlain`.
    std::string routine(uint16_t group, uint16_t type, uint16_t row, bool isPlain);
    std::string signature(uint16_t group, uint16_t type, uint16_t row, bool isPlain);   // with arguments and result
    bool isEvent(uint16_t group, uint16_t type, uint16_t row);

private:
    struct Group {
        std::string name;
        uint32_t modified = 0;
        uint16_t id = no_group;   // in that session, once it is known
    };

    explicit Names(TypeInfoSession* types) : types_(types) {}
    obThis* runtime() const;
    OB_GROUP* find(uint16_t group);
    reflection::PrototypePlace prototype(uint16_t group, uint16_t type, uint16_t row);

    TypeInfoSession* types_;      // with a reference
    std::vector<Group> groups_;   // by their id in the trace
};

// Of the system functions that need no object.
inline constexpr uint16_t class_of_functions = 0x40B5;
constexpr bool isOfSystem(uint16_t type) {
    return (type & 0xC000) == 0x4000;
}

}   // namespace tracing
