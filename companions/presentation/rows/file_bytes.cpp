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

}   // namespace presentation
