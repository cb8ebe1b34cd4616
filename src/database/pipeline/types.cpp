// Types of columns: those of a definition fitted to what a database has, and the values that stand for a null that isn't allowed.

#include <algorithm>
#include <cstring>
#include <tuple>

#include "database/pipeline/pipeline.h"
#include "database/request.h"
#include "database/statements.h"
#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"
#include "foundation/text/storage_text.h"
#include "objmgr/session/session.h"
#include "platform/within_memory.h"

namespace pipeline {

namespace {

using Codes = std::vector<int32_t>;

bool isThere(SH_LIST* types, int32_t code) {
    for (auto* type : itemsOf<DBI_TYPE>(types))
        if (type->type == code) return true;
    return false;
}

// What takes the place of a type that the database doesn't have: the next best one, or the first of its list.
int32_t available(SH_LIST* types, int32_t code) {
    static const Codes texts = {2, 1, 14}, numbers = {3, 4, 21, 22, 5, 6, 11, 17, 20, 19, 16},
                       whole = {11, 6, 5, 22, 21, 3};
    const auto* first = static_cast<const DBI_TYPE*>(shlist_get_first(types));
    const auto choose = [&](std::initializer_list<Codes> chains) {
        for (const Codes& chain : chains)
            for (const int32_t candidate : chain)
                if (isThere(types, candidate)) return candidate;
        return static_cast<int32_t>(first->type);
    };
    if (isThere(types, code)) return code;
    switch (code) {
    case dbi_long:
    case dbi_short:
    case dbi_small:
    case dbi_real:
    case dbi_long_cell: return choose({Codes(std::find(whole.begin(), whole.end(), code), whole.end()), numbers});
    case dbi_date:
    case dbi_time:
    case dbi_datetime: return choose({{9, 7}, texts});
    case dbi_money: return choose({{4}, numbers});
    case dbi_double:
    case dbi_decimal:
    case dbi_bit:
    case dbi_ushort:
    case dbi_ulong: return choose({numbers});
    default: return choose({texts});
    }
}

void take(DP_COLUMN& column, const DBI_TYPE& type, bool isSource, bool takesName) {
    column.type = type.type;
    column.databaseType = type.databaseType;
    column.hasLength = type.hasLength;
    column.hasScale = type.hasScale;
    column.kind = kindOf(column.type);
    if (!takesName) return;
    column.dbtype = type.name;
    if (!isSource || !type.hasLength) return;
    column.dbtype += "(" + std::to_string(column.length);
    if (type.hasScale) column.dbtype += "," + std::to_string(column.scale);
    column.dbtype += ")";
}

// A type that is named as the database names it.
bool matchName(SH_LIST* types, DP_COLUMN& column, bool isSource) {
    const std::string word = column.dbtype.substr(0, column.dbtype.find('('));
    for (auto* type : itemsOf<DBI_TYPE>(types)) {
        if ((type->hasLength ? word : column.dbtype) != type->name) continue;
        take(column, *type, isSource, false);
        if (!isSource) column.dbtype = word;   // the length stands apart
        return true;
    }
    return false;
}

}   // namespace

SH_LIST* typesOf(DBI_TRANS_BLOCK* block) {
    if (!block->types) block->types = reinterpret_cast<SH_LIST*>(database::query(block, DBI_REQUEST::types));
    return block->types;
}

void matchType(SH_LIST* types, DP_COLUMN& column, bool isSource) {
    if (!types || !shlist_get_count(types)) return;
    if (column.type == dbi_timestamp && !isThere(types, dbi_timestamp)) {
        column.bufferSize = 32;
        column.length = 31;
    }
    const int32_t code = available(types, column.type), remembered = column.databaseType;
    if (!column.dbtype.empty() && matchName(types, column, isSource)) return;
    const DBI_TYPE* chosen = nullptr;
    for (auto* type : itemsOf<DBI_TYPE>(types)) {
        if (type->type != code || (chosen && type->databaseType != remembered)) continue;
        chosen = type;
        if (!remembered || type->databaseType == remembered) break;
    }
    if (chosen) take(column, *chosen, isSource, true);
}

const char* proposedValue(int32_t type) {
    switch (type) {
    case dbi_date:
    case dbi_time:
    case dbi_datetime: return "today";
    case dbi_char:
    case dbi_varchar:
    case dbi_string:
    case dbi_timestamp:
    case dbi_blob: return "spaces";
    default: return "0";
    }
}

std::optional<std::string> initialBinding(int32_t kind, const std::string& text) {
    if (text.empty() || text == "none") return std::nullopt;
    const char* characters = text.c_str();
    switch (kind) {
    case dbi_double: return bytesOf(kzstg_atof_imp(characters));
    case dbi_real: return bytesOf(static_cast<float>(kzstg_atof_imp(characters)));
    case dbi_long_cell: return bytesOf(kzstg_atol_imp(characters));
    case dbi_ulong: return bytesOf(static_cast<uint32_t>(kzstg_atof_imp(characters)));
    case dbi_decimal: {
        SH_DEC value;
        ZeroDecimal(&value);
        std::string copy = text;
        ConvAsciiToDecimal(&value, copy.data());
        return bytesOf(value);
    }
    case dbi_date:
    case dbi_time:
    case dbi_datetime: {
        if (text == "today") return "";   // the moment of each row
        SH_TIME moment = {};
        const int32_t part = kind == dbi_date ? parse_date : kind == dbi_time ? parse_time : parse_date_time;
        if (shdtParse(&moment, characters, part)) return std::nullopt;
        database::keepPart(moment, kind);
        return bytesOf(moment);
    }
    default: return kind == dbi_char && text == "spaces" ? " " : text;
    }
}

}   // namespace pipeline

