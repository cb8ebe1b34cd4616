#include "broker_stream.h"

#include <cstring>

#include "broker.h"
#include "places.h"
#include "references.h"

namespace {

BrokerStream& of(CorvStream* stream) {
    return *static_cast<BrokerStream*>(stream);
}

// Does nothing once there is a status. What goes wrong becomes one.
template <class Work>
void during(CorvStream* stream, Work work) {
    if (!stream->isOk()) return;
    const int32_t status = broker::guarded([&] { work(of(stream)); });
    if (status != corv_ok) stream->status = status;
}

template <class Value>
void read(CorvStream* stream, Value* out) {
    during(stream, [out](BrokerStream& call) { *out = call.in.take<Value>(); });
}
template <class Value>
void write(CorvStream* stream, Value* value) {
    constexpr values::Kind kind = sizeof(Value) == 1   ? values::Kind::one_byte
                                  : sizeof(Value) == 2 ? values::Kind::two_bytes
                                  : sizeof(Value) == 4 ? values::Kind::four_bytes
                                                       : values::Kind::eight_bytes;
    during(stream, [value](BrokerStream& call) { call.out.put(kind, *value); });
}

void readReference(CorvStream* stream, CorvObjectRef** out) {
    during(stream, [out](BrokerStream& call) {
        CORBA::Object_ptr taken = call.in.takeReference();
        *out = references::received(taken, call.target);
    });
}
void writeReference(CorvStream* stream, CorvObjectRef** value) {
    during(stream, [value](BrokerStream& call) {
        CorvObjectRef* reference = *value;
        if (reference && reference->local)
            throw CORBA::INV_OBJREF(0, CORBA::COMPLETED_NO);   // nobody else can reach it
        if (reference) references::handOn(reference);
        CORBA::Object_var given;
        if (reference) given = places::reachableAt(call.reachedAt, reference->object);
        call.out.putReference(given);
    });
}

constexpr CorvStreamOperations operationsBut(const void* first) {
    CorvStreamOperations made = {};
    made.carriesResultSets = first;
    made.endRequest = [](CorvStream*) {};
    made.readObjectRef = readReference, made.writeObjectRef = writeReference;
    made.readShort = read, made.writeShort = write;
    made.readUnsignedShort = read, made.writeUnsignedShort = write;
    made.readLong = read, made.writeLong = write;
    made.readUnsignedLong = read, made.writeUnsignedLong = write;
    made.readFloat = read, made.writeFloat = write;
    made.readDouble = read, made.writeDouble = write;
    made.readBoolean = [](CorvStream* stream, uint8_t* out) {
        during(stream, [out](BrokerStream& call) { *out = call.in.take<uint8_t>() != 0; });
    };
    made.writeBoolean = [](CorvStream* stream, uint8_t* value) {
        during(stream, [value](BrokerStream& call) { call.out.put(values::Kind::one_byte, uint8_t{*value != 0}); });
    };
    made.readOctets = [](CorvStream* stream, uint8_t** out, uint32_t* count) {
        during(stream, [&](BrokerStream& call) { *out = call.in.takeOctets(count); });
    };
    made.writeOctets = [](CorvStream* stream, uint8_t** bytes, uint32_t* count) {
        during(stream, [&](BrokerStream& call) { call.out.putOctets(*bytes, *bytes ? *count : 0); });
    };
    made.readChar = [](CorvStream* stream, char* out) {
        during(stream, [out](BrokerStream& call) { *out = call.in.takeCharacter(); });
    };
    made.writeChar = [](CorvStream* stream, char* value) {
        during(stream, [value](BrokerStream& call) { call.out.put(values::Kind::character, *value); });
    };
    made.readString = [](CorvStream* stream, char** out, uint32_t* length) {
        during(stream, [&](BrokerStream& call) { *out = call.in.takeText(length); });
    };
    made.writeString = [](CorvStream* stream, char** text, uint32_t* length) {
        during(stream, [&](BrokerStream& call) {
            const char* written = *text ? *text : "";
            call.out.putText(written, !*text ? 0 : length ? *length : std::strlen(written));
        });
    };
    made.notifyResultSet = [](CorvStream*, int32_t) {};   // the rows come in the reply
    made.beginUserException = [](CorvStream* stream) -> int32_t {
        BrokerStream& call = of(stream);
        if (!call.isServer) return 0;
        call.out.clear();
        call.status = corv_ok;
        call.hasUserException = true;
        return 1;
    };
    return made;
}
constexpr int carries_result_sets = 1;
constexpr CorvStreamOperations operationsOfBroker = operationsBut(&carries_result_sets);

}   // namespace

BrokerStream::BrokerStream(void (*invokes)(CorvStream*), void (*ends)(CorvStream*))
    : CorvStream{&operationsOfBroker, invokes, ends, corv_ok, 0} {}
