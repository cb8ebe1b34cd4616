// Objects that wait for the next of their class.
//
// A program makes and ends objects all the time: the nodes of a list, or a structure in each step of a calculation. Where no
// script runs at the end of one, nobody notices that it keeps its block, its numbers and the structures that are parts of it,
// and that the next one of its class begins there. What lies elsewhere, such as a long text or an array, is freed at once.
//
// They stay in the lists of their groups' objects and count as ending, so nobody destroys them. Whoever wants to know which
// objects there are frees them first.
//
// All objects of such a class have their fields as its pattern tells (field_values.h).

#include <algorithm>

#include "engine/loop/frames.h"
#include "engine/machine/machine.h"
#include "engine/machine/structure_code.h"
#include "engine/values/array_values.h"
#include "engine/values/texts.h"
#include "engine/values/value_data.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/session/lifetime.h"

namespace {

SpareObjects& sparesOf(obThis* session, const OB_RUNTIME_CLASS* type) {
    return session->interpreter->spares[type->spareList() - 1];
}

bool hasData(const OB_DATA_NODE& cell) {
    return cell.value && (cell.flags & (cell_style | cell_null)) == styleFlags(ptr_style);
}

// The cell of a field whose data lies in the block of the object at `words`, as it is in a new object.
inline uint64_t cellAtPlace(const FieldPattern& pattern, const FieldPattern::Own& own, const uint64_t* words) {
    return pattern.words[own.field] | nearAddress(words + own.place);
}

// An array that can stay where it is: its items are a few numbers that lie in their cells.
bool isPlainArray(const OB_DATA_NODE& cell) {
    constexpr uint32_t types = 1u << type_integer | 1u << type_long | 1u << type_real | 1u << type_boolean |
                               1u << type_unsignedinteger | 1u << type_unsignedlong;
    constexpr uint32_t most_items = 100;
    const bool hasArray = cell.isArray() && hasData(cell) && cell.type < simple_type_count && types >> cell.type & 1;
    return hasArray && cell.array->isBounded() && cell.array->count - 1 < most_items && !cell.array->extra;
}

// False when they don't lie alike.
bool copyItems(ob_narray& to, ob_narray& from) {
    if (!from.isBounded() || from.count != to.count || from.dimensions != to.dimensions) return false;
    const OB_ARRAY_DIM *bounds = to.bounds(), *others = from.bounds();
    for (uint32_t i = 0; i < to.dimensions; ++i)
        if (bounds[i].lower != others[i].lower || bounds[i].upper != others[i].upper) return false;
    OB_DATA_NODE* items = to.cells();
    const OB_DATA_NODE* source = from.cells();
    for (uint32_t i = 0, count = to.count; i < count; ++i) items[i] = source[i];
    return true;
}

// The items that the class declares, or what an item begins with.
void renewItems(obThis* session, ob_narray& array, const OB_DATA_NODE& declared) {
    if (declared.style() == ptr_style && declared.array && declared.array->items && copyItems(array, *declared.array))
        return;
    OB_DATA_NODE* items = array.cells();
    ob_array_item_init_callback(session, &array, items);
    std::fill(items + 1, items + array.count, *items);
}

// What the class has of its own, once many of its structures have come and gone.
const machine::StructureCode* findCode(obThis* session, const OB_RUNTIME_CLASS* type) {
    const bool isWarm = __atomic_add_fetch(&type->fields->uses, 1, __ATOMIC_RELAXED) >= machine::warmth;
    return isWarm && machine::warmth ? machine::structureCodeOf(session, type) : nullptr;
}
inline const machine::StructureCode* codeOf(obThis* session, const OB_RUNTIME_CLASS* type) {
    const machine::StructureCode* code = __atomic_load_n(&type->fields->code, __ATOMIC_ACQUIRE);
    if (!code || code->generation != frames::codeGeneration.load(std::memory_order_relaxed)) [[unlikely]]
        return findCode(session, type);
    return code->address ? code : nullptr;
}
template <class Function>
Function functionAt(uint32_t address) {
    return reinterpret_cast<Function>(static_cast<uintptr_t>(address));
}

}   // namespace

// ---- the end

