// How a registry stands in its file: an item a line, with a blank before it for each key that it is in.
//
//     Save Format v3.0(19990112)
//     @begin Paths
//      dir "C:\\x";
//      depth 3;
//     @begin-binary picture;
//     00ff10@end-binary;
//     @end;
//
// What matches nothing is skipped. Bytes may have their count, in hexadecimal digits, after the name: others have written it.

#include <cctype>
#include <cstdio>
#include <cstring>

#include "foundation/files/relative_path.h"
#include "foundation/registries/file_registry.h"
#include "platform/hex_digits.h"
#include "velmorandine/utilities.h"

namespace registries {

namespace {

using objects::query;

constexpr char delimiters[] = " \a\b\t\n\v\f\r\"\\`!#%&'()*+,-./:;<=>?[]^{|}~";
constexpr char blanks[] = " \a\b\t\n\v\f\r";
constexpr char controls[] = "\a\b\t\n\v\f\r", control_letters[] = "abtnvfr";
constexpr size_t bytes_a_line = 32;

std::string quoted(const char* text) {
    std::string out = "\"";
    for (; *text; ++text) {
        const auto byte = static_cast<unsigned char>(*text);
        if (const char* control = std::strchr(controls, *text)) {
            out += {'\\', control_letters[control - controls]};
        } else if (std::strchr("\"'\\", *text)) {
            out += {'\\', *text};
        } else if (byte < 32 || byte >= 128) {
            char code[8];
            std::snprintf(code, sizeof code, "\\x%02x", byte);
            out += code;
        } else {
            out += *text;
        }
    }
    return out + "\"";
}

std::string token(const char* text) {
    return text[std::strcspn(text, delimiters)] ? quoted(text) : text;
}

// At the beginning of a line, where the reader takes some words for its own.
std::string nameOfValue(const char* name) {
    return *name == '@' ? quoted(name) : token(name);
}

// What is left of a line, or of the whole text for bytes.
class Reader {
public:
    explicit Reader(std::string_view text) : text_(text) {}

    void skipBlanks() { text_.remove_prefix(std::min(text_.find_first_not_of(blanks), text_.size())); }
    char next() const { return text_.empty() ? '\0' : text_.front(); }
    std::string_view rest() const { return text_; }

    std::string_view word() {
        const std::string_view found = text_.substr(0, text_.find_first_of(delimiters));
        text_.remove_prefix(found.size());
        return found;
    }
    std::string token() { return next() == '"' ? quotedText() : std::string(word()); }

    std::string quotedText() {
        std::string out;
        for (take(); !text_.empty();) {
            char character = take();
            if (character == '"') break;
            out += character == '\\' && !text_.empty() ? escaped() : character;
        }
        return out;
    }

    int32_t number() {
        const bool isNegative = next() == '-';
        if (isNegative) take();
        uint32_t value = 0;
        while (std::isdigit(static_cast<unsigned char>(next())))
            value = value * 10 + static_cast<uint32_t>(take() - '0');
        return static_cast<int32_t>(isNegative ? 0 - value : value);
    }

private:
    char take() {
        const char character = text_.front();
        text_.remove_prefix(1);
        return character;
    }
    char escaped() {
        const char letter = take();
        if (const char* known = letter ? std::strchr(control_letters, letter) : nullptr)
            return controls[known - control_letters];
        int32_t value = 0;
        if (letter == 'x' && platform::hexDigit(next()) >= 0) {
            for (int32_t i = 0; i < 2 && platform::hexDigit(next()) >= 0; ++i)
                value = value * 16 + platform::hexDigit(take());
            return static_cast<char>(value);
        }
        if (letter < '0' || letter > '7') return letter;
        value = letter - '0';
        for (int32_t i = 0; i < 2 && next() >= '0' && next() <= '7'; ++i) value = value * 8 + (take() - '0');
        return static_cast<char>(value);
    }

