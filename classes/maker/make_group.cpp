// Makes the group of the system classes: declares them through the object manager and stores the group in a new library.
//
//     make_group LIBRARY IMAGE ADDRESS   makes it, and the image of it that is for this address (group_image.h)
//     make_group --append FILE LIBRARY   appends it to rari80.dll, from which every session opens the group
//
// Its tables come from the
// declarations beside this file (generate.py). The order counts: a type's code is its place among all types, and a
// function's number its row in the function table, which is checked here.

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "default_application.h"
#include "foundation/memory/skzheap.h"
#include "foundation/process/trace.h"
#include "group_image.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/enumerations.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/function_tables.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/groups/constant_pool.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/groups.h"
#include "objmgr/library/lmi.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/types.h"
#include "platform/near_stack.h"
#include "sessions/lifetime.h"

namespace {

// The order counts: declareMembers() and checkRows() take everything from member_event on for a
// routine, so a new kind of data belongs before it.
enum MemberKind { member_item, member_field, member_indirect, member_event, member_function, member_remote };

struct Member {
    MemberKind kind;
    // The value of an enumeration's item, or the row that a routine must get in the function
    // table.
    uint16_t number;
    const char* name;
    const char* type;
    // Only whether this is empty matters: any text at all makes the field an array without bounds.
    const char* bounds;
    // Separated by commas, each with an optional "ref" or "readonly", a type and a name, as
    // argument() reads them.
    const char* arguments;
    const char* extra;   // a field's value, the functions of an indirect one, a function's handler
    uint16_t token;
};

struct Type {
    const char* name;
    const char* ancestor;
    bool isEnumeration;
    bool isValue;   // its variables have an object each, which assigning copies
    // The members of all types lie in one table, and these two pick out the stretch that belongs
    // to this type.
    uint32_t firstMember, memberCount;
};

#include "system_classes.inc"

// Ends the process with status 1, so the callers need no way to hand an error on, and no half-made
// group is saved after it.
[[noreturn]] void fail(const std::string& what) {
    std::fprintf(stderr, "%s\n", what.c_str());
    std::exit(1);
}

std::string lower(std::string_view text) {
    std::string out(text);
    // Changes ASCII letters only, whatever the locale: 'A' is 65 and becomes 97, 'a'.
    for (char& c : out) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
    return out;
}

// The module that a function lives in follows from the name of its handler.
const char* moduleOf(std::string_view handler) {
    // Case counts in these prefixes. A handler that fits none of them is looked for in rari80.dll.
    if (handler.starts_with("RS_") || handler.starts_with("rs") || handler.starts_with("fngr")) return "vezuv80.dll";
    return handler.starts_with("rtc") ? "kzrtc80.dll" : "rari80.dll";
}

// The system's colours, as fields for colours name them; the last is none at all.
struct Color {
    std::string_view name;
    int32_t word;
};
constexpr Color system_colors[] = {{"TEXT", 0x02000000},
                                   {"FACE", 0x04000000},
                                   {"WORKSPACE", 0x10000000},
                                   {"TRANSPARENT", 0x20000000},
                                   {"WINDOW", 0x40000000}};

// Turns the tables of types and members into declarations in one group. Each failure ends the
// program, so a step can rely on all steps before it.
class Maker {
public:
    Maker(obThis* session, OB_GROUP* group) : session_(session), group_(group) {}

    // Works in three passes. All names come first, so that a member can have a type from further
    // down the table; then the items and members; and the instance images last, when the members
    // of every class are known.
    void declareAll() {
        for (const Type& type : types) declareName(type);
        for (const Type& type : types) type.isEnumeration ? declareItems(type) : declareMembers(type);
        for (const Type& type : types)
            if (!type.isEnumeration) finish(type);
    }

private:
    // Tries the simple types first, by the name as written, and then the group's own in lower
    // case, as declareName() stores them. A name that neither knows ends the program.
    uint16_t typeOf(std::string_view name) {
        if (name == "none") return 0;
        int32_t simple = ot_type_srch(std::string(name).c_str());
        if (simple >= 0) return static_cast<uint16_t>(simple);
        uint16_t type = ob_type_reference(session_, group_, lower(name).c_str());
        if (type == no_class) fail("The type " + std::string(name) + " is unknown");
        return type;
    }

