/*
 * Lets callers outside a script drive a dispatcher: checks the pointers, passes the work to the
 * dispatcher's own methods and turns what they return into a status. Property and method calls
 * meet in useMember, which lends the dispatcher the caller's session for that one call. The two
 * functions that fill lists talk to the window directly, one from the type information of the
 * connected object, the other from the registry. Where a dispatcher is needed, a missing one is
 * reported before a missing request.
 */
#include "ole/dispatcher_functions.h"

#include "ole/application.h"
#include "ole/dispatcher.h"
#include "ole/member_lists.h"
#include "platform/components.h"
#include "platform/registry.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"

using namespace ole;

namespace {

// Runs one member call with the dispatcher held and the caller's session in place. The call may
// run scripts that give up the dispatcher, so without the hold it could be deleted before its old
// session is put back.
int32_t useMember(KZROIDISPATCHER* dispatcher, obThis* session, int32_t (KZROIDISPATCHER::*call)(const MemberUse&),
                  const MemberUse& use) {
    if (!dispatcher) return status(no_dispatcher);
    if (!session) return status(null_request);
    dispatcher->hold();
    // The session found here is put back afterwards, so calls that nest undo each other in reverse
    // order. That must happen before letGo, which may delete the dispatcher.
    obThis* own = dispatcher->serve(session);
    // The code for lack of memory is given as a value, so that the session and the hold are still
    // restored below.
    const int32_t code = withinMemory(int32_t{out_of_memory}, [&] { return (dispatcher->*call)(use); });
    dispatcher->serve(own);
    dispatcher->letGo();
    return status(code);
}

// Reading and setting share this. The value is passed on in both cases, and `arguments` stays null
// because it belongs to methods.
int32_t useProperty(KZROIDISPATCHER* dispatcher, const KZROI_PROPERTY_USE* use,
                    int32_t (KZROIDISPATCHER::*call)(const MemberUse&)) {
    if (!use) return status(dispatcher ? null_request : no_dispatcher);
    return useMember(dispatcher, use->session, call,
                     {use->name, {use->subscripts, use->subscriptCount}, nullptr, use->value});
}

}   // namespace

// The new dispatcher starts with one use, the caller's, which KZROI_DispatcherDestroy gives back.
// It has no session or instance of its own; useMember lends it a session for each call.
int32_t KZROI_DispatcherCreate(KZROIDISPATCHER** out) {
    if (!out) return status(null_request);
    *out = application() ? new (std::nothrow) KZROIDISPATCHER(nullptr, nullptr) : nullptr;
    // Null means that there is no application or that the allocation failed. Both give the same
    // status.
    return *out ? 0 : status(not_begun, not_begun_failure);
}

int32_t KZROI_DispatcherDestroy(KZROIDISPATCHER* dispatcher) {
    // Gives up one use only. During a call in progress the count goes from 2 to 1, and the
    // dispatcher ends when useMember lets go.
    if (dispatcher) dispatcher->letGo();
    return 0;
}

int32_t KZROI_DispatcherCreateObInst(KZROIDISPATCHER* dispatcher, obThis* session, ob_obinst** out) {
    if (!dispatcher || !session || !out) return status(dispatcher ? null_request : no_dispatcher);
    return withinMemory(status(out_of_memory), [&] {
        *out = newOleObject(session, dispatcher->object());
        return *out ? 0 : status(out_of_memory);
    });
}

int32_t KZROI_DispatcherAssign(KZROIDISPATCHER* dispatcher, KZROIDISPATCHER* source) {
    if (!dispatcher || !source) return status(no_dispatcher);
    return status(dispatcher->assign(source->object()));
}

int32_t KZROI_DispatcherClear(KZROIDISPATCHER* dispatcher) {
    if (!dispatcher) return status(no_dispatcher);
    // A dispatcher that belongs to a control is not closed from here. Once setControl has been
    // given null, this no longer applies.
    if (dispatcher->control()) return status(is_of_control, not_for_controls);
    dispatcher->close();
    return 0;
}

int32_t KZROI_DispatcherOpenNew(KZROIDISPATCHER* dispatcher, const char* className) {
    if (!dispatcher) return status(no_dispatcher);
    // The plain code is kept because it is needed twice: for the status and for choosing the
    // number that goes with this form of connecting.
    const int32_t code = withinMemory(int32_t{out_of_memory}, [&] { return dispatcher->openNew(className); });
    return status(code, connectNumber(ConnectForm::newObject, code));
}

