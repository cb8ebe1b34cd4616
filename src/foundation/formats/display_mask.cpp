/*
 * Compiles the elements that the mask languages share into coded bytes, reads them back and writes
 * the bounded output. A compiler takes bytes from `rest` and emits codes through put(), which
 * counts the space; fail() empties `rest`, which ends the reading, and finish() must come last, as
 * it ends the compiled text. For display, findSection() gives a place in that text, MaskReader
 * steps through the codes and ShownText receives the characters. Writer and reader must agree on
 * how literals, arguments and colours are encoded.
 */
#include "foundation/formats/display_mask.h"

#include <charconv>
#include <cstring>

#include "foundation/formats/display_format.h"
#include "foundation/text/multibyte.h"
#include "platform/resources.h"

using namespace formats;

namespace {

constexpr uint8_t control_shift = 64;

constexpr struct {
    std::string_view name;
    uint32_t value;   // 0xBBGGRR
} colours[] = {
    {"BLACK", 0x000000},   {"BLUE", 0xFF0000}, {"CYAN", 0xFFFF00},  {"GREEN", 0x00FF00},
    {"MAGENTA", 0xFF00FF}, {"RED", 0x0000FF},  {"WHITE", 0xFFFFFF}, {"YELLOW", 0x00FFFF},
};

constexpr bool isDecimalDigit(char byte) {
    return byte >= '0' && byte <= '9';
}
constexpr char capital(char byte) {
    return byte >= 'a' && byte <= 'z' ? static_cast<char>(byte - 32) : byte;
}

}   // namespace

uint8_t MaskCompiler::take() {
    if (rest.empty()) return 0;
    uint8_t byte = static_cast<uint8_t>(rest.front());
    rest.remove_prefix(1);
    return byte;
}

// Needs a byte left in `rest`, as the first one is read before the loop checks for the end.
uint32_t MaskCompiler::takeRun() {
    char letter = capital(rest.front());
    uint32_t length = 0;
    for (; !rest.empty() && capital(rest.front()) == letter; ++length) rest.remove_prefix(1);
    return length;
}

bool MaskCompiler::takeText(std::string_view text) {
    if (!rest.starts_with(text)) return false;
    rest.remove_prefix(text.size());
    return true;
}

void MaskCompiler::beginSection(std::span<const uint8_t> markers) {
    if (sections_ == markers.size()) return fail(mask_too_many_sections);
    section = markers[sections_++];
    put(section);
}

// The last byte is held back for the NUL that finish() writes, so a buffer of 10 bytes takes 9
// codes.
void MaskCompiler::put(uint8_t code) {
    if (room_ <= 1) return fail(mask_too_large);
    --room_;
    *next++ = static_cast<char>(code);
}

void MaskCompiler::putArgument(uint32_t value) {
    if (value > UINT8_MAX - argument_base) return fail(mask_too_large);
    put(static_cast<uint8_t>(argument_base + value));
}

// A tab, 9, becomes the two bytes 26 and 73.
void MaskCompiler::literal(uint8_t byte) {
    if (byte < argument_base) {
        put(code_control);
        byte += control_shift;
    }
    put(byte);
}

void MaskCompiler::quoted(uint8_t quote) {
    while (!rest.empty()) {
        uint8_t byte = take();
        // Within apostrophes a doubled one stands for one apostrophe: 'it''s' gives it's. Double
        // quotes have no such form, so the next one ends the text.
        if (byte == quote && (quote == '"' || !takeText("'"))) return;
        literal(byte);
    }
    fail(mask_unexpected_end);
}

void MaskCompiler::text(uint8_t byte) {
    if (byte == '"' || byte == '\'') return quoted(byte);
    if (byte != '\\') return literal(byte);
    if (!rest.empty()) literal(take());
}

