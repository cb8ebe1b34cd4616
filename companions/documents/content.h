// A document as bytes, and how it lies in an object's storage.
//
// Files of the old formats are storages themselves, so their streams stand right there; so do those of objects from earlier years.
// All others are kept in the open format, in one stream, as other programs do it. The part of the document that is shown stands
// beside. A file of its own has the old format's streams as well: by these LibreOffice knows it. They go as soon as they are no longer
// those of the same document.

#pragma once

#include <string>
#include <vector>

#include "platform/types.h"
#include "toolkit/rectangle.h"
#include "velmorandine/storages.h"

namespace documents {

class Content {
public:
    enum class Format : uint8_t {
        none,    // a new document
        open,    // that of ODF
        old,     // a compound file
        other,   // which only the office can make one of the above
    };

    HRESULT load(IStorage* storage);
    HRESULT loadFile(const std::string& path);   // a path of this machine, as below
    HRESULT save(IStorage* storage) const;       // E_UNEXPECTED for other formats
    static bool hasOldFormat(IStorage* storage);
    bool isOnlyRead() const;   // a workbook of Excel 5: the office writes later ones
    HRESULT write(const std::string& path) const;
    HGLOBAL block() const;   // a copy; 0 without memory

    Format format() const { return format_; }
    std::string ending(bool isSheet) const;   // of a file's name

    // In twips. Empty: what is written on.
    RECT shown;

private:
    std::vector<char> bytes_;
    std::string ending_;   // of another format
    Format format_ = Format::none;
};

}   // namespace documents
