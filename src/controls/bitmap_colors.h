// The colours of a bitmap that has sixteen: signs and pictures of buttons follow those of the system. One with more stays as it is.

#pragma once

#include "foundation/memory/storage.h"
#include "toolkit/drawing.h"

KZ_API void shBitmapColor(STG_CONTEXT* context, STG_POOL* pool, HBITMAP bitmap, int32_t index, int32_t systemColor);
KZ_API void shBitmapColorSet(STG_CONTEXT* context, STG_POOL* pool, HBITMAP bitmap, int32_t index, COLORREF color);
KZ_API void shBitmapColorMap(STG_CONTEXT* context, STG_POOL* pool, HBITMAP bitmap, const COLORREF* from,
                             const COLORREF* to,
                             int32_t count);   // in this order: a later pair sees what an earlier one did
KZ_API void shBitmapColorMap3D(STG_CONTEXT* context, STG_POOL* pool, HBITMAP bitmap);   // grays to those of buttons

namespace bitmap_colors {

using Exchange = COLORREF (*)(void* own, int32_t index, COLORREF color);
void exchange(HBITMAP bitmap, Exchange exchanged, void* own);

// `exchanged` is asked for each of the sixteen colours: its index and what it was.
template <class Exchanged>
void exchange(HBITMAP bitmap, Exchanged exchanged) {
    exchange(
        bitmap, [](void* own, int32_t index, COLORREF color) { return (*static_cast<Exchanged*>(own))(index, color); },
        &exchanged);
}

}   // namespace bitmap_colors
