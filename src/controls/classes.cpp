/*
 * Registers the window classes of the library's controls from one table, and withdraws them again.
 * The object at the end of the unnamed namespace hands over a function that runs KZSHR_Init for
 * this library. KZSHR_Init and KZSHR_Term walk the same table under one lock and share
 * is_registered, whose places match the table's rows. Both can therefore be called repeatedly: a
 * row is registered only while its mark is off, and the mark goes off only when Windows has really
 * withdrawn the class.
 */
#include "controls/classes.h"

#include <iterator>

#include "controls/check_list.h"
#include "controls/masks/edit_mask.h"
#include "foundation/process/attach.h"
#include "platform/lock.h"
#include "platform/resources.h"
#include "toolkit/controls/edit.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "toolkit/windows/classes.h"

using namespace control_classes;

namespace {

constexpr uint32_t one_word = 4;

// These are bits and can be joined: the row of the older tabs is left out after a failure, and
// also counts as one when its own registration fails.
enum Role : uint8_t {
    usual = 0,
    needed = 1,   // start-up fails without it
    later = 2,    // left out when one is missing that is needed
};

struct OwnClass {
    const char* name;
    WNDPROC procedure;
    uint32_t style;   // CS_GLOBALCLASS: found by windows of every module
    uint32_t extraBytes = one_word;
    // Windows takes a system colour's index plus one in place of a brush. With 0 nothing is
    // erased, and the control's procedure has to paint its whole ground.
    HBRUSH background = COLOR_BTNFACE + 1;
    uint8_t role = usual;
    uint32_t pointer = IDC_ARROW;
};

// In the order in which they are registered.
constexpr OwnClass classes[] = {
    {image_browser, shImageBrowserWnd, CS_GLOBALCLASS, 0},
    // Fields
    {masked_edit, KZE_SuperEditWndProc, CS_GLOBALCLASS | CS_DBLCLKS, platform::controls::Edit::extra_bytes, 0, needed,
     IDC_IBEAM},
    {spin, KZE_SpinWndProc, 0, one_word, 0, needed},
    // Tabs
    {tab_control, KZTCProc, CS_GLOBALCLASS | CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, one_word, 0},
    // Choices that drop down from a toolbar
    {color_well, KZWellProc, CS_GLOBALCLASS},
    {color_well_grid, KZWellChildProc, CS_GLOBALCLASS | CS_SAVEBITS},
    {drop_down_palette, KZButtonDDProc, CS_GLOBALCLASS},
    {drop_down_palette_grid, KZButtonDDChildProc, CS_GLOBALCLASS | CS_SAVEBITS},
    // Trees
    {tree_view, KZTreeProc, CS_GLOBALCLASS | CS_DBLCLKS, one_word, 0},
    // Lists, and the headings of their columns
    {list_view, KZListViewProc, CS_GLOBALCLASS | CS_DBLCLKS, one_word, 0},
    {header, KZHeaderProc, CS_GLOBALCLASS | CS_DBLCLKS | CS_VREDRAW, one_word, 0},
    // Tips
    {tooltip, KZTooltipProc, CS_GLOBALCLASS},
    // Commands that drop down, and lists with check boxes
    {command_palette, KZCPaletteProc, CS_GLOBALCLASS, one_word, COLOR_BTNFACE + 1, later},
    {command_palette_grid, KZCPaletteChildProc, CS_GLOBALCLASS | CS_SAVEBITS, one_word, COLOR_BTNFACE + 1, later},
    {check_list, checkListProcedure, CS_GLOBALCLASS | CS_DBLCLKS, check_list_extra_bytes, 0, later},
    // Older tabs
    {old_tab_control, kzTabProc, CS_GLOBALCLASS, one_word, COLOR_BTNFACE + 1, needed | later},
};

CRITICAL_SECTION registration_lock;
bool is_registered[std::size(classes)];

const platform::windows::SystemClasses own_classes([] { KZSHR_Init(process::libraryModule()); });

}   // namespace

int32_t KZSHR_Init(HMODULE library) {
    Locked guard(registration_lock);
    bool isComplete = true;
    // The order counts, since a row marked later looks only at failures above it. If spin fails,
    // the tabs and trees are still registered but the command palettes are not; another call tries
    // again whatever has no mark.
    for (size_t i = 0; i < std::size(classes); ++i) {
        const OwnClass& each = classes[i];
        if (is_registered[i] || (each.role & later && !isComplete)) continue;
        const WNDCLASSA values{each.name,
                               each.procedure,
                               each.extraBytes,
                               each.style,
                               platform::systemCursor(each.pointer),
                               each.background,
                               0,
                               library};
        is_registered[i] = RegisterClassA(&values);
        if (each.role & needed && !is_registered[i]) isComplete = false;
    }
    return isComplete;
}

void KZSHR_Term(int32_t keepsMaskedFields) {
    Locked guard(registration_lock);
    for (size_t i = 0; i < std::size(classes); ++i) {
        const char* name = classes[i].name;
        // Addresses are compared, not letters. That works because the table's rows hold these very
        // constants.
        const bool stays = keepsMaskedFields && (name == masked_edit || name == spin);
        // Windows refuses while a window of the class exists. The mark then stays on, so that a
        // later KZSHR_Init doesn't register the name twice.
        if (is_registered[i] && !stays && UnregisterClassA(name, process::libraryModule())) is_registered[i] = false;
    }
}

int32_t KZSHR_FeatureUnsupported(HWND owner) {
    constexpr uint32_t release_text = 107, unsupported_text = 108;
    char release[40] = "", caption[32], text[300] = "";
    LoadStringA(release_text, release, sizeof release);
    wsprintfA(caption, release, 8, 0);
    LoadStringA(unsupported_text, text, sizeof text);
    MessageBeep(MB_OK);
    return MessageBoxA(owner, text, caption, MB_ICONERROR);
}
