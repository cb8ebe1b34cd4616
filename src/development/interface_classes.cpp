// Interface classes (compile.h): the public side of a class, written as a source that declares it and has no code.
//
// A proxy also connects itself, and stands for the class in another process.

#include <charconv>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "development/compile.h"
#include "foundation/files/osfile.h"
#include "foundation/objects/counted.h"
#include "foundation/process/tasks.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/classes/class_references.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/member_lists.h"
#include "objmgr/classes/name_search.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/groups.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/types.h"

namespace {

// Names go into a source as they are.
bool isName(const char* text) {
    // Writes the source of an interface class from the tables of a compiled class, stores it in a
    // library and compiles it there. InterfaceSource builds the text, as a proxy or as a plain
    // declaration, and storeAndCompile puts it into an .srx entry and compiles the .xxy entry of
    // the same name. ob_create_interface_class makes one proxy from a class id;
    // ob_create_interface_in_library makes plain interfaces for several classes, found by name
    // while the target library stands first in the library list. Both resolve the class with find
    // before they build text, since InterfaceSource relies on a class entry being there. Names
    // given to the new classes must pass isName, because they enter the source unquoted.
    const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; };
    if (!text || !isLetter(*text)) return false;
    for (; *text; ++text)
        if (!isLetter(*text) && !(*text >= '0' && *text <= '9') && !std::strchr("$#%-", *text)) return false;
    return true;
}

// Puts a tilde before characters that can't stand in a literal as they are: a"b becomes "a~"b",
// and a tab becomes ~t.
std::string quoted(std::string_view text) {
    constexpr char special[] = "\b\t\n\v\f\r\"~", letters[] = "btnvfr\"~";
    std::string out = "\"";
    for (char byte : text) {
        // strchr would match a zero byte with the end of its list and lead to the wrong letter, so
        // zero is left out of the search.
        const char* found = byte ? std::strchr(special, byte) : nullptr;
        // The two lists run in parallel: the place in special is the place of the letter.
        if (found) out += {'~', letters[found - special]};
        if (!found) out += byte;
    }
    return out + "\"";
}

template <class Number>
std::string number(Number value) {   // as sources have it in each country
    // to_chars ignores the locale, so the decimal separator is a point everywhere, and it writes
    // the fewest digits that read back as the same value. That fits easily in 80 characters.
    char text[80];
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
}

template <class... Values>
std::string format(const char* pattern, Values... values) {
    // Longer results are cut at 79 characters, which is enough for the dates, times and integers
    // written here.
    char text[80];
    std::snprintf(text, sizeof text, pattern, values...);
    return text;
}

std::string date(const SH_TIME& value) {
    // Years are stored less 1900 and months from 0: year 95, month 0, day 5 gives
    // Date("1995-1-5").
    return format("Date(\"%d-%d-%d\")", value.year + 1900, value.month + 1, value.day);
}

std::string time(const SH_TIME& value) {
    // The fraction needs its leading zeros: 5000 microseconds are .005000, not .5000.
    return format("Time(\"%d:%d:%d.%06d\")", value.hour, value.minute, value.second, value.microseconds);
}

// The value of a constant as a source literal. Small types are held in field.value itself; double,
// decimal, string and the date and time types are reached through it as a pointer.
std::string constant(const OB_FIELD_INFO& field) {
    const bool isNull = field.flags & cell_null;
    // A null or missing value is written as the fallback, so the pointer is followed only when
    // there is one.
    const auto at = [&]<class Data>(Data fallback) {
        return field.value && !isNull ? *nearPointer<Data>(field.value) : fallback;
    };
    switch (field.type) {
    // Only the low 16 bits count, and the cast restores the sign: 0xFFFF is written as -1, but as
    // 65535 for an unsigned integer below.
    case type_integer: return format("%d", static_cast<int16_t>(field.value));
    case type_long: return format("%d", static_cast<int32_t>(field.value));
    // The bits of the float are stored in the integer, so they are reinterpreted, not converted.
    case type_real: return number(__builtin_bit_cast(float, field.value));
    case type_double: return number(at(0.0));
    case type_decimal: {
        char digits[64] = "0";
        SH_DEC value = at(SH_DEC{});
        return ConvDecimalToAscii(digits, &value);
    }
    case type_string: return quoted(field.value && !isNull ? nearPointer<const char>(field.value) : "");
    case type_boolean: return field.value & 0xFFFF ? "TRUE" : "FALSE";
    case type_unsignedinteger: return format("%u", field.value & 0xFFFF);
    case type_unsignedlong: return format("%u", field.value);
    case type_date: return date(at(SH_TIME{}));
    case type_time: return time(at(SH_TIME{}));
    case type_datetime: return "DateTime(" + date(at(SH_TIME{})) + "," + time(at(SH_TIME{})) + ")";
    case type_character: {
        const char character = static_cast<char>(field.value);
        return quoted({&character, 1});
    }
    default: return "";
    }
}

