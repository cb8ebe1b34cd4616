// Ready-made pages for property sheets, with which tools let people choose a font with its colours, a pointer, and icons.
//
// A page's description names one of the dialogs here, its procedure, and as value the record that the page shows. The record stays
// the caller's. When the sheet applies, the page writes it and calls `apply`.
//
// Names of pictures are those of files, of entries of a library, or of the system's own: these end in "!".

#pragma once

#include <string>

#include "controls/property_sheets/property_sheet.h"
#include "foundation/memory/storage.h"
#include "platform/near.h"
#include "toolkit/font.h"

inline constexpr uint16_t font_page = 165, pointer_page = 166, drag_icon_page = 167, icon_page = 168;   // dialogs

// ---- a font -----------------------------------------------------------------------------------------------------------

inline constexpr uint32_t FONTSHEET_PRINTER = 0x01, FONTSHEET_SCREEN = 0x02,   // whose fonts are listed
    FONTSHEET_TEXTCOLOR = 0x08, FONTSHEET_BACKGROUND = 0x10,                   // these colours can be changed
    FONTSHEET_TRANSPARENT = 0x20,                                              // the background may be none
    FONTSHEET_READONLY = 0x40, FONTSHEET_NOSTRIKEOUT = 0x80;
struct KZ_FONTSHEET {
    uint32_t helpTopic;
    uint32_t backgroundColor;   // colours as scripts keep them
    uint32_t flags;
    uint32_t textColor;
    LOGFONTA* font;         // its height is in points, less than 0
    STG_CONTEXT* context;   // where the page keeps the list of fonts
    void* helpContext;      // null: there is no help
    uint32_t unused;
    int32_t (*apply)(KZ_FONTSHEET* sheet);   // 0 refuses; may be null
};
KZ_API intptr_t KZ_FontSheetProc(HWND page, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZ_FontSheetSubClass(HWND sample, uint32_t message, uintptr_t word, intptr_t value);

// ---- pointers and icons -----------------------------------------------------------------------------------------------

inline constexpr int32_t picture_name_size = 260;

struct KZ_POINTERSHEET {
    char name[picture_name_size];
    uint32_t helpTopic;
    uint32_t unused;
    STG_CONTEXT* context;   // for loading pictures
    void* host;             // null: there is no help
    uint32_t unusedToo;
    int32_t (*apply)(KZ_POINTERSHEET* sheet);
};
KZ_API intptr_t KZ_PointerSheetProc(HWND page, uint32_t message, uintptr_t word, intptr_t value);

inline constexpr uint32_t ICONSHEET_DRAGAUTO = 0x02,   // whether dragging begins by itself can be changed
    ICONSHEET_ICONS = 0x04,                            // it is no icon for dragging
    ICONSHEET_NOSTOCK = 0x08, ICONSHEET_HIDESTOCK = 0x10;
struct KZ_ICONSHEET {
    int32_t dragsByItself;
    char name[picture_name_size];
    uint32_t helpTopic;
    uint32_t flags;
    STG_CONTEXT* context;
    void* host;   // null, or a KZ_ICONHOST
    uint32_t unused;
    int32_t (*apply)(KZ_ICONSHEET* sheet);
};
KZ_API intptr_t KZ_DragDropSheetProc(HWND page, uint32_t message, uintptr_t word, intptr_t value);   // both dialogs

// What a tool tells of the application that it works on: the icon that "Application!" stands for.
struct __attribute__((packed)) KZ_ICONAPPLICATION {
    uint8_t unused[41];
    char icon[picture_name_size];
};
struct __attribute__((packed)) KZ_ICONHOST {
    uint8_t unused[36];
    PackedNear<const KZ_ICONAPPLICATION> application;
};

// ---- files --------------------------------------------------------------------------------------------------------------

enum KZ_RESOURCEFILE : int32_t {
    icon_file = 0,
    drag_icon_file = 1,
    pointer_file = 2,
    rich_text_file = 4,
    image_file = 5,
    library_file = 6,
    resource_file = 7,
    library_files = 8,   // several
    template_file = 9,
    small_image_file = 10,   // of fewer kinds
    bitmap_file = 11,
    ansi_library_file = 12,
    ansi_library_files = 13,
};

// Lets the person choose a file; `name` holds the present one, and stays when the result is 0. Other types mean pictures.
KZ_API int32_t KZ_GetResourceName(void* host, HWND owner, int32_t type, char* name, int32_t size, uint32_t helpTopic);
KZ_API intptr_t KZ_GetResourceNameProc(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);
KZ_API intptr_t KZ_GetResourceNameSubProc(HWND dialog, uint32_t message, uintptr_t word, intptr_t value);

KZ_API HMODULE shGetInstance();   // this library

namespace ready_pages {

void showHelp(void* context, uint32_t topic);   // by the library for help, if there is one
void tellUnchanged(HWND page);
std::string textOf(HWND page, int32_t control);

}   // namespace ready_pages