using namespace pipeline;

KZ_API int32_t DP_MatchKZtype(SH_LIST* types, DP_COLUMN* column, int32_t type, int32_t isSource) {
    return withinMemory(0, [&] {
        column->type = type;
        matchType(types, *column, isSource != 0);
        return 0;
    });
}

KZ_API int32_t DP_MatchTypeName(SH_LIST* types, DP_COLUMN* column, int32_t isSource) {
    return withinMemory(0, [&] { return int32_t{matchName(types, *column, isSource != 0)}; });
}

KZ_API int32_t PDP_Adjusttypes(DP_INFO*, SH_LIST* types, DP_TABLE* table, int32_t isSource) {
    for (DP_COLUMN& column : table->columns) DP_MatchKZtype(types, &column, column.type, isSource);
    return 0;
}

KZ_API int32_t PDP_AdjustBlobtypes(DP_INFO* info, SH_LIST* types, std::vector<DP_BLOB>* blobs, int32_t isSource) {
    return withinMemory(0, [&] {
        const DP_TABLE nothing, *there = isSource ? nullptr : info->existingDestination;
        if (!there) there = &nothing;
        for (DP_BLOB& blob : *blobs) {
            DP_COLUMN& column = isSource ? blob.source : blob.destination;
            const auto same = std::ranges::find(there->columns, column.name, &DP_COLUMN::name);
            if (same == there->columns.end()) {
                DP_MatchKZtype(types, &column, column.type, isSource);
                continue;
            }
            const auto typeOf = [](auto& one) {
                return std::tie(one.dbtype, one.databaseType, one.type, one.kind, one.hasLength, one.hasScale,
                                one.length, one.scale, one.bufferSize);
            };
            typeOf(column) = typeOf(*same);
        }
        return 0;
    });
}

KZ_API char* DP_SetDefaultText(DP_INFO* info, int32_t type) {
    return kzstg_strdup(info->session->heap, proposedValue(type), nullptr);
}

KZ_API void* DP_SetDefaultBind(DP_INFO* info, int32_t kind, const char* text) {
    return withinMemory(static_cast<void*>(nullptr), [&]() -> void* {
        std::optional<std::string> value = initialBinding(kind, text ? text : "");
        if (!value) return nullptr;
        if (value->empty()) value->resize(sizeof(SH_TIME));   // the moment is filled in when it is used
        const size_t size = value->size() + 1;                // of a text with its NUL
        void* binding = kzstg_alc(info->session->heap, static_cast<uint32_t>(size), nullptr);
        return binding ? std::memcpy(binding, value->data(), size) : nullptr;
    });
}
