// One call through the object request broker: what a client writes and reads of it, and what a component reads and writes.
//
//     CorvStream* call = new_CorvStream(&status, target, 0, "Add");
//     call->writeLong(2);
//     call->invoke(call);          // sends it and waits for the reply
//     if (call->readLong(&sum)) …
//     call->end(call);             // also frees it
//
// At the called end, the values are read first, then `endRequest`, then those of the reply are written; nothing ends the stream there.
//
// No value says what type it has, so both ends must go by the same declaration. A value that can't be read leaves its target as it was
// and sets the status, and then nothing more is read or written: whoever runs a loop over items stops there.

#pragma once

#include <cstddef>
#include <cstdint>

struct CorvObjectRef;   // of an object behind the broker; `delete_CorvObjectRef` frees it
struct CorvStream;

// How a call stands. From `corv_bad_context` to `corv_transient` these are the system exceptions of CORBA.
enum CorvStatus : int32_t {
    corv_ok = 0,
    corv_user_exception = 1,   // its repository id is the next text to read
    corv_bad_context = 2,
    corv_bad_inv_order = 3,
    corv_bad_param = 4,
    corv_bad_operation = 5,
    corv_bad_typecode = 6,
    corv_comm_failure = 7,
    corv_data_conversion = 8,
    corv_free_mem = 9,
    corv_imp_limit = 10,
    corv_internal = 11,
    corv_intf_repos = 12,
    corv_inv_flag = 13,
    corv_inv_ident = 14,
    corv_inv_objref = 15,
    corv_invalid_transaction = 16,
    corv_initialize = 17,
    corv_marshal = 18,
    corv_no_implement = 19,
    corv_no_memory = 20,
    corv_no_resources = 21,
    corv_no_response = 22,
    corv_no_permission = 23,
    corv_obj_adapter = 24,
    corv_object_not_exist = 25,
    corv_persist_store = 26,
    corv_transaction_required = 27,
    corv_transaction_rolledback = 28,
    corv_transient = 29,
    corv_unknown = 30,   // as is every higher number
};

// What a stream can do. Texts, bytes and references that were read are the reader's: `CorvMemory__free`, `delete_CorvObjectRef`.
struct CorvStreamOperations {
    template <class Value>
    using Operation = void(CorvStream* stream, Value* value);
    template <class Item>
    using ItemsOperation = void(CorvStream* stream, Item** items, uint32_t* count);

    const void* carriesResultSets;   // null: they go through a `TDS::Writer` (results/writer.h)
    const void* reserved1[2];
    void (*endRequest)(CorvStream* stream);   // all of it was read
    Operation<CorvObjectRef*>*readObjectRef, *writeObjectRef;
    Operation<int16_t>*readShort, *writeShort;
    Operation<uint16_t>*readUnsignedShort, *writeUnsignedShort;
    Operation<int32_t>*readLong, *writeLong;
    Operation<uint32_t>*readUnsignedLong, *writeUnsignedLong;
    const void* reserved14[4];
    Operation<float>*readFloat, *writeFloat;
    Operation<double>*readDouble, *writeDouble;
    const void* reserved22[2];
    Operation<uint8_t>*readBoolean, *writeBoolean;
    const void* reserved26[2];
    ItemsOperation<uint8_t>*readOctets, *writeOctets;
    Operation<char>*readChar, *writeChar;
    const void* reserved32[2];
    ItemsOperation<char>*readString, *writeString;   // the length, without the NUL, may be null
    const void* reserved36[10];
    void (*notifyResultSet)(CorvStream* stream, int32_t reserved);   // a component has made rows for its reply
    int32_t (*beginUserException)(CorvStream* stream);   // in place of a reply; 0 when the stream doesn't take one
};
#define POSITION(operation) (offsetof(CorvStreamOperations, operation) / sizeof(void*))
static_assert(POSITION(endRequest) == 3 && POSITION(writeUnsignedLong) == 13 && POSITION(readFloat) == 18 &&
              POSITION(readBoolean) == 24 && POSITION(readOctets) == 28 && POSITION(readString) == 34 &&
              POSITION(notifyResultSet) == 46 && POSITION(beginUserException) == 47);
#undef POSITION

struct CorvStream {
    const CorvStreamOperations* operations;
    void (*invoke)(CorvStream* stream);
    void (*end)(CorvStream* stream);
    int32_t status;      // a CorvStatus; callers may set it, too
    int32_t hasNoBody;   // not 0: the reply has nothing to read

    bool isOk() const { return status == corv_ok; }

    // The operations by short names. Reading answers whether there was a value.
    bool readObjectRef(CorvObjectRef** out) { return operations->readObjectRef(this, out), isOk(); }
    bool readShort(int16_t* out) { return operations->readShort(this, out), isOk(); }
    bool readUnsignedShort(uint16_t* out) { return operations->readUnsignedShort(this, out), isOk(); }
    bool readLong(int32_t* out) { return operations->readLong(this, out), isOk(); }
    bool readUnsignedLong(uint32_t* out) { return operations->readUnsignedLong(this, out), isOk(); }
    bool readFloat(float* out) { return operations->readFloat(this, out), isOk(); }
    bool readDouble(double* out) { return operations->readDouble(this, out), isOk(); }
    bool readBoolean(uint8_t* out) { return operations->readBoolean(this, out), isOk(); }
    bool readChar(char* out) { return operations->readChar(this, out), isOk(); }
    bool readOctets(uint8_t** out, uint32_t* count) { return operations->readOctets(this, out, count), isOk(); }
    bool readString(char** out, uint32_t* length = nullptr) {
        return operations->readString(this, out, length), isOk();
    }

    void writeObjectRef(CorvObjectRef* value) { operations->writeObjectRef(this, &value); }   // null is none
    void writeShort(int16_t value) { operations->writeShort(this, &value); }
    void writeUnsignedShort(uint16_t value) { operations->writeUnsignedShort(this, &value); }
    void writeLong(int32_t value) { operations->writeLong(this, &value); }
    void writeUnsignedLong(uint32_t value) { operations->writeUnsignedLong(this, &value); }
    void writeFloat(float value) { operations->writeFloat(this, &value); }
    void writeDouble(double value) { operations->writeDouble(this, &value); }
    void writeBoolean(bool value) {
        uint8_t byte = value;
        operations->writeBoolean(this, &byte);
    }
    void writeChar(char value) { operations->writeChar(this, &value); }
    void writeOctets(const uint8_t* bytes, uint32_t count) {
        auto* borrowed = const_cast<uint8_t*>(bytes);
        operations->writeOctets(this, &borrowed, &count);
    }
    void writeString(const char* text) {   // null is an empty one
        auto* borrowed = const_cast<char*>(text);
        operations->writeString(this, &borrowed, nullptr);
    }

    void endRequest() { operations->endRequest(this); }
    bool beginUserException() { return operations->beginUserException(this) != 0; }
};
