// What a session's classes declare, as programs of others ask for it.

#include "velmorandine/inspection.h"

#include "../compiler/fixture.h"
#include "objmgr/classes/function_tables.h"

namespace {

// Script classes are compiled into a library, and a session is then asked what they declare;
// longer answers are flattened into text and compared with the source. The fixture compiles
// n_base, n_child, Hue and Answer anew for each test and looks up the two class references that
// its tests share. The last test compiles an application object of its own, for shared and global
// variables. Arrays that a query returns come with a count, and the caller gives them back with
// ob_free_memory once it has copied what it needs.
constexpr const char* base = R"(global type n_base from NonVisualObject
private:
   long Hidden = 1
protected:
   long Kept = 2
public:
   string Name = "base"
   event long Ring (long times)
end type
public function long Twice (long n)
   return 2 * n
end function
event long Ring (long times)
   return 0
end event
)";
// The members differ in what a listing must tell apart: a constant, a dimension with and without a
// lower bound, a field of the class's own type, an enumeration value, and arguments by reference,
// read-only and of open number.
constexpr const char* child = R"(global type n_child from n_base
   constant integer Most = 5
   long Table[0 to 3, 2]
   n_child Next
   Hue Tint = Green
end type
external prototypes
   function long strlen (readonly string text) library "libc.so.6"
end prototypes
public subroutine Join (string parts[], ...)
   return
end subroutine
public function n_child Find (ref string names[3], readonly long n, Hue tint)
   return Next
end function
)";
constexpr const char* hue = R"(global type Hue enumeration
   Red
   Green
   Blue
end type
)";
constexpr const char* global = R"(global function long Answer ()
   return 42
end function
)";

class Inspection : public testing::Test {
protected:
    Inspection()
        : application_(Compiled::Sources{
              {"n_base.sru", base}, {"hue.sru", hue}, {"n_child.sru", child}, {"answer.srf", global}}),
          session(application_.session()) {
        // A constructor cannot use ASSERT, which returns from the function, so the lookups below
        // run even when this check fails.
        EXPECT_EQ(application_.messages, "");
        parent = ob_global_reference(session, "n_base", nullptr);
        // Names are found whatever their case: N_Child gives the class written as n_child.
        type = ob_global_reference(session, "N_Child", nullptr);
    }

    // One line per field: type, name, bounds, then the marks that apply. A string is followed by
    // its initial text, an enumeration by the name of its item, so Tint reads "hue tint green".
    std::string show(const OB_VAR_INFO* fields, uint32_t count) {
        std::string all;
        for (uint32_t i = 0; i < count; ++i) {
            const OB_VAR_INFO& field = fields[i];
            char* bounds = ob_get_array_bounds_string_from_field_info(session, &field);
            all += std::string(field.typeName) + " " + field.name + (bounds ? bounds : "");
            // A field without a place in the object has no_symbol as its index, as the constant
            // Most does.
            if (field.index == no_symbol) all += " placeless";
            if (field.itemName) all += std::string(" ") + field.itemName;
            // The type is checked first, because only for a string may the value be read through
            // its text. A null string adds nothing, an empty one still adds the blank.
            if (field.value.type == type_string && field.value.value) all += std::string(" ") + field.value.text.get();
            all += "\n";
            ob_free_memory(session, bounds);
        }
        return all;
    }
    // The query is a parameter, so class and instance listings share one path. It has to set count
    // even when it finds nothing, as show reads it unconditionally. The text is complete before
    // the fields are freed.
    std::string list(OB_VAR_INFO* (*query)(obThis*, ob_group_class_id, uint32_t*), ob_group_class_id asked) {
        uint32_t count;
        OB_VAR_INFO* fields = query(session, asked, &count);
        const std::string all = show(fields, count);
        ob_free_memory(session, fields);
        return all;
    }

    // Must stay declared before session: members are initialized in the order of declaration, and
    // session is taken from application_.
    Compiled application_;
    obThis* session;
    ob_group_class_id parent, type;
};