int32_t KZROI_DispatcherOpen(KZROIDISPATCHER* dispatcher, const KZROI_CONNECTION* connection) {
    if (!dispatcher || !connection) return status(dispatcher ? null_request : no_dispatcher);
    // The order changes here: KZROI_CONNECTION has the class name first, `open` takes the file
    // name first.
    const int32_t code = withinMemory(int32_t{out_of_memory},
                                      [&] { return dispatcher->open(connection->fileName, connection->className); });
    return status(code, connectNumber(ConnectForm::open, code));
}

int32_t KZROI_DispatcherGetProperty(KZROIDISPATCHER* dispatcher, const KZROI_PROPERTY_USE* use) {
    return useProperty(dispatcher, use, &KZROIDISPATCHER::getProperty);
}

int32_t KZROI_DispatcherSetProperty(KZROIDISPATCHER* dispatcher, const KZROI_PROPERTY_USE* use) {
    return useProperty(dispatcher, use, &KZROIDISPATCHER::setProperty);
}

int32_t KZROI_DispatcherCallMethod(KZROIDISPATCHER* dispatcher, const KZROI_METHOD_USE* use) {
    if (!use) return status(dispatcher ? null_request : no_dispatcher);
    return useMember(dispatcher, use->session, &KZROIDISPATCHER::callMethod, {use->name, {}, use->arguments});
}

int32_t KZROI_DispatcherListBox(KZROIDISPATCHER* dispatcher, const KZROI_MEMBER_LISTING* listing) {
    if (!dispatcher) return status(no_dispatcher);
    // Keeps a reference of its own, so the object outlasts the calls below even if the dispatcher
    // is closed meanwhile.
    const platform::Counted<IDispatch> object(dispatcher->dispatch());
    if (!object) return status(nothing_to_list);
    if (!listing) return status(null_request);
    if (!listing->window) return status(no_list);
    return withinMemory(status(out_of_memory), [&] {
        // Emptied before the object is asked, so after a failure the list doesn't show the members
        // of an earlier object.
        SendMessageA(listing->window, listing->isCombo ? CB_RESETCONTENT : LB_RESETCONTENT, 0, 0);
        platform::Counted<ITypeInfo> info;
        const HRESULT result = platform::callOutside(
            E_UNEXPECTED, [&] { return object->GetTypeInfo(0, LOCALE_SYSTEM_DEFAULT, info.out()); });
        if (result < 0 || !info) return status(no_type_library);
        // SendMessageA returns only when the window has handled the message, so the text of `line`
        // lives long enough.
        for (const std::string& line : membersOf(info.get(), listing->filter))
            SendMessageA(listing->window, listing->isCombo ? CB_ADDSTRING : LB_ADDSTRING, 0,
                         reinterpret_cast<intptr_t>(line.c_str()));
        return 0;
    });
}

// Walks the top keys of HKEY_CLASSES_ROOT and takes those with a CLSID below them. If "Sheet.App"
// and "Sheet.App.1" lead to one class whose ProgID is "Sheet.App.1", both give that name and it is
// added once.
int32_t KZROI_DispatcherClassNameListBox(void*, HWND list, int32_t isCombo) {
    const auto send = [&](uint32_t ofList, uint32_t ofCombo, uintptr_t word, const char* text) {
        return SendMessageA(list, isCombo ? ofCombo : ofList, word, reinterpret_cast<intptr_t>(text));
    };
    return withinMemory(status(out_of_memory), [&] {
        send(LB_RESETCONTENT, CB_RESETCONTENT, 0, nullptr);
        char key[256];
        for (uint32_t i = 0; RegEnumKeyA(HKEY_CLASSES_ROOT, i, key, sizeof key) == ERROR_SUCCESS; ++i) {
            // Versions of a class have one name.
            const std::string id = platform::classesText(std::string(key) + "\\CLSID");
            const std::string own = id.empty() ? id : platform::classesText("CLSID\\" + id + "\\ProgID");
            // Without a ProgID the key itself is the name.
            const char* name = own.empty() ? key : own.c_str();
            // UINTPTR_MAX is -1 as a start index, which searches the whole list. A negative answer
            // means that the name is not there yet.
            if (!id.empty() && send(LB_FINDSTRINGEXACT, CB_FINDSTRINGEXACT, UINTPTR_MAX, name) < 0)
                send(LB_ADDSTRING, CB_ADDSTRING, 0, name);
        }
        send(LB_SETCURSEL, CB_SETCURSEL, 0, nullptr);
        return 0;
    });
}
