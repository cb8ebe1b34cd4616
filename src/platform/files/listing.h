// The names in a folder of the host, in no order.

#pragma once

#include <dirent.h>

#include <string>

namespace platform {

class Listing {
public:
    explicit Listing(const std::string& folder) : folder_(opendir(folder.c_str())) {}
    Listing& operator=(Listing&&) = delete;
    ~Listing() {
        if (folder_) closedir(folder_);
    }

    // Null after the last one, and for a folder that cannot be read.
    const char* next() {
        const dirent* entry = folder_ ? readdir(folder_) : nullptr;
        return entry ? entry->d_name : nullptr;
    }

private:
    DIR* folder_;
};

}   // namespace platform
