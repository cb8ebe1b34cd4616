#include "console.h"

#include <iconv.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "foundation/text/storage_text.h"

// ---- telling

int failed(const std::string& what) {
    std::fprintf(stderr, "kz: %s\n", what.c_str());
    return 1;
}

// Whoever reads the output may have seen enough and close it, as `head` does. That is no news to anyone.
int cannotWrite(const std::string& title) {
    return errno == EPIPE ? 1 : failed(title + " cannot be written: " + std::strerror(errno) + ".");
}

std::string inQuotes(const std::string& name) {
    return "'" + name + "'";
}

// ---- text

std::string lowerCase(std::string text) {
    for (char& letter : text)
        if (letter >= 'A' && letter <= 'Z') letter |= 0x20;
    return text;
}

namespace {

// None for a text that is damaged.
template <class To, class From>
std::optional<To> converted(const char* to, const char* from, const From& text) {
    To result(text.size() * 3 + 1, 0);
    char *input = reinterpret_cast<char*>(const_cast<typename From::value_type*>(text.data())),
         *output = reinterpret_cast<char*>(result.data());
    size_t size = text.size() * sizeof text[0], room = result.size() * sizeof result[0];
    const iconv_t converter = iconv_open(to, from);
    const bool isConverted = iconv(converter, &input, &size, &output, &room) != static_cast<size_t>(-1);
    iconv_close(converter);
    result.resize(result.size() - room / sizeof result[0]);
    return isConverted ? std::optional(std::move(result)) : std::nullopt;
}

}   // namespace

std::string systemText(const std::string& text) {
    const auto wide = converted<std::u16string>("UTF-16LE", "UTF-8", text);
    char* narrow = wide ? kzstg_unicodetostrdup(memory(), wide->c_str(), nullptr) : nullptr;
    const std::string result = narrow ? narrow : text;
    kzstg_fee(memory(), narrow);
    return result;
}

std::string hostText(const std::string& text) {
    if (converted<std::u16string>("UTF-16LE", "UTF-8", text)) return text;
    char16_t* wide = kzstg_strtounicodedup(memory(), text.c_str(), nullptr);
    const auto result = converted<std::string>("UTF-8", "UTF-16LE", std::u16string(wide ? wide : u""));
    kzstg_fee(memory(), wide);
    return wide && result ? *result : text;
}

std::string shown(const std::string& text) {
    std::string printable = hostText(text);
    for (char& byte : printable)
        if (static_cast<unsigned char>(byte) < ' ' || byte == 0x7F) byte = '?';
    return printable;
}

// ---- files

std::optional<std::string> contentOf(const char* path) {
    std::error_code none;   // of a pipe
    if (const uint64_t size = path ? std::filesystem::file_size(path, none) : 0; !none && size > largest_library) {
        failed(inQuotes(path) + " is too large: a library holds at most 2 GB.");
        return std::nullopt;
    }
    FILE* file = path ? std::fopen(path, "rb") : stdin;
    std::string content;
    char piece[16384];
    while (const size_t length = file ? std::fread(piece, 1, sizeof piece, file) : 0) content.append(piece, length);
    const bool isRead = file && !std::ferror(file);
    if (!isRead) failed((path ? inQuotes(path) : "The input") + " cannot be read: " + std::strerror(errno) + ".");
    if (path && file) std::fclose(file);
    return isRead ? std::optional(std::move(content)) : std::nullopt;
}

STG_CONTEXT* memory() {
    static STG_CONTEXT* only = kzstg_begin(0);
    return only;
}
