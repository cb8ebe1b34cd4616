/*
 * Shows an embedded document in a child window of its container and turns keys, clicks and
 * commands there into messages for the office. Window messages come through `procedure` to
 * `handle`, which sends them on with places converted from pixels to twips. In the other
 * direction, `marksChanged` and `screenChanged` scroll or repaint after the document has heard
 * something. Both directions rely on `part_`, the visible rectangle, and on `hasMenus_`, without
 * which neither caret nor marks are shown. `activate` has to come first, and `leaveMenus` gives
 * back what it took from the container.
 */
#include "in_place.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "commands.h"
#include "document.h"
#include "keys.h"
#include "toolkit/contexts.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/screen.h"
#include "toolkit/window.h"
#include "toolkit/window_messages.h"

using namespace documents;
using automation::Counted;
using automation::query;
using platform::highHalf;
using platform::isDown;
using platform::lowHalf;

namespace {

constexpr char class_name[] = "EmbeddedDocument";
constexpr int32_t moved = 2;                  // beside `pressed` and `released`
constexpr int32_t left_button = 1;            // of the office, too
constexpr int32_t steps_of_wheel = 3 * 256;   // twips: three rows of a sheet

// One map for each thread, as a window's messages are handled on the thread that made it.
// `makeWindow` enters a window and the destructor removes it.
thread_local Owners<InPlace> owners;

// The sum of the bits from keys.h, so that callers can compare it exactly: shift with control
// gives 0x3000, which isn't `control_key`.
int32_t modifiers() {
    return (isDown(VK_SHIFT) ? shift_key : 0) | (isDown(VK_CONTROL) ? control_key : 0) |
           (isDown(VK_MENU) ? alt_key : 0);
}

// Turns left, top, width and height into edges: {100, 200, 50, 300} becomes {100, 200, 150, 500}.
// Whatever negative width comes, the result has a width of -1, for which the callers test.
RECT rectangleIn(const Head& head) {
    const auto& [left, top, width, height, unused, unusedToo] = head.values;
    if (width < 0) return {0, 0, -1, 0};
    return {left, top, left + width, top + std::max(0, height)};
}

HMENU popUp(std::span<const Command> commands, uint32_t first, bool isSheet) {
    const HMENU menu = CreatePopupMenu();
    for (const Command& command : commands) {
        // The identifier counts the place in the whole table, including entries left out for this
        // kind of document, because `carryOut` uses it as an index again.
        const uintptr_t id = first + static_cast<uint32_t>(&command - commands.data());
        const auto other = isSheet ? Command::Of::letters : Command::Of::sheets;
        if (command.of == other) continue;
        AppendMenuA(menu, command.text ? MF_STRING : MF_SEPARATOR, id, command.text);
    }
    return menu;
}

}   // namespace

void Marks::take(const Message& message) {
    if (message.head.kind == Kind::caret) caret = rectangleIn(message.head);
    if (message.head.kind == Kind::cellFrame) cell = rectangleIn(message.head);
    if (message.head.kind != Kind::selection) return;
    // The rectangles told replace the earlier ones, so an empty text means that nothing is
    // selected.
    selection.clear();
    const char* text = message.text.c_str();
    int32_t numbers[4];
    for (size_t i = 0; *text;) {   // separated by anything
        char* end;
        const long number = std::strtol(text, &end, 10);
        // Without a number here `strtol` doesn't move, so one character is skipped by hand.
        // Otherwise the loop would never end.
        if (end == text) {
            ++text;
            continue;
        }
        text = end;
        numbers[i++ % 4] = static_cast<int32_t>(number);
        // Every fourth number completes a rectangle: "10, 20, 30, 40" gives the edges {10, 20, 40,
        // 60}. An incomplete group at the end is dropped.
        if (i % 4 == 0) selection.push_back({numbers[0], numbers[1], numbers[0] + numbers[2], numbers[1] + numbers[3]});
    }
}

// The entry in `owners` goes before the window does, because `DestroyWindow` still sends messages.
// `procedure` then leaves them to the system instead of reaching for an object that is being
// destroyed.
InPlace::~InPlace() {
    leaveMenus();
    if (!window_) return;
    owners.erase(window_);
    DestroyWindow(window_);
}

