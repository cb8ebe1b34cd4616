// The functions of OleObject, the script's side of a dispatcher.
//
// A name that the class doesn't declare becomes a call of one of five functions here. What an outside object gives is a new OleObject,
// and a script like `excel.ActiveSheet.Cells(2, 3).Value = 17` makes one for each step. Nobody holds them, so the next call looks
// whether those of the last ones are still needed: the collector would leave the objects behind them alive for seconds.

#include <vector>

#include "class_fields.h"
#include "engine/loop/frames.h"
#include "objmgr/handlers/call.h"
#include "objmgr/instances/collector.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/outside_methods.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "ole/application.h"
#include "ole/dispatcher.h"
#include "ole/held.h"
#include "ole/native_pointers.h"
#include "ole/numbers.h"
#include "ole/system_classes.h"
#include "ole/values.h"

using namespace ole;
using namespace sysfunc;

namespace {

enum MemberError : int32_t {
    method_unknown_error = 20532,
    method_type_error = 20533,
    method_count_error = 20534,
    method_error = 20535,
    property_unknown_error = 20536,
    property_type_error = 20537,
    property_count_error = 20538,
    property_error = 20539,
};

// Of a session.
struct Dispatchers {
    // Owns one claim on each dispatcher, given up in KZROI_Destroy_Object or, for what is left, in
    // the destructor.
    Numbers<KZROIDISPATCHER> numbers;
    struct Young {   // whose object nobody may need any more
        KZROIDISPATCHER* dispatcher;
        uint32_t looks = 0;
    };
    std::vector<Young> young;

    ~Dispatchers() {
        // The dispatcher must forget the session before letGo, since the pointer may not be used
        // after that.
        numbers.forEach([](KZROIDISPATCHER* left) {
            left->loseSession();
            left->letGo();
        });
    }
};

// Goes through the objects that newOleObject has made and ends those that nothing refers to. One
// that is still referred to gets a look counted, and after the eighth it leaves the list, so that
// objects kept in variables don't slow down every later call.
void endUnusedObjects(obThis* session) {
    constexpr uint32_t enough_looks = 8;   // the steps of one statement hold their objects; then it is a variable
    std::vector<Dispatchers::Young>& young = partOf<Dispatchers>(session).young;
    // From the back, so that erasing an entry moves only those already looked at. Ending an object
    // can take several entries away: if five become two while the last is handled, the indexes 3
    // and 2 are skipped and the walk goes on at 1.
    for (size_t i = young.size(); i-- > 0;) {
        if (i >= young.size()) continue;   // the end of one may be that of others
        ob_obinst* instance = young[i].dispatcher->instance();
        if (!ob_object_reference_count(session, instance))
            endIfUnused(session, instance);   // which takes it out of the list
        else if (++young[i].looks == enough_looks)
            young.erase(young.begin() + static_cast<ptrdiff_t>(i));   // it goes with its last holder
    }
}

// The cell that holds the dispatcher's number. Null for no instance, a remote one, a class without
// the field, or a cell of another type, so callers need no checks of their own.
OB_DATA_NODE* fieldOf(ob_obinst* instance) {
    OB_DATA_NODE* cell = nullptr;
    if (!instance || instance->isRemote() ||
        instance->getFieldCell(system_classes::OleObjectBase::Dispatcher, &cell) < 0)
        return nullptr;
    return cell && cell->type == type_objhandle ? cell : nullptr;
}

// Empty when the called object has no dispatcher, so each function tests it before use.
struct Called : Held<KZROIDISPATCHER> {   // that of the object whose function the script calls
    explicit Called(obThis* session) : Held(dispatcherOf(session, calledObject(session))) {}
};

// ---- members

struct Errors {
    int32_t unknownCode, typeCode, countCode;
    int32_t unknown, type, count, other;

