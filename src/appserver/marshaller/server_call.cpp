// The called end: reads the arguments as the routine declares them, and writes what came of it.

#include "appserver/component/current_call.h"
#include "appserver/marshaller/call_base.h"
#include "engine/calls/argument_binding.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/errors.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/references.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"
#include "sessions/session_calls.h"

namespace corvane {

// Whether an argument only carries a value back is told by its name, since the declaration knows
// just "by reference". Upper-case ASCII letters are lowered in a copy first, so Total__OUT counts
// as well as total__out. An argument passed by value or without a name is never out-only.
bool isOutOnly(OB_GROUP* group, const OB_PROTO_ARG& argument) {
    constexpr std::string_view ending = "__out";
    if (argument.passMode() != pass_reference || argument.name == no_position) return false;
    std::string name = group->types->classTexts->textAt(argument.name);
    for (char& letter : name)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return name.ends_with(ending);
}

namespace {

// Number given to the error built when neither the caller nor the session has one with a text.
constexpr int32_t error_outside_function = 20535;

// One object serves one call, in a fixed order: setArguments() before readRequest(), because an
// invocation is checked against the count, then takeArguments(), then one of the replies. The
// places, the null flags and the variables gathered on the way in are what the reply is written
// from.
class ServerCall final : public CallBase {
public:
    ServerCall(CorvSessionLink* link, ob_session_object* session, ob_instance_handle* called, CorvStream* stream)
        : CallBase(link, session, stream), called_(called) {}
    // A call may end without any reply, and the variables noted by fill() are then freed here.
    ~ServerCall() override { session_calls::freeVariables(session(), variables_); }

    // Only the count is kept. The values come from the stream and their types from the prototype,
    // so the nodes are not looked at.
    HRESULT setArguments(uint16_t count, OB_DATA_NODE*) override {
        count_ = count;
        return S_OK;
    }
    // A handle given here replaces the one from the constructor. Of the failures only not_sendable
    // reaches the caller as it is, the others become E_FAIL. isRead_ is set last, and until then
    // the getters and takeArguments() refuse.
    HRESULT readRequest(int32_t kind, ob_instance_handle* called, const char* operation, ob_obinst* instance) override {
        if (called) called_ = platform::Counted(called);
        const HRESULT result = guarded([&] { return read(kind, operation, instance); });
        isRead_ = result >= 0;
        return isRead_ || result == not_sendable ? result : E_FAIL;
    }

    // From here on getTarget() gives null, though it still succeeds after a good read.
    HRESULT releaseTarget() override {
        called_ = {};
        return S_OK;
    }
    HRESULT getTarget(ob_obinst** out) override {
        *out = isRead_ && called_ ? called_->getInstance() : nullptr;
        return ready();
    }
    // Counts the parcels still held, so it has to be asked before takeArguments(), which clears
    // them.
    HRESULT getArgumentCount(uint16_t* count) override {
        *count = static_cast<uint16_t>(arguments_.size());
        return ready();
    }
    HRESULT takeArguments(OB_DATA_NODE** out) override;

    // With a nonzero freeResult the node belongs to this method, which frees it even when writing
    // failed or the call is one-way.
    HRESULT reply(OB_DATA_NODE* result, int32_t freeResult) override {
        const HRESULT done = isTwoWay ? guarded([&] { return write(result); }) : S_OK;
        if (done < 0 && stream_->isOk()) stream_->status = corv_marshal;   // the caller must hear of it
        // Only after the write, which reads the final values out of these variables' cells.
        session_calls::freeVariables(session(), variables_);
        if (result && freeResult) ot_free_out_node(session(), result);
        return done;
    }
    HRESULT replyWithError(RT_ERROR_STRUCT* error) override {
        session_calls::freeVariables(session(), variables_);
        // With no error to describe, the status of the stream is all that can tell the caller. A
        // failure already noted there is kept.
        if (!error) {
            if (stream_->isOk()) stream_->status = corv_internal;
            return S_OK;
        }
        int32_t show = 0, action = 0;
        return writeRuntimeErrorReply(error, &show, &action) ? S_OK : E_FAIL;
    }
    HRESULT replyWithException(ob_obinst* exception) override {
        session_calls::freeVariables(session(), variables_);
        if (!isTwoWay) return S_OK;
        const char* package = nullptr;
        link_->getPackageName(&package);
        return guarded([&] { return writeException(context(), package ? package : "", exception, &hadRuntimeError); });
    }
    // Returns 1 for success and 0 for failure, not an HRESULT. Both outputs are set to 1 on every
    // path, also for a one-way call, for which nothing is written.
    int32_t writeRuntimeErrorReply(RT_ERROR_STRUCT* error, int32_t* show, int32_t* action) override {
        *show = *action = hadRuntimeError = 1;
        if (!isTwoWay) return 1;
        RT_ERROR_STRUCT* made = nullptr;
        // An error without a text is replaced by the session's current one, and if that has no
        // text either, by one built with the name of the routine. Only the replacement is freed
        // below; the error passed in stays with its owner.
        if (!error || !error->text) {
            made = _rt_get_current_error_struct(session(), session());
            if (!made || !made->text) {
                if (made) rt_free_error_struct(session(), made);
                made = _rt_build_error_struct(session(), error_outside_function, name_.c_str());
            }
            error = made;
        }
        const HRESULT written = error ? guarded([&] { return writeError(stream_, *error), S_OK; }) : E_FAIL;
        if (made) rt_free_error_struct(session(), made);
        return written >= 0;
    }

private:
    HRESULT ready() override { return isRead_ ? S_OK : E_FAIL; }
    HRESULT read(int32_t kind, const char* operation, ob_obinst* instance);
    HRESULT readInvoke(ValueReader& reader, const OB_RUNTIME_CLASS& type);
    HRESULT fill(OB_DATA_NODE* cells);
    HRESULT write(const OB_DATA_NODE* result);
    HRESULT writeResult(ValueWriter& writer, const OB_DATA_NODE* result);

