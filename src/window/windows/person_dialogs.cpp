// What a script opens over its active window for a moment: the choice of a colour, and help.
//
// Pages of the web and of help files open in the browser, but for those of the kind ".hlp", which nothing here can read. A short text
// stands in a small window below the control, until the person presses a key or a button.

#include <algorithm>
#include <string>

#include "foundation/text/multibyte.h"
#include "objmgr/handlers/call.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "platform/help_file.h"
#include "platform/user.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/contexts.h"
#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/window.h"
#include "window/active_objects.h"

using namespace sysfunc;

namespace {

// ---- colours

constexpr uint32_t custom_color_count = 16;
constexpr COLORREF white = 0xFFFFFF;

ob_narray* customColorsIn(obThis* session, const OT_REFPAK* variable) {
    return variable ? arrayIn(session, references::target(session, variable)) : nullptr;
}

// A bounded array gets as many as it has room for.
void keepCustomColors(obThis* session, ob_narray* array, const COLORREF* colors) {
    const bool canGrow = ot_is_array_unbounded(session, array) != 0;
    const uint32_t count =
        canGrow ? custom_color_count : std::min(ot_array_num_items(session, array), custom_color_count);
    for (uint32_t i = 0; i < count; ++i)
        if (OB_DATA_NODE* item = ot_array_index(session, array, i)) item->set(colors[i], long_flags, type_long);
}

// ---- help

bool endsWith(std::string_view name, std::string_view end) {
    return name.size() > end.size() &&
           text::compareTextNoCase(std::string(name.substr(name.size() - end.size())).c_str(), end.data()) == 0;
}

bool isWebPage(std::string_view file) {
    return endsWith(file, ".htm") || endsWith(file, ".html");
}

constexpr std::string_view within_file = "::/";

// "shop.chm::/prices.htm", or "shop.chm" alone.
struct HelpName {
    std::string file, part;
    explicit HelpName(const std::string& name) {
        const size_t end = std::min(name.find(within_file), name.size());
        file = name.substr(0, end);
        if (end < name.size()) part = name.substr(end + within_file.size());
    }
    bool isHelpFile() const { return endsWith(file, ".chm"); }
};

enum HelpCommand { help_of_number = 1, help_of_keyword = 2 };

bool showHelpFile(obThis* session, const HelpName& name, int32_t command, OB_DATA_NODE* topic) {
    platform::HelpTopic wanted{.page = name.part, .number = {}, .keyword = ""};
    if (topic) {
        const bool isText = topic->type == type_string;
        if (command != (isText ? help_of_keyword : help_of_number)) return false;
        if (isText)
            wanted.keyword = static_cast<const char*>(ot_get_valptr(session, topic));
        else
            wanted.number = topic->value;
    }
    return platform::showHelp(name.file, wanted);
}

uint32_t helpCommand(int32_t command, bool hasTopic) {   // 0 for what makes no sense
    if (hasTopic) return command == help_of_number ? HELP_CONTEXT : command == help_of_keyword ? HELP_PARTIALKEY : 0;
    return command == 3 ? HELP_FINDER : HELP_CONTENTS;
}

// Gone with the next key or click, here or anywhere else.
intptr_t answerNote(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    const bool isLeft = message == WM_ACTIVATE && platform::lowHalf(static_cast<intptr_t>(word)) == WA_INACTIVE;
    if (isLeft || message == WM_KEYDOWN || message == WM_SYSKEYDOWN || message == WM_LBUTTONDOWN ||
        message == WM_RBUTTONDOWN) {
        PostMessageA(window, WM_CLOSE, 0, 0);
        return 0;
    }
    WNDCLASSA found{};
    GetClassInfoA(nullptr, "static", &found);
    return CallWindowProcA(found.procedure, window, message, word, value);
}

bool showNote(HWND owner, POINT top, const std::string& text) {
    constexpr int32_t widest = 320, frame = 1;
    const HGDIOBJ font = GetStockObject(DEFAULT_GUI_FONT);
    RECT place{0, 0, widest, 0};
    DrawTextA(platform::Measuring(owner, font), text.c_str(), -1, &place, DT_CALCRECT | DT_WORDBREAK);
    const int32_t width = place.width() + 2 * frame, height = place.height() + 2 * frame;
    const HWND note = CreateWindowExA(WS_EX_TOOLWINDOW, "static", text.c_str(), WS_POPUP | WS_BORDER, top.x - width / 2,
                                      top.y, width, height, owner, 0, nullptr, nullptr);
    if (!note) return false;
    SendMessageA(note, WM_SETFONT, font, 0);
    SetWindowLongA(note, GWL_WNDPROC, reinterpret_cast<intptr_t>(answerNote));
    ShowWindow(note, SW_SHOW);
    SetFocus(note);
    return true;
}

}   // namespace