bool InPlace::makeWindow(HWND parent) {
    // The class is registered once for the process, and the result is kept. CS_DBLCLKS is what
    // makes WM_LBUTTONDBLCLK arrive.
    static const bool isRegistered = [] {
        const WNDCLASSA type{class_name, procedure, 0, CS_DBLCLKS};
        return RegisterClassA(&type) != 0;
    }();
    if (isRegistered)
        window_ =
            CreateWindowExA(0, class_name, "", WS_CHILD | WS_CLIPSIBLINGS, 0, 0, 0, 0, parent, 0, nullptr, nullptr);
    // Messages sent during the creation come before this entry and get the default handling.
    if (window_) owners[window_] = this;
    return window_;
}

// Works in two stages: the window is made once, and the menus and the focus are taken only if
// `withMenus` asks for them, perhaps in a later call. S_FALSE means that the site doesn't allow it
// or has no window.
HRESULT InPlace::activate(IOleClientSite* site, bool withMenus, const MSG* clicked) {
    if (!window_) {
        site_ = query<IOleInPlaceSite>(site);
        HWND parent = 0;
        if (!site_ || site_->CanInPlaceActivate() != S_OK || site_->GetWindow(&parent) < 0 || !parent) return S_FALSE;
        RECT position, visible;
        OLEINPLACEFRAMEINFO info;
        HRESULT result = site_->OnInPlaceActivate();
        if (result >= 0) result = site_->GetWindowContext(frame_.out(), sheet_.out(), &position, &visible, &info);
        if (result < 0) return result;
        // Must be set before `place`, whose call of `view` already tells which part to show.
        part_ = document_.shown();
        if (!makeWindow(parent)) return E_OUTOFMEMORY;
        place(position);
        ShowWindow(window_, SW_SHOW);
    }
    if (!withMenus || hasMenus_) return S_OK;
    const HRESULT result = site_->OnUIActivate();
    if (result < 0) return result;
    // Set before `SetFocus`, which sends WM_SETFOCUS at once: `placeCaret` shows a caret only
    // while this is true. `follow` needs it too.
    hasMenus_ = true;
    SetFocus(window_);
    // `sheet_` is null where the container has no document window apart from its frame. A null
    // border space asks for no room for tools.
    for (IOleInPlaceUIWindow* const around : {static_cast<IOleInPlaceUIWindow*>(frame_.get()), sheet_.get()}) {
        if (!around) continue;
        around->SetActiveObject(&document_, document_.isSheet() ? u"Sheet" : u"Letter");
        around->SetBorderSpace(nullptr);
    }
    shareMenus();
    if (clicked)
        click(*clicked);
    else
        follow(document_.marks().caret.width() < 0 ? document_.marks().cell : document_.marks().caret);
    return S_OK;
}

// The person means the cell or the word that he has clicked on, and not the one where somebody has worked before.
void InPlace::click(const MSG& message) {
    // The halves are signed, since a place left of or above a window is negative: 0xFFFF is -1.
    POINT place{static_cast<int16_t>(lowHalf(message.value)), static_cast<int16_t>(highHalf(message.value))};
    MapWindowPoints(message.window, window_, &place, 1);
    for (const int32_t kind : {pressed, released}) mouse(kind, platform::halves(place.x, place.y), 1, left_button);
}

void InPlace::shareMenus() {
    if (!frame_) return;
    menu_ = CreateMenu();
    OLEMENUGROUPWIDTHS groups;
    if (frame_->InsertMenus(menu_, &groups) < 0) {
        DestroyMenu(std::exchange(menu_, 0));
        frame_->SetMenu(0, 0, window_);
        return;
    }
    // The container fills groups 0, 2 and 4, and the object the others, here one menu each in 1
    // and 3. With widths of 1 and 2 for the container's first two groups, Edit goes to position 1
    // and the second menu to 4, which already counts Edit.
    groups.widths[1] = groups.widths[3] = 1;
    const auto edit = static_cast<uint32_t>(groups.widths[0]),
               format = edit + 1 + static_cast<uint32_t>(groups.widths[2]);
    InsertMenuA(menu_, edit, MF_BYPOSITION | MF_POPUP, popUp(editing, first_command, document_.isSheet()), "&Edit");
    InsertMenuA(menu_, format, MF_BYPOSITION | MF_POPUP, popUp(formatting, first_format, document_.isSheet()),
                document_.isSheet() ? "&Sheet" : "&Letter");
    // The descriptor tells OLE which of the shared menus belong to this window, so that their
    // commands arrive here as WM_COMMAND.
    descriptor_ = OleCreateMenuDescriptor(menu_, &groups);
    frame_->SetMenu(menu_, descriptor_, window_);
}

