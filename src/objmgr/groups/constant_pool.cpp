// Constant pools (constant_pool.h).
//
// Behind the data of a pool that was read stands one more byte, a NUL: so each text in it ends, whatever the file says.

#include "objmgr/groups/constant_pool.h"

#include <algorithm>
#include <cstring>

#include "foundation/marshalling/byte_order.h"
#include "foundation/process/trace.h"
#include "objmgr/groups/constant_order.h"
#include "objmgr/groups/entry_io.h"
#include "objmgr/groups/groups.h"
#include "objmgr/session/session_parts.h"

namespace {

constexpr int32_t trace_stored = 21, trace_pools = 42;
constexpr int32_t text_buckets = 43;
constexpr uint32_t map_growth = 20 * sizeof(OB_CONPOOL_MAP);

struct StoredText {
    uint32_t position;
};

struct Compared {
    OB_CONPOOL* pool = nullptr;
};

// The text index computes its keys from the pool that the session compares in.
class Comparing {
public:
    Comparing(obThis* session, OB_CONPOOL* constants) : session_(session) {
        partOf<Compared>(session).pool = constants;
        if (constants->texts) constants->texts->keyArgument = session;
    }
    ~Comparing() { partOf<Compared>(session_).pool = nullptr; }
    Comparing& operator=(Comparing&&) = delete;

private:
    obThis* session_;
};

bool isText(const void* data, uint32_t length) {
    return length && std::memchr(data, 0, length) == static_cast<const char*>(data) + length - 1;
}

void indexText(obThis* session, OB_CONPOOL* constants, uint32_t position) {
    auto* text = newRecord<StoredText>(session->heap, constants->pool);
    if (!text) return;   // it is stored again next time
    text->position = position;
    SH_HASH* texts = constants->texts;
    if (texts->count > 8u * static_cast<uint32_t>(texts->bucketCount))
        hash_table::addBuckets(texts, texts->bucketCount * 8 + 1);
    if (!shhash_insert(texts, text)) kzstg_fee(session->heap, text);
}

// By whole steps, and by a quarter of what is there, so that a long pool isn't copied for each of its texts.
bool makeRoom(obThis* session, OB_CONPOOL* constants, uint64_t end) {
    if (end < constants->dataCapacity) return true;
    const uint64_t step = std::max(constants->step, 1u);
    const uint64_t missing = std::max<uint64_t>(end - constants->dataCapacity, constants->dataCapacity / 4);
    const uint64_t capacity = constants->dataCapacity + step * (missing / step + 1);
    if (capacity > position_bits) return false;
    void* data = kzstg_realc(session->heap, constants->data, static_cast<uint32_t>(capacity), constants->pool);
    if (!data) return false;
    constants->data = static_cast<uint8_t*>(data);
    constants->dataCapacity = static_cast<uint32_t>(capacity);
    return true;
}

bool makeRoomInMap(obThis* session, OB_CONPOOL* constants) {
    if (constants->mapUsed + sizeof(OB_CONPOOL_MAP) <= constants->mapCapacity) return true;
    const uint32_t capacity = constants->mapCapacity + std::max(map_growth, constants->mapCapacity / 32 * 8);
    void* map = kzstg_realc(session->heap, constants->map, capacity, constants->pool);
    if (!map) return false;
    constants->map = static_cast<OB_CONPOOL_MAP*>(map);
    constants->mapCapacity = capacity;
    return true;
}

// ---- reading

OB_CONPOOL* newPool(obThis* session, uint32_t step, STG_POOL* pool) {
    auto* constants = newRecord<OB_CONPOOL>(session->heap, pool);
    if (!constants) return nullptr;
    constants->step = step;
    constants->pool = pool;
    return constants;
}

bool readData(obThis* session, EntryReader& reader, OB_CONPOOL* constants, uint32_t length) {
    if (reader.failed() || length > reader.left() || length > position_bits) return false;
    constants->dataUsed = constants->dataCapacity = length;
    if (length == 0) return true;
    constants->data = static_cast<uint8_t*>(kzstg_alc(session->heap, length + 1, constants->pool));
    if (!constants->data) return false;
    constants->data[length] = 0;
    return reader.read(constants->data, length);
}

bool isMapSound(const OB_CONPOOL* constants) {
    const OB_CONPOOL_MAP* begin = constants->map;
    const OB_CONPOOL_MAP* end = begin + constants->mapUsed / sizeof(OB_CONPOOL_MAP);
    return std::all_of(begin, end, [&](const OB_CONPOOL_MAP& entry) { return entry.position <= constants->dataUsed; });
}

OB_CONPOOL* readCurrent(obThis* session, uint32_t step, STG_POOL* pool) {
    EntryReader reader(session, io_constants);
    const auto dataLength = reader.read<uint32_t>();
    const auto mapLength = reader.read<uint32_t>();
    OB_CONPOOL* constants = newPool(session, step, pool);
    if (!constants || mapLength % sizeof(OB_CONPOOL_MAP) || !readData(session, reader, constants, dataLength))
        return nullptr;
    constants->map = reader.readArray<OB_CONPOOL_MAP>(mapLength / sizeof(OB_CONPOOL_MAP), pool);
    constants->mapUsed = constants->mapCapacity = mapLength;
    return reader.failed() ? nullptr : constants;
}

}   // namespace

