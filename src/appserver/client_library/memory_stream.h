// A stream whose other end is in the same process, without a broker: the values lie in memory.
//
// The client library reaches its own objects in this way, and tests let two marshallers speak with each other:
//
//     MemoryStream call([](CorvStream& request, const char* operation) { … }, "Add");
//     call.writeLong(2);
//     call.invoke(&call);   // runs the function, which reads the request and writes the reply
//
// Without a function, the same stream gives back what was written before `invoke`.
//
// The run time and the client library have each this code in them, and take memory from the same heap.

#pragma once

#include <functional>
#include <string>

#include "appserver/client_library/stream.h"

class MemoryStream : public CorvStream {
public:
    using Server = std::function<void(CorvStream& request, const char* operation)>;

    explicit MemoryStream(Server server = nullptr, std::string operation = {});   // its `end` frees nothing
    MemoryStream& operator=(MemoryStream&&) = delete;
    virtual ~MemoryStream();   // wipes the bytes: a PIN may be among them

    // A reference is written as its address. This makes one for the other end; without it both ends have the same.
    std::function<CorvObjectRef*(CorvObjectRef*)> copyReference;
    std::string written, readable;   // the bytes in both directions
    int32_t resultSetNotices = 0;    // how often `notifyResultSet` was called

private:
    friend struct MemoryOperations;

    Server server_;
    std::string operation_;
    size_t position_ = 0;
    bool isServer_ = false, hasUserException_ = false;
};
