// Transports of distributed objects: what a driver offers, and what it works with.
//
// A driver carries whole messages between two processes. It has a name, by which a script asks for it, and two functions that make its
// objects: one for the end that calls, one for the end that listens. A module brings one under these names:
//
//     KZ_API SMI_DRIVER_CONNECTION* GetConnection_Serial(SMI_CONNECTION* owner);
//     KZ_API SMI_DRIVER_LISTENER* GetListener_Serial(SMI_LISTENER* owner);      // only if it can listen
//
// and a script loads it with the `DriverName` "Serial@serial.so". Both give an object with one reference, or null. They are called
// under the lock of the service manager: they must not wait for another thread.
//
// A driver that fails says so to its owner with `RaiseError`, on the thread that called it; what its operations return counts for
// nothing. Its threads hand over what they receive through the sink, and keep a reference to the owner while they run. Of a long
// message it takes room piece by piece, since its announced length may be a lie:
//
//     DataBlob* message = sink->CreateMessage(size);
//     shmi_DataBlob_DoingBlockWrite(message);                      // it takes the bytes as they were sent, from the first one on
//     receive(shmi_DataBlob_GetBlockPointer(message, size), size);
//     shmi_DataBlob_Advance(message, size);
//     sink->ProcessMessage(message);
//     shmi_DataBlob_Release(message);
//
// All bytes of a message that is to be sent begin where `shmi_DataBlob_GetBlobIterator` points.

#pragma once

#include <cstdarg>
#include <cstdint>

#include "velmorandine/com.h"
#include "velmorandine/export.h"

class DataBlob;
struct RT_ERROR_STRUCT;
struct SMI_CONNECTION;
struct SMI_LISTENER;

// ---- traces

enum SMI_TRACE_CATEGORY : uint32_t {
    trace_memory = 0x2,
    trace_connection = 0x4,
    trace_object_life = 0x8,
    trace_object_calls = 0x10,
    trace_ref_count = 0x20,
    trace_smi_calls = 0x40,
    trace_smi_properties = 0x80,
    trace_dump_args = 0x100,
    trace_send_count = 0x400,
    trace_receive_count = 0x800,
    trace_send_data = 0x1000,
    trace_receive_data = 0x2000,
    trace_driver_errors = 0x4000,
    trace_extended_errors = 0x8000,
    trace_web = 0x80000,
    trace_always = 0xFFFFFFFF,   // when anything at all is traced
};

// Which categories are traced, and where to. Shared by reference; its operations may be called from any thread.
struct SMI_TRACE_OPTIONS : IUnknown {
    virtual void deleteThis(int32_t flags) = 0;
    virtual int32_t IsOn(uint32_t categories) = 0;
    virtual void Printf(uint32_t categories, const char* format, ...) = 0;
    virtual void HexDump(uint32_t categories, const void* data, uint32_t size) = 0;
    virtual void TraceMessage(uint32_t categories, int32_t text, ...) = 0;   // the text's number
    virtual void Indent(uint32_t categories) = 0;
    virtual void Outdent(uint32_t categories) = 0;

protected:
    ~SMI_TRACE_OPTIONS() = default;
};

// ---- who owns a driver's objects

struct SMI_STATISTICS {
    virtual void Lock() = 0;   // while the numbers are changed
    virtual void Unlock() = 0;

    uint32_t connectionsOpened = 0, sends = 0, receives = 0, messagesReceived = 0, messagesSent = 0, bytesReceived = 0,
             bytesSent = 0;
    uint32_t others[8] = {};

protected:
    ~SMI_STATISTICS() = default;
};

enum SMI_DRIVER_ERROR : int32_t {   // what `RaiseError` is called with. Other numbers are texts of the driver itself
    driver_no_error = 0,
    driver_server_busy = 1,   // these three take the server's name
    driver_server_not_found = 2,
    driver_server_shutting_down = 3,
    driver_message_incomplete = 4,
    driver_failure = 5,   // takes a code and a number that tells the place
};

// What a connection and a listener have in common: settings, traces, the last error. Texts that are handed out stay with the owner.
struct SMI_ENDPOINT : IUnknown {   // counted
    virtual void deleteThis(int32_t flags) = 0;
    virtual SMI_TRACE_OPTIONS* GetTraceOptions() = 0;   // not counted
    virtual SMI_STATISTICS* GetStatistics() = 0;
    virtual const char* GetProperty(const char* name, const char* otherwise) = 0;
    virtual int32_t GetLongProperty(const char* name, int32_t otherwise) = 0;
    virtual HRESULT RaiseError(int32_t error,
                               ...) = 0;   // an SMI_DRIVER_ERROR or a text of the driver, and what belongs to it
    virtual HRESULT SetProperty(const char* name, const char* value) = 0;   // null removes it
    virtual HRESULT SetOptionsProperty(const char* name, const char* value) = 0;
    virtual HRESULT SetTraceOptionText(const char* text) = 0;
    virtual const char* GetTraceOptionText() = 0;
    virtual HRESULT SetError(HRESULT code, ...) = 0;   // and what the code's text is filled with
    virtual HRESULT SetErrorV(HRESULT code, va_list arguments) = 0;
    virtual const char* GetErrorText() = 0;
    virtual HRESULT GetErrorCode() = 0;      // 0 when nothing has failed
    virtual uint32_t GetErrorNumber() = 0;   // as scripts see it
    virtual uint32_t GetId() = 0;
    virtual void Lock() = 0;
    virtual void Unlock() = 0;

protected:
    ~SMI_ENDPOINT() = default;
};

