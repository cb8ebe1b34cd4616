// String masks, such as `[RED]@@@-@@`: each "@" shows one character of the value, [GENERAL] all of it.

#include "foundation/formats/display_format.h"
#include "foundation/formats/display_mask.h"

using namespace formats;

namespace {

enum StringCode : uint8_t { string_character = 1, string_whole = 2 };

class StringMaskCompiler : MaskCompiler {
public:
    using MaskCompiler::MaskCompiler;

    MaskError compile() {
        beginSection(value_sections);
        while (!rest.empty()) element(take());
        return finish();
    }

private:
    void element(uint8_t byte) {
        switch (byte) {
        case '@': return put(string_character);
        case ';': return beginSection(value_sections);
        case '[': return keyword(bracket());
        default: return text(byte);
        }
    }

    void keyword(std::string_view key) {
        if (key == "GENERAL")
            put(string_whole);
        else if (!key.empty())
            fail(mask_unknown_key);
    }
};

void showWhole(ShownText& out, const char* text) {
    while (*text && !out.isFull()) out.putCharacter(text);
}

}   // namespace

int32_t shformatCmplStringMask(char* compiled, const char* mask, uint32_t size) {
    return StringMaskCompiler(compiled, size, mask ? mask : "").compile();
}

uint32_t shformatString(char* out, uint32_t limit, const char* compiled, const char* text, int32_t selector) {
    ShownText shown(out, limit);
    const char* section = findSection(compiled, selectedSection(selector));
    if (!section) {
        if (text && selector == format_by_value) showWhole(shown, text);
        return 0;
    }

    uint32_t colour = 0;
    const char* left = text ? text : "";
    MaskReader mask(section);
    while (uint8_t code = mask.take()) {
        if (code == code_colour)
            colour = mask.takeColour();
        else if (code == string_whole)
            showWhole(shown, text ? text : "");
        else if (code != string_character)
            shown.putLiteral(code, mask);
        else if (*left)
            shown.putCharacter(left);
        else
            shown.put(' ');
    }
    return colour;
}
