// One end of a connection, whatever carries its messages.
//
// It sends messages and hands replies to those who wait for them, and requests to the service whose number they have. A client's is
// made by the service manager and connected by the name of a driver; a server's is made by its listener for each client that the driver
// lets in. `ProcessMessage` and `ConnectionLost` come from the driver's threads; nothing else does.
//
// Only questions that were asked on a connection are answered by it. A result that nobody asked for ends it: its number was damaged on
// the way, and somebody waits for it. When it is lost or disconnected, the
// waits for its replies end, and no others.

#pragma once

#include "distrib/transport/message.h"
#include "distrib/transport/settings.h"
#include "velmorandine/transport.h"

struct ob_session_object;

// What a connection's requests are for; one object a connection.
struct SMI_SERVICE : IUnknown {   // counted
    virtual void deleteThis(int32_t flags) = 0;
    virtual HRESULT HandleRequest(SMIMSG* message) = 0;   // on the transport's thread
    virtual void ConnectionLost(int32_t isClient) = 0;
    virtual void Shutdown(const char* clientId /* or null */) = 0;   // by an administrator, or for idleness
    virtual int32_t CheckIdle(int32_t timeOut) = 0;                  // 1: may be shut down
    virtual HRESULT UseSession(ob_session_object* session) = 0;      // once

protected:
    ~SMI_SERVICE() = default;
};

// Those who wait for replies. The one whose call is the innermost gets its reply first.
struct SMI_REPLY_QUEUE : IUnknown {   // counted
    virtual void deleteThis(int32_t flags) = 0;
    virtual HRESULT RegisterWaiter(uint32_t sequenceNumber) = 0;   // before the request is sent
    // Without a message the wait ends once it has taken the replies that are there: no more will come.
    virtual HRESULT PostReply(uint32_t sequenceNumber, int32_t more, SMIMSG* message) = 0;
    virtual HRESULT WaitReply(uint32_t sequenceNumber,
                              SMIMSG** out) = 0;   // counted; a failure and null when the wait was ended

protected:
    ~SMI_REPLY_QUEUE() = default;
};

struct SMI_CONNECTION : SMI_ENDPOINT {
    virtual HRESULT CreateMessage(SMIMSG** out) = 0;   // counted
    virtual HRESULT SendMessage(SMIMSG* message, int32_t replyWanted) = 0;
    virtual HRESULT WaitForReply(uint32_t sequenceNumber, SMIMSG** out) = 0;   // counted
    virtual HRESULT SetReplyQueue(SMI_REPLY_QUEUE* queue) = 0;
    virtual SMI_REPLY_QUEUE* GetReplyQueue() = 0;
    virtual HRESULT Disconnect() = 0;
    virtual HRESULT WaitForDisconnect() = 0;
    virtual HRESULT Close() = 0;
    virtual HRESULT Shutdown(const char* clientId) = 0;
    virtual HRESULT Connect() = 0;   // to where the properties say
    virtual HRESULT SetService(uint8_t id, SMI_SERVICE* service) = 0;
    virtual HRESULT GetService(uint8_t id, SMI_SERVICE** out) = 0;   // not counted; null for none
    virtual HRESULT GetListener(SMI_LISTENER** out) = 0;             // counted; null for a client's
    virtual const transport::SharedSettings& settings() = 0;
    virtual void useSettings(const transport::SharedSettings& settings) = 0;   // of its owner, from now on
    virtual HRESULT AddObject(
        IUnknown* object) = 0;   // held for the other side until it lets go, or the connection ends
    virtual HRESULT RemoveObject(IUnknown* object) = 0;
    virtual HRESULT RemoveAllObjects() = 0;
    virtual int32_t HoldsObject(IUnknown*) { return 0; }   // 1 for one that was added
    virtual int32_t HasQuestions() { return 0; }           // 1 while a reply is missing
    // The other side does nothing for this one at the moment. Said twice, questions that were open both times are lost.
    virtual void OtherIsIdle() {}
    virtual HRESULT Attach(SMI_DRIVER_CONNECTION* driver, SMI_LISTENER* listener) = 0;
    virtual HRESULT StopAccepting() = 0;
    virtual HRESULT ProcessMessage(SMIMSG* message) = 0;
    virtual HRESULT ConnectionLost() = 0;
    virtual int32_t CheckIdle(int32_t timeOut, int32_t* remaining) = 0;
    // A listener's connection is a stranger's until the application has let the client in: it may send 16 MB at most, and ends after
    // 30 seconds. The service says when that changes.
    virtual void LetIn() = 0;
    virtual int32_t IsLetIn() = 0;   // 1 at the client's end
    virtual int32_t GetPeerAddress(char* buffer,
                                   int32_t size) = 0;             // for traces; "?" and 0 when the driver knows none
    virtual HRESULT GetDriver(SMI_DRIVER_CONNECTION** out) = 0;   // counted; null while it isn't connected

protected:
    ~SMI_CONNECTION() = default;
};

// A server that can't read or serve a request answers it with a code and a text, under a service number of its own. For such a reply
// these go into the connection's error record, and the result is `smi_error_of_server`; for any other it is S_OK. `WaitForReply`
// does this by itself.
HRESULT readTransportError(SMI_CONNECTION* connection, SMIMSG* reply);

// For messages to people: the name or port under which the server of this connection, at either end, can be reached.
const char* serverNameOf(SMI_CONNECTION* connection);

SMI_REPLY_QUEUE* makeReplyQueue();   // with one reference; null when there is no memory
