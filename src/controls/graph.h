// What a graph on a window is made with and changed by: records for the presentation engine, which draws it.
//
// A colour word is a colour, or says which one of the system's it is (`FN_ColorFromWord`). Texts belong to the caller.

#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

#include "platform/near.h"
#include "toolkit/font.h"
#include "velmorandine/dates.h"

#pragma pack(push, 1)
class GRAPH_FONT {   // a `LOGFONTA`, which lies at any address here
public:
    operator LOGFONTA() const {
        LOGFONTA font;
        std::memcpy(&font, bytes_, sizeof font);
        return font;
    }
    GRAPH_FONT& operator=(const LOGFONTA& font) {
        std::memcpy(bytes_, &font, sizeof font);
        return *this;
    }

private:
    char bytes_[sizeof(LOGFONTA)];
};

struct GRAPH_LOOK {   // of a text in a graph
    int32_t unused0[2];
    uint32_t textColor, backColor;   // colour words
    int16_t setting10;
    int32_t setting13;
    int32_t alignment;   // 0 left, 1 centre, 2 right
    GRAPH_FONT font;     // a height of 0: the usual one
    PackedNear<const char> text, format;
};

struct GRAPH_AXIS {
    PackedNear<const char> label;
    int32_t setting1;
    double minimum, maximum, step;   // equal ones: as the values need it
    int16_t setting5, setting6;
    int32_t settings[12];
    GRAPH_LOOK labelLook, textLook;
    int32_t setting21, setting22;
    int16_t setting23;
    SH_TIME setting24, setting25;
};

struct
    GRAPH_CREATION {   // the axes are those of categories, values and series; the last look is that of what stands on the shapes
    int32_t suitsGap;   // then the gap is 0
    HWND window;
    int32_t kind, width, height;
    PackedNear<const char> title;
    uint32_t textColor, shadeColor, backColor;   // the second is a colour word
    int32_t unused36[4];
    int16_t overlap, gap, elevation, rotation, perspective, depth;
    GRAPH_AXIS axes[3];
    char unused982[94];
    GRAPH_LOOK titleLook;
    int16_t unused1170;
    int32_t legend;
    GRAPH_LOOK legendLook;
    int32_t seriesOrder, categoryOrder;
    GRAPH_LOOK extraLook;
};
#pragma pack(pop)
static_assert(sizeof(GRAPH_LOOK) == 94 && offsetof(GRAPH_LOOK, font) == 26 && offsetof(GRAPH_LOOK, text) == 86);
static_assert(sizeof(GRAPH_AXIS) == 306 && offsetof(GRAPH_AXIS, labelLook) == 84 &&
              offsetof(GRAPH_AXIS, setting24) == 282);
static_assert(sizeof(GRAPH_CREATION) == 1372 && offsetof(GRAPH_CREATION, overlap) == 52 &&
              offsetof(GRAPH_CREATION, axes) == 64 && offsetof(GRAPH_CREATION, titleLook) == 1076 &&
              offsetof(GRAPH_CREATION, legend) == 1172 && offsetof(GRAPH_CREATION, extraLook) == 1278);
