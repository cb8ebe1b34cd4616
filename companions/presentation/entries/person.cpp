// What a person does, done by scripts: the current row and column, selection, scrolling, the text that is being typed.
//
// Positions and lines of a text count from 1. Positions and lengths are bytes, as `Len` counts.

#include "control/control.h"
#include "control/documents.h"
#include "control/rich_text.h"

#include <algorithm>

#include "entries/entries.h"
#include "objmgr/session/session.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"

using namespace presentation;
using namespace sysfunc;

// ---- row and column

PRESENTATION_FUNCTION(RS_GetRow, type_long) {
    return giveLong(session, call->view.row());
}
PRESENTATION_FUNCTION(RS_SetRow, type_long) {
    const uint32_t row = call.row();
    return giveLong(session, goToRow(*call, row));
}
PRESENTATION_FUNCTION(RS_GetColumn, type_long) {
    return giveLong(session, call->view.column);
}
PRESENTATION_FUNCTION(RS_SetColumn, type_long) {
    const uint32_t column = call.column();
    return giveLong(session, column ? goToColumn(*call, column) : -1);
}
PRESENTATION_FUNCTION(RS_GetColumnName, type_string) {
    const Part* const column = call->description.column(call->view.column);
    return giveText(session, column ? column->name : "");
}
PRESENTATION_FUNCTION(RS_GetClickedRow, type_long) {
    return giveLong(session, call->rows->rowOf(call->view.clicked.now(*call)));
}
PRESENTATION_FUNCTION(RS_GetClickedColumn, type_long) {
    return giveLong(session, call->view.clickedColumn);
}

// The band or the part with its row behind a tab; "" outside
PRESENTATION_FUNCTION(RS_GetBandAtPointer, type_string) {
    const Under under = underPointer(*call);
    return giveText(session, under.band.empty() ? "" : under.band + "\t" + std::to_string(under.row));
}
PRESENTATION_FUNCTION(RS_GetObjectAtPointer, type_string) {
    const Under under = underPointer(*call);
    return giveText(session, under.part.empty() ? "" : under.part + "\t" + std::to_string(under.row));
}

// ---- selected rows

PRESENTATION_FUNCTION(RS_SelectRow, type_long) {   // (row, whether): row 0 stands for all
    const uint32_t row = call.row();
    const bool isSelected = call.flag();
    if (row > call->rows->count()) return giveLong(session, -1);
    selectRow(*call, row, isSelected);
    return giveLong(session, 1);
}
PRESENTATION_FUNCTION(RS_IsSelected, type_boolean) {
    const uint32_t row = call.bound();
    return giveBoolean(session, call->view.isSelected(call->rows->placeOf(row)));
}
PRESENTATION_FUNCTION(RS_GetSelectedRow, type_long) {   // (row): after that one; 0 for none
    uint32_t row = call.bound() + 1;
    const uint32_t count = call->rows->count();
    while (row <= count && !call->view.isSelected(call->rows->placeOf(row))) ++row;
    return giveLong(session, row <= count ? row : 0);
}

// ---- scrolling; each gives the new current row

PRESENTATION_FUNCTION(RS_ScrollNextPage, type_long) {
    return giveLong(session, scrollPage(*call, false));
}
PRESENTATION_FUNCTION(RS_ScrollPriorPage, type_long) {
    return giveLong(session, scrollPage(*call, true));
}
PRESENTATION_FUNCTION(RS_ScrollNextRow, type_long) {
    return giveLong(session, scrollRows(*call, 1));
}
PRESENTATION_FUNCTION(RS_ScrollPriorRow, type_long) {
    return giveLong(session, scrollRows(*call, -1));
}
PRESENTATION_FUNCTION(RS_ScrollToRow, type_long) {   // (row): the nearest one where it is none
    const int64_t row = call.number();
    return giveLong(session, scrollToRow(*call, row));
}

// ---- the text that is being typed

