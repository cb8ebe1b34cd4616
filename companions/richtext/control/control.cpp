#include "control/control.h"

#include <algorithm>
#include <utility>

#include "control/clipboard.h"
#include "controls/choices/colors.h"
#include "controls/rich_text.h"
#include "objmgr/instances/instance_fields.h"
#include "platform/hand_out.h"
#include "platform/within_memory.h"
#include "printing/printing.h"
#include "printing/shared_rows.h"
#include "toolkit/controls.h"
#include "toolkit/input.h"
#include "toolkit/look.h"
#include "toolkit/screen.h"
#include "toolkit/user.h"
#include "window/active_objects.h"
#include "window/descriptor.h"

namespace richtext {

namespace {

using Kept = std::shared_ptr<Control>;

// The extra words hold an address of this module's memory, which may lie anywhere.
constexpr int32_t low_word = 0, high_word = 4;
void keep(HWND window, Kept* control) {
    const auto address = reinterpret_cast<uint64_t>(control);
    SetWindowLongA(window, low_word, static_cast<int32_t>(address));
    SetWindowLongA(window, high_word, static_cast<int32_t>(address >> 32));
}
Kept* keptBy(HWND window) {
    const auto half = [&](int32_t word) { return uint64_t{static_cast<uint32_t>(GetWindowLongA(window, word))}; };
    return reinterpret_cast<Kept*>(half(high_word) << 32 | half(low_word));
}

intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_NCCREATE) {
        const bool isMade = withinMemory(false, [&] {
            keep(window, new Kept(std::make_shared<Control>(window, *reinterpret_cast<const CREATESTRUCTA*>(value))));
            return true;
        });
        return isMade ? DefWindowProcA(window, message, word, value) : 0;
    }
    Kept* kept = keptBy(window);
    if (!kept) return DefWindowProcA(window, message, word, value);
    const Kept control = *kept;   // a script may end the window meanwhile
    if (message == WM_NCDESTROY) {
        keep(window, nullptr);
        delete kept;
    }
    return withinMemory(intptr_t{0}, [&] { return control->answer(message, word, value); });
}

const struct WindowClass {
    WindowClass() {
        WNDCLASSA windowClass{"KZRTC80", procedure};
        windowClass.extraBytes = 8;
        windowClass.style = CS_GLOBALCLASS | CS_DBLCLKS;
        RegisterClassA(&windowClass);
    }
} window_class;

constexpr int32_t text_inset = 8;   // from the outer edge of the control, of which the frame has 2
constexpr int32_t scroll_bar_id = 10;

}   // namespace

Control* controlOf(const Editor& editor) {
    Kept* kept = editor.window && IsWindow(editor.window) ? keptBy(editor.window) : nullptr;
    return kept ? kept->get() : nullptr;
}

Control::Control(HWND window, const CREATESTRUCTA& creation) : window_(window), toolBar_(*editor_), ruler_(*editor_) {
    editor_->window = window;
    editor_->watcher = this;
    if (const auto* record = static_cast<const RICHTEXT_CREATION*>(creation.creationData)) takeSettings(*record);
    editors::attach(window, editor_);
}

Control::~Control() {
    editor_->watcher = nullptr;
    editor_->window = 0;
}

void Control::takeSettings(const RICHTEXT_CREATION& record) {
    Settings& settings = editor_->settings;
    settings.fieldGround = record.fieldColor;
    settings.ground = record.backColor;
    settings.hasHorizontalBar = record.horizontalBar;
    settings.hasVerticalBar = record.verticalBar;
    settings.wrapsWords = record.wordWrap;
    settings.framesPictures = record.pictureFrame;
    settings.showsReturns = record.returnsVisible;
    settings.showsSpaces = record.spacesVisible;
    settings.showsTabs = record.tabsVisible;
    settings.showsFields = record.fieldsVisible;
    settings.showsFieldNames = record.fieldNamesVisible;
    settings.hasRuler = record.rulerBar;
    settings.hasTabBar = record.tabBar;
    settings.hasToolBar = record.toolBar;
    settings.hasHeaderAndFooter = record.headerFooter;
    settings.hasMenu = record.popMenu;
    settings.undoDepth = record.undoDepth;
    if (record.pointer) settings.pointer = record.pointer.get();
    settings.isDisplayOnly = record.displayOnly;
    settings.marginLeft = record.margins[0];
    settings.marginTop = record.margins[1];
    settings.marginRight = record.margins[2];
    settings.marginBottom = record.margins[3];
    if (record.documentName) settings.documentName = record.documentName.get();
}

