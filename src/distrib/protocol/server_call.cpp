// The end that is called: reads the request, finds what it asks for, and sends back what came of it.
//
// The peer may be anybody. It reaches public functions, events and fields that the application's own classes declare, of objects that
// may be passed to other sessions at all. For everything else the answer is that of something that isn't there. Arguments are
// converted to what the routine declares, or refused: the routine itself believes its declaration.

#include <new>
#include <string>
#include <vector>

#include "distrib/protocol/connection_call.h"
#include "distrib/protocol/items.h"
#include "distrib/protocol/reach.h"
#include "distrib/protocol/value_trace.h"
#include "distrib/transport/listener.h"
#include "engine/calls/argument_binding.h"
#include "engine/calls/calls.h"
#include "foundation/text/multibyte.h"
#include "objmgr/classes/class_place.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session.h"
#include "objmgr/values/references.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"
#include "sessions/remote_instance.h"
#include "sessions/session_calls.h"

using namespace session_protocol;
using session_calls::Place;

namespace {

class ServerCall final : public ConnectionCall {
public:
    ServerCall(DKZ_RemoteSession* handle, ob_session_object* session, SMI_CONNECTION* connection, SMIMSG* request)
        : ConnectionCall(handle, session, connection) {
        message_ = platform::Counted(request);
    }
    ~ServerCall() override { session_calls::freeVariables(session(), variables_); }

    void setSequenceNumber(uint32_t) override {}   // the reply has the message's
    uint32_t getSequenceNumber() override {
        uint32_t number = 0;
        message_->GetSequenceNumber(&number);
        return number;
    }

    HRESULT ReadRequest(uint8_t kind, uint8_t version, DataIter* reader, ob_instance_handle* target) override;

    HRESULT getTarget(ob_obinst** out) override {
        *out = isRead_ ? target_->getInstance() : nullptr;
        return ready();
    }
    HRESULT getPropertyIndex(uint16_t* field) override {
        *field = field_;
        return field_ == no_symbol ? E_FAIL : ready();
    }
    HRESULT getNameForMessages(const char** name) override {
        *name = name_.c_str();
        return S_OK;
    }
    HRESULT getArgumentCount(uint16_t* count) override {
        *count = static_cast<uint16_t>(arguments_.size());
        return ready();
    }
    HRESULT takeArguments(OB_DATA_NODE** out) override;

    HRESULT reply(OB_DATA_NODE* result, int32_t freeResult) override;
    HRESULT replyWithError(RT_ERROR_STRUCT* error) override;
    HRESULT releaseTarget() override {
        if (target_ && (kind_ == delete_instance || kind_ == release_instance))
            connection_->RemoveObject(target_.get());
        target_ = {};
        return S_OK;
    }

private:
    HRESULT ready() override { return isRead_ ? S_OK : fail(smi_internal); }
    HRESULT read(uint8_t version, DataIter& reader);
    HRESULT readInvoke(DataIter& reader);
    HRESULT readProperty(DataIter& reader);
    HRESULT findField(const std::string& typeName);
    HRESULT findRoutine(std::vector<uint16_t>& groups, const OB_DATA_NODE* arguments);
    HRESULT fill(OB_DATA_NODE* cells);
    bool bind(OB_DATA_NODE* cells, const std::vector<uint16_t>& groups);
    HRESULT writeReply(const OB_DATA_NODE* result);
    uint32_t ownId() const { return sessionIdOf(session()); }

