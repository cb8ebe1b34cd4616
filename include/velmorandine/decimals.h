// The exact decimal: an 80-bit magnitude, a scale of 0 to 28 places and a sign.
//
// Finished results stay below 2^63 with at most 18 places, so they carry 18 full digits. Operations write
// the caller's result record, which may be an operand, and return it, or null on failure. Rounding is
// half away from zero. Nothing here allocates or keeps state.

#pragma once

#include "velmorandine/export.h"

#include <cstdint>

struct SH_DEC {
    uint16_t flags;   // bit 0: negative
    int16_t scale;
    uint16_t words[5];   // least significant first
    uint16_t unused;     // never read, never sent
};
static_assert(sizeof(SH_DEC) == 16);

inline constexpr int32_t decimal_null = -301, decimal_no_text = -302, decimal_bad_scale = -303, decimal_overflow = -304,
                         decimal_underflow = -305, decimal_bad_text = -306, decimal_out_of_range = -307,
                         decimal_digits_lost = -308, decimal_division_by_zero = -309, decimal_zero_power = -310,
                         decimal_bad_logarithm = -311, decimal_bad_places = -313;

KZ_API void DecimalErrorHook(int32_t code, int32_t unused);

KZ_API SH_DEC* AddDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* SubtractDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* MultiplyDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* MultiplyDecimalAndRound(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* MultiplyDecimalAndTruncate(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* DivideDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* DivideDecimalAndRound(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* DivideDecimalAndTruncate(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* ModuloDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* PowerDecimal(SH_DEC* result, const SH_DEC* x, const SH_DEC* y);
KZ_API SH_DEC* RoundDecimal(SH_DEC* result, const SH_DEC* a, int16_t places);
KZ_API SH_DEC* TruncateDecimal(SH_DEC* result, const SH_DEC* a, int16_t places);
KZ_API SH_DEC* AbsoluteDecimal(SH_DEC* result, const SH_DEC* a);
KZ_API SH_DEC* ChangeSignDecimal(SH_DEC* result, const SH_DEC* a);
KZ_API SH_DEC* ZeroDecimal(SH_DEC* result);   // 0.00
KZ_API SH_DEC* MinimumDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API SH_DEC* MaximumDecimal(SH_DEC* result, const SH_DEC* a, const SH_DEC* b);
KZ_API int32_t TestSignDecimal(const SH_DEC* a);   // -1, 0, 1; errors in the low 16 bits
KZ_API int32_t CompareDecimal(const SH_DEC* a, const SH_DEC* b);
KZ_API int32_t DecimalPrecision(const SH_DEC* a);
KZ_API int32_t MagnitudeOfDecimal(const SH_DEC* a);

KZ_API SH_DEC* ConvAsciiToDecimal(SH_DEC* result, char* text);    // cuts trailing blanks off the text
KZ_API char* ConvDecimalToAscii(char* buffer, const SH_DEC* a);   // at most 31 characters and a NUL
KZ_API SH_DEC* ConvDoubleToDecimal(SH_DEC* result, const double* value);
KZ_API SH_DEC* ConvDoubleToDecimalRound(SH_DEC* result, double value, int16_t places);
KZ_API SH_DEC* ConvFloatToDecimal(SH_DEC* result, const float* value);
KZ_API SH_DEC* ConvLongToDecimal(SH_DEC* result, int32_t value);
KZ_API SH_DEC* ConvIntToDecimal(SH_DEC* result, int16_t value);
KZ_API SH_DEC* ConvUnsToDecimal(SH_DEC* result, uint16_t value);
KZ_API SH_DEC* ConvUnsLongToDecimal(SH_DEC* result, uint32_t value);
KZ_API double* ConvDecToDouble(double* out, const SH_DEC* a);
KZ_API long double ConvDecToDoubleValue(const SH_DEC* a);
KZ_API float* ConvDecToFloat(float* out, const SH_DEC* a);
KZ_API int32_t ConvDecToInt(int16_t* out, const SH_DEC* a);   // 0 or an error code
KZ_API int32_t ConvDecToLong(int32_t* out, const SH_DEC* a);
KZ_API int32_t ConvDecToUns(uint16_t* out, const SH_DEC* a);
KZ_API int32_t ConvDecToUnsLong(uint32_t* out, const SH_DEC* a);
KZ_API int32_t shDecToBCD(uint8_t* out, uint32_t* count, const SH_DEC* a);
KZ_API SH_DEC* shBCDToDec(const uint8_t* bytes, uint32_t count, SH_DEC* result);
