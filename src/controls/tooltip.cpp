/*
 * Keeps a list of tool records for one tip window and decides when the tip comes and goes. Mouse
 * messages reach relay() through TTM_RELAYEVENT, sent by the program or by KZTooltipSubclassProc
 * from a watched window. From them relay() sets current_ and starts a timer; answerTimer() then
 * shows the tip, ends it or moves on to another tool. Notifications run the program's code in the
 * middle of these steps, and it may change the tools, so what follows one looks the tool up again
 * or checks current_. hide() needs current_ to tell whose tip goes, so it comes before current_ is
 * cleared.
 */
#include "controls/tooltip.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "controls/classes.h"
#include "controls/fonts/fonts.h"
#include "platform/resources.h"
#include "platform/text.h"
#include "toolkit/contexts.h"
#include "toolkit/controls/recorded.h"
#include "toolkit/input.h"
#include "toolkit/parameters.h"

using namespace platform;
using platform::controls::Painting;

namespace {

constexpr int32_t margin = 3;           // around the text
constexpr int32_t below_pointer = 20;   // also how far the tip stays from the lower end of the screen
constexpr int32_t above_pointer = 5;
// rest_timer ticks at rest_interval while a tip is up, so the showing time is counted in steps of
// 250 ms.
constexpr uint32_t show_timer = 1, rest_timer = 2, rest_interval = 250;
constexpr const char* subclass_name = "TOOLTIPSUBCLASS";

// Null lies below 0x10000 and counts as a number too, so a text that fails this test is not null.
bool isNumber(const char* text) {   // of a text, in place of one
    return reinterpret_cast<uintptr_t>(text) < 0x10000;
}

std::string textOfNumber(const char* number) {
    char text[tip_text_size] = "";
    LoadStringA(static_cast<uint32_t>(reinterpret_cast<uintptr_t>(number)), text, sizeof text);
    return text;
}

// The character after a '&' is taken as it is, so "Save &As" becomes "Save As" and "A&&B" becomes
// "A&B". A '&' at the very end is dropped.
std::string withoutPrefixes(const std::string& text) {
    std::string shown;
    for (size_t place = 0; place < text.size(); ++place) {
        if (text[place] == '&' && ++place == text.size()) break;
        shown += text[place];
    }
    return shown;
}

class Tooltip : public controls::Recorded<Tooltip> {
    friend Recorded;

    Tooltip(HWND window, const CREATESTRUCTA&) : window_(window) {
        NONCLIENTMETRICSA metrics;
        if (SystemParametersInfoA(SPI_GETNONCLIENTMETRICS, sizeof metrics, &metrics, 0))
            font_ = ownFont_ = shCreateFontIndirect(&metrics.statusFont);
        if (!font_) font_ = GetStockObject(ANSI_VAR_FONT);
    }
    ~Tooltip() {
        if (ownFont_) DeleteObject(ownFont_);
    }

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);
    intptr_t answerTools(uint32_t message, uintptr_t word, intptr_t value);

    bool is(uint32_t style) const { return styleOf(window_) & style; }
    void becomePopUp() const;
    void setFont(HFONT font, bool redraw);
    void setDelay(uintptr_t which, int32_t milliseconds);

    // ---- tools ----
    int32_t find(const TOOLINFOA* named) const;   // by window and id; -1 for none
    int32_t toolAt(HWND window, POINT point) const;
    int32_t toolUnderPointer() const;
    TOOLINFOA& tool(int32_t index) { return tools_[static_cast<size_t>(index)]; }
    bool add(const TOOLINFOA* added);
    void remove(int32_t index);
    void replace(int32_t index, const TOOLINFOA& with);
    static bool handOut(const TOOLINFOA& tool, TOOLINFOA* out);
    static void handOutText(const TOOLINFOA& tool, char* out);

    // ---- the mouse, as it is on tools ----
    static HWND windowOf(const TOOLINFOA& tool) { return tool.flags & TTF_IDISHWND ? tool.id : tool.window; }
    void subclass(HWND window) const;
    void release(HWND window) const;
    void relay(const MSG& message);
    void answerTimer(uintptr_t timer);
    void enter(int32_t index, int32_t delay);
    void leave();

