// The part of `libcvcc.dll` that a server uses: objects of its own, which others call through the broker.
//
// A servant is a record of its maker's. Its calls come on the broker's threads, several at a time if the clients do so, and these threads
// have their stacks anywhere. Each object has a random id, so nobody finds one to whom it wasn't given; only one with a name is found by
// that, as `iiop://host:port` finds "SessionManager".

#pragma once

#include "appserver/client_library/client_library.h"

struct CorvServant {
    const char* repositoryId;   // of its interface; stays valid. The object has it without being asked
    // Reads the request, ends it, and writes the reply. A status other than 0 is the exception that the client gets. What was written
    // is sent when this returns.
    void (*call)(CorvServant* servant, CorvStream* stream, const char* operation);
    int32_t (*isA)(CorvServant* servant, const char* repositoryId);   // other interfaces; may be null
    // The only client has let go of its last reference, and never gave one to anybody else. May be null.
    void (*clientIsDone)(CorvServant* servant);
    void (*clientLives)(CorvServant* servant);   // it says so each minute. May be null
    void (*removed)(CorvServant* servant);       // after its last call; nobody uses the record any more. May be null
    uint32_t mostBytes;                          // of a message to it; 0 for no limit of its own
    void* reserved;                              // the library's
};

struct CorvServerSettings {
    const char* address;   // null: this machine alone
    uint16_t port;         // 0: any that is free
    // Files in PEM form. Without a certificate connections are in plain. The key may lie in the same file, and has no PIN. With
    // authorities, clients need a certificate that one of these has signed.
    const char *certificate, *key, *authorities;
    uint32_t callSeconds;   // how long a message may take to arrive; 0: 30
};

// Once, and before `new_CorvORB`. Returns a status; the port that it listens on is stored there. `log` gets the library's own lines, such
// as why the certificate can't be used, for `corv_bad_param`.
KZ_API int32_t CorvServer_open(CorvServerSettings* settings, void (*log)(const char* line));
// A status: corv_no_response when calls still ran after that time. No new ones are taken meanwhile.
KZ_API int32_t CorvServer_close(uint32_t milliseconds);

// A reference for the caller, who gives it to clients. The name may be null.
KZ_API CorvObjectRef* CorvServer_addObject(int32_t* status, CorvServant* servant, const char* name);
KZ_API void CorvServer_removeObject(
    CorvServant* servant);                       // may be called within its call. `removed` follows, on any thread
KZ_API const char* CorvServer_clientAddress();   // of the call on this thread, "10.0.0.7:40112"; "" for none

// ---- what travels with each call of a thread: the transaction that it belongs to. All bytes 0 are none

struct CorvCallContext {
    uint8_t transaction[16];
};
// Within a servant's call it is the one that came, and calls from there carry it on. It ends with the servant's call.
KZ_API void CorvORB_getCallContext(CorvCallContext* out);
KZ_API void CorvORB_setCallContext(const CorvCallContext* context);
