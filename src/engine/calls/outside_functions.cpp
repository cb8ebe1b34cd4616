#include "engine/calls/outside_functions.h"

#include <cxxabi.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>

#include "engine/calls/argument_binding.h"
#include "engine/calls/host_locale.h"
#include "engine/calls/native_layout.h"
#include "engine/error_records.h"
#include "foundation/process/oscall.h"
#include "foundation/text/storage_text.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/parents.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/session/session_state.h"
#include "objmgr/values/conversion.h"
#include "objmgr/values/references.h"
#include "objmgr/values/values.h"
#include "platform/fault.h"
#include "platform/memory.h"
#include "platform/module.h"
#include "platform/text.h"

// ---- libraries

namespace {

struct OpenLibrary {
    HMODULE module;
    char* name;
};

struct OpenLibraries {   // of a top session
    SH_LIST* list = nullptr;
};

}   // namespace

HMODULE ot_open_dll_library(obThis* session, const char* library, int32_t* opened) {
    obThis* top = topOf(session);
    SessionLocked locked(top);
    SH_LIST*& list = partOf<OpenLibraries>(top).list;
    *opened = 1;
    for (auto* open : itemsOf<OpenLibrary>(list))
        if (!lstrcmpiA(open->name, library)) return open->module;

    int32_t ok, loaded;
    HMODULE module = os_openlib(library, &ok, &loaded);
    if (!ok || !loaded) {
        *opened = 0;
        return nullptr;
    }
    // The C library throws nothing, and small programs call no other one.
    if (!std::string_view(library).starts_with("libc.so")) platform::expectExceptions();
    if (!list) list = shlist_new(top->heap, top->work_pool);
    auto* open = newRecord<OpenLibrary>(top->heap, top->work_pool);
    if (open && list) {
        *open = {module, kzstg_strdup(top->heap, library, top->work_pool)};
        shlist_insert(list, open);
    }
    return module;
}

void rt_free_dll_list(obThis* session) {
    SH_LIST*& list = partOf<OpenLibraries>(session).list;
    if (!list) return;   // others have theirs at the top
    SessionLocked locked(session);
    for (auto* open : itemsOf<OpenLibrary>(list)) {
        os_closelib(open->module);
        kzstg_fee(session->heap, open->name);
    }
    shlist_deleteFree(list);
    list = nullptr;
}

namespace {

void* find(obThis* session, const char* library, const char* entry, bool raises) {
    setHostLocaleFor(library, entry);
    int32_t opened;
    HMODULE module = ot_open_dll_library(session, library, &opened);
    void* address = opened ? os_get_funcptr(entry, module) : nullptr;
    if (!address && raises)
        _rt_formatted_error(session, opened ? error_dll_entry_missing : error_dll_not_opened, opened ? entry : library);
    return address;
}

void* resolve(obThis* session, OB_GROUP* group, const ob_proto* prototype, const char* routine, bool raises) {
    const OB_CONPOOL* texts = group->types->classTexts;
    return find(session, texts->textAt(prototype->library),
                prototype->alias == no_position ? routine : texts->textAt(prototype->alias), raises);
}

void* bind(obThis* session, OB_GROUP* group, ob_proto_entry* prototype, const char* routine, bool raises) {
    void* address = resolve(session, group, prototype->proto, routine, raises);
    if (!address) return nullptr;
    // The address outlives the session's list: sessions share the prototype. So the library is opened once more.
    int32_t ok, loaded;
    os_openlib(group->types->classTexts->textAt(prototype->proto->library), &ok, &loaded);
    __atomic_store_n(&prototype->address, reinterpret_cast<OB_NATIVE_FUNC>(address), __ATOMIC_RELEASE);
    group->hasLearned(learned_addresses);
    return address;
}

}   // namespace

void* ot_get_dll_funcptr_by_name(obThis* session, const char* library, const char* entry) {
    return find(session, library, entry, true);
}
void* ot_bind_dll_routine(obThis* session, OB_GROUP* group, ob_proto_entry* prototype, const char* routine) {
    return bind(session, group, prototype, routine, true);
}
void* outside_functions::bindIfThere(obThis* session, OB_GROUP* group, ob_proto_entry* prototype, const char* routine) {
    return bind(session, group, prototype, routine, false);
}

