// Which font file a face name leads to, and the names that there are.
//
// The names that applications use most lead to the fonts that the system brings, so that their windows look the same
// everywhere. Another name is looked for among the person's fonts and counts only when one has exactly that name:
// what else the machine would offer is often much wider. All others get one of the system's fonts, by the family asked for.

#pragma once

#include <string>
#include <vector>

#include "toolkit/fonts/typeface.h"

namespace platform::drawing {

struct Face {
    const Typeface* typeface = nullptr;          // null when the machine has no font at all
    bool makeBold = false, makeItalic = false;   // the file has only the plain shapes

    bool operator==(const Face&) const = default;
};
Face findFace(const std::string& name, bool bold, bool italic, uint8_t pitchAndFamily);
// One of the machine that has a character; its `typeface` is null when there is none.
Face faceWith(uint32_t code, bool bold, bool italic);

struct ListedFace {
    std::string name;
    uint8_t pitchAndFamily;
};
std::vector<ListedFace> listFaces();   // by name

}   // namespace platform::drawing
