// The functions by which others use a masked field. They do nothing for other windows.

#include "controls/masks/handing_out.h"
#include "controls/masks/masked_edit.h"

using namespace masks;

namespace {

// Runs `work` on the window's masked field and returns its answer as `Result`, or `otherwise` when
// the window has no such field. The work must return something, so callers without an answer of
// their own end it with `, 1`.
template <class Result, class Work>
Result with(HWND window, Result otherwise, Work work) {
    return withinMemory(otherwise, [&] {
        MaskedEdit* edit = MaskedEdit::of(window);
        if (!edit) return otherwise;
        const MaskedEdit::Kept kept(*edit);
        return static_cast<Result>(work(*edit));
    });
}

}   // namespace

uint32_t KZE_Init(HWND window, const KZE_CREATEINFO* info) {
    return withinMemory(0u, [&]() -> uint32_t {
        if (!info || !IsWindow(window) || MaskedEdit::of(window)) return 0;
        // `with` can't be used here, as it needs a window that already has its MaskedEdit. A
        // window that has one was turned away above, so none is attached twice.
        MaskedEdit& edit = MaskedEdit::attach(window, *info);
        const MaskedEdit::Kept kept(edit);
        edit.begin(*info);
        // The window of the spin buttons counts first; whether the mask is its own is told only
        // when there are none.
        return edit.spinWindow() ? edit.spinWindow() : edit.mask().isOwn();
    });
}

int32_t KZE_FmtSetMask(HWND window, const char* mask, int32_t type) {
    // Another window gets 1, because 0 would mean that the mask was replaced.
    return with(window, 1, [&](MaskedEdit& edit) { return edit.setMask(mask, type); });
}

int32_t KZE_FmtGetDataType(HWND window) {
    return with(window, 0, [](MaskedEdit& edit) { return edit.mask().type() & 0xFFFF; });
}

KZE_FMTRESULT* KZE_FmtFormatData(HWND window, const void* value) {
    // The formatted result is handed out from the field's own context and pool, not from those of
    // the caller.
    return with<KZE_FMTRESULT*>(
        window, nullptr, [&](MaskedEdit& edit) { return handOut(edit.format(value), edit.context(), edit.pool()); });
}

void KZE_FmtSetData(HWND window, const void* value) {
    with(window, 0, [&](MaskedEdit& edit) { return edit.setData(value), 1; });
}

void KZE_FmtSetDataString(HWND window, const char* text) {
    with(window, 0, [&](MaskedEdit& edit) { return edit.setText(text), 1; });
}

void* KZE_FmtGetData(HWND window) {
    return with<void*>(window, nullptr, [](MaskedEdit& edit) { return edit.data(); });
}

void* KZE_FmtUnformatData(HWND window, const char* text) {
    return with<void*>(window, nullptr, [&](MaskedEdit& edit) { return edit.dataOf(text); });
}

bool masks::holdsOneValue(HWND window) {
    return with(window, 0, [](MaskedEdit& edit) { return edit.holdsOneValue(); });
}

void masks::showAsRead(HWND window) {
    with(window, 0, [](MaskedEdit& edit) { return edit.showAsRead(), 1; });
}

void masks::leave(HWND window, bool comesBack) {
    with(window, 0, [=](MaskedEdit& edit) { return edit.leave(comesBack), 1; });
}

int32_t KZE_ShowRefused(HWND window) {
    return with(window, 0, [](MaskedEdit& edit) { return edit.showRefused(); });
}

masks::TypedKeys masks::typedKeysOf(HWND window) {
    const MaskedEdit* const edit = MaskedEdit::of(window);
    // Null for a window without a mask, which goOnAfter ignores, so the result can be passed there
    // unchecked.
    return edit ? edit->typedKeys() : nullptr;
}

void masks::goOnAfter(HWND window, const TypedKeys& keys) {
    MaskedEdit* const edit = MaskedEdit::of(window);
    if (edit && keys) edit->goOnAfter(keys);
}

void KZE_GetTyped(HWND window, KZE_TYPED* out) {
    if (!out) return;
    *out = {};
    // `out` was emptied before, so another window leaves an empty record there and not what it
    // held.
    with(window, 0, [&](MaskedEdit& edit) { return *out = edit.typed(), 1; });
}

int32_t KZE_IsEmpty(HWND window) {
    return with(window, 0, [](MaskedEdit& edit) { return edit.isEmpty(); });
}

int32_t KZE_SetAutoskip(HWND window, int32_t on) {
    // Only the lowest bit counts: 3 switches it on, 2 off. The answer is 1 for a masked field in
    // both cases, so it doesn't tell the setting.
    return with(window, 0, [&](MaskedEdit& edit) { return edit.skipsWhenFull(on & 1), 1; });
}

void KZE_UtilSetFormatRect(HWND window) {
    with(window, 0, [](MaskedEdit& edit) { return edit.makeRoomForSpin(), 1; });
}

uint32_t KZE_SetSpin(HWND window, int32_t increment, const char* range, const char* codes, uint32_t flags) {
    return with(window, 0u, [&](MaskedEdit& edit) { return edit.setSpin(increment, range, codes, flags); });
}

void KZE_CreateSpin(HWND window) {
    with(window, 0, [](MaskedEdit& edit) { return edit.createSpin(), 1; });
}

void KZE_DestroySpin(HWND window) {
    with(window, 0, [](MaskedEdit& edit) { return edit.destroySpin(), 1; });
}

int32_t KZE_SetSpinBkColor(HWND window, COLORREF color) {
    return with(window, 0, [&](MaskedEdit& edit) { return edit.colorSpin(color), 1; });
}

void KZE_PaintSpin(HWND window, HDC context, const RECT* place) {
    with(window, 0, [&](MaskedEdit& edit) {
        RECT client{};
        // Without a place the whole client area of the spin window is painted; if that can't be
        // found, the rectangle stays empty.
        if (!place) GetClientRect(edit.spinWindow(), &client);
        return edit.paintSpin(context, place ? *place : client), 1;
    });
}

int32_t KZE_SpinDateRange(HWND window, SH_TIME* out, const char* text) {
    if (!out) return 1;
    // Inside, `true` means not understood and becomes 1. For a masked field `out` first gets no
    // value, which remains if there is no text or the mask is neither a date nor a time.
    return with(window, 1, [&](MaskedEdit& edit) {
        *out = no_value;
        if (!text || !edit.mask().isTime()) return true;
        *out = parseTime(edit.mask(), text);
        return isNone(*out);
    });
}

int32_t KZE_SpinRangeCompare(HWND window, const void* a, const void* b) {
    return with(window, 1, [&](MaskedEdit& edit) {
        // A missing value or a text has no order, so the answer is 0, while a window without a
        // mask gives 1.
        if (!a || !b || edit.mask().isText()) return false;
        if (edit.mask().isTime()) return edit.isAfter(*static_cast<const SH_TIME*>(a), *static_cast<const SH_TIME*>(b));
        // With a mask for neither text nor time, both pointers must lead to a double.
        const double x = *static_cast<const double*>(a), y = *static_cast<const double*>(b);
        // A zero on either side counts as no limit: 5 and 3 give 1, but 5 and 0 give 0, as do 0
        // and -2.
        return x != 0 && y != 0 && x > y;
    });
}