// Only takes the menus off the frame or puts them back. They stay alive until `leaveMenus`, and
// `menu_` is set only where there is a frame.
void InPlace::showMenus(bool show) {
    if (menu_) frame_->SetMenu(show ? menu_ : 0, show ? descriptor_ : 0, show ? window_ : 0);
}

void InPlace::leaveMenus() {
    // The flag is cleared first, so a second call, as from the destructor after `end`, does
    // nothing.
    if (!std::exchange(hasMenus_, false)) return;
    if (std::exchange(hasCaret_, false)) DestroyCaret();
    for (IOleInPlaceUIWindow* const around : {static_cast<IOleInPlaceUIWindow*>(frame_.get()), sheet_.get()})
        if (around) around->SetActiveObject(nullptr, nullptr);
    if (menu_) {
        // The order matters: the frame lets go of the menu, then the container takes out its own
        // entries. `DestroyMenu` destroys submenus as well, and would take the container's with
        // it.
        frame_->SetMenu(0, 0, 0);
        frame_->RemoveMenus(menu_);
        OleDestroyMenuDescriptor(std::exchange(descriptor_, 0));
        DestroyMenu(std::exchange(menu_, 0));   // with the object's own
    }
    if (site_) site_->OnUIDeactivate(0);
}

void InPlace::end() {
    leaveMenus();
    // Emptied before the site is told, so that a call coming back from there can't tell it twice.
    // `leaveMenus` runs earlier because it still needs `site_`. The window is only hidden here.
    const Counted<IOleInPlaceSite> site = std::exchange(site_, {});
    if (window_) ShowWindow(window_, SW_HIDE);
    if (site) site->OnInPlaceDeactivate();
}

// The position is in the parent's pixels. The window keeps its focus and its place among its
// siblings, and a picture for the new size is asked for.
void InPlace::place(const RECT& position) {
    SetWindowPos(window_, 0, position.left, position.top, position.width(), position.height(),
                 SWP_NOZORDER | SWP_NOACTIVATE);
    view();
}

// ---- what is seen

void InPlace::view() {
    const RECT client = platform::clientArea(window_);
    // The picture has the pixels of the screen, not of the window: 300 by 200 at a scale of 2 asks
    // for 600 by 400. An empty window asks for nothing.
    const int32_t scale = std::max(1, platform::pixelScale(platform::WindowContext(window_)));
    if (!client.isEmpty()) document_.show({client.width() * scale, client.height() * scale}, part_);
}

// From twips to pixels of the window, the reverse of what `mouse` does. If 14400 twips are seen in
// 960 pixels, a place 1440 twips from the left edge of the part lies at 96. The least size of 1
// keeps the divisor from being zero.
RECT InPlace::inWindow(const RECT& place) const {
    const RECT client = platform::clientArea(window_);
    const int32_t width = std::max(1, part_.width()), height = std::max(1, part_.height());
    return {MulDiv(place.left - part_.left, client.width(), width),
            MulDiv(place.top - part_.top, client.height(), height),
            MulDiv(place.right - part_.left, client.width(), width),
            MulDiv(place.bottom - part_.top, client.height(), height)};
}

void InPlace::scrollTo(int32_t left, int32_t top) {
    // Stops at the upper and left edges of the document. An unchanged part returns early and asks
    // for no picture.
    const RECT next = part_.movedBy(std::max(0, left) - part_.left, std::max(0, top) - part_.top);
    if (next == part_) return;
    part_ = next;
    view();
    placeCaret();
}

void InPlace::follow(const RECT& place) {
    // Moves one axis just as far as needed. For a part from 0 to 1000 and a place from 1100 to
    // 1200 it gives 200, so the place ends at the edge. If the place is longer than the part, its
    // start wins: 300 to 1500 gives 300.
    const auto begin = [](int32_t from, int32_t to, int32_t first, int32_t end) {
        if (to > end) first += std::min(to - end, from - first);
        return std::min(first, from);
    };
    if (place.width() < 0 || !hasMenus_) return;
    scrollTo(begin(place.left, place.right, part_.left, part_.right),
             begin(place.top, place.bottom, part_.top, part_.bottom));
}

