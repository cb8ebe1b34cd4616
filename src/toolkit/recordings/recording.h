// A metafile on its way: the target of a context whose calls become records.
//
// The functions of drawing hand their calls over as they come (`Context::records`), also those that only set something. What
// has no record of its own, such as an edge or an icon, arrives as the filled boxes and copied pictures that it consists of.
//
// Pens, brushes and other objects are known by what they are: one is written when it is first selected, and each equal one
// after it has the same number. So a program may delete its objects at any time.

#pragma once

#include <map>
#include <span>
#include <string_view>
#include <vector>

#include "toolkit/drawing/target.h"
#include "toolkit/fonts/writing.h"
#include "toolkit/recordings/call.h"

namespace platform::drawing {

struct Brush;

class Recording : public Target {
public:
    Recording();

    // None of these lets an exception out: what fails shows in the end.
    void add(Call call, std::initializer_list<int32_t> parameters);
    void addPoints(Call call, std::span<const POINT> points);
    void addText(const Context& context, POINT place, const Writing& writing);   // in pixels
    void addComment(std::string_view text);
    void select(HGDIOBJ object);
    void selectClip(const Context& context, const Region* region);   // null for none

    std::vector<uint16_t> finish();   // the whole metafile; empty when anything has failed

    void fill(Context& context, const Region& region, const Paint& paint, int32_t operation) override;
    void copy(Context& context, const RECT& box, const Origin& origin, const Copying& copying) override;

    // Shapes and texts are records before they would get here.
    void drawLines(Context&, std::span<const POINT>, const Stroke&) override {}
    void drawRounded(Context&, const Rounded&, const Stroke&, const Paint*) override {}
    void drawPolygon(Context&, std::span<const POINT>, const Stroke&, const Paint*) override {}
    void write(Context&, const SizedFont&, std::span<const PlacedLetter>, const RECT*, uint32_t) override {}

private:
    struct Pixels {
        int32_t width, height;
        std::vector<uint32_t> rows;
    };

    template <class Step>
    void attempt(Step step);
    template <class Fill>
    void record(Call call, Fill fill);
    template <class Fill>
    size_t object(Call call, Fill fill);   // its number

    void put(int64_t value);   // the nearest that a word can hold
    void putCount(size_t count);
    void putAll(std::initializer_list<int32_t> values);
    void putBytes(const void* bytes, size_t size);   // filled up to a whole word
    void putDib(const Pixels& pixels);
    size_t brush(const Brush& brush);
    void copyPixels(const Context& context, const RECT& box, const RECT& from, const Pixels& pixels, uint8_t code);

    std::vector<uint16_t> words_;
    std::map<std::vector<uint16_t>, size_t> objects_;   // from the record that makes it
    size_t largest_ = 0;
    bool failed_ = false;
};

}   // namespace platform::drawing