inline bool OB_OBJECT_LOCAL::canRest() const {
    return type->spareList() && isSilent(class_no_destructor) && !isEnding && !nativeObject && !parent &&
           session->running && cellCount == type->fields->fieldCount;
}

// Nobody has it any more.
[[gnu::flatten]] bool OB_OBJECT_LOCAL::becomeSpare(ob_obinst*& next) {
    using machine::StructureCode;
    if (!canRest() || holders.count()) return false;
    if (const StructureCode* code = type->has(class_is_data) ? codeOf(session, type) : nullptr)
        if (functionAt<StructureCode::Rest>(code->rest)(session->interpreter, this)) return true;
    SpareObjects& spares = sparesOf(session, type);
    const uint32_t generation = frames::codeGeneration.load(std::memory_order_relaxed);
    OB_OBJECT_LOCAL* first = spares.first;
    if (first && (first->type != type || spares.generation != generation)) freeSpares(spares);
    if (spares.count == most_waiting) return false;
    rest();
    spares.generation = generation;
    nextToFollow = spares.first;   // parts may have come meanwhile
    spares.first = this;
    ++spares.count;
    if (type->fields->heldCount) next = letGoOfAll();
    return true;
}

namespace {

// The objects that nobody has any more, in their order. Each may run a script, which can still destroy the others.
void endInOrder(obThis* session, ob_obinst** objects, uint32_t count) {
    if (!count) return;
    Near<ob_obinst> last = objects[count - 1];
    ob_obinst_add_ref(last, &last, 1, nullptr, 0);
    endInOrder(session, objects, count - 1);
    ob_clear_instance_ref(session, &last);
}

}   // namespace

// The last of the objects that may have to end is left to the caller.
ob_obinst* OB_OBJECT_LOCAL::letGoOfAll() {
    const FieldPattern& pattern = *type->fields;
    ob_obinst* unused[most_fields_of_spare];
    uint32_t count = 0;
    for (const uint16_t *held = pattern.held, *end = held + pattern.heldCount; held < end; ++held) {
        OB_DATA_NODE& cell = cells[*held];
        if (!cell.value) continue;
        ob_obinst* object = cell.instance;
        HolderSet& others = baseOf(object)->holders;
        others.remove(&cell.instance);
        cell.value = 0;
        if (!others.count()) unused[count++] = object;
    }
    if (count < 2) return count ? unused[0] : nullptr;
    obThis* owner = session;   // this object may be another one by the time when these have ended
    Near<ob_obinst> last = unused[count - 1];
    ob_obinst_add_ref(last, &last, 1, nullptr, 0);
    endInOrder(owner, unused, count - 1);
    ob_obinst* next = last.get();
    ob_clear_instance_ref_no_del(owner, &last);
    return next;
}

// A field whose data lay elsewhere has it in the object's block again.
void OB_OBJECT_LOCAL::putBack(OB_DATA_NODE& field, uint64_t cell) {
    if (hasData(field) && field.value != static_cast<uint32_t>(cell)) freeData(field);
    field.set(static_cast<uint32_t>(cell), static_cast<uint16_t>(cell >> 32), static_cast<uint32_t>(cell >> 48));
}

// The cell of each number or text is as in a new object afterwards, and points at its place in the block.
void OB_OBJECT_LOCAL::rest() {
    isEnding = true;
    seenAt = 0;
    const FieldPattern& pattern = *type->fields;
    const auto* words = reinterpret_cast<const uint64_t*>(cells.get());
    for (const FieldPattern::Own *own = pattern.own, *end = own + pattern.ownCount; own < end; ++own)
        if (const uint64_t cell = cellAtPlace(pattern, *own, words); words[own->field] != cell) [[unlikely]]
            putBack(cells[own->field], cell);
    for (const uint16_t *made = pattern.made, *end = made + pattern.madeCount; made < end; ++made)
        restPart(cells[*made]);
}

void OB_OBJECT_LOCAL::restPart(OB_DATA_NODE& field) {
    OB_OBJECT_LOCAL* part = partIn(field);
    if (part && part->canRest() && part->holders.isOnly(&field.instance)) return part->rest();
    if (isPlainArray(field)) return;
    ot_free_out_node(session, &field);
    field.value = 0;
}

