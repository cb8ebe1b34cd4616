// Damaged code is refused before it runs, and a script can catch the error.

#include "bodies.h"
#include "objmgr/classes/class_tables.h"
#include "script.h"

namespace {

TEST(Verifier, RefusesWhatWouldReadOrFreeWhatIsNotThere) {
    Script s;
    const int number = s.variable(type_long), text = s.variable(type_string, 0, pointer_flags);
    const Words word = s.S("text");
    const struct {
        const char* name;
        std::vector<Words> sound, damaged;
    } cases[] = {
        {"an opcode", {L(1), SM_POP}, {L(1), opcode_count}},
        {"an operand that is missing", {SM_PUSH_LOCAL_VAR, number, SM_POP}, {SM_PUSH_LOCAL_VAR}},
        {"a jump into an instruction", {SM_JUMP, 4, L(1), SM_POP}, {SM_JUMP, 6, L(1), SM_POP}},
        {"a jump behind the end", {SM_JUMP, 4}, {SM_JUMP, 6}},
        {"a stack that is empty", {L(1), L(1), SM_ADD_LONG, SM_POP}, {L(1), SM_ADD_LONG, SM_POP}},
        {"a stack that grows in a loop", {at("a"), L(1), SM_POP, SM_JUMP, to("a")}, {at("a"), L(1), SM_JUMP, to("a")}},
        {"more entries than there are", std::vector<Words>(16, L(1)), std::vector<Words>(17, L(1))},
        {"a variable", {SM_PUSH_LOCAL_VAR, number, SM_POP}, {SM_PUSH_LOCAL_VAR, 2, SM_POP}},
        {"a constant", {word, SM_POP}, {wide(SM_PUSH_CONST_STRING, position_in_group | 5000), SM_POP}},
        {"a number as a text", {word, SM_LEN_STRING, 0, SM_POP}, {L(1), SM_LEN_STRING, 0, SM_POP}},
        {"a variable's text that is freed",
         {SM_PUSH_LOCAL_VAR, text, SM_LEN_STRING, 0, SM_POP},
         {SM_PUSH_LOCAL_VAR, text, SM_LEN_STRING, 1, SM_POP}},
        {"a text with two owners",
         {SM_PUSH_LOCAL_VAR_LV, text, SM_PUSH_LOCAL_VAR, text, SM_COPY_LVALUE_STRING, 1, SM_ASSIGN_STRING, 0},
         {SM_PUSH_LOCAL_VAR_LV, text, SM_PUSH_LOCAL_VAR, text, SM_ASSIGN_STRING, 0}},
        {"a number in place of a text",
         {SM_PUSH_LOCAL_VAR_LV, number, L(1), SM_ASSIGN_LONG, 0},
         {SM_PUSH_LOCAL_VAR_LV, text, L(1), SM_ASSIGN_LONG, 0}},
        {"an address that is none", {SM_PUSH_LOCAL_VAR_LV, number, SM_INCR_LONG, 0, 0}, {L(1), SM_INCR_LONG, 0, 0}},
    };
    for (const auto& one : cases) {
        EXPECT_NE(s.assemble(one.sound), nullptr) << one.name;
        EXPECT_EQ(s.assemble(one.damaged), nullptr) << one.name;
    }
}

// The code of a routine of the class that was compiled last.
uint16_t* codeOf(obThis* session, const char* type, const char* name) {
    uint16_t groupId = no_group;
    const ob_class_hndl handle = ob_search_class_in_liblist(session, type, &groupId);
    OB_GROUP* group = groupOf(session, groupId);
    const ob_class_entry* entry = ob_get_class_entry(session, &group, handle);
    for (uint32_t i = 0; i < entry->routines->used; ++i) {
        const ob_routine& routine = entry->routines->routines[i];
        const ob_proto& prototype = entry->protoRecords[routine.header->prototype];
        if (routine.pcode && !strcasecmp(group->types->classTexts->textAt(prototype.name), name))
            return routine.pcode->code;
    }
    return nullptr;
}

TEST(Verifier, RaisesAnErrorThatScriptsCanCatch) {
    Compiled application(Compiled::Sources{{"n_test.sru", R"(global type n_test from NonVisualObject
end type
public function long Damaged ()
   return 5
end function
public function long Test ()
   long i, n
   for i = 1 to 2
      try
         n += Damaged()
      catch (RuntimeError e)
         n += e.Number
      end try
   end for
   return n
end function
)"}});
    ASSERT_EQ(application.messages, "");
    uint16_t* code = codeOf(application.session(), "n_test", "Damaged");
    ASSERT_NE(code, nullptr);
    *code = SM_PUSH_CONST_STRING;
    EXPECT_EQ(application.call("n_test", "Test"), "22");
}

}   // namespace
