#include "window/windows/message_parameters.h"

#include <functional>

#include "objmgr/handlers/call.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/assignment.h"
#include "objmgr/values/conversion.h"
#include "sessions/runtime_data.h"
#include "window/object_fields.h"

using namespace system_classes;

namespace {

ob_obinst* messageOf(obThis* session) {   // null without a window layer
    return session->window_data ? session->window_data->message.get() : nullptr;
}

// What Message has been given last, to tell it from what a script has put there since.
struct LastGiven {
    size_t text = 0;   // its hash: a password doesn't stay here
    double number = 0;
    const ob_obinst* object = nullptr;   // only compared
    uint32_t count = 0;                  // of all that was given so far

    bool operator==(const LastGiven&) const = default;
};

LastGiven presentIn(obThis* session) {
    const uint32_t count = partOf<LastGiven>(session).count;
    ob_obinst* message = messageOf(session);
    const auto* text =
        message ? static_cast<const char*>(ob_get_ptr_field(session, message, Message::TextParameter)) : nullptr;
    if (!text) return {.count = count};
    return {std::hash<std::string_view>()(text),
            ot_get_double_value(session, ob_get_field_data(session, message, Message::NumberParameter)),
            ob_get_inst_field(session, message, Message::ObjectParameter), count};
}

void set(obThis* session, std::string_view text, double number, ob_obinst* object, bool isNull) {
    ob_obinst* message = messageOf(session);
    if (!message) return;
    if (isNull)
        ob_set_ptr_field(session, message, Message::TextParameter, nullptr);
    else
        setTextField(session, message, Message::TextParameter, text);
    ot_assign_lvalue_double(session, ob_instance_lv(session, message, Message::NumberParameter), number, isNull);
    ot_assign_lvalue_obinst(session, ob_instance_lv(session, message, Message::ObjectParameter), object,
                            isNull || !object);
    ++partOf<LastGiven>(session).count;
    partOf<LastGiven>(session) = presentIn(session);
}

}   // namespace

inline namespace application {

void FN_MessageResetParms(obThis* session) {
    set(session, "", 0, nullptr, false);
}

void setMessageParameter(obThis* session, OB_DATA_NODE* parameter) {
    if (parameter->isNull()) return set(session, {}, 0, nullptr, true);
    if (parameter->holdsObject()) return set(session, "", 0, parameter->instance, false);
    if (sysfunc::isNumber(*parameter)) return set(session, "", ot_get_double_value(session, parameter), nullptr, false);
    set(session, sysfunc::bytesOf(session, parameter), 0, nullptr, false);
}

KeptMessageParameter::KeptMessageParameter(obThis* session)
    : session_(session),
      object_(session,
              messageOf(session) ? ob_get_inst_field(session, messageOf(session), Message::ObjectParameter) : nullptr) {
    ob_obinst* message = messageOf(session);
    const auto* text =
        message ? static_cast<const char*>(ob_get_ptr_field(session, message, Message::TextParameter)) : nullptr;
    if (!text) return;
    isNull_ = false;
    text_ = text;
    number_ = ot_get_double_value(session, ob_get_field_data(session, message, Message::NumberParameter));
}

void KeptMessageParameter::putBack() {
    set(session_, text_, number_, object_, isNull_);
}

OwnParameter::OwnParameter(obThis* session)
    : session_(session), given_(partOf<LastGiven>(session).count), parameter_(session) {}

OwnParameter::~OwnParameter() {
    if (!session_->window_data || partOf<LastGiven>(session_).count == given_) return;
    if (presentIn(session_) == partOf<LastGiven>(session_)) parameter_.putBack();
}

}   // namespace application
