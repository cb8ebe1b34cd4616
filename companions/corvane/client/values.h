// The values of a message, apart from the broker: written before it is sent, and read after it has come.
//
// The broker knows a message only while it travels. So what is written waits in the form in which messages have it, and goes out as it is
// when the other end has the same code set. What comes in is copied whole, and read as it lies there.

#pragma once

#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include <omniORB4/CORBA.h>
#include <omniORB4/codeSets.h>

#include "bytes.h"

namespace values {

enum class Kind : uint8_t { one_byte, two_bytes, four_bytes, eight_bytes, character, text, octets, reference };

class Writer {
public:
    template <class Value>
    void put(Kind kind, const Value& value) {
        align(sizeof value);
        bytes_.append(&value, sizeof value);
        note(kind);
    }
    void putText(const char* text, size_t length);
    void putOctets(const uint8_t* bytes, size_t count);
    void putReference(CORBA::Object_ptr object);
    void clear() { bytes_.clear(), runs_.clear(); }

    void send(cdrStream& stream, bool withoutFirst = false) const;
    std::string firstText() const;   // empty when the first value is no text

private:
    struct Run {   // values of one kind, one after the other
        Kind kind;
        uint32_t count;
    };

    void align(size_t size) { bytes_.appendZeros(-bytes_.size() & (size - 1)); }
    void note(Kind kind) {
        if (!runs_.empty() && runs_.back().kind == kind && runs_.back().count != UINT32_MAX)
            ++runs_.back().count;
        else
            runs_.push_back({kind, 1});
    }

    Bytes bytes_;
    std::vector<Run> runs_;
};

// Each function throws MARSHAL for what isn't there.
class Reader {
public:
    // The rest of a message. Memory grows with the bytes that come. More than `most` is IMP_LIMIT.
    void receive(cdrStream& stream, size_t most = SIZE_MAX);
    bool isEmpty() const { return !hasFirstText_ && position_ >= bytes_.size(); }
    void setFirstText(const char* text) { firstText_ = text, hasFirstText_ = true; }

    template <class Value>
    Value take() {
        Value value;
        const char* found = next(sizeof value, sizeof value);
        if (!swapped_ || sizeof value == 1) {
            std::memcpy(&value, found, sizeof value);
        } else {
            char* out = reinterpret_cast<char*>(&value);
            for (size_t i = 0; i < sizeof value; ++i) out[i] = found[sizeof value - 1 - i];
        }
        return value;
    }
    char takeCharacter();
    char* takeText(uint32_t* length);       // client memory
    uint8_t* takeOctets(uint32_t* count);   // client memory
    CORBA::Object_ptr takeReference();

private:
    const char* next(size_t size, size_t alignment);
    bool isPlainText() const;
    template <class Take>
    void through(Take take);   // the broker's own way of reading

    Bytes bytes_;   // begins at an address and at a place of the message that are multiples of 8
    size_t position_ = 0;
    bool swapped_ = false;
    omni::omniCodeSet::TCS_C* codeSet_ = nullptr;
    std::string firstText_;
    bool hasFirstText_ = false;
};

}   // namespace values
