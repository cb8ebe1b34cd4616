// A library that one function opens, uses and closes; and entries that are read or written as a whole.

#pragma once

#include <string>
#include <string_view>

#include "objmgr/library/lmi.h"

namespace library {

class OpenLibrary {
public:
    explicit OpenLibrary(LMI_LIBRARY* opened) : library_(opened) {}
    OpenLibrary(STG_CONTEXT* context, const char* path, int32_t mode)
        : OpenLibrary(LMI_OpenLibrary(context, path, mode, 0)) {}
    OpenLibrary& operator=(OpenLibrary&&) = delete;
    ~OpenLibrary() {
        if (library_) LMI_CloseLibrary(library_);
    }

    explicit operator bool() const { return library_ != nullptr; }
    LMI_LIBRARY& operator*() const { return *library_; }
    LMI_LIBRARY* operator->() const { return library_; }
    LMI_LIBRARY* get() const { return library_; }

private:
    LMI_LIBRARY* library_;
};

// These give 0 or a code, also without a library. What can't be read gives no content.
inline int32_t readWhole(LMI_LIBRARY* library, std::string entry, std::string& content) {
    content.clear();
    int32_t result = LMI_OpenEntry(library, entry.data(), lmi_read, nullptr);
    if (result < 0) return result;
    LMI_ENTRY_INFO about = {};
    result = LMI_EntryInformation(library, entry.data(), &about);
    if (about.size > INT32_MAX) result = lmi_no_buffer;
    if (result == 0) content.resize(about.size);
    const auto size = static_cast<int32_t>(content.size());
    if (size && LMI_ReadEntry(library, content.data(), size) != size) result = lmi_file_error;
    LMI_CloseEntry(library);
    if (result < 0) content.clear();
    return result;
}
inline int32_t writeWhole(LMI_LIBRARY* library, std::string entry, std::string_view content, const char* comment) {
    if (content.size() > INT32_MAX) return lmi_disk_full;
    const int32_t result = LMI_OpenEntry(library, entry.data(), lmi_write, comment);
    if (result < 0) return result;
    if (!content.empty()) LMI_WriteEntry(library, content.data(), static_cast<int32_t>(content.size()));
    return LMI_CloseEntry(library);   // tells of a failure before
}

}   // namespace library