// The cell and the selection are drawn by `paint` and need a repaint, while the caret belongs to
// the system and is only moved. `placeCaret` is called even after `follow`, which does it only
// when the part has moved.
void InPlace::marksChanged(Kind mark) {
    const Marks& marks = document_.marks();
    if (mark == Kind::caret) {
        follow(marks.caret);
        return placeCaret();
    }
    if (mark == Kind::cellFrame) follow(marks.cell);
    InvalidateRect(window_, nullptr, 0);
}

void InPlace::placeCaret() {
    const RECT& caret = document_.marks().caret;
    const bool isSeen = hasMenus_ && caret.width() >= 0 && GetFocus() == window_;
    // The caret is made anew each time because its height may differ. `hasCaret_` remembers
    // whether there is one of this window to destroy. Both focus messages come here, so it
    // disappears when the focus goes.
    if (std::exchange(hasCaret_, isSeen)) DestroyCaret();
    if (!isSeen) return;
    const RECT place = inWindow(caret);
    CreateCaret(window_, 1, std::max(1, place.height()));
    SetCaretPos(place.left, place.top);
    ShowCaret(window_);
}

void InPlace::screenChanged() {
    InvalidateRect(window_, nullptr, 0);
}

void InPlace::paint() {
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window_, &paint);
    const RECT client = platform::clientArea(window_);
    // White stands in until there is a picture to draw. The picture is drawn afresh before the
    // marks, as inverting a selection twice would undo it.
    if (!document_.drawScreen(context, client)) FillRect(context, &client, GetStockObject(WHITE_BRUSH));
    if (const Marks& marks = document_.marks(); hasMenus_) {
        for (const RECT& each : marks.selection) {
            const RECT place = inWindow(each);
            InvertRect(context, &place);
        }
        if (marks.cell.width() >= 0) {
            // `FrameRect` draws a line one pixel wide, so a second one inside makes the frame two.
            const RECT place = inWindow(marks.cell), within = place.grownBy(-1, -1);
            for (const RECT& line : {place, within}) FrameRect(context, &line, GetStockObject(BLACK_BRUSH));
        }
    }
    EndPaint(window_, &paint);
}

// ---- what a person does

bool InPlace::takeKey(const MSG& message) {
    if (message.message != WM_KEYDOWN) return false;
    const int32_t held = modifiers();
    const auto key = static_cast<int32_t>(message.word);
    // Exact comparisons: with shift held as well, control and C aren't a copy. These commands go
    // through `carryOut` because the clipboard is handled on this side.
    if (held == control_key) {
        if (key == 'C' || key == VK_INSERT) return carryOut(copy_command), true;
        if (key == 'X') return carryOut(cut_command), true;
        if (key == 'V') return carryOut(paste_command), true;
    }
    if (held == shift_key && key == VK_INSERT) return carryOut(paste_command), true;
    if (held == shift_key && key == VK_DELETE) return carryOut(cut_command), true;
    const int32_t code = officeKey(key, held, document_.isSheet());
    if (!code) return false;
    if (code == key_escape && !document_.isSheet()) {   // nothing to give up: the person leaves
        document_.UIDeactivate();
        return true;
    }
    // Press and release are both sent when the key goes down, so WM_KEYUP isn't needed and a held
    // key repeats whole strokes. Shift with Left is sent as 1026 | 0x1000, which is 5122.
    for (const int32_t kind : {pressed, released})
        document_.tell({Kind::key, 0, {kind, key == VK_RETURN ? '\r' : 0, code | held}});
    return true;
}

void InPlace::mouse(int32_t kind, intptr_t value, int32_t clicks, int32_t buttons) {
    const RECT client = platform::clientArea(window_);
    if (client.isEmpty()) return;
    // Signed, as a drag with the mouse captured may go beyond the left or upper edge. With a part
    // that begins at 1440 and shows 14400 twips in 960 pixels, x = 96 becomes 2880.
    const int32_t x = static_cast<int16_t>(lowHalf(value)), y = static_cast<int16_t>(highHalf(value));
    document_.tell({Kind::mouse,
                    0,
                    {kind, part_.left + MulDiv(x, part_.width(), client.width()),
                     part_.top + MulDiv(y, part_.height(), client.height()), clicks, buttons, modifiers()}});
}