OB_CONPOOL* comparedPool(obThis* session) {
    return partOf<Compared>(session).pool;
}

void* obconpool_stringvalue_hash(void* record, void* session) {
    const OB_CONPOOL* constants = comparedPool(static_cast<obThis*>(session));
    return constants->at<char>(static_cast<StoredText*>(record)->position);
}

int32_t obconpool_stringvalue_del(void* record, void* session) {
    kzstg_fee(static_cast<obThis*>(session)->heap, record);
    return 1;
}

OB_CONPOOL* ob_init_conpool(obThis* session, uint32_t step, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_pools, "ob_init_conpool");
    OB_CONPOOL* constants = newPool(session, step, pool);
    if (!constants) return nullptr;
    constants->texts = shhash_new_arg(text_buckets, obconpool_stringvalue_hash, 0, 0, session->heap, pool, session);
    const char blanks[] = "       ";
    ob_add_const_data(session, constants, blanks, constant_text, 1, sizeof blanks);
    if (constants->dataUsed) return constants;
    ob_del_conpool(session, constants);
    return nullptr;
}

void ob_del_conpool(obThis* session, OB_CONPOOL* constants) {
    TraceBlock trace(session->trace_ctx, trace_pools, "ob_del_conpool");
    if (!constants) return;
    if (constants->texts) shhash_traversal(constants->texts, session, obconpool_stringvalue_del);
    shhash_delete(constants->texts);
    kzstg_fee(session->heap, constants->data);
    kzstg_fee(session->heap, constants->map);
    kzstg_fee(session->heap, constants);
}

uint32_t ob_add_const_data(obThis* session, OB_CONPOOL* constants, const void* data, uint16_t type, uint16_t count,
                           uint32_t length) {
    TraceBlock trace(session->trace_ctx, trace_pools, "ob_add_const_data");
    Comparing comparing(session, constants);
    const bool isIndexed = type == constant_text && constants->texts && isText(data, length);
    if (isIndexed)
        if (auto* known = static_cast<StoredText*>(shhash_search_unique(constants->texts, data)))
            return known->position;

    const uint32_t align = constantAlignment(type);
    uint64_t position = (uint64_t{constants->dataUsed} + align - 1) / align * align;
    if (position == no_position) ++position;   // which means that there is none

    // The pool moves when it grows, and what is added may lie in it.
    const uint8_t* source = static_cast<const uint8_t*>(data);
    const bool isOwn = constants->data && source >= constants->data && source < constants->data + constants->dataUsed;
    const size_t place = isOwn ? static_cast<size_t>(source - constants->data) : 0;
    if (type != constant_text && !makeRoomInMap(session, constants)) return no_position;
    if (!makeRoom(session, constants, position + length)) return no_position;
    if (isOwn) source = constants->data + place;

    std::memset(constants->data + constants->dataUsed, 0, position - constants->dataUsed);
    if (length) std::memcpy(constants->data + position, source, length);
    constants->dataUsed = static_cast<uint32_t>(position + length);
    if (type != constant_text) {
        constants->map[constants->mapUsed / sizeof(OB_CONPOOL_MAP)] = {static_cast<uint32_t>(position), type, count};
        constants->mapUsed += sizeof(OB_CONPOOL_MAP);
    } else if (isIndexed) {
        indexText(session, constants, static_cast<uint32_t>(position));
    }
    return static_cast<uint32_t>(position);
}

