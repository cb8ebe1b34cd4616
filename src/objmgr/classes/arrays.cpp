// Arrays (arrays.h): the growing store of items, and the two kinds of arrays.
//
// Memory for new items is only cleared when they come into use: a large block costs nothing until it is needed.

#include "objmgr/classes/arrays.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "foundation/memory/heap/pool.h"
#include "foundation/process/trace.h"
#include "objmgr/session/session.h"
#include "objmgr/values/types.h"
#include "objmgr/values/values.h"

namespace {

constexpr uint16_t items_in_block = 7;   // of the first block

// A block of a growing array: its items by their numbers, and their memory.
struct Block {
    uint32_t first, end;   // numbers, counted from 1
    uint64_t length;       // in bytes

    uint32_t pieces;   // where the data of the items begins

    Block(const ob_dynarray* array, uint32_t number) {
        const uint32_t bits = std::max<uint32_t>(ob_dynarray::highestBit(number) + 1, array->firstBits);
        first = bits == array->firstBits ? 1 : 1u << (bits - 1);
        end = static_cast<uint32_t>((uint64_t{1} << bits) - 1) + 1;
        pieces = (end - first) * array->itemSize;
        length = uint64_t{end - first} * (array->itemSize + array->pieceSize);
    }
};

void setBlock(ob_dynarray* array, const Block& block, const void* memory) {
    const uint32_t origin = nearAddress(memory) - block.first * array->itemSize;
    for (uint32_t bit = ob_dynarray::highestBit(block.first); bit <= ob_dynarray::highestBit(block.end - 1); ++bit)
        array->origins[bit] = origin;
}

// Blocks behind so many items.
void freeBlocksAfter(ob_dynarray* array, uint32_t room) {
    while (array->room > room) {
        const Block last(array, array->room);
        kzstg_fee(array->session->heap, array->at(last.first - 1));
        array->room = last.first - 1;
    }
}

// ---- data in the array's own memory

constexpr SH_DEC zero = {.flags = 0, .scale = 2, .words = {}, .unused = 0};   // as `ZeroDecimal` gives it

uint32_t dataSizeOf(uint16_t type) {
    return type == type_double ? sizeof(double) : type == type_decimal ? sizeof zero : 0;
}
uint8_t pieceSizeOf(uint16_t type, uint16_t itemSize, uint16_t flags, const OB_ARRAY_INIT* init) {
    const uint32_t size = dataSizeOf(type);
    constexpr uint16_t other = cell_array | cell_passing | cell_null | cell_style;
    if (!size || itemSize != sizeof(OB_DATA_NODE) || init != ob_array_item_init_callback ||
        (flags & other) != styleFlags(ptr_style))
        return 0;
    return static_cast<uint8_t>(heap::cell_header_size + size);
}

char* pieceAt(ob_narray* array, uint32_t index) {
    if (array->isBounded()) return reinterpret_cast<char*>(array->cells() + array->count) + index * array->pieceSize;
    const ob_dynarray* items = array->growing();
    const Block block(items, index + 1);
    return static_cast<char*>(items->at(block.first - 1)) + block.pieces + (index + 1 - block.first) * items->pieceSize;
}

void beginItems(obThis* session, ob_narray* array, uint32_t first, uint32_t count) {
    for (; first < count; ++first)
        putInPiece(session, array, first, static_cast<uint16_t>(array->flags & ~cell_produced),
                   array->type.handle == type_double ? static_cast<const void*>(zero.words) : &zero);
}

// ---- growing

// The memory of new items, which may have been used before.
void clearItems(ob_dynarray* array, uint32_t first, uint32_t count) {
    while (first < count) {
        const uint32_t next = std::min(count, Block(array, first + 1).end - 1);
        std::memset(array->at(first), 0, uint64_t{next - first} * array->itemSize);
        first = next;
    }
}

// To that many items, or none more.
bool extend(obThis* session, ob_dynarray* array, uint32_t count, bool initialise) {
    if (count <= array->used) return true;
    if (!array->session) return false;   // in memory that isn't its own
    const uint32_t room = array->room;
    while (array->room < count) {
        const Block next(array, array->room + 1);
        void* memory = next.length > INT32_MAX
                           ? nullptr
                           : kzstg_alc(array->session->heap, static_cast<uint32_t>(next.length), array->pool);
        if (!memory) {
            freeBlocksAfter(array, room);
            return false;
        }
        setBlock(array, next, memory);
        array->room = next.end - 1;
    }
    const uint32_t first = std::exchange(array->used, count);
    if (initialise && array->beginsPlain) {
        for (uint32_t i = first; i < count; ++i) std::memcpy(array->at(i), &array->plainItem, sizeof array->plainItem);
        return true;
    }
    if (initialise && array->pieceSize) {
        beginItems(session, static_cast<ob_narray*>(array->initData), first, count);
        return true;
    }
    clearItems(array, first, count);
    if (initialise && array->init)
        for (uint32_t i = first; i < count && array->init(session, array, array->at(i)); ++i) {
        }
    return true;
}

// An unbounded array, with its store.
struct GrowingArray {
    ob_narray array;
    ob_dynarray items;
};

// An unbounded array's own `init` gets the array, not its store.
int32_t initialiseItem(obThis* session, ob_dynarray* items, void* item) {
    auto* array = static_cast<ob_narray*>(items->initData);
    return array->init(session, array, item);
}

ob_dynarray* extraOf(const ob_narray* array) {
    return static_cast<ob_dynarray*>(array->extra.get());
}

ob_narray header(ob_group_class_id type, OB_ARRAY_KIND kind, uint16_t flags, uint32_t count, uint16_t itemSize,
                 uint16_t dimensions, int32_t holdsCells, OB_ARRAY_INIT* init) {
    return {type, kind, flags, count, itemSize, dimensions, init, nullptr, nullptr, static_cast<uint16_t>(holdsCells),
            0,    0};
}

template <class Visit>
void forEachCell(ob_narray* array, Visit visit) {
    const uint32_t count = array->itemCount();
    for (uint32_t i = 0; i < count; ++i) visit(array->cellAt(i));
}

}   // namespace

