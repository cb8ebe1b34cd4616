// The windows of toolbars: what they answer, the menu of the right mouse button, and tips.

#include <algorithm>

#include "controls/bitmap_colors.h"
#include "controls/tooltip.h"
#include "foundation/process/attach.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/near.h"
#include "platform/within_memory.h"
#include "sessions/runtime_data.h"
#include "toolkit/drawing.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"
#include "window/toolbars/tool_set.h"

using namespace toolbars;
using namespace system_classes;

namespace {

// Commands of the pop-up menu. Others are toolbars, by their ids.
enum PopupCommand : uint32_t {
    // An alignment is the id minus 300: 302 is alignment 2, and floating is alignment 4. command
    // and openPopup both calculate with this, so the five ids must stay consecutive.
    command_left = 300,   // in the order of the alignments
    command_floating = 304,
    command_texts = 305,
    command_tips = 306,
    command_customize = 307,
    command_new = 308,
};

intptr_t dockedProcedure(HWND bar, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory(intptr_t{0}, [&] { return answerBar(bar, message, word, value); });
}
intptr_t floatingProcedure(HWND bar, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory(intptr_t{0}, [&] { return answerFloating(bar, message, word, value); });
}

// Carries out a choice from the pop-up menu. Moving and customising apply to the group noted in
// capturedGroup, while the id of a toolbar shows or hides that toolbar. An id that is neither a
// fixed command nor a group's does nothing.
void command(const ToolSet& set, uint32_t id, HWND bar) {
    const auto captured = static_cast<uint32_t>(set->capturedGroup);
    switch (id) {
    case command_texts: return FN_ToolBarShowText(set.get(), !FN_ToolBarTextMode(set.get()));
    case command_tips: return FN_ToolBarShowTips(set.get(), !FN_ToolBarTipsMode(set.get()));
    case command_customize: return tell(*set, code_customize, captured, bar);
    case command_new: return tell(*set, code_new, 0, bar);
    default: break;
    }
    // Fixed commands are compared before groups are looked up, so a group needs an id outside 300
    // to 308 to be reached here. With id 302 the captured group moves to alignment 2.
    if (id >= command_left && id <= command_floating)
        FN_ToolGroupMove(set.get(), captured, id - command_left);
    else if (const ToolGroup group = findGroup(*set, id))
        toggle(set, group, place_at_once | place_tells);
}

// Turns the highlighted row into a help number. Id 0, which a separator or a closing menu gives,
// becomes 0; 302 becomes 2 like the other alignments; an id that isn't listed is taken for a
// toolbar and becomes 1.
void tellMenuHelp(const FN_TOOLSET& set, uint32_t id, HWND bar) {
    const uint32_t help = !id                                            ? 0
                          : id == command_texts                          ? 4
                          : id == command_tips                           ? 6
                          : id == command_customize                      ? 3
                          : id == command_new                            ? 5
                          : id >= command_left && id <= command_floating ? 2
                                                                         : 1;
    tell(set, code_menu_help, help, bar);
}

// ---- tips --------------------------------------------------------------------------------------------------------------

TOOLINFOA toolOf(const FN_TOOLITEM& item, HWND bar) {
    // Without a control the tool is a rectangle of the bar, known by the item's address. The
    // callback text makes the tooltip ask with TTN_NEEDTEXTA each time, so a changed text needs no
    // new registration.
    TOOLINFOA tool{.window = bar, .id = nearAddress(&item), .place = item.place, .text = LPSTR_TEXTCALLBACK};
    if (!item.control) return tool;
    // The id is now a window, and the tooltip watches that window's mouse messages itself. The bar
    // wouldn't get them, as they go to the control.
    tool.flags = TTF_IDISHWND | TTF_SUBCLASS;
    tool.id = item.control;
    return tool;
}

// By the tool's id: the item's address, or its control.
std::shared_ptr<FN_TOOLITEM> itemOfTip(const FN_TOOLSET& set, HWND bar, uint32_t id) {
    // The id is only compared and never followed as a pointer, so one that belongs to no present
    // item gives null. IsChild covers the inner windows that sendTips registers under their own
    // handles.
    for (const ToolGroup& group : groupsIn(set, bar))
        for (const auto& item : group->items)
            if (item->isInBar() && !item->isSeparator() &&
                (item->control ? item->control == id || IsChild(item->control, id) : nearAddress(item.get()) == id))
                return item;
    return nullptr;
}

// Adds or deletes the tools of the items in one bar. Deletion goes to items without a text as
// well, and the tooltip ignores a tool that it doesn't have.
void sendTips(const FN_TOOLSET& set, HWND bar, uint32_t message) {
    // The inner loop runs over a copy of the item list, which shares ownership of the items, so a
    // change to the group's own list during a message doesn't disturb it.
    for (const ToolGroup& group : groupsIn(set, bar))
        for (const auto& item : std::vector(group->items)) {
            const bool hasTip = item->isInBar() && !item->isSeparator() && !item->text.empty();
            if (message == TTM_ADDTOOLA && !hasTip) continue;   // it may have had one, which goes
            TOOLINFOA tool = toolOf(*item, bar);
            SendMessageA(set.tips, message, 0, reinterpret_cast<intptr_t>(&tool));
            if (!item->control) continue;
            if (const HWND inner = GetWindow(item->control, GW_CHILD)) {   // such as the field of a combo box
                // The inner window gets the mouse instead of the control around it, so it needs a
                // tool of its own. The flags from toolOf still fit, because the id is a window
                // again.
                tool.id = inner;
                SendMessageA(set.tips, message, 0, reinterpret_cast<intptr_t>(&tool));
            }
        }
}

intptr_t answerTip(const ToolSet& set, HWND bar, NMHDR& header) {
    // The tooltip gets only a pointer to the text, which must outlive this call. The next request
    // on the same thread overwrites it.
    static thread_local std::string text;
    // Notifications of other windows find no item, so they get neither a text nor help.
    const auto item = header.window == set->tips ? itemOfTip(*set, bar, header.id) : nullptr;
    switch (header.code) {
    case TTN_NEEDTEXTA:
        if (item) {
            text = item->look().tip();
            reinterpret_cast<NMTTDISPINFOA&>(header).text = text.c_str();
        }
        return 0;
    case TTN_SHOW:
        if (item) tellHelp(*set, *item);
        // Zero leaves the tip at the place that the tooltip has chosen.
        return 0;
    case TTN_POP: endHelp(*set); return 0;
    default: return 0;
    }
}

// Goes through all groups of the set, not just those in the bar that got the message. An item may
// lack either picture.
void changeColors(FN_TOOLSET& set) {
    for (const ToolGroup& group : set.groups)
        for (const auto& item : group->items)
            for (const HBITMAP picture : {item->picture, item->downPicture})
                if (picture) shBitmapColorMap3D(set.context, nullptr, picture);
}

}   // namespace