    int32_t forCode(int32_t code) const {
        return code == unknownCode ? unknown : code == typeCode ? type : code == countCode ? count : other;
    }
};
// Reading reports no type error of its own: the number in that place is property_error, the same
// as for codes that match nothing.
constexpr Errors get_errors = {
    get_unknown, done, get_bad_count, property_unknown_error, property_error, property_count_error, property_error};
constexpr Errors put_errors = {put_unknown,         put_bad_type,         put_bad_count, property_unknown_error,
                               property_type_error, property_count_error, property_error};
constexpr Errors method_errors = {method_unknown,    method_bad_type,    method_bad_count, method_unknown_error,
                                  method_type_error, method_count_error, method_error};

// Calls until it works, or the script has had enough.
int32_t useMember(obThis* session, int32_t (KZROIDISPATCHER::*call)(const MemberUse& use), const MemberUse& use,
                  const Errors& errors, bool wantsValue) {
    endUnusedObjects(session);
    const Called dispatcher(session);
    // Asked before anything is sent to the object, because a control may have to refuse the use;
    // the script then stops with 0.
    if (dispatcher && dispatcher->control() && refuses(session, use.name ? use.name : "")) return 0;
    if (!dispatcher) {
        _rt_formatted_error(session, errors.other, use.name ? use.name : "");
        return 0;
    }
    // An exception that was there before the call must not be taken for one that an event has
    // thrown during it.
    const bool wasThrowing = session->exception;
    if (!wantsValue) ot_no_return_val(session);
    // Declared outside the loop, so that reportError gets the same counter on every try.
    int32_t failures = 0;
    while (const int32_t code = (*dispatcher.*call)(use)) {
        if (session->exception && !wasThrowing) return 0;   // an event of the object has thrown it
        switch (dispatcher->reportError(errors.forCode(code), use.name, wantsValue, failures)) {
        case KZROIDISPATCHER::Report::goOn: return 1;
        case KZROIDISPATCHER::Report::failed: return 0;
        // Leaves the switch only; the condition of the loop then calls the member again.
        case KZROIDISPATCHER::Report::retry: break;
        }
    }
    return 1;
}

// Takes two arguments from the list, the count and the array, so a caller must read what follows
// them afterwards. Without an array there are no subscripts.
std::vector<int32_t> subscriptsIn(obThis* session, Arguments& arguments) {
    // The mask keeps a negative short from widening into a huge count: -1 becomes 65535, which the
    // size of the array then limits.
    const uint32_t given = static_cast<uint32_t>(arguments.shortNumber()) & 0xFFFF;
    ob_narray* array = arrayIn(session, arguments.cell());
    std::vector<int32_t> subscripts;
    // The smaller number counts: with 3 announced and an array of 2, two subscripts are read and
    // nothing behind the end.
    const uint32_t count = array ? std::min(given, ot_array_num_items(session, array)) : 0;
    for (uint32_t i = 0; i < count; ++i) subscripts.push_back(ot_array_index(session, array, i)->longValue);
    return subscripts;
}

// ---- connecting

template <class Connect>
int32_t giveConnected(obThis* session, ConnectForm form, Connect connect) {
    // Tidied before connecting as well, so that objects left over from earlier steps don't wait
    // for the next use of a member.
    endUnusedObjects(session);
    const Called dispatcher(session);
    // The form goes along to connectNumber because the number for a result depends on how the
    // connection was asked for. An object without dispatcher gives ordinary_failure, and connect
    // isn't called.
    return giveInteger(session, dispatcher ? connectNumber(form, connect(*dispatcher)) : ordinary_failure);
}

}   // namespace

// Two checks stand between a script's number and a pointer: the number must be in the session's
// list, and the dispatcher found must belong to this very instance. If a script copies the number
// of one OleObject into another, the first check passes and the second gives null.
KZROIDISPATCHER* ole::dispatcherOf(obThis* session, ob_obinst* instance) {
    const OB_DATA_NODE* field = fieldOf(instance);
    KZROIDISPATCHER* dispatcher = field ? partOf<Dispatchers>(session).numbers.find(field->value) : nullptr;
    return dispatcher && dispatcher->instance() == instance ? dispatcher : nullptr;
}

ob_obinst* ole::newOleObject(obThis* session, IUnknown* object) {
    ob_obinst* instance = nullptr;
    ob_instantiate_system_object(session, system_classes::OleObject::class_code, &instance);
    // Looked up through the field of the new instance, so this works only if creating it has run
    // KZROI_Create_Object. A failed creation leaves instance null and ends here, too.
    KZROIDISPATCHER* dispatcher = dispatcherOf(session, instance);
    if (!dispatcher) return nullptr;
    dispatcher->assign(object);
    // Only objects made here enter the list. Those that a script creates itself are never ended by
    // endUnusedObjects.
    partOf<Dispatchers>(session).young.push_back({dispatcher});
    return instance;
}

// ---- life

SYSTEM_FUNCTION(KZROI_Create_Object) {
    Arguments arguments(session, count);
    ob_obinst* instance = calledObject(session);
    OB_DATA_NODE* field = fieldOf(instance);
    // The field must exist before the dispatcher is made, as its number has nowhere else to go.
    if (!field || !application()) return fail(session, error_no_memory);
    auto* dispatcher = new KZROIDISPATCHER(session, instance);
    // Adding the number can throw for lack of memory. Nothing else knows the dispatcher by then,
    // so it is let go here, and the exception goes on to the caller.
    try {
        field->set(partOf<Dispatchers>(session).numbers.add(dispatcher), long_flags, type_objhandle);
    } catch (...) {
        dispatcher->letGo();
        throw;
    }
    ot_no_return_val(session);
    return 1;
}

