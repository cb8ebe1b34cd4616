// Two variables or items that change places (instructions.h). Nothing changes unless all of it can be done in a few steps.

#include "engine/loop/instructions.h"
#include "engine/loop/structures.h"
#include "objmgr/classes/array_records.h"
#include "objmgr/instances/local_instance.h"

using namespace interpreter;

namespace {

OB_DATA_NODE* itemOf(const OB_DATA_NODE& holder, const OB_DATA_NODE* registers, const ExchangedPlace& place) {
    constexpr uint16_t kind = cell_null | cell_array | cell_style | cell_passing;
    if ((holder.flags & kind) != (cell_array | styleFlags(ptr_style)) || !holder.array) return nullptr;
    auto subscript = static_cast<uint32_t>(place.more);
    if (place.subscript != no_register) {
        const OB_DATA_NODE& variable = registers[place.subscript];
        if (variable.isNull()) return nullptr;
        subscript += static_cast<uint32_t>(place.isShort ? variable.integer : variable.longValue);
    }
    ob_narray& array = *holder.array;
    if (array.isBounded() && (array.dimensions != 1 || array.bounds()->lower != 1)) return nullptr;
    return subscript - 1 < array.itemCount() ? array.cellAt(subscript - 1) : nullptr;
}

// Null when it takes more than looking.
OB_DATA_NODE* find(OB_DATA_NODE* registers, const ExchangedPlace& place) {
    OB_DATA_NODE* cell = &registers[place.at];
    if (place.kind == ExchangedPlace::argument) {
        const OT_REFPAK* packet = cell->reference;
        cell = packet && packet->kind == reference_cell ? packet->cell.get() : nullptr;
    } else if (place.kind == ExchangedPlace::field) {
        ob_obinst* instance = frames::headOf(registers).instance;
        const bool isThere = instance && place.at < baseOf(instance)->cellCount;
        cell = isThere ? &baseOf(instance)->cells[place.at] : nullptr;
    }
    return cell && place.isItem ? itemOf(*cell, registers, place) : cell;
}

bool exchangeStructures(OB_DATA_NODE& one, OB_DATA_NODE& other, OB_DATA_NODE* kept) {
    auto *first = static_cast<OB_OBJECT_LOCAL*>(one.instance.get()),
         *second = static_cast<OB_OBJECT_LOCAL*>(other.instance.get());
    const bool areAlone = first->type == second->type && first->isSilent(class_is_data) &&
                          first->holders.isOnly(&one.instance) && second->holders.isOnly(&other.instance);
    if (!areAlone || (kept && !structures::assign(*kept, one))) return false;
    one.instance = second;
    other.instance = first;
    first->holders.setOnly(&other.instance);
    second->holders.setOnly(&one.instance);
    return true;
}

bool exchangeObjects(OB_DATA_NODE& one, OB_DATA_NODE& other, OB_DATA_NODE* kept) {
    OB_OBJECT *first = baseOf(one.instance), *second = baseOf(other.instance);
    if (kept) {
        const bool endsOld = kept->value && baseOf(kept->instance)->holders.count() < 2;
        if (endsOld || kept->type != one.type) return false;
        exchangeObject(*kept, one);
    }
    if (first == second) return true;
    first->holders.replace(&one.instance, &other.instance);
    second->holders.replace(&other.instance, &one.instance);
    one.instance = second;
    other.instance = first;
    return true;
}

}   // namespace

uint32_t interpreter::exchangePlaces(OB_DATA_NODE* registers, const Instruction* instruction) {
    const auto& site = instruction->record<const Exchange>();
    OB_DATA_NODE *one = find(registers, site.one), *other = find(registers, site.other);
    auto holdsOne = [](const OB_DATA_NODE* cell) {
        return cell && cell->value && cell->holdsObject() && !cell->isNull() && baseOf(cell->instance)->type;
    };
    if (!holdsOne(one) || !holdsOne(other) || one == other || one->type != other->type || one->flags != other->flags)
        return 0;
    OB_DATA_NODE* kept = site.kept == no_register ? nullptr : &registers[site.kept];
    return one->flags & cell_autoinstantiate ? exchangeStructures(*one, *other, kept)
                                             : exchangeObjects(*one, *other, kept);
}
