// Decimals as text and as packed digits.

#include <algorithm>
#include <cstring>
#include <string_view>

#include "foundation/decimals/decimal_number.h"

using namespace decimal;

namespace {

constexpr uint64_t fullest = 3276ull << 48;   // a magnitude below this takes one more digit without reaching 2^63

bool isBlank(char c) {
    return c == ' ' || c == '\t';
}
bool isDigit(char c) {
    return c >= '0' && c <= '9';
}

// The text without blanks around it. Those after it are cut off in the caller's buffer too; a text that
// has none is not written to, since it may be a constant.
std::string_view trimmed(char* text) {
    while (isBlank(*text)) ++text;
    size_t length = std::strlen(text), kept = length;
    while (kept > 0 && isBlank(text[kept - 1])) --kept;
    if (kept < length) text[kept] = 0;
    return {text, kept};
}

bool readExponent(std::string_view text, int64_t& exponent) {
    bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    if (text.empty()) return false;
    for (char c : text) {
        if (!isDigit(c)) return false;
        exponent = std::min<int64_t>(exponent * 10 + (c - '0'), INT32_MAX);
    }
    if (negative) exponent = -exponent;
    return true;
}

// The digits that a magnitude can take. The first one beyond says how to round it, the others are only counted.
struct Digits {
    uint64_t magnitude = 0;
    int64_t places = 0;    // fraction digits taken
    int64_t dropped = 0;   // integer digits not taken
    bool lost = false;
    bool roundsUp = false;

    void take(uint32_t digit, bool fraction, int64_t exponent) {
        if (!lost && magnitude < fullest && (!fraction || places - exponent < result_places)) {
            magnitude = magnitude * 10 + digit;
            places += fraction;
            return;
        }
        if (!lost) roundsUp = digit >= 5;
        dropped += !fraction;
        lost = true;
    }
};

bool readMantissa(std::string_view text, int64_t exponent, Digits& digits) {
    bool fraction = false;
    for (char c : text) {
        if (isDigit(c)) {
            digits.take(c - '0', fraction, exponent);
        } else if (c == '.' && !fraction) {
            fraction = true;
        } else if (c != ',') {
            return false;
        }
    }
    return true;
}

// Brings digits that were read with any scale to one of 0 to 18. False when the value is too large for that. It is
// rounded once: at the last digit that was taken, or further to the left when the scale leaves out some of those.
bool settle(Number& value, int64_t scale, bool roundsUp, bool& lost) {
    if (scale <= result_places && roundsUp) value.magnitude = value.magnitude + Magnitude{0, 1};
    value.scale = static_cast<int32_t>(std::clamp<int64_t>(scale, 0, result_places));
    if (scale > result_places) {
        Limbs<3> limbs(value.magnitude);
        limbs.drop(static_cast<int32_t>(std::min<int64_t>(scale, 100)) - result_places, Rounding::half_up);
        value.magnitude = limbs.narrow();
        lost = true;
        if (!value.sign()) warn(decimal_out_of_range);
    }
    if (scale >= 0 || !value.sign()) return true;
    if (scale < -result_places) return false;
    auto raised = rescaled(value, static_cast<int32_t>(-scale), Rounding::cut);
    if (!raised) return false;
    value.magnitude = raised->magnitude;
    return isFinished(value.magnitude);
}

// Writes the digits of a magnitude so that they end at `end`, and returns where they begin.
char* writeDigits(Magnitude magnitude, char* end) {
    Limbs<3> rest(magnitude);
    while (true) {
        uint32_t chunk = rest.divideBy(1000000000);
        bool last = rest.bits() == 0;
        for (char* begin = end - (last ? 1 : 9); chunk > 0 || end > begin; chunk /= 10)
            *--end = static_cast<char>('0' + chunk % 10);
        if (last) return end;
    }
}

constexpr int32_t longest_text = 31;
constexpr uint8_t packed_point = 0xA, packed_filler = 0xC, packed_minus = 0xD;
constexpr uint32_t longest_packed = 35;

uint8_t pack(char c) {
    return c == '.' ? packed_point : c == '-' ? packed_minus : static_cast<uint8_t>(c - '0');
}

char unpack(uint8_t nibble) {   // NUL for what stands for no character
    if (nibble <= 9) return static_cast<char>('0' + nibble);
    return nibble == packed_point ? '.' : nibble == packed_minus ? '-' : 0;
}

}   // namespace

