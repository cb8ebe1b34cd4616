#include "document/files.h"

#include "foundation/files/whole_file.h"
#include "platform/file.h"

namespace richtext::files {

bool isThere(const std::string& name) {
    return !name.empty() && osFileExists(name.c_str());
}

bool hasExtension(std::string_view name, std::string_view extension) {
    if (name.size() <= extension.size() || name[name.size() - extension.size() - 1] != '.') return false;
    name.remove_prefix(name.size() - extension.size());
    for (size_t i = 0; i < name.size(); ++i)
        if ((name[i] | 0x20) != extension[i]) return false;
    return true;
}

bool read(const std::string& name, std::string& out) {
    return !name.empty() && readWholeFile(name.c_str(), out);
}

bool write(const std::string& name, std::string_view text) {
    return !name.empty() && platform::writeFile(name.c_str(), text);
}

}   // namespace richtext::files
