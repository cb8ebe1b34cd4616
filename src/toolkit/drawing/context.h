// What a device context is made of. Shapes, text and windows all work on this record.
//
// A context is used by one thread at a time. Its pixel (0, 0) lies at `origin` of the picture; `visible` says which pixels
// of the picture it may reach at all (for a window without what others cover), and the clip region that the program
// selected counts from the context's own pixel (0, 0).

#pragma once

#include <initializer_list>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "toolkit/drawing.h"
#include "toolkit/drawing/picture.h"
#include "toolkit/drawing/region.h"

namespace platform::drawing {

class Target;
class Recording;
enum class Call : uint16_t;

struct State {   // what `SaveDC` keeps
    HPEN pen = 0;
    HBRUSH brush = 0;
    HFONT font = 0;
    HPALETTE palette = 0;
    HBITMAP bitmap = 0;   // of a memory context
    COLORREF textColor = 0, backColor = 0xFFFFFF;
    int32_t backMode = OPAQUE, mixMode = R2_COPYPEN, fillMode = ALTERNATE, stretchMode = BLACKONWHITE;
    uint32_t textAlign = 0;
    int32_t extraPixels = 0, extraBreaks = 0, characterExtra = 0;   // of justified text
    POINT brushOrigin, position;                                    // the position in logical units
    int32_t mapMode = MM_TEXT;
    POINT windowOrigin, viewportOrigin;
    SIZE windowExtent{1, 1}, viewportExtent{1, 1};
    std::optional<Region> clip;
};

struct Context : State {
    std::shared_ptr<Picture> picture;   // null for the screen (drawing shows nothing there) and for what is hidden
    std::shared_ptr<Target> target;     // takes all drawing in the place of a picture
    HWND window = 0;
    POINT origin;
    Region visible;
    std::vector<State> saved;
    Recording* recording = nullptr;   // the target, when it makes a metafile: pixels are then logical units
    int32_t keptLevels = 0;           // of the saved states, while a metafile is played, those that it can't reach

    // Hands a call over to the metafile, if there is one, with its parameters from the last to the first. It draws nothing then.
    bool records(Call call, std::initializer_list<int32_t> parameters) {
        if (!recording) return false;
        record(call, parameters);
        return true;
    }

    // Logical units to the context's pixels and back.
    POINT toPixels(POINT point) const;   // kept so near that sums of a few don't overflow
    POINT toLogical(POINT point) const;
    RECT toPixels(const RECT& rectangle) const;   // ordered, whatever the direction of the axes
    int32_t widthInPixels(int32_t width) const;   // without its sign
    int32_t heightInPixels(int32_t height) const;
    int32_t pixelsPerInch() const;

    // `visible` within the clip region, in coordinates of the picture. Kept until one of them changes.
    const Region& paintable();
    void clipChanged() { paintable_.reset(); }

private:
    void record(Call call, std::initializer_list<int32_t> parameters);

    std::optional<Region> paintable_;
};

Context* contextOf(HDC context);   // null, with the error set, for what is none. It stays until it is deleted

// Contexts of windows are made by the window system, which also deletes them, and says when what is visible changes.
HDC openContext(HWND window, std::shared_ptr<Picture> picture, POINT origin,
                Region visible);   // null picture: the screen
// As it is now, for those who read it; with `only`, as if no other window were there. Null without memory.
std::shared_ptr<Picture> pictureOfScreen(HWND only = 0);
void setVisible(HDC context, std::shared_ptr<Picture> picture, POINT origin, Region visible);

// The end of a side, where a program may have said anything.
constexpr int32_t endOf(int32_t start, int32_t length) {
    return static_cast<int32_t>(std::clamp<int64_t>(int64_t{start} + length, INT32_MIN, INT32_MAX));
}

// The red, green and blue of a COLORREF as a pixel (0x00RRGGBB), and back. A palette's index is looked up.
uint32_t pixelOf(const Context& context, COLORREF color);
constexpr COLORREF colorOf(uint32_t pixel) {
    return (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF);
}

// Fills a level line of pixels, in coordinates of the picture, under the paintable region and with the context's mixing
// mode. All shapes end in it.
struct Paint {   // a colour, or a pattern of 8 x 8 that repeats from `origin` on
    uint32_t color = 0;
    const uint32_t* pattern = nullptr;
    uint64_t gaps = 0;   // a set bit leaves that pixel of the pattern as it is
    POINT origin;
    HBRUSH brush = 0;   // that it comes from, if any
};

}   // namespace platform::drawing
