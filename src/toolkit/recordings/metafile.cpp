#include "toolkit/recordings/metafile.h"

#include <cstring>

#include "platform/within_memory.h"
#include "toolkit/recordings/recording.h"

using namespace platform::drawing;

namespace {

std::shared_ptr<Recording> recordingOf(HDC handle) {
    const Context* context = contextOf(handle);
    if (context && context->recording) return std::static_pointer_cast<Recording>(context->target);
    SetLastError(ERROR_INVALID_HANDLE);
    return nullptr;
}

}   // namespace

HDC CreateMetaFile(const char* file) {
    if (file) return static_cast<HDC>(platform::refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(0u, [] {
        constexpr int32_t far_away = 1 << 26;
        auto recording = std::make_shared<Recording>();
        const HDC handle = openContext(0, nullptr, {}, Region(RECT{-far_away, -far_away, far_away, far_away}));
        if (Context* context = handle ? contextOf(handle) : nullptr) {
            context->recording = recording.get();
            context->target = std::move(recording);
        }
        return handle;
    });
}

HMETAFILE CloseMetaFile(HDC handle) {
    const std::shared_ptr<Recording> recording = recordingOf(handle);
    if (!recording) return 0;
    DeleteDC(handle);
    return withinMemory(0u, [&] {
        std::vector<uint16_t> words = recording->finish();
        return words.empty() ? static_cast<HMETAFILE>(platform::refuse(ERROR_NOT_ENOUGH_MEMORY))
                             : add<Metafile>(std::move(words));
    });
}

int32_t DeleteMetaFile(HMETAFILE metafile) {
    return deleteThing(metafile, Metafile::its_kind);
}

HMETAFILE SetMetaFileBitsEx(uint32_t size, const void* bytes) {
    METAHEADER header;
    if (!bytes || size < sizeof header) return static_cast<HMETAFILE>(platform::refuse(ERROR_INVALID_PARAMETER));
    std::memcpy(&header, bytes, sizeof header);
    if (header.type < 1 || header.type > 2 || header.headerSize != sizeof header / 2)
        return static_cast<HMETAFILE>(platform::refuse(ERROR_INVALID_PARAMETER));
    return withinMemory(0u, [&] {
        std::vector<uint16_t> words(size / 2);   // a last half word belongs to nothing
        std::memcpy(words.data(), bytes, words.size() * 2);
        return add<Metafile>(std::move(words));
    });
}

uint32_t GetMetaFileBitsEx(HMETAFILE handle, uint32_t size, void* bytes) {
    const auto* metafile = findAs<Metafile>(handle);
    if (!metafile) return 0;
    const auto needed = static_cast<uint32_t>(metafile->words->size() * 2);
    if (!bytes) return needed;
    if (size < needed) return static_cast<uint32_t>(platform::refuse(ERROR_INVALID_PARAMETER));
    std::memcpy(bytes, metafile->words->data(), needed);
    return needed;
}

bool platform::addComment(HDC handle, std::string_view text) {
    const std::shared_ptr<Recording> recording = recordingOf(handle);
    if (recording) recording->addComment(text);
    return recording != nullptr;
}
