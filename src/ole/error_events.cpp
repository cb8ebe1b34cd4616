/*
 * Tells a script's object that an outside call has failed and turns its answer into what the
 * caller does next. The two functions at the end each fill an event with its arguments, in the
 * order in which the script receives them, and hand it to `run`. That fires it by name and sets
 * the result of the script's function before it returns the action.
 */
#include "ole/error_events.h"

#include "objmgr/values/arguments.h"
#include "platform/components.h"
#include "platform/resources.h"

namespace {

ErrorAction run(obThis* session, ErrorEvent& event, ob_obinst* instance, const char* name, bool wantsValue) {
    if (!event.run(instance, name)) return ErrorAction::fail;
    const ErrorAction action = event.action();
    // An action beyond `substitute` is none that is known, and a substitute is of no use to a call
    // without a result. Both count as a failure.
    if (action > ErrorAction::substitute || (action == ErrorAction::substitute && !wantsValue))
        return ErrorAction::fail;
    if (action == ErrorAction::ignore && wantsValue) ot_set_null_return_val(session, type_any);
    if (action == ErrorAction::substitute) {
        OB_DATA_NODE value;
        event.giveValue(&value);
        ot_set_return_val(session, &value);
    }
    return action;
}

// Only a null text is replaced by the usual one; an empty BSTR stays empty.
std::string textOr(BSTR text, uint32_t usual) {
    return text ? platform::utf8Of(text) : platform::findString(usual);
}

}   // namespace

ErrorAction ole::fireErrorEvent(obThis* session, ob_obinst* instance, const RT_ERROR_STRUCT& error, bool wantsValue,
                                int32_t& failures) {
    ErrorEvent event(session, &failures);
    event.add(static_cast<uint16_t>(error.number));
    for (const char* text : {error.text, error.window, error.object, error.event}) event.add(text);
    event.add(static_cast<uint16_t>(error.line));
    return run(session, event, instance, "error", wantsValue);
}

ErrorAction ole::fireExternalException(obThis* session, ob_obinst* instance, const EXCEPINFO& error, bool wantsValue,
                                       int32_t& failures) {
    constexpr uint32_t text_without_source = 8089, text_without_description = 8088;
    ErrorEvent event(session, &failures);
    // Only the low 16 bits of the result reach the script: 0x80020009 becomes 9.
    event.addLong(static_cast<uint16_t>(error.result));
    event.addLong(error.code);
    event.add(textOr(error.source, text_without_source).c_str());
    event.add(textOr(error.description, text_without_description).c_str());
    event.add(platform::utf8Of(error.helpFile).c_str());
    event.addLong(error.helpContext);
    return run(session, event, instance, "externalexception", wantsValue);
}
