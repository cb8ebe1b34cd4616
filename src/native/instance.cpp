// Instances of the native interface: reading and writing fields, and calling functions by name or number.
//
// A call makes the instance's session the thread's current one, and hands the cells of its arguments to what it stands for
// (subject.h).

#include "native/instance.h"

#include "engine/calls/routine_execution.h"
#include "native/subject.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/references.h"
#include "objmgr/values/value_data.h"
#include "velmorandine/inspection.h"

using namespace native;

namespace {

// Why a call failed, for a caller who wants to know.
int32_t failWith(const char* message, IKZIException** exception) {
    Counted<IKZIString> text;
    if (exception && CreateKZIString(message, text.out()) >= 0) CreateKZIException(text.get(), exception);
    return KZRESULT_FAIL;
}

// Makes the error known. False after one.
bool isSound(const ScriptError& error) {
    if (error.hasHappened) raiseErrorInfo(error.text, error.number);
    return !error.hasHappened;
}

struct Passed {
    OB_DATA_NODE* value;
    int32_t mode;
};

// The argument cells of a call, and what becomes of the values afterwards.
class Arguments : public ArgumentCells<Passed> {
public:
    using ArgumentCells::ArgumentCells;
    ~Arguments() {
        for (int32_t i = 0; i < count_; ++i) {
            auto [value, mode] = own_[i];
            if (mode == argument_by_reference) {
                rtReferenceArgFree(session_, &cells_[i]);
                values::holdFromOutside(session_, value);   // the script may have put an object there
            } else if (mode == argument_by_value) {
                // The call has taken data over, but neither an object nor what it was never given.
                if (!wasRun || value->holdsObject()) freeCell(session_, value);
                value->value = 0;
                value->setNull(true);
            }
        }
    }

    bool add(IKZIArgument* argument) {
        const OwnArgument* own = OwnArgument::of(argument);
        OB_DATA_NODE* from = own ? own->cell() : nullptr;
        int32_t mode = own ? own->mode() : 0;
        uint16_t group = no_group;
        if (!from) {
            Counted<IKZIValue> value;
            if (!argument || argument->GetValue(value.out()) < 0 || !cellOf(value.get(), &from) ||
                argument->GetMode(&mode) < 0)
                return false;
            group = groupOfType(value.get(), *from);
        } else if (from->isClassType()) {
            group = groupOfType(own->value(), *from);
        }
        OB_DATA_NODE& cell = cells_[count_];
        // A read-only argument leaves its data the value's.
        cell.set(from->value, from->flags | (mode == argument_readonly ? cell_readonly : 0), from->type);
        const RT_REFERENCE_TARGET target = {nullptr, from};
        groups_[count_] = group;
        if (mode == argument_by_reference) {
            if (!rtReferenceArgCreate(session_, &cell, &target)) return false;
            cell.reference->group = group;
        }
        own_[count_++] = {from, mode};
        return true;
    }
};

class Instance final : public Object<Instance, IKZIInstance, IKZIInstanceRuntime> {
public:
    Instance(const Place& place, ob_obinst* instance) : place_(place), subject_(place.runtime, instance) {}

    // ---- fields

    int32_t GetPropertyByName(IKZIString* name, IKZIValue** out) override { return getProperty(numberOf(name), out); }
    int32_t GetPropertyById(int32_t number, IKZIValue** out) override { return getProperty(number, out); }
    int32_t SetPropertyByName(IKZIString* name, IKZIValue* value) override {
        return setProperty(numberOf(name), value);
    }
    int32_t SetPropertyById(int32_t number, IKZIValue* value) override { return setProperty(number, value); }

    // ---- functions

    int32_t BeginCall() override { return subject_.beginCall(); }
    int32_t EndCall() override { return subject_.endCall(); }
    int32_t InvokeByName(IKZIString* name, IKZIArgument* const* arguments, int32_t count, IKZIValue** result,
                         IKZIException** exception, int32_t* badArgument) override {
        if (result) *result = nullptr;
        if (exception) *exception = nullptr;
        const Members* members = subject_.members();
        if (!members) return failWith("Build symbol table failed", exception);
        const char* text = textOf(name);
        if (!text) return failWith("Badly formed member name value", exception);
        const Member* member = members->at(members->numberOf(text));
        if (!member) return failWith("No method for member name", exception);
        return invoke(*member, arguments, count, result, exception, badArgument);
    }
    int32_t InvokeById(int32_t number, IKZIArgument* const* arguments, int32_t count, IKZIValue** result,
                       IKZIException** exception, int32_t* badArgument) override {
        if (result) *result = nullptr;
        if (exception) *exception = nullptr;
        const Members* members = subject_.members();
        if (!members) return failWith("Build symbol table failed", exception);
        const Member* member = members->at(number);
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
        return subject_.instance() && out ? wrapInstance(place_, subject_.instance(), out) : KZRESULT_FAIL;
    }
    int32_t IsInRuntime(obThis* session, int32_t* out) override {
        return subject_.session() ? answer(session == subject_.session(), out) : KZRESULT_FAIL;
    }
    int32_t GetInstance(ob_obinst** out) override { return answer(subject_.instance(), out); }

    static constexpr bool is_shared = true;

private:
    int32_t numberOf(IKZIString* name) {
        const char* text = textOf(name);
        const Members* members = text ? subject_.members() : nullptr;
        return members ? members->numberOf(text) : 0;
    }

    int32_t getProperty(int32_t number, IKZIValue** out) {
        const Member* member = out ? subject_.fieldAt(number) : nullptr;
        if (!member) return KZRESULT_FAIL;
        *out = nullptr;
        const CurrentSession current(place_.runtime);
        if (member->hasAccessors) {
            return !member->reader.empty() && run(member->reader.c_str(), nullptr, nullptr, 0, out) == call_done && *out
                       ? 0
                       : KZRESULT_FAIL;
        }
        OB_DATA_NODE* cell = ob_get_field_data(place_.runtime, subject_.instance(), static_cast<uint32_t>(number) - 1);
        return cell ? wrapValue(place_, *cell, ob_get_obinst_group_hndl(place_.runtime, subject_.instance()), out)
                    : KZRESULT_FAIL;
    }

    int32_t setProperty(int32_t number, IKZIValue* value) {
        const Member* member = subject_.fieldAt(number);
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
        ScriptError error;
        const bool isSet = subject_.setField(number - 1, *from, group, &error);
        return isSound(error) && isSet ? 0 : KZRESULT_FAIL;
    }

    int32_t invoke(const Member& member, IKZIArgument* const* given, int32_t count, IKZIValue** result,
                   IKZIException** exception, int32_t* badArgument) {
        if (!member.isMethod || !subject_.instance()) return KZRESULT_FAIL;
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

    int32_t run(const char* name, const OB_DATA_NODE* arguments, const uint16_t* groups, int32_t count,
                IKZIValue** result, calls::RepeatedCall* repeated = nullptr) {   // an RT_CALL_STATUS
        ScriptError error;
        const int32_t status = subject_.call(name, arguments, groups, count, repeated, &error,
                                             [&](OB_DATA_NODE& returned, uint16_t group) {
                                                 return !result || wrapResult(place_, returned, group, result) >= 0;
                                             });
        isSound(error);
        return status;
    }

    const Place place_;   // its run time may have ended: that of the subject tells
    Subject subject_;
};

}   // namespace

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
    isSound(withScripts(place.runtime, [&] { rt_create_obinst(place.runtime, name, &instance); }));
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