SH_DEC* ConvAsciiToDecimal(SH_DEC* result, char* text) {
    if (!result) return fail(decimal_null);
    if (!text || !*text) return fail(decimal_no_text);

    std::string_view rest = trimmed(text);
    bool negative = false;
    for (; rest.starts_with('-') || rest.starts_with('+'); rest.remove_prefix(1)) negative |= rest.front() == '-';
    while (rest.starts_with('0')) rest.remove_prefix(1);
    if (rest.empty()) return store(result, false, 0, 0);

    int64_t exponent = 0;
    size_t mark = std::find_if(rest.begin(), rest.end(), [](char c) { return (c | 0x20) == 'e'; }) - rest.begin();
    if (mark < rest.size() && !readExponent(rest.substr(mark + 1), exponent)) return fail(decimal_bad_text);
    Digits digits;
    if (!readMantissa(rest.substr(0, mark), exponent, digits)) return fail(decimal_bad_text);
    if (digits.dropped > 0 && exponent + digits.dropped > 0) return fail(decimal_out_of_range);
    Number value{{0, digits.magnitude}, 0, negative};
    if (!settle(value, digits.places - exponent - digits.dropped, digits.roundsUp, digits.lost))
        return fail(decimal_out_of_range);
    if (digits.lost) warn(decimal_digits_lost);
    return store(result, value);
}

char* ConvDecimalToAscii(char* buffer, const SH_DEC* a) {
    if (!buffer) return fail(decimal_no_text);
    if (int32_t code = fault(a)) {
        std::strcpy(buffer, "(null)");
        return fail(code);
    }
    Number value = open(*a);
    char digits[longest_text];
    char* end = digits + sizeof digits;
    char* begin = writeDigits(value.magnitude, end);
    while (end - begin <= value.scale) *--begin = '0';

    char* out = buffer;
    if (value.sign() < 0) *out++ = '-';
    out = std::copy(begin, end - value.scale, out);
    if (value.scale > 0) {
        *out++ = '.';
        out = std::copy(end - value.scale, end, out);
    }
    *out = 0;
    return buffer;
}

namespace {

// As it was packed. A quotient has more digits than other results, and than a text that people write is read with.
bool readAll(const char* text, Number& value) {
    unsigned __int128 magnitude = 0;
    value.negative = *text == '-';
    const char* point = nullptr;
    for (const char* next = text + value.negative; *next; ++next) {
        if (*next == '.' && !point) {
            point = next;
            continue;
        }
        if (!isDigit(*next) || magnitude >> 79) return false;
        magnitude = magnitude * 10 + static_cast<uint32_t>(*next - '0');
        value.scale = point ? static_cast<int32_t>(next - point) : 0;
    }
    value.magnitude = {static_cast<uint32_t>(magnitude >> 64), static_cast<uint64_t>(magnitude)};
    return !(magnitude >> 79) && !isFinished(value.magnitude) && value.scale <= result_places;
}

}   // namespace

int32_t shDecToBCD(uint8_t* out, uint32_t* count, const SH_DEC* a) {
    char text[longest_text + 1];
    if (int32_t code = !out || !count ? decimal_no_text : fault(a)) return failed(code);
    ConvDecimalToAscii(text, a);
    size_t length = std::strlen(text);
    *count = static_cast<uint32_t>((length + 1) / 2);
    const char* next = text;
    if (length % 2) *out++ = packed_filler << 4 | pack(*next++);
    for (; *next; next += 2) *out++ = pack(next[0]) << 4 | pack(next[1]);
    return 0;
}

SH_DEC* shBCDToDec(const uint8_t* bytes, uint32_t count, SH_DEC* result) {
    if (!bytes || count == 0) return fail(decimal_no_text);
    if (count > longest_packed) return fail(decimal_bad_text);
    char text[2 * longest_packed + 1];
    char* end = text;
    for (uint32_t i = 0; i < count; ++i) {
        uint8_t high = bytes[i] >> 4, low = bytes[i] & 15;
        if (high != packed_filler && !(*end++ = unpack(high))) return fail(decimal_bad_text);
        if (!(*end++ = unpack(low))) return fail(decimal_bad_text);
    }
    *end = 0;
    Number value;
    return result && readAll(text, value) ? store(result, value) : ConvAsciiToDecimal(result, text);
}
