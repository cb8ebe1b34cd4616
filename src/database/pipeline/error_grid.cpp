#include "database/pipeline/error_grid.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

#include "database/statements.h"
#include "engine/presentation_engine.h"
#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"
#include "foundation/formats/display_format.h"
#include "foundation/formats/locale_settings.h"
#include "objmgr/session/session_parts.h"
#include "platform/real_digits.h"
#include "toolkit/window.h"

using namespace presentation_engine;

namespace pipeline {

// ---- values as texts

std::string numberOf(const void* data, int32_t kind) {
    const auto as = [&]<class Number>(Number number) {
        std::memcpy(&number, data, sizeof number);
        return number;
    };
    char digits[100];
    switch (kind) {
    case dbi_double: return platform::digitsOfReal(as(double{}));
    case dbi_real: return platform::digitsOfReal(as(float{}));
    case dbi_long_cell: return std::to_string(as(int32_t{}));
    case dbi_ulong: return std::to_string(as(uint32_t{}));
    default: return ConvDecimalToAscii(digits, static_cast<const SH_DEC*>(data));
    }
}

bool isNumber(int32_t kind) {
    return kind == dbi_double || kind == dbi_real || kind == dbi_long_cell || kind == dbi_ulong || kind == dbi_decimal;
}

namespace {

std::string written(const SH_TIME& moment, const char* mask) {
    char compiled[128], text[128];
    if (shformatCmplDateTimeMask(compiled, mask, sizeof compiled - 1)) return "";
    shformatDateTime(text, sizeof text - 1, compiled, &moment, format_by_value);
    return text;
}

struct DateForm {
    int32_t kind, parsed;
    const char *mask, *exact;
};
constexpr DateForm date_forms[] = {{dbi_date, parse_date, "[SHORTDATE]", "yyyy-mm-dd"},
                                   {dbi_time, parse_time, "[TIME]", "hh:mm:ss.ffffff"},
                                   {dbi_datetime, parse_date_time, "[SHORTDATE] [TIME]", "yyyy-mm-dd hh:mm:ss.ffffff"}};

const DateForm* dateForm(int32_t kind) {
    const auto found = std::ranges::find(date_forms, kind, &DateForm::kind);
    return found == std::end(date_forms) ? nullptr : found;
}

std::optional<std::string> momentTyped(const std::string& text, const DateForm& form) {
    SH_TIME moment = {};
    database::keepPart(moment, form.kind);
    if (!shdtParse(&moment, text.c_str(), form.parsed)) return bytesOf(moment);
    return form.kind == dbi_datetime && !shdtParse(&moment, text.c_str(), parse_date) ? std::optional(bytesOf(moment))
                                                                                      : std::nullopt;
}

SH_TIME momentOf(const void* data, int32_t kind) {
    SH_TIME moment;
    std::memcpy(&moment, data, sizeof moment);
    database::keepPart(moment, kind);
    return moment;
}

// As the database would write it.
std::optional<std::string> textOfValue(const void* data, int32_t length, int32_t kind) {
    if (!data) return std::nullopt;
    if (isNumber(kind)) return numberOf(data, kind);
    const DateForm* const form = dateForm(kind);
    if (!form) return std::string(static_cast<const char*>(data), static_cast<size_t>(length));
    const SH_TIME moment = momentOf(data, kind);
    std::string text = written(moment, form->exact);
    if (kind != dbi_date && !moment.microseconds) text.resize(text.find('.'));
    return text;
}

bool isNumberEverywhere(const std::string& text) {
    double number;
    const char* const end = text.data() + text.size();
    const auto [after, fault] = std::from_chars(text.data(), end, number);
    return fault == std::errc() && after == end;
}

template <class Whole>
std::optional<std::string> wholeNumber(double number) {
    const bool fits = number == std::trunc(number) && number >= std::numeric_limits<Whole>::min() &&
                      number <= std::numeric_limits<Whole>::max();
    return fits ? std::optional(bytesOf(static_cast<Whole>(number))) : std::nullopt;
}

}   // namespace

std::optional<std::string> shownValue(const void* data, int32_t length, int32_t kind, int32_t target) {
    const DateForm* const form = data && target != dbi_char ? dateForm(kind) : nullptr;
    if (form) {   // a person's own form may have only two digits for the year, and no parts of a second
        const SH_TIME moment = momentOf(data, kind);
        std::string text = written(moment, form->mask);
        if (momentTyped(text, *form) == bytesOf(moment)) return text;
    }
    std::optional<std::string> text = textOfValue(data, length, kind);
    // A text may hold a number, as files of other programs do.
    if (text && isNumber(target) && (isNumber(kind) || isNumberEverywhere(*text)))
        std::ranges::replace(*text, '.', formats::localeSettings().decimal);
    return text;
}

int32_t kindTyped(int32_t kind) {
    return kind == dbi_ulong ? int32_t{dbi_decimal} : kind == dbi_real ? int32_t{dbi_double} : kind;
}

std::optional<std::string> valueTyped(const std::string& text, int32_t kind) {
    if (const DateForm* form = dateForm(kind)) return momentTyped(text, *form);
    if (kind == dbi_char || kind == dbi_timestamp) return text;
    std::string digits = text;
    if (!shNormalizeTypedReal(digits.data(), text.c_str())) return std::nullopt;
    digits.resize(std::strlen(digits.c_str()));
    double number = 0;
    const char* const end = digits.data() + digits.size();
    const auto [after, fault] = std::from_chars(digits.data(), end, number);
    if (fault != std::errc() || after != end || !std::isfinite(number)) return std::nullopt;
    switch (kind) {
    case dbi_double:
    case dbi_real: return bytesOf(number);
    case dbi_long_cell: return wholeNumber<int32_t>(number);
    case dbi_ulong:
        if (number != std::trunc(number)) return std::nullopt;
        break;
    default: break;
    }
    SH_DEC decimal;
    return ConvAsciiToDecimal(&decimal, digits.data()) ? std::optional(bytesOf(decimal)) : std::nullopt;
}

// ---- the grid

namespace {

constexpr uint32_t text_message = 202;   // the heading of the first column
constexpr uint32_t control_id = 8502, added_style = 0x800003;
constexpr int32_t null_item = -6, is_changed = 1;

struct ErrorGrids {   // a part of the session
    std::vector<std::shared_ptr<DP_GRID>> all;
};

// What the rows of a grid belong to.
DP_GRID gridFor(const DP_INFO& info) {
    DP_GRID grid;
    grid.table = info.destinationTable->owner + "." + info.destinationTable->name;
    for (const DP_COLUMN& column : info.destinationTable->columns) grid.columns.push_back(column.name);
    for (const DP_BLOB& blob : info.blobs)
        for (const size_t key : blob.keys) grid.columns.push_back("source " + std::to_string(key));
    if (!info.blobs.empty()) grid.columns.emplace_back("origin");
    return grid;
}

std::string syntaxOf(const DP_INFO& info) {
    const std::vector<DP_COLUMN>& columns = info.destinationTable->columns;
    const std::vector<std::string> names = gridFor(info).columns;
    constexpr uint8_t text_type = 1;
    constexpr uint32_t message_width = 256, usual_width = 44;
    std::vector<std::string> headings = {formatted(text_message)};
    headings.insert(headings.end(), names.begin(), names.end());
    std::vector<char> record(6 + headings.size() * sizeof(DP_GRID_COLUMN));
    const auto count = static_cast<uint16_t>(headings.size());
    std::memcpy(record.data() + 4, &count, sizeof count);
    for (size_t i = 0; i < headings.size(); ++i) {
        DP_GRID_COLUMN described = {};
        std::snprintf(described.name, sizeof described.name, "column_%zu", i + 1);
        described.type = text_type;
        const bool isText =
            i && i <= columns.size() && columns[i - 1].kind == dbi_char && columns[i - 1].bufferSize > 0;
        described.width = !i ? message_width : isText ? static_cast<uint32_t>(columns[i - 1].bufferSize) : usual_width;
        described.heading = headings[i].c_str();
        std::memcpy(record.data() + 6 + i * sizeof described, &described, sizeof described);
    }
    const std::string head =
        "rowscape(color= " + std::to_string(GetSysColor(COLOR_BTNFACE)) + " units=2 processing=1 row.resize=0) ";
    STG_CONTEXT* const memory = info.session->heap;
    char* const made = entries().rsSyntaxFromDesc(memory, nullptr, record.data(), 0, 0, head.c_str(), nullptr);
    std::string syntax = made ? made : "";
    if (made) entries().rsSyntaxFree(memory, made);
    return syntax;
}

// The message stands out from the row, which is typed into. What follows the table's columns nobody sees.
void colour(HWND grid, size_t columns, size_t all) {
    constexpr size_t columns_at_once = 100;
    entries().rsModify(grid, "rowscape.SELECTED.MOUSE=NO rowscape.GRID.COLUMNMOVE=NO");
    entries().rsModify(grid, "#1.Edit.DisplayOnly=yes #1.width=2500 #1.background.mode=1");
    const std::string behind = std::to_string(GetSysColor(COLOR_WINDOW));
    std::string changes;
    for (size_t column = 2; column <= columns + 1; ++column) {
        const std::string name = "#" + std::to_string(column);
        changes += name + ".width=1000 " + name + ".background.mode=0 " + name + ".background.color=" + behind;
        if (column % columns_at_once && column <= columns) continue;
        entries().rsModify(grid, changes.c_str());
        changes.clear();
    }
    for (size_t column = columns + 2; column <= all + 1; ++column)
        entries().rsModify(grid, ("#" + std::to_string(column) + ".visible=0").c_str());
}

}   // namespace

std::shared_ptr<DP_GRID> ErrorGrid::in(obThis* session, HWND window) {
    const auto& all = partOf<ErrorGrids>(session).all;
    const auto found = std::ranges::find(all, window, [](const auto& grid) { return grid->window; });
    return found == all.end() ? nullptr : *found;
}

bool ErrorGrid::open() {
    if (isOpen()) return true;
    if (!info_.gridPlace || wasClosed() || !entries().isThere) return false;
    if (hasOtherCorrections()) return info_.fail(pipeline_grid_closed, Origin::none), false;   // typed since the start
    DP_GRID grid = gridFor(info_);
    grid.place = *info_.gridPlace;
    grid.object = entries().rsCompile(syntaxOf(info_).c_str(), nullptr, nullptr, 0);
    if (!grid.object) return false;
    DP_rsCreate(&grid, !grid.place.isDataStore);
    if (!grid.window) return entries().rsFree(grid.object), false;
    colour(grid.window, info_.destinationTable->columns.size(), grid.columns.size());
    info_.grid = std::make_shared<DP_GRID>(std::move(grid));
    auto& all = partOf<ErrorGrids>(info_.session).all;
    std::erase_if(all, [](const auto& each) { return !IsWindow(each->window); });
    all.push_back(info_.grid);
    return true;
}

bool ErrorGrid::isOpen() const {
    if (!info_.grid || !info_.destinationTable || !IsWindow(info_.grid->window)) return false;
    const DP_GRID wanted = gridFor(info_);
    return info_.grid->table == wanted.table && info_.grid->columns == wanted.columns;
}
bool ErrorGrid::wasClosed() const {
    return info_.grid && !IsWindow(info_.grid->window);
}

void ErrorGrid::tell() {
    if (!isOpen() || info_.grid->isTold) return;
    info_.grid->isTold = true;
    info_.notify.gridWindow = info_.grid->window;
    info_.notify.grid = info_.grid->object;
    notify(info_, notify_grid, notify_grid);
}

bool ErrorGrid::add(const std::string& message, const ShownRow& values) {
    if (!open()) return false;
    const HWND window = info_.grid->window;
    SendMessageA(window, WM_SETREDRAW, 0, 0);
    const int32_t repaired = info_.grid->repaired;
    const int32_t row = repaired ? repaired : static_cast<int32_t>(entries().rsSendMessage(window, add_row, 0, 0));
    std::string line = message;
    std::ranges::replace_if(
        line, [](char c) { return c == '\t' || c == '\r' || c == '\n'; }, ' ');
    entries().rsSetItemString(window, row, 1, line.c_str());
    for (size_t i = 0; i < values.size() && !repaired; ++i)
        entries().rsSetItemString(window, row, static_cast<int32_t>(i) + 2, values[i] ? values[i]->c_str() : nullptr);
    entries().rsSetItemStatus(window, row, 0, 0, info_.notify.isRepair ? is_changed : 0);
    SendMessageA(window, WM_SETREDRAW, 1, 0);
    InvalidateRect(window, nullptr, 1);
    return true;
}

int32_t ErrorGrid::takeCorrections() const {
    entries().rsSendMessage(info_.grid->window, accept_text, 0, 0);
    return wasClosed() ? 0 : static_cast<int32_t>(entries().rsSendMessage(info_.grid->window, changed_rows, 0, 0));
}
bool ErrorGrid::hasOtherCorrections() const {
    return info_.grid && !wasClosed() && !isOpen() && takeCorrections();
}

std::optional<std::string> ErrorGrid::text(int32_t row, int32_t column) const {
    const HWND window = info_.grid->window;
    std::string text(static_cast<size_t>(std::max(entries().rsGetItemLength(window, row, column, 0, 0), 0)) + 1, '\0');
    const auto size = static_cast<int32_t>(text.size());
    if (entries().rsGetItemString(window, row, column, text.data(), size, 0, 0) == null_item) return std::nullopt;
    return std::string(text.c_str());
}

std::optional<ShownRow> ErrorGrid::nextCorrected() {
    const int32_t row = isOpen() ? entries().rsGetNextModifiedRow(info_.grid->window, settled_, 0) : 0;
    if (row <= 0) return std::nullopt;
    ShownRow values;
    for (size_t i = 0; i < info_.grid->columns.size(); ++i) values.push_back(text(row, static_cast<int32_t>(i) + 2));
    info_.grid->repaired = row;
    return values;
}

void ErrorGrid::settle(bool isWritten) {
    const int32_t row = std::exchange(info_.grid->repaired, 0);
    settled_ = isWritten ? row - 1 : row;
    if (isWritten) entries().rsRowsDiscard(info_.grid->window, row, row, 0);
}

}   // namespace pipeline

using namespace pipeline;

int32_t DP_rsCreate(DP_GRID* grid, int32_t isShown) {
    const DP_GRID_PLACE& place = grid->place;
    if (!entries().isThere) return 0;
    grid->window = entries().rsCreateWindow("kzrs80", nullptr, place.style | added_style, 0, 0, 0, 0, place.parent,
                                            place.isDataStore ? 0 : control_id, place.instance, grid->object);
    if (grid->window && isShown) ShowWindow(grid->window, SW_SHOW);
    return 0;
}

int32_t DP_rsDestroy(HWND window) {
    return DestroyWindow(window);
}

int32_t DP_rsCloseError(DP_INFO* info) {
    if (info->grid && IsWindow(info->grid->window)) DestroyWindow(info->grid->window);
    info->grid.reset();
    info->notify.gridWindow = 0;
    info->notify.grid = 0;
    return 0;
}