// Makes the tooltip window when it is first needed, and again if it has been destroyed. After a
// failed creation the next call tries once more. A null set gives 0.
HWND FN_ToolBarTipsControl(FN_TOOLSET* set) {
    if (set && !IsWindow(set->tips))
        set->tips = CreateWindowExA(WS_EX_TOOLWINDOW | WS_EX_TOPMOST, "KZTooltips16_80", "", WS_POPUP | TTS_ALWAYSTIP,
                                    CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, 0, 0,
                                    process::libraryModule(), nullptr);
    return set ? set->tips : 0;
}

void toolbars::addTips(FN_TOOLSET& set, HWND bar) {
    if (!(set.flags & set_tips)) return;
    // Has to come before sendTips, which sends to set.tips and doesn't create the window.
    FN_ToolBarTipsControl(&set);
    sendTips(set, bar, TTM_ADDTOOLA);
}
// Doesn't look at set_tips, so tools can still be removed after the flag has been cleared.
void toolbars::removeTips(FN_TOOLSET& set, HWND bar) {
    if (IsWindow(set.tips)) sendTips(set, bar, TTM_DELTOOLA);
}

void FN_ToolBarShowTips(FN_TOOLSET* set, int32_t on) {
    withSet(set, [&](const ToolSet& held) {
        // The flag changes before the refresh, so whatever asks for it from there on sees the new
        // state.
        set->flags = (set->flags & ~set_tips) | (on ? set_tips : 0);
        FN_ToolBarRefresh(set);
        tell(*held, code_tips, on != 0, held->notified);
    });
}

