// What is seen of the text: painting, scrolling, and the caret.

#include <algorithm>

#include "control/control.h"
#include "layout/drawing.h"
#include "toolkit/input.h"
#include "toolkit/look.h"

using platform::fill;

namespace richtext {

// ---- painting

void Control::repaint() {
    InvalidateRect(window_, nullptr, 0);
}

Ink Control::ink() const {
    const Settings& settings = editor_->settings;
    const bool isEnabled = IsWindowEnabled(window_);
    const COLORREF usual = GetSysColor(COLOR_WINDOW);
    Ink ink;
    ink.text = GetSysColor(isEnabled ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT);
    ink.ground = !isEnabled || (settings.isDisplayOnly && settings.ground == usual) ? GetSysColor(COLOR_BTNFACE)
                                                                                    : settings.ground;
    if (settings.showsFields)
        ink.field = settings.fieldGround == ink.ground ? GetSysColor(platform::over_shade) : settings.fieldGround;
    ink.selected = GetSysColor(hasFocus_ ? COLOR_HIGHLIGHT : COLOR_INACTIVECAPTION);
    ink.selectedText = GetSysColor(hasFocus_ ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT);
    ink.showsReturns = settings.showsReturns;
    ink.showsBlanks = settings.showsSpaces;
    ink.showsTabs = settings.showsTabs;
    ink.framesPictures = settings.framesPictures;
    return ink;
}

void Control::paint(HDC context) {
    RECT part;
    GetClipBox(context, &part);
    toolBar_.paint(context);
    ruler_.paint(context, x_);
    if (verticalBar_ && horizontalBar_) {   // the corner between them
        const RECT client = platform::clientArea(window_);
        fill(context,
             {client.right - GetSystemMetrics(SM_CXVSCROLL), client.bottom - GetSystemMetrics(SM_CYHSCROLL),
              client.right, client.bottom},
             GetSysColor(COLOR_BTNFACE));
    }
    const int32_t level = SaveDC(context);
    RECT area;   // with the margins around the text
    GetClientRect(window_, &area);
    area.top = parts_.ruler.bottom;
    if (verticalBar_) area.right -= GetSystemMetrics(SM_CXVSCROLL);
    if (horizontalBar_) area.bottom -= GetSystemMetrics(SM_CYHSCROLL);
    IntersectClipRect(context, area.left, area.top, area.right, area.bottom);
    if (preview_) {
        fill(context, area, GetSysColor(COLOR_APPWORKSPACE));
        paintPreview(context);
    } else {
        fill(context, area, ink().ground);
        paintText(context, part);
    }
    RestoreDC(context, level);
}

void Control::paintText(HDC context, const RECT& part) {
    StoryLayout& lines = editor_->lines();
    const Story& story = editor_->story();
    const auto [from, to] = editor_->selection().range();
    const Canvas canvas{context, editor_->layouter().fonts, {parts_.text.left - x_, parts_.text.top - y_}, ink()};
    const int32_t top = part.top - canvas.place.y, bottom = part.bottom - canvas.place.y;
    for (auto [index, line] = lines.lineAt(top); index < story.size() && lines.start(index).top < bottom;
         ++index, line = 0) {
        const Laid& laid = lines[index];
        const int32_t start = lines.start(index).top;
        size_t last = line;
        while (last + 1 < laid.lines.size() && start + laid.lines[last + 1].top < bottom) ++last;
        Selected selected;
        if (from != to && !editor_->selection().isInField() && index >= from.paragraph && index <= to.paragraph) {
            selected.from = index == from.paragraph ? from.offset : 0;
            selected.withEnd = index < to.paragraph;
            selected.to = selected.withEnd ? UINT32_MAX : to.offset;
        }
        drawParagraph(canvas, editor_->layouter(), story[index], laid, line, last, start, selected);
    }
}

SIZE Control::previewSize() const {
    const Page& page = preview_->page();
    const int32_t room = std::max(parts_.text.width() - 2 * preview_gap, 40);
    const int32_t width = std::min(room, page.width * 96 / twips_per_inch);
    return {width, static_cast<int32_t>(int64_t{width} * page.height / page.width)};
}

void Control::paintPreview(HDC context) {
    const SIZE size = previewSize();
    const int32_t step = size.cy + preview_gap;
    Fonts fonts(std::max(static_cast<int32_t>(int64_t{size.cx} * twips_per_inch / preview_->page().width), 1));
    for (int32_t i = std::max(y_ / step - 1, 0); i < static_cast<int32_t>(preview_->count()); ++i) {
        const int32_t top = parts_.text.top + preview_gap + i * step - y_;
        if (top >= parts_.text.bottom) break;
        const int32_t left = parts_.text.left + (parts_.text.width() - size.cx) / 2;
        const RECT paper{left, top, left + size.cx, top + size.cy};
        fill(context, paper, GetSysColor(COLOR_WINDOW));
        const int32_t level = SaveDC(context);
        IntersectClipRect(context, paper.left, paper.top, paper.right, paper.bottom);
        preview_->draw(static_cast<size_t>(i), {context, fonts, {left, top}, {}});
        RestoreDC(context, level);
    }
}

// ---- scrolling

int32_t Control::contentHeight() {
    if (!preview_) return editor_->lines().height();
    return static_cast<int32_t>(preview_->count()) * (previewSize().cy + preview_gap) + preview_gap;
}
int32_t Control::contentWidth() {
    return preview_ || editor_->settings.wrapsWords ? 0 : editor_->lines().widest() + 2;
}

void Control::updateBars() {
    const auto update = [](HWND bar, int32_t size, int32_t page, int32_t position) {
        if (!bar) return;
        const SCROLLINFO info{SIF_ALL | SIF_DISABLENOSCROLL,
                              0,
                              std::max(size - 1, 0),
                              static_cast<uint32_t>(std::max(page, 1)),
                              position,
                              0};
        SetScrollInfo(bar, SB_CTL, &info, 1);
    };
    const int32_t height = contentHeight();
    y_ = std::clamp(y_, 0, std::max(height - parts_.text.height(), 0));
    update(verticalBar_, height, parts_.text.height(), y_);
    if (!horizontalBar_ && editor_->settings.wrapsWords) x_ = 0;
    if (horizontalBar_) update(horizontalBar_, contentWidth(), parts_.text.width(), x_);
}

void Control::scrollTo(int32_t x, int32_t y) {
    y = std::clamp(y, 0, std::max(contentHeight() - parts_.text.height(), 0));
    x = x == x_ ? x : std::clamp(x, 0, std::max(contentWidth() - parts_.text.width(), 0));
    if (x == x_ && y == y_) return;
    x_ = x;
    y_ = y;
    const auto show = [](HWND bar, int32_t position) {
        if (bar) SetScrollPos(bar, SB_CTL, position, 1);
    };
    show(verticalBar_, y_);
    show(horizontalBar_, x_);
    if (hasFocus_ && !preview_) placeCaret();
    repaint();
}

void Control::scrollByBar(bool isVertical, uint32_t request) {
    const HWND bar = isVertical ? verticalBar_ : horizontalBar_;
    const RECT& text = parts_.text;
    const int32_t page = isVertical ? text.height() : text.width(), line = editor_->layouter().fonts.of({}).ascent;
    int32_t position = isVertical ? y_ : x_;
    switch (request & 0xFFFF) {
    case SB_LINEUP: position -= line; break;
    case SB_LINEDOWN: position += line; break;
    case SB_PAGEUP: position -= std::max(page - line, line); break;
    case SB_PAGEDOWN: position += std::max(page - line, line); break;
    case SB_TOP: position = 0; break;
    case SB_BOTTOM: position = INT32_MAX; break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION: {   // the request has only half of a long text's position
        SCROLLINFO info{SIF_TRACKPOS, 0, 0, 0, 0, 0};
        position = bar && GetScrollInfo(bar, SB_CTL, &info) ? info.trackPosition : static_cast<int32_t>(request >> 16);
        break;
    }
    default: return;
    }
    scrollTo(isVertical ? x_ : position, isVertical ? position : y_);
}

int32_t Control::scrollLines(int32_t lines) {
    StoryLayout& layout = editor_->lines();
    const auto numberAt = [&](int32_t y) {
        const auto [paragraph, line] = layout.lineAt(y);
        return static_cast<int64_t>(layout.start(paragraph).line + line);
    };
    const int64_t wanted = std::clamp<int64_t>(numberAt(y_) + lines, 0, static_cast<int64_t>(layout.lineCount()) - 1);
    const auto [paragraph, line] = layout.lineNumbered(static_cast<size_t>(wanted));
    scrollTo(x_, layout.start(paragraph).top + layout[paragraph].lines[line].top);
    return static_cast<int32_t>(numberAt(y_)) + 1;
}

int32_t Control::scrollPages(int32_t pages) {
    if (!preview_) {
        scrollTo(x_, y_ + pages * std::max(parts_.text.height() - editor_->layouter().fonts.of({}).ascent, 1));
        return 1;
    }
    const int32_t step = previewSize().cy + preview_gap;
    const int32_t page = std::clamp(y_ / step + pages, 0, static_cast<int32_t>(preview_->count()) - 1);
    scrollTo(x_, page * step);
    return page + 1;
}

void Control::scrollToCaret() {
    if (preview_) return;
    const RECT caret = caretPlace(), &text = parts_.text;
    int32_t x = x_, y = y_;
    if (caret.bottom > text.bottom) y += caret.bottom - text.bottom;
    if (caret.top < text.top) y -= text.top - caret.top;
    if (!editor_->settings.wrapsWords) {   // a little of the text beside it is seen, too
        const int32_t beside = std::min(text.width() / 4, 60);
        if (caret.right > text.right) x += caret.right - text.right + beside;
        if (caret.left < text.left) x = std::max(x - (text.left - caret.left) - beside, 0);
    }
    scrollTo(x, y);
    if (hasFocus_) placeCaret();
}

// ---- places

RECT Control::caretPlace() {
    const Position caret = editor_->selection().caret;
    const Paragraph& paragraph = editor_->story()[caret.paragraph];
    StoryLayout& lines = editor_->lines();
    const Laid& laid = lines[caret.paragraph];
    const Line& line = laid.lines[lineOf(laid, caret.offset)];
    const Font& font = editor_->layouter().fonts.of(editor_->typingFormat());
    const int32_t x = parts_.text.left - x_ + editor_->layouter().xOf(paragraph, line, caret.offset);
    const int32_t base = parts_.text.top - y_ + lines.start(caret.paragraph).top + line.top + line.ascent - font.shift;
    return {x, base - font.ascent, x + 1, base + font.descent};
}

void Control::placeCaret() {
    const RECT place = caretPlace();
    DestroyCaret();   // its height follows the font
    if (place.top >= parts_.text.bottom || place.bottom <= parts_.text.top) return;
    CreateCaret(window_, 1, std::min(place.bottom, parts_.text.bottom) - std::max(place.top, parts_.text.top));
    SetCaretPos(place.left, std::max(place.top, parts_.text.top));
    ShowCaret(window_);
}

Position Control::positionAt(POINT point) {
    StoryLayout& lines = editor_->lines();
    const auto [paragraph, line] = lines.lineAt(point.y - parts_.text.top + y_);
    const uint32_t offset = editor_->layouter().offsetAt(editor_->story()[paragraph], lines[paragraph].lines[line],
                                                         point.x - parts_.text.left + x_);
    return {static_cast<uint32_t>(paragraph), offset};
}

std::shared_ptr<const Object> Control::objectAt(POINT point) {
    StoryLayout& lines = editor_->lines();
    const auto [paragraph, line] = lines.lineAt(point.y - parts_.text.top + y_);
    return editor_->layouter().objectAt(editor_->story()[paragraph], lines[paragraph].lines[line],
                                        point.x - parts_.text.left + x_);
}

}   // namespace richtext
