// Looks up the names in folders of the host without regard to case.

#pragma once

#include <string>
#include <string_view>

namespace platform {

// The name as it is on the disk; the first in order when several differ only in case,
// and empty when there is none. The folder's path ends in a slash.
std::string nameIgnoringCase(const std::string& folder, std::string_view name);

}   // namespace platform