// ---- the growing store

namespace {

// `array` is all zeros.
void begin(obThis* session, ob_dynarray* array, STG_POOL* pool, uint16_t itemSize, uint16_t blockSize,
           int32_t (*init)(obThis*, ob_dynarray*, void*), void* initData) {
    array->session = session;
    array->pool = pool;
    array->itemSize = itemSize;
    array->firstBits = static_cast<uint8_t>(ob_dynarray::highestBit(std::max<uint32_t>(blockSize, 1)) + 1);
    array->init = init;
    array->initData = initData;
}

}   // namespace

ob_dynarray* ob_dynarray_create(obThis* session, STG_POOL* pool, uint16_t itemSize, uint16_t blockSize,
                                int32_t (*init)(obThis*, ob_dynarray*, void*), void* initData) {
    auto* array = newRecord<ob_dynarray>(session->heap, pool);
    if (array) begin(session, array, pool, itemSize, blockSize, init, initData);
    return array;
}

void ob_dynarray_clear(obThis*, ob_dynarray* array) {
    freeBlocksAfter(array, 0);
    array->used = 0;
}

void ob_dynarray_free(obThis* session, ob_dynarray* array) {
    if (!array) return;
    ob_dynarray_clear(session, array);
    kzstg_fee(array->session->heap, array);
}

void* ob_dynarray_index(obThis* session, ob_dynarray* array, uint32_t index, int32_t extends) {
    if (index >= array->used && (!extends || index == UINT32_MAX || !extend(session, array, index + 1, true)))
        return nullptr;
    return array->at(index);
}

void ob_dynarray_grow(obThis* session, ob_dynarray* array, uint32_t count, int32_t initialise) {
    extend(session, array, count, initialise);
}

