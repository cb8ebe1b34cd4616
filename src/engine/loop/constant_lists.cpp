#include "engine/loop/constant_lists.h"

#include <cstring>

#include "engine/loop/frame_layout.h"
#include "engine/opcodes/opcodes.h"
#include "foundation/memory/heap/block.h"
#include "objmgr/classes/arrays.h"

using namespace constant_lists;

namespace {

using opcode::next;

// The types of items, and what pushes a constant that needs no conversion.
struct Kind {
    uint16_t type, push;
};
constexpr Kind kinds[] = {{type_integer, SM_PUSH_CONST_INT},
                          {type_long, SM_PUSH_CONST_LONG},
                          {type_double, SM_PUSH_CONST_DOUBLE},
                          {type_string, SM_PUSH_CONST_STRING}};

bool isPushOfConstant(uint16_t opcode) {
    return (opcode >= SM_PUSH_CONST_INT && opcode <= SM_PUSH_CONST_ENUM) || opcode == SM_COPY_CONST_STRING;
}
// What the first assignments of a routine consist of. None of it reads a variable, jumps, or runs a script.
bool isOfBeginning(uint16_t opcode) {
    return isPushOfConstant(opcode) || opcode == SM_PUSH_LOCAL_VAR_LV || opcode == SM_BUILD_UNBOUNDED_ARRAYLIST ||
           (opcode >= SM_ASSIGN_ARRAY && opcode <= SM_ASSIGN_TIME);
}

// Whether what begins after the push of an array takes its bound or an item, within its bounds.
bool isReading(const uint16_t* words, const uint16_t* end) {
    int32_t depth = 1;   // with the array
    for (; words < end; words = next(words)) {
        if (*words <= SM_JUMP) return false;
        const int32_t change = opcode::changeOfDepth(words);
        if (depth == 1 && change <= 0) return *words == SM_UPPERBOUND && words[1] == 1;
        if (depth + change <= 1) return depth == 2 && (*words == SM_INDEX_ERR_CHK || *words == SM_INDEX_ERR_CHK_DBL);
        depth += change;
    }
    return false;
}

// The data of a constant. A text has the header of a block that lies in another one, so that nobody holds or frees it.
uint32_t sizeOfData(uint16_t push, const void* constant) {
    if (push == SM_PUSH_CONST_DOUBLE) return sizeof(double);
    constexpr uint32_t unit = alignof(ob_dynarray);
    const size_t length = std::strlen(static_cast<const char*>(constant));
    return (static_cast<uint32_t>(sizeof(heap::Block) + length) + unit) / unit * unit;
}
void* writeData(uint16_t push, const void* constant, void* memory) {
    if (push == SM_PUSH_CONST_DOUBLE) return std::memcpy(memory, constant, sizeof(double));
    auto* block = new (memory) heap::Block{};
    block->word = heap::is_lasting;
    return std::strcpy(static_cast<char*>(block->user()), static_cast<const char*>(constant));
}

}   // namespace

Lists::Lists(const OB_GROUP& group, const ob_routine& routine, uint32_t argumentCount)
    : group_(group), routine_(routine) {
    const ob_pcode_blk& block = *routine.pcode;
    const uint16_t* words = block.code;
    end_ = words + block.codeLength / sizeof(uint16_t);
    for (; words < end_ && count_ < most && isOfBeginning(*words); words = next(words)) {
        if (*words != SM_PUSH_LOCAL_VAR_LV || words[1] < argumentCount) continue;
        List list{words[1], next(words), next(words)};
        while (list.build < end_ && isPushOfConstant(*list.build)) list.build = next(list.build);
        if (isConstant(list) && isOnlyRead(list)) lists_[count_++] = list;
    }
}

const void* Lists::data(const uint16_t* push) const {
    const bool hasData = *push == SM_PUSH_CONST_DOUBLE || *push == SM_PUSH_CONST_STRING;
    return hasData ? frames::constantOf(group_, routine_, opcode::wideOperand(push, 1)) : nullptr;
}

bool Lists::isConstant(const List& list) const {
    const uint16_t* assignment = list.build + 4;
    if (end_ - list.build < 6 || *list.build != SM_BUILD_UNBOUNDED_ARRAYLIST || *assignment != SM_ASSIGN_ARRAY ||
        assignment[1])
        return false;
    const uint16_t type = list.build[1];
    const auto* kind = std::find_if(std::begin(kinds), std::end(kinds), [type](Kind one) { return one.type == type; });
    if (kind == std::end(kinds) || !routine_.names.lookup || list.variable >= routine_.names.lookup->count)
        return false;
    const OB_DATA_NODE& variable = routine_.names.at(list.variable)->cell;
    if (!variable.isArray() || variable.flags & cell_passing || variable.type != type) return false;
    uint32_t count = 0;
    for (const uint16_t* words = list.values; words < list.build; words = next(words), ++count) {
        if (*words != kind->push) return false;
        if (type == type_integer || type == type_long) continue;
        if (!data(words)) return false;
        if (type == type_double) continue;
        words = next(words);
        if (*words != SM_COPY_CONST_STRING || words[1] != 1) return false;
    }
    return count && count == list.build[3];
}

bool Lists::isOnlyRead(const List& list) const {
    for (const uint16_t* words = routine_.pcode->code; words < end_; words = next(words)) {
        const bool mayChange = opcode::mayChangeLocal(*words);
        if ((*words != SM_PUSH_LOCAL_VAR && !mayChange) || words[1] != list.variable || next(words) == list.values)
            continue;
        if (mayChange || !isReading(next(words), end_)) return false;
    }
    return true;
}

uint32_t Lists::size() const {
    uint32_t size = 0;
    for (const List* list = lists_; list < lists_ + count_; ++list) {
        size += arrays::sizeOfLasting(list->build[3]);
        for (const uint16_t* words = list->values; words < list->build; words = next(words))
            if (const void* constant = data(words)) size += sizeOfData(*words, constant);
    }
    return size;
}

char* Lists::write(uint32_t variable, char* memory, OB_DATA_NODE* cell) const {
    const List* list =
        std::find_if(lists_, lists_ + count_, [variable](const List& one) { return one.variable == variable; });
    if (list == lists_ + count_) return nullptr;
    const uint16_t type = list->build[1], flags = list->build[2], count = list->build[3];
    ob_narray* array = arrays::placeLasting(memory, type, flags, count);
    memory += arrays::sizeOfLasting(count);
    uint32_t index = 0;
    for (const uint16_t* words = list->values; words < list->build; words = next(words)) {
        if (*words == SM_COPY_CONST_STRING) continue;
        uint32_t value = *words == SM_PUSH_CONST_INT ? words[1] : opcode::wideOperand(words, 1);
        if (const void* constant = data(words)) {
            value = nearAddress(writeData(*words, constant, memory));
            memory += sizeOfData(*words, constant);
        }
        array->cellAt(index++)->set(value, flags, type);
    }
    cell->set(nearAddress(array), (cell->flags & ~(cell_style | cell_null)) | styleFlags(ptr_style), type);
    return memory;
}
