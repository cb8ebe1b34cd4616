// A format is worked off piece by piece, each conversion by the platform's formatter.
//
// What is not shown still takes its arguments, so that a text that follows is not read from the wrong place.

#include "foundation/process/trace_format.h"

#include <algorithm>
#include <cstring>

#include "foundation/text/multibyte.h"
#include "platform/text.h"

namespace {

// Bits of the flags word of a conversion.
constexpr uint32_t plus = 1, left_justified = 2, alternate = 4, space = 8, width_in_format = 0x100;
constexpr uint32_t precision_in_format = 0x10000, no_precision = 0x20000;

int32_t parseNumber(const char*& at) {
    constexpr int32_t largest = 100'000'000;
    int32_t number = 0;
    for (; text::isDigit(static_cast<uint8_t>(*at)); ++at)
        if (number < largest) number = number * 10 + (*at - '0');
    return number;
}

// Moves on to the arguments after those of a conversion.
void skipArguments(va_list arguments, uint32_t flags, char conversion) {
    if (!(flags & width_in_format)) va_arg(arguments, int32_t);
    if (!(flags & (precision_in_format | no_precision))) va_arg(arguments, int32_t);
    if (conversion == 0 || conversion == '%' || conversion == 'I') return;
    if (std::strchr("eEfgG", conversion))
        va_arg(arguments, double);
    else
        va_arg(arguments, void*);   // or a number: both take one place
}

}   // namespace

const char* sh_parse_pct(const char* specification, uint32_t* flags, char* pad, char* size, int32_t* width,
                         int32_t* precision, char* conversion) {
    const char* at = specification + 1;
    *flags = width_in_format | no_precision;
    *pad = *size = ' ';
    *width = 0;
    *precision = 1;

    for (; *at && std::strchr("+- #0", *at); ++at) {
        if (*at == '+') *flags = (*flags | plus) & ~space;
        if (*at == '-') *flags |= left_justified;
        if (*at == '#') *flags |= alternate;
        if (*at == ' ' && !(*flags & plus)) *flags |= space;
        if (*at == '0') *pad = '0';
    }
    if (*at == '*') {
        *flags &= ~width_in_format;
        ++at;
    } else {
        *width = parseNumber(at);
    }
    if (*at == '.') {
        *flags &= ~no_precision;
        if (*++at == '*') {
            ++at;
        } else {
            *flags |= precision_in_format;
            *precision = parseNumber(at);
        }
    }
    if (*at && std::strchr("FLNhl", *at)) *size = *at++;
    *conversion = *at;
    return *at ? at + 1 : at;
}

void trace_format::formatTraceText(char* out, const char* format, va_list arguments, int32_t depth) {
    uint32_t length = 0;
    for (char before = 0; *format && length <= trace_format::longest_trace_text;) {
        if (*format != '%') {
            if (*format == '\n' && before != '\r') out[length++] = '\r';
            before = out[length++] = *format++;
            continue;
        }
        uint32_t flags;
        int32_t width, precision;
        char pad, size, conversion, specification[32] = {};
        const char* end = sh_parse_pct(format, &flags, &pad, &size, &width, &precision, &conversion);
        if (conversion == 'I') {
            uint32_t blanks = trace_format::trace_header_width + trace_format::trace_indent_width * std::max(depth, 0);
            blanks = std::min(blanks, trace_format::longest_trace_text);
            std::memset(out + length, ' ', blanks);
            length += blanks;
        } else if (conversion && std::strchr("eEfgGdiuxXcpsn", conversion) && end - format < 32) {
            std::memcpy(specification, format, static_cast<size_t>(end - format));
            length += static_cast<uint32_t>(wvsprintfA(out + length, specification, arguments));
        }
        skipArguments(arguments, flags, conversion);
        format = end;
        before = 0;
    }
    if (length > trace_format::longest_trace_text) {
        length = platform::wholeCharacters(out, trace_format::longest_trace_text - 2);
        out[length++] = '\r';
        out[length++] = '\n';
    }
    out[length] = 0;
}