    // ---- the tip ----
    std::string textOf(int32_t index);
    void show();
    void hide();
    void setTimer(uint32_t timer, int32_t milliseconds);
    void stopTimer();
    intptr_t notify(int32_t index, NMHDR& header, int32_t code) const;
    void paint(HDC given) const;

    const HWND window_;
    // font_ is what measuring and painting use. ownFont_ is set only while the font made in the
    // constructor is still held, and it is the one that gets deleted; stock fonts and those from
    // WM_SETFONT are left alone.
    HFONT font_ = 0, ownFont_ = 0;
    bool isActive_ = true;
    // In milliseconds. initialDelay_ counts when the pointer comes from no tool, nextDelay_ when
    // it comes straight from another one.
    int32_t initialDelay_ = 750, showTime_ = 5000, nextDelay_ = 250;
    int32_t current_ = -1;   // the tool under the pointer
    uint32_t timer_ = 0;
    int32_t remaining_ = 0;   // milliseconds that the tip has left
    // A notification can make this vector grow or shrink, so no reference into it may be used
    // after one.
    std::vector<TOOLINFOA> tools_;
    // The text as drawn, with prefixes already taken out; paint() uses it without asking the
    // program again.
    std::string text_;
};

// ---- messages ---------------------------------------------------------------------------------------------------------------

intptr_t Tooltip::answer(uint32_t message, uintptr_t word, intptr_t value) {
    switch (message) {
    case WM_CREATE: becomePopUp(); return 0;
    case WM_DESTROY:
        // Watched windows have to be released before the tip is gone, or their procedure would go
        // on relaying to a dead window.
        stopTimer();
        for (const TOOLINFOA& each : tools_)
            if (each.flags & TTF_SUBCLASS) release(windowOf(each));
        tools_.clear();
        current_ = -1;
        return DefWindowProcA(window_, message, word, value);
    case WM_PAINT: paint(static_cast<HDC>(word)); return 0;
    case WM_WININICHANGE: return 0;
    case WM_SETFONT: setFont(static_cast<HFONT>(word), value != 0); return 0;
    case WM_GETFONT: return font_;
    case WM_TIMER: answerTimer(word); return 0;
    case WM_MOUSEMOVE: leave(); return 0;   // over the tip itself
    case TTM_ACTIVATE:
        if (isActive_ == (word != 0)) return 0;
        isActive_ = word != 0;
        // An inactive tip ignores relayed messages, so one that is up now would otherwise stay
        // until its timer noticed.
        if (!isActive_) leave();
        return 0;
    case TTM_SETDELAYTIME: setDelay(word, static_cast<int32_t>(value)); return 0;
    case TTM_RELAYEVENT:
        if (value) relay(*reinterpret_cast<const MSG*>(value));
        return 0;
    case TTM_HITTESTA: {
        const auto* test = reinterpret_cast<const TTHITTESTINFOA*>(value);
        return test && toolAt(test->window, test->point) >= 0;
    }
    case TTM_WINDOWFROMPOINT: return value ? WindowFromPoint(*reinterpret_cast<const POINT*>(value)) : 0;
    default: return answerTools(message, word, value);
    }
}