    void declareName(const Type& type) {
        int32_t notStored = 0;
        // An ancestor has to stand before its descendants in the table, for typeOf() fails on a
        // name that isn't declared yet.
        ob_class_hndl ancestor = type.ancestor ? typeOf(type.ancestor) : no_class;
        ob_class_hndl handle =
            ob_type_declare(session_, group_, lower(type.name).c_str(), scope_system,
                            type.isEnumeration ? slot_enum : slot_class, ancestor, no_class, type.isValue, &notStored);
        // The distance from the start of the table is the type's place. This holds only because
        // the callers pass a reference into the table; a copy would give a meaningless number.
        auto place = static_cast<uint32_t>(&type - types);
        if (notStored || handle != classHandle(place, scope_system))
            fail(std::string(type.name) + " got the code " + std::to_string(handle));
    }

    void declareItems(const Type& type) {
        ob_class_hndl handle = typeOf(type.name);
        ob_type_init_process(session_, group_, handle, this);
        // The items keep the numbers from the table, so an enumeration may have gaps or start
        // elsewhere than at 0.
        for (const Member& item : membersOf(type))
            if (!ob_enum_entry_decl(session_, group_, handle, lower(item.name).c_str(), 1, item.number))
                fail(std::string(item.name) + " can't be declared");
        ob_enum_decl_process(session_, group_, handle);
    }

    void declareMembers(const Type& type) {
        ob_class_hndl handle = typeOf(type.name);
        ob_type_init_process(session_, group_, handle, nullptr);
        for (const Member& member : membersOf(type)) {
            if (member.kind == member_field) declareField(handle, member);
            if (member.kind == member_indirect) declareIndirect(handle, member);
            if (member.kind >= member_event) declareRoutine(handle, member);
        }
        // Needs all routines of the class, so it follows the loop; the rows are looked up only
        // after it.
        ob_type_process_protos(session_, group_, handle);
        checkRows(type, handle);
    }

    void declareField(ob_class_hndl handle, const Member& field) {
        uint16_t type = typeOf(field.type);
        uint16_t flags = ot_default_node_flags(session_, {0, type});
        const OB_ARRAY_DEF unbounded = {};
        bool isArray = *field.bounds;
        if (isArray) flags |= cell_array;
        int32_t initialised = 0, refused = 0;
        uint16_t symbol = ob_type_field_decl(session_, group_, handle, lower(field.name).c_str(), flags, 0, type,
                                             isArray ? &unbounded : nullptr, &initialised, &refused);
        if (symbol == no_symbol) fail(std::string(field.name) + " can't be declared");
        // A field without a value in the table keeps what the declaration gave it.
        if (*field.extra) setValue(handle, symbol, field);
    }

    // A pair of functions that looks like a field: the one that writes it, the one that reads it, and those that read an
    // array's items and bounds.
    void declareIndirect(ob_class_hndl handle, const Member& field) {
        const uint16_t type = typeOf(field.type);
        const bool isArray = *field.bounds;
        const OB_ARRAY_DEF unbounded = {};
        int32_t initialised = 0, refused = 0;
        const uint16_t symbol = ob_type_field_decl(
            session_, group_, handle, lower(field.name).c_str(),
            static_cast<uint16_t>(ot_default_node_flags(session_, {0, type}) | (isArray ? cell_array : 0)),
            field_indirect, type, isArray ? &unbounded : nullptr, &initialised, &refused);
        if (symbol == no_symbol) fail(std::string(field.name) + " can't be declared");
        // The functions' names go into the pool of this class's fields, and the rows below hold
        // only their positions in it.
        OB_CONPOOL* names = ob_get_field_symtab(session_, group_, handle)->names;
        std::vector<ob_indirect_row> functions;
        // Takes one name after the other up to the next blank. "none" still adds a row, without a
        // position, because the place in the list tells what a function is for: "a none b" gives
        // three rows.
        for (std::string_view rest = field.extra; !rest.empty();) {
            const std::string name(rest.substr(0, rest.find(' ')));
            // The last name has no blank behind it, so its length plus one would exceed what is
            // left; the minimum keeps to it.
            rest.remove_prefix(std::min(rest.size(), name.size() + 1));
            const uint32_t position = name == "none" ? no_position
                                                     : ob_add_const_data(session_, names, name.c_str(), constant_text,
                                                                         1, static_cast<uint32_t>(name.size() + 1));
            functions.push_back({{position, 0}, {}, {}});
        }
        ob_field_decl_indattr_funcs(session_, group_, handle, symbol, functions.data(),
                                    static_cast<uint16_t>(functions.size()));
    }