// ---- both kinds of bars --------------------------------------------------------------------------------------------------

void toolbars::registerClasses() {
    // The initialiser of a static local runs once, so later calls don't register the classes
    // again.
    static const int32_t registered = [] {
        constexpr uint32_t style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, words = 8;
        const WNDCLASSA docked{.name = docked_class,
                               .procedure = dockedProcedure,
                               .extraBytes = words,
                               .style = style,
                               .cursor = platform::systemCursor(IDC_ARROW)};
        // Windows takes a system colour in place of a brush when its index is given plus one.
        const WNDCLASSA floats{.name = floating_class,
                               .procedure = floatingProcedure,
                               .extraBytes = words,
                               .style = style,
                               .cursor = platform::systemCursor(IDC_ARROW),
                               .background = COLOR_BTNFACE + 1};
        return RegisterClassA(&docked) + RegisterClassA(&floats);
    }();
    static_cast<void>(registered);
}

// The first window word holds the set's address in 32 bits. It is zero until WM_CREATE has been
// answered, and the result is null until then.
ToolSet toolbars::setOf(HWND bar) {
    const auto* set = nearPointer<FN_TOOLSET>(static_cast<uint32_t>(GetWindowLongA(bar, 0)));
    return set ? set->self : nullptr;
}

// Answers the messages of a bar. Cases that return are finished here; those that break also go to
// DefWindowProcA. The set is looked up once and held in a local until the message is done.
intptr_t toolbars::answerBar(HWND bar, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_CREATE) {
        // The creator of the window must pass the set as creation data. Messages that come before
        // this one, such as WM_NCCREATE, find no set and get the default answer.
        SetWindowLongA(bar, 0, nearAddress(reinterpret_cast<const CREATESTRUCTA*>(value)->creationData));
        return 0;
    }
    const ToolSet set = setOf(bar);
    if (!set) return DefWindowProcA(bar, message, word, value);
    switch (message) {
    case WM_PAINT: {
        // Comes before BeginPaint, which takes over the area to be painted: what the sizing
        // invalidates is then drawn in this same pass.
        FN_ToolBarSize(set.get(), size_if_waiting | size_invalidates);
        PAINTSTRUCT painting;
        const HDC context = BeginPaint(bar, &painting);
        FN_ToolBarPaint(bar, context, 0);
        EndPaint(bar, &painting);
        return 0;
    }
    case WM_SYSCOLORCHANGE:
        changeColors(*set);
        InvalidateRect(bar, nullptr, 1);
        break;
    case WM_CANCELMODE:
        // Releasing the capture sends WM_CAPTURECHANGED to the bar, and endPress runs from there.
        // A capture held by another window is left alone.
        if (GetCapture() == bar) ReleaseCapture();
        break;
    case WM_CAPTURECHANGED: endPress(bar); break;
    case WM_NOTIFY: return answerTip(set, bar, *reinterpret_cast<NMHDR*>(value));
    // A value other than zero is the handle of a control, whose message goes on to the notified
    // window. Zero means a menu, and openPopup names the bar as the window that gets its choice.
    case WM_COMMAND:
        if (value)
            SendMessageA(set->notified, message, word, value);   // of a control on the bar
        else
            command(set, platform::lowHalf(static_cast<intptr_t>(word)), bar);
        return 0;
    case WM_MENUSELECT: tellMenuHelp(*set, platform::lowHalf(static_cast<intptr_t>(word)), bar); break;
    case WM_MOUSELEAVE:
        // The hot item may already be in another bar, which this late message must not disturb.
        if (hotBar() == bar) leaveHotItem();
        return 0;
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN: mouse(bar, message, word, value); break;
    default: break;
    }
    // A handler above may have led to the end of the bar, and then there is no window left for the
    // default answer.
    return IsWindow(bar) ? DefWindowProcA(bar, message, word, value) : 0;
}

// ---- the menu of the right mouse button ----------------------------------------------------------------------------------

