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

// The system exceptions of CORBA: as a status, as the broker names them, and the class of scripts without "CORBA" before it. What knows all of
// them is made of this table.
#define CORV_SYSTEM_EXCEPTIONS(ROW)                                                \
    ROW(bad_context, BAD_CONTEXT, BadContext, 2)                                   \
    ROW(bad_inv_order, BAD_INV_ORDER, BadInvOrder, 3)                              \
    ROW(bad_param, BAD_PARAM, BadParam, 4)                                         \
    ROW(bad_operation, BAD_OPERATION, BadOperation, 5)                             \
    ROW(bad_typecode, BAD_TYPECODE, BadTypecode, 6)                                \
    ROW(comm_failure, COMM_FAILURE, CommFailure, 7)                                \
    ROW(data_conversion, DATA_CONVERSION, DataConversion, 8)                       \
    ROW(free_mem, FREE_MEM, FreeMem, 9)                                            \
    ROW(imp_limit, IMP_LIMIT, ImpLimit, 10)                                        \
    ROW(internal, INTERNAL, Internal, 11)                                          \
    ROW(intf_repos, INTF_REPOS, IntfRepos, 12)                                     \
    ROW(inv_flag, INV_FLAG, InvFlag, 13)                                           \
    ROW(inv_ident, INV_IDENT, InvIdent, 14)                                        \
    ROW(inv_objref, INV_OBJREF, InvObjref, 15)                                     \
    ROW(invalid_transaction, INVALID_TRANSACTION, InvalidTransaction, 16)          \
    ROW(initialize, INITIALIZE, Initialize, 17)                                    \
    ROW(marshal, MARSHAL, Marshal, 18)                                             \
    ROW(no_implement, NO_IMPLEMENT, NoImplement, 19)                               \
    ROW(no_memory, NO_MEMORY, NoMemory, 20)                                        \
    ROW(no_resources, NO_RESOURCES, NoResources, 21)                               \
    ROW(no_response, NO_RESPONSE, NoResponse, 22)                                  \
    ROW(no_permission, NO_PERMISSION, NoPermission, 23)                            \
    ROW(obj_adapter, OBJ_ADAPTER, ObjAdapter, 24)                                  \
    ROW(object_not_exist, OBJECT_NOT_EXIST, ObjectNotExist, 25)                    \
    ROW(persist_store, PERSIST_STORE, PersistStore, 26)                            \
    ROW(transaction_required, TRANSACTION_REQUIRED, TransactionRequired, 27)       \
    ROW(transaction_rolledback, TRANSACTION_ROLLEDBACK, TransactionRolledback, 28) \
    ROW(transient, TRANSIENT, Transient, 29)                                       \
    ROW(unknown, UNKNOWN, Unknown, 30)

// How a call stands. Numbers above `corv_unknown` mean the same.
enum CorvStatus : int32_t {
    corv_ok = 0,
    corv_user_exception = 1,   // its repository id is the next text to read
#define ROW(status, exception, scriptClass, number) corv_##status = number,
    CORV_SYSTEM_EXCEPTIONS(ROW)
#undef ROW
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