    void setValue(ob_class_hndl handle, uint16_t symbol, const Member& field) {
        uint16_t type = typeOf(field.type);
        std::string_view text = field.extra;
        // Text that is no number counts as 0, FALSE among it. Names of colours and items also give
        // 0 here and are replaced below.
        int32_t number = text == "TRUE" ? 1 : std::atoi(field.extra);
        for (const Color& color : system_colors)
            if (text == color.name) number = color.word;
        // A field with a type from the group has an item of an enumeration as its value, named
        // without regard to case; its number is what gets stored.
        if (isClass(type)) {
            uint16_t item = 0, itemGroup = 0;
            ob_class_hndl itemType = 0;
            if (!ob_enum_reference(session_, group_, lower(text).c_str(), &item, &itemType, &itemGroup))
                fail(std::string(field.extra) + " is no item");
            number = item;
        }
        OB_LOOKUP_ENTRY* entry = ob_get_field_symtab(session_, group_, handle)->at(symbol);
        if (type == type_double) {
            // The value has passed through an integer, so defaults for doubles are whole numbers.
            const double value = number;
            entry->cell.number = ob_dup_double(session_, &value);
        } else if (type == type_string) {
            // Cuts the quotation mark off at either end: of the five characters of "abc", three
            // are left from the second on. The text must therefore have at least two.
            entry->cell.text = ob_dup_string(session_, std::string(text.substr(1, text.size() - 2)).c_str());
        } else {
            entry->cell.longValue = number;
        }
        // Storing the value isn't enough: the cell must also cease to be null and be marked as
        // initialised.
        entry->cell.setNull(false);
        entry->cell.flags |= cell_initialised;
    }

    void declareRoutine(ob_class_hndl handle, const Member& routine) {
        std::vector<OB_PROTO_ARG> arguments;
        std::string_view rest = routine.arguments;
        // "ref long a, string b" gives "ref long a" and " string b", whose leading blank is then
        // dropped. An empty text gives no arguments.
        while (!rest.empty()) {
            size_t comma = rest.find(',');
            std::string_view one = rest.substr(0, comma);
            rest = comma == rest.npos ? "" : rest.substr(comma + 1);
            while (one.starts_with(' ')) one.remove_prefix(1);
            arguments.push_back(argument(one));
        }
        // Constructors and destructors are events, also those that the system itself implements.
        const bool isNative = routine.kind == member_function;
        const std::string_view name = routine.name;
        const bool isEvent = routine.kind == member_event || name == "create" || name == "destroy";
        int32_t status = 0;
        uint16_t index = ob_type_proto_decl(
            session_, group_, handle, lower(routine.name).c_str(), isEvent, typeOf(routine.type), no_symbol,
            arguments.data(), static_cast<uint16_t>(arguments.size()), isNative ? routine_system_dll : routine_script,
            isNative ? moduleOf(routine.extra) : nullptr, isNative ? routine.extra : nullptr, 0, 0, access_public, 0, 0,
            routine.token, 0, nullptr, 0, &status);
        // Any status but proto_new is refused, because a second declaration of the same routine
        // would shift or share rows that have to match the table.
        if (index == no_symbol || status != proto_new)
            fail(std::string(routine.name) + " can't be declared, or is declared twice");
    }

    // For example, "ref long sizes[]" becomes the type of long, the name "sizes", bounds for an
    // open array, and flags with the array bit set and pass_reference above it.
    OB_PROTO_ARG argument(std::string_view text) {
        OB_PROTO_ARG out = {no_position, no_position, 0, 0};
        // A variable list has neither name nor bounds, so both positions stay no_position.
        if (text == "...") {
            out.type = type_any;
            out.flags = pass_variable_list << 1;
            return out;
        }
        uint16_t mode = pass_value;
        if (text.starts_with("ref "))
            mode = pass_reference, text.remove_prefix(4);
        else if (text.starts_with("readonly "))
            mode = pass_readonly, text.remove_prefix(9);
        // Divides at the first blank after the mode, so the name of a type can't contain one.
        size_t blank = text.find(' ');
        out.type = typeOf(text.substr(0, blank));
        std::string name = lower(text.substr(blank + 1));
        bool isArray = name.ends_with("[]");
        if (isArray) {
            name.resize(name.size() - 2);
            const OB_ARRAY_DEF unbounded = {};
            out.bounds = add(&unbounded, constant_array_definition, sizeof unbounded);
        }
        out.name = add(name.c_str(), constant_text, static_cast<uint32_t>(name.size() + 1));
        // The lowest bit tells an array, and the mode lies above it.
        out.flags = static_cast<uint16_t>(isArray | mode << 1);
        return out;
    }