namespace {

// Applications may have other texts for the first seven commands.
void giveTexts(const FN_TOOLSET& set, HMENU menu) {
    const FN_RUNTIME_DATA* data = set.session ? set.session->window_data : nullptr;
    const auto* given =
        data && data->application
            ? static_cast<const char*>(ob_get_ptr_field(set.session, data->application, Application::ToolbarMenuTexts))
            : nullptr;
    std::string texts = given ? given : "";
    // The texts are separated by commas: "A,B" renames 300 and 301, and the rest keep their texts.
    // An empty part between two commas gives an empty text.
    for (uint32_t id = command_left; id <= command_tips && !texts.empty(); ++id) {
        const size_t end = std::min(texts.find(','), texts.size());
        // ModifyMenuA replaces the whole row with its check mark, so openPopup calls this before
        // it sets the marks.
        ModifyMenuA(menu, id, MF_BYCOMMAND, id, texts.substr(0, end).c_str());
        texts.erase(0, end + 1);
    }
}

}   // namespace

// Two menus: for sets that can be customised, and for all others.
HMENU toolbars::makePopup() {
    // A row without a text is a separator. The first one divides the toolbars, which openPopup
    // inserts above it, from the alignments.
    static constexpr struct {
        uint32_t id;
        const char* text;
        bool onlyCustomizable;
    } rows[] = {{0, nullptr, false},
                {command_left, "&Left", false},
                {command_left + 1, "&Top", false},
                {command_left + 2, "&Right", false},
                {command_left + 3, "&Bottom", false},
                {command_floating, "&Floating", false},
                {0, nullptr, false},
                {command_customize, "&Customize...", true},
                {command_new, "&New...", true},
                {0, nullptr, true},
                {command_texts, "Show Te&xt", false},
                {command_tips, "Show &VelTips", false}};
    const HMENU both = CreateMenu();
    // The order matters: openPopup takes submenu 0 for sets that can be customised and submenu 1
    // for the others.
    for (const bool isCustomizable : {true, false}) {
        const HMENU menu = CreatePopupMenu();
        for (const auto& [id, text, onlyCustomizable] : rows)
            if (isCustomizable || !onlyCustomizable) AppendMenuA(menu, text ? MF_STRING : MF_SEPARATOR, id, text);
        AppendMenuA(both, MF_POPUP, menu, "");
    }
    return both;
}

// Completes the shared menu for this moment, shows it, and then takes out what was added. The rows
// of the toolbars go in from position 0, and count remembers how many there are.
void toolbars::openPopup(const ToolSet& set, HWND bar, const ToolGroup& group) {
    const HMENU menu = GetSubMenu(set->popup, set->flags & set_customizable ? 0 : 1);
    giveTexts(*set, menu);
    uint32_t count = 0;
    for (const ToolGroup& each : set->groups)
        if (each->isActive)
            InsertMenuA(menu, count++, MF_BYPOSITION | (each->slot->isVisible ? MF_CHECKED : 0), each->id,
                        each->slot->title.c_str());
    // Kept in a local so that the same row loses its mark afterwards, even if the group has
    // another alignment by then. Alignment 2 marks command 302.
    const uint32_t alignment = command_left + group->slot->alignment;
    CheckMenuItem(menu, alignment, MF_CHECKED);
    CheckMenuItem(menu, command_texts, set->flags & set_texts ? MF_CHECKED : MF_UNCHECKED);
    CheckMenuItem(menu, command_tips, set->flags & set_tips ? MF_CHECKED : MF_UNCHECKED);
    const POINT point = platform::pointerPlace();
    TrackPopupMenu(menu, TPM_RIGHTBUTTON, point.x, point.y, bar, nullptr);
    // Messages are handled while the menu is open, and the set may have ended meanwhile; its menu
    // isn't touched then. Otherwise the added rows go from the last to the first, for three of
    // them positions 2, 1 and 0.
    if (set->hasEnded) return;
    while (count) DeleteMenu(menu, --count, MF_BYPOSITION);
    // Only the alignment needs this. The marks of the texts and tips are set or cleared at each
    // opening.
    CheckMenuItem(menu, alignment, MF_UNCHECKED);
}