TEST_F(Inspection, TellsTheFieldsOfClassesAndObjects) {
    EXPECT_EQ(list(ob_get_class_field_info, type),
              "classdefinition classdefinition placeless\nstring proxyname\nlong hidden\nlong kept\nstring name "
              "base\ninteger most placeless\nlong table[0 TO 3, "
              "2]\nn_child next\n"
              "hue tint green\n");
    EXPECT_EQ(list(ob_get_class_field_info, ob_group_class_id{type.group, type_long}), "");
    // The class listing above includes the private field of n_base, the instance listing leaves it
    // out but keeps the protected one.
    const std::string own = list(ob_get_instance_field_info, type);
    EXPECT_EQ(own.find("hidden"), std::string::npos);
    EXPECT_NE(own.find("kept"), std::string::npos);

    ob_obinst* object;
    ASSERT_TRUE(rt_create_obinst(session, "n_child", &object));
    const HeldObject held(session, object);
    uint32_t count;
    OB_VAR_INFO* fields = ob_get_obinst_field_info(session, object, &count, 1);
    // Unlike the class listing, this one has neither classdefinition nor most, the two placeless
    // fields. The blank after proxyname comes from a string that is empty but not null.
    EXPECT_EQ(show(fields, count),
              "string proxyname \nlong hidden\nlong kept\nstring name base\nlong table[0 TO 3, 2]\nn_child next\nhue "
              "tint green\n");
    // Counting proxyname, hidden, kept and name as 0 to 3, table is 4: the constant declared
    // before it takes no place.
    EXPECT_EQ(fields[4].index, 4);
    ob_free_memory(session, fields);
    EXPECT_EQ(ob_get_obinst_class_hndl(session, object), type);
    EXPECT_STREQ(ob_get_obinst_class_name(session, object), "n_child");
    // The system class is found past n_base, at the nearest ancestor that is not written in a
    // script.
    EXPECT_EQ(ob_get_obinst_system_class(session, object),
              ob_global_reference(session, "nonvisualobject", nullptr).handle);

    uint16_t* types;
    // Asks for fields of n_child whose type is n_base or descends from it. Next qualifies, being
    // an n_child. Names and types are two arrays, each to be freed.
    const char** names = ob_get_fields_of_class(session, type, parent, &types, &count);
    ASSERT_EQ(count, 1u);
    EXPECT_STREQ(names[0], "next");
    ob_free_memory(session, names);
    ob_free_memory(session, types);
}

TEST_F(Inspection, TellsFunctionsAndEvents) {
    ob_obinst* object;
    ASSERT_TRUE(rt_create_obinst(session, "n_child", &object));
    const HeldObject held(session, object);
    // Goes from name to text in two steps: the lookup on the object gives the row, and the row
    // selects the prototype in the class. A nonzero result of the lookup means that there is no
    // such function.
    auto describe = [&](const char* function) {
        OB_ROUTINE_SHAPE shape;
        if (ob_lookup_routine_by_name(session, object, function, &shape)) return std::string("none");
        // This array goes back through KzHeap_free, without a session, unlike the results of the
        // ob_get queries.
        KzHeap_free(shape.argumentTypes);
        uint32_t count, isEvent, isInherited;
        const char *name, *result, *library;
        OB_ARG_INFO* arguments = ob_get_proto_info(session, type, shape.row, &count, &name, &result, nullptr, &library,
                                                   &isEvent, nullptr, nullptr, &isInherited);
        std::string all = std::string(isEvent ? "event " : "") + result + " " + name + " (";
        for (uint32_t i = 0; i < count; ++i) {
            // Indexed by passMode, so the order matters: 0 by value, 1 by reference, 2 for an open
            // number of arguments, 3 read-only. An argument of mode 2 has no name and shows as the
            // dots alone.
            const char* const modes[] = {"", "ref ", "...", "readonly "};
            all += std::string(i ? ", " : "") + modes[arguments[i].passMode] +
                   (arguments[i].name ? std::string(arguments[i].typeName) + " " + arguments[i].name : "");
            if (arguments[i].bounds) all += arguments[i].bounds;
            // Each argument owns its bounds text, which must go before the array that points to
            // it.
            ob_free_memory(session, arguments[i].bounds);
        }
        ob_free_memory(session, arguments);
        return all + ")" + (library ? std::string(" in ") + library : "") + (isInherited ? " inherited" : "");
    };
    EXPECT_EQ(describe("find"), "n_child find (ref string names[3], readonly long n, hue tint)");
    // A subroutine reports void as its result type.
    EXPECT_EQ(describe("join"), "void join (string parts[], ...)");
    EXPECT_EQ(describe("twice"), "long twice (long n) inherited");
    // The plus sign makes the lookup search events; the name that comes back is without it.
    EXPECT_EQ(describe("+ring"), "event long ring (long times) inherited");
    EXPECT_EQ(describe("strlen"), "long strlen (readonly string text) in libc.so.6");
    // A row that the class does not have gives null, and the outputs not wanted may be null
    // pointers.
    EXPECT_EQ(ob_get_proto_info(session, type, static_cast<ob_vtable_id>(999), nullptr, nullptr, nullptr, nullptr,
                                nullptr, nullptr, nullptr, nullptr, nullptr),
              nullptr);

    uint32_t count;
    OB_EVENT_INFO* events = ob_get_class_event_info(session, type, &count);
    std::string names;
    for (uint32_t i = 0; i < count; ++i) names += std::string(events[i].name) + " ";
    EXPECT_NE(names.find("ring"), std::string::npos) << names;
    ob_free_memory(session, events);
}