// ---- stored form

int32_t ob_const_write(obThis* session, OB_CONPOOL* constants) {
    TraceBlock trace(session->trace_ctx, trace_stored, "ob_const_write");
    const bool isConverted = !shGetFlipDataNative();
    if (isConverted) convertConstants(constants, true);
    const uint32_t header[] = {constants->dataUsed, constants->mapUsed};
    int32_t status = ob_write(session, header, sizeof header);
    if (!status) status = ob_write(session, constants->data, constants->dataUsed);
    if (!status) status = ob_write(session, constants->map, constants->mapUsed);
    if (isConverted) convertConstants(constants, false);
    return status;
}

OB_CONPOOL* ob_const_read(obThis* session, uint32_t step, STG_POOL* pool, int32_t convert) {
    TraceBlock trace(session->trace_ctx, trace_stored, "ob_const_read");
    OB_CONPOOL* constants = readCurrent(session, step, pool);
    if (!constants || !isMapSound(constants)) return nullptr;
    if (convert && !shGetFlipDataNative()) convertConstants(constants, false);
    return constants;
}

OB_CONPOOL* ob_const_read_chg(obThis* session, uint32_t step, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_stored, "ob_const_read_chg");
    OB_CONPOOL* constants = readCurrent(session, step, pool);
    if (!constants) return nullptr;
    struct __attribute__((packed)) OldMap {
        uint16_t type;
        uint32_t position;
        uint16_t count;
    };
    for (uint32_t i = 0; i < constants->mapUsed / sizeof(OB_CONPOOL_MAP); ++i) {
        const auto old = __builtin_bit_cast(OldMap, constants->map[i]);
        constants->map[i] = {old.position, old.type, old.count};
    }
    if (!isMapSound(constants)) return nullptr;
    if (!shGetFlipDataNative()) convertConstants(constants, false);
    return constants;
}

OB_CONPOOL* ob_old_const_read(obThis* session, uint32_t step, STG_POOL* pool) {
    TraceBlock trace(session->trace_ctx, trace_stored, "ob_old_const_read");
    EntryReader reader(session, io_constants);
    const auto length = reader.read<uint32_t>();
    OB_CONPOOL* constants = newPool(session, step, pool);
    return constants && readData(session, reader, constants, length) ? constants : nullptr;
}

// ---- constants of running code

uint32_t ob_set_const(obThis* session, OB_GROUP* group, const void* data, uint16_t type, uint16_t count,
                      uint32_t length) {
    TraceBlock trace(session->trace_ctx, trace_pools, "ob_set_const");
    const bool isLocal = session->current_routine != nullptr;
    OB_CONPOOL* constants = isLocal ? session->current_routine->constants : group->constants;
    const uint32_t position = ob_add_const_data(session, constants, data, type, count, length);
    return isLocal || position == no_position ? position : position | position_in_group;
}

void* ob_get_const(obThis* session, OB_GROUP* group, uint32_t reference) {
    const OB_CONPOOL* constants = nullptr;
    if (reference & position_in_group)
        constants = group ? group->constants : nullptr;
    else if (session->current_routine)
        constants = session->current_routine->constants;
    return constants && (reference & position_bits) < constants->dataUsed ? constants->at<void>(reference) : nullptr;
}

void* ob_get_conpool_data(obThis* session, uint16_t groupId, uint32_t reference) {
    return ob_get_const(session, groupOf(session, groupId), reference);
}
