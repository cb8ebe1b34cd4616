/*
 * Turns the operation names of requests into what a call needs: a method's row, argument count and
 * return type, or a property's field number and access. A method's name is taken apart and its
 * signature decoded; the routine is then looked up in the instance's class and refused if clients
 * may not call it. Operations keeps what it finds, under one lock, until forget() empties it.
 */
#include "appserver/component/operations.h"

#include "distrib/protocol/reach.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/member_lists.h"
#include "objmgr/classes/system_events.h"
#include "objmgr/groups/groups.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session.h"
#include "sessions/session_object.h"

namespace corvane {

namespace {

std::string lowerCase(std::string_view name) {   // as names have it: A to Z alone
    std::string lower(name);
    for (char& letter : lower)
        if (letter >= 'A' && letter <= 'Z') letter += 'a' - 'A';
    return lower;
}

struct Called {
    std::string name;   // an event's begins with "+"
    std::string signature;
    bool isByName = true;
};

// "KZEVT_Clicked__I" gives the name "+clicked" and the signature "I". "Total__N" first loses its
// ending, which would otherwise pass for a signature, and is looked up as "total" by name alone.
Called calledBy(std::string_view operation) {
    constexpr std::string_view of_events = "KZEVT_", with_nulls = "__N", separator = "__";
    Called called;
    if (operation.starts_with(of_events)) {
        operation.remove_prefix(of_events.size());
        called.name = "+";
    }
    if (operation.size() > with_nulls.size() && operation.ends_with(with_nulls))
        operation.remove_suffix(with_nulls.size());
    const size_t end = operation.find(separator);
    called.name += lowerCase(operation.substr(0, end));
    if (end == std::string_view::npos) return called;
    called.isByName = false;
    called.signature = decodedSignature(operation.substr(end + separator.size()));
    return called;
}

// By these the system begins and ends an object.
bool isOfLife(const ob_proto& event) {
    return event.isEvent() &&
           (event.token_id == FN_SysEvtSrch("kzm_constructor") || event.token_id == FN_SysEvtSrch("kzm_destructor"));
}

std::optional<Method> find(ob_session_object* own, ob_obinst* instance, const Called& called) {
    obThis* session = own->getSession();
    const OB_RUNTIME_CLASS* type = ob_get_obinst_runtime_class(instance);
    OB_GROUP* group = nullptr;
    ob_proto_entry* found = nullptr;
    if (called.isByName)
        ob_find_vtable_entry_by_name(own, instance, called.name.c_str(), &group, &found, 1);
    else
        ob_find_vtable_entry_by_signature(own, instance, called.name.c_str(), called.signature.c_str(), &group, &found,
                                          1);
    if (!type || !found) return {};
    const ob_proto* routine = found->proto;
    const ob_vtable_id row = routine->vtable_id;
    if (!mayBeCalled(session, *type, row, &group, &routine) || isOfLife(*routine)) return {};
    // What a system class has declared first is the system's, whoever has a script for it.
    group = type->group;
    ob_class_hndl handle = type->handle;
    // Takes group and handle by address: the argument descriptions below are read from the group
    // it leaves there, which need not be that of the instance's class.
    const ob_proto_entry* declared = ob_get_prototype(session, &group, &handle, row);
    if (!declared || group == session->typedef_group) return {};
    const uint16_t count = declared->proto->argumentCount();
    const auto* arguments = count ? group->types->argumentTexts->at<OB_PROTO_ARG>(declared->proto->arg_descs) : nullptr;
    // A single variable list rules the method out, since a Method carries one fixed argument
    // count.
    for (uint16_t i = 0; i < count; ++i)
        if (arguments[i].passMode() == pass_variable_list) return {};
    return Method{row, count, declared->proto->return_type};
}

}   // namespace

// "Cn_cart__CI" becomes "Cn_cart.I", and "I__1_5__" becomes "I[1,5]". What an underscore means
// depends on the state: within a class name it is an ordinary letter unless "__C" ends the name.
std::string decodedSignature(std::string_view text) {
    std::string signature;
    enum { start, in_class, in_bounds } state = start;
    while (!text.empty()) {
        // Within bounds the double underscore has to be tested before the single one, or the
        // closing bracket would come out as two commas.
        const bool isDouble = text.starts_with("__");
        size_t taken = 1;
        if (state == in_class && text.starts_with("__C")) {
            signature += '.';
            taken = 3;
            state = start;
        } else if (state == in_bounds && isDouble) {
            signature += ']';
            taken = 2;
            state = start;
        } else if (state == in_bounds && text[0] == '_') {
            signature += ',';
        } else if (state == start && isDouble) {
            signature += '[';
            taken = 2;
            state = in_bounds;
        } else {
            if (state == start && text[0] == 'C') state = in_class;
            signature += text[0];
        }
        text.remove_prefix(taken);
    }
    return signature;
}

std::optional<Method> Operations::method(ob_session_object* session, ob_obinst* instance, std::string_view operation) {
    const Called called = calledBy(operation);
    // The two forms can't clash in the map: a name is cut at its first "__", so "total" has none
    // and "total__I" has one.
    const std::string key = called.isByName ? called.name : called.name + "__" + called.signature;
    std::lock_guard lock(guard_);
    if (const auto known = methods_.find(key); known != methods_.end()) return known->second;
    const std::optional<Method> found = find(session, instance, called);
    // Only what was found is kept. Unknown names are searched for each time, and don't make the
    // map grow.
    if (found) methods_.emplace(key, *found);
    return found;
}

std::optional<Property> Operations::property(ob_session_object* session, ob_obinst* instance, std::string_view name) {
    std::lock_guard lock(guard_);
    // The first request lists the fields of its instance, and the table then serves the others.
    // The lock is held meanwhile, so no thread sees it half filled.
    if (!knowsProperties_) {
        obThis* own = session->getSession();
        const uint32_t first = ob_get_first_user_field(own, instance);
        for (const OB_VAR_INFO& field : classes::listFields(own, instance, true)) {
            // Fields that aren't public or come before the first user field are left out, and so
            // look unknown to a client. A public constant can be read but not written.
            if (field.access != access_public || field.index == no_symbol || field.index < first) continue;
            properties_[lowerCase(field.name)] = {
                field.index, field.readAccess == access_public,
                field.writeAccess == access_public && !(field.attributes & field_is_constant)};
        }
        knowsProperties_ = true;
    }
    const auto known = properties_.find(lowerCase(name));
    return known == properties_.end() ? std::nullopt : std::optional(known->second);
}

void Operations::forget() {
    std::lock_guard lock(guard_);
    methods_.clear();
    properties_.clear();
    // Has to go back with the table, or property() would take the empty one for complete and find
    // nothing.
    knowsProperties_ = false;
}

}   // namespace corvane
