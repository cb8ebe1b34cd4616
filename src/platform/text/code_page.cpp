#include "platform/code_page.h"

#include <iconv.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "platform/text.h"

using namespace platform;

namespace {

// The numbers in Unicode of the bytes from 0x80 on.
constexpr uint16_t western[] = {
    0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160, 0x2039, 0x0152,
    0x008D, 0x017D, 0x008F, 0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014, 0x02DC, 0x2122,
    0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178, 0x00A0, 0x00A1, 0x00A2, 0x00A3, 0x00A4, 0x00A5, 0x00A6,
    0x00A7, 0x00A8, 0x00A9, 0x00AA, 0x00AB, 0x00AC, 0x00AD, 0x00AE, 0x00AF, 0x00B0, 0x00B1, 0x00B2, 0x00B3,
    0x00B4, 0x00B5, 0x00B6, 0x00B7, 0x00B8, 0x00B9, 0x00BA, 0x00BB, 0x00BC, 0x00BD, 0x00BE, 0x00BF, 0x00C0,
    0x00C1, 0x00C2, 0x00C3, 0x00C4, 0x00C5, 0x00C6, 0x00C7, 0x00C8, 0x00C9, 0x00CA, 0x00CB, 0x00CC, 0x00CD,
    0x00CE, 0x00CF, 0x00D0, 0x00D1, 0x00D2, 0x00D3, 0x00D4, 0x00D5, 0x00D6, 0x00D7, 0x00D8, 0x00D9, 0x00DA,
    0x00DB, 0x00DC, 0x00DD, 0x00DE, 0x00DF, 0x00E0, 0x00E1, 0x00E2, 0x00E3, 0x00E4, 0x00E5, 0x00E6, 0x00E7,
    0x00E8, 0x00E9, 0x00EA, 0x00EB, 0x00EC, 0x00ED, 0x00EE, 0x00EF, 0x00F0, 0x00F1, 0x00F2, 0x00F3, 0x00F4,
    0x00F5, 0x00F6, 0x00F7, 0x00F8, 0x00F9, 0x00FA, 0x00FB, 0x00FC, 0x00FD, 0x00FE, 0x00FF,
};
constexpr uint16_t old_western[] = {
    0x00C7, 0x00FC, 0x00E9, 0x00E2, 0x00E4, 0x00E0, 0x00E5, 0x00E7, 0x00EA, 0x00EB, 0x00E8, 0x00EF, 0x00EE,
    0x00EC, 0x00C4, 0x00C5, 0x00C9, 0x00E6, 0x00C6, 0x00F4, 0x00F6, 0x00F2, 0x00FB, 0x00F9, 0x00FF, 0x00D6,
    0x00DC, 0x00F8, 0x00A3, 0x00D8, 0x00D7, 0x0192, 0x00E1, 0x00ED, 0x00F3, 0x00FA, 0x00F1, 0x00D1, 0x00AA,
    0x00BA, 0x00BF, 0x00AE, 0x00AC, 0x00BD, 0x00BC, 0x00A1, 0x00AB, 0x00BB, 0x2591, 0x2592, 0x2593, 0x2502,
    0x2524, 0x00C1, 0x00C2, 0x00C0, 0x00A9, 0x2563, 0x2551, 0x2557, 0x255D, 0x00A2, 0x00A5, 0x2510, 0x2514,
    0x2534, 0x252C, 0x251C, 0x2500, 0x253C, 0x00E3, 0x00C3, 0x255A, 0x2554, 0x2569, 0x2566, 0x2560, 0x2550,
    0x256C, 0x00A4, 0x00F0, 0x00D0, 0x00CA, 0x00CB, 0x00C8, 0x0131, 0x00CD, 0x00CE, 0x00CF, 0x2518, 0x250C,
    0x2588, 0x2584, 0x00A6, 0x00CC, 0x2580, 0x00D3, 0x00DF, 0x00D4, 0x00D2, 0x00F5, 0x00D5, 0x00B5, 0x00FE,
    0x00DE, 0x00DA, 0x00DB, 0x00D9, 0x00FD, 0x00DD, 0x00AF, 0x00B4, 0x00AD, 0x00B1, 0x2017, 0x00BE, 0x00B6,
    0x00A7, 0x00F7, 0x00B8, 0x00B0, 0x00A8, 0x00B7, 0x00B9, 0x00B3, 0x00B2, 0x25A0, 0x00A0,
};
constexpr uint8_t first = 0x80;

constexpr uint32_t pages[] = {1252, 1250, 1251, 1253, 1254, 1255, 1256, 1257, 1258, 874, 932, 936, 949, 950};

class Encoder {
public:
    explicit Encoder(uint32_t page) : converter_(iconv_open(("CP" + std::to_string(page)).c_str(), "UTF-8")) {}
    ~Encoder() {
        if (isOpen()) iconv_close(converter_);
    }
    Encoder& operator=(Encoder&&) = delete;

