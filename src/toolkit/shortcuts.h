// The keys that a menu item's text names: "Ctrl+Shift+F5".

#pragma once

#include <cstdint>
#include <string_view>

#pragma GCC visibility push(default)   // the compiler calls this, too

namespace platform {

// Of what stands after the text's tab, as menu items have it: the key's code, with 256 for Ctrl, 512 for Alt and 1024 for Shift. 0 for a
// text that names no key.
int32_t shortcutNamed(std::string_view text);

}   // namespace platform

#pragma GCC visibility pop
