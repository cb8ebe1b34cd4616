/*
 * Translates between mode numbers and the open status and conversion bits of a window's IMM32
 * input context, and passes reading strings and fonts through the same context. Each function
 * fetches the context for one call through `InputContext`, which gives it back on return. Setting
 * goes through the table `modes`, while reading tests the same bits in code, so a change to one
 * side has to be matched on the other.
 */
#include "controls/input_modes.h"

#include "platform/within_memory.h"

namespace {

constexpr uint32_t native = 0x01, katakana = 0x02, full_shape = 0x08, hanja = 0x40;

class InputContext {
public:
    explicit InputContext(HWND window) : window_(window), context_(ImmGetContext(window)) {}
    ~InputContext() {
        if (context_) ImmReleaseContext(window_, context_);
    }
    // Declaring this also deletes the implicit copies, so no second object can release the same
    // context.
    InputContext& operator=(InputContext&&) = delete;
    operator HIMC() const { return context_; }

private:
    HWND window_;
    HIMC context_;
};

// Bits in neither `set` nor `cleared` keep the value that the user has chosen.
struct Mode {
    int32_t number;
    uint32_t set, cleared;
};
constexpr int32_t open = 1, closed = 2, no_method = 3, last_mode = 11;
constexpr Mode modes[] = {
    {4, native | full_shape, katakana},          {5, native | katakana | full_shape, 0},
    {6, native | katakana, full_shape},          {7, full_shape, native | katakana},
    {8, 0, native | katakana | full_shape},      {9, native, katakana | full_shape},
    {10, native | hanja, katakana | full_shape}, {11, native | full_shape | hanja, katakana},
};

}   // namespace

int32_t SetIMEModeToIMM(HWND window, int32_t mode) {
    const InputContext context(window);
    if (!context || mode < open || mode > last_mode) return 0;
    const bool isOpen = ImmGetOpenStatus(context);
    if (mode == closed || mode == no_method) return isOpen ? ImmSetOpenStatus(context, 0) : 0;
    // Mode 1 has no entry in the table, so this is its answer: 0 when the method was open already.
    // For modes 4 to 11 the loop replaces it.
    int32_t done = isOpen ? 0 : ImmSetOpenStatus(context, 1);
    for (const Mode& each : modes) {
        if (each.number != mode) continue;
        uint32_t conversion = 0, sentence = 0;
        ImmGetConversionStatus(context, &conversion, &sentence);
        // The old status has to be read before this, since the next line builds on it. Mode 9 with
        // an old 0x0B clears 0x0A and sets 0x01, which leaves 0x01.
        ImmSetConversionStatus(context, 0, 0);
        done = ImmSetConversionStatus(context, (conversion & ~each.cleared) | each.set, sentence);
    }
    return done;
}

int32_t GetIMEModeFromIMM(HWND window) {
    const InputContext context(window);
    if (!context) return no_method;
    if (!ImmGetOpenStatus(context)) return closed;
    uint32_t conversion = 0, sentence = 0;
    ImmGetConversionStatus(context, &conversion, &sentence);
    const bool isFull = conversion & full_shape;
    // Without `native` the other two bits don't count: 0x0A gives 7. With it, katakana is tested
    // before hanja.
    if (!(conversion & native)) return isFull ? 7 : 8;
    if (conversion & katakana) return isFull ? 5 : 6;
    if (conversion & hanja) return isFull ? 11 : 10;
    return isFull ? 4 : 9;
}

int32_t GetComposionString(HWND window, char* buffer, int32_t size) {
    return withinMemory(0, [&] {
        const InputContext context(window);
        return context && size > 0
                   ? ImmGetCompositionStringA(context, GCS_RESULTREADSTR, buffer, static_cast<uint32_t>(size))
                   : 0;
    });
}

void SetIMECompFont(HWND window, const LOGFONTA* font) {
    if (const InputContext context(window); context) ImmSetCompositionFontA(context, font);
}
