// A library that one function opens, uses and closes.

#pragma once

#include "objmgr/library/library.h"

namespace library {

class OpenLibrary {
public:
    OpenLibrary(STG_CONTEXT* context, const char* path, int32_t mode)
        : library_(LMI_OpenLibrary(context, path, mode, 0)) {}
    OpenLibrary(const OpenLibrary&) = delete;
    OpenLibrary& operator=(const OpenLibrary&) = delete;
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

}   // namespace library