// What a driver in a module knows of its owner: both begin with it.
inline SMI_ENDPOINT* endpointOf(SMI_CONNECTION* owner) {
    return reinterpret_cast<SMI_ENDPOINT*>(owner);
}
inline SMI_ENDPOINT* endpointOf(SMI_LISTENER* owner) {
    return reinterpret_cast<SMI_ENDPOINT*>(owner);
}

// ---- what a driver gets

struct SMI_CONNECT_INFO {
    uint16_t size;             // of this record
    const char* location;      // the computer; never null
    const char* application;   // what listens there, such as a port; never null
};

struct SMI_MESSAGE_SINK {
    virtual DataBlob* CreateMessage(uint32_t size) = 0;      // with a reference; null when there is no memory
    virtual HRESULT ProcessMessage(DataBlob* message) = 0;   // `smi_conversation_ended`: nothing more is read
    virtual void ConnectionLost() = 0;
    // The other side has said goodbye: it answers nothing more. When the owner doesn't disconnect soon, `ConnectionLost` follows.
    virtual void ConnectionEnded() {}
    // The longest message that the connection takes now, in bytes; it closes one that announces more.
    virtual uint32_t GetMessageLimit() { return 16 << 20; }

protected:
    ~SMI_MESSAGE_SINK() = default;
};

struct SMI_DRIVER_CONNECTION;

struct SMI_ACCEPT_SINK {
    virtual int32_t OpenConnection(
        SMI_DRIVER_CONNECTION* connection) = 0;   // 1: accepted; it has a reference of its own then

protected:
    ~SMI_ACCEPT_SINK() = default;
};

inline constexpr HRESULT smi_conversation_ended = 0x00042137;

// ---- what a driver is

struct SMI_DRIVER_CONNECTION : IUnknown {                                           // counted
    virtual int32_t GetMessageText(int32_t text, char* buffer, int32_t size) = 0;   // of its own; 0 when it has none
    virtual void deleteThis(int32_t flags) = 0;
    virtual HRESULT Connect(const SMI_CONNECT_INFO* info) = 0;
    virtual HRESULT SetOwner(SMI_CONNECTION* owner) = 0;   // and traces go where the owner's go
    virtual HRESULT Send(DataBlob* message) = 0;
    virtual HRESULT SetMessageSink(SMI_MESSAGE_SINK* sink) = 0;   // as long as the owner
    virtual HRESULT
    Disconnect() = 0;   // from any thread, also the driver's own. Soon over, whether the other side answers or not
    virtual HRESULT WaitForDisconnect() = 0;   // until the other side has ended too, at most some seconds
    virtual int32_t GetPeerAddress(char* /* buffer */, int32_t /* size */) {
        return 0;
    }   // as a text; 0 when it has none

    // Waking threads costs most of a short call. So a thread that has to wait for the other side may receive messages itself, instead
    // of the driver's threads:
    //
    //     if (HANDLE arrival = driver->BeginReceiving()) {
    //         while (… && WaitForMultipleObjects(2, {event, arrival}, …) == WAIT_OBJECT_0 + 1 && driver->Receive() == S_OK);
    //         driver->EndReceiving();
    //     }
    virtual int32_t BeginReceiving() { return 0; }    // 0 when it can't be, or another thread receives now
    virtual HRESULT Receive() { return E_NOTIMPL; }   // hands over what has come, on this thread; a failure at the end
    virtual void EndReceiving() {}

protected:
    ~SMI_DRIVER_CONNECTION() = default;
};

struct SMI_DRIVER_LISTENER : IUnknown {   // counted
    virtual int32_t GetMessageText(int32_t text, char* buffer, int32_t size) = 0;
    virtual void deleteThis(int32_t flags) = 0;
    virtual HRESULT SetAcceptSink(SMI_ACCEPT_SINK* sink) = 0;
    virtual HRESULT Listen(const SMI_CONNECT_INFO* info) = 0;
    virtual HRESULT StopListening() = 0;

protected:
    ~SMI_DRIVER_LISTENER() = default;
};

using SMI_GET_CONNECTION = SMI_DRIVER_CONNECTION*(SMI_CONNECTION* owner);
using SMI_GET_LISTENER = SMI_DRIVER_LISTENER*(SMI_LISTENER* owner);