    std::string encoded(uint32_t code) const {   // empty for what the page lacks
        char character[4], bytes[8], *from = character, *to = bytes;
        size_t size = static_cast<size_t>(putCharacter(character, code) - character), room = sizeof bytes;
        const bool isDone = isOpen() && iconv(converter_, &from, &size, &to, &room) != static_cast<size_t>(-1);
        return isDone ? std::string(bytes, to) : "";
    }

private:
    bool isOpen() const { return converter_ != reinterpret_cast<iconv_t>(-1); }

    const iconv_t converter_;
};

const auto& tableOf(CodePage page) {
    return page == CodePage::western ? western : old_western;
}

}   // namespace

uint32_t platform::codeOf(uint8_t byte, CodePage page) {
    return byte < first ? byte : tableOf(page)[byte - first];
}

std::string platform::inCodePage(std::string_view text, CodePage page) {
    std::string bytes;
    bytes.reserve(text.size());
    for (size_t at = 0; at < text.size();) {
        const auto [code, size] = characterIn(text, at);
        at += size;
        const auto& table = tableOf(page);
        const auto* found = std::ranges::find(table, code);
        bytes += code < first               ? static_cast<char>(code)
                 : found != std::end(table) ? static_cast<char>(found - table + first)
                                            : '?';
    }
    return bytes;
}

std::string platform::fromCodePage(std::string_view bytes, CodePage page) {
    std::string text;
    text.reserve(bytes.size());
    for (char byte : bytes) {
        char character[4];
        text.append(character, putCharacter(character, codeOf(static_cast<uint8_t>(byte), page)));
    }
    return text;
}

std::string platform::inCodePage(std::string_view text, uint32_t page, size_t longest) {
    const Encoder encoder(page);
    std::string bytes;
    while (!text.empty()) {
        const auto [code, size] = characterIn(text);
        const std::string character = code < first ? std::string(1, static_cast<char>(code)) : encoder.encoded(code);
        if (bytes.size() + std::max<size_t>(character.size(), 1) > longest) break;
        bytes += character.empty() ? "?" : character;
        text.remove_prefix(size);
    }
    return bytes;
}

void CodePageChoice::add(std::string_view text) {
    while (!text.empty()) {
        const auto [code, size] = characterIn(text);
        if (code >= first) letters_.insert(code);
        text.remove_prefix(size);
    }
}

uint32_t CodePageChoice::best() const {
    uint32_t best = pages[0];
    ptrdiff_t most = -1;
    for (const uint32_t page : pages) {
        const Encoder encoder(page);
        const auto has = [&](uint32_t letter) { return !encoder.encoded(letter).empty(); };
        const ptrdiff_t count = std::ranges::count_if(letters_, has);
        if (count > std::exchange(most, std::max(most, count))) best = page;
        if (most == static_cast<ptrdiff_t>(letters_.size())) break;
    }
    return best;
}