// The returned keyword lies in `key_` and holds until the next call. An empty result means a
// colour or a fault, which error() tells apart.
std::string_view MaskCompiler::bracket() {
    if (!rest.empty() && isDecimalDigit(rest.front())) {
        colourNumber();
        return {};
    }
    uint32_t length = 0;
    for (; !rest.empty() && rest.front() != ']' && length < longest_key; ++length)
        key_[length] = capital(static_cast<char>(take()));
    if (rest.empty()) fail(mask_unexpected_end);
    if (length == 0 || !takeText("]")) fail(mask_unknown_key);

    std::string_view key(key_, length);
    for (auto [name, value] : colours)
        if (key == name) {
            colour(value);
            return {};
        }
    return error_ ? std::string_view() : key;
}

void MaskCompiler::colourNumber() {
    uint32_t value = 0;
    while (!rest.empty() && isDecimalDigit(rest.front())) value = value * 10 + (take() - '0');
    if (rest.empty()) return fail(mask_unexpected_end);
    if (take() != ']') return fail(mask_bad_colour);
    colour(value);
}

// RED becomes 25, "255", 25: decimal digits cannot be taken for a marker, as raw bytes of the
// value could.
void MaskCompiler::colour(uint32_t value) {
    char digits[10];
    char* end = std::to_chars(digits, std::end(digits), value).ptr;
    put(code_colour);
    for (char* digit = digits; digit != end; ++digit) put(static_cast<uint8_t>(*digit));
    put(code_colour);
}

void MaskCompiler::fail(MaskError fault) {
    if (!error_) error_ = fault;
    rest = {};
}

MaskError MaskCompiler::finish() {
    // Only a size of 0 leads here, since put() keeps one byte; then not even the NUL may be
    // written.
    if (room_ == 0) return mask_too_large;
    *(error_ ? first_ : next) = 0;
    return error_;
}

const char* formats::findSection(const char* compiled, uint8_t marker) {
    const char* found = compiled ? std::strchr(compiled, marker) : nullptr;
    return found ? found + 1 : nullptr;
}

uint8_t formats::selectedSection(int32_t selector) {
    switch (selector) {
    case format_null_section: return section_null;
    case format_extra_section: return section_extra;
    default: return section_value;
    }
}

uint32_t MaskReader::takeColour() {
    uint32_t value = 0;
    // The loop also takes the closing code, so the reader then stands behind the colour.
    for (uint8_t digit = take(); isDecimalDigit(static_cast<char>(digit)); digit = take())
        value = value * 10 + (digit - '0');
    return value;
}

std::string_view MaskReader::takeCharacter() {
    // take() has already gone past the first byte, so the character starts one byte back.
    const char* character = reinterpret_cast<const char*>(at_ - 1);
    const uint32_t size = platform::characterAt(character).size;
    at_ += size - 1;
    return {character, size};
}

void ShownText::putLongCharacter(const char*& text) {
    const uint32_t size = platform::characterAt(text).size;
    putWhole({text, size});
    text += size;
}

void ShownText::putNumber(uint32_t value, int32_t digits) {
    char text[10];
    char* end = std::to_chars(text, std::end(text), value).ptr;
    for (int32_t missing = digits - static_cast<int32_t>(end - text); missing > 0; --missing) put('0');
    put(std::string_view(text, end));
}

void ShownText::putRareLiteral(uint8_t byte, MaskReader& mask) {
    if (byte == code_control) {
        put(static_cast<char>(mask.take() - control_shift));
    } else {
        putWhole(mask.takeCharacter());
    }
}

void ShownText::putWhole(std::string_view character) {
    // Without room for the whole character the output is closed for good, so that no shorter one
    // can follow the gap.
    if (room_ < character.size()) room_ = 0;
    put(character);
}

char* shformatErrorString(char* buffer, int32_t error) {
    constexpr int32_t room = 255;
    constexpr uint32_t invalid_format = 18;
    // Indexed by MaskError; a fault in the fraction shares the text of one in the seconds, 103.
    constexpr uint8_t texts[] = {10, 11, 12, 13, 14, 15, 16, 17, invalid_format, 19, 100, 101, 102, 103, 104, 105, 103};
    bool known = error >= 0 && error < static_cast<int32_t>(std::size(texts));
    if (LoadStringA(known ? texts[error] : invalid_format, buffer, room) == 0) std::strcpy(buffer, "Invalid format.");
    return buffer;
}