TEST_F(Inspection, FindsClassesFunctionsAndItemsByName) {
    uint16_t groupId;
    const ob_group_class_id enumeration = ob_global_reference(session, "hue", &groupId);
    EXPECT_EQ(groupId, enumeration.group);
    uint32_t count;
    OB_ENUM_INFO* items = ob_get_enum_info(session, enumeration, &count);
    ASSERT_EQ(count, 3u);
    // The items do not come in order of value: Red, Green and Blue count from 0, yet Blue with 2
    // stands first.
    EXPECT_STREQ(items[0].name, "blue");
    EXPECT_EQ(items[0].value, 2u);
    ob_free_memory(session, items);
    EXPECT_EQ(ob_get_enum_info(session, type, &count), nullptr);

    // The last argument is the ancestor that the class must descend from. It holds for n_child
    // under n_base, but not the other way round.
    EXPECT_EQ(ob_global_reference_of_class(session, "n_child", nullptr, parent), type);
    EXPECT_EQ(ob_global_reference_of_class(session, "n_base", nullptr, type).handle, no_class);
    EXPECT_EQ(ob_global_reference(session, "nobody", nullptr).handle, no_class);
    constexpr ob_class_hndl user_object = 16487;
    EXPECT_EQ(ob_global_reference_in_lib(session, "n_child", application_.library().c_str(), nullptr, user_object),
              type);
    ob_group_class_id function;
    EXPECT_EQ(ob_get_global_func_index(session, "ANSWER", &function), 0);
    EXPECT_STREQ(ob_get_group_name(session, function.group), "answer");
    EXPECT_EQ(ob_get_func_index_in_lib(session, application_.library().c_str(), "answer", &function), 0);
    // The reference still holds the answer of the lookup before, so the next check shows that a
    // failed lookup resets it.
    EXPECT_EQ(ob_get_global_func_index(session, "question", &function), no_symbol);
    EXPECT_EQ(function.handle, no_class);

    OB_CLASS_LIST_ENTRY* classes = ob_get_classes_within_group(session, type.group, parent, &count);
    ASSERT_EQ(count, 1u);
    EXPECT_STREQ(classes[0].name, "n_child");
    ob_free_memory(session, classes);
}

// Of an application: what all scripts see, what only its own see, and its external functions.
TEST(Inspecting, TellsSharedAndGlobalVariables) {
    // Hue is compiled along, since the shared variable Tint is of that type.
    Compiled application({{"hue.sru", hue}, {"shop.sra", R"(global type shop from Application
end type
global variables
   long Sold = 5
   NonVisualObject Helper
end variables
shared variables
   Hue Tint = Blue
   long Table[0 to 3, 2]
end variables
external prototypes
   function long strlen (readonly string text) library "libc.so.6"
end prototypes
)"}});
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    const ob_group_class_id type =
        ob_global_reference_in_lib(session, "shop", application.library().c_str(), nullptr, 16488);
    ASSERT_NE(type.handle, no_class);
    auto list = [&](int32_t wantsShared, int32_t wantsGlobal) {
        // Preset to a wrong number, so that a query which returns null without setting the count
        // fails the check below.
        uint32_t count = 99;
        OB_VAR_INFO* variables = ob_get_shared_var_info(session, type.group, wantsShared, wantsGlobal, &count);
        EXPECT_EQ(variables == nullptr, count == 0);
        std::string all;
        for (uint32_t i = 0; i < count; ++i) {
            const OB_VAR_INFO& one = variables[i];
            char* bounds = ob_get_array_bounds_string_from_field_info(session, &one);
            // The access number follows the item directly, hence "blue1"; without an item it
            // follows the blank.
            all += std::string(one.typeName) + " " + one.name + (bounds ? bounds : "") + " " +
                   (one.itemName ? one.itemName : "") + std::to_string(one.access) + "\n";
            ob_free_memory(session, bounds);
        }
        ob_free_memory(session, variables);
        return all;
    };
    EXPECT_EQ(list(0, 0), "");
    EXPECT_EQ(list(1, 0), "hue tint blue1\nlong table[0 TO 3, 2] 1\n");
    // Only the start is compared, as more globals may follow. The source does not declare sqlca;
    // it is there anyway.
    EXPECT_TRUE(list(0, 1).starts_with("long sold 1\nnonvisualobject helper 1\ntransaction sqlca 1\n")) << list(0, 1);

    OB_VAR_INFO* sold = ob_named_global_var_info(session, "SOLD");
    ASSERT_NE(sold, nullptr);
    EXPECT_EQ(sold->value.longValue, 5);
    // Asked for by name, the variable reports access 0, while the list above shows 1 for it.
    EXPECT_EQ(sold->access, 0u);
    ob_free_memory(session, sold);
    // Tint exists but is shared, so the lookup among globals does not find it.
    EXPECT_EQ(ob_named_global_var_info(session, "tint"), nullptr);
    EXPECT_EQ(ob_named_shared_var_info(session, type.group, "nobody"), nullptr);

    uint32_t count;
    const char** functions = ob_get_dll_func_names(session, &count);
    ASSERT_EQ(count, 1u);
    EXPECT_STREQ(functions[0], "strlen");
    ob_free_memory(session, functions);
    // An unknown group and no_group both give null, and the count, 1 from the query before, has to
    // become 0.
    for (uint16_t groupId : {uint16_t{999}, no_group}) {
        EXPECT_EQ(ob_get_shared_var_info(session, groupId, 1, 1, &count), nullptr);
        EXPECT_EQ(ob_get_class_field_info(session, {groupId, type.handle}, &count), nullptr);
        EXPECT_EQ(count, 0u);
    }
}

}   // namespace