intptr_t Tooltip::answerTools(uint32_t message, uintptr_t word, intptr_t value) {
    auto* info = reinterpret_cast<TOOLINFOA*>(value);
    const auto count = static_cast<int32_t>(tools_.size());
    switch (message) {
    case TTM_GETTOOLCOUNT: return count;
    case TTM_ADDTOOLA: return add(info);
    // The word is compared before it is narrowed, so a huge one can't turn into a negative index.
    case TTM_ENUMTOOLSA: return word < tools_.size() && handOut(tool(static_cast<int32_t>(word)), info);
    case TTM_GETCURRENTTOOLA: return current_ >= 0 && handOut(tool(current_), info);
    case TTM_DELTOOLA:
    case TTM_NEWTOOLRECTA:
    case TTM_GETTOOLINFOA:
    case TTM_SETTOOLINFOA:
    case TTM_GETTEXTA:
    case TTM_UPDATETIPTEXTA: break;
    default: return DefWindowProcA(window_, message, word, value);
    }
    // From here on the record must name a tool. find() refuses null and records of another size,
    // so `info` can be used below without a check.
    const int32_t index = find(info);
    if (index < 0) return 0;
    switch (message) {
    case TTM_DELTOOLA: remove(index); break;
    case TTM_NEWTOOLRECTA: tool(index).place = info->place; break;
    case TTM_GETTOOLINFOA: return handOut(tool(index), info);
    case TTM_SETTOOLINFOA: replace(index, *info); break;
    case TTM_GETTEXTA:
        // A number or the callback mark has no characters to copy, so the pointer itself is handed
        // back. A real text is copied into the sender's buffer instead.
        if (const char* text = tool(index).text; isNumber(text) || text == LPSTR_TEXTCALLBACK)
            info->text = tool(index).text;
        else
            handOutText(tool(index), info->text);
        break;
    // TTM_UPDATETIPTEXTA is what remains. Flags and window stay as they were, so unlike in
    // replace() the watching needs no change.
    default: tool(index).instance = info->instance; tool(index).text = info->text;
    }
    return 0;
}

void Tooltip::becomePopUp() const {
    // The other style bits must survive, since is() reads the TTS_ flags from the same value.
    const uint32_t style = (styleOf(window_) & ~(WS_CHILD | WS_CAPTION)) | WS_POPUP;
    SetWindowLongA(window_, GWL_STYLE, static_cast<intptr_t>(style));
    SetWindowLongA(window_, GWL_EXSTYLE, GetWindowLongA(window_, GWL_EXSTYLE) | WS_EX_TOOLWINDOW | WS_EX_TOPMOST);
}

void Tooltip::setFont(HFONT font, bool redraw) {
    font_ = font;
    // Clearing ownFont_ while deleting keeps the destructor from deleting the font a second time.
    if (ownFont_) DeleteObject(std::exchange(ownFont_, 0));
    if (redraw) InvalidateRect(window_, nullptr, 1);
}

void Tooltip::setDelay(uintptr_t which, int32_t milliseconds) {
    // Leaves room for the tenfold below: 214748364 * 10 is 2147483640, which still fits.
    constexpr int32_t longest = INT32_MAX / 10;
    milliseconds = std::clamp(milliseconds, 0, longest);
    switch (which) {
    // 500 gives 500 ms for both delays and 5000 ms of showing.
    case TTDT_AUTOMATIC:
        initialDelay_ = nextDelay_ = milliseconds;
        showTime_ = milliseconds * 10;
        break;
    case TTDT_RESHOW: nextDelay_ = milliseconds; break;
    case TTDT_AUTOPOP: showTime_ = milliseconds; break;
    case TTDT_INITIAL: initialDelay_ = milliseconds; break;
    default: break;
    }
}

// ---- tools --------------------------------------------------------------------------------------------------------------------

int32_t Tooltip::find(const TOOLINFOA* named) const {
    // Callers rely on this: any index but -1 means that the record is there and has the right
    // size. Of several tools with the same window and id the first is found.
    if (!named || named->size != sizeof *named) return -1;
    const auto found = std::ranges::find_if(
        tools_, [&](const TOOLINFOA& each) { return each.window == named->window && each.id == named->id; });
    return found == tools_.end() ? -1 : static_cast<int32_t>(found - tools_.begin());
}

int32_t Tooltip::toolAt(HWND window, POINT point) const {
    const auto found = std::ranges::find_if(tools_, [&](const TOOLINFOA& each) {
        // A tool that is a whole window is matched by its handle alone and its `place` is ignored.
        // For others the point must be in client coordinates of `window`. Where tools overlap, the
        // first in the list wins.
        return each.flags & TTF_IDISHWND ? each.id == window : each.window == window && each.place.contains(point);
    });
    return found == tools_.end() ? -1 : static_cast<int32_t>(found - tools_.begin());
}

