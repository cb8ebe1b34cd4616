#include "distrib/protocol/session_protocol.h"

#include <atomic>
#include <cstdio>
#include <memory>

#include "distrib/protocol/items.h"
#include "foundation/memory/skzheap.h"
#include "objmgr/session/request.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/session/session_state.h"
#include "platform/names.h"
#include "sessions/request_queue.h"

namespace session_protocol {

namespace {

constexpr uint16_t header_length = 12;
constexpr char signature[] = "SESNSRVC";
constexpr size_t signature_length = sizeof signature - 1;
constexpr uint8_t nothing_read = 0xFF;

// What `readText` gets from a reader, until it has a text of its own.
struct FreeText {
    void operator()(char* text) const { KzHeap_free(text); }
};

HRESULT writeHeader(SMIMSG* message, Kind kind) {
    message->Reset();
    return ItemWriter(message)
        .word(header_length)
        .bytes(signature, signature_length)
        .byte(stream_version)
        .byte(kind)
        .result();
}

// A request whose body `write` adds.
template <class Write>
HRESULT writeRequest(SMIMSG* message, Kind kind, Write write) {
    return withinMemory([&]() -> HRESULT {
        if (const HRESULT result = WriteRequestHeader(message, kind, 0); result < 0) return result;
        ItemWriter items(message);
        write(items);
        return items.result();
    });
}

// Replies come from a server that may be anything: what can't be read is recorded as a fault of the message.
HRESULT reportUnreadable(SMI_CONNECTION* connection, HRESULT code) {
    if (code == blob_too_short)
        connection->SetError(smi_incomplete);
    else
        connection->SetError(smi_bad_message, code, 0);
    return code;
}

// Hands the body of an expected reply to `read`. `prepare` looks at the message first.
template <class Read>
HRESULT readReply(SMI_CONNECTION* connection, SMIMSG* reply, Kind expected, Read read) {
    int32_t isReply = 0, second = 0, more = 0;
    if (!reply || reply->GetFlags(&isReply, &second, &more) < 0 || !isReply)
        return reportUnreadable(connection, header_no_reply);
    uint8_t version = 0, kind = 0;
    platform::Counted<DataIter> reader;
    if (const HRESULT result = ReadHeader(reply, &version, &kind, reader.out()); result < 0)
        return reportUnreadable(connection, result);
    if (kind == reply_error) {
        const HRESULT result = ReadErrorReply(connection, reader.get());
        return result < 0 ? reportUnreadable(connection, result) : smi_error_of_server;
    }
    if (kind != expected) {
        connection->SetError(smi_internal, 0);
        return smi_internal;
    }
    const HRESULT result = withinMemory([&] { return read(*reader.get()); });
    return result == blob_too_short ? reportUnreadable(connection, result) : result;
}

HRESULT readInfo(DataIter& reader, uint8_t format, ConnectionInfo& out) {
    HRESULT result = S_OK;
    const auto text = [&](std::string& place) {
        if (result >= 0) result = readText(&reader, &place);
    };
    text(out.connectionName);
    text(out.computerName);
    text(out.userName);
    int32_t busy = 0;
    if (result >= 0) result = reader.GetBool(&busy);
    if (result >= 0) result = reader.GetULong(&out.requestCount);
    if (result >= 0) result = reader.GetDateTime(&out.connectTime);
    if (result >= 0) result = reader.GetDateTime(&out.lastRequestTime);
    if (format != 0) {
        text(out.userId);
        text(out.connectString);
    }
    out.busy = busy;
    return result;
}

struct SessionNumber {
    uint32_t id = 0;
};
constinit std::atomic<uint32_t> lastSession{0};

}   // namespace

const char* nameOf(uint8_t kind) {
    switch (kind) {
    case connect_session: return "CONNECT_SESSION";
    case create_session: return "CREATE_SESSION";
    case disconnect: return "DISCONNECT";
    case create_instance: return "CREATE_INSTANCE";
    case delete_instance: return "DELETE_INSTANCE";
    case release_instance: return "RELEASE_INSTANCE";
    case invoke: return "INVOKE";
    case invoke_async: return "INVOKE_ASYNC";
    case get_property: return "GET_PROPERTY";
    case set_property: return "SET_PROPERTY";
    case lookup_function: return "LOOKUP_FUNCTION";
    case check_downcast: return "CHECK_DOWNCAST";
    case get_connection_info: return "GET_CONNECTION_INFO";
    case get_session_info: return "GET_SESSION_INFO";
    case stop_connect: return "STOP_CONNECT";
    case stop_server: return "STOP_SERVER";
    case was_forced_disconnect: return "WAS_FORCED_DISCONNECT";
    case exec_web: return "EXEC_WEB_KZ";
    case reply_ok: return "REPLY_OK";
    case reply_error: return "REPLY_ERROR";
    case reply_session: return "REPLY_SESSION";
    case reply_object_id: return "REPLY_OBJECT_ID";
    case reply_result: return "REPLY_RESULT";
    case reply_connection_info: return "REPLY_CONNECTION_INFO";
    default: return "####<UNKNOWN>####";
    }
}

std::optional<AccessLevel> accessNeededFor(uint8_t kind) {
    switch (
        static_cast<Kind>(kind)) {   // without a default, so that a new kind doesn't compile before it has its level
    case create_session:
    case exec_web: return refused;
    case disconnect:
    case create_instance:
    case delete_instance:
    case release_instance:
    case invoke:
    case invoke_async:
    case get_property:
    case set_property:
    case get_connection_info:   // of all others only for administrators
    case get_session_info: return connected;
    case stop_connect:
    case stop_server: return administrator;
    case connect_session:
    case lookup_function:
    case check_downcast:
    case was_forced_disconnect:
    case reply_ok:
    case reply_error:
    case reply_session:
    case reply_object_id:
    case reply_result:
    case reply_connection_info: return std::nullopt;
    }
    return std::nullopt;
}

std::string clientIdOf(obThis* session) {
    GUID id = {};
    ob_get_request_chain_id(session, &id);
    char text[40];
    const uint8_t* rest = id.data4;
    std::snprintf(text, sizeof text, "{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", id.data1, id.data2, id.data3,
                  rest[0], rest[1], rest[2], rest[3], rest[4], rest[5], rest[6], rest[7]);
    return text;
}

uint32_t sessionIdOf(obThis* session) {
    SessionLocked locked(session);
    uint32_t& id = partOf<SessionNumber>(session).id;
    if (!id) id = ++lastSession;
    return id;
}

// ---- headers

HRESULT WriteRequestHeader(SMIMSG* message, Kind kind, uint32_t sequenceNumber) {
    if (kind == release_instance || kind == invoke_async || kind == was_forced_disconnect) message->expectNoReply();
    const HRESULT result = message->InitRequest(0, sequenceNumber);
    return result < 0 ? result : writeHeader(message, kind);
}

HRESULT WriteReplyHeader(SMIMSG* message, Kind kind, int32_t second, uint32_t sequenceNumber) {
    const HRESULT result = message->InitReply(0, second, sequenceNumber, 0);
    return result < 0 ? result : writeHeader(message, kind);
}

HRESULT ReadHeader(SMIMSG* message, uint8_t* version, uint8_t* kind, DataIter** out) {
    *out = nullptr;
    *version = *kind = nothing_read;
    platform::Counted<DataIter> reader;
    uint8_t service = 0, read[2] = {};
    uint16_t length = 0;
    HRESULT result = message->GetServiceId(&service);
    if (result >= 0) result = message->CreatePayloadReader(reader.out());
    if (result >= 0) result = reader->Reset();
    if (result >= 0) result = reader->GetUShort(&length);
    if (result >= 0 && length != header_length) result = header_wrong_length;
    char found[signature_length] = {};
    for (char& character : found)
        if (result >= 0) result = reader->GetByte(reinterpret_cast<uint8_t*>(&character));
    if (result >= 0 && std::memcmp(found, signature, signature_length) != 0) result = header_wrong_signature;
    for (uint8_t& byte : read)
        if (result >= 0) result = reader->GetByte(&byte);
    if (result < 0) return result;
    *version = read[0];
    *kind = read[1];
    *out = reader.detach();
    return S_OK;
}

// ---- what a client asks

HRESULT WriteCreateSessionRequest(SMIMSG* message, const SessionRequest& request) {
    return writeRequest(message, create_session, [&](ItemWriter& items) {
        const auto known = [](const std::string& name) { return name.empty() ? std::string("<unknown>") : name; };
        items.text(request.clientId)
            .text(known(request.computerName.empty() ? platform::computerName() : request.computerName))
            .text(known(request.userName.empty() ? platform::userName() : request.userName))
            .text(request.userId)
            .text(request.password)
            .text(request.connectString)
            .number(request.clientSession);
    });
}

HRESULT WriteDisconnectRequest(SMIMSG* message, obThis* session) {
    return writeRequest(message, disconnect, [&](ItemWriter& items) { items.text(clientIdOf(session)); });
}

HRESULT WriteCreateInstanceRequest(SMIMSG* message, obThis* session, const char* className) {
    return writeRequest(message, create_instance,
                        [&](ItemWriter& items) { items.text(clientIdOf(session)).text(className); });
}

HRESULT WriteConnectionInfoRequest(SMIMSG* message, int32_t getAll) {
    return writeRequest(message, get_connection_info, [&](ItemWriter& items) { items.boolean(getAll); });
}

HRESULT WriteSessionInfoRequest(SMIMSG* message, int32_t getAll) {
    return writeRequest(message, get_session_info, [&](ItemWriter& items) { items.boolean(getAll); });
}

HRESULT WriteStopConnectionRequest(SMIMSG* message, obThis* session, const char* connectionName, int32_t force) {
    return writeRequest(message, stop_connect, [&](ItemWriter& items) {
        items.text(clientIdOf(session)).text(connectionName).boolean(force);
    });
}

HRESULT WriteStopServerRequest(SMIMSG* message, obThis* session, int32_t force) {
    return writeRequest(message, stop_server,
                        [&](ItemWriter& items) { items.text(clientIdOf(session)).boolean(force); });
}

// ---- what it gets

HRESULT ReadSessionReply(SMI_CONNECTION* connection, SMIMSG* reply, uint32_t* serverSession, uint8_t* accessLevel) {
    *serverSession = 0;
    *accessLevel = refused;
    // A server that writes wide characters can't be understood any further.
    if (platform::Counted<DataIter> reader; reply && reply->CreatePayloadReader(reader.out()) >= 0)
        if (reply->GetHeaderFlag()) {
            connection->WaitForDisconnect();
            connection->SetError(smi_wide_characters, 0);
            return smi_wide_characters;
        }
    return readReply(connection, reply, reply_session, [&](DataIter& reader) -> HRESULT {
        uint8_t level = 0;
        HRESULT result = reader.GetULong(serverSession);
        if (result >= 0) result = reader.GetByte(&level);
        if (result >= 0) *accessLevel = level;
        return result;
    });
}

HRESULT ReadObjectIdReply(SMI_CONNECTION* connection, SMIMSG* reply, uint32_t* objectId) {
    *objectId = 0;
    return readReply(connection, reply, reply_object_id, [&](DataIter& reader) { return reader.GetULong(objectId); });
}

HRESULT ReadOkReply(SMI_CONNECTION* connection, SMIMSG* reply) {
    return readReply(connection, reply, reply_ok, [](DataIter&) { return S_OK; });
}

HRESULT ReadConnectionInfoReply(SMI_CONNECTION* connection, SMIMSG* reply, std::vector<ConnectionInfo>* out) {
    return readReply(connection, reply, reply_connection_info, [&](DataIter& reader) -> HRESULT {
        uint8_t format = 0;
        uint32_t count = 0;
        HRESULT result = reader.GetByte(&format);
        if (result >= 0 && format > 1) {
            connection->SetError(smi_unknown_version, format, 0);
            return smi_unknown_version;
        }
        if (result >= 0) result = reader.GetULong(&count);
        for (uint32_t i = 0; result >= 0 && i < count; ++i) {   // each takes bytes, so a false count ends soon
            ConnectionInfo info;
            result = readInfo(reader, format, info);
            if (result >= 0) out->push_back(std::move(info));
        }
        return result;
    });
}

HRESULT ReadSessionInfoReply(SMI_CONNECTION*, SMIMSG*) {
    return E_FAIL;   // no reply is defined
}

HRESULT ReadErrorReply(SMI_CONNECTION* connection, DataIter* reader) {
    return withinMemory([&]() -> HRESULT {
        std::string text, names[3];
        int16_t number = 0;
        uint16_t line = 0;
        HRESULT result = readText(reader, &text);
        if (result >= 0) result = reader->GetShort(&number);
        if (result >= 0) result = reader->GetUShort(&line);
        for (std::string& name : names)
            if (result >= 0) result = readText(reader, &name);
        if (result < 0) return result;
        const RT_ERROR_STRUCT error = {nullptr,         text.data(),     number,         static_cast<int16_t>(line),
                                       names[0].data(), names[1].data(), names[2].data()};
        connection->settings()->errors.set(error);
        return S_OK;
    });
}

// ---- what a server answers

void writeError(SMIMSG* message, const RT_ERROR_STRUCT& error) {
    ItemWriter(message)
        .text(error.text)
        .word(static_cast<uint16_t>(error.number))
        .word(static_cast<uint16_t>(error.line))
        .text(error.window)
        .text(error.object)
        .text(error.event);
}

void writeConnectionInfo(SMIMSG* message, const std::vector<ConnectionInfo>& list) {
    constexpr uint8_t record_format = 1;
    ItemWriter items(message);
    items.byte(record_format).number(static_cast<uint32_t>(list.size()));
    for (const ConnectionInfo& info : list)
        items.text(info.connectionName)
            .text(info.computerName)
            .text(info.userName)
            .boolean(info.busy)
            .number(info.requestCount)
            .time(info.connectTime)
            .time(info.lastRequestTime)
            .text(info.userId)
            .text(info.connectString);
}

HRESULT readSessionRequest(DataIter* reader, SessionRequest* out, std::string (&texts)[3]) {
    return withinMemory([&]() -> HRESULT {
        HRESULT result = S_OK;
        for (std::string* text : {&out->clientId, &out->computerName, &out->userName})
            if (result >= 0) result = readText(reader, text);
        const char** places[] = {&out->userId, &out->password, &out->connectString};
        for (size_t i = 0; i < std::size(texts); ++i) {
            bool isNull = true;
            if (result >= 0) result = readText(reader, &texts[i], &isNull);
            *places[i] = isNull ? nullptr : texts[i].c_str();
        }
        return result < 0 ? result : reader->GetULong(&out->clientSession);
    });
}

HRESULT readText(DataIter* reader, std::string* out, bool* isNull) {
    char* text = nullptr;
    const HRESULT result = reader->GetString(nullptr, nullptr, &text);
    if (result < 0) return result;
    const std::unique_ptr<char, FreeText> owned(text);
    if (isNull) *isNull = !text;
    return withinMemory([&] {
        *out = text ? text : "";
        return S_OK;
    });
}

}   // namespace session_protocol
