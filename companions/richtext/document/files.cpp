#include "document/files.h"

#include "foundation/files/osfile.h"
#include "platform/file.h"

namespace richtext::files {

namespace {

class Memory {   // of the buffers that an open file has
public:
    Memory() : context_(kzstg_begin(0)) {}
    ~Memory() {
        if (context_) kzstg_end(context_);
    }
    Memory(const Memory&) = delete;
    Memory& operator=(const Memory&) = delete;
    STG_CONTEXT* get() const { return context_; }

private:
    STG_CONTEXT* context_;
};

}   // namespace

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
    const Memory memory;
    OS_FILE file{};
    if (name.empty() || !memory.get() || osFileOpenRead(memory.get(), nullptr, &file, name.c_str(), 0) <= 0)
        return false;
    const uint32_t size = osFileSize(&file);
    const bool fits = size != UINT32_MAX;
    if (fits) out.resize(size);
    const bool isRead = fits && osFileRead(&file, out.data(), size) == size;
    osFileClose(&file, 0);
    return isRead;
}

bool write(const std::string& name, std::string_view text) {
    return !name.empty() && platform::writeFile(name.c_str(), text);
}

}   // namespace richtext::files
