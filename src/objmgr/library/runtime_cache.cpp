#include "objmgr/library/runtime_cache.h"

#include "foundation/text/multibyte.h"
#include "platform/path.h"

using namespace library;

LMI_LIBRARY* RuntimeCache::open(const char* name) {
    const std::string path = platform::hostPath(libraryPath(name, false));
    auto known = libraries_.find(path);
    if (known != libraries_.end()) return known->second->reopenFile() ? known->second.get() : nullptr;
    LMI_LIBRARY* library = LMI_OpenLibrary(context_, name, lmi_read, 0);
    if (!library) return nullptr;
    library->isCached = true;
    libraries_[path].reset(library);
    return library;
}

void RuntimeCache::remove(const char* name) {
    libraries_.erase(platform::hostPath(libraryPath(name, false)));
}

void RuntimeCache::closeFiles() {
    for (auto& [path, library] : libraries_) library->closeFile();
}

LMI_LIBRARY* RuntimeCache::search(char* entry, int32_t type, const char* comment) {
    text::lowerText(entry);
    if (auto known = found_.find(entry); known != found_.end()) {
        LMI_LIBRARY* library = known->second.empty() ? nullptr : open(known->second.c_str());
        return library && LMI_OpenEntry(library, entry, type, comment) == 0 ? library : nullptr;
    }
    bool isNowhere = true;
    for (const std::string& name : list_) {
        LMI_LIBRARY* library = open(name.c_str());
        const int32_t result = library ? LMI_OpenEntry(library, entry, type, comment) : lmi_no_entry;
        if (result == 0) found_[entry] = name;
        if (result == 0) return library;
        if (result != lmi_no_entry) isNowhere = false;   // it may be there another time
    }
    if (isNowhere) found_[entry] = "";
    return nullptr;
}

void RuntimeCache::setList(std::vector<std::string> libraries) {
    list_ = std::move(libraries);
    found_.clear();
}
