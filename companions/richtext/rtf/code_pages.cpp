#include "rtf/code_pages.h"

#include <iconv.h>

#include "platform/code_page.h"
#include "platform/text.h"

namespace richtext::rtf {

int32_t codePageOfCharset(int32_t charset) {
    switch (charset) {
    case 77: return 10000;
    case 128: return 932;
    case 129: return 949;
    case 134: return 936;
    case 136: return 950;
    case 161: return 1253;
    case 162: return 1254;
    case 163: return 1258;
    case 177: return 1255;
    case 178: return 1256;
    case 186: return 1257;
    case 204: return 1251;
    case 222: return 874;
    case 238: return 1250;
    default: return 0;
    }
}

void addCharacter(std::string& text, uint32_t code) {
    constexpr uint32_t none = 0xFFFD, last = 0x10FFFF;
    char bytes[4];
    const bool isHalf = code >= 0xD800 && code < 0xE000;
    text.append(bytes, platform::putCharacter(bytes, !code || isHalf || code > last ? none : code));
}

std::string decoded(std::string_view bytes, int32_t codePage) {
    std::string text;
    if (codePage != 1252) {
        const std::string name = codePage == 10000   ? "MACINTOSH"
                                 : codePage == 65001 ? "UTF-8"
                                                     : "CP" + std::to_string(codePage);
        const iconv_t converter = iconv_open("UTF-8", name.c_str());
        if (converter != reinterpret_cast<iconv_t>(-1)) {
            text.resize(bytes.size() * 4);
            char *from = const_cast<char*>(bytes.data()), *to = text.data();
            size_t left = bytes.size(), room = text.size();
            const bool isDone = iconv(converter, &from, &left, &to, &room) != static_cast<size_t>(-1);
            iconv(converter, nullptr, nullptr, &to, &room);   // the last letter of Hebrew may wait for its accent
            iconv_close(converter);
            text.resize(text.size() - room);
            if (isDone) return text;
            text.clear();
        }
    }
    for (const char byte : bytes)
        addCharacter(text, platform::codeOf(static_cast<uint8_t>(byte), platform::CodePage::western));
    return text;
}

}   // namespace richtext::rtf
