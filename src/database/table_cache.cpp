// The list of tables in a file, for tools: asking a large database for it takes seconds, and they ask often.
//
// A connection has one file in the folder for temporary files, which is written as a whole after each answer of the
// driver and deleted with the connection. It holds all tables or the system's, and counts for some time. Each record
// begins with its length, so an unfinished one at the end is noticed and left out.

#include <algorithm>
#include <string>

#include "database/catalogue.h"
#include "database/memory.h"
#include "database/request.h"
#include "foundation/files/osfile.h"
#include "foundation/files/settings.h"
#include "foundation/text/storage_text.h"
#include "platform/clock.h"
#include "platform/file.h"
#include "platform/path.h"
#include "platform/within_memory.h"

namespace {

constexpr int32_t usual_lifetime = 1800;   // seconds

struct CachedTable {   // the texts follow: owner, remark, name, each with its NUL
    uint32_t length;
    int32_t value0, value1, columnCount, indexCount, hasNoKeys, value2, hasPrimaryKey, reserved, value3;
    uint32_t ownerLength, remarkLength, nameLength;   // with their NUL; 0 without a remark
};
static_assert(sizeof(CachedTable) == 52);

uint32_t now() {
    return static_cast<uint32_t>((GetTickCount64() + 500) / 1000);
}

std::string recordOf(const DBI_TABLE* table) {
    const std::string owner = table->owner ? table->owner : "", name = table->name ? table->name : "";
    CachedTable record = {};
    record.value0 = table->driverValues[0];
    record.value1 = table->driverValues[1];
    record.value2 = table->driverValues[2];
    record.value3 = table->driverValues[3];
    record.columnCount = static_cast<int32_t>(table->columnCount);
    record.indexCount = static_cast<int32_t>(table->indexCount);
    record.hasNoKeys = table->hasNoKeys;
    record.hasPrimaryKey = table->hasPrimaryKey;
    std::string texts(owner.c_str(), owner.size() + 1);
    record.ownerLength = static_cast<uint32_t>(owner.size() + 1);
    if (table->remark) {
        record.remarkLength = static_cast<uint32_t>(std::strlen(table->remark) + 1);
        texts.append(table->remark, record.remarkLength);
    }
    record.nameLength = static_cast<uint32_t>(name.size() + 1);
    texts.append(name.c_str(), record.nameLength);
    record.length = static_cast<uint32_t>(sizeof record + texts.size());
    return std::string(reinterpret_cast<const char*>(&record), sizeof record) + texts;
}

// The next table of the file; null at its end and where it is damaged.
DBI_TABLE* readTable(DBI_TRANS_BLOCK* block, OS_FILE* file) {
    CachedTable record;
    if (osFileRead(file, &record, sizeof record) != sizeof record) return nullptr;
    const uint64_t lengths = uint64_t{record.ownerLength} + record.remarkLength + record.nameLength;
    if (record.length - sizeof record != lengths || lengths > osFileSize(file)) return nullptr;
    if (!record.ownerLength || !record.nameLength) return nullptr;
    std::string texts(lengths, 0);
    if (osFileRead(file, texts.data(), static_cast<uint32_t>(lengths)) != lengths || texts.back()) return nullptr;
    auto* table = database::newPiece<DBI_TABLE>(block->storage, nullptr);
    if (!table) return nullptr;
    const char* at = texts.c_str();
    table->owner = kzstg_strdup(block->storage, at, nullptr);
    at += record.ownerLength;
    if (record.remarkLength) table->remark = kzstg_strdup(block->storage, at, nullptr);
    at += record.remarkLength;
    table->name = kzstg_strdup(block->storage, at, nullptr);
    table->driverValues[0] = record.value0;
    table->driverValues[1] = record.value1;
    table->driverValues[2] = record.value2;
    table->driverValues[3] = record.value3;
    table->columnCount = static_cast<uint32_t>(record.columnCount);
    table->indexCount = static_cast<uint32_t>(record.indexCount);
    table->hasNoKeys = record.hasNoKeys != 0;
    table->hasPrimaryKey = record.hasPrimaryKey != 0;
    return table;
}

}   // namespace

namespace database {

void beginTableCache(DBI_TRANS_BLOCK* block) {
    auto& cache = block->tableCache;
    cache.lifetime =
        static_cast<uint32_t>(std::max(OS_UtilGetProfInt("database", "TableListCache", usual_lifetime), 0));
    if (!cache.lifetime) return;
    char folder[path_size], path[path_size];
    const uint32_t length = GetTempPathA(sizeof folder, folder);
    if (length && length < sizeof folder && GetTempFileNameA(folder, "dbi", 0, path))
        cache.file = kzstg_strdup(block->storage, path, nullptr);
    if (!cache.file) cache.lifetime = 0;
}

void endTableCache(DBI_TRANS_BLOCK* block) {
    if (!block->tableCache.file) return;
    DeleteFileA(block->tableCache.file);
    kzstg_fee(block->storage, block->tableCache.file);
    block->tableCache = {};
}

bool readTableCache(DBI_TRANS_BLOCK* block, bool systemTables, SH_LIST** out) {
    auto& cache = block->tableCache;
    if (!cache.lifetime || !(systemTables ? cache.holdsSystemTables : cache.holdsAll)) return false;
    if (now() - cache.written >= cache.lifetime) {
        cache.holdsAll = cache.holdsSystemTables = false;
        return false;
    }
    OS_FILE file;
    if (!osFileOpenRead(block->storage, nullptr, &file, cache.file, 0)) return false;
    const bool read = withinMemory(false, [&] {
        *out = shlist_new(block->storage, nullptr);
        while (DBI_TABLE* table = *out ? readTable(block, &file) : nullptr) shlist_insert(*out, table);
        return *out != nullptr;
    });
    osFileClose(&file, 0);
    if (read) succeed(block);
    return read;
}

void writeTableCache(DBI_TRANS_BLOCK* block, bool systemTables, SH_LIST* tables) {
    auto& cache = block->tableCache;
    if (!cache.lifetime) return;
    OS_FILE file;
    if (!osFileOpenNew(block->storage, nullptr, &file, cache.file, 0)) return;
    const bool written = withinMemory(false, [&] {
        for (auto* table : itemsOf<DBI_TABLE>(tables)) {
            const std::string record = recordOf(table);
            const auto length = static_cast<uint32_t>(record.size());
            if (osFileWrite(&file, record.data(), length) != length) return false;
        }
        return true;
    });
    osFileClose(&file, written);
    cache.written = now();
    const bool holdsAny = written && tables && shlist_get_count(tables);
    cache.holdsAll = holdsAny && !systemTables;
    cache.holdsSystemTables = holdsAny && systemTables;
    if (!written) cache.lifetime = 0;
}

}   // namespace database
