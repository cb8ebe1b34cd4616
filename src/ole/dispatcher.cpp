// Calling the members of an outside object (connecting.cpp connects it).
//
// A member may be a method, a property or both, and only the object knows. So a call that it refuses is repeated in another form, but
// only when the answer says that nothing has run: an invoice is never booked twice.

#include "ole/dispatcher.h"

#include <algorithm>
#include <memory>

#include "class_fields.h"
#include "foundation/process/tasks.h"
#include "objmgr/session/session.h"
#include "objmgr/values/array_values.h"
#include "ole/controls/control.h"
#include "ole/error_events.h"
#include "ole/message_filter.h"
#include "ole/values.h"
#include "platform/clock.h"
#include "toolkit/embedding/texts.h"

using namespace ole;
using platform::Counted;

namespace {

// The answers an object gives when it rejects the member or its arguments before running anything.
// invokeAs() tries another form only after one of these, so a code may be added only if it proves
// that much. A broken connection doesn't, as the member may have run before the answer was lost.
bool saysNothingRan(HRESULT result) {
    switch (result) {
    case DISP_E_MEMBERNOTFOUND:
    case DISP_E_PARAMNOTFOUND:
    case DISP_E_TYPEMISMATCH:
    case DISP_E_UNKNOWNNAME:
    case DISP_E_NONAMEDARGS:
    case DISP_E_BADVARTYPE:
    case DISP_E_OVERFLOW:
    case DISP_E_BADPARAMCOUNT:
    case DISP_E_PARAMNOTOPTIONAL: return true;
    default: return false;
    }
}

// Reduces the many answers to the three a script can tell apart. A number too large for its
// parameter counts as a wrong type, a missing required argument as a wrong count.
int32_t codeFor(HRESULT failure, int32_t badType, int32_t badCount, int32_t other) {
    switch (failure) {
    case DISP_E_TYPEMISMATCH:
    case DISP_E_BADVARTYPE:
    case DISP_E_OVERFLOW: return badType;
    case DISP_E_BADPARAMCOUNT:
    case DISP_E_PARAMNOTOPTIONAL: return badCount;
    default: return other;
    }
}

// The arguments of a call, the last one first. What the object may change lies in `values`, and `given` points there.
class ArgumentList {
public:
    explicit ArgumentList(uint32_t count) : count_(count) {
        // Both arrays lie in one block, `given` in the first half and `values` in the second. Up
        // to 8 arguments fit into the 16 places of `few_` without an allocation.
        if (count > few) more_ = std::make_unique<VARIANT[]>(2 * size_t{count});
        given_ = more_ ? more_.get() : few_;
        values_ = given_ + count;
        // All begin as VT_EMPTY, so the destructor can clear the list even when the conversion
        // stops halfway.
        std::fill_n(given_, 2 * size_t{count}, VARIANT{});
    }
    ~ArgumentList() {
        // Only `values` own anything. What stands in `given` is a plain copy or a pointer to them,
        // and clearing it too would free the same text or object twice.
        for (uint32_t i = 0; i < count_; ++i) VariantClear(&values_[i]);
    }
    // Also takes away copying. `given_` may point into the object's own `few_`, and a copy would
    // point into the old list.
    ArgumentList& operator=(ArgumentList&&) = delete;

    // The protocol wants the arguments in reverse: of three, number 0 lies at index 2.
    VARIANT& value(uint32_t number) { return values_[count_ - 1 - number]; }   // of the argument, from 0
    // Only leaves a mark, which parameters() reads before it writes over it. So this has to be
    // called first.
    void wantsVariant(uint32_t number) { given_[count_ - 1 - number].type = VT_BYREF | VT_VARIANT; }
    // When all values are there. One with VT_BYREF is passed by reference.
    DISPPARAMS parameters() {
        for (uint32_t i = 0; i < count_; ++i) {
            VARIANT &value = values_[i], &given = given_[i];
            // What is null may get any type.
            const bool asVariant = given.type == (VT_BYREF | VT_VARIANT) || value.type == (VT_BYREF | VT_NULL);
            const bool isReference = asVariant || value.type & VT_BYREF;
            // VariantClear frees nothing behind a reference. Without the flag the value owns its
            // content again, and the destructor releases it.
            value.type &= ~VT_BYREF;
            given = value;
            if (!isReference) continue;
            given.type = VT_BYREF | (asVariant ? VARTYPE{VT_VARIANT} : value.type);
            // The callee gets the address of the content: a 5 passed by reference stays in
            // `values` as VT_I4, and `given` points at that 5. A decimal fills the whole VARIANT,
            // so for it, as for a variant, the address is that of the VARIANT itself.
            given.reference = asVariant || value.type == VT_DECIMAL ? static_cast<void*>(&value) : &value.reference;
        }
        // The result points into this list, which has to outlive the call. invokeAs() adds the
        // name that a property's new value needs.
        return {given_, nullptr, count_, 0};
    }
    bool isReference(uint32_t number) const { return given_[count_ - 1 - number].type & VT_BYREF; }
    uint32_t count() const { return count_; }

private:
    static constexpr uint32_t few = 8;