int32_t ob_dynarray_copy(obThis* session, ob_dynarray* target, const ob_dynarray* source) {
    if (target->itemSize != source->itemSize || target->firstBits != source->firstBits) return 0;
    if (!extend(session, target, source->used, false)) return 0;
    for (uint32_t first = 0; first < source->used;) {
        const uint32_t next = std::min(source->used, Block(source, first + 1).end - 1);
        std::memcpy(target->at(first), source->at(first), uint64_t{next - first} * source->itemSize);
        first = next;
    }
    return 1;
}

void ob_dynarray_dump(obThis*, const ob_dynarray* array, const char* title) {
    TRACE(0, "Dumping dynamic array %lX: %s\n", array, title);
    TRACE(0, "     alloc_obthis : %lX\n", array->session);
    TRACE(0, "     alloc_subpool: %ld\n", array->pool);
    TRACE(0, "     elementSize  : %ld\n", array->itemSize);
    TRACE(0, "     usedSize     : %ld\n", array->used);
    for (uint32_t number = 1; number <= array->room; number = Block(array, number).end)
        TRACE(0, "         Block        : %lX\n", array->at(number - 1));
}

// ---- arrays

ob_narray* ob_narray_create_static(obThis* session, STG_POOL* pool, uint32_t count, ob_group_class_id type,
                                   uint16_t itemSize, uint16_t dimensions, const OB_ARRAY_DIM* bounds, uint16_t flags,
                                   int32_t extra, int32_t holdsCells, OB_ARRAY_INIT* init) {
    const uint32_t boundsSize = dimensions * static_cast<uint32_t>(sizeof(OB_ARRAY_DIM));
    const uint64_t itemsSize = uint64_t{count} * itemSize;
    const uint8_t pieceSize = extra ? uint8_t{0} : pieceSizeOf(type.handle, itemSize, flags, init);
    const uint64_t length =
        sizeof(ob_narray) + boundsSize + itemsSize + uint64_t{count} * (extra ? 4 : uint32_t{pieceSize});
    void* block = length > INT32_MAX ? nullptr : kzstg_alc(session->heap, static_cast<uint32_t>(length), pool);
    if (!block) return nullptr;
    std::memset(block, 0, length);
    auto* array = static_cast<ob_narray*>(block);
    *array = header(type, array_bounded, flags, count, itemSize, dimensions, holdsCells, init);
    if (boundsSize) std::memcpy(array->bounds(), bounds, boundsSize);
    char* items = reinterpret_cast<char*>(array->bounds() + dimensions);
    array->items = items;
    if (extra) array->extra = items + itemsSize;
    array->pieceSize = pieceSize;
    if (pieceSize) {
        beginItems(session, array, 0, count);
        return array;
    }
    for (uint32_t i = 0; init && i < count && init(session, array, items + uint64_t{i} * itemSize); ++i) {
    }
    return array;
}

ob_narray* ob_narray_create_dynamic(obThis* session, STG_POOL* pool, ob_group_class_id type, uint16_t itemSize,
                                    uint16_t flags, int32_t extra, int32_t holdsCells, OB_ARRAY_INIT* init) {
    auto* whole = newRecord<GrowingArray>(session->heap, pool);
    if (!whole) return nullptr;
    ob_narray* array = &whole->array;
    *array = header(type, array_unbounded, flags, 0, itemSize, 1, holdsCells, init);
    begin(session, &whole->items, pool, itemSize, items_in_block, init ? initialiseItem : nullptr, array);
    array->items = &whole->items;
    if (extra) array->extra = ob_dynarray_create(session, pool, itemSize, items_in_block, nullptr, nullptr);
    if (init == ob_array_item_init_callback && isPlainNumber(type.handle)) {
        OB_DATA_NODE item;
        init(session, array, &item);
        std::memcpy(&array->growing()->plainItem, &item, sizeof item);
        array->growing()->beginsPlain = true;
    }
    array->pieceSize = extra ? uint8_t{0} : pieceSizeOf(type.handle, itemSize, flags, init);
    whole->items.pieceSize = array->pieceSize;
    if (array->extra || !extra) return array;
    ob_narray_free(session, array);
    return nullptr;
}

