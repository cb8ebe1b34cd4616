// What a name in a script stands for: in the classes around it, and along the libraries.

#include "fixture.h"

#include "objmgr/classes/variables.h"
#include "objmgr/groups/group_changes.h"

namespace {

class NameSearchTest : public ClassesTest {
protected:
    NameSearchTest() {
        baseClass = declare(base, "w_base", system, window);
        field(base, baseClass, "ii_base", type_long);
        field(base, baseClass, "iw_parent", window);
        finish(base, baseClass);
        childClass = declare(child, "w_child", base, baseClass);
        field(child, childClass, "ii_child", type_long);
        finish(child, childClass);
        button = declare(child, "cb_ok", system, root, childClass);
        field(child, button, "ii_button", type_long);
        finish(child, button);
    }

    std::string find(ob_class_hndl type, const char* name) {
        uint16_t symbol = no_symbol;
        int32_t kind = 0, isObject = 0;
        if (!ob_symbol_search(session, child, type, name, 0, 0, &symbol, &kind, &isObject)) return "nothing";
        const char* kinds[] = {"", "global", "shared", "instance", "outer"};
        return kinds[kind] + std::string(" ") + std::to_string(symbol) + (isObject ? " object" : "");
    }

    ob_class_hndl baseClass, childClass, button;
};

TEST_F(NameSearchTest, GoesFromTheClassToThoseAroundIt) {
    ob_global_var_declare(session, child, "si_shared", long_flags, 0, type_long, &status);
    EXPECT_EQ(find(button, "ii_button"), "instance 0");
    EXPECT_EQ(find(button, "ii_child"), "outer 0");
    EXPECT_EQ(find(button, "ii_base"), "outer 0");
    EXPECT_EQ(find(childClass, "iw_parent"), "instance 1 object");
    EXPECT_EQ(find(childClass, "cb_ok"), "instance 1 object") << "a nested class is a field of the outer one";
    EXPECT_EQ(find(childClass, "ii_button"), "nothing");
    EXPECT_EQ(find(button, "si_shared"), "shared 0");
}

TEST_F(NameSearchTest, FindsFunctionsWithoutAnObject) {
    constexpr ob_class_hndl system_functions = 16565;
    begin(system, system_functions);
    function(system, system_functions, "abs", {{type_long}}, type_long);
    function(system, system_functions, "half", {{type_long}}, type_long);
    finish(system, system_functions);

    // A global function lies in an entry of its own, and comes before the system's.
    OB_GROUP* group = groupOf(session, ob_group_declare(session, library_.c_str(), "half", kind_function));
    const ob_class_hndl type = declare(group, "half", system, root);
    begin(group, type);
    const uint16_t half = function(group, type, "half", {{type_double}}, type_double);
    finish(group, type);
    ob_add_glbsym_func(session, group, "half", global_declaration, type, half);
    ASSERT_EQ(ob_group_save(session, group->id, library_.c_str(), ""), 1);
    ob_clear_liblist_name_lists(session);

    const struct {
        const char* name;
        std::vector<uint16_t> types;
        int32_t status;
        uint32_t scope;
        uint16_t result;
    } cases[] = {{"Abs", {type_integer}, match_found, function_system, type_long},
                 {"Half", {type_integer}, match_found, function_global, type_double},
                 {"half", {type_string}, match_argument_type, 0, 0},
                 {"abs", {}, match_argument_count, 0, 0},
                 {"third", {}, match_no_name, 0, 0}};
    for (const auto& one : cases) {
        uint16_t result = 0;
        OB_FUNCCALL_INFO* info = ob_func_search(session, one.name, one.types.data(),
                                                static_cast<uint32_t>(one.types.size()), &result, &status);
        EXPECT_EQ(status, one.status) << one.name;
        ASSERT_EQ(info != nullptr, one.status == match_found) << one.name;
        if (!info) continue;
        EXPECT_EQ(info->scope, one.scope) << one.name;
        EXPECT_EQ(info->returnType, one.result) << one.name;
        ob_del_funccall_info(session, info);
    }
}

}   // namespace
