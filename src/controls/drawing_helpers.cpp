/*
 * Fills areas, draws edges and shortens texts for controls that paint themselves. The word `how`
 * carries two things at once: the low bits name sides, and the higher ones tell Brush where its
 * colour comes from. Texts go from osFitTextCtrl to osFitTextArea, which estimates how many
 * characters fit, and on to shortened when there are too many. Lengths are counted in characters,
 * and a table of their starts turns them into bytes, so that none is cut in two.
 */
#include "controls/drawing_helpers.h"

#include <cstring>
#include <string>
#include <vector>

#include "platform/text.h"
#include "platform/within_memory.h"
#include "toolkit/contexts.h"
#include "toolkit/message.h"

namespace {

// Only a brush made here is kept in own_ and deleted; stock and system brushes belong to Windows.
// If several bits are set, black goes before white, and white before a system colour.
class Brush {
public:
    Brush(COLORREF color, uint32_t how) {
        if (how & in_black)
            brush_ = static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH));
        else if (how & in_white)
            brush_ = static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH));
        else if (how & in_system_color)
            brush_ = GetSysColorBrush(static_cast<int32_t>(color));
        else
            brush_ = own_ = CreateSolidBrush(color);
    }
    ~Brush() {
        if (own_) DeleteObject(own_);
    }
    // Declaring this also rules out copies, which would delete the same brush twice.
    Brush& operator=(Brush&&) = delete;
    void fill(HDC context, const RECT& box) const {
        if (!box.isEmpty()) FillRect(context, &box, brush_);
    }

private:
    HBRUSH brush_, own_ = 0;
};

constexpr std::string_view gap = "...";
constexpr size_t longest = 255;   // characters of a shortened text

// At most `room` characters of a text that has more. `starts` tells where each character begins, and the text's end.
std::string shortened(const std::string& text, const std::vector<size_t>& starts, size_t room) {
    // With no room for more than the dots, only dots are left: room 2 gives "..".
    if (room <= gap.size()) return std::string(gap.substr(0, room));
    const size_t kept = room - gap.size(), count = starts.size() - 1;
    const auto firstOf = [&](size_t characters) { return text.substr(0, starts[characters]); };
    const auto lastOf = [&](size_t characters) { return text.substr(starts[count - characters]); };
    const size_t first = text.find('\\'), last = text.rfind('\\');
    if (first != last) {   // the file's name stays, and as many folders from the beginning as there is room for
        const std::string name = text.substr(last);
        size_t characters = 0, fitting = 0;
        // Counts the characters of the name, with the backslash before it.
        for (size_t i = 0; i < count; ++i) characters += starts[i] >= last;
        // For "C:\one\two\file.txt" and room 18, 15 characters are kept and the name takes 9. The
        // search ends before the second backslash, and "C:\...\file.txt" comes out.
        for (size_t i = 0; characters < kept && i + characters < kept; ++i)
            if (text[starts[i]] == '\\') fitting = i + 1;
        if (fitting) return firstOf(fitting) + std::string(gap) + name;
    }
    // The odd character goes to the beginning: "abcdefghijkl" in room 10 becomes "abcd...jkl".
    // Paths come here too when not even their first folder fits.
    return firstOf(kept - kept / 2) + std::string(gap) + lastOf(kept / 2);
}

}   // namespace

COLORREF osGetSysColor(int32_t index) {
    return GetSysColor(index);
}

void osDrawMiddle(HDC context, const RECT* rectangle, COLORREF color, uint32_t how, int32_t inset) {
    const auto by = [&](uint32_t side) { return how & side ? inset : 0; };
    Brush(color, how)
        .fill(context, {rectangle->left + by(BF_LEFT), rectangle->top + by(BF_TOP), rectangle->right - by(BF_RIGHT),
                        rectangle->bottom - by(BF_BOTTOM)});
}

void osDrawEdge2D(HDC context, const RECT* rectangle, COLORREF color, uint32_t how) {
    const Brush brush(color, how);
    const RECT& box = *rectangle;
    if (box.isEmpty()) return;
    if (how & BF_LEFT) brush.fill(context, {box.left, box.top, box.left + 1, box.bottom});
    if (how & BF_TOP) brush.fill(context, {box.left, box.top, box.right, box.top + 1});
    // The right and bottom of a rectangle lie just outside it, so these lines begin one pixel
    // further in.
    if (how & BF_RIGHT) brush.fill(context, {box.right - 1, box.top, box.right, box.bottom});
    if (how & BF_BOTTOM) brush.fill(context, {box.left, box.bottom - 1, box.right, box.bottom});
}

void osDrawEdge3D(HDC context, const RECT* rectangle, uint32_t edge, uint32_t sides) {
    // DrawEdge wants a rectangle it may change; the copy keeps the caller's as it was.
    RECT box = *rectangle;
    DrawEdge(context, &box, edge & 0xF, sides & (BF_RECT | BF_MIDDLE | BF_SOFT));
}

int32_t osFitTextArea(HDC context, int32_t width, char* text) {
    return withinMemory(0, [&] {
        const std::string whole = text;
        std::vector<size_t> starts;
        for (size_t place = 0; place < whole.size(); place += platform::characterIn(whole, place).size)
            starts.push_back(place);
        const size_t count = starts.size();
        starts.push_back(whole.size());
        const int32_t all = platform::sizeOfLine(context, whole).cx,
                      average = std::max(count ? all / static_cast<int32_t>(count) : 0, 1);
        // The mean width decides: 10 characters in 80 pixels make 8 each, so a width of 60 holds
        // 7. For an empty text the mean counts as 1, and the answer is the width itself.
        const int32_t fitting = std::max(width, 0) / average;
        if (count > static_cast<size_t>(fitting)) {
            const std::string cut = shortened(whole, starts, std::min(static_cast<size_t>(fitting), longest));
            // The result fits where the old text stood: at least one character goes, and the three
            // dots take the place of more than three.
            std::memcpy(text, cut.c_str(), cut.size() + 1);
        }
        return fitting;
    });
}

int32_t osFitTextCtrl(HWND window, char* text) {
    const auto font = static_cast<HFONT>(SendMessageA(window, WM_GETFONT, 0, 0));
    return osFitTextArea(platform::Measuring(window, font), platform::clientArea(window).width(), text);
}
