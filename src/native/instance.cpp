// Instances of the native interface: reading and writing fields, and calling functions by name or number.
//
// A call makes the instance's session the thread's current one, notes itself with the session (instance.h), and hands the cells of
// its arguments over to the engine.

#include "native/instance.h"

#include <optional>

#include "engine/calls/argument_binding.h"
#include "engine/calls/outside_call.h"
#include "engine/calls/routine_execution.h"
#include "engine/error_records.h"
#include "native/members.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/call_frames.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/array_conversions.h"
#include "objmgr/values/references.h"
#include "objmgr/values/script_variables.h"
#include "objmgr/values/types.h"
#include "objmgr/values/value_data.h"
#include "platform/near_stack.h"
#include "velmorandine/inspection.h"

using namespace native;

namespace {

struct RunningCalls {
    RunningCall* newest = nullptr;
};

// Why a call failed, for a caller who wants to know.
int32_t failWith(const char* message, IKZIException** exception) {
    Counted<IKZIString> text;
    if (exception && CreateKZIString(message, text.out()) >= 0) CreateKZIException(text.get(), exception);
    return KZRESULT_FAIL;
}

// What a script has thrown and nobody caught.
void takeException(RunningCall& call) {
    obThis* session = call.session;
    const errors::Record record(session, errors::recordOf(session, session->exception));
    ob_clear_instance_ref(session, &session->exception);
    call.failed = true;
    if (!record) return;
    call.number = record->number;
    attempt([&] {
        if (record->text) call.text = record->text;
        return 0;
    });
}

// Runs what may lead to scripts, such as constructors and destructors, outside of any function that the program calls. Their errors
// are told in the same way, and don't end the session either. False after one.
template <class Work>
bool withScripts(obThis* session, Work work) {
    const CurrentSession current(session);
    bool isDone = false;
    onNearStack([&] {
        const calls::OutsideCall outside(session, 1);
        const bool isThrowing = session->exception;   // a script that is on its way to a handler
        RunningCall call(session);
        ++session->active_calls;
        work();
        if (session->exception && !isThrowing) takeException(call);
        --session->active_calls;
        if (call.failed) raiseErrorInfo(call.text, call.number);
        isDone = !call.failed;
    });
    return isDone;
}

// The argument cells of a call, and what becomes of the values afterwards.
class Arguments {
public:
    explicit Arguments(obThis* session, int32_t count) : session_(session) {
        if (count <= few) return;
        more_.resize(static_cast<size_t>(count));
        moreGroups_.resize(static_cast<size_t>(count));
        moreValues_.resize(static_cast<size_t>(count));
        cells_ = more_.data();
        groups_ = moreGroups_.data();
        values_ = moreValues_.data();
    }
    ~Arguments() {
        for (int32_t i = 0; i < count_; ++i) {
            auto [value, mode] = values_[i];
            if (mode == argument_by_reference) {
                rtReferenceArgFree(session_, &cells_[i]);
                holdFromOutside(session_, value);   // the script may have put an object there
            } else if (mode == argument_by_value) {
                // The call has taken data over, but neither an object nor what it was never given.
                if (!wasRun || value->holdsObject()) freeCell(session_, value);
                value->value = 0;
                value->setNull(true);
            }
        }
    }
    Arguments(const Arguments&) = delete;
    Arguments& operator=(const Arguments&) = delete;

    bool add(IKZIArgument* argument) {
        Counted<IKZIValue> value;
        OB_DATA_NODE* from = nullptr;
        int32_t mode = 0;
        if (!argument || argument->GetValue(value.out()) < 0 || !cellOf(value.get(), &from) ||
            argument->GetMode(&mode) < 0)
            return false;
        OB_DATA_NODE& cell = cells_[count_];
        cell = *from;
        const RT_REFERENCE_TARGET target = {nullptr, from};
        const uint16_t group = groups_[count_] = groupOfType(value.get(), *from);
        if (mode == argument_by_reference) {
            if (!rtReferenceArgCreate(session_, &cell, &target)) return false;
            cell.reference->group = group;
        }
        if (mode == argument_readonly) cell.flags |= cell_readonly;   // the data stays the value's
        values_[count_++] = {from, mode};
        return true;
    }

    const OB_DATA_NODE* cells() const { return cells_; }
    const uint16_t* groups() const { return groups_; }
    int32_t count() const { return count_; }

    bool wasRun = false;   // a function has had them

private:
    struct Passed {
        OB_DATA_NODE* value;
        int32_t mode;
    };
    static constexpr int32_t few = 8;

