// The person's side: the window of class "kzrs80", its keys and its mouse, the field that is being edited. All of it works for a
// presentation without a window, too, whose scripts do what a person would.
//
//     moving.cpp    current row and field, taking over what was typed        window.cpp     the window's messages, painting
//     screen.cpp    what lies where in the window; scrolling                 keys.cpp       keys
//     field.h       the control over the current field                       mouse.cpp      mouse
//     requests.cpp  requests by number                                       documents.cpp  documents of other programs
//     kept_places.h the person stays in his row, whatever scripts do to the others

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/types.h"
#include "toolkit/rectangle.h"

namespace presentation {

struct Part;
struct Presentation;

// Send RowChanging, RowChanged and ItemChangeFocus, and take over what was typed before. 1, or -1 when it is refused.
// The mouse selects rows by itself. `next` is the field to which the person goes on: scripts hear of it then.
int32_t goToRow(Presentation& presentation, uint32_t row, bool isByMouse = false, uint32_t next = 0);
int32_t goToColumn(Presentation& presentation, uint32_t column);   // 0 for a computed one, which takes no keys
int32_t goTo(Presentation& presentation, uint32_t row, uint32_t column, bool isByMouse = false);

// Makes an item of what stands in the current field (rows/entering.h). 1, also when there is nothing; -1 when it is refused.
int32_t acceptText(Presentation& presentation);
std::vector<std::shared_ptr<Presentation>> allWithRowsOf(Presentation& presentation);   // itself first
int32_t acceptTextOfAll(Presentation& presentation);   // also what is typed in others that have its rows
// To the event MessageText, and to the person unless that refuses it. In a hidden window nobody has typed anything, but a window that
// is about to open may have failed to get its rows.
void showMessage(Presentation& presentation, const std::string& text, bool isAboutTyping);
// For the list that has the keys, before a failure is told (`platform::keepWhatIsTyped`). But not while somebody may have to stay in a field that
// he has left: the rest is meant for the next one.
void keepWhatIsTyped();
void typeText(Presentation& presentation, const std::string& text);   // as if the person had typed it
std::string typedIn(Presentation& presentation);                      // what the current field shows
HWND fieldWindow(const Presentation& presentation);                   // the control over it; 0 for none
HWND textWindow(const Presentation& presentation);   // the one that is typed into: a list may have none

// Selects no row, or one of them, in place of the others.
void selectRow(Presentation& presentation, uint32_t row, bool isSelected);   // 0 for all
bool press(Presentation& presentation, const Part& button, uint32_t row);    // false when a script stops it

// To the nearest row, by a number of rows, or by pages. The new current row, or -1.
int32_t scrollToRow(Presentation& presentation, int64_t row);
int32_t scrollRows(Presentation& presentation, int64_t rows);
int32_t scrollPage(Presentation& presentation, bool isUp);

// 1312 and its kin, from a window message or `rsSendMessage`.
intptr_t handleRequest(Presentation& presentation, uint32_t request, uintptr_t word, intptr_t value);

// What lies under the pointer: "detail" and its row, the name of a part and its row. "" outside.
struct Under {
    std::string band, part;
    uint32_t row = 0;
};
Under underPointer(Presentation& presentation);
Under partAt(Presentation& presentation, POINT point);   // of the window

// A window of the class for this presentation, or for the one that its text names; 0 when it can't be made.
HWND createWindow(uint32_t object, uint32_t extendedStyle, const char* text, uint32_t style, const RECT& place,
                  HWND parent, uint32_t id, HMODULE instance);
inline constexpr const char* window_class = "kzrs80";

}   // namespace presentation