    const uint32_t count_;
    VARIANT few_[2 * few];
    std::unique_ptr<VARIANT[]> more_;
    VARIANT *given_, *values_;
};

struct Result : VARIANT {
    Result() : VARIANT{} {}
    ~Result() { VariantClear(this); }
    Result& operator=(Result&&) = delete;
};

}   // namespace

// While an outside object or an event handler runs, another session may become the current one. So
// this follows such calls, before the code goes on with its own session.
void KZROIDISPATCHER::becomeCurrent() const {
    if (session_ && rt_get_current_this() != session_) rt_add_task(session_);
}

void KZROIDISPATCHER::setControl(KZROICONTROL* control) {
    // A shared cell that holds the pointer, not the pointer alone. Dispatchers made from results
    // share it through giveResult(), so a change here, also to null, reaches all of them at once.
    if (!control_) control_ = std::make_shared<KZROICONTROL*>();
    *control_ = control;
}

int32_t KZROIDISPATCHER::giveResult(const VARIANT& value) {
    ob_obinst* object = nullptr;
    const int32_t result = ole::giveResult(session_, value, &object);
    // An object that comes from a control's member gets the same cell, and its errors are thus
    // reported to that control too.
    if (KZROIDISPATCHER* made = control() ? dispatcherOf(session_, object) : nullptr) made->control_ = control_;
    return result;
}

// True only for the control's own dispatcher. Those of objects it has returned share the control
// but can't be connected anew through it.
bool KZROIDISPATCHER::isOfControl() const {
    return control() && control()->dispatcher == this;
}

// More than a question: the control's own dispatcher is connected here if it isn't yet. The calls
// below begin with it for that reason.
bool KZROIDISPATCHER::isConnected() {
    if (!dispatch_ && isOfControl()) control()->updateDispatcher();
    return static_cast<bool>(dispatch_);
}

ob_obinst* KZROIDISPATCHER::listener() const {
    return control() ? control()->instance.get() : instance_;
}

// ---- members

HRESULT KZROIDISPATCHER::idOf(const char* name, DISPID* out) {
    const std::u16string wide = platform::embedding::wideText(name);
    const char16_t* names = wide.c_str();
    // Holds the object while it is asked, since a script that runs meanwhile may let go of
    // `dispatch_`.
    const Counted<IDispatch> asked = dispatch_;
    // Many objects know their members in one language alone, and those that ask have another.
    constexpr LCID english = 9;
    const LCID languages[] = {language, LOCALE_SYSTEM_DEFAULT, LOCALE_NEUTRAL, english};
    HRESULT result = DISP_E_UNKNOWNNAME;
    for (const LCID& tried : languages) {
        // Leaves out a language equal to the one tried first. The comparison of addresses keeps
        // the first itself from being skipped.
        if (&tried != languages && tried == languages[0]) continue;
        result =
            platform::callOutside(E_UNEXPECTED, [&] { return asked->GetIDsOfNames(IID_NULL, &names, 1, tried, out); });
        if (result >= 0) {
            // Later calls use this language too, as the number of a member was found with it, and
            // the next search begins with it.
            language = tried;
            break;
        }
    }
    becomeCurrent();
    return result;
}

