// What a graph is drawn on: shapes with smooth edges, at places between pixels, and texts over them.
//
//     Screen   works out for each real pixel how much of it a shape covers, and hands the whole picture over at once
//     Paper    draws with the context's own shapes in the units of the page, which are fine enough
//     Finder   draws nothing, but remembers what the shape at a point stands for
//
// All measures are pixels at 96 dots per inch. Texts come after all shapes, in the order in which they were written.

#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "toolkit/drawing.h"
#include "toolkit/font.h"

namespace presentation::graphs {

struct Dot {
    double x = 0, y = 0;
};
using Outline = std::vector<Dot>;   // closed by itself

struct Box {
    double left = 0, top = 0, right = 0, bottom = 0;
    double width() const { return right - left; }
    double height() const { return bottom - top; }
};
Outline outlineOf(const Box& box);
Outline circle(Dot middle, double radius);

struct Ink {
    COLORREF color = 0;
    int32_t pattern = 0;          // an item of `FillPattern`: lines of the colour on the ground
    COLORREF ground = 0xFFFFFF;   // of a pattern
    double share = 1;             // what lies below is seen through one below 1; paper shows a paler colour instead
};

struct LineInk {
    COLORREF color = 0;
    double width = 1;
    int32_t style = 0;   // an item of `LineStyle`
};

enum class Across { left, middle, right };
enum class Down { top, middle, bottom };
struct Writing {
    LOGFONTA font;   // the height in pixels, below zero; the escapement turns the text around its place
    COLORREF color = 0;
    Across across = Across::left;   // where the place is in the text
    Down down = Down::top;
};

// What a shape stands for. Numbers count from 1, 0 means none.
struct Mark {
    enum Kind : uint8_t { nothing, series, value, category, title, axis } kind = nothing;
    uint32_t seriesNumber = 0, valueNumber = 0;
};

class Surface {
public:
    virtual ~Surface();
    Surface& operator=(Surface&&) = delete;

    virtual void mark(const Mark&) {}   // of all that follows
    virtual bool wantsMarks() const { return false; }
    // Several outlines of one colour are one shape, so that thousands of thin ones add up to what they cover.
    virtual void fill(std::span<const Outline> outlines, const Ink& ink) = 0;
    virtual void stroke(std::span<const Dot> line, const LineInk& ink) = 0;
    virtual void write(std::string text, Dot place, const Writing& writing);

    void fill(const Outline& outline, const Ink& ink) { fill(std::span(&outline, 1), ink); }
    void fill(const Box& box, const Ink& ink) { fill(outlineOf(box), ink); }

    SIZE measure(const std::string& text, const LOGFONTA& font);   // not turned
    virtual void finish() = 0;

protected:
    explicit Surface(HDC context) : context_(context) {}
    void writeTexts(POINT origin);   // in the context's units

    HDC context_;
    double scale_ = 1;   // units of the context in a pixel

private:
    struct Written {
        std::string text;
        Dot place;
        Writing writing;
    };
    struct MadeFont {
        LOGFONTA description;
        HFONT font;
    };
    HFONT fontFor(LOGFONTA font);   // in the context's units

    std::vector<Written> texts_;
    std::vector<MadeFont> fonts_;
};

// `box` is in the context's own units; all that is drawn counts from its left upper corner. `finish` shows it.
std::unique_ptr<Surface> surfaceFor(HDC context, const RECT& box, bool isPrinted);

class Finder final : public Surface {
public:
    Finder(HDC context, Dot point) : Surface(context), point_(point) {}
    void mark(const Mark& mark) override { mark_ = mark; }
    bool wantsMarks() const override { return true; }
    void fill(std::span<const Outline> outlines, const Ink&) override;
    void stroke(std::span<const Dot> line, const LineInk& ink) override;
    void write(std::string text, Dot place, const Writing& writing) override;
    void finish() override {}
    const Mark& found() const { return found_; }

private:
    void take() {
        if (mark_.kind != Mark::nothing) found_ = mark_;
    }
    Dot point_;
    Mark mark_, found_;
};

double distance(Dot point, Dot from, Dot to);                   // from a line between two points
COLORREF mixed(COLORREF color, COLORREF other, double share);   // `share` of the first one

}   // namespace presentation::graphs
