#include "toolkit/input_method.h"

#include <string>

#include "platform/lasting.h"
#include "platform/lock.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"

using namespace platform;

namespace {

struct Method {   // the one that a test gives to all windows
    CRITICAL_SECTION lock;
    bool isPresent = false;
    int32_t isOpen = 0;
    uint32_t conversion = 0, sentence = 0;
    std::string reading;
};

constexpr HIMC only_context = 1;

template <class Use>
int32_t with(HIMC context, Use use) {   // 0 without one
    auto& method = lasting<Method>();
    Locked guard(method.lock);
    return context == only_context && method.isPresent ? use(method) : refuse(ERROR_INVALID_HANDLE);
}

}   // namespace

HIMC ImmGetContext(HWND window) {
    return IsWindow(window) && with(only_context, [](Method&) { return 1; }) ? only_context : 0;
}

int32_t ImmReleaseContext(HWND, HIMC context) {
    return with(context, [](Method&) { return 1; });
}

int32_t ImmGetOpenStatus(HIMC context) {
    return with(context, [](const Method& method) { return method.isOpen; });
}

int32_t ImmSetOpenStatus(HIMC context, int32_t open) {
    return with(context, [=](Method& method) {
        method.isOpen = open != 0;
        return 1;
    });
}

int32_t ImmGetConversionStatus(HIMC context, uint32_t* conversion, uint32_t* sentence) {
    return with(context, [=](const Method& method) {
        if (conversion) *conversion = method.conversion;
        if (sentence) *sentence = method.sentence;
        return 1;
    });
}

int32_t ImmSetConversionStatus(HIMC context, uint32_t conversion, uint32_t sentence) {
    return with(context, [=](Method& method) {
        method.conversion = conversion;
        method.sentence = sentence;
        return 1;
    });
}

int32_t ImmGetCompositionStringA(HIMC context, uint32_t kind, void* buffer, uint32_t size) {
    return with(context, [=](const Method& method) {
        const std::string_view text = kind == GCS_RESULTREADSTR ? std::string_view(method.reading) : "";
        if (!buffer || size == 0) return static_cast<int32_t>(text.size());
        return static_cast<int32_t>(text.copy(static_cast<char*>(buffer), size));
    });
}

int32_t ImmSetCompositionFontA(HIMC context, const LOGFONTA* font) {
    return with(context, [=](Method&) { return font != nullptr; });
}

void testing_platform::setInputMethod(bool present, const std::string& reading) {
    auto& method = lasting<Method>();
    Locked guard(method.lock);
    method.isPresent = present;
    method.isOpen = 0;
    method.conversion = method.sentence = 0;
    method.reading = reading;
}
