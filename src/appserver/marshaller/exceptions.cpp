// What goes wrong in a component, on its way to the script that has called it.
//
// A run-time error is an exception with one text: "message;number;line;window;object;event;". One of the broker's own classes is the
// status of its name. All others travel with their class as the repository id, and their fields.

#include <charconv>

#include "appserver/client_library/exceptions.h"
#include "appserver/component/component.h"
#include "appserver/connection/connection.h"
#include "appserver/marshaller/call_base.h"
#include "class_fields.h"
#include "engine/calls/routine_execution.h"
#include "engine/error_records.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/errors.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/values.h"

namespace corvane {

namespace {

constexpr char error_id[] = "IDL:KTX/KZUserException:1.0";
constexpr int32_t error_user_exception = 20593, error_system_exception = 20594;
constexpr uint32_t first_member = 2;   // after the proxy and the text

bool descends(obThis* session, const OB_RUNTIME_CLASS& type, ob_class_hndl ancestor) {
    return ob_is_class_descendant(session, {session->typedef_group_id, ancestor}, type.id());
}

struct ErrorText {
    std::string text, window, object, event;
    int16_t number = 0, line = 0;

    // Messages have semicolons, so the fields count from the end. One that is missing is empty.
    explicit ErrorText(std::string all) {
        if (all.ends_with(';')) all.pop_back();
        std::string* const names[] = {&event, &object, &window};
        std::string fields[5];
        for (std::string& field : fields) {
            const size_t at = all.rfind(';');
            if (at == std::string::npos) break;
            field = all.substr(at + 1);
            all.resize(at);
        }
        for (int i = 0; i < 3; ++i)
            if (fields[i] != " ") *names[i] = fields[i];
        line = numberIn(fields[3]);
        number = numberIn(fields[4]);
        text = all;
    }
    static int16_t numberIn(const std::string& digits) {
        int32_t value = 0;
        std::from_chars(digits.data(), digits.data() + digits.size(), value);
        return static_cast<int16_t>(value);
    }
};

// The members of an exception whose class this session knows. Null when there is no such class.
ob_obinst* readMembers(const ValueContext& context, const std::string& className) {
    obThis* session = context.session;
    uint16_t groupId = no_group;
    const ob_class_hndl handle = ob_search_class_in_liblist(session, className.c_str(), &groupId);
    ob_obinst* made = nullptr;
    // Nobody makes objects of other classes by sending their names.
    if (handle == no_class ||
        !ob_is_class_descendant(session, {session->typedef_group_id, system_classes::ThrownObject::class_code},
                                {groupId, handle}) ||
        !rt_create_obinst(session, className.c_str(), &made) || !made)
        return nullptr;
    HeldObject exception(session, made);
    const OB_RUNTIME_CLASS* type = ob_get_obinst_runtime_class(made);
    ValueReader reader(context);
    for (uint32_t i = first_member; i < type->imageCount; ++i) {
        const Place place = Place::ofField(session, *type, i);
        ReceivedValue member;
        OB_DATA_NODE value = {};
        uint16_t group = no_group;
        if (reader.read(place, member) < 0 || makeCell(session, member, place, false, &value, &group) < 0 ||
            ob_set_field(session, made, i, &value) < 0)
            break;
        if (value.type == type_decimal || value.type == type_double) ot_free_out_node(session, &value);
    }
    exception.letGo();
    return made;
}

// "IDL:Sales/Oops:1.0" is Sales_Oops here, or else Oops.
ob_obinst* readUserException(const ValueContext& context, const std::string& id) {
    const size_t begin = id.find(':'), end = id.find(':', begin + 1);
    if (begin == std::string::npos || end == std::string::npos) return nullptr;
    std::string longName = id.substr(begin + 1, end - begin - 1);
    const std::string shortName = longName.substr(longName.rfind('/') + 1);
    for (char& letter : longName)
        if (letter == '/') letter = '_';
    ob_obinst* made = readMembers(context, longName);
    return made ? made : readMembers(context, shortName);
}

}   // namespace

void makePending(obThis* session, ob_obinst* exception) {
    if (session->exception) ob_clear_instance_ref(session, &session->exception);
    session->exception = exception;
    ob_insert_instance_ref(session, exception, &session->exception);
}

void writeError(CorvStream* stream, const RT_ERROR_STRUCT& error) {
    if (!stream->beginUserException()) return;
    const auto name = [](const char* text) { return std::string(text && *text ? text : " ") + ";"; };
    const std::string text = name(error.text) + std::to_string(error.number) + ";" + std::to_string(error.line) + ";" +
                             name(error.window) + name(error.object) + name(error.event);
    stream->writeString(error_id);
    stream->writeString(text.c_str());
    if (stream->isOk()) stream->status = corv_user_exception;
}

HRESULT writeException(const ValueContext& context, const char* package, ob_obinst* exception,
                       int32_t* isRuntimeError) {
    obThis* session = context.session;
    CorvStream* stream = context.stream;
    const OB_RUNTIME_CLASS* type = ob_get_obinst_runtime_class(exception);
    if (!type) return E_FAIL;
    if (descends(session, *type, system_classes::CORBASystemError::class_code)) {
        stream->status = corvStatusOfClass(type->name);
        KZCorvLog("CORBA System Exception in KZ Component: %s", type->name);
        return S_OK;
    }
    if (descends(session, *type, system_classes::RuntimeError::class_code)) {
        *isRuntimeError = 1;
        const errors::Record error(session, errors::recordOf(session, exception));
        if (!error) return E_OUTOFMEMORY;
        writeError(stream, *error.get());
        KZCorvLog("Runtime Error in KZ Component: %s", error->text ? error->text : "");
        return S_OK;
    }
    if (!stream->beginUserException()) return E_FAIL;
    stream->writeString(("IDL:" + std::string(package) + "/" + type->name + ":1.0").c_str());
    ValueWriter writer(context);
    const HRESULT result = writer.writeFields(exception, first_member);
    if (stream->isOk()) stream->status = result < 0 ? corv_marshal : corv_user_exception;
    return S_OK;
}

HRESULT raiseReceived(const ValueContext& context, CorvConnection* connection, int32_t& failures,
                      OB_DATA_NODE* result) {
    obThis* session = context.session;
    CorvStream* stream = context.stream;
    const int32_t status = std::exchange(stream->status, corv_ok);
    RT_ERROR_STRUCT* built = nullptr;
    ob_obinst* exception = nullptr;
    if (status == corv_user_exception) {
        ReceivedText id;
        if (!stream->readString(id.out())) return E_FAIL;
        std::string lower = id.get();
        for (char& letter : lower)
            if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
        if (lower.find("kzuserexception") != std::string::npos) {
            ReceivedText text;
            if (!stream->readString(text.out())) return E_FAIL;
            ErrorText found(text.get());
            const errors::Place place = {
                found.window.c_str(), found.object.c_str(), found.event.c_str(), false, found.line, true};
            built = errors::makeRecord(session, found.text.c_str(), found.number, place, true);
        } else {
            built = _rt_build_error_struct(session, error_user_exception, id.get());
            exception = readUserException(context, id.get());
        }
    } else {
        built = _rt_build_error_struct(session, error_system_exception, corvErrorName(status));
    }
    const errors::Record error(session, built);
    if (!error) return E_OUTOFMEMORY;
    if (!exception)
        exception = rt_create_error_exception(session, error.get(),
                                              status == corv_user_exception ? nullptr : corvExceptionClass(status));
    if (!exception) return E_FAIL;
    if (connection) {
        const HeldObject held(session, exception);
        return connection->raiseErrorEvent(error.get(), failures, result, 1, exception);
    }
    makePending(session, exception);
    return S_OK;
}

}   // namespace corvane
