// The keys that a menu item's text names: "Ctrl+Shift+F5".

#pragma once

#include <cstdint>
#include <string>

namespace compiler {

// As menu items have it: the key's code, with 256 for Ctrl, 512 for Alt and 1024 for Shift. 0 for a text that names no key.
int32_t shortcutNamed(const std::string& text);

}   // namespace compiler
