// What a control remembers while its object is used in place (in_place.cpp, shared_menu.cpp, links.cpp).

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ole/controls/records.h"
#include "platform/counted.h"
#include "toolkit/embedding.h"

namespace ole {

struct InPlaceState {
    bool isActive = false, isUiActive = false;
    bool isDeactivating = false;   // further calls do nothing meanwhile
    bool isLocked = false;         // running, from the first activation on
    int32_t locks = 0;             // by the object, which can't be deactivated then
    bool isDeactivationPending = false;
    bool hasTools[2] = {};   // at the borders of the document, and of the frame
    platform::Counted<IOleInPlaceObject> object;
    platform::Counted<IOleInPlaceActiveObject> activeObject;   // the one that has menus, tools and keys
    std::u16string name;                                       // of it
    HWND window = 0;                                           // of it

    HMENU frameMenu = 0,
          sharedMenu = 0;   // what the frame showed before, and what it shows now; both 0 without a shared menu
    bool showsSharedMenu = false;
    std::optional<std::vector<ROIMENUGROUP>> groups;   // the frame's pop-ups, while they lie in a shared menu
    HMENU windowMenu = 0;                              // the one that lists the sheets

    HWND watchedWindow = 0;   // whose focus the site hears of

    std::optional<ROIVERBMENUINFO> selection;   // with what the object was selected
    HMENU verbMenu = 0;
    bool isSourceAvailable = false;   // of a link
};

}   // namespace ole