    std::string_view text_;
};

// Up to the line that ends them, or to the end of the text.
std::string bytesOf(std::string_view digits) {
    std::string bytes;
    int32_t high = -1;
    for (const char character : digits) {
        const int32_t digit = platform::hexDigit(character);
        if (digit < 0) continue;
        if (high < 0) {
            high = digit;
        } else {
            bytes += static_cast<char>(high * 16 + digit);
            high = -1;
        }
    }
    return bytes;
}

Counted<IString> string(const std::string& text) {
    Counted<IString> made;
    if (CreateString(text.c_str(), made.out()) < 0) throw std::bad_alloc();
    return made;
}

}   // namespace

bool FileKey::read(const std::string& text) {
    uint32_t version[3];
    int length = 0;
    if (std::sscanf(text.c_str(), "Save Format v%u.%u(%u)%n", &version[0], &version[1], &version[2], &length) != 3 ||
        !length)
        return false;
    version_ = std::to_string(version[0]) + "." + std::to_string(version[1]) + "(" + std::to_string(version[2]) + ")";

    FileKey* current = this;
    uint32_t skipped = 0;   // keys that couldn't be made, one within the other
    std::string_view left = std::string_view(text).substr(static_cast<size_t>(length));
    while (!left.empty()) {
        const size_t end = std::min(left.find('\n'), left.size());
        Reader line(left.substr(0, end));
        line.skipBlanks();
        const std::string_view whole = line.rest();
        left.remove_prefix(std::min(end + 1, left.size()));

        constexpr std::string_view bytes_begin = "@begin-binary", bytes_end = "@end-binary";
        if (whole.starts_with(bytes_begin)) {
            Reader named(whole.substr(bytes_begin.size()));
            named.skipBlanks();
            const std::string name = named.token();
            const size_t last = std::min(left.find(bytes_end), left.size());
            const std::string bytes = bytesOf(left.substr(0, last));
            if (!skipped)
                current->SetValue(string(name).get(), REG_BINARY, bytes.data(), static_cast<uint32_t>(bytes.size()));
            left.remove_prefix(last);
            left.remove_prefix(std::min(std::min(left.find('\n'), left.size()) + 1, left.size()));
            continue;
        }
        if (whole.empty() || whole.starts_with("@begin-code")) continue;
        const std::string_view first = line.next() == '"' ? std::string_view() : line.word();
        if (first == "@begin") {
            line.skipBlanks();
            IRegistry* key = nullptr;
            if (skipped || current->CreateKey(string(line.token()).get(), registry_all, &key) < 0) {
                ++skipped;
            } else {
                current = static_cast<FileKey*>(key);
                key->Release();   // its parent has it
            }
        } else if (first == "@end") {
            if (skipped)
                --skipped;
            else if (current->parent_)
                current = current->parent_;
        } else if ((!first.empty() || line.next() == '"') && !skipped) {
            const auto name = string(first.empty() ? line.quotedText() : std::string(first));
            line.skipBlanks();
            if (line.next() == '"')
                current->SetString(name.get(), string(line.quotedText()).get());
            else if (line.next() == '-' || std::isdigit(static_cast<unsigned char>(line.next())))
                current->SetLong(name.get(), line.number());
            else if (first.empty() && line.next() == ';')   // the key's own value, which has no name
                current->SetString(string("").get(), name.get());
        }
    }
    moveDeploymentFolder(KZ_GetAbsoluteName);
    return true;
}

std::string FileKey::write() {
    std::string out = "Save Format v" + version_ + "\n";
    writeContent(out, 0);
    return out;
}

void FileKey::writeContent(std::string& out, uint32_t level) {
    const std::string indent(level, ' ');
    forEach(keys_.get(), [&](IString* name) {
        out += indent + "@begin " + token(nameOf(name)) + "\n";
        if (FileKey* key = find(nameOf(name))) key->writeContent(out, level + 1);
        out += indent + "@end;\n";
        return true;
    });
    forEach(values_.get(), [&](IString* name) {
        const char* plain = nameOf(name);
        Counted<IUnknown> value;
        if (values_->Lookup(name, value.out()) < 0) return true;
        if (const auto number = query<INumber>(value.get())) {
            out += indent + (*plain ? nameOfValue(plain) : quoted("")) + " " + std::to_string(number->value()) + ";\n";
        } else if (const auto text = query<IString>(value.get())) {
            out += indent + nameOfValue(plain) + " " + quoted(nameOf(text.get())) + ";\n";
        } else if (const auto bytes = query<IBlob>(value.get())) {
            int32_t length = 0;
            uint8_t* data = nullptr;
            bytes->GetLength(&length);
            bytes->GetData(&data);
            out += "@begin-binary " + token(plain) + ";\n";
            for (size_t i = 0; i < static_cast<size_t>(length); ++i) {
                char digits[3];
                std::snprintf(digits, sizeof digits, "%02x", data[i]);
                out += digits;
                if ((i + 1) % bytes_a_line == 0) out += '\n';
            }
            out += "@end-binary;\n";
        }
        return true;
    });
}

}   // namespace registries
