#include "console.h"

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "foundation/text/storage_text.h"
#include "platform/types.h"

// ---- telling

int failed(const std::string& what) {
    std::fprintf(stderr, "kz: %s\n", what.c_str());
    return 1;
}

// Whoever reads the output may have seen enough and close it, as `head` does. That is no news to anyone.
int cannotWrite(const std::string& title) {
    return errno == EPIPE ? 1 : failed(title + " cannot be written: " + std::strerror(errno) + ".");
}

int failedOnDisk(const std::string& what) {
    const uint32_t error = GetLastError();
    return failed(what + (error == ERROR_DISK_FULL       ? ": there is no room left on the disk."
                          : error == ERROR_ACCESS_DENIED ? ": it belongs to somebody else, or is protected."
                                                         : "."));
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

std::string shown(const std::string& text) {
    char16_t* wide = kzstg_strtounicodedup(memory(), text.c_str(), nullptr);
    char* whole = wide ? kzstg_unicodetostrdup(memory(), wide, nullptr) : nullptr;   // without damaged characters
    std::string printable = whole ? whole : "";
    kzstg_fee(memory(), whole);
    kzstg_fee(memory(), wide);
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
