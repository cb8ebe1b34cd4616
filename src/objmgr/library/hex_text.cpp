// An entry as text that a source file can carry: lines of hexadecimal words between two marks.
//
// A line of data holds up to 1,996 bytes as 32-bit words, the highest digit first. The last word of a piece is filled
// up with zeros; how many bytes count says the header line, which ends in the size and the time of change. Texts of
// other writers may lack the last byte.

#include <algorithm>
#include <charconv>
#include <string_view>

#include "objmgr/library/entries.h"
#include "objmgr/library/open.h"
#include "platform/within_memory.h"

namespace {

constexpr std::string_view first_line = "Start of Velmorandine Binary Data Section : Do NOT Edit";
constexpr std::string_view last_line = "End of Velmorandine Binary Data Section : No Source Expected After This Point";
constexpr uint32_t piece_size = 1996;
constexpr char digits[] = "0123456789abcdef";

// The line around the data; `kind` is '0' before and '1' after it.
std::string frameLine(char kind, const std::string& name, const LMI_ENTRY_INFO& entry) {
    uint32_t sum = 0;
    for (char byte : name) sum += static_cast<uint8_t>(byte);
    const char check = "0123456789ABCDEF"[sum % 16];
    return std::string{kind, check} + name + ' ' + std::to_string(entry.size) + ' ' + std::to_string(entry.modified) +
           "\r\n";
}

void appendPiece(std::string& text, const uint8_t* piece, uint32_t length) {
    text += "20";
    for (uint32_t word = 0; word < length; word += 4)
        for (uint32_t byte = 4; byte-- > 0;) {
            text += digits[piece[word + byte] >> 4];
            text += digits[piece[word + byte] & 15];
        }
    text += "\r\n";
}

int32_t textOfOpenEntry(LMI_LIBRARY* library, char* name, std::string& text) {
    LMI_ENTRY_INFO entry;
    LMI_EntryInformation(library, name, &entry);
    const std::string title = name;
    text = "\r\n" + std::string(first_line) + "\r\n" + frameLine('0', title, entry);
    uint8_t piece[piece_size] = {};
    int32_t result;
    while ((result = LMI_ReadEntry(library, piece, piece_size)) > 0) {
        appendPiece(text, piece, static_cast<uint32_t>(result));
        std::fill(std::begin(piece), std::end(piece), uint8_t{0});
    }
    text += frameLine('1', title, entry) + std::string(last_line) + "\r\n";
    return result;
}

int32_t textOf(LMI_LIBRARY* library, char* name, std::string& text) {
    int32_t result = LMI_OpenEntry(library, name, lmi_read, nullptr);
    if (result < 0) return result;
    result = withinMemory(lmi_file_error, [&] { return textOfOpenEntry(library, name, text); });
    LMI_CloseEntry(library);
    return result;
}

// ---- and back

std::string_view takeLine(std::string_view& text) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(text.find_first_not_of("\r\n", end), text.size()));
    return line;
}

// The number before the last one; the name may hold blanks.
bool sizeIn(std::string_view header, uint32_t& size) {
    const size_t time = header.rfind(' ');
    if (time == std::string_view::npos || time == 0) return false;
    const size_t before = header.rfind(' ', time - 1);
    if (before == std::string_view::npos) return false;
    const char* end = header.data() + time;
    return std::from_chars(header.data() + before + 1, end, size).ptr == end;
}

bool appendBytes(std::string& bytes, std::string_view words) {
    if (words.size() % 8) return false;
    for (size_t at = 0; at < words.size(); at += 8) {
        uint32_t word = 0;
        const char* end = words.data() + at + 8;
        if (std::from_chars(words.data() + at, end, word, 16).ptr != end) return false;
        for (int byte = 0; byte < 4; ++byte) bytes += static_cast<char>(word >> (8 * byte));
    }
    return true;
}

// False when the text is damaged or not all there.
bool decode(std::string_view text, std::string& bytes) {
    uint32_t size = 0;
    if (!sizeIn(takeLine(text), size)) return false;
    for (;;) {
        const std::string_view line = takeLine(text);
        if (line.starts_with('1')) break;
        if (!line.starts_with('2') || line.size() < 2 || !appendBytes(bytes, line.substr(2))) return false;
    }
    if (bytes.size() < size && size - bytes.size() > 1) return false;
    bytes.resize(std::min<size_t>(bytes.size(), size));
    return true;
}

}   // namespace

int32_t LMI_GetHexAsciiForEntry(LMI_LIBRARY* library, char* name, STG_CONTEXT* context, char** text) {
    if (!text) return lmi_no_buffer;
    *text = nullptr;
    if (!context) return lmi_no_context;
    std::string written;
    const int32_t result = textOf(library, name, written);
    if (result < 0) written.clear();
    *text = static_cast<char*>(kzstg_alc(context, static_cast<uint32_t>(written.size() + 1), nullptr));
    if (!*text) return lmi_no_buffer;
    std::memcpy(*text, written.c_str(), written.size() + 1);
    return result;
}

int32_t LMI_EntryFromHexAscii(LMI_LIBRARY* library, char* name, const char* text, int32_t length) {
    if (!library) return lmi_no_library;
    if (!text || length < 0) return lmi_no_buffer;
    std::string_view rest(text, static_cast<size_t>(length));
    const size_t start = rest.find(first_line);
    if (start == std::string_view::npos) return lmi_no_buffer;
    rest.remove_prefix(start);
    takeLine(rest);
    return withinMemory(int32_t{lmi_file_error}, [&]() -> int32_t {
        std::string bytes;
        return decode(rest, bytes) ? library::writeWhole(library, name, bytes, nullptr) : lmi_file_error;
    });
}