PRESENTATION_FUNCTION(RS_AcceptText, type_long) {
    return giveLong(session, acceptTextOfAll(*call));
}
PRESENTATION_FUNCTION(RS_GetText, type_string) {
    return giveText(session, typedIn(*call));
}
PRESENTATION_FUNCTION(RS_SetText, type_long) {
    const std::string text(call.text());
    if (!call->view.row() || !call->view.column) return giveLong(session, -1);
    typeText(*call, text);
    return giveLong(session, 1);
}
PRESENTATION_FUNCTION(RS_GetMessageText, type_string) {
    return giveText(session, call->view.message);
}

namespace {

struct Selected {
    uint32_t from = 0, to = 0;
    int64_t length() const { return int64_t{to} - from; }
};

Selected selectedIn(HWND field) {
    Selected selected;
    SendMessageA(field, EM_GETSEL, reinterpret_cast<uintptr_t>(&selected.from),
                 reinterpret_cast<intptr_t>(&selected.to));
    return selected;
}

// What `value` answers while somebody types; else -1.
template <class Work>
int32_t giveOf(obThis* session, Call& call, Work value) {
    const HWND field = textWindow(*call);
    return giveLong(session, field ? static_cast<int64_t>(value(field)) : -1);
}

int32_t passOn(obThis* session, Call& call, uint32_t message) {
    return giveOf(session, call, [=](HWND field) {
        const Selected before = selectedIn(field);
        SendMessageA(field, message, 0, 0);
        return before.length();
    });
}

}   // namespace

namespace {

// The letter's function of that name finds it by the object whose function runs. Some answer an integer, those here a long.
int32_t callLetter(obThis* session, int32_t count, LetterFunction function) {
    const int32_t outcome = function(session, count);
    const OB_DATA_NODE* const given = session->return_cell ? &session->return_cell->value : nullptr;
    if (outcome != 1 || !given || given->type != type_integer) return outcome;
    return giveLong(session, given->integer, given->isNull());
}

}   // namespace