// A class in the group that defines it.
struct Place {
    // The handle in type has a meaning only within this group. Calls that resolve a class take the
    // address of the group and may change it, so the two must be kept together.
    OB_GROUP* group;
    ob_class_hndl type;
};

// Builds the text for one class under a given name. Fields are filtered by a test that the caller
// chooses, routines by the first row of the function table to write: rows before it belong to an
// ancestor that the new class doesn't need repeated.
class InterfaceSource {
public:
    InterfaceSource(obThis* session, Place place, std::string name)
        : session_(session), place_(place), name_(std::move(name)) {}

    std::string proxy(const std::string& proxyName) {
        Place system = place_;
        // The proxy descends directly from NonVisualObject, so it must repeat what the class
        // inherits from ancestors that aren't system classes. Only the rows of the system class
        // are left out: if it has 30 and the class 34, rows 30 to 33 are written.
        system.type = ob_get_ancestor_system_class(session_, &system.group, place_.type);
        const uint32_t firstRow = rowsOf(system);
        // The name of the proxy goes in twice, once quoted as a value and once bare in a comment
        // line.
        return "\r\nglobal type " + name_ +
               " from NonVisualObject\r\n   private string ProxyName = " + quoted(proxyName) + "\r\n" +
               members([](const OB_FIELD_INFO& field) { return !(field.attributes & field_is_system); }, firstRow) +
               "forward prototypes\r\npublic:\r\n   function long SetConnect (connection theConnection)\r\n\r\n"
               "   // public scripts from " +
               proxyName + "\r\n" + routines(firstRow, false) +
               "end prototypes\r\n\r\n"
               "public function long SetConnect (connection theConnection)\r\n"
               "   return theConnection.CreateInstanceFromProxy(this)\r\n"
               "end function\r\n";
    }

    std::string plain() {
        // The entry is used without a test: place_ must have come through find.
        const ob_class_entry* entry = ob_get_class_entry(session_, &place_.group, place_.type);
        Place ancestor = {place_.group, entry->definition->super};
        // Asked before ob_class_indirect below, which may turn ancestor into a place in another
        // group.
        const char* ancestorName = ot_get_class_name(session_, ancestor.group, ancestor.type);
        const std::string from = ancestorName ? ancestorName : "NonVisualObject";
        // The interface keeps its ancestor, so rows inherited from it aren't written again. If the
        // ancestor can't be resolved, the first row is 0 and inherited routines are written too.
        const uint32_t firstRow =
            ob_class_indirect(session_, &ancestor.group, &ancestor.type) && ancestor.group ? rowsOf(ancestor) : 0;
        return "\r\nglobal type " + name_ + " from " + from + "\r\n" +
               members([](const OB_FIELD_INFO& field) { return !(field.attributes & field_is_inherited); }, firstRow) +
               "forward prototypes\r\npublic:\r\n   // public scripts from " + name_ + "\r\n" +
               routines(firstRow, false) + "end prototypes\r\n\r\n";
    }

private:
    // Takes the place by value, so a group changed during the lookup doesn't reach the caller. An
    // unresolved class counts as having no rows.
    uint32_t rowsOf(Place place) {
        const ob_class_entry* entry = place.group ? ob_get_class_entry(session_, &place.group, place.type) : nullptr;
        return entry && entry->definition ? entry->definition->rowCount : 0;
    }

    template <class IsWanted>
    std::string members(IsWanted isWanted, uint32_t firstRow) {
        // Events belong inside the type block, so they are written here before "end type";
        // functions follow later among the prototypes.
        std::string text = "public:\r\n// public instance variables\r\n";
        for (const OB_FIELD_INFO& field : classes::listFields(session_, place_.group, place_.type, false))
            if (field.access == access_public && isWanted(field)) text += variable(field);
        return text + "// events\r\n" + routines(firstRow, true) + "end type\r\n\r\n";
    }

    std::string variable(const OB_FIELD_INFO& field) {
        // The index is the low two bits of the access value, and 0 writes nothing. A writeAccess
        // of 2 on a long named total gives "ProtectedWrite long total".
        constexpr const char* prefixes[] = {"", "Private", "Protected", "System"};
        const bool isConstant = field.attributes & field_is_constant;
        std::string line = isConstant ? "   Constant " : "   ";
        if (field.readAccess & 3) line += std::string(prefixes[field.readAccess & 3]) + "Read ";
        if (field.writeAccess & 3) line += std::string(prefixes[field.writeAccess & 3]) + "Write ";
        line += typeName(place_.group, field.type) + " " + field.name;
        if (field.flags & cell_array) line += bounds(field.bounds);
        // A constant of a class type has no literal, so it is declared without a value.
        if (isConstant && !isClass(field.type)) line += " = " + constant(field);
        return line + "\r\n";
    }

