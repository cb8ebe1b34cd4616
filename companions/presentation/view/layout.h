// Where rows, bands and parts lie, in pixels.
//
// Rows stand one below the other, each with the headers of groups that begin with it and the footers of those that end. As long as all
// are of one height, a place is found by dividing; else the end of each row is kept (`View::ends`) until something changes.

#pragma once

#include "presentation.h"

namespace presentation {

bool isCell(const Description& description, const Part& part);    // as high as its row, since the text tells no height
RECT placeOf(const Description& description, const Part& part);   // in its band
RECT placeOf(const Presentation& presentation, const Part& part, Place row);   // whose height a script may have changed
int32_t widthOfRows(const Presentation& presentation);                         // to the right edge of the last part
int32_t topOfBand(Presentation& presentation, uint32_t row, uint32_t band);    // of that row, or its group
int32_t heightOfBand(const Presentation& presentation, uint32_t band, Place place = no_place);

// Rows count from 1; the top of the one after the last is the height of all.
int32_t topOfRow(Presentation& presentation, uint32_t row);
uint32_t rowAt(Presentation& presentation, int32_t y);   // 0 above the first and below the last one

// The bands around a row, from the first group header to the last group footer.
struct BandAt {
    uint32_t band;
    int32_t top, height;   // from the top of the first row
};
std::vector<BandAt> bandsOfRow(Presentation& presentation, uint32_t row);

// In a grid the headings of the columns stand in the lowest part of the header.
int32_t headingHeight(const Presentation& presentation);
bool hasHeadings(const Presentation& presentation);

}   // namespace presentation