// What works on the field in which somebody types works on a letter by the function `inLetter` of the rich-text engine.
#define TEXT_FUNCTION(name, inLetter, result)                                                               \
    static int32_t name##InField([[maybe_unused]] obThis* session, [[maybe_unused]] Call& call);            \
    SYSTEM_FUNCTION(name) {                                                                                 \
        const LetterFunction letter = functionOfLetter(calledPresentation(session).get(), #inLetter);       \
        return letter ? callLetter(session, count, letter) : answer(session, count, name##InField, result); \
    }                                                                                                       \
    int32_t name##InField([[maybe_unused]] obThis* session, [[maybe_unused]] Call& call)

TEXT_FUNCTION(RS_Clear, rtcClear, type_long) {
    return passOn(session, call, WM_CLEAR);
}
TEXT_FUNCTION(RS_Copy, rtcCopy, type_long) {
    return passOn(session, call, WM_COPY);
}
TEXT_FUNCTION(RS_Cut, rtcCut, type_long) {
    return passOn(session, call, WM_CUT);
}
TEXT_FUNCTION(RS_Paste, rtcPaste, type_long) {
    return giveOf(session, call, [](HWND field) {
        const Selected before = selectedIn(field);
        SendMessageA(field, WM_PASTE, 0, 0);
        return int64_t{selectedIn(field).from} - before.from;
    });
}
TEXT_FUNCTION(RS_CanUndo, rtcCanUndo, type_boolean) {
    const HWND field = textWindow(*call);
    return giveBoolean(session, field && SendMessageA(field, EM_CANUNDO, 0, 0));
}
TEXT_FUNCTION(RS_Undo, rtcUndo, type_long) {
    return giveOf(session, call, [](HWND field) -> intptr_t {
        if (!SendMessageA(field, EM_CANUNDO, 0, 0)) return -1;
        SendMessageA(field, EM_UNDO, 0, 0);
        return 1;
    });
}
TEXT_FUNCTION(RS_ReplaceText, rtcReplaceText, type_long) {
    const std::string text(call.text());
    return giveOf(session, call, [&](HWND field) {
        SendMessageA(field, EM_REPLACESEL, 1, reinterpret_cast<intptr_t>(text.c_str()));
        return text.size();
    });
}
TEXT_FUNCTION(RS_Position, rtcSelectedStart, type_long) {
    return giveOf(session, call, [](HWND field) { return selectedIn(field).from + 1; });
}
TEXT_FUNCTION(RS_SelectedStart, rtcSelectedStart, type_long) {
    return giveOf(session, call, [](HWND field) { return selectedIn(field).from + 1; });
}
TEXT_FUNCTION(RS_SelectedLength, rtcSelectedLength, type_long) {
    return giveOf(session, call, [](HWND field) { return selectedIn(field).length(); });
}
TEXT_FUNCTION(RS_SelectedText, rtcSelectedText, type_string) {
    const HWND field = textWindow(*call);
    if (!field) return giveText(session, "");
    const Selected selected = selectedIn(field);
    const std::string text = typedIn(*call);
    const size_t from = std::min<size_t>(selected.from, text.size());
    return giveText(session, std::string_view(text).substr(from, selected.to - selected.from));
}
PRESENTATION_FUNCTION(RS_SelectText, type_long) {   // (first byte, how many): how many are selected
    const int64_t start = call.number(), length = call.number();
    return giveOf(session, call, [&](HWND field) {
        const int64_t from = std::max<int64_t>(start - 1, 0);
        SendMessageA(field, EM_SETSEL, static_cast<uintptr_t>(from), std::max(from, start - 1 + length));
        SendMessageA(field, EM_SCROLLCARET, 0, 0);
        return selectedIn(field).length();
    });
}
TEXT_FUNCTION(RS_LineCount, rtcLineCount, type_long) {
    return giveOf(session, call, [](HWND field) {
        return GetWindowTextLengthA(field) ? SendMessageA(field, EM_GETLINECOUNT, 0, 0) : 0;
    });
}
TEXT_FUNCTION(RS_SelectedLine, rtcSelectedLine, type_long) {
    return giveOf(session, call,
                  [](HWND field) { return SendMessageA(field, EM_LINEFROMCHAR, static_cast<uintptr_t>(-1), 0) + 1; });
}
TEXT_FUNCTION(RS_TextLine, rtcTextLine, type_string) {   // the one with the caret
    const HWND field = textWindow(*call);
    if (!field) return giveText(session, "");
    const std::string text = typedIn(*call);
    const size_t at = std::min<size_t>(selectedIn(field).from, text.size());
    const size_t before = at ? text.rfind('\n', at - 1) : text.npos;
    const size_t begin = before == text.npos ? 0 : before + 1,
                 end = std::min(text.find_first_of("\r\n", at), text.size());
    return giveText(session, std::string_view(text).substr(begin, end - begin));
}
TEXT_FUNCTION(RS_Scroll, rtcScroll, type_long) {   // (lines): the first one that is seen then
    const int32_t lines = call.number();
    return giveOf(session, call, [&](HWND field) -> intptr_t {
        if (!(GetWindowLongA(field, GWL_STYLE) & ES_MULTILINE)) return -1;
        SendMessageA(field, EM_LINESCROLL, 0, lines);
        return SendMessageA(field, EM_GETFIRSTVISIBLELINE, 0, 0) + 1;
    });
}

// ---- documents of other programs

PRESENTATION_FUNCTION(RS_OleActivate, type_long) {   // (row, column, verb)
    const uint32_t row = call.row(), column = call.column();
    const int32_t verb = call.number();
    return giveDone(session, activateDocument(*call, row, column, verb));
}

// ---- what no presentation has: cross tables

PRESENTATION_FUNCTION(RS_CrosstabDialog, type_long) {
    return giveLong(session, -1);
}
