// Texts in translated code (instructions.h): joining, appending to a variable, and what a variable takes over.
//
// A text on the stack is borrowed from a variable or a constant, or temporary: then the p-code frees it after use. A
// temporary text grows instead, and so does the variable's own in `s = s + …`: building a text piece by piece costs no
// copy of what is there already (engine/values/texts.h).

#include "engine/loop/handlers.h"
#include "engine/loop/instructions.h"
#include "engine/values/texts.h"
#include "engine/values/value_data.h"

using namespace interpreter;

namespace {

constexpr OB_DATA_NODE null_text = {{0}, pointer_flags | cell_null, type_string};

// Constants are known by the frame that uses them, so that must be the newest one for everybody.
void enter(obThis* session, OB_DATA_NODE* registers, uint32_t top) {
    if (session->interpreter->registers != registers)
        frames::enter(session, registers, reinterpret_cast<EXPR_STACK_NODE*>(registers + top));
}

void setText(OB_DATA_NODE& cell, const char* text) {
    cell.set(nearAddress(text), pointer_flags, type_string);
}

}   // namespace

bool interpreter::joinTexts(obThis* session, OB_DATA_NODE* registers, const Instruction& join) {
    enter(session, registers, join.a);
    OB_DATA_NODE left = registers[join.b], right = registers[join.c];
    const bool freesLeft = join.d & frees_left, freesRight = join.d & frees_right;
    OB_DATA_NODE& result = registers[join.a];
    const char* more = textOf(session, &right);
    char* text = nullptr;
    const bool null = left.isNull() || right.isNull(), grows = freesLeft && values::ownsData(session, &left);
    if (!null && grows && left.value)
        text = texts::append(session, left.text, more, texts::lengthOf(session, right, more));
    else if (!null)
        text = ot_string_cat(session, textOf(session, &left), more);
    if (freesRight) ot_free_val_ptr(session, &right);
    if (freesLeft && !(text && grows)) ot_free_val_ptr(session, &left);
    if (text)
        setText(result, text);
    else
        result = null_text;
    return text || null;
}

bool interpreter::appendText(obThis* session, OB_DATA_NODE* registers, const Instruction& append) {
    enter(session, registers, append.b);
    OB_DATA_NODE& variable = registers[append.a];
    OB_DATA_NODE right = registers[append.b];
    const bool frees = append.d & frees_right;
    bool done = true;
    if (variable.isNull() || right.isNull()) {
        if (frees) ot_free_val_ptr(session, &right);
        ot_free_val_ptr(session, &variable);
        variable.setNull(true);
        return true;
    }
    const char* more = textOf(session, &right);
    const bool isOwn = variable.value && variable.data != &variable + 1;
    char* text = isOwn ? texts::append(session, variable.text, more, texts::lengthOf(session, right, more))
                       : ot_string_cat(session, textOf(session, &variable), more);
    if (text)
        variable.text = text;
    else
        done = false;
    if (frees) ot_free_val_ptr(session, &right);
    return done;
}

void interpreter::freeTexts(obThis* session, OB_DATA_NODE* registers, const Instruction& comparison) {
    enter(session, registers, comparison.a);
    if (comparison.d & frees_right) ot_free_val_ptr(session, &registers[comparison.c]);
    if (comparison.d & frees_left) ot_free_val_ptr(session, &registers[comparison.b]);
}

void interpreter::assignText(obThis* session, OB_DATA_NODE& variable, const OB_DATA_NODE& value) {
    if (variable.value && variable.data != &variable + 1 && !variable.isNull()) kzstg_fee(session->heap, variable.data);
    variable.value = value.value;
    variable.setNull(value.isNull());
}