// What a module's function throws is an error of the script.
static int32_t tellFault(obThis* session, const char* text) {
    const errors::Record record(
        session, errors::makeRecord(session, text, error_dll_entry_missing, errors::placeOf(session, 0), false));
    if (record) rt_error_using_struct(session, record.get(), nullptr);
    return 0;
}

namespace {

struct CalledFunction {
    obThis* session;
    platform::ExportedName name;   // as the script knows it; none for a module's function
    OB_NATIVE_FUNC ofModule;
};

void describeCrash(const void* call, char* text, size_t size) {
    const auto& called = *static_cast<const CalledFunction*>(call);
    const platform::ExportedName name =
        called.ofModule ? platform::exportedName(reinterpret_cast<const void*>(called.ofModule)) : called.name;
    errors::Text place;
    errors::describe(place, errors::placeOf(called.session, 0));
    std::snprintf(text, size, "The function \"%s\" of %s has crashed%s", name.function, name.module, place.get());
}

}   // namespace

int32_t outside_functions::callModule(obThis* session, int32_t argumentCount, OB_NATIVE_FUNC function) try {
    const CalledFunction called{session, {}, function};
    const platform::OthersCode running(describeCrash, &called);
    return function(session, argumentCount);
} catch (const std::exception& fault) {
    return tellFault(session, fault.what());
} catch (const abi::__forced_unwind&) {   // the thread ends
    throw;
} catch (const debugging::Halt&) {
    throw;
} catch (...) {
    return tellFault(session, "The function has failed and doesn't say why.");
}

// ---- calls

namespace {

// The arguments of one call, as the function gets them, and the places that it may write to.
class NativeArguments {
public:
    NativeArguments(obThis* session, const char* routine) : session_(session), routine_(routine) {
        places_.reserve(platform::most_call_arguments);   // the function knows their addresses
    }
    ~NativeArguments() {
        for (Place& place : places_) ob_free_value(session_, place.text);
    }
    NativeArguments& operator=(NativeArguments&&) = delete;

    bool add(OB_DATA_NODE& cell, uint16_t type, uint16_t group, bool byReference, bool isVariable);
    std::span<const platform::CallArgument> get() const { return {arguments_.data(), arguments_.size()}; }
    void takeBack();

private:
    // A number is written back from a place of eight bytes: C's `long` and addresses have that many.
    struct Place {
        uint64_t word, before;
        char* text;
        native_layout::Bytes bytes;
        OT_REFPAK* packet;   // null when nothing is taken back
        uint16_t type, group;
    };

    Place& newPlace(uint16_t type, uint16_t group, OT_REFPAK* packet) {
        return places_.emplace_back(Place{0, 0, nullptr, {}, packet, type, group});
    }
    template <class Value>
    void pass(Value value, bool floating = false) {
        platform::CallArgument argument{0, floating};
        std::memcpy(&argument.bits, &value, sizeof value);
        arguments_.push_back(argument);
    }
    bool refuse(int32_t error) {
        _rt_formatted_error(session_, error, routine_);
        return false;
    }
    bool refuseDamaged() {
        const OB_GROUP* caller = session_->current_group;
        _rt_formatted_error(session_, error_out_of_date, caller ? caller->nameText() : routine_);
        return false;
    }
    bool addFlat(OB_DATA_NODE& cell, uint16_t type, uint16_t group, OT_REFPAK* packet);
    bool addReference(OT_REFPAK* packet, uint16_t type);
    void takeBack(Place& place);