ob_narray* ob_narray_duplicate(obThis* session, STG_POOL* pool, const ob_narray* source) {
    auto* array = const_cast<ob_narray*>(source);
    if (array->isBounded()) {
        ob_narray* copy = ob_narray_create_static(
            session, pool, array->count, array->type, array->itemSize, array->dimensions, array->bounds(), array->flags,
            array->extra != nullptr, array->holdsCells, array->pieceSize ? array->init.get() : nullptr);
        if (!copy) return nullptr;
        copy->init = array->init;
        copy->isMixed = array->isMixed;
        const size_t itemsSize = size_t{array->count} * array->itemSize;
        if (itemsSize) std::memcpy(copy->items.get(), array->items.get(), itemsSize);
        if (array->extra) std::memcpy(copy->extra.get(), array->extra.get(), size_t{array->count} * 4);
        return copy;
    }
    if (array->kind != array_unbounded) return nullptr;
    ob_narray* copy = ob_narray_create_dynamic(session, pool, array->type, array->itemSize, array->flags,
                                               array->extra != nullptr, array->holdsCells, array->init);
    if (copy) copy->isMixed = array->isMixed;
    if (copy && ob_dynarray_copy(session, copy->growing(), array->growing()) &&
        (!array->extra || ob_dynarray_copy(session, extraOf(copy), extraOf(array))))
        return copy;
    if (copy) ob_narray_free(session, copy);
    return nullptr;
}

bool arrays::haveSameBounds(ob_narray& one, ob_narray& other) {
    auto areEqual = [](const OB_ARRAY_DIM& a, const OB_ARRAY_DIM& b) {
        return a.lower == b.lower && a.upper == b.upper;
    };
    return one.isBounded() && other.isBounded() && one.count == other.count && one.dimensions == other.dimensions &&
           std::equal(one.bounds(), one.bounds() + one.dimensions, other.bounds(), areEqual);
}

bool arrays::putInPiece(obThis* session, ob_narray* array, uint32_t index, uint16_t flags, const void* data) {
    if (!array->pieceSize) return false;
    const uint32_t size = dataSizeOf(array->type.handle);
    void* piece =
        heap::describePiece(pieceAt(array, index), heap::smallClassOf(size), session->lvalue_pool->heap->heapPool);
    array->cellAt(index)->set(nearAddress(std::memcpy(piece, data, size)), flags, array->type.handle);
    return true;
}

void ob_narray_clear(obThis* session, ob_narray* array) {
    if (array->isBounded()) return;
    ob_dynarray_clear(session, array->growing());
    if (array->extra) ob_dynarray_clear(session, extraOf(array));
}

void ob_narray_free(obThis* session, ob_narray* array) {
    if (!array) return;
    if (!array->isBounded()) {
        ob_dynarray_clear(session, array->growing());   // which lies in the same block
        ob_dynarray_free(session, extraOf(array));
    }
    kzstg_fee(session->heap, array);
}

uint32_t arrays::elementCount(uint16_t dimensions, const OB_ARRAY_DIM* bounds) {
    uint64_t count = 1;
    for (uint16_t i = 0; i < dimensions; ++i) {
        const int64_t extent = int64_t{bounds[i].upper} - bounds[i].lower + 1;
        count = std::min<uint64_t>(count * static_cast<uint64_t>(std::max<int64_t>(extent, 0)), UINT32_MAX);
    }
    return static_cast<uint32_t>(count);
}

uint32_t ob_narray_element_count(obThis*, const ob_narray* array) {
    return elementCount(array->dimensions, const_cast<ob_narray*>(array)->bounds());
}

namespace {

struct KeptArray {
    ob_narray* array;
    uint32_t references;
    bool isFreed;
};
thread_local std::vector<KeptArray> kept_arrays;   // a few at most: those of the calls that are running

std::vector<KeptArray>::iterator findKept(const ob_narray* array) {
    return std::find_if(kept_arrays.begin(), kept_arrays.end(),
                        [array](const KeptArray& kept) { return kept.array == array; });
}

}   // namespace

