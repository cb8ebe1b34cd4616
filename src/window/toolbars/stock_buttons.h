// The pictures of items by number, which hosts use. Items from menus name theirs (pictures/resource_cache.h).

#pragma once

#include "window/toolbars/tool_items.h"

namespace stock_buttons {

// The owner of the toolbar may choose another number. The caller's; 0 when there is none.
HBITMAP load(const FN_TOOLSET& set, HWND owner, uint16_t id);

}   // namespace stock_buttons