int32_t Tooltip::toolUnderPointer() const {
    POINT point = pointerPlace();
    // Asked by message, not directly, so that a program which has subclassed the tip can name
    // another window.
    const auto window =
        static_cast<HWND>(SendMessageA(window_, TTM_WINDOWFROMPOINT, 0, reinterpret_cast<intptr_t>(&point)));
    return toolAt(window, mapped(point, 0, window));
}

bool Tooltip::add(const TOOLINFOA* added) {
    if (!added || added->size != sizeof *added) return false;
    tools_.push_back(*added);
    if (added->flags & TTF_SUBCLASS) subclass(windowOf(*added));
    return true;
}

void Tooltip::remove(int32_t index) {
    if (index == current_) {
        // A copy, because leave() may send TTN_POP and the index may no longer fit afterwards.
        const TOOLINFOA removed = tool(index);
        leave();
        index = find(&removed);   // whoever heard of it may have changed the tools
        if (index < 0) return;
    }
    tools_.erase(tools_.begin() + index);
    // The tools behind the erased one move down: with current_ at 3, erasing tool 1 makes it 2.
    if (index < current_) --current_;
}

void Tooltip::replace(int32_t index, const TOOLINFOA& with) {
    // The old record says which window to let go, so this comes before it is overwritten.
    if (tool(index).flags & TTF_SUBCLASS) release(windowOf(tool(index)));
    tool(index) = with;
    if (with.flags & TTF_SUBCLASS) subclass(windowOf(with));
}

bool Tooltip::handOut(const TOOLINFOA& tool, TOOLINFOA* out) {
    if (!out || out->size != sizeof *out) return false;
    // Overwriting the record also overwrites the caller's `text`, which says where the characters
    // are to go, so it is kept first and put back.
    char* const room = out->text;
    *out = tool;
    if (isNumber(tool.text) || tool.text == LPSTR_TEXTCALLBACK) return true;
    out->text = room;
    handOutText(tool, room);
    return true;
}

void Tooltip::handOutText(const TOOLINFOA& tool, char* out) {
    // Null stops here as well, so a caller that wants no text can leave the pointer empty.
    // Otherwise the buffer must have room for tip_text_size characters.
    if (isNumber(out) || out == LPSTR_TEXTCALLBACK) return;
    const std::string_view text = tool.text;
    // 79 characters still go whole; from 80 on the text is cut, so that the NUL has its place.
    const uint32_t length = text.size() < tip_text_size ? static_cast<uint32_t>(text.size())
                                                        : wholeCharacters(tool.text, tip_text_size - 1);
    text.copy(out, length);
    out[length] = '\0';
}

// ---- the mouse, as it is on tools -------------------------------------------------------------------------------------------------

struct Subclassed {   // what a window of a tool keeps as a property
    HWND tip;         // 0: nobody wants to know any more
    WNDPROC before;
};

Subclassed* subclassedOf(HWND window) {
    return nearPointer<Subclassed>(GetPropA(window, subclass_name));
}

void Tooltip::subclass(HWND window) const {
    // A window has one record, and the latest tip takes it over. Installing the procedure twice
    // would store it as its own `before`, and calls would go round without end.
    if (Subclassed* known = subclassedOf(window)) {
        known->tip = window_;
        return;
    }
    const auto before = reinterpret_cast<WNDPROC>(GetWindowLongA(window, GWL_WNDPROC));
    if (!before) return;
    // The record must hang on the window before the procedure is changed, because
    // KZTooltipSubclassProc finds `before` through it. Once SetPropA has succeeded the window owns
    // it, until release() or WM_NCDESTROY deletes it.
    auto made = std::make_unique<Subclassed>(window_, before);
    if (!SetPropA(window, subclass_name, nearAddress(made.get()))) return;
    made.release();
    SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(KZTooltipSubclassProc));
}

