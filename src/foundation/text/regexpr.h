// Regular expressions: a pattern is compiled into a small program that counts matches.

#pragma once

#include "foundation/export.h"

#include <cstdint>

inline constexpr int32_t regexpr_too_large = 1, regexpr_open_class = 2, regexpr_class_too_long = 3,
                         regexpr_empty_class = 4, regexpr_nothing_to_repeat = 5;

KZ_API int32_t shregExprCmpl(uint8_t* program, const char* pattern, uint32_t size);   // 0 or one of the above
KZ_API int32_t shregExprCmplW(uint16_t* program, const char16_t* pattern, uint32_t units);
KZ_API int32_t shregExprMatch(const char* subject, const uint8_t* program);   // number of matches
KZ_API int32_t shregExprMatchW(const char16_t* subject, const uint16_t* program);
