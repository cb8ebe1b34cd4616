// What our formats are called by other programs on the desktop, and how their data becomes ours.
//
// Documents go as LibreOffice has them, with a descriptor. Whatever comes is checked against the bytes that are there.

#pragma once

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "platform/types.h"
#include "toolkit/presenter.h"

namespace platform::embedding {

// `blockOf` lends the block of a format, or gives 0.
std::vector<presenting::TypedData> dataForOthers(const std::function<HGLOBAL(uint32_t format)>& blockOf);
presenting::TypedData pictureForOthers(HBITMAP bitmap);   // as PNG, which all programs take

std::string_view endingOfDocument(std::string_view bytes);   // ".ods" for a table of LibreOffice; empty for others

// Nothing when ours is the newest, or there is no display.
std::optional<std::vector<uint32_t>> formatsOfOthers(presenting::Exchange through);
std::optional<HGLOBAL> fetchOfOthers(presenting::Exchange through, uint32_t format);   // the caller's; 0 for none

}   // namespace platform::embedding
