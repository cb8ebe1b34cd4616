// Texts that are stored in fields of objects, in items of arrays, and in shared and global variables.
//
// `o.text = o.text + …` finds the text that it begins with still there, and lets it grow where it is. While the rest was
// worked out, a script may have changed it; but then the place has another block, since the expression holds the old one
// (objmgr/values/texts.h). So the same block means the same text.

#include "engine/loop/field_access.h"
#include "engine/loop/text_registers.h"

using namespace interpreter;
using namespace interpreter::text_registers;

namespace {

// What the address in an entry leads to; null for a packet that stands for something else.
OB_DATA_NODE* placeIn(const OB_DATA_NODE& entry) {
    return entry.isReference() ? nullptr : entry.variable.get();
}

bool holdsText(const OB_DATA_NODE* place) {
    return place && place->type == type_string && place->style() == ptr_style &&
           !(place->flags & (cell_array | cell_passing));
}
bool takes(const OB_DATA_NODE* place, const OB_DATA_NODE& value) {
    if (value.isNull()) return false;
    if (!moments::isMoment(value.type)) return holdsText(place);
    return place && place->type == value.type && place->style() == ptr_style && moments::holdsMoment(*place);
}

// Joins the texts of two entries in the first one. The result is to be stored in the place.
bool joinAt(obThis* session, OB_DATA_NODE* registers, OB_DATA_NODE* place, uint16_t entry, int32_t frees) {
    const uint16_t next = entry + frames::cells_of_entry;
    OB_DATA_NODE& joined = registers[entry];
    const OB_DATA_NODE& more = registers[next];
    const bool isThere = holdsText(place) && place->value && place->value == joined.value && !liesBehind(*place) &&
                         !((place->flags | joined.flags | more.flags) & cell_null);
    if (!isThere) return joinTexts(session, registers, {0, entry, entry, next, frees});
    const std::string_view piece = wholeTextOf(more);
    if (frees & frees_left) kzstg_fee(session->heap, place->text);   // the place keeps it
    joined.value = 0;
    char* text = texts::append(session, place->text, piece.data(), static_cast<uint32_t>(piece.size()));
    if (!text) return false;
    place->text = text;
    if (frees & frees_right) freeText(session, registers, next);
    char* shared = texts::share(session, text);
    store(joined, text_head | nearAddress(shared));
    return shared;
}

// False without memory.
bool storeText(obThis* session, OB_DATA_NODE& place, const OB_DATA_NODE& text, int32_t owner) {
    const Place kind = liesBehind(place) ? to_variable_with_room : to_variable;   // the first: an argument by reference
    return owner == of_entry ? handText(session, place, text, kind) : putCopy(session, place, text, kind, owner);
}

}   // namespace

bool interpreter::joinAtField(obThis* session, OB_DATA_NODE* registers, const Instruction& join) {
    return joinAt(session, registers, fieldOf(registers, join), join.a, join.d);
}

bool interpreter::joinAtPlace(obThis* session, OB_DATA_NODE* registers, const Instruction& join) {
    return joinAt(session, registers, placeIn(registers[join.b]), join.a, join.d);
}

int32_t interpreter::setFieldText(obThis* session, OB_DATA_NODE* registers, const Instruction* store) {
    OB_DATA_NODE* place = fieldOf(registers, *store);
    const OB_DATA_NODE& text = registers[store->a];
    if (!takes(place, text)) return accessField(session, registers, store);
    if (storeText(session, *place, text, store->d)) return work_quiet;
    return raise(session, registers, store, error_no_memory);
}

int32_t interpreter::setThroughText(obThis* session, OB_DATA_NODE* registers, const Instruction* store) {
    OB_DATA_NODE* place = placeIn(registers[store->a]);
    const OB_DATA_NODE& text = registers[store->b];
    if (!takes(place, text)) return accessThrough(session, registers, store);
    if (storeText(session, *place, text, store->c)) return work_quiet;
    return raise(session, registers, store, error_no_memory);
}