    // Puts one item into the pool that the group's classes share and returns its position there.
    // For text, the length has to include the zero at the end.
    uint32_t add(const void* data, uint16_t type, uint32_t length) {
        return ob_add_const_data(session_, group_->types->classTexts, data, type, 1, length);
    }

    // Compiled applications call functions by these numbers.
    void checkRows(const Type& type, ob_class_hndl handle) {
        uint16_t prototype = 0;
        // Prototypes are numbered from 0 in the order of declaration, fields not counted: in a
        // class with two fields and then three routines, the routines are 0, 1 and 2. Each one's
        // row has to equal the number in the table.
        for (const Member& member : membersOf(type)) {
            if (member.kind < member_event) continue;
            const auto row =
                static_cast<uint16_t>(ob_get_vtable_id_from_proto_id(session_, {group_->id, handle}, prototype++));
            if (row != member.number)
                fail(std::string(type.name) + "." + member.name + " got the row " + std::to_string(row) + ", not " +
                     std::to_string(member.number));
        }
    }

    void finish(const Type& type) {
        ob_class_hndl handle = typeOf(type.name);
        // The fields are converted first and the image is built after them; the first call reports
        // success with 1, the second with 0.
        if (ob_convert_fields_to_const(session_, group_, handle) != 1 ||
            ob_build_instance_image(session_, group_, handle) != 0)
            fail("The image of " + std::string(type.name) + " can't be built");
    }

    std::vector<Member> membersOf(const Type& type) {
        // Copies the records, but their texts still point into the tables, which last as long as
        // the program.
        return {members + type.firstMember, members + type.firstMember + type.memberCount};
    }

    obThis* session_;
    OB_GROUP* group_;
};

void append(const char* file, const char* library) {
    STG_CONTEXT* memory = kzstg_begin(0);
    if (LMI_AppendExecutable(memory, file, library) < 0) fail(std::string(file) + " can't take the system classes");
    kzstg_end(memory);
}

void make(const char* library) {
    // Starts from nothing. The result is ignored, since there may be no older library to remove.
    std::remove(library);
    STG_CONTEXT* memory = kzstg_begin(0);
    if (LMI_CreateLibrary(memory, library, "System classes") != 0) fail(std::string(library) + " can't be written");
    SH_DBG* trace = sh_dbg_init(memory);
    obThis* session = ob_mgr_init(trace, memory);
    ob_set_mode(session, mode_compiling);
    if (!ob_open_typedef_group(session, library, "_typedef.grp", 1)) fail("The group can't be made");
    Maker(session, session->typedef_group).declareAll();
    // Saved only after every check in declareAll() has passed, as a failed one ends the program.
    if (!ob_group_save(session, session->typedef_group_id, library, "System classes"))
        fail("The group can't be stored");
    // Comes after declareAll(), because the application refers to classes of the typedef group,
    // which it looks up by name in this session.
    if (!storeDefaultApplication(session, library)) fail("The default application can't be stored");
    // Ended in the reverse order of their making: the session uses the trace, and both use the
    // memory.
    ob_mgr_terminate(session);
    sh_dbg_term(trace);
    kzstg_end(memory);
}

}   // namespace

int main(int count, char** arguments) {
    // Both forms have three arguments, so the first word alone tells them apart.
    const bool appends = count == 4 && std::strcmp(arguments[1], "--append") == 0;
    if (!appends && count != 4) fail("usage: make_group LIBRARY IMAGE ADDRESS, or make_group --append FILE LIBRARY");
    onNearStack([&] {
        if (appends) return append(arguments[2], arguments[3]);
        make(arguments[1]);
        // Base 0 accepts the address in hexadecimal with 0x as well as in decimal.
        const auto address = static_cast<uint32_t>(std::strtoul(arguments[3], nullptr, 0));
        // Opens the library again in a session of its own, so make() has to have stored everything
        // by now.
        if (!makeImage(arguments[1], arguments[2], address)) fail("The image of the group can't be made");
    });
}
