// Display formats: masks such as `#,##0.00;(#,##0.00)` or `dd.mm.yyyy` that turn values into text.
//
// A mask is compiled once into the caller's buffer and then used for any number of values. The output
// buffer holds limit + 1 bytes; output that passes the limit is cut. Results are the colour that the mask
// names, as 0xBBGGRR, or 0. A null pointer is a null value, and a number that is infinite or none shows "?".

#pragma once

#include "foundation/dates/datetime.h"
#include "foundation/decimals/decimal.h"

inline constexpr int32_t format_by_value = 0, format_null_section = 1, format_extra_section = 2;

KZ_API int32_t shformatCmplDateTimeMask(char* compiled, const char* mask, uint32_t size);   // 0 or a compile error
KZ_API int32_t shformatCmplFullDateMask(char* compiled, const char* mask, uint32_t size);   // with four digits for "yy"
KZ_API int32_t shformatCmplNumericMask(char* compiled, const char* mask, uint32_t size);
KZ_API int32_t shformatCmplStringMask(char* compiled, const char* mask, uint32_t size);

KZ_API uint32_t shformatDateTime(char* out, uint32_t limit, const char* compiled, const SH_TIME* value,
                                 int32_t section);
KZ_API uint32_t shformatDouble(char* out, uint32_t limit, const char* compiled, double value, int32_t section);
KZ_API uint32_t shformatReal(char* out, uint32_t limit, const char* compiled, const float* value, int32_t section);
KZ_API uint32_t shformatDecimal(char* out, uint32_t limit, const char* compiled, const SH_DEC* value, int32_t section);
KZ_API uint32_t shformatString(char* out, uint32_t limit, const char* compiled, const char* text, int32_t section);
KZ_API char* shformatErrorString(char* buffer /* 255 */, int32_t error);
