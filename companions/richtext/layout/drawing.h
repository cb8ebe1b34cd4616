// Drawing lines on a window or on paper.

#pragma once

#include "layout/lines.h"

namespace richtext {

struct Ink {                                                   // what a canvas looks like beside the text's own formats
    COLORREF text = 0, ground = 0xFFFFFF, field = automatic;   // the last one lies behind input fields
    COLORREF selected = 0, selectedText = 0;
    bool showsReturns = false, showsBlanks = false, showsTabs = false, framesPictures = false;
};

// A page is laid out in twips and drawn in the pixels of its device, word by word, so that the lines stay what they are.
struct Canvas {
    HDC context;
    Fonts& fonts;   // of the device
    POINT place;    // of the text's left upper corner there
    Ink ink;
};

struct Selected {   // bytes of the paragraph; `withEnd`: its end, too
    uint32_t from = 0, to = 0;
    bool withEnd = false;
};

void drawParagraph(const Canvas& canvas, Layouter& layouter, const Paragraph& paragraph, const Laid& laid,
                   size_t firstLine, size_t lastLine, int32_t top, const Selected& selected = {});

}   // namespace richtext
