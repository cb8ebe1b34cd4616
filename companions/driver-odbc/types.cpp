#include "types.h"

#include <map>
#include <mutex>

#include "database/memory.h"

namespace odbc {

namespace {

constexpr int32_t first_id = 1000;   // apart from the numbers that ODBC gives to types

struct TypeList {
    explicit TypeList(const Database& database) {
        STG_CONTEXT* storage = kzstg_begin(0);
        list = database::newList(storage);
        int32_t id = first_id;
        for (const ColumnType& type : database.types) {
            auto* entry = database::piece<DBI_TYPE>(storage);
            std::snprintf(entry->name, sizeof entry->name, "%s", type.name);
            entry->databaseType = id++;
            entry->type = type.type;
            entry->hasLength = type.hasLength;
            entry->hasScale = type.hasScale;
            shlist_insert(list, entry);
        }
    }
    SH_LIST* list;
};

}   // namespace

SH_LIST* typesOf(const Database& database) {
    static std::mutex lock;
    static std::map<const Database*, TypeList> lists;
    const std::lock_guard locked(lock);
    return lists.try_emplace(&database, database).first->second.list;
}

std::string typeText(const Database& database, const DBI_COLUMN& column) {
    const DBI_TYPE* chosen = nullptr;
    for (auto* type : itemsOf<DBI_TYPE>(typesOf(database)))
        if (type->databaseType == column.databaseType || (!chosen && type->type == column.type)) chosen = type;
    if (!chosen) refuse("A column's type is unknown: " + std::string(column.name));
    const ColumnType* type = &database.types[static_cast<size_t>(chosen->databaseType - first_id)];
    if (type->mostDigits && column.length > type->mostDigits) ++type;
    std::string text = type->name;
    if (type->hasLength && column.length > 0) {
        text += "(" + std::to_string(column.length);
        if (type->hasScale) text += "," + std::to_string(column.scale);
        text += ")";
    }
    return text;
}

}   // namespace odbc
