// Asks a person for the arguments of a query that the script hasn't given.
//
// The dialog's grid is one of the system's own presentations, with the names and types of the arguments in its first two columns. What
// can't be a value of its type keeps the dialog open.

#include <array>

#include "database/pipeline/error_grid.h"
#include "engine/presentation_engine.h"
#include "platform/module.h"
#include "platform/near.h"
#include "platform/near_stack.h"
#include "platform/within_memory.h"
#include "toolkit/dialog.h"
#include "toolkit/drawing.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace presentation_engine;

namespace pipeline {

namespace {

constexpr uint16_t dialog_number = 1201;
constexpr int32_t grid_id = 101;
constexpr char record_property[] = "KZDPARG80";
// A bit in the grid's reply to `accept_text`. While it is set, `takeValues` reads no cell and the
// dialog stays open.
constexpr intptr_t refused = 0x8000;
constexpr int32_t value_column = 3, longest_text = 32000;
constexpr uint32_t first_focus_notification = 2304, last_focus_notification = 2307;

struct Dialog {
    const DP_ARGUMENTS& arguments;
    // Empty until `takeValues` has a value for each argument, so it is still empty after the
    // dialog was cancelled.
    std::optional<DP_ARGVALUES> values;
};

// How the values of an argument are held, by half of its type's number.
struct Form {
    uint8_t type;   // of `DP_ARGVALUES`
    int32_t kind;   // of a column
};
// The place is (type - 1) / 2: types 1 and 2 share the first row, 7 and 8 the fourth. The order
// must follow the numbering of the argument types.
constexpr std::array<Form, 5> kinds = {
    {{2, dbi_decimal}, {1, dbi_char}, {3, dbi_datetime}, {4, dbi_date}, {5, dbi_time}}};

// "1, 2 3,'4 5'" has four items.
std::vector<std::string> itemsIn(const std::string& text) {
    constexpr char between[] = " ,";
    std::vector<std::string> items;
    // A run of blanks and commas counts as one separator, so an empty item can only be written as
    // ''. When nothing but separators is left, the search gives `npos`, which ends the loop.
    for (size_t at = text.find_first_not_of(between); at < text.size(); at = text.find_first_not_of(between, at)) {
        const bool isQuoted = text[at] == '\'';
        const size_t begin = at + isQuoted;
        const size_t end =
            std::min(isQuoted ? text.find('\'', begin) : text.find_first_of(between, begin), text.size());
        items.push_back(text.substr(begin, end - begin));
        // Steps over the closing quote, too. If that quote is missing, the item goes to the end of
        // the text and the next search finds nothing.
        at = end + isQuoted;
    }
    return items;
}

std::optional<DP_ARGVALUES::Value> valueOf(const DP_TABLE::Argument& argument, const std::string& text) {
    const bool isArray = argument.type % 2 == 0;
    // Type 0 needs its own case: (0 - 1) / 2 is 0 in whole numbers and would pass for a number.
    // Type 8 gives 7 / 2 = 3, a date, and is a list because it is even.
    const size_t place = argument.type ? static_cast<size_t>(argument.type - 1) / 2 : kinds.size();
    if (place >= kinds.size()) return std::nullopt;
    DP_ARGVALUES::Value value = {kinds[place].type, isArray, {}};
    // An empty cell becomes one item without bytes, for a list as well. A list's cell that holds
    // only separators gives no items instead.
    if (text.empty()) return value.items.emplace_back(), value;
    for (const std::string& item : isArray ? itemsIn(text) : std::vector{text}) {
        std::optional<std::string> bytes = valueTyped(item, kinds[place].kind);
        if (!bytes) return std::nullopt;
        if (isNumber(kinds[place].kind)) bytes = numberOf(bytes->data(), kinds[place].kind);
        value.items.push_back(std::move(bytes));
    }
    return value;
}

void fill(HWND grid, const DP_ARGUMENTS& arguments) {
    // Drawing is off while the rows are added; the grid is invalidated once it is on again, since
    // nothing was painted meanwhile.
    SendMessageA(grid, WM_SETREDRAW, 0, 0);
    entries().rsSendMessage(grid, empty, 0, 0);
    for (const DP_TABLE::Argument& argument : arguments) {
        const auto row = static_cast<int32_t>(entries().rsSendMessage(grid, add_row, 0, 0));
        const double type = argument.type;
        entries().rsSetItemString(grid, row, 1, argument.name.c_str());
        entries().rsSetItemDouble(grid, row, 2, &type);
    }
    entries().rsSetCurrentRowCol(grid, 1, value_column);
    SendMessageA(grid, WM_SETREDRAW, 1, 0);
    InvalidateRect(grid, nullptr, 1);
}

bool takeValues(HWND grid, Dialog& dialog) {
    // Comes before the cells are read, because a refusal of what was typed must keep the dialog
    // open.
    if (entries().rsSendMessage(grid, accept_text, 0, 0) & refused) return false;
    DP_ARGVALUES values;
    std::string text(longest_text, '\0');
    for (size_t i = 0; i < dialog.arguments.size(); ++i) {
        // `fill` added the rows in the order of the arguments, counted from one. The values
        // therefore end up in the same order as the arguments.
        const auto row = static_cast<int32_t>(i) + 1;
        entries().rsGetItemString(grid, row, value_column, text.data(), longest_text, 0, 0);
        // `c_str()` ends the value at its terminator; the buffer is used for each row and may
        // still hold the rest of a longer text behind it.
        std::optional<DP_ARGVALUES::Value> value = valueOf(dialog.arguments[i], text.c_str());
        if (!value) {
            MessageBeep(MB_ICONEXCLAMATION);
            entries().rsSetCurrentRowCol(grid, row, value_column);
            SetFocus(grid);
            return false;
        }
        values.values.push_back(std::move(*value));
    }
    // Stored only now, so that a refused row leaves no half-filled values behind.
    dialog.values = std::move(values);
    return true;
}

// Takes the record's address off the window first. Messages that still arrive find no record, and
// `answer` leaves them alone.
intptr_t end(HWND window, intptr_t result) {
    RemovePropA(window, record_property);
    return EndDialog(window, result);
}

intptr_t answer(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_INITDIALOG) {
        // The property keeps the record's 32-bit address for the later messages, as only this one
        // brings it along.
        SetPropA(window, record_property, static_cast<uint32_t>(value));
        fill(GetDlgItem(window, grid_id), nearPointer<Dialog>(static_cast<uint32_t>(value))->arguments);
        return 1;   // the grid is the first control
    }
    auto* const dialog = nearPointer<Dialog>(GetPropA(window, record_property));
    // Messages can come before `WM_INITDIALOG` has set the property, or after `end` has removed
    // it.
    if (!dialog) return 0;
    if (message == WM_CTLCOLORDLG || message == WM_CTLCOLORSTATIC) {
        constexpr COLORREF light_gray = 0xC0C0C0;
        SetBkColor(static_cast<HDC>(word), light_gray);
        return GetStockObject(LTGRAY_BRUSH);
    }
    if (message != WM_COMMAND) return 0;
    const uint32_t notification = static_cast<uint32_t>(word) >> 16;
    switch (word & 0xFFFF) {
    case grid_id:
        if (notification >= first_focus_notification && notification <= last_focus_notification)
            SetFocus(GetDlgItem(window, IDOK));
        return 1;
    // When a value is refused the message still counts as handled, but `EndDialog` isn't called
    // and the person can correct the cell.
    case IDOK: return takeValues(GetDlgItem(window, grid_id), *dialog) ? end(window, 1) : 1;
    case IDCANCEL: return end(window, 0);
    default: return 0;
    }
}

}   // namespace

// The result is empty when nobody could be asked as well as when the dialog was cancelled; the
// caller can't tell these apart.
std::optional<DP_ARGVALUES> askForArguments(HWND owner, const DP_ARGUMENTS& arguments) {
    if (!entries().isThere || platform::presenting::isNobodyThere()) return std::nullopt;
    std::optional<DP_ARGVALUES> values;
    // The record's address passes through 32 bits in `answer`, so the record has to lie on a stack
    // that such an address can reach.
    onNearStack([&] {
        Dialog dialog = {arguments, {}};
        DialogBoxParamA(GetModuleHandleA("rari80.dll"), platform::atomName(dialog_number), owner, DP_ArgdProc,
                        static_cast<intptr_t>(nearAddress(&dialog)));
        values = std::move(dialog.values);
    });
    return values;
}

}   // namespace pipeline

intptr_t DP_ArgdProc(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory(intptr_t{0}, [&] { return pipeline::answer(dialog, message, word, value); });
}