void OB_OBJECT_LOCAL::restField(OB_OBJECT_LOCAL* object, const OB_OBJECT_LOCAL*, FieldPattern::Own field) {
    OB_DATA_NODE& cell = object->cells[field.field];
    if (!field.place) return object->restPart(cell);
    const auto* words = reinterpret_cast<const uint64_t*>(object->cells.get());
    object->putBack(cell, cellAtPlace(*object->type->fields, field, words));
}

void instances::freeSpares(obThis* session) {
    for (obThis* other = session->lent_to; other; other = other->next_lent) freeSpares(other);
    if (!session->interpreter) return;
    for (SpareObjects& spares : session->interpreter->spares) OB_OBJECT_LOCAL::freeSpares(spares);
}

void OB_OBJECT_LOCAL::freeSpares(SpareObjects& spares) {
    while (OB_OBJECT_LOCAL* spare = spares.first) {
        spares.first = spare->nextToFollow;
        spare->freeResting();
    }
    spares.count = 0;
}

void OB_OBJECT_LOCAL::freeResting() {
    for (OB_DATA_NODE* cell = cells; cell < cells + cellCount; ++cell)
        if (OB_OBJECT_LOCAL* part = partIn(*cell))
            part->freeResting();
        else if (cell->isArray())
            ot_free_out_node(session, cell);
    leaveLists();
    deleteThis(1);
}

// ---- the beginning

// Null when none waits.
OB_OBJECT_LOCAL* OB_OBJECT_LOCAL::makeOfSpare(obThis* session, const OB_RUNTIME_CLASS* type) {
    using machine::StructureCode;
    if (!type->spareList() || !session->interpreter) return nullptr;
    if (const StructureCode* code = type->fields ? codeOf(session, type) : nullptr)
        if (OB_OBJECT_LOCAL* made = functionAt<StructureCode::Make>(code->make)(session->interpreter)) return made;
    OB_OBJECT_LOCAL* spare = takeSpare(session, type);
    if (spare) spare->renew();
    return spare;
}

// Without values yet. Null when none waits.
[[gnu::flatten]] OB_OBJECT_LOCAL* OB_OBJECT_LOCAL::takeSpare(obThis* session, const OB_RUNTIME_CLASS* type) {
    if (!type->spareList() || !session->interpreter) return nullptr;
    SpareObjects& spares = sparesOf(session, type);
    OB_OBJECT_LOCAL* spare = spares.first;
    if (!spare || spare->type != type || spares.generation != frames::codeGeneration.load(std::memory_order_relaxed))
        return nullptr;
    spares.first = spare->nextToFollow;
    --spares.count;
    spare->wake();
    return spare;
}

void OB_OBJECT_LOCAL::wake() {
    isEnding = false;
    mark = static_cast<uint8_t>(session->objects.sweeping);
    const FieldPattern& pattern = *type->fields;
    for (const uint16_t *made = pattern.made, *end = made + pattern.madeCount; made < end; ++made)
        if (OB_OBJECT_LOCAL* part = partIn(cells[*made])) part->wake();
}

// It gets the values of a new object.
void OB_OBJECT_LOCAL::renew() {
    const FieldPattern& pattern = *type->fields;
    auto* words = reinterpret_cast<uint64_t*>(cells.get());
    const uint64_t* from = pattern.words;
    for (const uint16_t *plain = pattern.plain, *end = plain + pattern.plainCount; plain < end; ++plain)
        words[*plain] = from[*plain];
    for (const FieldPattern::Own *own = pattern.own, *end = own + pattern.ownCount; own < end; ++own) {
        words[own->place] = from[own->place];
        if (own->words > 1) words[own->place + 1] = from[own->place + 1];
    }
    for (const uint16_t *made = pattern.made, *end = made + pattern.madeCount; made < end; ++made) renewPart(*made);
}

void OB_OBJECT_LOCAL::renewPart(uint32_t field) {
    OB_DATA_NODE& cell = cells[field];
    if (OB_OBJECT_LOCAL* part = partIn(cell))
        part->renew();
    else if (cell.isArray() && cell.value)
        renewItems(session, *cell.array, type->image[field]);
    else
        makeField(field);
}

void OB_OBJECT_LOCAL::renewField(OB_OBJECT_LOCAL* object, const OB_OBJECT_LOCAL*, FieldPattern::Own field) {
    object->renewPart(field.field);
}

