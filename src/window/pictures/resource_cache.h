// Pictures, icons, pointers, brushes and fonts by description, shared within a session and counted.
//
// Whoever gets a handle releases it (`FN_ResRelease`). Names with "!" are those of the pictures that the library has.

#pragma once

#include <vector>

#include "controls/choices/colors.h"
#include "controls/pictures/image_list.h"
#include "objmgr/groups/library_list.h"
#include "objmgr/session/session_memory.h"
#include "toolkit/font.h"
#include "window/descriptor.h"

// The session's libraries, in which pictures are looked for, with a null at the end.
class LibraryNames {
public:
    explicit LibraryNames(obThis* session) : session_(session), names_(ob_get_liblist(session, &count_)) {
        list_.assign(names_, names_ + count_);
        list_.push_back(nullptr);
    }
    ~LibraryNames() {
        if (names_) ob_free_memory(session_, names_);
    }
    LibraryNames& operator=(LibraryNames&&) = delete;
    const char* const* list() const { return list_.data(); }

private:
    obThis* session_;
    int32_t count_ = 0;
    char** names_;
    std::vector<const char*> list_;
};

KZ_API int32_t FN_ResDestroy(obThis* session, HGDIOBJ handle);   // as `FN_ResRelease`
struct FN_STOCK_PICTURE {
    const char* name;
    uint32_t id;
};
KZ_API uint32_t FN_ResGetBitmapID(const char* name);   // 0 for none
KZ_API uint32_t FN_ResGetIconID(const char* name);
KZ_API uint32_t FN_ResGetCursorID(const char* name);
KZ_API const char* FN_ResGetBitmapName(uint32_t row);   // null after the last one
KZ_API const FN_STOCK_PICTURE* FN_ResGetBitmapTable(uint32_t* count);
KZ_API const FN_STOCK_PICTURE* FN_ResGetIconTable(uint32_t* count);
KZ_API const FN_STOCK_PICTURE* FN_ResGetCursorTable(uint32_t* count);

inline namespace application {   // within the library

inline COLORREF FN_ColorFromWord(uint32_t colorWord) {
    return FN_ResGetColor(colorWord);
}
// 0 when there is no such thing.
HBITMAP FN_ResCreateBitmap(obThis* session, HWND window, const char* name);
HBITMAP FN_ResCreateBitmap3D(obThis* session, HWND window, const char* name);   // its greys follow the system's colours
HBITMAP FN_ResCreateBitmapFromIcon(obThis* session, HWND window, const char* name);
HICON FN_ResGetIcon(obThis* session, HWND window, const char* name);
HICON FN_ResGetSmallIcon(obThis* session, HWND window, const char* name);
HCURSOR FN_ResGetCursor(obThis* session, HWND window, const char* name);
HBRUSH FN_ResGetBrush(obThis* session, uint32_t brushWord);   // RGB, and a fill pattern in the high byte
HFONT FN_ResGetFont(obThis* session, LOGFONTA* font);         // a negative height is in points
int32_t FN_ResRelease(obThis* session, HGDIOBJ handle);       // 0 when it isn't the cache's
uint32_t FN_ResGetTransparentColor(obThis* session, HWND window, const char* name, int32_t in3D);

// Adds a named picture, in the list's size. Its place, from 1, or -1. A list is made when there is none, in this size, or with 0 in the
// picture's own.
int32_t addPictureTo(KZ_BITMAPLIST** list, obThis* session, HWND window, const char* name, SIZE size, uint32_t mask,
                     bool isSmall);
// Width, height and mask are the object's fields, from this one on. They have the size of a new list then.
int32_t FN_ImageListAddPicture(obThis* session, ob_obinst* instance, uint32_t field, HWND window, const char* name,
                               KZ_BITMAPLIST** list, bool isSmall);

}   // namespace application
