// What the mask languages of display formats share: reading a mask, the compiled form, the text shown.
//
// A compiled mask is a text that ends with a NUL. Bytes from 32 on stand for themselves; below are codes.
// Each section begins with its marker and ends at the next one. Only markers have values from 27 to 31:
// the arguments of codes count from 32, and a literal control character is written as `code_control` and
// the character plus 64. So a section is found by a search for its marker, and a mask that is cut off
// anywhere just ends there.

#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace formats {

enum MaskError : int32_t {
    mask_valid = 0,
    mask_too_large = 1,
    mask_bad_colour = 2,
    mask_too_many_sections = 3,
    mask_bad_character = 4,
    mask_unknown_key = 5,
    mask_too_many_points = 6,
    mask_unexpected_end = 7,
    mask_bad_month = 9,
    mask_bad_day = 10,
    mask_bad_year = 11,
    mask_bad_hour = 12,
    mask_bad_second = 13,
    mask_bad_minute = 14,
    mask_bad_half_of_day = 15,
    mask_bad_fraction = 16,
};

// Codes from 1 to 24 belong to each language.
enum MaskCode : uint8_t {
    code_colour = 25,   // decimal digits follow, and the code again
    code_control = 26,
    section_value = 27,   // of a number: of a positive one
    section_negative = 28,
    section_zero = 29,
    section_null = 30,
    section_extra = 31,
    argument_base = 32,
};

inline constexpr uint8_t value_sections[] = {section_value, section_null, section_extra};   // of dates and texts

// The first fault is kept and ends the reading, so the loops of the languages need not ask for it.
class MaskCompiler {
public:
    MaskCompiler(char* out, uint32_t size, std::string_view mask) : rest(mask), next(out), first_(out), room_(size) {}

protected:
    uint8_t take();       // the next byte of the mask; 0 at its end, also after a fault
    uint32_t takeRun();   // a run of one letter in either case; returns its length
    bool takeText(std::string_view text);

    void beginSection(std::span<const uint8_t> markers);
    void put(uint8_t code);
    void putArgument(uint32_t value);
    void text(uint8_t byte);   // a quoted text, an escaped character or the character itself
    void literal(uint8_t byte);

    // After a "[": writes a colour and returns an empty text, or returns the keyword in upper case.
    std::string_view bracket();

    void fail(MaskError fault);
    MaskError finish();   // a mask with a fault shows nothing

    std::span<char> compiled() const { return {first_, next}; }
    MaskError error() const { return error_; }

    std::string_view rest;   // of the mask
    char* next;              // in the compiled form
    uint8_t section = 0;     // the marker of the one that is compiled

private:
    static constexpr uint32_t longest_key = 19;

    void quoted(uint8_t quote);
    void colourNumber();
    void colour(uint32_t value);

    char* first_;
    uint32_t room_;           // with the NUL
    uint32_t sections_ = 0;   // so many have begun
    MaskError error_ = mask_valid;
    char key_[longest_key];
};

// What stands after the marker; null when the mask lacks the section.
const char* findSection(const char* compiled, uint8_t marker);

// The marker that a caller's section selector asks for.
uint8_t selectedSection(int32_t selector);

// Goes through one section, code by code.
class MaskReader {
public:
    explicit MaskReader(const char* section) : at_(reinterpret_cast<const uint8_t*>(section)) {}

    uint8_t take() {   // 0 at the end of the section
        uint8_t code = *at_;
        if (code == 0 || (code >= section_value && code < argument_base)) return 0;
        ++at_;
        return code;
    }
    uint32_t takeArgument() {
        uint8_t code = take();
        return code < argument_base ? 0 : code - argument_base;
    }
    uint32_t takeColour();
    std::string_view takeCharacter();   // the one that the byte before belongs to

private:
    const uint8_t* at_;
};

// What is shown: at most `limit` bytes of whole characters, and the NUL after them.
class ShownText {
public:
    ShownText(char* out, uint32_t limit) : next_(out), room_(limit) {}
    ~ShownText() { *next_ = 0; }
    ShownText& operator=(ShownText&&) = delete;

    void put(char character) {
        if (room_ == 0) return;
        --room_;
        *next_++ = character;
    }
    void put(std::string_view text) {
        for (char character : text) put(character);
    }
    void putWhole(std::string_view character);        // or nothing, when there is no room
    void putNumber(uint32_t value, int32_t digits);   // with leading zeros up to so many digits

    // One character, and goes past it.
    void putCharacter(const char*& text) {
        if (static_cast<uint8_t>(*text) < 128)
            put(*text++);
        else
            putLongCharacter(text);
    }
    bool isFull() const { return room_ == 0; }

    // The literal that begins with this byte.
    void putLiteral(uint8_t byte, MaskReader& mask) {
        if (byte < 128 && byte != code_control)
            put(static_cast<char>(byte));
        else
            putRareLiteral(byte, mask);
    }

private:
    void putLongCharacter(const char*& text);
    void putRareLiteral(uint8_t byte, MaskReader& mask);

    char* next_;
    uint32_t room_;
};

}   // namespace formats
