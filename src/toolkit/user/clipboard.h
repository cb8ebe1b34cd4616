// What the clipboard has, for those who take its data in any format (toolkit/embedding/clipboard.cpp).

#pragma once

#include <vector>

#include "platform/types.h"

namespace platform {

// While the calling thread has it open. In the order in which they were put in, which goes from the best to the plainest.
std::vector<uint32_t> clipboardFormats();
void releaseClipboardData(uint32_t format, HGLOBAL data);

}   // namespace platform
