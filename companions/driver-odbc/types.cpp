#include "types.h"

#include <cstring>
#include <span>

namespace odbc {

namespace {

struct Type {
    const char* name;
    DBI_TYPE_CODE type;
    bool hasLength = false, hasScale = false;
};

// The first of a kind is the one that new columns get.
constexpr Type sqlite_types[] = {
    {"varchar", dbi_varchar, true},
    {"char", dbi_char, true},
    {"text", dbi_string},
    {"integer", dbi_long},
    {"smallint", dbi_short},
    {"decimal_text", dbi_decimal, true, true},   // as text: a number would keep 15 digits
    {"double precision", dbi_double},
    {"real", dbi_real},
    {"date", dbi_date},
    {"time", dbi_time},
    {"timestamp", dbi_datetime},
    {"blob", dbi_blob},
    {"boolean", dbi_bit},
};
constexpr Type server_types[] = {
    {"varchar", dbi_varchar, true},
    {"char", dbi_char, true},
    {"text", dbi_string},
    {"integer", dbi_long},
    {"smallint", dbi_short},
    {"bigint", dbi_ulong},
    {"decimal", dbi_decimal, true, true},
    {"double precision", dbi_double},
    {"real", dbi_real},
    {"date", dbi_date},
    {"time", dbi_time},
    {"timestamp", dbi_datetime},
    {"bytea", dbi_blob},
    {"boolean", dbi_bit},
};

constexpr int32_t first_id = 1000;   // apart from the numbers that ODBC gives to types

struct TypeList {
    explicit TypeList(std::span<const Type> types) {
        STG_CONTEXT* storage = kzstg_begin(0);
        list = shlist_new(storage, nullptr);
        int32_t id = first_id;
        for (const Type& type : types) {
            auto* entry = static_cast<DBI_TYPE*>(kzstg_alc(storage, sizeof(DBI_TYPE), nullptr));
            if (!entry) throw std::bad_alloc();
            *entry = {};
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

SH_LIST* typesOf(Connection& connection) {
    static const TypeList sqlite{sqlite_types}, server{server_types};
    return connection.isSqlite() ? sqlite.list : server.list;
}

std::string typeText(Connection& connection, const DBI_COLUMN& column) {
    const DBI_TYPE* chosen = nullptr;
    for (auto* type : itemsOf<DBI_TYPE>(typesOf(connection)))
        if (type->databaseType == column.databaseType || (!chosen && type->type == column.type)) chosen = type;
    if (!chosen) refuse("A column's type is unknown: " + std::string(column.name));
    std::string text = chosen->name;
    if (chosen->hasLength && column.length > 0) {
        text += "(" + std::to_string(column.length);
        if (chosen->hasScale) text += "," + std::to_string(column.scale);
        text += ")";
    }
    return text;
}

}   // namespace odbc