    obThis* session_;
    int32_t count_ = 0;
    OB_DATA_NODE fewCells_[few];
    uint16_t fewGroups_[few];
    Passed fewValues_[few];
    std::vector<OB_DATA_NODE> more_;
    std::vector<uint16_t> moreGroups_;
    std::vector<Passed> moreValues_;
    OB_DATA_NODE* cells_ = fewCells_;
    uint16_t* groups_ = fewGroups_;   // of the cells' classes
    Passed* values_ = fewValues_;
};

class Instance final : public Object<Instance, IKZIInstance, IKZIInstanceRuntime>, Follower {
public:
    Instance(const Place& place, ob_obinst* instance) : Follower(place.runtime), place_(place) {
        const CurrentSession current(place_.runtime);
        instance = values::objectFor(place_.runtime, instance, ob_get_obinst_class_hndl(place_.runtime, instance));
        if (!instance) throw std::bad_alloc();
        instance_ = instance;
        ob_insert_inst_ref_dbg(place_.runtime, instance, &instance_, __FILE__, __LINE__);
    }
    ~Instance() {
        if (!instance_) return;
        obThis* session = place_.runtime;
        withScripts(session, [&] { ob_clear_instance_ref(session, &instance_); });
        BeginCall();
        EndCall();   // which collects what the object has left behind
    }

    // ---- fields

    int32_t GetPropertyByName(IKZIString* name, IKZIValue** out) override { return getProperty(numberOf(name), out); }
    int32_t GetPropertyById(int32_t number, IKZIValue** out) override { return getProperty(number, out); }
    int32_t SetPropertyByName(IKZIString* name, IKZIValue* value) override {
        return setProperty(numberOf(name), value);
    }
    int32_t SetPropertyById(int32_t number, IKZIValue* value) override { return setProperty(number, value); }

    // ---- functions

    int32_t BeginCall() override {
        if (!place_.runtime) return KZRESULT_FAIL;
        ++place_.runtime->active_calls;
        return 0;
    }
    int32_t EndCall() override {
        obThis* session = place_.runtime;
        if (!session) return KZRESULT_FAIL;
        const CurrentSession current(session);
        if (session->active_calls > 0) --session->active_calls;
        if (session->active_calls == 0 || ob_at_call_depth_mark(session)) onNearStack([&] { rt_hit_level_0(session); });
        return 0;
    }
    int32_t InvokeByName(IKZIString* name, IKZIArgument* const* arguments, int32_t count, IKZIValue** result,
                         IKZIException** exception, int32_t* badArgument) override {
        if (result) *result = nullptr;
        if (exception) *exception = nullptr;
        if (!loadMembers()) return failWith("Build symbol table failed", exception);
        const char* text = textOf(name);
        if (!text) return failWith("Badly formed member name value", exception);
        const Member* member = members_->at(members_->numberOf(text));
        if (!member) return failWith("No method for member name", exception);
        return invoke(*member, arguments, count, result, exception, badArgument);
    }
    int32_t InvokeById(int32_t number, IKZIArgument* const* arguments, int32_t count, IKZIValue** result,
                       IKZIException** exception, int32_t* badArgument) override {
        if (result) *result = nullptr;
        if (exception) *exception = nullptr;
        if (!loadMembers()) return failWith("Build symbol table failed", exception);
        const Member* member = members_->at(number);
        if (!member) return failWith("No method for the member id", exception);
        return invoke(*member, arguments, count, result, exception, badArgument);
    }
    int32_t GetIdsOfNames(IKZIString* const* names, int32_t count, int32_t* out) override {
        const int32_t first = names && count > 0 && out ? numberOf(names[0]) : 0;
        if (!first) return KZRESULT_FAIL;
        out[0] = first;
        for (int32_t i = 1; i < count; ++i) out[i] = i + 2;
        return 0;
    }

    // ---- the object itself

    int32_t GetSession(IKZISession** out) override { return handOut(place_.session(), out); }
    int32_t GetReserved(int32_t* out) override { return answer(0, out); }
    int32_t GetContext(IKZIContext** out) override { return place_.session()->GetContext(out); }
    int32_t Clone(IKZIInstance** out) override {
        return instance_ && out ? wrapInstance(place_, instance_, out) : KZRESULT_FAIL;
    }
    int32_t IsInRuntime(obThis* session, int32_t* out) override {
        return place_.runtime ? answer(session == place_.runtime, out) : KZRESULT_FAIL;
    }
    int32_t GetInstance(ob_obinst** out) override { return answer(instance_.get(), out); }

