/*
 * Turns each line that is neither blank nor a comment into a setting, split at its first "=".
 */
#include "common/settings_file.h"

#include <strings.h>
#include <algorithm>
#include <fstream>

namespace settings_file {

namespace {

std::string trimmed(const std::string& text) {
    const size_t first = text.find_first_not_of(" \t\r");
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(" \t\r") - first + 1);
}

}   // namespace

bool read(const std::string& path, std::vector<Setting>& out) {
    std::ifstream file(path);
    if (!file) return false;
    std::string text;
    for (int line = 1; std::getline(file, text); ++line) {
        text = trimmed(text);
        if (text.empty() || text[0] == '#') continue;
        // Without "=", both places are limited to the text's length: "port" gives the name "port"
        // and substr(4), an empty value.
        const size_t equals = std::min(text.find('='), text.size());
        out.push_back({trimmed(text.substr(0, equals)), trimmed(text.substr(std::min(equals + 1, text.size()))), line});
    }
    // Reaching the end sets only eof and fail; bad means that reading itself broke off.
    return !file.bad();
}

bool isYes(const std::string& value) {
    return strcasecmp(value.c_str(), "true") == 0 || strcasecmp(value.c_str(), "yes") == 0;
}

}   // namespace settings_file
