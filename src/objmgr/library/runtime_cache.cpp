#include "objmgr/library/runtime_cache.h"

#include "foundation/text/multibyte.h"
#include "platform/file_name.h"
#include "platform/path.h"

using namespace library;

namespace {

bool isFullName(const char* name) {   // leads to the same file from every directory
    return *name == '/' || (*name && name[1] == ':' && paths::isSeparator(name[2]));
}

std::string hostPathOf(const char* name) {
    return platform::hostPath(isFullName(name) ? name : libraryPath(name, false));
}

}   // namespace

LMI_LIBRARY* RuntimeCache::open(const char* name) {
    auto named = named_.find(name);
    if (named != named_.end()) return named->second->reopenFile() ? named->second : nullptr;
    const std::string path = hostPathOf(name);
    auto known = libraries_.find(path);
    if (known == libraries_.end()) {
        std::unique_ptr<LMI_LIBRARY> library(LMI_OpenLibrary(context_, name, lmi_read, 0));
        if (!library) return nullptr;
        library->isCached = true;
        known = libraries_.emplace(path, std::move(library)).first;
    }
    LMI_LIBRARY* library = known->second.get();
    if (isFullName(name)) named_[name] = library;
    return library->reopenFile() ? library : nullptr;
}

void RuntimeCache::remove(const char* name) {
    auto known = libraries_.find(hostPathOf(name));
    if (known == libraries_.end()) return;
    std::erase_if(named_, [&](const auto& named) { return named.second == known->second.get(); });
    libraries_.erase(known);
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