bool arrays::ob_narray_keep(ob_narray* array) {
    if (auto kept = findKept(array); kept != kept_arrays.end()) {
        ++kept->references;
        return true;
    }
    return withinMemory(false, [&] {
        kept_arrays.push_back({array, 1, false});
        return true;
    });
}

bool arrays::isKept(const ob_narray* array) {
    return findKept(array) != kept_arrays.end();
}

void arrays::ob_narray_give_back(obThis* session, ob_narray* array) {
    const auto kept = findKept(array);
    if (kept == kept_arrays.end() || --kept->references) return;
    const bool isFreed = kept->isFreed;
    kept_arrays.erase(kept);
    if (isFreed) ob_narray_free_with_values(session, array);
}

uint32_t arrays::sizeOfLasting(uint32_t count) {
    return static_cast<uint32_t>(sizeof(ob_narray) + sizeof(ob_dynarray) + count * sizeof(OB_DATA_NODE));
}

ob_narray* arrays::placeLasting(void* memory, uint16_t type, uint16_t flags, uint32_t count) {
    constexpr uint16_t size = sizeof(OB_DATA_NODE);
    auto* array = new (memory)
        ob_narray(header({no_group, type}, array_unbounded, flags, 0, size, 1, 1, ob_array_item_init_callback));
    auto* items = new (array + 1) ob_dynarray{};
    array->items = items;
    items->itemSize = size;
    items->firstBits = static_cast<uint8_t>(ob_dynarray::highestBit(items_in_block) + 1);
    items->used = items->room = count;
    std::fill(std::begin(items->origins), std::end(items->origins), nearAddress(items + 1) - size);
    return array;
}

void ob_narray_free_with_values(obThis* session, ob_narray* array) {
    if (!array || isLasting(array)) return;
    if (auto kept = findKept(array); kept != kept_arrays.end()) {
        kept->isFreed = true;
        return;
    }
    if (array->flags && (array->isMixed || !isPlainNumber(array->type.handle)))
        forEachCell(array, [&](OB_DATA_NODE* cell) {
            if (ot_type_loc(session, cell) == 1) ot_free_out_node(session, cell);
        });
    ob_narray_free(session, array);
}

void ob_narray_reset_values(obThis* session, ob_narray* array, int32_t clear) {
    forEachCell(array, [&](OB_DATA_NODE* cell) {
        if (ot_type_loc(session, cell) == 1) ot_free_out_node(session, cell);
        ot_init_data_node(session, cell, cell->type, cell->flags);
    });
    if (clear) ob_narray_clear(session, array);
}

// ---- places

uint32_t ob_get_array_len(obThis*, const OB_ARRAY_DEF* definition) {
    return definition->isBounded()
               ? elementCount(definition->dimensions(), const_cast<OB_ARRAY_DEF*>(definition)->bounds())
               : 0;
}

uint32_t ob_array_calc_index(obThis*, uint16_t dimensions, const OB_ARRAY_DIM* bounds, const int32_t* subscripts) {
    uint32_t index = 0, stride = 1;   // in 32 bits that wrap: whoever calls has checked the subscripts
    for (uint16_t i = 0; i < dimensions; ++i) {
        index += (static_cast<uint32_t>(subscripts[i]) - static_cast<uint32_t>(bounds[i].lower)) * stride;
        stride *= static_cast<uint32_t>(bounds[i].upper) - static_cast<uint32_t>(bounds[i].lower) + 1;
    }
    return index;
}

uint32_t ob_array_calc_index_from_bounds(obThis* session, const ob_narray* source, const int32_t* subscripts) {
    auto* array = const_cast<ob_narray*>(source);
    if (array->isBounded()) return ob_array_calc_index(session, array->dimensions, array->bounds(), subscripts);
    const OB_ARRAY_DIM growing = {1, static_cast<int32_t>(array->growing()->used)};
    return ob_array_calc_index(session, 1, &growing, subscripts);
}
