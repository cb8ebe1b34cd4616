// Help files of the kind ".chm": web pages with their pictures in one file, and lists that lead to the pages.

#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace platform {

struct HelpTopic {   // with none of it the page that the file begins with
    std::string page;
    std::optional<uint32_t> number;
    std::string keyword;   // where the file doesn't have it, its first page helps to find more
};

// Shows it in the browser. False when there is no such file, page or number, no browser, or no library that reads such files.
bool showHelp(const std::string& file, const HelpTopic& topic);

// What a list within the file says under that number; empty for nothing.
std::string textOfHelp(const std::string& file, const std::string& list, uint32_t number);

}   // namespace platform