// Takes identifiers from the menus as well as from `takeKey`. Unknown ones, and entries without a
// name, do nothing.
void InPlace::carryOut(uint32_t command) {
    if (command == open_command) {
        document_.open();
        return;
    }
    if (command == paste_command) return document_.paste();
    if (command == copy_command || command == cut_command) {
        // Copied before the command is sent, since a cut takes the selection away.
        document_.copySelection();
        return document_.tell({Kind::command}, command == cut_command ? ".uno:Cut" : ".uno:Copy");
    }
    for (const auto& [first, commands] : {std::pair{first_command, std::span<const Command>(editing)},
                                          {first_format, std::span<const Command>(formatting)}})
        if (command >= first && command - first < commands.size() && commands[command - first].name)
            return document_.tell({Kind::command}, commands[command - first].name);
}

intptr_t InPlace::handle(uint32_t message, uintptr_t word, intptr_t value) {
    // A command or a key may make the container let go of the document, so it is held until the
    // message is done.
    const Counted<IOleObject> held(&document_);
    const HWND window = window_;
    switch (message) {
    case WM_PAINT: paint(); return 0;
    // `paint` covers the whole window, so erasing before it would only flicker.
    case WM_ERASEBKGND: return 1;
    case WM_GETDLGCODE: return DLGC_WANTALLKEYS | DLGC_WANTARROWS | DLGC_WANTTAB | DLGC_WANTCHARS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS: placeCaret(); return 0;
    case WM_KEYDOWN:
        if (takeKey({window, message, word, value, 0})) return 0;
        break;
    case WM_CHAR:
        if (word < ' ' || word == 0x7F) return 0;   // came as a key
        for (const int32_t kind : {pressed, released})
            document_.tell({Kind::key, 0, {kind, static_cast<int32_t>(word), 0}});
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (!hasMenus_) activate(document_.site(), true);
        if (GetFocus() != window) SetFocus(window);
        // With the capture, a drag goes on outside the window and its release arrives here. Moves
        // without it aren't told.
        SetCapture(window);
        mouse(pressed, value, message == WM_LBUTTONDOWN ? 1 : 2, left_button);
        return 0;
    case WM_MOUSEMOVE:
        if (GetCapture() == window) mouse(moved, value, 1, left_button);
        return 0;
    case WM_LBUTTONUP:
        if (GetCapture() != window) return 0;
        mouse(released, value, 1, left_button);
        ReleaseCapture();
        return 0;
    case WM_RBUTTONUP: {
        POINT point{static_cast<int16_t>(lowHalf(value)), static_cast<int16_t>(highHalf(value))};
        ClientToScreen(window, &point);
        const HMENU menu = popUp(editing, first_command, document_.isSheet());
        // TPM_RETURNCMD gives the choice as the result, 0 for none, instead of sending WM_COMMAND.
        const int32_t chosen = TrackPopupMenu(menu, TPM_RETURNCMD, point.x, point.y, window, nullptr);
        DestroyMenu(menu);
        if (chosen && owners.contains(window)) carryOut(static_cast<uint32_t>(chosen));
        return 0;
    }
    case WM_MOUSEWHEEL: {
        const int32_t turned = static_cast<int16_t>(highHalf(static_cast<intptr_t>(word)));
        // Turning away from the person is positive and scrolls up: 120 moves by 768 twips, and
        // half a notch by 384. Multiplying first keeps such small turns.
        scrollTo(part_.left, part_.top - turned * steps_of_wheel / WHEEL_DELTA);
        return 0;
    }
    case WM_COMMAND: carryOut(lowHalf(static_cast<intptr_t>(word))); return 0;
    default: break;
    }
    return DefWindowProcA(window, message, word, value);
}

intptr_t InPlace::procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    // `contains` comes first, as the brackets alone would add an empty entry for an unknown
    // window.
    InPlace* const found = owners.contains(window) ? owners[window] : nullptr;
    const std::shared_ptr<InPlace> own = found ? found->shared_from_this() : nullptr;   // it may end meanwhile
    if (!own) return DefWindowProcA(window, message, word, value);
    // An exception must not pass through the system's code that calls this.
    try {
        return own->handle(message, word, value);
    } catch (const std::exception&) {   // no memory: the key or the click is lost
        return 0;
    }
}
