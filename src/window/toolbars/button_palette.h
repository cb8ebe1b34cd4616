// Further buttons that drop down from one of a toolbar, which then shows the chosen one.
//
// They are the toolbar's own items ("ButtonDD32_80"), or commands with their texts: from a list, or from the settings
// ("CPalette32_80"). Command id 0 is none.

#pragma once

#include "velmorandine/utilities.h"
#include "window/toolbars/drop_down.h"

struct BUTTONDD_CREATEINFO {
    uint32_t count = 0, columns = 1;
    const uint16_t* commands = nullptr;   // when there are no items
    choices::Button button;
    HMODULE texts = nullptr, systemTexts = nullptr;   // of commands; the second has those from 600 to 1256
    FN_TOOLITEM* const* items = nullptr;
};

struct KZ_CPALETTE_CREATE {
    char name[10] = "";
    choices::Button button;
    IServiceContext* services = nullptr;   // has the settings
};
