// The libraries that a running application reads from, kept open between uses.
//
// A session asks for the same few libraries again and again, and for entries by name alone along its library list. So
// opened libraries stay open, and where a name was found is remembered, also that it was found nowhere. At the end of a
// work unit the files are closed, so that others may write to them; each is opened again when it is next used.
//
// Callers get handles that are marked as cached: closing one closes its entry and leaves the rest to this cache. While somebody reads an
// entry, others get a handle of their own.

#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "objmgr/library/library.h"

namespace library {

class RuntimeCache {
public:
    explicit RuntimeCache(STG_CONTEXT* context) : context_(context) {}

    LMI_LIBRARY* open(const char* name);   // null when it cannot be read
    void remove(const char* name);         // the application changes it itself
    void closeFiles();

    // Opens an entry in the first library of the list that can. Null when none does.
    LMI_LIBRARY* search(char* entry, int32_t type, const char* comment);

    // With the file of each library, null for one that others may make anew. Forgets where entries were found.
    void setList(std::vector<std::string> libraries, const std::vector<std::shared_ptr<HeldFile>>& files = {});
    std::shared_ptr<HeldFile> fileOf(const char* name) const;

private:
    LMI_LIBRARY* openCached(const char* name);

    STG_CONTEXT* context_;
    std::unordered_map<std::string, std::shared_ptr<HeldFile>> files_;          // by the host's path
    std::unordered_map<std::string, std::unique_ptr<LMI_LIBRARY>> libraries_;   // by the host's path
    std::unordered_map<std::string, LMI_LIBRARY*> named_;                       // the same by their full names
    std::unordered_map<std::string, std::string> found_;                        // entry to library; empty for nowhere
    std::vector<std::string> list_;
};

}   // namespace library