// 1 when the person has chosen one. Never null: without a colour to begin with it fails.
SYSTEM_FUNCTION(fnChooseColor) {
    Arguments arguments(session, count);
    OT_REFPAK* color = arguments.variable();
    OT_REFPAK* customColors = arguments.hasMore() ? arguments.variable() : nullptr;
    const OB_DATA_NODE* before = color ? references::target(session, color) : nullptr;
    const HWND owner = FN_RtActiveWnd(session);
    if (arguments.anyNull() || !before || before->isNull() || !FN_ActObjHasHwnd(session, owner))
        return giveInteger(session, -1);

    COLORREF colors[custom_color_count];
    std::ranges::fill(colors, white);
    if (ob_narray* array = customColorsIn(session, customColors))
        for (uint32_t i = 0; i < std::min(ot_array_num_items(session, array), custom_color_count); ++i)
            if (const OB_DATA_NODE* item = ot_array_index(session, array, i)) colors[i] = item->value;
    CHOOSECOLORA dialog{owner, before->value, colors, CC_FULLOPEN | CC_RGBINIT};
    if (!ChooseColorA(&dialog)) return giveInteger(session, 0);
    ot_assign_ref_long(session, color, static_cast<int32_t>(dialog.result), 0);
    if (ob_narray* array = customColorsIn(session, customColors)) keepCustomColors(session, array, colors);
    return giveInteger(session, 1);
}

SYSTEM_FUNCTION(fnShowHelp) {
    Arguments arguments(session, count);
    const std::string file(arguments.text());
    const int32_t command = arguments.item();
    const bool hasTopic = arguments.hasMore();
    OB_DATA_NODE* topic = hasTopic ? arguments.cell() : nullptr;
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    const std::string page = file.substr(0, file.find('>'));   // the name of a window may follow
    if (const HelpName name(page); name.isHelpFile())
        return giveInteger(session, showHelpFile(session, name, command, topic) ? 1 : -1);
    if (isWebPage(page)) return giveInteger(session, !hasTopic && platform::openInBrowser(page.c_str()) ? 1 : -1);
    const uint32_t wanted = helpCommand(command, hasTopic);
    const bool isShown =
        !file.empty() && wanted && WinHelpA(GetActiveWindow(), file.c_str(), wanted, topic ? topic->value : 0);
    return giveInteger(session, isShown ? 1 : -1);
}

SYSTEM_FUNCTION(fnShowPopupHelp) {
    Arguments arguments(session, count);
    const std::string text(arguments.text());
    const FN_CTLDATA* control = FN_CtlFromInst(session, arguments.object());
    const int32_t topic = arguments.number();
    if (arguments.anyNull()) return giveInteger(session, -1, true);
    const HWND owner = FN_RtActiveWnd(session);
    if (!control || !FN_ActObjHasHwnd(session, owner)) return giveInteger(session, -1);
    const RECT place = platform::windowPlace(control->window);
    const int32_t middle = (place.left + place.right) / 2;
    bool isShown = false;
    if (endsWith(text, ".hlp")) {
        WinHelpA(owner, text.c_str(), HELP_SETPOPUP_POS, platform::halves(middle, (place.top + place.bottom) / 2));
        isShown = WinHelpA(owner, text.c_str(), HELP_CONTEXTPOPUP, static_cast<uint32_t>(topic)) != 0;
    } else {
        const HelpName name(text);
        const std::string note = text.find(within_file) == std::string::npos ? text
                                 : name.isHelpFile()
                                     ? platform::textOfHelp(name.file, name.part, static_cast<uint32_t>(topic))
                                     : "";
        isShown = !note.empty() && showNote(owner, {middle, place.bottom}, note);
    }
    return giveInteger(session, isShown ? 1 : -1);
}