SYSTEM_FUNCTION(KZROI_Destroy_Object) {
    ob_obinst* instance = calledObject(session);
    if (KZROIDISPATCHER* dispatcher = dispatcherOf(session, instance)) {
        auto& [numbers, young] = partOf<Dispatchers>(session);
        // The number goes first, so that dispatcherOf no longer finds a dispatcher that is being
        // taken apart.
        numbers.remove(fieldOf(instance)->value);
        // endUnusedObjects follows these pointers without a check, so none may stay behind.
        std::erase_if(young, [&](const auto& one) { return one.dispatcher == dispatcher; });
        // Cut off from the instance before letGo, as a dispatcher that somebody else still holds
        // must not reach an instance that is gone.
        dispatcher->loseInstance();
        dispatcher->letGo();
    }
    ot_no_return_val(session);
    return 1;
}

// ---- connecting

SYSTEM_FUNCTION(KZROI_New_Object) {
    const char* className = Arguments(session, count).textOrNull();
    return giveConnected(session, ConnectForm::newObject,
                         [&](KZROIDISPATCHER& dispatcher) { return dispatcher.openNew(className); });
}

SYSTEM_FUNCTION(KZROI_Open_Object) {
    Arguments arguments(session, count);
    // Each read takes the next argument, so these lines have to keep the order of the script's
    // parameters.
    const char* fileName = arguments.textOrNull();
    // The class name may be left out, and null then tells open that none was given.
    const char* className = arguments.hasMore() ? arguments.textOrNull() : nullptr;
    return giveConnected(session, ConnectForm::open,
                         [&](KZROIDISPATCHER& dispatcher) { return dispatcher.open(fileName, className); });
}

SYSTEM_FUNCTION(KZROI_New_RemoteObject) {
    Arguments arguments(session, count);
    const char* serverName = arguments.textOrNull();
    const char* className = arguments.textOrNull();
    return giveConnected(session, ConnectForm::newRemote,
                         [&](KZROIDISPATCHER& dispatcher) { return dispatcher.newRemote(serverName, className); });
}

SYSTEM_FUNCTION(KZROI_Open_RemoteObject) {
    Arguments arguments(session, count);
    const char* serverName = arguments.textOrNull();
    const char* fileName = arguments.textOrNull();
    const char* className = arguments.hasMore() ? arguments.textOrNull() : nullptr;
    return giveConnected(session, ConnectForm::openRemote, [&](KZROIDISPATCHER& dispatcher) {
        return dispatcher.openRemote(serverName, fileName, className);
    });
}