    platform::Counted<ob_instance_handle> target_;
    uint8_t kind_ = 0;
    bool isRead_ = false, isFaulty_ = false;   // the latter: the connection has the error already
    std::string signature_, resultClassName_;
    const ob_proto* routine_ = nullptr;
    OB_GROUP* group_ = nullptr;   // in which the types of the routine or the field count
    Place place_;                 // of that field
    std::vector<Parcel> arguments_;
    std::vector<session_calls::Variable> variables_;
};

// ---- the request

HRESULT ServerCall::ReadRequest(uint8_t kind, uint8_t version, DataIter* reader, ob_instance_handle* target) {
    kind_ = kind;
    target_ = platform::Counted(target);
    const HRESULT result = withinMemory([&] { return read(version, *reader); });
    isRead_ = result >= 0;
    if (isRead_ || connection_->GetErrorCode() < 0) return result;
    return result == blob_too_short ? fail(smi_incomplete) : (fail(smi_bad_message, result), result);
}

HRESULT ServerCall::read(uint8_t version, DataIter& reader) {
    if (version != stream_version) return fail(smi_unknown_version, version);
    if (!target_) return fail(smi_no_object);
    const uint32_t id = target_->getId();
    const ValueTrace values(connection_->GetTraceOptions());
    switch (kind_) {
    case invoke:
    case invoke_async: return readInvoke(reader);
    case get_property:
    case set_property: return readProperty(reader);
    case delete_instance:
        values.line("Read Destroy Request: %u", id);
        trace(trace_object_life, calls_traces::destroy_object, ownId(), id);
        break;
    case release_instance:
        isReplyWanted_ = 0;
        values.line("Read Release Request: %u", id);
        trace(trace_object_life, calls_traces::release_object, ownId(), id);
        return S_OK;
    default: return fail(smi_internal);
    }
    ob_obinst* instance = target_->getInstance();
    OB_RUNTIME_CLASS* type = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    return !type || mayCross(session(), *type) ? S_OK : fail(smi_no_object);
}

HRESULT ServerCall::readInvoke(DataIter& reader) {
    isReplyWanted_ = kind_ == invoke;
    uint16_t count = 0;
    HRESULT result = readText(&reader, &name_);
    if (result >= 0) result = readText(&reader, &signature_);
    if (result >= 0) result = reader.GetUShort(&count);
    if (result < 0) return result;
    const ValueTrace values(connection_->GetTraceOptions());
    values.line("Read Invoke Request: %u.%s(%s)", target_->getId(), name_.c_str(), signature_.c_str());
    const ValueTrace::Nested nested(values);
    for (uint16_t i = 0; i < count; ++i)
        if (result = readValue(context(), &reader, true, &arguments_.emplace_back()); result < 0) return result;
    trace(trace_object_calls, calls_traces::invoke, ownId(), target_->getId(), name_.c_str(), signature_.c_str(), count,
          isReplyWanted_ ? "SYNCHRONOUS" : "ASYNCHRONOUS");
    return S_OK;
}

HRESULT ServerCall::readProperty(DataIter& reader) {
    const bool isSet = kind_ == set_property;
    std::string typeName;
    HRESULT result = readText(&reader, &name_);
    if (result >= 0) result = readText(&reader, &typeName);
    if (result < 0) return result;
    const ValueTrace values(connection_->GetTraceOptions());
    values.line(isSet ? "Read SetProp Request: %u.%s(%s)" : "Read GetProp Request: %u.%s(%s)", target_->getId(),
                name_.c_str(), typeName.c_str());
    const ValueTrace::Nested nested(values);
    if (isSet) result = readValue(context(), &reader, false, &arguments_.emplace_back());
    if (result >= 0) result = findField(typeName);
    if (result >= 0)
        trace(trace_object_calls, isSet ? calls_traces::set_property : calls_traces::get_property, ownId(),
              target_->getId(), name_.c_str(), typeName.c_str());
    if (!isSet) resultClassName_ = typeName;
    return result;
}

// A field that can't be reached keeps the number of none, and using it is an error of the script. One of another type is a message
// that speaks of another class.
HRESULT ServerCall::findField(const std::string& typeName) {
    ob_obinst* instance = target_->getInstance();
    OB_RUNTIME_CLASS* own = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    if (!own || !mayCross(session(), *own)) return S_OK;
    std::string name = name_;
    for (char& letter : name)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    const FoundField found = ::findField(session(), own->group, own->handle, name.c_str(), nullptr);
    const uint16_t index = found.index;
    if (index == no_symbol || index >= own->imageCount || scopeOf(found.declaring) == scope_system) return S_OK;
    const OB_ACCESS access = kind_ == set_property ? writeAccessOf(found.marks) : readAccessOf(found.marks);
    if (accessOf(*found.cell) != access_public || access != access_public) return S_OK;
    const char* declared = ot_get_class_name(session(), own->group, own->image[index].type);
    if (!declared || text::compareTextNoCase(declared, typeName.c_str()) != 0) return E_FAIL;
    field_ = index;
    group_ = own->group;
    const uint16_t declaredType = own->image[index].type;
    place_ = {group_, declaredType};
    if (const OB_DATA_NODE* field = ob_instance_lv(session(), instance, index); field && declaredType != type_any) {
        place_ = Place::of(group_, *field);   // an `any` has the type of what it holds now
        place_.type = declaredType;
    }
    return S_OK;
}

// ---- arguments, and the routine that they are for

HRESULT ServerCall::findRoutine(std::vector<uint16_t>& groups, const OB_DATA_NODE* arguments) {
    ob_obinst* instance = target_->getInstance();
    OB_RUNTIME_CLASS* own = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    if (!own || !mayCross(session(), *own)) return ob_routine_not_found;
    const bool isEvent = name_.starts_with('+');
    if (signature_.empty()) {
        calls::RoutineMatch match;
        if (calls::findRoutine(session(), own->group, own->handle, name_.c_str() + isEvent,
                               isEvent ? events_only : functions_only, arguments, groups.data(),
                               static_cast<uint16_t>(arguments_.size()), &match))
            row_ = match.row;
    } else {
        OB_GROUP* group = nullptr;
        ob_proto_entry* found = nullptr;
        ob_find_vtable_entry_by_signature(own_, instance, name_.c_str(), signature_.c_str(), &group, &found, 1);
        if (found) row_ = found->proto->vtable_id;
    }
    if (row_ != ob_vtable_id::none && mayBeCalled(session(), *own, row_, &group_, &routine_)) return S_OK;
    row_ = ob_vtable_id::none;
    return isEvent ? ob_nothing_called : ob_routine_not_found;   // whoever triggers an event need not know of it
}

bool ServerCall::bind(OB_DATA_NODE* cells, const std::vector<uint16_t>& groups) {
    const uint16_t count = routine_->argumentCount();
    if (count != arguments_.size()) return false;
    const OB_PROTO_ARG* formals = count ? group_->types->argumentTexts->at<OB_PROTO_ARG>(routine_->arg_descs) : nullptr;
    for (uint16_t i = 0; i < count; ++i) {
        OB_DATA_NODE& cell = cells[i];
        const OB_PROTO_ARG& formal = formals[i];
        OT_REFPAK* packet = cell.isReference() ? cell.reference.get() : nullptr;
        session_calls::typeNull(session(), cell, *group_, formal);
        calls::OB_ARG_OWNED owner;
        if (!calls::bind(session(), cell, groups[i], {group_, &formal}, &owner)) return false;
        if (!packet || cell.isReference()) continue;
        // A value was wanted. The variable keeps its own until the reply has it.
        if (owner == calls::arg_untouched) {
            const uint16_t passing = cell.flags & cell_passing;
            cell.flags &= static_cast<uint16_t>(~cell_passing);
            ot_copy_value(session(), groups[i], &cell, 1, 0, 0);
            cell.flags |= passing;
        }
        // Like all arguments with an object (session_calls::freeArguments).
        if (cell.holdsObject() && cell.instance) ob_insert_instance_ref(session(), cell.instance, &cell.instance);
        references::release(session(), packet);
    }
    return true;
}

HRESULT ServerCall::fill(OB_DATA_NODE* cells) {
    std::vector<uint16_t> groups(arguments_.size(), no_group);
    for (size_t i = 0; i < arguments_.size(); ++i) {
        session_calls::UnpackFault fault;
        const HRESULT result = session_calls::unpack(session(), arguments_[i], true, cells + i, &groups[i], &fault);
        if (result < 0) {
            isFaulty_ = fault.kind != fault.none;
            return isFaulty_ ? report(fault) : result;
        }
        if (cells[i].isReference()) {
            groups[i] = cells[i].reference->group;
            variables_.push_back({cells[i].reference->cell, groups[i], i});
        }
    }
    if (kind_ == set_property)
        return field_ != no_symbol && session_calls::conform(session(), cells[0], groups[0], place_) ? S_OK : E_FAIL;
    const HRESULT found = findRoutine(groups, cells);
    if (found != S_OK) return found;
    return bind(cells, groups) ? S_OK : ob_bad_reference_argument;
}

HRESULT ServerCall::takeArguments(OB_DATA_NODE** out) {
    *out = nullptr;
    if (!isRead_) return fail(smi_internal);
    return session_calls::makeArguments(
        session(), arguments_.size(), [this](OB_DATA_NODE* cells) { return withinMemory([&] { return fill(cells); }); },
        out);
}

// ---- what came of it

HRESULT ServerCall::writeReply(const OB_DATA_NODE* result) {
    if (!result) return sendReply(connection_.get(), message_.get(), reply_ok, [](SMIMSG*) { return S_OK; });
    return sendReply(connection_.get(), message_.get(), reply_result, [&](SMIMSG* message) -> HRESULT {
        const ValueTrace values(connection_->GetTraceOptions());
        values.line("Write Invoke Reply:");
        const ValueTrace::Nested nested(values);
        const uint16_t group = group_ ? group_->id : no_group;
        Parcel parcel;
        HRESULT done = session_calls::pack(session(), result, {resultClassName_.c_str(), true, group}, &parcel);
        if (done >= 0) done = writeValue(context(), message, parcel);
        if (done < 0) return done;
        values.line("Write Returned Reference Args: (%u)", static_cast<unsigned>(variables_.size()));
        done = ItemWriter(message).number(static_cast<uint32_t>(variables_.size())).result();
        for (const session_calls::Variable& variable : variables_) {
            const std::string& asClassName = arguments_[variable.argument].details->asClassName;
            Parcel value;
            if (done >= 0)
                done =
                    session_calls::pack(session(), variable.cell, {asClassName.c_str(), true, variable.group}, &value);
            if (done >= 0) done = writeValue(context(), message, value);
        }
        return done;
    });
}

HRESULT ServerCall::reply(OB_DATA_NODE* result, int32_t freeResult) {
    trace(trace_object_life, calls_traces::succeeded, 0);
    HRESULT done = S_OK;
    if (isReplyWanted_) {
        done = withinMemory([&] { return writeReply(result); });
        trace(trace_object_life, calls_traces::send_result, ownId(), done < 0 ? "FAILED" : "SUCCEEDED", done);
        // A value that can't be sent: the caller must hear of it.
        if (done < 0 && connection_->GetErrorCode() >= 0) fail(smi_internal);
    }
    session_calls::freeVariables(session(), variables_);
    if (result && freeResult) ot_free_out_node(session(), result);
    return done;
}

HRESULT ServerCall::replyWithError(RT_ERROR_STRUCT* error) {
    session_calls::freeVariables(session(), variables_);
    if (!error) return fail(smi_ended_abnormally);   // the service answers with it
    trace(trace_object_life, calls_traces::failed, E_FAIL);
    const auto text = [](const char* from) { return from ? from : ""; };
    trace(trace_always, calls_traces::runtime_error, ownId(), text(error->text), error->number, text(error->window),
          text(error->object), text(error->event), error->line);
    if (isFaulty_ || !isReplyWanted_) return S_OK;   // the service answers with the connection's error
    platform::Counted<SMI_LISTENER> listener;
    connection_->GetListener(listener.out());
    if (listener && session()->halt) return S_OK;   // it ends the client's connection, and so the wait
    return sendReply(connection_.get(), message_.get(), reply_error, [&](SMIMSG* message) {
        writeError(message, *error);
        return S_OK;
    });
}

}   // namespace

DkzCallObject* makeServerCall(DKZ_RemoteSession* handle, ob_session_object* session, SMI_CONNECTION* connection,
                              SMIMSG* request) {
    return new (std::nothrow) ServerCall(handle, session, connection, request);
}
