#include "engine/loop/constant_lists.h"

#include <cstring>

#include "engine/loop/frame_layout.h"
#include "engine/loop/opcodes.h"
#include "foundation/memory/heap/block.h"
#include "objmgr/classes/arrays.h"
#include "objmgr/groups/groups.h"

using namespace constant_lists;

namespace {

const uint16_t* behind(const uint16_t* words) {
    return words + 1 + opcode::operand_words[*words];
}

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
    for (; words<end&& * words> SM_JUMP; words = behind(words)) {
        const int32_t change = opcode::changeOfDepth(words);
        if (depth == 1 && change <= 0) return *words == SM_UPPERBOUND && words[1] == 1;
        if (depth + change <= 1) return depth == 2 && *words == SM_INDEX_ERR_CHK;
        depth += change;
    }
    return false;
}

// A text has the header of a block that lies in another one, so that nobody holds or frees it.
uint32_t sizeOfText(const char* text) {
    constexpr uint32_t unit = alignof(ob_dynarray);
    return (static_cast<uint32_t>(sizeof(heap::Block) + std::strlen(text)) + unit) / unit * unit;
}
char* writeText(const char* text, char* memory) {
    auto* block = new (memory) heap::Block{};
    block->word = heap::is_lasting;
    std::strcpy(static_cast<char*>(block->user()), text);
    return static_cast<char*>(block->user());
}

}   // namespace

Lists::Lists(const OB_GROUP& group, const ob_routine& routine, uint32_t argumentCount)
    : group_(group), routine_(routine) {
    const ob_pcode_blk& block = *routine.pcode;
    const uint16_t* words = block.code;
    end_ = words + block.codeLength / sizeof(uint16_t);
    for (; words < end_ && count_ < most && isOfBeginning(*words); words = behind(words)) {
        if (*words != SM_PUSH_LOCAL_VAR_LV || words[1] < argumentCount) continue;
        List list{words[1], behind(words), behind(words)};
        while (list.build < end_ && isPushOfConstant(*list.build)) list.build = behind(list.build);
        if (isConstant(list) && isOnlyRead(list)) lists_[count_++] = list;
    }
}

const char* Lists::text(const uint16_t* push) const {
    return static_cast<const char*>(frames::constantOf(group_, routine_, opcode::wideOperand(push, 1)));
}

// Of numbers or texts that need no conversion.
bool Lists::isConstant(const List& list) const {
    const uint16_t* assignment = list.build + 4;
    if (end_ - list.build < 6 || *list.build != SM_BUILD_UNBOUNDED_ARRAYLIST || *assignment != SM_ASSIGN_ARRAY ||
        assignment[1])
        return false;
    const uint16_t type = list.build[1];
    if ((type != type_long && type != type_string) || !routine_.names.lookup) return false;
    if (list.variable >= routine_.names.lookup->count) return false;
    const OB_DATA_NODE& variable = routine_.names.at(list.variable)->cell;
    if (!variable.isArray() || variable.flags & cell_passing || variable.type != type) return false;
    uint32_t count = 0;
    for (const uint16_t* words = list.values; words < list.build; words = behind(words), ++count) {
        if (type == type_long && *words == SM_PUSH_CONST_LONG) continue;
        if (type != type_string || *words != SM_PUSH_CONST_STRING || !text(words)) return false;
        words = behind(words);
        if (*words != SM_COPY_CONST_STRING || words[1] != 1) return false;
    }
    return count && count == list.build[3];
}

bool Lists::isOnlyRead(const List& list) const {
    for (const uint16_t* words = routine_.pcode->code; words < end_; words = behind(words)) {
        const bool isPush = *words == SM_PUSH_LOCAL_VAR, isPlace = *words == SM_PUSH_LOCAL_VAR_LV ||
                                                                   *words == SM_PUSH_LOCAL_VAR_RP ||
                                                                   *words == SM_PUSH_LOCAL_VAR_ANY;
        if ((!isPush && !isPlace) || words[1] != list.variable || behind(words) == list.values) continue;
        if (isPlace || !isReading(behind(words), end_)) return false;
    }
    return true;
}

uint32_t Lists::size() const {
    uint32_t size = 0;
    for (const List* list = lists_; list < lists_ + count_; ++list) {
        size += arrays::sizeOfLasting(list->build[3]);
        for (const uint16_t* words = list->values; words < list->build; words = behind(words))
            if (*words == SM_PUSH_CONST_STRING) size += sizeOfText(text(words));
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
    for (const uint16_t* words = list->values; words < list->build; words = behind(words)) {
        if (*words == SM_PUSH_CONST_LONG) {
            array->cellAt(index++)->set(opcode::wideOperand(words, 1), flags, type);
        } else if (*words == SM_PUSH_CONST_STRING) {
            array->cellAt(index++)->set(nearAddress(writeText(text(words), memory)), flags, type);
            memory += sizeOfText(text(words));
        }
    }
    cell->set(nearAddress(array), (cell->flags & ~(cell_style | cell_null)) | styleFlags(ptr_style), type);
    return memory;
}