    platform::Counted<ob_instance_handle> called_;
    bool isRead_ = false;
    uint16_t count_ = 0;
    OB_GROUP* group_ = nullptr;   // in which the types of the routine count
    const OB_PROTO_ARG* formals_ = nullptr;
    // Runs parallel to arguments_ but outlives it: write() looks up the place of a variable here
    // after the parcels are gone.
    std::vector<Place> places_;   // of the arguments
    // Void until a prototype or a property is found, so a reply to a property set carries no
    // value.
    Place result_ = {nullptr, type_void};
    std::vector<ReceivedValue> arguments_;
    // One for each argument by reference: its cell, the group of its type and the index of the
    // argument.
    std::vector<session_calls::Variable> variables_;
};

// ---- the request

HRESULT ServerCall::read(int32_t kind, const char* operation, ob_obinst* instance) {
    // Kept because fill() and write() choose their way by it.
    operation_ = kind;
    if (kind < call_invoke || kind > call_release) return not_sendable;
    // Neither of these has a body to read, so the instance and the name are not needed.
    if (kind == call_destroy || kind == call_release) return S_OK;
    name_ = operation;
    const OB_RUNTIME_CLASS* type = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    if (!type) return E_FAIL;
    const ValueContext values = context();
    const ValueTrace trace(values.trace);
    const uint32_t id = called_ ? called_->getId() : 0;
    const char* line = kind == call_invoke         ? "Read Invoke Request: %u.%s"
                       : kind == call_set_property ? "Read SetProp Request: %u.%s"
                                                   : "Read GetProp Request: %u.%s";
    trace.line(line, id, operation);
    const ValueTrace::Nested nested(trace);
    ValueReader reader(values);
    HRESULT result = S_OK;
    if (kind == call_invoke) {
        result = readInvoke(reader, *type);
    } else {
        // A property has no prototype; its place comes from the field itself. Void means that
        // there is nothing a value could be read as.
        const Place place = Place::ofField(session(), *type, field_);
        if (place.type == type_void) return E_FAIL;
        // A get brings no value. Its place is only remembered, for the reply.
        if (kind == call_get_property) {
            result_ = place;
        } else {
            // The new value is treated as argument 0, with its place at the same index, which is
            // where fill() looks.
            places_.push_back(place);
            result = reader.read(place, arguments_.emplace_back());
        }
    }
    if (result >= 0) stream_->endRequest();
    // The reader may succeed while the stream has failed, so both have to be good.
    return result < 0 ? result : stream_->isOk() ? S_OK : E_FAIL;
}

HRESULT ServerCall::readInvoke(ValueReader& reader, const OB_RUNTIME_CLASS& type) {
    group_ = type.group;
    ob_class_hndl handle = type.handle;
    // The group is passed by address, so everything below takes it from group_ after the lookup
    // and not from `type`.
    const ob_proto_entry* entry = ob_get_prototype(session(), &group_, &handle, row_);
    // The counts must agree exactly. With three arguments declared and two announced, the reader
    // would take the bytes of something else for the third.
    if (!entry || entry->proto->argumentCount() != count_) return E_FAIL;
    classGroup = group_->id;
    result_ = {group_, entry->proto->return_type};
    formals_ = count_ ? group_->types->argumentTexts->at<OB_PROTO_ARG>(entry->proto->arg_descs) : nullptr;
    // One flag more than there are arguments: index 0 is the result and argument i has i + 1.
    // Three arguments make four flags, the last of them for argument 2.
    nulls_.values.assign(count_ + 1u, 0);
    arguments_.reserve(count_);
    for (uint16_t i = 0; i < count_; ++i) {
        const Place& place = places_.emplace_back(placeOfArgument(group_, formals_[i]));
        ReceivedValue& value = arguments_.emplace_back();
        // An out-only argument takes no bytes from the stream. Reading one for it would shift all
        // the arguments after it.
        const HRESULT result = formals_[i].passMode() == pass_reference
                                   ? reader.readVariable(place, !isOutOnly(group_, formals_[i]), value)
                                   : reader.read(place, value);
        if (result < 0) return result;
    }
    if (!carriesNulls(name_)) return S_OK;
    // The flags cover only what was sent, so out-only arguments are left out here just as they
    // were among the values.
    std::vector<Parcel*> sent;
    for (uint16_t i = 0; i < count_; ++i)
        if (!isOutOnly(group_, formals_[i])) sent.push_back(&arguments_[i]);
    if (!nulls_.read(stream_, sent)) return E_FAIL;
    for (uint16_t i = 0; i < count_; ++i) {
        if (!nulls_.values[i + 1u]) continue;
        Parcel& value = arguments_[i];
        // For an argument by reference the parcel is the variable, and the null belongs to the
        // value inside it.
        setNull(value.kind == Parcel::reference ? value.details->items[0] : value);
    }
    return S_OK;
}

HRESULT ServerCall::fill(OB_DATA_NODE* cells) {
    for (size_t i = 0; i < arguments_.size(); ++i) {
        OB_DATA_NODE& cell = cells[i];
        uint16_t group = no_group;
        // A property set has a single value and no formals_, so it leaves the loop in the first
        // round.
        if (operation_ == call_set_property) return makeCell(session(), arguments_[i], places_[i], true, &cell, &group);
        const HRESULT result = session_calls::unpack(session(), arguments_[i], true, &cell, &group);
        if (result < 0) return result;
        const OB_PROTO_ARG& formal = formals_[i];
        if (cell.isReference()) {
            // A reference names the group in which its value's type counts; binding and the later
            // reply both need that one.
            group = cell.reference->group;
            variables_.push_back({cell.reference->cell, group, i});
        }
        session_calls::typeNull(session(), cell, *group_, formal);
        calls::OB_ARG_OWNED owner;
        if (!calls::bind(session(), cell, group, {group_, &formal}, &owner)) return E_FAIL;
    }
    return S_OK;
}

// The parcels can be taken once: they are cleared whether or not the cells could be made.
HRESULT ServerCall::takeArguments(OB_DATA_NODE** out) {
    *out = nullptr;
    if (!isRead_) return E_FAIL;
    const auto fillAll = [this](OB_DATA_NODE* cells) { return guarded([&] { return fill(cells); }); };
    const HRESULT result = session_calls::makeArguments(session(), arguments_.size(), fillAll, out);
    arguments_.clear();
    return result;
}

// ---- what came of it

HRESULT ServerCall::writeResult(ValueWriter& writer, const OB_DATA_NODE* result) {
    // Also the way out for a property set, whose result_ was never given a type.
    if (result_.type == type_void) return S_OK;
    if (partOf<ComponentCall>(session()).resultSetNotified) {   // the rows are on their way already
        // Only a class can be a result set. Other types are given a kind that fails the test
        // below, because a second result besides the rows can't be sent.
        const ObjectKind kind = isClass(result_.type) ? objectKindOf(session(), result_) : ObjectKind::reference;
        if (kind == ObjectKind::result_set || kind == ObjectKind::result_sets) return S_OK;
        stream_->status = corv_marshal;
        return E_FAIL;
    }
    // The caller reads a value wherever one is declared, so a missing result is written as a null.
    // A property get has no group_, as only readInvoke() sets it.
    return writer.write(result ? *result : null_any, group_ ? group_->id : no_group, result_);
}

// The order is fixed, as the stream has no marks: the result, the variables in the order of the
// arguments, then the flags. The flags come last because those of nested items are only known once
// the values are written.
HRESULT ServerCall::write(const OB_DATA_NODE* result) {
    const ValueContext values = context();
    const ValueTrace trace(values.trace);
    trace.line("Write Invoke Reply:");
    const ValueTrace::Nested nested(trace);
    ValueWriter writer(values);
    HRESULT done = writeResult(writer, result);
    trace.line("Write Returned Reference Args: (%u)", static_cast<unsigned>(variables_.size()));
    for (const session_calls::Variable& variable : variables_) {
        if (done < 0) return done;
        done = writer.write(*variable.cell, variable.group, places_[variable.argument]);
        // Shifted by one, as index 0 is the result's.
        if (!nulls_.values.empty()) nulls_.values[variable.argument + 1] = variable.cell->isNull();
    }
    if (done >= 0 && operation_ == call_invoke && carriesNulls(name_)) {
        nulls_.values[0] = result && result->isNull();
        nulls_.write(stream_, writer.nulls);
    }
    return done < 0 ? done : stream_->isOk() ? S_OK : E_FAIL;
}

}   // namespace
}   // namespace corvane

// Gives null when there is no memory for the object.
CorvMarshaller* makeServerMarshaller(CorvSessionLink* link, ob_session_object* session, ob_instance_handle* called,
                                     CorvStream* stream) {
    return new (std::nothrow) corvane::ServerCall(link, session, called, stream);
}
