// Formats of trace lines: those of `wvsprintfA`, with the additions that trace.h tells of.

#pragma once

#include <cstdarg>

#include "foundation/export.h"

#include <cstdint>

// Reads one conversion, from its "%" on. Returns where the format goes on after it.
KZ_API const char* sh_parse_pct(const char* specification, uint32_t* flags, char* pad, char* size, int32_t* width,
                                int32_t* precision, char* conversion);

namespace trace_format {

inline constexpr uint32_t longest_trace_text = 1024;

// Before the text of a line stand its header and two blanks for each level.
inline constexpr int32_t trace_header_width = 12, trace_indent_width = 2;

// `out` has room for twice the longest text and a NUL. A text that is cut still ends its line.
void formatTraceText(char* out, const char* format, va_list arguments, int32_t depth);

}   // namespace trace_format