// ---- the editor tells

void Control::changed() {
    fieldsFilled();
    selectionChanged();
}

void Control::fieldsFilled() {
    isTold_ = false;
    if (preview_) preview_ = std::make_unique<Pages>(editor_->document(), printedPage(*editor_));
    useWidth();
    updateBars();
    if (hasFocus_ && !preview_) placeCaret();
    repaint();
}

void Control::selectionChanged() {
    wantedX_ = -1;
    scrollToCaret();
    repaint();
    toolBar_.update();
}

void Control::settingsChanged() {
    platform::setEdgeLook(window_,
                          editor_->settings.isDisplayOnly ? platform::EdgeLook::quiet : platform::EdgeLook::usual);
    arrange();
    repaint();
}

// The object's field shows it, too.
void Control::modifiedChanged() {
    constexpr uint32_t modified_field = 15;
    if (!editor_->isModified()) isTold_ = true;
    auto* session = static_cast<obThis*>(FN_RtWndProp(window_, 1));
    const auto* descriptor = static_cast<const FN_CTLDATA*>(FN_RtWndProp(window_, 3));
    if (session && descriptor && descriptor->instance)
        ob_set_int_field(session, descriptor->instance, modified_field, editor_->isModified());
}

// ---- parts

void Control::arrange() {
    const Settings& settings = editor_->settings;
    const RECT client = platform::clientArea(window_);
    parts_.tools = parts_.ruler = {client.left, client.top, client.right, client.top};
    if (settings.hasToolBar) parts_.tools.bottom += ToolBar::height;
    parts_.ruler.top = parts_.ruler.bottom = parts_.tools.bottom;
    parts_.ruler.bottom += ruler_.height();
    toolBar_.place(window_, parts_.tools);

    parts_.text = {client.left, parts_.ruler.bottom, client.right, client.bottom};
    const auto bar = [&](HWND& window, bool isWanted, uint32_t style) {
        if (isWanted == (window != 0)) return;
        if (window) DestroyWindow(std::exchange(window, 0));
        if (isWanted)
            window = CreateWindowExA(0, "scrollbar", "", WS_CHILD | WS_VISIBLE | style, 0, 0, 0, 0, window_,
                                     scroll_bar_id, nullptr, nullptr);
    };
    bar(verticalBar_, settings.hasVerticalBar, SBS_VERT);
    bar(horizontalBar_, settings.hasHorizontalBar, SBS_HORZ);
    if (verticalBar_) parts_.text.right -= GetSystemMetrics(SM_CXVSCROLL);
    if (horizontalBar_) parts_.text.bottom -= GetSystemMetrics(SM_CYHSCROLL);
    const RECT& text = parts_.text;
    if (verticalBar_)
        MoveWindow(verticalBar_, text.right, text.top, client.right - text.right, std::max(text.height(), 0), 1);
    if (horizontalBar_)
        MoveWindow(horizontalBar_, text.left, text.bottom, std::max(text.width(), 0), client.bottom - text.bottom, 1);
    parts_.text.left += text_inset - 2;
    parts_.text.top += 2;
    parts_.text.right = std::max(parts_.text.right - text_inset + 2, parts_.text.left + 1);
    parts_.text.bottom = std::max(parts_.text.bottom, parts_.text.top + 1);
    ruler_.place(parts_.ruler, parts_.text.left, parts_.text.right);
    useWidth();
    updateBars();
    if (hasFocus_) placeCaret();
}

