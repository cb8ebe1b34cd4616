// Files with a setting in each line, as the server's and its components' are:
//
//     # what follows is for the shop
//     port=9000

#pragma once

#include <string>
#include <vector>

namespace settings_file {

struct Setting {
    std::string name, value;   // without blanks around them
    int line;                  // counted from 1
};

// False when there is no such file. A line without "=" is a setting without a value.
bool read(const std::string& path, std::vector<Setting>& out);

bool isYes(const std::string& value);   // "true" or "yes", in any case

}   // namespace settings_file
