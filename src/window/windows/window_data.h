// What the window layer keeps for each open window of an application.

#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>

#include "window/control_data.h"
#include "window/descriptor.h"

struct FN_TOOLSET;
struct WaitingScript;   // opening.h

enum WindowType : uint32_t {   // as the application declares it
    type_main = 0,
    type_child = 1,
    type_popup = 2,
    type_response = 3,
    type_frame = 4,
    type_frame_with_help = 5,   // with a line of help at the bottom
};

enum WindowKind : uint32_t {   // as it was opened. Not the same numbers
    window_main = 0,
    window_child = 1,
    window_popup = 2,
    window_response = 3,
    window_frame = 4,
    window_sheet = 5,   // within a frame
};

inline constexpr int32_t sheet_area_id = 2000;   // the control id of a frame's client window, in which its sheets lie

enum WindowShape : uint32_t { shape_normal = 0, shape_minimized = 1, shape_maximized = 2 };

struct WindowData : FN_CTLDATA::Data {
    const char* icon = nullptr;
    WindowType type = type_main;
    WindowShape shape = shape_normal;
    ScrollSteps steps;
    bool isCentered = false;
};

struct WindowState : FN_CTLDATA::State {
    WindowKind kind = window_main;
    bool isClosing = false, isAskedToClose = false, isOpened = false;
    std::shared_ptr<WaitingScript> opener;   // of a response window; else null
    std::optional<POINT> createdAt;          // until a script gives it a place, which may be the same one
    HWND firstInTabOrder = 0, controlToFocus = 0;
    bool waitsForFocus = false;                 // a sheet or frame, until what waits has been done
    bool hasHeardItIsActive = false;            // a sheet or child
    HWND defaultButton = 0, cancelButton = 0;   // that a script has chosen last (default_button.cpp)
    HWND shownDefaultButton = 0;                // that Enter presses now
    HMENU menu = 0, sheetMenu = 0;              // the second lists the sheets
    FN_TOOLSET* toolbars = nullptr;             // a sheet has its frame's
    std::array<uint16_t, 16> toolbarGroups{};   // by toolbar number, from 0; 0 for none
    HWND helpLine = 0;
    int32_t helpLineHeight = 0;
    HFONT helpLineFont = 0;
    std::string helpText;
    HWND tooltip = 0;
    ScrollRange horizontal, vertical;
    HWND objectInPlace = 0;                     // the control whose document is edited within this window
    std::unique_ptr<FN_CTLDATA::State> links;   // with other programs (dde/links.h); null for none
};

inline namespace application {   // within the library

// The records of an open window of an application; null for anything else.
inline WindowState* windowStateOf(const FN_CTLDATA* control) {
    return control && control->type() == class_window ? &stateOf<WindowState>(*control) : nullptr;
}
WindowState* windowStateOf(HWND window);

}   // namespace application
