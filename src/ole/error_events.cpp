#include "ole/error_events.h"

#include <cstring>

#include "class_fields.h"
#include "engine/calls/routine_execution.h"
#include "objmgr/instances/holders.h"
#include "objmgr/values/arguments.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"
#include "platform/components.h"
#include "platform/resources.h"

using namespace ole;

namespace {

// The arguments of both events: six that tell what happened, and two variables for the answer.
class Event {
public:
    explicit Event(obThis* session) : session_(session) {}
    ~Event() {
        for (OB_DATA_NODE& variable : variables_) ot_free_out_node(session_, &variable);
    }
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    void add(uint16_t number) { cells_[count_++].set(number, short_flags, type_unsignedinteger); }
    void addLong(uint32_t number) { cells_[count_++].set(number, long_flags, type_unsignedlong); }
    void add(const char* text) {
        char* copy = ob_dup_string(session_, text ? text : "");
        cells_[count_++].set(nearAddress(copy), copy ? pointer_flags : pointer_flags | cell_null, type_string);
    }

    ErrorAction run(ob_obinst* instance, const char* name, bool wantsValue) {
        variables_[0].set(0, short_flags | cell_enum, system_enumerations::ErrorAction);
        variables_[1] = null_any;
        for (OB_DATA_NODE& variable : variables_) {
            const RT_REFERENCE_TARGET target = {nullptr, &variable};
            rtReferenceArgCreate(session_, &cells_[count_++], &target);
        }
        const int32_t status =
            rtRoutineExecByName(session_, name, no_class_id, instance, class_of_instance, 0, cells_, count_, 1, 1);
        for (int32_t i = count_ - 2; i < count_; ++i) rtReferenceArgFree(session_, &cells_[i]);
        if (status != call_done) return ErrorAction::fail;
        rtReturnValFree(session_);
        const auto action = static_cast<ErrorAction>(variables_[0].unsignedInteger);
        if (action == ErrorAction::substitute && !wantsValue) return ErrorAction::fail;
        if (action == ErrorAction::ignore && wantsValue) ot_set_null_return_val(session_, type_any);
        if (action == ErrorAction::substitute) giveAnswer();
        return action > ErrorAction::substitute ? ErrorAction::fail : action;
    }

private:
    void giveAnswer() {
        OB_DATA_NODE& variable = variables_[1];
        OB_DATA_NODE value = variable;
        if (value.holdsObject() && value.instance) ob_clear_instance_ref_no_del(session_, &variable.instance);
        ot_set_return_val(session_, &value);
        variable = null_any;   // its data has been handed over
    }

    obThis* session_;
    int32_t count_ = 0;
    OB_DATA_NODE cells_[8];
    OB_DATA_NODE variables_[2] = {null_any, null_any};   // the action and the value
};

std::string textOr(BSTR text, uint32_t usual) {
    if (text) return platform::utf8Of(text);
    char loaded[256] = "";
    LoadStringA(usual, loaded, sizeof loaded);
    return loaded;
}

}   // namespace

ErrorAction ole::fireErrorEvent(obThis* session, ob_obinst* instance, const RT_ERROR_STRUCT& error, bool wantsValue) {
    if (!instance) return ErrorAction::fail;
    Event event(session);
    event.add(static_cast<uint16_t>(error.number));
    for (const char* text : {error.text, error.window, error.object, error.event}) event.add(text);
    event.add(static_cast<uint16_t>(error.line));
    return event.run(instance, "error", wantsValue);
}

ErrorAction ole::fireExternalException(obThis* session, ob_obinst* instance, const EXCEPINFO& error, bool wantsValue) {
    constexpr uint32_t text_without_source = 8089, text_without_description = 8088;
    if (!instance) return ErrorAction::fail;
    Event event(session);
    event.addLong(static_cast<uint16_t>(error.result));
    event.addLong(error.code);
    event.add(textOr(error.source, text_without_source).c_str());
    event.add(textOr(error.description, text_without_description).c_str());
    event.add(platform::utf8Of(error.helpFile).c_str());
    event.addLong(error.helpContext);
    return event.run(instance, "externalexception", wantsValue);
}
