// Giving work to a session: posting requests, and waiting for the answer to one.
//
// A synchronous request into another session takes these steps on the caller's thread:
//
//   ob_get_request_chain_id     the request carries the caller's call chain, so that calls back are let through
//   ob_push_reply_wait          before the request is sent, or its reply finds nobody
//   ob_add_request              on the other session, directly or through its session object or a link
//   ob_wait_for_reply           serves the requests of the same chain meanwhile (dispatch.h)
//
// `session_calls::send` does all of it.
//
// A synchronous request to a session without a thread is executed by the caller's thread. While another thread is
// inside that session, the request waits in its queue instead, and the thread inside executes it.

#pragma once

#include "objmgr/session/request.h"
#include "velmorandine/transport.h"

KZ_API HRESULT ob_push_reply_wait(obThis* session, uint32_t sequenceNumber);
KZ_API HRESULT ob_get_request_chain_id(obThis* session, GUID* out);
// Tells the queue that a host dispatches the messages of the session's thread: requests then wake it by a window
// message.
KZ_API void ob_set_external_message_loop(obThis* session, int32_t on);

// The window that gets these messages, and the name under which the message is registered.
inline constexpr char request_window_class[] = "Object Manager - Request Queue Notify";
inline constexpr char request_window_title[] = "Request Queue - notify window";
inline constexpr char request_message[] = "Kestrawin - Unowned Notify";

namespace sessions {

struct SilenceWatch {
    virtual void onSilence() = 0;   // nothing has come for half a minute, while the session waits for a reply

protected:
    ~SilenceWatch() = default;
};

// While the session's thread waits, it receives itself what comes from there, instead of being woken by another thread.
struct Source {
    platform::Counted<SMI_DRIVER_CONNECTION> connection;   // null: from nowhere
    SilenceWatch* watch = nullptr;                         // or null; it lives as long as it stands here
};
Source receiveFrom(obThis* session, Source source);   // on that thread; the source before

// By its own thread: the session belongs to a shared object. That is null until it has been made.
void setShared(obThis* session, const ob_obinst* object);
bool isShared(obThis* session);

}   // namespace sessions