// ---- copies

OB_OBJECT_LOCAL* OB_OBJECT_LOCAL::cloneData() const {
    using machine::StructureCode;
    if (!type->has(class_is_data) || !canRest()) return nullptr;
    if (const StructureCode* code = codeOf(session, type))
        if (OB_OBJECT_LOCAL* copy = functionAt<StructureCode::Copy>(code->copy)(session->interpreter, this))
            return copy;
    OB_OBJECT_LOCAL* copy = takeSpare(session, type);
    if (!copy) {
        copy = allocate(session, type, type->fields);
        if (!copy) return nullptr;
        copy->copyPattern(*type->fields);
        copy->enlist();
    }
    copy->mark |= mark;
    copy->takeValues(*this);
    return copy;
}

void OB_OBJECT_LOCAL::takeValues(const OB_OBJECT_LOCAL& from) {
    using machine::StructureCode;
    if (const StructureCode* code = codeOf(session, type))
        return functionAt<StructureCode::Take>(code->take)(this, &from);
    const FieldPattern& pattern = *type->fields;
    auto* words = reinterpret_cast<uint64_t*>(cells.get());
    const auto* given = reinterpret_cast<const uint64_t*>(from.cells.get());
    for (const uint16_t *plain = pattern.plain, *end = plain + pattern.plainCount; plain < end; ++plain)
        words[*plain] = given[*plain];
    for (const FieldPattern::Own *own = pattern.own, *end = own + pattern.ownCount; own < end; ++own)
        takeField(this, &from, *own);
    for (const uint16_t *made = pattern.made, *end = made + pattern.madeCount; made < end; ++made)
        takeValue(cells[*made], from.cells[*made]);
}

void OB_OBJECT_LOCAL::takeField(OB_OBJECT_LOCAL* to, const OB_OBJECT_LOCAL* from, FieldPattern::Own field) {
    OB_DATA_NODE& cell = to->cells[field.field];
    const OB_DATA_NODE& source = from->cells[field.field];
    if (!field.place) return to->takeValue(cell, source);
    auto* words = reinterpret_cast<uint64_t*>(to->cells.get());
    const auto* given = reinterpret_cast<const uint64_t*>(from->cells.get());
    const uint64_t atPlace = cellAtPlace(*to->type->fields, field, words);
    if (given[field.field] != cellAtPlace(*to->type->fields, field, given)) {
        if (cell.type == type_string && words[field.field] == atPlace) cell.value = 0;   // nothing to free
        return to->takeValue(cell, source);
    }
    if (words[field.field] != atPlace) to->putBack(cell, atPlace);
    words[field.place] = given[field.place];
    if (field.words > 1) words[field.place + 1] = given[field.place + 1];
}

// Both cells are of the same field.
void OB_OBJECT_LOCAL::takeValue(OB_DATA_NODE& cell, const OB_DATA_NODE& source) {
    if (hasData(cell) && hasData(source) && cell.type == source.type && cell.isArray() == source.isArray()) {
        if (cell.isArray()) {
            if (isPlainArray(cell) && isPlainArray(source) && copyItems(*cell.array, *source.array)) return;
        } else if (cell.type == type_string) {
            if (cell.value == source.value) return;   // they share it already
            char* text = texts::share(session, source.text);
            freeData(cell);
            return cell.set(nearAddress(text), source.flags | (text ? 0 : cell_null), source.type);
        } else if (cell.type == type_double) {
            *cell.number = *source.number;
            return;
        } else if (cell.type == type_decimal) {
            *cell.decimal = *source.decimal;
            return;
        } else if (OB_OBJECT_LOCAL* part = partIn(cell), *other = partIn(source); part && other) {
            if (part->type == other->type && part->holders.isOnly(&cell.instance)) return part->takeValues(*other);
        }
    }
    if (hasData(cell)) cell.holdsObject() ? ot_free_out_node(session, &cell) : freeData(cell);
    cell = source;
    if (cell.isNull())
        cell.value = 0;
    else
        values::copyData(session, type->group->id, &cell);
    if (cell.holdsObject() && !cell.value) cell.setNull(true);   // without memory
}