// The caller shares the entry, so it stays valid even if `members_` loses it during the call.
// `isGone` is written only when the object is asked, so callers set it to false beforehand.
std::shared_ptr<KZROIDISPATCHER::Member> KZROIDISPATCHER::findMember(const char* name, bool* isGone) {
    if (const auto found = members_.find(std::string_view(name)); found != members_.end()) return found->second;
    const Counted<IDispatch> asked = dispatch_;
    DISPID id;
    const HRESULT result = idOf(name, &id);
    *isGone = result == RPC_E_SERVER_DIED;
    // If the dispatcher got another object during the question, the number belongs to the old one
    // and must not be remembered.
    if (result < 0 || dispatch_.get() != asked.get()) return nullptr;
    return members_.emplace(name, std::make_shared<Member>(Member{id, false, {}, {}})).first->second;
}

// What the object tells of a method's parameters.
void KZROIDISPATCHER::describe(Member& member) {
    // Marked before asking, so a member that can't be described isn't asked about again. Its
    // parameters then stay empty, and callMethod() converts the arguments without types.
    if (std::exchange(member.isDescribed, true)) return;
    const Counted<IDispatch> asked = dispatch_;
    platform::callOutside(E_UNEXPECTED, [&] {
        Counted<ITypeInfo> info;
        uint32_t index = 0;
        const FUNCDESC* description = nullptr;
        // Only the method form is looked up. A member that is purely a property therefore stays
        // undescribed.
        if (asked->GetTypeInfo(0, language, info.out()) < 0 || !info ||
            info->GetFuncIndexOfMemId(member.id, DISPATCH_METHOD, &index) < 0 ||
            info->GetFuncDesc(index, &description) < 0)
            return E_FAIL;
        member.parameters.assign(description->parameters, description->parameters + description->parameterCount);
        member.info = info;
        return S_OK;
    });
    becomeCurrent();
}

// ---- calls

HRESULT KZROIDISPATCHER::invoke(DISPID member, uint16_t flags, DISPPARAMS& arguments, VARIANT* result,
                                EXCEPINFO* error) {
    Counted<IDispatch> called = dispatch_;   // a script may close the dispatcher meanwhile
    if (!called) return E_FAIL;
    HRESULT done;
    uint32_t badArgument = 0;
    uint32_t begin = 0;
    // The first flag lets the clock start at the first busy answer and not at each one, the second
    // allows a single new connection for each call.
    bool isRepeated = false, isBoundAnew = false;
    do {
        bool hasAnswered = false;
        done = platform::callOutside(DISP_E_EXCEPTION, [&] {
            const HRESULT answer =
                called->Invoke(member, IID_NULL, language, flags, &arguments, result, error, &badArgument);
            hasAnswered = true;
            return answer;
        });
        // invokeAs() reads `error` after each DISP_E_EXCEPTION, so it has to be filled here too.
        // The texts stay null, which SysFreeString accepts.
        if (!hasAnswered)
            *error = {UINT16_MAX, nullptr, nullptr, nullptr, 0, E_UNEXPECTED};   // it has thrown something
        if (done == RPC_E_SERVERCALL_RETRYLATER && !std::exchange(isRepeated, true)) begin = GetTickCount();
        if ((done == RPC_E_FAULT || done == OLE_E_NOTRUNNING) && isOfControl() && !std::exchange(isBoundAnew, true)) {
            close();   // the program of the control's object has ended: it is started again
            if (isConnected()) {
                // `called` still holds the object of the ended program and has to be replaced
                // before the next round.
                called = dispatch_;
                continue;
            }
        }
        // A busy program has turned the call away without running it, so it can be repeated until
        // waitToTryAgain() gives up. The busy answer then goes back to the caller. The unsigned
        // difference stays right when the tick count starts over at 0.
        if (done != RPC_E_SERVERCALL_RETRYLATER || !waitToTryAgain(GetTickCount() - begin)) break;
    } while (true);
    becomeCurrent();
    return done;
}

