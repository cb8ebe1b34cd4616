// A story as lines one below the other: what a window shows.
//
// The lines of each paragraph are kept, so a typed key costs one paragraph. Where a paragraph begins is a running sum, which is made anew from
// the changed one on when somebody asks.

#pragma once

#include "layout/lines.h"

namespace richtext {

class StoryLayout {
public:
    explicit StoryLayout(Layouter& layouter) : layouter_(layouter) {}

    void lay(const Story& story);
    // `before` paragraphs from `first` on have become `after` ones.
    void change(const Story& story, size_t first, size_t before, size_t after);

    const Laid& operator[](size_t paragraph) const { return laid_[paragraph]; }
    int32_t height() const { return start(laid_.size()).top; }
    size_t lineCount() const { return start(laid_.size()).line; }
    int32_t widest() const;

    struct Start {
        int32_t top = 0;
        uint32_t line = 0;   // how many there are before
    };
    const Start& start(size_t paragraph) const;

    struct LinePlace {
        size_t paragraph = 0, line = 0;   // the line within it
    };
    LinePlace lineAt(int32_t y) const;             // the nearest
    LinePlace lineNumbered(size_t number) const;   // from 0; the last one for a number beyond

private:
    Layouter& layouter_;
    std::vector<Laid> laid_;
    mutable std::vector<Start> starts_;   // one more than paragraphs
    mutable size_t known_ = 0;            // how many of them hold
    mutable int32_t widest_ = -1;         // -1: not known
};

}   // namespace richtext
