// A document as pages: what is printed, and what the preview shows.
//
// All is measured in twips, so the pages are the same on every printer and on the screen. Lines are never cut; one that is higher than a page
// gets a page for itself.

#pragma once

#include "document/document.h"
#include "layout/drawing.h"
#include "layout/story_layout.h"

namespace richtext {

class Pages {
public:
    Pages(const Document& document, const Page& page);   // keeps a reference to the document

    size_t count() const { return starts_.size(); }
    const Page& page() const { return page_; }
    size_t pageOf(Position position) const;   // in the body, from 0

    // Draws the page with its header and footer. The canvas begins at the paper's left upper corner.
    void draw(size_t index, const Canvas& canvas);

private:
    struct Start {
        StoryLayout::LinePlace line;
        int32_t top;   // of that line, from the beginning of the body
    };
    void drawBand(Band band, const Canvas& canvas, int32_t left);

    const Document& document_;
    Page page_;
    Layouter layouter_;
    StoryLayout body_;
    std::vector<Start> starts_;
};

}   // namespace richtext