void Control::useWidth() {
    editor_->setWidth(editor_->settings.wrapsWords ? parts_.text.width() : 0);
}

void Control::setPreview(bool on) {
    preview_ = on ? std::make_unique<Pages>(editor_->document(), printedPage(*editor_)) : nullptr;
    x_ = y_ = 0;
    if (!on) useWidth();
    updateBars();
    if (hasFocus_) on ? void(DestroyCaret()) : placeCaret();
    repaint();
}

// ---- messages

intptr_t Control::answer(uint32_t message, uintptr_t word, intptr_t value) {
    const Held held = editor_;
    const POINT point = platform::pointOf(value);
    const auto keyFlags = [] {
        return (GetKeyState(VK_SHIFT) < 0 ? 1u : 0u) | (GetKeyState(VK_CONTROL) < 0 ? 2u : 0u);
    };
    switch (message) {
    case WM_CREATE:
        editor_->settingsChanged();
        if (const char* text = reinterpret_cast<const CREATESTRUCTA*>(value)->title; text && *text)
            answerText(WM_SETTEXT, 0, reinterpret_cast<intptr_t>(text));
        return 1;
    case WM_NCDESTROY:
        endDrag();
        editor_->watcher = nullptr;
        editors::detach(window_);
        editor_->window = 0;
        return DefWindowProcA(window_, message, word, value);
    case WM_SIZE: arrange(); return 0;
    case WM_ENABLE:
    case WM_SYSCOLORCHANGE: InvalidateRect(window_, nullptr, 0); return 0;
    case WM_ERASEBKGND: return 1;   // painting covers everything
    case WM_PAINT: {
        followRow(*held);   // which may run scripts
        if (!held->window) return 0;
        PAINTSTRUCT about;
        const HDC context = word ? static_cast<HDC>(word) : BeginPaint(window_, &about);
        paint(context);
        if (!word) EndPaint(window_, &about);
        return 0;
    }
    case WM_GETDLGCODE: {   // the word is the key
        const bool leadsOut = word == VK_ESCAPE || (word == VK_TAB && GetKeyState(VK_CONTROL) >= 0);
        return DLGC_WANTCHARS | DLGC_WANTARROWS | DLGC_HASSETSEL | (isChangeable() && !leadsOut ? DLGC_WANTALLKEYS : 0);
    }

    case WM_SETFOCUS:
        hasFocus_ = true;
        if (!preview_) placeCaret();
        repaint();
        tell(*held, Notice::focus_gained);
        return 0;
    case WM_KILLFOCUS:
        hasFocus_ = false;
        endDrag();
        DestroyCaret();
        repaint();
        tell(*held, Notice::focus_lost);
        return 0;
    case WM_KEYDOWN:
        ignoresCharacter_ = tell(*held, Notice::key, static_cast<uint32_t>(word), keyFlags()) != 0;
        if (!held->window || ignoresCharacter_) return 0;
        ignoresCharacter_ = pressKey(static_cast<int32_t>(word));
        return DefWindowProcA(window_, message, word, value);
    case WM_CHAR:
        if (!std::exchange(ignoresCharacter_, false)) typeCharacter(static_cast<uint32_t>(word));
        return 0;

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
        if (!platform::takeFocus(window_)) return 0;
        if (!held->window || toolBar_.press(point) || ruler_.press(point)) return 0;
        if (tell(*held, message == WM_LBUTTONDOWN ? Notice::left_pressed : Notice::double_clicked) == 0 && held->window)
            pressMouse(point, word & MK_SHIFT, message == WM_LBUTTONDBLCLK);
        return 0;
    case WM_MOUSEMOVE:
        toolBar_.point(point);
        if (ruler_.drag(point)) return 0;
        if (isDragging_)
            dragMouse(point);
        else
            tell(*held, Notice::mouse_moved);
        return 0;
    case WM_MOUSELEAVE: toolBar_.point({-1, -1}); return 0;
    case WM_LBUTTONUP: {
        const bool wasText = !ruler_.release() && GetCapture() == window_;
        if (GetCapture() == window_) ReleaseCapture();
        if (wasText) tell(*held, Notice::left_released);
        return 0;
    }
    case WM_CAPTURECHANGED:
        ruler_.cancel();
        endDrag();
        return 0;
    case WM_RBUTTONDOWN:
        if (!platform::takeFocus(window_)) return 0;
        tell(*held, Notice::right_pressed);
        return 0;
    case WM_RBUTTONUP:
        if (tell(*held, Notice::right_released) != 0 || !held->window) return 0;
        return DefWindowProcA(window_, message, word, value);   // which asks for the menu
    case WM_CONTEXTMENU:
        if (!editor_->settings.hasMenu) return DefWindowProcA(window_, message, word, value);
        openMenu(point);
        return 0;
    case WM_TIMER:   // the mouse rests outside while text is selected
        dragMouse(platform::mapped(platform::pointerPlace(), 0, window_));
        return 0;
    case WM_MOUSEWHEEL: {
        turned_ += static_cast<int16_t>(platform::highHalf(static_cast<intptr_t>(word)));
        const int32_t steps = turned_ / WHEEL_DELTA;
        turned_ %= WHEEL_DELTA;
        if (steps) scrollTo(x_, y_ - steps * 3 * editor_->layouter().fonts.of({}).ascent);
        return 0;
    }
    case WM_SETCURSOR: {
        const POINT mouse = platform::mapped(platform::pointerPlace(), 0, window_);
        if (DefWindowProcA(window_, message, word, value)) return 1;   // the application has one for it
        if (platform::lowHalf(value) != HTCLIENT || static_cast<HWND>(word) != window_) return 0;
        SetCursor(platform::systemCursor(parts_.text.contains(mouse) && !preview_ ? IDC_IBEAM : IDC_ARROW));
        return 1;
    }
    case WM_VSCROLL:
        scrollByBar(true, static_cast<uint32_t>(word));
        tell(*held, Notice::scrolled);
        return 0;
    case WM_HSCROLL:
        scrollByBar(false, static_cast<uint32_t>(word));
        tell(*held, Notice::scrolled_sideways);
        return 0;
    case WM_COMMAND:
        return toolBar_.command(platform::lowHalf(static_cast<intptr_t>(word)),
                                platform::highHalf(static_cast<intptr_t>(word)));

    case WM_CUT:
    case WM_COPY:
    case WM_PASTE:
    case WM_CLEAR:
    case WM_UNDO: return command(message);
    case WM_SETTEXT:
    case WM_GETTEXT:
    case WM_GETTEXTLENGTH: return answerText(message, word, value);
    case EM_GETMODIFY: return !isTold_;
    case EM_SETMODIFY: isTold_ = !word; return 0;
    case EM_CANUNDO: return editor_->canUndo();
    default:
        return message >= request_line_count && message <= request_char_format
                   ? answerRequest(message, word, value)
                   : DefWindowProcA(window_, message, word, value);
    }
}

intptr_t Control::answerText(uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_SETTEXT) {
        const char* text = reinterpret_cast<const char*>(value);
        Document document;
        document[Band::body].exchange({}, fragmentOf(text ? text : "", {}, {}));
        editor_->open(std::move(document));
        return 1;
    }
    const Story& body = editor_->document()[Band::body];
    const std::string text = body.text({{}, body.end()});
    return message == WM_GETTEXTLENGTH
               ? static_cast<intptr_t>(text.size())
               : platform::handOutCut(text, reinterpret_cast<char*>(value), static_cast<uint32_t>(word));
}

}   // namespace richtext

// What the object's fields say, after a script has changed one.
KZ_API void rtcTakeSettings(HWND window, const RICHTEXT_CREATION* record) {
    withinMemory(0, [&] {
        const richtext::Held editor = richtext::editors::find(window);
        richtext::Control* control = editor ? richtext::controlOf(*editor) : nullptr;
        if (!control) return 0;
        control->takeSettings(*record);
        editor->setModified(record->modified);
        editor->settingsChanged();
        return 1;
    });
}