void Tooltip::release(HWND window) const {
    Subclassed* known = subclassedOf(window);
    // A window that another tip has taken over since is left to that one.
    if (!known || known->tip != window_) return;
    // This alone ends the relaying. If the record has to stay, it goes with the window's
    // WM_NCDESTROY.
    known->tip = 0;
    // Where somebody else has subclassed it since, the chain stays.
    if (GetWindowLongA(window, GWL_WNDPROC) != reinterpret_cast<intptr_t>(KZTooltipSubclassProc)) return;
    SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(known->before));
    RemovePropA(window, subclass_name);
    delete known;
}

void Tooltip::relay(const MSG& message) {
    if (!isActive_ || (!is(TTS_ALWAYSTIP) && !GetActiveWindow())) return;
    switch (message.message) {
    case WM_MOUSEMOVE: {
        if (message.word & (MK_LBUTTON | MK_RBUTTON | MK_MBUTTON)) return;
        const int32_t index = toolAt(message.window, pointOf(message.value));
        // Moves within the same tool don't start the delay again; it runs from the pointer's
        // arrival.
        if (index == current_) return;
        if (index < 0) return leave();
        return enter(index, current_ < 0 ? initialDelay_ : nextDelay_);
    }
    // A click hides the tip but keeps current_, so further moves on this tool don't bring it back
    // until the pointer has been elsewhere.
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_MBUTTONDOWN:
    case WM_MBUTTONUP: return hide();
    default: return;
    }
}

void Tooltip::enter(int32_t index, int32_t delay) {
    // hide() may send TTN_POP, in which the program can change the list. The copy lets find() tell
    // where the tool is now, or that it is gone.
    const TOOLINFOA entered = tool(index);
    hide();
    current_ = find(&entered);
    if (current_ >= 0) setTimer(show_timer, delay);
}

void Tooltip::leave() {
    hide();
    current_ = -1;
}

void Tooltip::answerTimer(uintptr_t timer) {
    // KillTimer doesn't take back a WM_TIMER that is already queued; such a late one no longer
    // matches timer_.
    if (timer != timer_) return;
    const int32_t index = toolUnderPointer();
    if (timer == show_timer) {
        stopTimer();
        // While show_timer runs the tip isn't up, as enter() has hidden it, so there is nothing to
        // pop.
        if (index < 0 || index != current_) {
            current_ = -1;
            return;
        }
        remaining_ = showTime_;
        // Started before show(), so that a hide() caused by its notifications stops this timer
        // too.
        setTimer(rest_timer, rest_interval);
        return show();
    }
    remaining_ -= static_cast<int32_t>(rest_interval);
    // 5000 ms reach 0 at the 20th tick and fall below it at the 21st, when the tip goes. current_
    // stays, so it doesn't reappear on the same tool.
    if (remaining_ < 0) hide();
    if (index == current_) return;
    if (index < 0) return leave();
    enter(index, nextDelay_);
}

// ---- the tip ------------------------------------------------------------------------------------------------------------------------

intptr_t Tooltip::notify(int32_t index, NMHDR& header, int32_t code) const {
    const TOOLINFOA& told = tools_[static_cast<size_t>(index)];
    header = {window_, told.id, code};
    // For TTN_NEEDTEXTA the receiver reads a whole NMTTDISPINFOA from this address, which works
    // because `header` is its first member.
    return SendMessageA(told.window, WM_NOTIFY, told.id, reinterpret_cast<intptr_t>(&header));
}

std::string Tooltip::textOf(int32_t index) {
    const char* text = tool(index).text;
    NMTTDISPINFOA asked;
    if (text == LPSTR_TEXTCALLBACK) {
        // The program may fill the buffer or point `text` elsewhere; either way `text` is what
        // counts.
        asked.text = asked.buffer;
        asked.flags = tool(index).flags & TTF_IDISHWND;
        notify(index, asked.header, TTN_NEEDTEXTA);
        // The program may have filled all 80 places without a NUL.
        asked.buffer[tip_text_size - 1] = '\0';
        text = asked.text;
    }
    if (!text || text == LPSTR_TEXTCALLBACK) return "";
    // The result is a string of its own, since `text` may point into `asked`, which ends here.
    return isNumber(text) ? textOfNumber(text) : text;
}

