// The keywords of a plug-in's host: an object's own come before those of the environment.

#include "../compiler/fixture.h"
#include "engine/calls/call_stack.h"
#include "engine/calls/native_code.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session_memory.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"

namespace {

class ContextKeywords : public testing::Test {
protected:
    ContextKeywords()
        : application_(Compiled::Sources{{"n_keywords.sru", R"(global type n_keywords from ContextKeyword
   string Other
   string Names[]
   string Values[]
end type
event create ()
   Names[1] = "host"
   Names[2] = "User"
   Names[3] = "HOST"
   Values[1] = "a"
   Values[2] = "b"
   Values[3] = "c"
end event
)"}}) {}

    // The result and the values found.
    std::string lookUp(const char* keyword) {
        obThis* session = application_.session();
        uint16_t group = no_group;
        const ob_class_hndl type = ob_search_class_in_liblist(session, "n_keywords", &group);
        HeldObject object(session, ob_create_obinst(session, {group, type}));
        const OB_VTABLE_INFO* table = nullptr;
        getVtableInfo_plugincontextkeyword(session, group, &table);

        OB_DATA_NODE found = {
            {nearAddress(ot_array_create_unbounded(session, {no_group, type_string}, 0))}, array_flags, type_string};
        OB_DATA_NODE arguments[2] = {
            {{nearAddress(ob_dup_string(session, keyword))}, pointer_flags, type_string},
            {{nearAddress(ot_build_simple_refpak(session, &found, no_group))}, cell_by_reference, type_string}};
        std::string answer;
        {
            CallFrame frame(session, object);
            ot_set_arglist(session, arguments, nullptr);
            EXPECT_EQ(table->rows[1].handler(session, 2), 1);
            answer = std::to_string(session->return_cell->value.integer);
        }
        for (uint32_t i = 0; i < ot_array_num_items(session, found.array); ++i)
            answer += std::string(" ") + ot_array_index(session, found.array, i)->text.get();
        ot_free_out_node(session, arguments);
        references::release(session, arguments[1].reference);
        ot_free_array(session, &found);
        return answer;
    }

    Compiled application_;
};

TEST_F(ContextKeywords, AreFoundInAnyCase) {
    ASSERT_EQ(application_.messages, "");
    EXPECT_EQ(lookUp("Host"), "1 a c");
    setenv("KZ_TEST_KEYWORD", "from outside", 1);
    EXPECT_EQ(lookUp("KZ_TEST_KEYWORD"), "1 from outside");
    EXPECT_EQ(lookUp("KZ_TEST_NO_KEYWORD"), "-1");
}

}   // namespace
