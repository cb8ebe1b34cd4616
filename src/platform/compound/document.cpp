#include "platform/compound/document.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "platform/compound/reader.h"
#include "platform/compound/writer.h"
#include "platform/files/host_error.h"
#include "platform/files/host_file.h"
#include "platform/files/sharing.h"
#include "platform/global.h"
#include "platform/path.h"
#include "platform/text.h"

using namespace platform;

namespace compound {

namespace {

// Whoever writes keeps other writers out, whatever the mode allows them.
uint32_t shareOf(uint32_t mode, bool writes) {
    constexpr uint32_t sharing = 0x70;
    uint32_t share = FILE_SHARE_READ | FILE_SHARE_WRITE;
    if ((mode & sharing) == STGM_SHARE_EXCLUSIVE) share = 0;
    if ((mode & sharing) == STGM_SHARE_DENY_READ) share = FILE_SHARE_WRITE;
    if ((mode & sharing) == STGM_SHARE_DENY_WRITE) share = FILE_SHARE_READ;
    return writes ? share & ~FILE_SHARE_WRITE : share;
}

std::string hostPathOf(const char16_t* path) {
    std::string narrow(narrowText(nullptr, path, 0), 0);
    narrowText(narrow.data(), path, static_cast<uint32_t>(narrow.size() + 1));
    return hostPath(narrow);
}

bool isRegularFile(int descriptor) {
    struct stat status;
    return fstat(descriptor, &status) == 0 && S_ISREG(status.st_mode);
}

}   // namespace

Document::Document(uint32_t mode)
    : isWritable_(writes(mode)),
      access_(isWritable_ ? GENERIC_READ | GENERIC_WRITE : GENERIC_READ),
      share_(shareOf(mode, isWritable_)) {
    root_->isStorage = true;
    root_->name = u"Root Entry";
}

Document::~Document() {
    withinMemory([this] { return save(); });
}

HRESULT Document::create(const char16_t* path, bool mayReplace) {
    if (!isWritable_) return STG_E_ACCESSDENIED;
    if (!path) return S_OK;
    std::string wanted = hostPathOf(path);
    if (wanted.empty()) return STG_E_INVALIDNAME;
    ClaimedFile file = openClaimed(wanted, access_, share_, CREATE_NEW);
    const bool isNew = static_cast<bool>(file);
    if (!isNew && mayReplace && GetLastError() == ERROR_FILE_EXISTS)
        file = openClaimed(wanted, access_, share_, OPEN_EXISTING);
    if (!file) return resultOfLastError();
    if (!isRegularFile(*file)) return STG_E_ACCESSDENIED;
    if (isNew) {
        HRESULT written = Writer(*root_).write(*file);
        if (written != S_OK) unlink(wanted.c_str());
        if (written != S_OK) return written;
    }
    isChanged_ = !isNew;   // an old file stays as it is until the first saving
    path_ = withoutLinks(wanted);
    file_ = std::make_shared<const Source>(std::move(file));
    return S_OK;
}

HRESULT Document::open(const char16_t* path) {
    std::string wanted = path ? hostPathOf(path) : std::string();
    if (wanted.empty()) return STG_E_INVALIDNAME;
    ClaimedFile file = openClaimed(wanted, access_, share_, OPEN_EXISTING);
    if (!file) return resultOfLastError();
    path_ = withoutLinks(wanted);
    file_ = std::make_shared<const Source>(std::move(file));
    return readTree(file_, *root_);
}

HRESULT Document::openBytes(const void* bytes, uint32_t size) {
    auto copy = std::make_shared_for_overwrite<char[]>(size);
    std::copy_n(static_cast<const char*>(bytes), size, copy.get());
    file_ = std::make_shared<const Source>(std::move(copy), size);
    return readTree(file_, *root_);
}

HRESULT Document::writeBytes(HGLOBAL* out) {
    const Descriptor file(memfd_create("storage", MFD_CLOEXEC));
    if (!file) return hostCallFailed(), resultOfLastError();
    if (const HRESULT written = Writer(*root_).write(*file); written != S_OK) return written;
    struct stat status;
    if (fstat(*file, &status) != 0) return hostCallFailed(), resultOfLastError();
    const auto size = static_cast<uint32_t>(status.st_size);
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, size);
    auto* const bytes = static_cast<char*>(block ? GlobalLock(block) : nullptr);
    uint32_t read = 0;
    while (bytes && read < size) {
        const ssize_t part = pread(*file, bytes + read, size - read, read);
        if (part <= 0) break;
        read += static_cast<uint32_t>(part);
    }
    if (block) GlobalUnlock(block);
    if (bytes && read == size) {
        *out = block;
        return S_OK;
    }
    GlobalFree(block);
    return bytes ? STG_E_READFAULT : E_OUTOFMEMORY;
}

bool Document::beginDraft() {
    if (draft_) return true;
    auto draft = std::make_unique<Draft>(path_);
    if (!draft->successor || !draft->file->isThere() || !claimFile(*draft->successor, access_, share_))
        return hostCallFailed(path_);
    draft_ = std::move(draft);
    return true;
}

void Document::hasWritten(Content& content) {
    if (path_.empty() || !content.isLong()) return;
    withinMemory([&] {   // else it stays where it is
        if (beginDraft()) content.moveTo(*draft_);
        return S_OK;
    });
}

HRESULT Document::save() {
    if (!isChanged_ || path_.empty()) return S_OK;
    if (!beginDraft()) return resultOfLastError();
    const Writer writer(*root_, draft_.get());
    const std::unique_ptr<Draft> draft = std::move(draft_);   // after a failure it may have the name already
    if (HRESULT written = writer.write(*draft->successor); written != S_OK) return written;
    if (!draft->successor.replace()) return resultOfLastError();
    file_ = std::make_shared<const Source>(draft->successor.giveUp());
    writer.moveInto(file_);
    isChanged_ = false;
    return S_OK;
}

HRESULT Document::revert() {
    isChanged_ = false;
    draft_.reset();
    while (!root_->members.empty()) root_->remove(root_->members.end() - 1);
    return file_ ? readTree(file_, *root_) : S_OK;
}

}   // namespace compound
