#include "toolkit/shortcuts.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

#include "platform/within_memory.h"

namespace platform {

namespace {

struct KeyName {
    const char* name;
    int32_t code;
};
constexpr KeyName modifiers[] = {{"ctrl", 256}, {"strg", 256}, {"alt", 512}, {"shift", 1024}, {"umschalt", 1024}};
constexpr KeyName keys[] = {
    {"backspace", 8}, {"tab", 9},     {"enter", 13}, {"return", 13}, {"eingabe", 13},  {"esc", 27},     {"escape", 27},
    {"space", 32},    {"leer", 32},   {"pgup", 33},  {"pgdn", 34},   {"bild auf", 33}, {"bild ab", 34}, {"end", 35},
    {"ende", 35},     {"home", 36},   {"pos1", 36},  {"left", 37},   {"up", 38},       {"right", 39},   {"down", 40},
    {"ins", 45},      {"insert", 45}, {"einfg", 45}, {"del", 46},    {"delete", 46},   {"entf", 46},    {"+", 187},
    {",", 188},       {"-", 189},     {".", 190},
};

template <size_t Count>
int32_t codeOf(const KeyName (&names)[Count], const std::string& name) {
    for (const KeyName& one : names)
        if (name == one.name) return one.code;
    return 0;
}

int32_t keyNamed(const std::string& name) {
    const char first = name.empty() ? '\0' : name[0];
    if (name.size() == 1 && first >= 'a' && first <= 'z') return first - 'a' + 'A';
    if (name.size() == 1 && first >= '0' && first <= '9') return first;
    if (first == 'f' && name.size() > 1 && name.find_first_not_of("0123456789", 1) == name.npos) {
        const int number = std::atoi(name.c_str() + 1);
        return number >= 1 && number <= 24 ? 111 + number : 0;
    }
    return codeOf(keys, name);
}

int32_t shortcutOf(std::string rest) {   // in small letters
    int32_t held = 0;
    for (size_t sign = rest.find('+'); sign != rest.npos && sign + 1 < rest.size(); sign = rest.find('+')) {
        const int32_t modifier = codeOf(modifiers, rest.substr(0, sign));
        if (!modifier) return 0;
        held |= modifier;
        rest.erase(0, sign + 1);
    }
    const int32_t key = keyNamed(rest);
    // Without Ctrl or Alt, letters are typed into fields.
    const bool isTyped = (key >= 32 && key <= 40) || (key >= '0' && key <= 'Z') || key >= 187;
    return !key || (isTyped && !(held & (256 | 512))) ? 0 : key | held;
}

}   // namespace

int32_t shortcutNamed(std::string_view text) {
    const size_t tab = text.find('\t');
    if (tab == text.npos) return 0;
    return withinMemory(0, [&] {
        std::string keys(text.substr(tab + 1));
        std::ranges::transform(keys, keys.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c - 'A' + 'a' : c; });
        return shortcutOf(std::move(keys));
    });
}

}   // namespace platform
