#include "engine/calls/repeated_call.h"

#include <utility>

#include "engine/calls/call_stack.h"
#include "engine/calls/outside_call.h"
#include "engine/calls/routine_execution.h"
#include "engine/loop/frames.h"
#include "engine/loop/interpreter.h"
#include "foundation/process/trace.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/code_generation.h"
#include "objmgr/classes/strict_classes.h"
#include "objmgr/errors.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session.h"
#include "objmgr/values/texts.h"

namespace calls {

constexpr uint32_t most_searches = 4;

namespace {

// What `run` can pass.
bool isSimple(uint16_t type, bool isArray) {
    return !isArray && (arrays::isPlainNumber(type) || type == type_string);
}

// Frees the texts that the caller has given away. The routine's variables hold them, too, or have only read them.
class GivenTexts {
public:
    GivenTexts(obThis* session, const OB_DATA_NODE* arguments, int32_t count)
        : session_(session), arguments_(arguments), count_(count) {}
    ~GivenTexts() {
        for (int32_t i = 0; i < count_; ++i)
            if (arguments_[i].type == type_string && arguments_[i].value && !(arguments_[i].flags & cell_passing))
                kzstg_fee(session_->heap, arguments_[i].text);
    }
    GivenTexts& operator=(GivenTexts&&) = delete;

private:
    obThis* session_;
    const OB_DATA_NODE* arguments_;
    int32_t count_;
};

}   // namespace

bool RepeatedCall::isKnown(obThis* session, ob_obinst* instance, const char* name, const OB_DATA_NODE* arguments,
                           int32_t count) {
    const OB_RUNTIME_CLASS* type = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    if (!type || isTraceHeard() || session->tracing) return false;
    const bool isSecured = isStrict(session);   // the host may have changed that
    if (generation_ == codeGeneration && isTheSame(type, arguments, count) && code_->isSecured == isSecured)
        return true;
    if (std::exchange(generation_, codeGeneration) != codeGeneration) searches_ = 0;
    return searches_++ < most_searches && find(session, instance, name, arguments, count);
}

bool RepeatedCall::isTheSame(const OB_RUNTIME_CLASS* type, const OB_DATA_NODE* arguments, int32_t count) const {
    if (type != type_ || count != count_) return false;
    for (int32_t i = 0; i < count; ++i)
        if (arguments[i].type != types_[i] || arguments[i].isArray() || arguments[i].isReference()) return false;
    return true;
}

bool RepeatedCall::find(obThis* session, ob_obinst* instance, const char* name, const OB_DATA_NODE* arguments,
                        int32_t count) {
    type_ = nullptr;
    readOnly_ = 0;
    hasTexts_ = false;
    OB_RUNTIME_CLASS* type = instance ? ob_get_obinst_runtime_class(instance) : nullptr;
    if (!type || count < 0 || count > PreparedCall::few || session->runtime_kind == runtime_machine_code) return false;
    OB_DATA_NODE typed[PreparedCall::few];   // what follows uses texts up
    for (int32_t i = 0; i < count; ++i) {
        if (!isSimple(arguments[i].type, arguments[i].isArray()) || arguments[i].isReference()) return false;
        typed[i] = arguments[i];
        if (typed[i].type != type_string) continue;
        typed[i].set(0, pointer_flags | cell_null, type_string);
        hasTexts_ = true;
    }
    RoutineMatch match;
    if (!findRoutine(session, type->group, type->handle, name, functions_only, typed, nullptr,
                     static_cast<uint16_t>(count), &match))
        return false;
    PreparedCall found;
    if (ob_prepare_class_call(session, type, match.row, nullptr, functions_only, static_cast<uint16_t>(count), typed,
                              true, false, &found) != S_OK)
        return false;
    const ob_proto& prototype = *found.prototype->proto;
    bool isPlain = found.kind == routine_script && prototype.argumentCount() == static_cast<uint32_t>(count) &&
                   !isWithoutScript(session, found);
    const std::span formals = found.group->types->formalsOf(prototype);
    for (uint32_t i = 0; isPlain && i < formals.size(); ++i) {
        isPlain = isSimple(formals[i].type, formals[i].isArray()) && formals[i].type == arguments[i].type &&
                  (formals[i].passMode() == pass_value || formals[i].passMode() == pass_readonly);
        if (formals[i].passMode() == pass_readonly) readOnly_ |= 1u << i;
    }
    ob_free_call_args(session, &found);
    ob_class_entry* entry = isPlain ? ob_get_class_entry(session, &found.group, found.type) : nullptr;
    int32_t isEvent;
    ob_routine* routine = entry ? ob_fetch_routine(session, entry, prototype.routine_id, &isEvent) : nullptr;
    code_ = routine ? frames::codeOf(session, found.group, entry, prototype.vtable_id, routine) : nullptr;
    if (!code_) return false;
    entry_ = entry;
    count_ = count;
    for (int32_t i = 0; i < count; ++i) types_[i] = arguments[i].type;
    type_ = type;
    return true;
}

// The arguments become variables of the new frame, which share the texts that they may change. False without memory.
bool RepeatedCall::fillVariables(obThis* session, const OB_DATA_NODE* arguments) const {
    OB_DATA_NODE* registers = session->interpreter->registers;
    frames::enteredOf(registers).givesBlocks = 1;
    for (int32_t i = 0; i < count_; ++i) {
        const uint32_t place = code_->registers[i];
        if (place == frames::no_register) continue;
        const bool isOnlyRead = readOnly_ >> i & 1;
        uint32_t word = arguments[i].value;
        if (types_[i] == type_string && word && !isOnlyRead) {
            word = nearAddress(texts::share(session, arguments[i].text));
            if (!word) return false;
        }
        const uint32_t flags = arguments[i].flags & ~cell_passing;
        registers[place].set(word, static_cast<uint16_t>(flags | (isOnlyRead ? cell_readonly : 0)), types_[i]);
    }
    return true;
}

// As `calls::run` for a script, without what it does for objects and references. The caller holds the object.
int32_t RepeatedCall::run(obThis* session, ob_obinst* instance, const OB_DATA_NODE* arguments) {
    const OutsideCall outside(session, 1);
    const CallFrame frame(session, instance);
    if (!frame) return call_nothing_ran;
    session->return_set = 0;
    const GivenTexts given(session, arguments, hasTexts_ ? count_ : 0);
    if (!frames::open(session, code_, instance, nullptr, static_cast<uint32_t>(count_))) return call_nothing_ran;
    const bool isComplete = fillVariables(session, arguments);
    ++session->active_calls;
    session->current_routine = code_->routine;
    HRESULT result = not_started;
    if (!isComplete) {
        rt_error(session, error_no_memory);
    } else {
        const CurrentGroup current(session, code_->group);
        result = interpreter::runOpened(session, entry_);
    }
    ob_close_routine_inst(session);
    return result < 0 || session->halt || session->exception_reported ? call_failed : call_done;
}

}   // namespace calls
