// Two small windows in the dialogs of objects: "ole2uiIBCls" shows an icon picture, "ole2uiRICls" how an object will look in its window.
//
// Both are told by messages what they show. Neither owns it.

#pragma once

#include "toolkit/message.h"

// WM_USER: word: the picture, a METAFILEPICT; value: whether the one before is to be freed. Answers that.
// WM_USER + 1 answers it, WM_USER + 2 frees it.
int32_t KZOLE_RegisterIconBoxClass();
// WM_USER: word: the picture's number, up to 6, or 0xFFFF for none. Answers the one before. WM_USER + 1 answers the number.
int32_t KZOLE_RegisterResultImageClass();
int32_t KZOLE_RegisterInsertDialogClasses();   // both, once. 0 when one is missing

namespace ole {

enum ResultImage : uint32_t {
    image_embedded = 1,
    image_icon = 2,
    image_link = 3,
    image_link_icon = 4,
    no_image = 0xFFFF
};
inline constexpr uint32_t show_picture = WM_USER, shown_picture = WM_USER + 1, free_picture = WM_USER + 2;

// What a dialog's Help button sends to the owner: word: the dialog, value: its number.
uint32_t helpMessage();

}   // namespace ole
