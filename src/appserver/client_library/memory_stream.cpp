/*
 * Carries a call through two byte strings: writes append to `written`, reads move a position
 * through `readable`, and `invoke` turns the one into the other. With a server function, `invoke`
 * runs it on a second stream that gets the request and gives back the reply. Values lie as raw
 * bytes without tags or padding, so they must be read in the order and with the types in which
 * they were written. A failure stays in the status, and reads and writes after it do nothing.
 */
#include "appserver/client_library/memory_stream.h"

#include <cstring>
#include <exception>

#include "foundation/memory/skzheap.h"

struct MemoryOperations {
    // Valid only for streams that are a `MemoryStream`, which holds for those that its constructor
    // gave this table.
    static MemoryStream& of(CorvStream* stream) { return *static_cast<MemoryStream*>(stream); }

    static void put(CorvStream* stream, const void* data, size_t size) {
        if (!stream->isOk()) return;
        try {
            of(stream).written.append(static_cast<const char*>(data), size);
        } catch (const std::exception&) {
            stream->status = corv_no_memory;
        }
    }
    // The next bytes; null, and a status, when there are fewer.
    static const char* take(CorvStream* stream, size_t size) {
        MemoryStream& memory = of(stream);
        if (!memory.isOk()) return nullptr;
        // Subtracting from the size can't overflow as adding to the position could. With 10 bytes
        // and the position at 8, a request for 4 exceeds the 2 that are left: the status becomes
        // `corv_marshal` and the position stays at 8.
        if (size > memory.readable.size() - memory.position_) {
            memory.status = corv_marshal;
            return nullptr;
        }
        const char* found = memory.readable.data() + memory.position_;
        memory.position_ += size;
        return found;
    }

    template <class Value>
    static void read(CorvStream* stream, Value* out) {
        // Copied bytewise because a value may start at any offset. On failure the caller's
        // variable keeps what it had.
        if (const char* found = take(stream, sizeof *out)) std::memcpy(out, found, sizeof *out);
    }
    template <class Value>
    static void write(CorvStream* stream, Value* value) {
        put(stream, value, sizeof *value);
    }
    template <class Item>
    static void readItems(CorvStream* stream, Item** items, uint32_t* count) {
        uint32_t length = 0;
        read(stream, &length);
        // If reading the length failed, it is still 0, but the status makes this return null all
        // the same.
        const char* found = take(stream, length);
        if (!found) return;
        // One more for the closing 0, which octets get as well. The largest length is refused
        // because adding 1 would wrap to 0.
        auto* made = length == UINT32_MAX ? nullptr : static_cast<Item*>(KzHeap_malloc(length + 1));
        if (!made) {
            stream->status = corv_no_memory;
            return;
        }
        std::memcpy(made, found, length);
        made[length] = 0;
        *items = made;
        if (count) *count = length;
    }
    template <class Item>
    static void writeItems(CorvStream* stream, Item** items, uint32_t* count) {
        const char* bytes = *items ? reinterpret_cast<const char*>(*items) : "";
        // Null is sent as length 0 and so comes back as an empty block, not as null. Without a
        // count the text ends at its NUL: "abc" takes 4 bytes for the length and 3 for the
        // characters.
        uint32_t length = !*items ? 0 : count ? *count : static_cast<uint32_t>(std::strlen(bytes));
        put(stream, &length, sizeof length);
        put(stream, bytes, length);
    }
    static void writeReference(CorvStream* stream, CorvObjectRef** value) {
        MemoryStream& memory = of(stream);
        // A copy is made only while the stream can still take it; after a failure nothing would
        // carry it to the other end.
        CorvObjectRef* sent = *value && memory.copyReference && memory.isOk() ? memory.copyReference(*value) : *value;
        put(stream, &sent, sizeof sent);
    }

    // Drops whatever reply was begun, and its status, so that the exception's fields stand alone
    // in the bytes. A client's stream is left as it is and gets 0.
    static int32_t beginUserException(CorvStream* stream) {
        MemoryStream& memory = of(stream);
        if (!memory.isServer_) return 0;
        memory.written.clear();
        memory.status = corv_ok;
        memory.hasUserException_ = true;
        return 1;
    }

    static void invoke(CorvStream* stream) {
        MemoryStream& client = of(stream);
        if (client.isServer_ || !client.isOk()) return;
        client.position_ = 0;
        if (!client.server_) {
            client.readable = std::move(client.written);
            // A moved-from string may hold anything, so it is emptied explicitly before the next
            // request.
            client.written.clear();
            return;
        }
        try {
            MemoryStream server;
            server.isServer_ = true;
            // References in the reply are then copied as those in the request are.
            server.copyReference = client.copyReference;
            server.readable = std::move(client.written);
            client.written.clear();
            client.server_(server, client.operation_.c_str());
            client.readable = std::move(server.written);
            // The server's status and its call of `beginUserException` must agree. An exception
            // begun with status 0 becomes a user exception, a user exception's status without one
            // begun becomes `corv_unknown`, and other statuses pass unchanged.
            client.status = server.status == corv_ok && server.hasUserException_                ? corv_user_exception
                            : server.status == corv_user_exception && !server.hasUserException_ ? corv_unknown
                                                                                                : server.status;
            client.hasNoBody = client.status > corv_user_exception || client.readable.empty();
        } catch (const std::exception&) {
            client.status = corv_no_memory;
        }
    }
};

namespace {

constexpr CorvStreamOperations memoryOperations() {
    using Memory = MemoryOperations;
    // Operations that aren't assigned below stay null.
    CorvStreamOperations made = {};
    made.endRequest = [](CorvStream*) {};
    made.readObjectRef = Memory::read, made.writeObjectRef = Memory::writeReference;
    made.readShort = Memory::read, made.writeShort = Memory::write;
    made.readUnsignedShort = Memory::read, made.writeUnsignedShort = Memory::write;
    made.readLong = Memory::read, made.writeLong = Memory::write;
    made.readUnsignedLong = Memory::read, made.writeUnsignedLong = Memory::write;
    made.readFloat = Memory::read, made.writeFloat = Memory::write;
    made.readDouble = Memory::read, made.writeDouble = Memory::write;
    made.readBoolean = Memory::read, made.writeBoolean = Memory::write;
    made.readOctets = Memory::readItems, made.writeOctets = Memory::writeItems;
    made.readChar = Memory::read, made.writeChar = Memory::write;
    made.readString = Memory::readItems, made.writeString = Memory::writeItems;
    made.notifyResultSet = [](CorvStream* stream, int32_t) { ++MemoryOperations::of(stream).resultSetNotices; };
    made.beginUserException = Memory::beginUserException;
    return made;
}
// The first place is never null: result sets travel in the stream.
const CorvStreamOperations operationsOfMemory = [] {
    // Made in two steps because the table holds its own address. Taking that during initialization
    // is fine, as nothing is read through it yet.
    CorvStreamOperations made = memoryOperations();
    made.carriesResultSets = &operationsOfMemory;
    return made;
}();

}   // namespace

MemoryStream::MemoryStream(Server server, std::string operation)
    : CorvStream{&operationsOfMemory, MemoryOperations::invoke, [](CorvStream*) {}, corv_ok, 0},
      server_(std::move(server)),
      operation_(std::move(operation)) {}

MemoryStream::~MemoryStream() {
    for (std::string* bytes : {&written, &readable}) {
        // Growing to the capacity brings bytes past the current end within reach, such as those
        // left by `clear`, and needs no new block. A plain `memset` just before the memory is
        // freed could be optimized away.
        bytes->resize(bytes->capacity());
        explicit_bzero(bytes->data(), bytes->size());
    }
}
