// What the two ends of a connection say to each other: the messages by which a client gets a session in a server, and uses objects there.
//
// Each begins with a header of twelve bytes: their number, "SESNSRVC", a version, a kind. The rest depends on the kind. Writers make a
// whole message out of an empty one; readers check it to the last byte, since it comes from anybody.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "distrib/transport/connection.h"

struct obThis;

namespace session_protocol {

enum Kind : uint8_t {
    connect_session = 0,
    create_session = 1,
    disconnect = 2,
    create_instance = 3,
    delete_instance = 4,
    release_instance = 5,
    invoke = 6,
    invoke_async = 7,
    get_property = 8,
    set_property = 9,
    lookup_function = 10,
    check_downcast = 11,
    get_connection_info = 12,
    get_session_info = 13,
    stop_connect = 14,
    stop_server = 15,
    was_forced_disconnect = 16,   // by the server
    exec_web = 127,

    reply_ok = 0x80,
    reply_error = 0x81,
    reply_session = 0x82,
    reply_object_id = 0x83,
    reply_result = 0x84,
    reply_connection_info = 0x85,
};

enum AccessLevel : uint8_t { refused = 0, connected = 1, administrator = 2 };

// What a client must have been granted before its server takes a message of this kind: `refused` for those by which it gets in, null for
// what no server takes from anybody.
std::optional<AccessLevel> accessNeededFor(uint8_t kind);

inline constexpr uint8_t stream_version = 0;

// What `ReadHeader` finds wrong, as the error "E07" tells it. Elsewhere the same numbers mean other faults.
inline constexpr HRESULT header_wrong_length = static_cast<HRESULT>(0x80042065),
                         header_wrong_signature = static_cast<HRESULT>(0x80042066),
                         header_no_reply = static_cast<HRESULT>(0x80042067);

struct ConnectionInfo {   // of one client, as its server reports it
    bool busy = false;    // its session runs a script, or has requests waiting
    std::string connectionName, computerName, userName, userId,
        connectString;   // the first is "Connection:" and its number
    uint32_t requestCount = 0;
    SH_TIME connectTime = {}, lastRequestTime = {};
};

struct SessionRequest {   // what a client tells of itself
    std::string clientId, computerName, userName;
    // Null when the client has not set them.
    const char* userId = nullptr;
    const char* password = nullptr;
    const char* connectString = nullptr;
    uint32_t clientSession = 0;
};

const char* nameOf(uint8_t kind);          // for traces
std::string clientIdOf(obThis* session);   // "{…}"; the call chain that its session is in now

uint32_t sessionIdOf(obThis* session);   // a running number, by which others speak of it

// ---- headers

HRESULT WriteRequestHeader(SMIMSG* message, Kind kind, uint32_t sequenceNumber /* 0: a new one */);
HRESULT WriteReplyHeader(SMIMSG* message, Kind kind, int32_t second, uint32_t sequenceNumber);
HRESULT ReadHeader(SMIMSG* message, uint8_t* version, uint8_t* kind, DataIter** reader);   // counted, behind the header

// ---- what a client asks

HRESULT WriteCreateSessionRequest(SMIMSG* message,
                                  const SessionRequest& request);   // the names of computer and user are filled in
HRESULT WriteDisconnectRequest(SMIMSG* message, obThis* session);
HRESULT WriteCreateInstanceRequest(SMIMSG* message, obThis* session, const char* className);
HRESULT WriteConnectionInfoRequest(SMIMSG* message, int32_t getAll);
HRESULT WriteSessionInfoRequest(SMIMSG* message, int32_t getAll);
HRESULT WriteStopConnectionRequest(SMIMSG* message, obThis* session, const char* connectionName, int32_t force);
HRESULT WriteStopServerRequest(SMIMSG* message, obThis* session, int32_t force);

// ---- what it gets. A server's error goes into the connection's record, and the result is `smi_error_of_server`

HRESULT ReadSessionReply(SMI_CONNECTION* connection, SMIMSG* reply, uint32_t* serverSession, uint8_t* accessLevel);
HRESULT ReadObjectIdReply(SMI_CONNECTION* connection, SMIMSG* reply, uint32_t* objectId);
HRESULT ReadOkReply(SMI_CONNECTION* connection, SMIMSG* reply);
HRESULT ReadConnectionInfoReply(SMI_CONNECTION* connection, SMIMSG* reply,
                                std::vector<ConnectionInfo>* out);   // appended
HRESULT ReadSessionInfoReply(SMI_CONNECTION* connection, SMIMSG* reply);
HRESULT ReadErrorReply(SMI_CONNECTION* connection, DataIter* reader);

// ---- what a server answers: the body, behind a header of the reply's kind

// To that request; `write` adds the body.
template <class Write>
HRESULT sendReply(SMI_CONNECTION* connection, SMIMSG* request, Kind kind, Write write) {
    uint32_t number = 0;
    HRESULT result = request->GetSequenceNumber(&number);
    if (result < 0) {
        connection->SetError(smi_bad_header, result, 0);
        return result;
    }
    platform::Counted<SMIMSG> reply;
    result = connection->CreateMessage(reply.out());
    if (result >= 0) result = WriteReplyHeader(reply.get(), kind, kind != reply_error, number);
    if (result >= 0) result = write(reply.get());
    return result < 0 ? result : connection->SendMessage(reply.get(), 0);
}

void writeError(SMIMSG* message, const RT_ERROR_STRUCT& error);
void writeConnectionInfo(SMIMSG* message, const std::vector<ConnectionInfo>& list);
HRESULT readSessionRequest(DataIter* reader, SessionRequest* out,
                           std::string (&texts)[3]);   // `texts` keeps the three that may be null

// A text of a message, at most as long as what is left of it.
HRESULT readText(DataIter* reader, std::string* out, bool* isNull = nullptr);

}   // namespace session_protocol
