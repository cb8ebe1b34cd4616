// What the run time calls by itself: making presentations, asking and changing their text, ending them.
//
// `handle` is the number of an object or of a window (handles.h).

#include <cstring>

#include "control/rich_text.h"
#include "foundation/memory/skzheap.h"
#include "handles.h"
#include "platform/hand_out.h"
#include "platform/within_memory.h"
#include "rows/items.h"
#include "text/text.h"
#include "view/painting.h"

using namespace presentation;

namespace {

constexpr uint32_t error_size = 256;

// In the run time's heap, where 32 bits reach.
char* handedOut(const std::string& text) {
    auto* copy = static_cast<char*>(KzHeap_malloc(static_cast<uint32_t>(text.size()) + 1));
    if (copy) std::memcpy(copy, text.c_str(), text.size() + 1);
    return copy;
}

}   // namespace

// The number of the object, or 0. `error` gets what is wrong; with a number, what in it is left out.
KZ_API uint32_t rsCompile(const char* text, char* error, obThis* session, uint32_t) {
    return withinMemory<uint32_t>(0, [&]() -> uint32_t {
        std::string mistake;
        const Held made = makePresentation(text ? text : "", session, mistake);
        if (made && error) {   // it works without them
            mistake = checkInitialValues(made->description);
            if (mistake.empty()) mistake = checkPictures(*made);
        }
        platform::handOutCut(mistake, error, error_size);
        return made ? handles::add(made) : 0;
    });
}

KZ_API void rsFree(uint32_t object) {
    withinMemory(0, [&] { return handles::forget(object), 0; });
}

KZ_API void DS_Destroy(uint32_t object) {
    rsFree(object);
}

KZ_API int32_t rsModify(uint32_t handle, const char* text) {   // 1, or 0 for a mistake
    return withinMemory(0, [&] {
        const Held found = handles::find(handle);
        return found && text && changeText(*found, text).empty();
    });
}

KZ_API char* rsDescribe(uint32_t handle, const char* path) {
    return withinMemory<char*>(nullptr, [&]() -> char* {
        const Held found = handles::find(handle);
        if (!found || !path) return nullptr;
        describeRichText(*found);
        const std::optional<std::string> value = describe(found->description, path);
        return value ? handedOut(*value) : nullptr;
    });
}

KZ_API void rsStgFree(uint32_t, char* text) {
    KzHeap_free(text);
}
