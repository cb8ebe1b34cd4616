// Each part of a URL has an escaping of its own: a query writes a blank as "+", and a path is written with slashes
// and a bar for the colon of its drive. What an escape stands for is never read as a separator.
//
// A value cannot hold a NUL. A URL that has one in disguise is refused, since everything after it would be lost and
// the connection could go to another host than the one that the URL seems to name.

#include "foundation/files/urldict.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/objects/counted.h"
#include "foundation/objects/text_parts.h"
#include "platform/hex_digits.h"

namespace {

using StringRef = objects::Counted<IString>;

enum class Part { service, user, password, host, port, path, query };

constexpr const char* part_names[] = {"service", "user", "password", "host", "port", "path"};

const char* nameOf(Part part) {
    return part_names[static_cast<int>(part)];
}

// ---- escapes -------------------------------------------------------------------------------------------

bool standsForItself(char character, Part part) {
    if (character == '/') return part == Part::service || part == Part::path || part == Part::query;
    if (character == '+') return part != Part::query;
    return character == '!' || character == '$' || character == '_' || (character >= '\'' && character <= '9') ||
           (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z');
}

std::string escaped(std::string_view text, Part part) {
    constexpr char digits[] = "0123456789abcdef";
    std::string result;
    for (char character : text) {
        if (part == Part::query && character == ' ')
            result += '+';
        else if (part == Part::path && character == ':')
            result += '|';
        else if (part == Part::path && character == '\\')
            result += '/';
        else if (standsForItself(character, part))
            result += character;
        else
            result.append({'%', digits[static_cast<uint8_t>(character) >> 4], digits[character & 15]});
    }
    return result;
}

// Of the two characters after a per-cent sign only the leading digits count.
char escapedByte(std::string_view characters) {
    int32_t first = platform::hexDigit(characters[0]), second = platform::hexDigit(characters[1]);
    if (first < 0) return 0;
    return static_cast<char>(second < 0 ? first : first * 16 + second);
}

std::string unescaped(std::string_view text, Part part) {
    std::string result;
    for (size_t at = 0; at < text.size(); ++at) {
        char character = text[at];
        if (character == '%' && text.size() - at > 2) {
            character = escapedByte(text.substr(at + 1, 2));
            at += 2;
        } else if (part == Part::query && character == '+') {
            character = ' ';
        } else if (part == Part::path && character == '|') {
            character = ':';
        } else if (part == Part::path && character == '/') {
            character = '\\';
        }
        result += character;
    }
    return result;
}

// ---- from a URL to a dictionary --------------------------------------------------------------------------

class Parser {
public:
    Parser(std::string_view url, IStringDictionary* parts) : rest_(url), parts_(parts) {}

    HRESULT parse() {
        std::string_view service = upTo(":/@?&");
        if (service.empty() || !skip(":")) return E_FAIL;
        store(Part::service, service);
        skip("//");
        parseUser();
        if (std::string_view host = upTo(":/@?&"); !host.empty()) store(Part::host, host);
        if (skip(":")) store(Part::port, upTo(":/@?&"));
        if (skip("/")) store(Part::path, upTo(":@?&"));
        while (skip("?") || skip("&")) parseParameter();
        return result_;
    }

private:
    void parseUser() {
        size_t end = rest_.find_first_of("/@?&");
        if (end == rest_.npos || rest_[end] != '@') return;
        store(Part::user, upTo(":@"));
        if (skip(":")) store(Part::password, upTo("@"));
        skip("@");
    }

    void parseParameter() {
        std::string_view name = upTo("=&?");
        if (name.empty()) return;
        std::string_view value = skip("=") ? upTo("=&?") : "";
        const std::string key = unescaped(name, Part::query);
        if (!isInAddress(key)) store(key, unescaped(value, Part::query));
    }

    std::string_view upTo(const char* ends) {
        std::string_view found = rest_.substr(0, rest_.find_first_of(ends));
        rest_.remove_prefix(found.size());
        return found;
    }

    bool skip(std::string_view expected) {
        if (!rest_.starts_with(expected)) return false;
        rest_.remove_prefix(expected.size());
        return true;
    }

    // A parameter of a part's name counts only where the address has no such part: the host that people see is the one
    // that is connected.
    bool isInAddress(std::string_view name) const { return std::ranges::find(address_, name) != address_.end(); }

    void store(Part part, std::string_view text) {
        address_.push_back(nameOf(part));
        store(nameOf(part), unescaped(text, part));
    }

    // In place of an older value of the same name.
    void store(const std::string& name, const std::string& text) {
        if (result_ < 0) return;
        if ((name + text).find('\0') != std::string::npos) {
            result_ = E_FAIL;
            return;
        }
        StringRef key, value;
        result_ = CreateString(name.c_str(), key.out());
        if (result_ >= 0) result_ = CreateString(text.c_str(), value.out());
        if (result_ < 0) return;
        parts_->RemoveAll(key.get());
        result_ = parts_->Add(key.get(), value.get());
    }

    std::vector<std::string_view> address_;   // the parts that it has
    std::string_view rest_;
    IStringDictionary* parts_;
    HRESULT result_ = S_OK;
};

// ---- from a dictionary to a URL --------------------------------------------------------------------------

std::string_view textOf(IUnknown* value) {
    std::string_view text;
    if (StringRef string = objects::query<IString>(value)) objects::textOf(string.get(), &text);
    return text;
}

// False when the dictionary has no such part.
bool append(std::string& url, const char* before, IStringDictionary* parts, Part part) {
    objects::Counted<IUnknown> value;
    if (parts->LookupText(nameOf(part), value.out()) < 0) return false;
    url += before + escaped(textOf(value.get()), part);
    return true;
}

bool isPartName(std::string_view name) {
    return std::find(std::begin(part_names), std::end(part_names), name) != std::end(part_names);
}

HRESULT appendParameters(std::string& url, IStringDictionary* parts) {
    objects::Counted<IUnknownEnumerator> names, values;   // in the same order
    HRESULT result = parts->GetKeys(names.out());
    if (result >= 0) result = parts->GetValues(values.out());
    if (result < 0) return result;
    char before = '?';
    objects::Counted<IUnknown> name, value;
    while (names->Next(1, name.out(), nullptr) == S_OK && values->Next(1, value.out(), nullptr) == S_OK) {
        if (isPartName(textOf(name.get()))) continue;
        url += before + escaped(textOf(name.get()), Part::query);
        std::string_view text = textOf(value.get());
        if (!text.empty()) url += '=' + escaped(text, Part::query);
        before = '&';
    }
    return S_OK;
}

}   // namespace

HRESULT StringDictionaryFromURL(IString* url, IStringDictionary** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory([&] {
        std::string_view text;
        objects::Counted<IStringDictionary> parts;
        HRESULT result = objects::textOf(url, &text);
        if (result >= 0) result = CreateStringDictionary(parts.out());
        if (result >= 0) result = Parser(text, parts.get()).parse();
        if (result >= 0) *out = parts.detach();
        return result;
    });
}

HRESULT URLFromStringDictionary(IStringDictionary* dictionary, IString** out) {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    if (!dictionary) return E_INVALIDARG;
    return withinMemory([&] {
        std::string url;
        append(url, "", dictionary, Part::service);
        url += "://";
        if (append(url, "", dictionary, Part::user)) {
            append(url, ":", dictionary, Part::password);
            url += '@';
        }
        append(url, "", dictionary, Part::host);
        append(url, ":", dictionary, Part::port);
        append(url, "/", dictionary, Part::path);
        HRESULT result = appendParameters(url, dictionary);
        return result < 0 ? result : CreateString(url.c_str(), out);
    });
}
