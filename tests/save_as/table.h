// Saves small tables through the exported functions, with regional settings of the test's own.

#pragma once

#include <fstream>
#include <iterator>
#include <variant>

#include "../foundation/regional_settings.h"
#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"
#include "foundation/save_as/save_as.h"

using Format = SaveFunctions;

inline constexpr Format clipboard = {osSaveClipBegin, osSaveClipColumn, osSaveClipItem, osSaveClipEnd},
                        csv = {osSaveCsvBegin, osSaveCsvColumn, osSaveCsvItem, osSaveCsvEnd},
                        tab_text = {osSaveTextBegin, osSaveTextColumn, osSaveTextItem, osSaveTextEnd},
                        sql = {osSaveSqlBegin, osSaveSqlColumn, osSaveSqlItem, osSaveSqlEnd},
                        dbase2 = {osSaveDbase2Begin, osSaveDbase2Column, osSaveDbase2Item, osSaveDbase2End},
                        dbase3 = {osSaveDbase3Begin, osSaveDbase3Column, osSaveDbase3Item, osSaveDbase3End},
                        dif = {osSaveDifBegin, osSaveDifColumn, osSaveDifItem, osSaveDifEnd},
                        sylk = {osSaveSylkBegin, osSaveSylkColumn, osSaveSylkItem, osSaveSylkEnd},
                        wk1 = {osSaveWkBegin, osSaveWkColumn, osSaveWkItem, osSaveWkEnd},
                        excel2 = {osSaveExcelBegin, osSaveExcelColumn, osSaveExcelItem, osSaveExcelEnd},
                        excel5 = {osSaveExcel5Begin, osSaveExcel5Column, osSaveExcel5Item, osSaveExcel5End};

inline constexpr uint8_t text = 1, number = 2, date_time = 3, date = 4, time_of_day = 5, decimal = 6;

struct Column {
    const char* name;
    uint8_t type;
    uint32_t width = 10;
};

using Value = std::variant<std::nullptr_t, const char*, double, SH_DEC, SH_TIME>;

inline const void* addressOf(const Value& value) {
    if (auto characters = std::get_if<const char*>(&value)) return *characters;
    if (std::holds_alternative<std::nullptr_t>(value)) return nullptr;
    return std::visit([](auto& held) -> const void* { return &held; }, value);
}

inline SH_DEC exact(std::string digits) {
    SH_DEC value;
    ConvAsciiToDecimal(&value, digits.data());
    return value;
}

inline SH_TIME moment(int year, int month, int day, int hour = 0, int minute = 0, int second = 0,
                      int microseconds = 0) {
    SH_TIME value;
    shdtBuildTime(&value, year, month, day, hour, minute, second, microseconds);
    return value;
}

class SaveAs : public WithRegion {
protected:
    ~SaveAs() { kzstg_end(context_); }

    std::string path(const std::string& file) const { return folder_.path() + "/" + file; }

    std::string contents(const std::string& file) const {
        std::ifstream stream(path(file), std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    OS_SAVE* begin(const Format& format, const std::string& file, uint32_t rows, uint32_t columns, uint32_t flags = 0) {
        return format.begin(context_, nullptr, path(file).c_str(), rows, columns, flags);
    }

    // Whether every call succeeded.
    bool save(const Format& format, const std::string& file, const std::vector<Column>& columns,
              const std::vector<Value>& values, uint32_t flags = 0) {
        return save(format, file, values.size() / columns.size(), columns, values, flags);
    }

    bool save(const Format& format, const std::string& file, uint32_t rows, const std::vector<Column>& columns,
              const std::vector<Value>& values, uint32_t flags = 0) {
        OS_SAVE* writer = begin(format, file, rows, columns.size(), flags);
        if (!writer) return false;
        bool good = true;
        for (auto& [name, type, width] : columns) good &= format.column(writer, name, width, type) == 1;
        for (const Value& value : values) good &= format.item(writer, addressOf(value)) == 1;
        return format.end(writer) == 1 && good;
    }

private:
    testing_platform::TemporaryFolder folder_;
    STG_CONTEXT* context_ = kzstg_begin(0);
};