    obThis* session_;
    const char* routine_;
    std::vector<platform::CallArgument> arguments_;
    std::vector<Place> places_;
};

// What lies behind the address in a cell of this type; `type_none` for values that the cell holds itself. Where it isn't
// what the function takes, the calling code is damaged: that was checked before its first run, when the function may not
// have been linked yet.
uint16_t dataBehind(uint16_t type) {
    switch (type) {
    case type_date:
    case type_time:
    case type_datetime: return type_datetime;
    case type_string:
    case type_blob:
    case type_double:
    case type_decimal: return type;
    default: return type_none;
    }
}

bool NativeArguments::addFlat(OB_DATA_NODE& cell, uint16_t type, uint16_t group, OT_REFPAK* packet) {
    if (!cell.isArray() && (cell.isNull() || !cell.value)) return refuse(error_dll_null_object);
    Place& place = newPlace(type, group, packet);
    native_layout::append(session_, place.bytes, cell, type, group);
    pass(place.bytes.data());
    return true;
}

bool NativeArguments::addReference(OT_REFPAK* packet, uint16_t type) {
    OB_DATA_NODE* target = packet ? references::target(session_, packet) : nullptr;
    if (!target) return refuse(error_reference_argument);
    if (target->isArray() || native_layout::isStructure(*target)) return addFlat(*target, type, packet->group, packet);
    if (type == type_any) type = target->type;
    if (target->type != type_any && dataBehind(target->type) != dataBehind(type)) return refuseDamaged();

    Place& place = newPlace(type, packet->group, packet);
    void* data = target->isNull() ? nullptr : ot_get_valptr_in_group(session_, target, packet->group);
    switch (type) {
    case type_integer: place.word = static_cast<uint64_t>(int64_t{target->integer}); break;
    case type_long: place.word = static_cast<uint64_t>(int64_t{target->longValue}); break;
    case type_boolean:
    case type_unsignedinteger: place.word = target->unsignedInteger; break;
    case type_character: place.word = target->character; break;
    case type_unsignedlong:
    case type_real: place.word = target->value; break;
    case type_double:
    case type_decimal: {
        double value = ot_get_double_value(session_, target);
        std::memcpy(&place.word, &value, sizeof value);
        break;
    }
    // The function writes into a copy, which the variable takes over: its text may be a constant that others share.
    case type_string:
        if (data) place.text = ob_dup_string(session_, static_cast<char*>(data));
        pass(place.text);
        return true;
    case type_blob: pass(data ? static_cast<OB_BLOB*>(data)->bytes() : nullptr); return true;
    case type_date:
    case type_time:
    case type_datetime: pass(data); return true;
    default: place.word = target->value;   // an item of an enumeration, or an object, which stays the same
    }
    if (target->isNull()) place.word = 0;
    place.before = place.word;
    pass(&place.word);
    return true;
}

// The name of this function is the data source administrator's: its fourth argument is a list of texts, each with a NUL,
// which scripts write with semicolons.
bool wantsList(const char* routine, size_t index) {
    return index == 3 && !lstrcmpiA(routine, "sqlconfigdatasource");
}

bool NativeArguments::add(OB_DATA_NODE& cell, uint16_t type, uint16_t group, bool byReference, bool isVariable) {
    if (arguments_.size() == platform::most_call_arguments) return refuse(error_dll_argument);
    if (byReference && !cell.isReference()) return refuse(error_reference_argument);
    if (cell.isReference()) return addReference(cell.reference, byReference ? type : cell.reference->type);
    if (cell.isArray() || native_layout::isStructure(cell)) return addFlat(cell, type, group, nullptr);
    if (isClass(type) && cell.flags & cell_autoinstantiate) return refuse(error_dll_null_object);

    if (!cell.isNull() && dataBehind(type) != type_none && dataBehind(cell.type) != dataBehind(type))
        return refuseDamaged();
    void* data = cell.isNull() ? nullptr : ot_get_valptr_in_group(session_, &cell, group);
    switch (type) {
    case type_integer: pass(int64_t{cell.integer}); break;
    case type_long: pass(int64_t{cell.longValue}); break;
    case type_boolean:
    case type_unsignedinteger: pass(uint64_t{cell.unsignedInteger}); break;
    case type_character: pass(uint64_t{cell.character}); break;
    case type_unsignedlong: pass(uint64_t{cell.value}); break;
    case type_real:
        if (isVariable)
            pass(double{cell.real}, true);   // as C passes it in a variable list
        else
            pass(cell.real, true);
        break;
    case type_double:
    case type_decimal: pass(ot_get_double_value(session_, &cell), true); break;
    case type_string:
        if (data && wantsList(routine_, arguments_.size())) {
            char* list = newPlace(type, group, nullptr).text = ob_dup_string(session_, static_cast<char*>(data));
            if (list) std::replace(list, list + std::strlen(list), ';', '\0');
            data = list;
        }
        pass(data);
        break;
    case type_blob: pass(data ? static_cast<OB_BLOB*>(data)->bytes() : nullptr); break;
    case type_date:
    case type_time:
    case type_datetime: pass(data); break;
    default: return refuse(error_dll_argument);
    }
    return true;
}

void NativeArguments::takeBack(Place& place) {
    OT_REFPAK* packet = place.packet;
    OB_DATA_NODE* target = references::target(session_, packet);
    if (!target) return;
    const auto update = packet->kind == reference_cell ? nullptr : packet->update;
    if (!place.bytes.empty()) {
        native_layout::takeBack(session_, place.bytes.data(), *target, place.type, place.group);
        if (update) update(session_, packet->instance, packet->field, packet->item);
        return;
    }
    if (place.type == type_string) {
        if (place.text) ot_assign_ref_string(session_, packet, place.text, 0);
        place.text = nullptr;
        return;
    }
    if (place.word == place.before) {
        if (update) update(session_, packet->instance, packet->field, packet->item);
        return;
    }
    auto word = static_cast<uint32_t>(place.word);
    double number;
    std::memcpy(&number, &place.word, sizeof number);
    switch (place.type) {
    case type_integer: ot_assign_ref_int(session_, packet, static_cast<int16_t>(word), 0); break;
    case type_unsignedinteger: ot_assign_ref_uint(session_, packet, static_cast<uint16_t>(word), 0); break;
    case type_long: ot_assign_ref_long(session_, packet, static_cast<int32_t>(word), 0); break;
    case type_unsignedlong: ot_assign_ref_ulong(session_, packet, word, 0); break;
    case type_boolean: ot_assign_ref_bool(session_, packet, static_cast<uint16_t>(word) != 0, 0); break;
    case type_character: ot_assign_ref_char(session_, packet, static_cast<uint8_t>(word), 0); break;
    case type_real: ot_assign_ref_float(session_, packet, __builtin_bit_cast(float, word), 0); break;
    case type_double: ot_assign_ref_double(session_, packet, number, 0); break;
    case type_decimal: {
        SH_DEC* decimal = ob_alloc_dec(session_);
        if (!decimal) break;
        bool isNull = !conversion::toDecimal(decimal, number);
        ot_assign_ref_dec(session_, packet, decimal, isNull);
        break;
    }
    default:
        if (isClass(place.type) && target->style() == short_style)
            ot_assign_ref_enum(session_, packet, static_cast<uint16_t>(word), 0, place.type);
    }
}

void NativeArguments::takeBack() {
    for (Place& place : places_)
        if (place.packet) takeBack(place);
}

bool isReturned(uint16_t type) {
    return type < simple_type_count && type != type_any && type != type_cursor && type != type_dbproc &&
           type != type_basictype && type != type_objhandle && type != type_blob;
}

// What the function has returned becomes the result of the call. False after an error.
bool giveResult(obThis* session, const platform::CallResult& returned, uint16_t type, const char* routine) {
    OB_DATA_NODE result{{static_cast<uint32_t>(returned.integer)}, short_flags, type};
    auto* address = reinterpret_cast<const void*>(returned.integer);
    switch (type) {
    case type_void: return true;
    case type_integer:
    case type_unsignedinteger: result.value &= 0xFFFF; break;
    case type_boolean: result.value = (result.value & 0xFFFF) != 0; break;
    case type_character: result.value &= 0xFF; break;
    case type_long:
    case type_unsignedlong:
        // An address that a script can't hold. The upper half of a shorter number means nothing.
        if (returned.integer >> 32 && returned.integer >> 47 == 0 && platform::isMapped(address)) {
            std::string text = "Function " + std::string(routine) + " returned an address above 4 GB";
            errors::Record record(session, errors::makeRecord(session, text.c_str(), error_dll_entry_missing,
                                                              errors::placeOf(session, 0), false));
            if (record) rt_error_using_struct(session, record.get(), nullptr);
            return false;
        }
        result.flags = long_flags;
        break;
    case type_real: {
        float value;
        std::memcpy(&value, &returned.floating, sizeof value);
        result.real = value;
        result.flags = float_flags;
        break;
    }
    case type_double: ot_set_return_double(session, &returned.floating, 0); return true;
    case type_decimal: {
        SH_DEC* decimal = ob_alloc_dec(session);
        ot_set_return_dec(session, decimal, !decimal || !conversion::toDecimal(decimal, returned.floating));
        return true;
    }
    case type_string:
        result.text = ob_dup_string(session, address ? static_cast<const char*>(address) : "");
        result.flags = pointer_flags;
        break;
    default: {   // dates and times
        SH_TIME none{};
        result.time = ob_dup_time(session, address ? static_cast<const SH_TIME*>(address) : &none);
        result.flags = pointer_flags;
    }
    }
    ot_set_return_val(session, &result);
    return true;
}

int32_t call(obThis* session, OB_GROUP* group, const char* routine, OB_DATA_NODE* arguments, int32_t argumentCount,
             ob_proto_entry* prototype) {
    const ob_proto& declared = *prototype->proto;
    auto* function = reinterpret_cast<void*>(__atomic_load_n(&prototype->address, __ATOMIC_ACQUIRE));
    bool isEdited = session->design_time && group->id < session->group_count &&
                    session->groups[group->id].lock == group_write_locked;
    if (!function)
        function = ot_bind_dll_routine(session, group, prototype, routine);
    else if (isEdited)   // its declaration may have changed
        function = resolve(session, group, &declared, routine, true);
    if (!function) return 0;

    NativeArguments native(session, routine);
    const std::span formals = group->types->formalsOf(declared);
    for (uint32_t i = 0; i < static_cast<uint32_t>(argumentCount); ++i) {
        const bool isDeclared = i < formals.size() && formals[i].passMode() != pass_variable_list;
        const OB_PROTO_ARG* formal = isDeclared ? &formals[i] : nullptr;
        uint16_t type = formal ? formal->type : arguments[i].type;
        if (!formal || formal->passMode() == pass_value) native_layout::ownText(session, arguments[i]);
        if (!native.add(arguments[i], type, group->id, formal && formal->passMode() == pass_reference, !formal))
            return 0;
    }
    uint16_t type = declared.return_type;
    if (!isReturned(type)) {
        _rt_formatted_error(session, error_dll_argument, routine);
        return 0;
    }
    platform::CallResult returned = {};
    const CalledFunction called{session, {routine, group->types->classTexts->textAt(declared.library)}, nullptr};
    try {
        const platform::OthersCode running(describeCrash, &called);
        returned = platform::callWithArguments(function, native.get(),
                                               type == type_real || type == type_double || type == type_decimal);
    } catch (const abi::__forced_unwind&) {   // the thread ends
        throw;
    } catch (const debugging::Halt&) {
        return 0;
    } catch (...) {   // of a C++ library; nobody here knows its classes
    }
    if (!returned.called) _rt_formatted_error(session, error_dll_entry_missing, routine);
    if (!returned.called || !giveResult(session, returned, type, routine)) return 0;
    native.takeBack();
    return 1;
}

}   // namespace

int32_t ot_run_dllfunccall(obThis* session, OB_GROUP* group, ob_class_hndl, const char* routine,
                           OB_DATA_NODE* arguments, int32_t argumentCount, ob_proto_entry* prototype) {
    int32_t done =
        withinMemory(session, 0, [&] { return call(session, group, routine, arguments, argumentCount, prototype); });
    for (int32_t i = 0; i < argumentCount; ++i)
        if (!(arguments[i].flags & cell_passing)) calls::release(session, arguments[i]);
    return done;
}