KZROIDISPATCHER::Outcome KZROIDISPATCHER::invokeAs(std::span<const Form> forms, DISPID member, DISPPARAMS& arguments,
                                                   VARIANT* result, HRESULT* failure) {
    // A new value has to be passed under this name. It names the first entry of the array, which
    // is the last argument, and so setProperty() puts the value there.
    static constexpr DISPID new_value = DISPID_PROPERTYPUT;
    *failure = DISP_E_MEMBERNOTFOUND;
    int32_t failures = 0;
    // The step to the next form stands at the end of the loop, so that a retry repeats the same
    // form.
    for (size_t i = 0; i < forms.size();) {
        const Form& form = forms[i];
        const bool isPut = form.flags & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF);
        arguments.names = isPut ? &new_value : nullptr;
        arguments.nameCount = isPut;
        VariantClear(result);
        EXCEPINFO error = {};
        const HRESULT done = invoke(member, form.flags, arguments, form.wantsResult ? result : nullptr, &error);
        if (done >= 0) return Outcome::done;
        // The member has run at least in part, so no other form is tried. The event handler
        // decides whether to repeat the call, go on without a result or fail.
        if (done == DISP_E_EXCEPTION) {
            const ErrorAction action =
                fireExternalException(session_, listener(), error, forms[0].wantsResult, failures);
            // The texts belong to the caller of Invoke, and the event has to be done with them
            // first.
            for (const BSTR text : {error.source, error.description, error.helpFile}) SysFreeString(text);
            becomeCurrent();
            if (action == ErrorAction::retry) continue;
            *failure = done;
            return action == ErrorAction::fail ? Outcome::failed : Outcome::substituted;
        }
        // If the method form reports a wrong count and the last form then doesn't find the member,
        // the wrong count is what the script hears.
        if (done != DISP_E_MEMBERNOTFOUND) *failure = done;   // tells more
        if (!saysNothingRan(done)) break;
        ++i;
    }
    return Outcome::failed;
}

int32_t KZROIDISPATCHER::callMethod(const MemberUse& use) {
    if (!isConnected()) return not_connected;
    if (!use.name) return method_without_name;
    if (!use.arguments && !use.cells) return no_argument_array;
    bool isGone = false;
    const std::shared_ptr<Member> member = findMember(use.name, &isGone);
    if (!member) return isGone ? method_failed : method_unknown;

    // Arguments at the end that are left out aren't passed at all.
    auto count = use.cells ? static_cast<uint32_t>(use.cells->size()) : ot_array_num_items(session_, use.arguments);
    const auto cellAt = [&](uint32_t i) {
        return use.cells ? (*use.cells)[i] : ot_array_index(session_, use.arguments, i);
    };
    while (count && cellAt(count - 1) && cellAt(count - 1)->type == system_enumerations::OleAbsent) --count;
    ArgumentList list(count);
    // Describing costs calls to the object, so it is left out when there is nothing to convert.
    if (count) describe(*member);
    // The types are used only if the counts agree. A method with three parameters that is called
    // with two gets both converted without types.
    const bool isDescribed = member->parameters.size() == count;
    for (uint32_t i = 0; i < count; ++i) {
        OB_DATA_NODE* cell = cellAt(i);
        VARIANT& value = list.value(i);
        if (!cell) return argument_missing;
        // An argument left out in the middle has to keep its place, and this error value is how
        // Automation marks it. Those at the end are already cut off.
        if (cell->type == system_enumerations::OleAbsent) {
            value.type = VT_ERROR;
            value.error = DISP_E_PARAMNOTFOUND;
            continue;
        }
        int32_t byVariant = 0;
        const int32_t result =
            isDescribed ? KZOLE_ObDataToTypedVariant(session_, cell, &value, &member->parameters[i], &byVariant)
                        : KZOLE_ObDataToVariant(session_, cell, &value, 1);
        if (result) return argument_not_converted;
        if (byVariant) list.wantsVariant(i);
    }

    // Some objects accept a member with arguments only when both flags are set. The last form
    // takes the last argument as a new value, so it is offered only when there is one.
    constexpr Form forms[] = {
        {DISPATCH_METHOD, true}, {DISPATCH_METHOD | DISPATCH_PROPERTYGET, true}, {DISPATCH_PROPERTYPUT, false}};
    // Only now, as all values and marks have to be in place before the references are set.
    DISPPARAMS parameters = list.parameters();
    Result result;
    HRESULT failure;
    const Outcome outcome = invokeAs({forms, count ? size_t{3} : size_t{2}}, member->id, parameters, &result, &failure);
    if (outcome == Outcome::failed) return codeFor(failure, method_bad_type, method_bad_count, method_failed);
    // After a substituted error the object's changes don't count, and the script's cells stay as
    // they were. Otherwise they are copied back before the result is given, and the first failure
    // ends the call with its code.
    if (outcome == Outcome::done)
        for (uint32_t i = 0; i < count; ++i)
            if (list.isReference(i))
                if (const int32_t code = KZOLE_CopyBackByRefArgument(session_, &list.value(i), cellAt(i))) return code;
    return outcome == Outcome::substituted ? int32_t{done} : giveResult(result);
}

