// Structures that wait for the next of their class.
//
// A calculation with structures makes and ends several of them in each step. Where one consists of nothing but data
// (`class_is_data`), nobody notices its end. So it keeps its block, its numbers and the structures that are parts of it, and
// the next one of its class begins there. What lies elsewhere, such as a long text or an array, is freed at once.
//
// They stay in the lists of their groups' objects and count as ending, so nobody destroys them. Whoever wants to know which
// objects there are frees them first.
//
// All objects of such a class have their fields as its pattern tells (field_values.h).

#include "engine/loop/frames.h"
#include "engine/values/value_data.h"
#include "objmgr/classes/array_records.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/session/lifetime.h"

namespace {

SpareStructures& sparesOf(obThis* session, const OB_RUNTIME_CLASS* type) {
    return session->interpreter->spares[type->spares];
}

bool hasData(const OB_DATA_NODE& cell) {
    return cell.value && (cell.flags & (cell_style | cell_null)) == styleFlags(ptr_style);
}

}   // namespace

// ---- the end

inline bool OB_OBJECT_LOCAL::canRest() const {
    return isSilent(class_is_data) && !isEnding && !nativeObject && !parent && session->running &&
           cellCount == type->fields->fieldCount;
}

// Nobody has it any more.
[[gnu::flatten]] bool OB_OBJECT_LOCAL::becomeSpare() {
    if (!canRest() || holders.count()) return false;
    SpareStructures& spares = sparesOf(session, type);
    const uint32_t generation = frames::codeGeneration.load(std::memory_order_relaxed);
    OB_OBJECT_LOCAL* first = spares.first;
    if (first && (first->type != type || spares.generation != generation)) {
        freeSpares(spares);
        first = nullptr;
    }
    if (spares.count == most_waiting) return false;
    rest();
    spares.generation = generation;
    nextToFollow = first;
    spares.first = this;
    ++spares.count;
    return true;
}

// The cell of each number or text is as in a new object afterwards, and points at its place in the block.
void OB_OBJECT_LOCAL::rest() {
    isEnding = true;
    seenAt = 0;
    const FieldPattern& pattern = *type->fields;
    auto* words = reinterpret_cast<uint64_t*>(cells.get());
    for (const FieldPattern::Own *own = pattern.own, *end = own + pattern.ownCount; own < end; ++own) {
        const uint32_t place = nearAddress(words + own->place);
        const uint64_t cell = pattern.words[own->field] | place;
        if (words[own->field] == cell) [[likely]]
            continue;
        OB_DATA_NODE& old = cells[own->field];
        if (hasData(old) && old.value != place) freeData(old);
        words[own->field] = cell;
    }
    for (const uint16_t *made = pattern.made, *end = made + pattern.madeCount; made < end; ++made) {
        OB_DATA_NODE& cell = cells[*made];
        OB_OBJECT_LOCAL* part = partIn(cell);
        if (part && part->canRest() && part->holders.isOnly(&cell.instance)) {
            part->rest();
            continue;
        }
        ot_free_out_node(session, &cell);
        cell.value = 0;
    }
}

void instances::freeSpares(obThis* session) {
    for (obThis* other = session->lent_to; other; other = other->next_lent) freeSpares(other);
    if (!session->interpreter) return;
    for (SpareStructures& spares : session->interpreter->spares) OB_OBJECT_LOCAL::freeSpares(spares);
}

void OB_OBJECT_LOCAL::freeSpares(SpareStructures& spares) {
    while (OB_OBJECT_LOCAL* spare = spares.first) {
        spares.first = spare->nextToFollow;
        spare->freeResting();
    }
    spares.count = 0;
}

void OB_OBJECT_LOCAL::freeResting() {
    for (const OB_DATA_NODE* cell = cells; cell < cells + cellCount; ++cell)
        if (OB_OBJECT_LOCAL* part = partIn(*cell)) part->freeResting();
    leaveLists();
    deleteThis(1);
}

// ---- the beginning

// Without values yet. Null when none waits.
[[gnu::flatten]] OB_OBJECT_LOCAL* OB_OBJECT_LOCAL::takeSpare(obThis* session, const OB_RUNTIME_CLASS* type) {
    if (!type->has(class_is_data) || !session->interpreter) return nullptr;
    SpareStructures& spares = sparesOf(session, type);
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
    for (const uint16_t *made = pattern.made, *end = made + pattern.madeCount; made < end; ++made)
        if (OB_OBJECT_LOCAL* part = partIn(cells[*made]))
            part->renew();
        else
            makeField(*made);
}

// ---- copies

OB_OBJECT_LOCAL* OB_OBJECT_LOCAL::cloneData() const {
    if (!canRest()) return nullptr;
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
    const FieldPattern& pattern = *type->fields;
    auto* words = reinterpret_cast<uint64_t*>(cells.get());
    const auto* given = reinterpret_cast<const uint64_t*>(from.cells.get());
    for (const uint16_t *plain = pattern.plain, *end = plain + pattern.plainCount; plain < end; ++plain)
        words[*plain] = given[*plain];
    for (const FieldPattern::Own *own = pattern.own, *end = own + pattern.ownCount; own < end; ++own) {
        OB_DATA_NODE& cell = cells[own->field];
        const OB_DATA_NODE& source = from.cells[own->field];
        const bool areInBlock = cell.value == nearAddress(words + own->place) &&
                                source.value == nearAddress(given + own->place) &&
                                !((cell.flags | source.flags) & cell_null);
        if (!areInBlock) {
            const bool isText = cell.type == type_string && cell.value == nearAddress(words + own->place);
            if (isText) cell.value = 0;   // nothing to free
            takeValue(cell, source);
            continue;
        }
        words[own->place] = given[own->place];
        if (own->words > 1) words[own->place + 1] = given[own->place + 1];
    }
    for (const uint16_t *made = pattern.made, *end = made + pattern.madeCount; made < end; ++made)
        takeValue(cells[*made], from.cells[*made]);
}

void OB_OBJECT_LOCAL::takeValue(OB_DATA_NODE& cell, const OB_DATA_NODE& source) {
    OB_OBJECT_LOCAL *part = partIn(cell), *other = partIn(source);
    if (part && other && part->type == other->type && part->holders.isOnly(&cell.instance))
        return part->takeValues(*other);
    if (hasData(cell) && hasData(source) && !cell.isArray()) {
        if (cell.type == type_double) {
            *cell.number = *source.number;
            return;
        }
        if (cell.type == type_decimal) {
            *cell.decimal = *source.decimal;
            return;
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
