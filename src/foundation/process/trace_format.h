// Formats of trace lines.

#pragma once

#include <cstdarg>
#include <cstdint>

namespace trace_format {

inline constexpr uint32_t longest_trace_text = 1024;

// `out` has room for twice the longest text and a NUL. A text that is cut still ends its line.
void formatTraceText(char* out, const char* format, va_list arguments, int32_t depth);

// What stands before a line's text: the header, and two blanks for each level.
inline constexpr int32_t trace_header_width = 12, trace_indent_width = 2;

}   // namespace trace_format