    // The handle must belong to the group passed in, which for inherited routines isn't always the
    // group of place_.
    std::string typeName(OB_GROUP* group, uint16_t type) {
        const char* name = ot_get_class_name(session_, group, type);
        return name ? name : "any";
    }

    std::string bounds(OB_ARRAY_DEF* definition) {
        // An array without a definition is written as unbounded.
        if (!definition) return "[]";
        char* text = ob_get_array_bounds_text(session_, definition->dimensions(), definition->bounds(),
                                              !definition->isBounded());
        // The text belongs to the session's memory, so it is copied before it is freed.
        const std::string copy = text ? text : "[]";
        ob_free_memory(session_, text);
        return copy;
    }

    // Events, or public functions.
    std::string routines(uint32_t firstRow, bool events) {
        // A function with either of these bits set is left out. Events are written whatever these
        // bits say.
        constexpr uint16_t not_public = 0x3000;
        std::string text;
        const uint32_t count = rowsOf(place_);
        for (uint32_t i = firstRow; i < count; ++i) {
            // The row is copied and the entry looked up anew in each round, so no pointer into the
            // table is kept across the calls below that resolve other groups.
            const ob_vtable_row row = ob_get_class_entry(session_, &place_.group, place_.type)->functionTable[i];
            // Rows from the group of system types and rows without a prototype have nothing to
            // declare.
            if (row.group == session_->typedef_group_id || row.prototype == no_symbol) continue;
            // The prototype lies in the group of the class named by the row, often an ancestor's.
            // Its name, types and arguments must be read from that group.
            OB_GROUP* group = groupOf(session_, row.group);
            const ob_class_entry* entry = group ? ob_get_class_entry(session_, &group, row.handle) : nullptr;
            // The prototype number is an index into protos and is checked against their count
            // first.
            if (!entry || row.prototype >= entry->definition->prototypeCount) continue;
            const ob_proto& prototype = *entry->protos[row.prototype].proto;
            if (prototype.isEvent() == events && (events || !(prototype.flags & not_public)))
                text += routine(group, prototype);
        }
        return text;
    }

    // One declaration line, such as "   function long Sum (long a, Ref long b)". Without a return
    // type, a function becomes a subroutine, and an event loses the word "type".
    std::string routine(OB_GROUP* group, const ob_proto& prototype) {
        const bool returns = prototype.return_type != type_void;
        std::string line = prototype.isEvent() ? (returns ? "   event type " : "   event ")
                                               : (returns ? "   function " : "   subroutine ");
        if (returns) line += typeName(group, prototype.return_type) + " ";
        // Names of events are stored with one character in front that isn't part of the name in a
        // source, so it is skipped.
        line += group->types->classTexts->textAt(prototype.name) + (prototype.isEvent() ? 1 : 0);
        line += " (";
        const auto* arguments = group->types->argumentTexts->at<OB_PROTO_ARG>(prototype.arg_descs);
        for (uint16_t i = 0; i < prototype.argumentCount(); ++i)
            line += (i ? ", " : "") + argument(group, arguments[i]);
        return line + ")\r\n";
    }

    std::string argument(OB_GROUP* group, const OB_PROTO_ARG& argument) {
        const OB_CONPOOL* texts = group->types->classTexts;
        // A variable list has neither type nor name and stands as three dots alone.
        if (argument.passMode() == pass_variable_list) return "...";
        std::string text = argument.passMode() == pass_reference  ? "Ref "
                           : argument.passMode() == pass_readonly ? "ReadOnly "
                                                                  : "";
        text += typeName(group, argument.type) + " ";
        if (argument.name != no_position) text += texts->textAt(argument.name);
        if (argument.isArray())
            text += bounds(argument.bounds == no_position ? nullptr : texts->at<OB_ARRAY_DEF>(argument.bounds));
        return text;
    }

    obThis* session_;
    Place place_;
    std::string name_;
};

int32_t storeAndCompile(obThis* session, const char* library, const std::string& name, const char* comment,
                        const std::string& source) {
    // The open, write and close calls return 0 for success, while ob_compile_lib_entry below
    // returns nonzero for it.
    if (ob_open_lib_for_write(session, library)) return E_FAIL;
    // One byte more than the text, so that the terminating zero is stored too.
    bool isStored = !ob_open_entry_for_write(session, (name + ".srx").c_str(), comment) &&
                    !ob_write(session, source.c_str(), static_cast<uint32_t>(source.size() + 1));
    // Must come before the entry is closed, so that a source written in part isn't kept.
    if (!isStored) giveUpEntry(session);
    // The close stands first in the condition because it has to run even if storing failed.
    isStored = !ob_close_entry(session) && isStored;
    ob_close_lib(session);
    // The source stays as it is: written anew from the class, it would have only functions with code.
    return isStored && ob_compile_lib_entry(session, library, (name + ".xxy").c_str(), 0) ? S_OK : E_FAIL;
}

