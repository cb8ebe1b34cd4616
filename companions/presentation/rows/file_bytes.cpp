#include "rows/file_bytes.h"

#include "foundation/files/osfile.h"

namespace presentation {

bool readFile(const char* path, std::string& out) {
    const ShortMemory memory;
    OS_FILE file{};
    if (!memory.get() || osFileOpenRead(memory.get(), nullptr, &file, path, 0) <= 0) return false;
    const uint32_t size = osFileSize(&file);
    const bool fits = size != UINT32_MAX;
    if (fits) out.resize(size);
    const bool good = fits && osFileRead(&file, out.data(), size) == size;
    osFileClose(&file, 0);
    return good;
}

bool writeFile(const char* path, const std::string& bytes) {
    const ShortMemory memory;
    OS_FILE file{};
    if (!memory.get() || bytes.size() > UINT32_MAX || osFileOpenNew(memory.get(), nullptr, &file, path, 0) <= 0)
        return false;
    const auto size = static_cast<uint32_t>(bytes.size());
    const bool good = size == 0 || osFileWrite(&file, bytes.data(), size) == size;
    return osFileClose(&file, good) && good;
}

}   // namespace presentation
