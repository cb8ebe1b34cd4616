// What `libcvcc.dll` offers: the object request broker, for clients and servers (companions/corvane/client).
//
// The run time is never linked to it. Everything in `src/appserver/` calls these functions through `CorvClientBinding` (binding.h),
// which loads the module with the first call.
//
// References, and what the library hands out as blocks, lie below 4 GB, since proxies keep references in 32 bits. A function with an out
// status sets it to a CorvStatus each time. No exception leaves the library. While a call waits, the server may call this process back, and run
// scripts.

#pragma once

#include "appserver/client_library/stream.h"
#include "velmorandine/export.h"

struct CorvORB;   // a process has one broker; this is what a caller has set for it. `CorvMemory__free` frees it

struct CorvTypeDescriptor {   // static; for reports on memory
    int32_t reserved;
    const char *type, *header;
    int32_t line, reserved2;
};

// ---- memory that passes between the library and its callers: the heap of the run time

KZ_API void* CorvMemory__alloc(const CorvTypeDescriptor* type, uint32_t size,
                               int32_t reserved);                      // null without memory
KZ_API void CorvMemory__free(void* block, int32_t reserved /* 1 */);   // null is ignored
KZ_API uint32_t CorvMemory_size(const void* block);   // usable bytes, at least as many as were asked for
KZ_API char* CorvString_dup(const char* text);        // null for null, and without memory
KZ_API char* CorvString_alloc(uint32_t length);       // without the NUL

// ---- the broker. Arguments are pairs such as "-ORBclientCallTimeOutPeriod", "5000", or both in one text with a blank between

KZ_API CorvORB* new_CorvORB(int32_t* status, int32_t argumentCount, char** arguments);
KZ_API CorvORB* CorvORB_init(int32_t* status, int32_t argumentCount, char** arguments);   // the same
KZ_API CorvORB* default_CorvORB();                                                        // without arguments

// What a text names: "IOR:…", "iiop://host:port" or "iiops://host:port" (the session manager there), "corbaloc:…", or a name that this
// process knows, as "TransactionCurrent" and "SSLServiceProvider". Null for none.
KZ_API CorvObjectRef* CorvORB_string_to_object(int32_t* status, CorvORB* orb, const char* text);
KZ_API char* CorvORB_object_to_string(int32_t* status, CorvORB* orb,
                                      CorvObjectRef* object);   // "IOR:…"; `CorvMemory__free`
// Servers keep what their clients have while these say that they live. The library does so each minute.
KZ_API void CorvORB_tellThatWeLive();
// Why a secured connection of the thread has failed since this was asked last; null for none.
KZ_API const char* CorvORB_refusal();
KZ_API void CorvORB_log(const char* format, ...) __attribute__((format(printf, 1, 2)));   // a line in the server's log

// ---- references. Each is freed with `delete_CorvObjectRef`

// With the interface of that id; null when the object hasn't got it.
KZ_API CorvObjectRef* CorvObjectRef_narrow(int32_t* status, CorvObjectRef* object, const char* repositoryId);
KZ_API int32_t CorvObjectRef_isa(int32_t* status, CorvObjectRef* object, const char* repositoryId);
KZ_API CorvObjectRef* CorvObjectRef_dup(int32_t* status, CorvObjectRef* object);
KZ_API CorvObjectRef* new_CorvObjectRef(int32_t* status);   // of no object
KZ_API char* CorvObjectRef_str(CorvObjectRef* object);      // as `CorvORB_object_to_string`
KZ_API void delete_CorvObjectRef(CorvObjectRef* object);    // null is ignored

// ---- calls. Null, and a status, when there can't be any

KZ_API CorvStream* new_CorvStream(int32_t* status, CorvObjectRef* target, int32_t isOneWay, const char* operation);

// ---- offered for completeness: nothing here calls them

KZ_API void CorvMemory_log();
KZ_API void CorvMemory_setParent(void* block, void* parent);
KZ_API void CorvMemory_checkOn();
KZ_API void CorvMemory_checkOff();
KZ_API void CorvMemory_traceOn();
KZ_API void CorvMemory_traceOff();
KZ_API void CorvMemory_dump();
// Packed decimals as texts, and back: four bits a character. The results are the caller's, or null.
KZ_API char* CorvBCD_BinaryToString(const uint8_t* bytes, uint32_t count);
KZ_API uint8_t* CorvBCD_StringToBinary(const char* text, uint32_t* count);
KZ_API int32_t CorvORB_async(CorvORB* orb);                    // 0: replies are always waited for
KZ_API int32_t CorvStream_getReplyAsync(CorvStream* stream);   // whether the reply is there