void Tooltip::show() {
    const uint32_t flags = tool(current_).flags;
    std::string text = textOf(current_);
    // The program may have deleted the tool while it was asked for the text.
    if (text.empty() || current_ < 0) return;
    text_ = is(TTS_NOPREFIX) ? std::move(text) : withoutPrefixes(text);

    const SIZE size = sizeOfLine(Measuring(window_, font_), text_);
    // A text of 100 by 13 needs a window of 106 by 19.
    const int32_t width = size.cx + 2 * margin, height = size.cy + 2 * margin;

    POINT place = pointerPlace();
    if (flags & TTF_CENTERTIP) place.x -= width / 2;
    // The lower bound is applied last, so a tip wider than the screen starts at its left edge.
    place.x = std::max(0, std::min(place.x, GetSystemMetrics(SM_CXSCREEN) - width));
    // On a screen 768 high, a tip of height 19 goes below a pointer at 709. At 710 it goes above
    // instead, from 686 to 705.
    const bool fitsBelow = place.y + below_pointer + height <= GetSystemMetrics(SM_CYSCREEN) - below_pointer;
    place.y += fitsBelow ? below_pointer : -(height + above_pointer);

    NMHDR header;
    notify(current_, header, TTN_SHOW);
    if (current_ < 0) return;
    SetWindowTextA(window_, text_.c_str());
    SetWindowPos(window_, HWND_TOPMOST, place.x, place.y, width, height,
                 SWP_NOACTIVATE | SWP_SHOWWINDOW | SWP_NOOWNERZORDER);
    InvalidateRect(window_, nullptr, 0);
}

void Tooltip::hide() {
    if (current_ < 0) return;
    stopTimer();
    // A timer that was still waiting is stopped in any case, but TTN_POP is sent only for a tip
    // that was up.
    if (!IsWindowVisible(window_)) return;
    NMHDR header;
    notify(current_, header, TTN_POP);
    ShowWindow(window_, SW_HIDE);
}

void Tooltip::setTimer(uint32_t timer, int32_t milliseconds) {
    stopTimer();
    timer_ = timer;
    SetTimer(window_, timer, static_cast<uint32_t>(milliseconds), nullptr);
}

void Tooltip::stopTimer() {
    if (timer_) KillTimer(window_, std::exchange(timer_, 0));
}

void Tooltip::paint(HDC given) const {
    const Painting context(window_, given, font_);
    RECT place = clientArea(window_);
    FillRect(context, &place, GetSysColorBrush(COLOR_INFOBK));
    RECT edge = place;
    DrawEdge(context, &edge, BDR_RAISEDOUTER, BF_RECT);
    SetTextColor(context, GetSysColor(COLOR_INFOTEXT));
    SetBkMode(context, TRANSPARENT);
    place = place.grownBy(-margin, -margin);
    // show() has already dealt with '&', so DrawTextA must not interpret it again.
    DrawTextA(context, text_.c_str(), static_cast<int32_t>(text_.size()), &place,
              DT_NOPREFIX | DT_SINGLELINE | DT_VCENTER | DT_CENTER);
}

}   // namespace

intptr_t KZTooltipProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return Tooltip::procedure(window, message, word, value);
}

intptr_t KZTooltipSubclassProc(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    Subclassed* known = subclassedOf(window);
    if (!known) return DefWindowProcA(window, message, word, value);
    const Subclassed subclassed = *known;   // it may be released meanwhile
    // The last message of the window, so the record goes now; the copy still knows the procedure
    // to call below.
    if (message == WM_NCDESTROY) {
        RemovePropA(window, subclass_name);
        delete known;
    } else if (subclassed.tip && message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK) {
        const MSG relayed{window, message, word, value, 0, {}};
        SendMessageA(subclassed.tip, TTM_RELAYEVENT, 0, reinterpret_cast<intptr_t>(&relayed));
    }
    return CallWindowProcA(subclassed.before, window, message, word, value);
}