// Follows a reference to the group that defines the class. True means that out has a group and a
// class entry, which is what InterfaceSource needs.
bool find(obThis* session, ob_group_class_id type, Place& out) {
    out = {groupOf(session, type.group), type.handle};
    return out.group && ob_class_indirect(session, &out.group, &out.type) && out.group &&
           ob_get_class_entry(session, &out.group, out.type);
}

std::string nameOf(ClassDefinitionSource* definition) {
    objects::Counted<ClassNameSource> type;
    const char* name = nullptr;
    // The result is copied before type is released. A failure gives an empty name, which isName
    // later refuses.
    if (definition->GetType(type.out()) < 0 || !type || type->GetName(&name) < 0 || !name) return {};
    return name;
}

// Leaves a library without old versions of the interfaces. This matters because it is searched
// first afterwards: an old interface would be found in place of the class of the same name.
bool prepare(obThis* session, const char* library, const char* comment, bool recreate,
             const std::vector<std::string>& names) {
    if (recreate && osFileExists(library) && LMI_DeleteLibrary(session->heap, library) < 0) return false;
    const int32_t created = LMI_CreateLibrary(session->heap, library, comment);
    // A library just created has nothing to remove, and any other error ends here. Only one that
    // existed already goes on to the deletions.
    if (created != lmi_exists) return created == 0;
    if (ob_open_lib_for_write(session, library)) return false;
    for (const std::string& name : names)
        for (const char* extension : {".xxy", ".srx"})
            if (std::string entry = name + extension; LMI_EntryExists(session->current_lib, entry.data()) == 0)
                ob_lib_entry_delete(session, entry.c_str());
    ob_close_lib(session);
    return true;
}

int32_t makeInterfaces(obThis* session, const std::vector<std::string>& names, const char* library) {
    int32_t result = E_FAIL;
    for (const std::string& name : names) {
        ob_group_class_id id = no_class_id;
        // Searches the libraries in the order of the list. A name that isn't found, or can't stand
        // in a source, doesn't keep the following ones from being tried.
        id.handle = ob_search_class_in_liblist(session, name.c_str(), &id.group);
        Place place = {};
        result = id.handle != no_class && isName(name.c_str()) && find(session, id, place)
                     ? storeAndCompile(session, library, name, nullptr, InterfaceSource(session, place, name).plain())
                     : E_FAIL;
    }
    return result;
}

}   // namespace

KZ_API int32_t ob_create_interface_class(obThis* session, ob_group_class_id type, const char* interfaceName,
                                         const char* library, const char* comment, const char* proxyName) {
    if (!session || !library || !isName(interfaceName)) return E_FAIL;
    return withinMemory([&]() -> HRESULT {
        Place place = {};
        if (!find(session, type, place)) return E_FAIL;
        const char* own = ot_get_class_name(session, place.group, place.type);
        // Without a name from the caller the proxy stands for the class under its own name.
        const std::string proxy = proxyName ? proxyName : own ? own : "";
        if (proxy.find_first_of("\r\n") != std::string::npos) return E_FAIL;   // it also stands in a comment
        const std::string source = InterfaceSource(session, place, interfaceName).proxy(proxy);
        return storeAndCompile(session, library, interfaceName, comment, source);
    });
}

KZ_API int32_t ob_create_interface_in_library(ClassDefinitionSource* const* definitions, int32_t count,
                                              const char* library, const char* comment, int32_t recreate) {
    obThis* session = rt_get_current_this();
    if (!session || !definitions || count < 1 || !library) return E_FAIL;
    return withinMemory([&]() -> HRESULT {
        std::vector<std::string> names;
        // Collected first, because prepare needs the names to know which entries to delete.
        for (int32_t i = 0; i < count; ++i) names.push_back(nameOf(definitions[i]));
        if (!prepare(session, library, comment ? comment : "", recreate, names)) return E_FAIL;

        int32_t listed = 0;
        char** old = ob_get_liblist(session, &listed);
        // Only the pointers are copied: the texts still belong to old, which must therefore live
        // until the list has been set back.
        std::vector<const char*> list(old, old + listed);
        list.insert(list.begin(), library);
        HRESULT result = ob_set_liblist(session, list.data(), listed + 1) == 1 ? makeInterfaces(session, names, library)
                                                                               : static_cast<HRESULT>(E_FAIL);
        // The former list is set back before the result is returned, also if the new one was
        // refused or an interface failed.
        ob_set_liblist(session, old, listed);
        ob_free_memory(session, old);
        return result;
    });
}