SYSTEM_FUNCTION(KZROI_Clear_Object) {
    const Called dispatcher(session);
    if (!dispatcher) return giveInteger(session, ordinary_failure);
    // The object behind a control stays connected: the script gets a number of its own for this,
    // and close isn't reached.
    if (dispatcher->control()) return giveInteger(session, not_for_controls);
    dispatcher->close();
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(KZROI_DispatchersysSetAutomationPointer) {
    const KZROIDISPATCHER* source = dispatcherOf(session, Arguments(session, count).object());
    // It is the source that is asked here, since its object would be shared with another
    // OleObject.
    if (source && source->control() && refuses(session, "SetAutomationPointer")) return 0;
    const Called dispatcher(session);
    const bool isConnected = dispatcher && source && source->dispatch();
    // assign returns 0 when it worked. It is reached only if both sides have dispatchers and the
    // source is connected; otherwise the called object keeps what it had.
    return giveInteger(session, isConnected && !dispatcher->assign(source->dispatch()) ? 0 : -1);
}

SYSTEM_FUNCTION(KZROI_DispatchersysSetAutomationTimeOut) {
    // Set on the application and not on the called object, so it holds for the other objects as
    // well.
    if (Application* own = application()) own->setTimeOut(Arguments(session, count).word());
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(KZROI_DispatchersysSetLocale) {
    Arguments arguments(session, count);
    const auto language = static_cast<uint16_t>(arguments.shortNumber());
    const auto order = static_cast<uint16_t>(arguments.hasMore() ? arguments.shortNumber() : 0);
    const Called dispatcher(session);
    // The language fills the lower 16 bits and the sort order those above: 1033 with order 1 gives
    // 65536 + 1033 = 66569. Both were cut to 16 bits before, so neither can spill into the other.
    if (dispatcher) dispatcher->language = language | uint32_t{order} << 16;
    return giveInteger(session, 0);
}

SYSTEM_FUNCTION(KZROI_DispatchersysGetNativePointer) {
    OT_REFPAK* variable = Arguments(session, count).variable();
    const Called dispatcher(session);
    // No variable, no connected object and no memory all end as address 0. The variable is then
    // left alone, and the script gets -1.
    const uint32_t address =
        variable && dispatcher && dispatcher->object() ? giveNativePointer(dispatcher->object()) : 0;
    if (address) ot_assign_ref_ulong(session, variable, address, 0);
    return giveInteger(session, address ? 0 : -1);
}

SYSTEM_FUNCTION(KZROI_DispatchersysReleaseNativePointer) {
    return giveInteger(session, releaseNativePointer(session, Arguments(session, count).variable()));
}

SYSTEM_FUNCTION(KZROI_IsAlive) {
    const Called dispatcher(session);
    return giveBoolean(session, dispatcher && dispatcher->isAlive());
}

// ---- members

SYSTEM_FUNCTION(KZROI_Get_Property) {
    return useMember(session, &KZROIDISPATCHER::getProperty, {Arguments(session, count).textOrNull(), {}}, get_errors,
                     true);
}

SYSTEM_FUNCTION(KZROI_Set_Property) {
    Arguments arguments(session, count);
    const char* name = arguments.textOrNull();
    return useMember(session, &KZROIDISPATCHER::setProperty, {name, {}, nullptr, arguments.cell()}, put_errors, false);
}

SYSTEM_FUNCTION(KZROI_Get_Property_Item) {
    Arguments arguments(session, count);
    const char* name = arguments.textOrNull();
    return useMember(session, &KZROIDISPATCHER::getProperty, {name, subscriptsIn(session, arguments)}, get_errors,
                     true);
}

SYSTEM_FUNCTION(KZROI_Set_Property_Item) {
    Arguments arguments(session, count);
    const char* name = arguments.textOrNull();
    // Has to come before the value is read, since the count and the array stand in front of it in
    // the argument list.
    const std::vector<int32_t> subscripts = subscriptsIn(session, arguments);
    return useMember(session, &KZROIDISPATCHER::setProperty, {name, subscripts, nullptr, arguments.cell()}, put_errors,
                     false);
}

namespace {

// Arguments by reference are packets that the calling routine has made for the list alone. One that it was given itself is its caller's.
class ListedArguments {
public:
    ListedArguments(obThis* session, ob_narray* array) : session_(session), array_(array) {}
    // Runs when the call is over, also after an exception. A packet is released only if its frame
    // is that of the routine now running, which made it; one from further up still serves its own
    // caller.
    ~ListedArguments() {
        const OB_DATA_NODE* frame = session_->interpreter ? session_->interpreter->registers : nullptr;
        const uint32_t count = array_ ? ot_array_num_items(session_, array_) : 0;
        for (uint32_t i = 0; i < count; ++i) {
            OB_DATA_NODE* item = ot_array_index(session_, array_, i);
            if (item->isReference() && item->reference && item->reference->frame == frame)
                references::release(session_, item->reference);
            // Emptied even where the packet wasn't released, so that clearing the array later
            // can't follow a reference to it.
            if (item->isReference()) *item = null_any;
        }
    }
    // Deleting this rules out copies as well, and a copy would release the packets a second time.
    ListedArguments& operator=(ListedArguments&&) = delete;
    ob_narray* get() const { return array_; }

private:
    obThis* session_;
    ob_narray* array_;
};

}   // namespace

SYSTEM_FUNCTION(KZROI_Invoke_Method) {
    Arguments arguments(session, count);
    const char* name = arguments.textOrNull();
    // Read only to step past it to the array.
    arguments.shortNumber();   // of arguments: the array tells it, too
    // Lives until useMember has returned, so the packets last through all tries.
    const ListedArguments list(session, arrayIn(session, arguments.cell()));
    return useMember(session, &KZROIDISPATCHER::callMethod, {name, {}, list.get()}, method_errors, true);
}

int32_t upper_layers::invokeMethod(obThis* session, const char* name, std::span<OB_DATA_NODE* const> arguments) {
    return withinMemory(session, 0, [&] {
        // The arguments come as a span instead of a script's array. Their packets belong to the
        // caller, so no ListedArguments is needed.
        return useMember(session, &KZROIDISPATCHER::callMethod, {name, {}, nullptr, nullptr, &arguments}, method_errors,
                         true);
    });
}
