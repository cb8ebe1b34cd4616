/*
 * Keeps one handle for each library under its host path and lends it out while it is idle. open
 * goes through openCached, which finds or makes the handle and reopens its file if closeFiles has
 * shut it; search uses open along the list and remembers the outcome. named_ holds bare pointers
 * into libraries_, so the two must change together, and found_ holds only as long as the list
 * does.
 */
#include "objmgr/library/runtime_cache.h"

#include "foundation/text/multibyte.h"
#include "platform/file_name.h"
#include "platform/path.h"

using namespace library;

namespace {

bool isFullName(const char* name) {   // leads to the same file from every directory
    // "c:/x" is full, but "c:x" is not, since it depends on the current directory of the drive.
    return *name == '/' || (*name && name[1] == ':' && paths::isSeparator(name[2]));
}

std::string hostPathOf(const char* name) {
    return platform::hostPath(isFullName(name) ? name : libraryPath(name, false));
}

}   // namespace

LMI_LIBRARY* RuntimeCache::open(const char* name) {
    LMI_LIBRARY* library = openCached(name);
    const bool isBusy = library && library->state != LMI_LIBRARY::State::idle;
    // This second handle isn't kept here or marked as cached, so it is the caller's to close.
    return isBusy ? openLibrary(context_, name, lmi_read, 0, library->held) : library;
}

LMI_LIBRARY* RuntimeCache::openCached(const char* name) {
    auto named = named_.find(name);
    if (named != named_.end()) return named->second->reopenFile() ? named->second : nullptr;
    const std::string path = hostPathOf(name);
    auto known = libraries_.find(path);
    if (known == libraries_.end()) {
        std::unique_ptr<LMI_LIBRARY> library(openLibrary(context_, name, lmi_read, 0, fileOf(name)));
        if (!library) return nullptr;
        library->isCached = true;
        known = libraries_.emplace(path, std::move(library)).first;
    }
    LMI_LIBRARY* library = known->second.get();
    // Other names may lead to another file later, so their path is worked out on each call.
    if (isFullName(name)) named_[name] = library;
    return library->reopenFile() ? library : nullptr;
}

void RuntimeCache::remove(const char* name) {
    if (const auto file = fileOf(name)) file->letGo();
    auto known = libraries_.find(hostPathOf(name));
    if (known == libraries_.end()) return;
    // Must come before the erase below, which destroys the library that these pointers lead to.
    std::erase_if(named_, [&](const auto& named) { return named.second == known->second.get(); });
    libraries_.erase(known);
}

void RuntimeCache::closeFiles() {
    for (auto& [path, library] : libraries_) library->closeFile();
}

LMI_LIBRARY* RuntimeCache::search(char* entry, int32_t type, const char* comment) {
    text::lowerText(entry);
    if (auto known = found_.find(entry); known != found_.end()) {
        // A remembered place is the only one tried: if the entry can't be opened there now, the
        // rest of the list isn't searched.
        LMI_LIBRARY* library = known->second.empty() ? nullptr : open(known->second.c_str());
        if (library && LMI_OpenEntry(library, entry, type, comment) == 0) return library;
        LMI_CloseLibrary(library);
        return nullptr;
    }
    bool isNowhere = true;
    for (const std::string& name : list_) {
        LMI_LIBRARY* library = open(name.c_str());
        // A library that can't be opened counts as one without the entry.
        const int32_t result = library ? LMI_OpenEntry(library, entry, type, comment) : lmi_no_entry;
        if (result == 0) found_[entry] = name;
        if (result == 0) return library;
        LMI_CloseLibrary(library);
        if (result != lmi_no_entry) isNowhere = false;   // it may be there another time
    }
    if (isNowhere) found_[entry] = "";
    return nullptr;
}

void RuntimeCache::setList(std::vector<std::string> libraries, const std::vector<std::shared_ptr<HeldFile>>& files) {
    files_.clear();
    // `files` may be shorter than the list, or empty, but not longer. The names are needed here,
    // before the list is moved away below.
    for (size_t i = 0; i < files.size(); ++i)
        if (files[i]) files_[hostPathOf(libraries[i].c_str())] = files[i];
    for (auto& [path, library] : libraries_) {
        const auto file = files_.find(path);
        const auto held = file == files_.end() ? nullptr : file->second;
        if (library->held && library->held != held) library->closeFile();
        library->held = held;
    }
    list_ = std::move(libraries);
    found_.clear();
}

std::shared_ptr<HeldFile> RuntimeCache::fileOf(const char* name) const {
    const auto file = files_.empty() ? files_.end() : files_.find(hostPathOf(name));
    return file == files_.end() ? nullptr : file->second;
}