int32_t KZROIDISPATCHER::getProperty(const MemberUse& use) {
    if (!isConnected()) return not_connected;
    if (!use.name) return get_without_name;
    bool isGone = false;
    const std::shared_ptr<Member> member = findMember(use.name, &isGone);
    if (!member) return isGone ? get_failed : get_unknown;
    ArgumentList list(static_cast<uint32_t>(use.subscripts.size()));
    for (uint32_t i = 0; i < list.count(); ++i) {
        list.value(i).type = VT_I4;
        list.value(i).int32 = use.subscripts[i];
    }
    // Method and property are asked for at once, so there is no second form to try.
    constexpr Form forms[] = {{DISPATCH_METHOD | DISPATCH_PROPERTYGET, true}};
    DISPPARAMS parameters = list.parameters();
    Result result;
    HRESULT failure;
    switch (invokeAs(forms, member->id, parameters, &result, &failure)) {
    case Outcome::done: return giveResult(result);
    case Outcome::substituted: return done;
    case Outcome::failed: break;
    }
    // Subscripts are passed as whole numbers, and a complaint about their type is reported as a
    // general failure.
    return codeFor(failure, get_failed, get_bad_count, get_failed);
}

int32_t KZROIDISPATCHER::setProperty(const MemberUse& use) {
    if (!isConnected()) return not_connected;
    if (!use.name) return put_without_name;
    bool isGone = false;
    const std::shared_ptr<Member> member = findMember(use.name, &isGone);
    if (!member) return isGone ? put_failed : put_unknown;
    // One place more than the subscripts, for the new value, which comes last.
    ArgumentList list(static_cast<uint32_t>(use.subscripts.size()) + 1);
    for (uint32_t i = 0; i < use.subscripts.size(); ++i) {
        list.value(i).type = VT_I4;
        list.value(i).int32 = use.subscripts[i];
    }
    VARIANT& value = list.value(list.count() - 1);
    if (const int32_t code = KZOLE_ObDataToVariant(session_, use.value, &value, 1)) return code;
    // A new value is passed by value; without the flag parameters() makes no reference of it.
    value.type &= ~VT_BYREF;
    // An object itself is meant, if the property takes one; else its default value.
    constexpr Form forms[] = {{DISPATCH_PROPERTYPUTREF, false}, {DISPATCH_PROPERTYPUT, false}};
    const bool isObject = value.type == VT_DISPATCH;
    DISPPARAMS parameters = list.parameters();
    Result none;
    HRESULT failure;
    // Plain values skip the first form. For an object the second follows only if the first was
    // refused with nothing run.
    const Outcome outcome =
        invokeAs(std::span(forms).subspan(isObject ? 0 : 1), member->id, parameters, &none, &failure);
    return outcome == Outcome::failed ? codeFor(failure, put_bad_type, put_bad_count, put_failed) : int32_t{done};
}

// Offers the error to the event handler first and raises it as a runtime error only if the handler
// lets it fail. On Report::retry the caller repeats its work and passes the same `failures` again,
// so the count goes on.
KZROIDISPATCHER::Report KZROIDISPATCHER::reportError(int32_t number, const char* name, bool wantsValue,
                                                     int32_t& failures) {
    RT_ERROR_STRUCT* error = _rt_build_error_struct(session_, number, name);
    if (!error) return Report::failed;
    const ErrorAction action = fireErrorEvent(session_, listener(), *error, wantsValue, failures);
    if (action == ErrorAction::fail) rt_error_using_struct(session_, error, "OLERuntimeError");
    // The structure is freed whatever was decided, and only after its last use above.
    rt_free_error_struct(session_, error);
    return action == ErrorAction::fail ? Report::failed : action == ErrorAction::retry ? Report::retry : Report::goOn;
}
