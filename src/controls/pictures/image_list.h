// Lists of small pictures of one size, as lists, trees and tabs show them, and pictures that are dragged.
//
// All pictures of a list stand side by side in one bitmap, in several rows when there are very many; with ILC_MASK a second one
// says where each of them is transparent.
// Indexes count from 0. Drawing mixes a picture with a colour, lays another one over it, or gives it a ground, by its style.

#pragma once

#include "foundation/export.h"
#include "toolkit/drawing.h"
#include "toolkit/window.h"

struct KZ_BITMAPLIST;

inline constexpr uint32_t ILC_MASK = 1;
inline constexpr uint32_t ILD_NORMAL = 0, ILD_TRANSPARENT = 1, ILD_BLEND25 = 2, ILD_BLEND50 = 4, ILD_MASK = 0x10,
                          ILD_IMAGE = 0x20, ILD_OVERLAYMASK = 0xF00;   // the overlay's number, 1 to 15, in bits 8 to 11
inline constexpr COLORREF CLR_NONE = 0xFFFFFFFF, CLR_DEFAULT = 0xFF000000;

KZ_API KZ_BITMAPLIST* KZImageList_Create(int32_t width, int32_t height, uint32_t flags, int32_t initial, int32_t grow);
KZ_API int32_t KZImageList_Destroy(KZ_BITMAPLIST* list);
KZ_API int32_t KZImageList_GetImageCount(const KZ_BITMAPLIST* list);

// The index of the first new picture, or -1. A wider bitmap holds several.
KZ_API int32_t KZImageList_Add(KZ_BITMAPLIST* list, HBITMAP bitmap, HBITMAP mask);
KZ_API int32_t KZImageList_AddMasked(KZ_BITMAPLIST* list, HBITMAP bitmap, COLORREF transparent);
KZ_API int32_t KZImageList_Replace(KZ_BITMAPLIST* list, int32_t index, HBITMAP bitmap, HBITMAP mask);
KZ_API int32_t KZImageList_ReplaceIcon(KZ_BITMAPLIST* list, int32_t index, HICON icon);   // -1 adds it
KZ_API int32_t KZImageList_Remove(KZ_BITMAPLIST* list, int32_t index);                    // -1 removes all

KZ_API COLORREF KZImageList_SetBkColor(KZ_BITMAPLIST* list, COLORREF color);   // the one before
KZ_API COLORREF KZImageList_GetBkColor(const KZ_BITMAPLIST* list);
KZ_API int32_t KZImageList_SetOverlayImage(KZ_BITMAPLIST* list, int32_t index, int32_t overlay);
KZ_API int32_t KZImageList_GetIconSize(const KZ_BITMAPLIST* list, int32_t* width, int32_t* height);
KZ_API int32_t KZImageList_SetIconSize(KZ_BITMAPLIST* list, int32_t width, int32_t height);   // removes all

struct IMAGEINFO {
    HBITMAP images, masks;
    uint32_t unused[2];
    RECT rectangle;   // of the picture in both
};
KZ_API int32_t KZImageList_GetImageInfo(const KZ_BITMAPLIST* list, int32_t index, IMAGEINFO* info);

KZ_API int32_t KZImageList_Draw(KZ_BITMAPLIST* list, int32_t index, HDC context, int32_t x, int32_t y, uint32_t style);
KZ_API int32_t KZImageList_DrawEx(KZ_BITMAPLIST* list, int32_t index, HDC context, int32_t x, int32_t y, int32_t width,
                                  int32_t height, COLORREF background, COLORREF foreground, uint32_t style);
KZ_API HICON KZImageList_GetIcon(KZ_BITMAPLIST* list, int32_t index, uint32_t style);

// From a module's resource, IMAGE_BITMAP or one of the other kinds. A mask colour of CLR_NONE makes a list without masks.
KZ_API KZ_BITMAPLIST* KZImageList_LoadImage(HMODULE module, const char* name, int32_t width, int32_t grow,
                                            COLORREF transparent, uint32_t kind, uint32_t flags);
// A new list with one picture: the second laid over the first, that far from it.
KZ_API KZ_BITMAPLIST* KZImageList_Merge(KZ_BITMAPLIST* one, int32_t index, KZ_BITMAPLIST* other, int32_t otherIndex,
                                        int32_t right, int32_t down);

// ---- dragging: one picture at a time, shown over a window

KZ_API int32_t KZImageList_BeginDrag(KZ_BITMAPLIST* list, int32_t index, int32_t hotX, int32_t hotY);
KZ_API void KZImageList_EndDrag();
KZ_API int32_t KZImageList_DragEnter(HWND window, int32_t x, int32_t y);
KZ_API int32_t KZImageList_DragLeave(HWND window);
KZ_API int32_t KZImageList_DragMove(int32_t x, int32_t y);
KZ_API int32_t KZImageList_DragShowNolock(int32_t show);
KZ_API int32_t KZImageList_SetDragCursorImage(KZ_BITMAPLIST* list, int32_t index, int32_t right, int32_t down);
KZ_API KZ_BITMAPLIST* KZImageList_GetDragImage(POINT* place, POINT* hotSpot);