    static constexpr bool is_shared = true;

private:
    bool loadMembers() {
        if (members_) return true;
        if (!instance_) return false;
        return attempt([&] {
                   members_ = Members::of(place_.runtime, instance_);
                   return 0;
               }) >= 0;
    }
    int32_t numberOf(IKZIString* name) {
        const char* text = textOf(name);
        return text && loadMembers() ? members_->numberOf(text) : 0;
    }
    const Member* fieldAt(int32_t number) {
        const Member* member = loadMembers() ? members_->at(number) : nullptr;
        return member && member->isField && instance_ ? member : nullptr;
    }

    int32_t getProperty(int32_t number, IKZIValue** out) {
        const Member* member = out ? fieldAt(number) : nullptr;
        if (!member) return KZRESULT_FAIL;
        *out = nullptr;
        const CurrentSession current(place_.runtime);
        if (member->hasAccessors) {
            return !member->reader.empty() && run(member->reader.c_str(), nullptr, nullptr, 0, out) == call_done && *out
                       ? 0
                       : KZRESULT_FAIL;
        }
        OB_DATA_NODE* cell = ob_get_field_data(place_.runtime, instance_, static_cast<uint32_t>(number) - 1);
        return cell ? wrapValue(place_, *cell, ob_get_obinst_group_hndl(place_.runtime, instance_), out)
                    : KZRESULT_FAIL;
    }

    int32_t setProperty(int32_t number, IKZIValue* value) {
        const Member* member = fieldAt(number);
        OB_DATA_NODE* from;
        if (!member || !cellOf(value, &from)) return KZRESULT_FAIL;
        if (member->hasAccessors && member->writer.empty()) return 0;
        const CurrentSession current(place_.runtime);
        const uint16_t group = groupOfType(value, *from);
        if (member->hasAccessors) {
            OB_DATA_NODE copy = *from;
            copy.flags |= cell_readonly;
            const int32_t status = run(member->writer.c_str(), &copy, &group, 1, nullptr);
            return status == call_done ? 0 : KZRESULT_FAIL;
        }
        int32_t isSet = 0;
        const bool isSound = withScripts(place_.runtime, [&] { isSet = setField(number - 1, *from, group); });
        return isSet && isSound ? 0 : KZRESULT_FAIL;
    }

    // What a script could assign, converted in the same way.
    int32_t setField(int32_t field, const OB_DATA_NODE& from, uint16_t group) {
        obThis* session = place_.runtime;
        const OB_DATA_NODE declared = references::declarationOf(instance_, field);
        const OB_ACTUAL_ARG actual = calls::describe(session, from, group);
        int32_t relation = 0;
        if (!(actual.flags & actual_takes_any_class) &&
            ot_check_types(session, groupOf(session, ob_get_obinst_group_hndl(session, instance_)), declared.type,
                           declared.isArray(), actual.group == no_group ? nullptr : groupOf(session, actual.group),
                           actual.type, actual.flags & actual_is_array, &relation) != types_fit)
            return 0;
        OB_DATA_NODE copy;
        if (!copyCell(session, &copy, &from) || !takeShape(field, declared, copy)) return 0;
        if (declared.type == type_any) types::noteGroup(copy, group);
        const int32_t isSet = ot_set_obinst_var(session, instance_, field, &copy);
        if (!isSet || copy.holdsObject()) freeCell(session, &copy);
        return isSet;
    }

    // An array gets the bounds and the item type of the field.
    bool takeShape(int32_t field, const OB_DATA_NODE& declared, OB_DATA_NODE& value) {
        if (!declared.isArray() || !value.isArray() || value.isNull() || !value.array) return true;
        const OB_DATA_NODE* cell = ob_get_field_data(place_.runtime, instance_, static_cast<uint32_t>(field));
        ob_narray* const old = cell && !cell->isNull() ? cell->array.get() : nullptr;
        const bool isBounded = old && old->isBounded();
        const bool isOfOneType = isClass(declared.type) || value.array->type.handle == declared.type;
        if (!isBounded && !value.array->isBounded() && isOfOneType) return true;
        ob_narray* made =
            values::converted(place_.runtime, value.array, declared.type,
                              {isBounded ? old->bounds() : nullptr, isBounded ? size_t{old->dimensions} : 0});
        freeCell(place_.runtime, &value);
        value.array = made;
        value.type = declared.type;
        return made;
    }

    struct CountedCall {   // of the current session, on a near stack
        explicit CountedCall(obThis* session) : session_(session) { ++session->active_calls; }
        ~CountedCall() {
            if (session_->active_calls > 0) --session_->active_calls;
            if (session_->active_calls == 0 || ob_at_call_depth_mark(session_)) rt_hit_level_0(session_);
        }
        obThis* session_;
    };

