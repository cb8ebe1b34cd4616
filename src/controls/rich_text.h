// What a control for rich text is made with: the creation parameter of the window class "KZRTC80", which the rich-text engine registers.

#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/near.h"
#include "toolkit/drawing.h"

#pragma pack(push, 1)
struct RICHTEXT_CREATION {
    COLORREF fieldColor;   // behind input fields
    int32_t horizontalBar, verticalBar;
    int32_t modified, wordWrap, pictureFrame, returnsVisible, spacesVisible, tabsVisible;
    int32_t fieldsVisible, fieldNamesVisible, rulerBar, tabBar, toolBar, headerFooter, popMenu;
    int32_t unused64[4];
    COLORREF backColor;
    int32_t undoDepth, unused88;
    PackedNear<const char> pointer;
    int32_t unused96[4];
    int16_t unused112;
    int32_t displayOnly;
    int32_t margins[4];   // left, top, right, bottom
    PackedNear<const char> documentName;
    int32_t unused138, inputMethod;
};
#pragma pack(pop)
static_assert(sizeof(RICHTEXT_CREATION) == 146 && offsetof(RICHTEXT_CREATION, backColor) == 80 &&
              offsetof(RICHTEXT_CREATION, pointer) == 92 && offsetof(RICHTEXT_CREATION, displayOnly) == 114 &&
              offsetof(RICHTEXT_CREATION, documentName) == 134);