    int32_t invoke(const Member& member, IKZIArgument* const* given, int32_t count, IKZIValue** result,
                   IKZIException** exception, int32_t* badArgument) {
        if (!member.isMethod || !instance_) return KZRESULT_FAIL;
        const CurrentSession current(place_.runtime);
        int32_t status = call_failed;
        const int32_t prepared = attempt([&] {
            Arguments arguments(place_.runtime, count);
            for (int32_t i = 0; i < count; ++i) {
                if (given && arguments.add(given[i])) continue;
                if (badArgument) *badArgument = i;
                return failWith("Argument conversion failed", exception);
            }
            arguments.wasRun = true;
            status = run(member.name.c_str(), arguments.cells(), arguments.groups(), arguments.count(), result,
                         &member.repeated);
            return 0;
        });
        if (prepared < 0) return exception && *exception ? prepared : failWith("Memory allocation failure", exception);
        switch (status) {
        case call_done: return 0;
        case call_nothing_ran:
        case call_bad_arguments: return failWith("No matching method", exception);
        default: return failWith("Unexpected error executing method", exception);
        }
    }

    // An RT_CALL_STATUS. It never counts as the outermost call: so what the script throws comes back here, whoever else is running,
    // and what it returns isn't collected before it is copied.
    int32_t run(const char* name, const OB_DATA_NODE* arguments, const uint16_t* groups, int32_t count,
                IKZIValue** result, calls::RepeatedCall* repeated = nullptr) {
        int32_t status = call_failed;
        onNearStack([&] { status = runNear(name, arguments, groups, count, result, repeated); });
        return status;
    }
    int32_t runNear(const char* name, const OB_DATA_NODE* arguments, const uint16_t* groups, int32_t count,
                    IKZIValue** result, calls::RepeatedCall* repeated) {
        obThis* session = place_.runtime;
        const CountedCall counted(session);
        RunningCall call(session);
        int32_t status = repeated && repeated->isKnown(session, instance_, name, arguments, count)
                             ? repeated->run(session, instance_, arguments)
                             : calls::runFunction(session, instance_, name, arguments, groups, count);
        if (session->exception) {
            takeException(call);
        } else if (status == call_done) {
            OB_DATA_NODE* returned = rtReturnValGet(session);
            if (returned && result && session->return_set &&
                wrapValue(place_, *returned, session->last_return_cell->group, result) < 0)
                status = call_failed;
            rtReturnValFree(session);
        }
        if (!call.failed) return status;
        raiseErrorInfo(call.text, call.number);
        return status == call_done ? int32_t{call_failed} : status;
    }

    void sessionEnds() override { place_.runtime = nullptr; }   // and the object is gone

    Place place_;
    Near<ob_obinst> instance_;   // registered
    std::optional<Members> members_;
};

}   // namespace

RunningCall::RunningCall(obThis* session)
    : session(session), outer(std::exchange(partOf<RunningCalls>(session).newest, this)) {}
RunningCall::~RunningCall() {
    partOf<RunningCalls>(session).newest = outer;
}

int32_t native::tellRunningCall(RT_ERROR_STRUCT* error, int32_t* shows, int32_t* action) {
    *shows = 0;
    *action = 1;
    RunningCall* call = error && error->session ? partOf<RunningCalls>(error->session).newest : nullptr;
    if (!call) return 0;
    call->failed = true;
    call->number = error->number;
    return attempt([&] {
        call->text = error->text ? error->text : "";
        return 0;
    });
}

int32_t native::wrapInstance(const Place& place, ob_obinst* instance, IKZIInstance** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    return instance ? create<Instance>(out, place, instance) : KZRESULT_FAIL;
}

int32_t CreateKZIInstanceByName(IKZIString* className, IKZISession* session, IKZIInstance** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    const char* name = textOf(className);
    const Place place = name ? placeOf(session) : Place();
    if (!place) return KZRESULT_FAIL;
    ob_obinst* instance = nullptr;
    withScripts(place.runtime, [&] { rt_create_obinst(place.runtime, name, &instance); });
    return wrapInstance(place, instance, out);
}

int32_t CreateKZIInstanceByID(ob_obinst* instance, IKZISession* session, IKZIInstance** out) {
    const Place place = instance && out ? placeOf(session) : Place();
    if (out) *out = nullptr;
    return place ? wrapInstance(place, instance, out) : KZRESULT_FAIL;
}

int32_t CreateKZIInstanceRuntime(ob_obinst* instance, IKZISession* session, IKZIInstanceRuntime** out) {
    if (!out) return KZRESULT_FAIL;
    *out = nullptr;
    Counted<IKZIInstance> made;
    if (CreateKZIInstanceByID(instance, session, made.out()) < 0) return KZRESULT_FAIL;
    return handOver(query<IKZIInstanceRuntime>(made.get()), out);
}
