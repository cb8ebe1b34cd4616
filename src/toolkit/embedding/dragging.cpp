// Dragging of objects: the loop that follows the mouse, and the windows that take what is dropped.
//
// A window is asked on its own thread, so an object is dropped only where its thread has the window.

#include <map>

#include "platform/components.h"
#include "platform/counted.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/thread.h"
#include "toolkit/drawing.h"
#include "toolkit/embedding.h"
#include "toolkit/input.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

CRITICAL_SECTION targets_lock;
struct Targets : std::map<HWND, Counted<IDropTarget>> {};
Targets& targets() {
    return lasting<Targets>();
}

Counted<IDropTarget> targetOf(HWND window) {
    Locked guard(targets_lock);
    const auto found = targets().find(window);
    return found == targets().end() ? Counted<IDropTarget>() : found->second;
}

// The window under the point that takes drops, or one around it.
HWND targetAt(POINT point) {
    for (HWND window = WindowFromPoint(point); window; window = GetParent(window))
        if (targetOf(window)) return GetWindowThreadId(window) == GetCurrentThreadId() ? window : 0;
    return 0;
}

uint32_t keysNow() {
    constexpr std::pair<int32_t, uint32_t> keys[] = {
        {VK_LBUTTON, MK_LBUTTON}, {VK_RBUTTON, MK_RBUTTON}, {VK_SHIFT, MK_SHIFT}, {VK_CONTROL, MK_CONTROL}};
    uint32_t held = 0;
    for (const auto& [key, flag] : keys)
        if (GetKeyState(key) < 0) held |= flag;
    return held;
}

class Drag {
public:
    Drag(IDataObject& data, IDropSource& source, uint32_t effects) : data_(data), source_(source), effects_(effects) {}

    HRESULT run(uint32_t* effect);

private:
    bool isOver(bool escape);   // follows the mouse, and ends with the button
    void moveTo(POINT point, uint32_t keys);
    void leave();
    void drop(POINT point, uint32_t keys);
    void showPointer();

    IDataObject& data_;
    IDropSource& source_;
    const uint32_t effects_;
    HWND window_ = 0;   // that the data is over
    Counted<IDropTarget> target_;
    uint32_t effect_ = DROPEFFECT_NONE;
    HRESULT result_ = S_OK;
};

void Drag::leave() {
    window_ = 0;
    effect_ = DROPEFFECT_NONE;
    if (const Counted<IDropTarget> left = std::exchange(target_, {}))
        callOutside(E_UNEXPECTED, [&] { return left->DragLeave(); });
}

void Drag::moveTo(POINT point, uint32_t keys) {
    const HWND window = targetAt(point);
    const bool isNew = window != window_ || (window && targetOf(window).get() != target_.get());
    if (isNew) leave();
    window_ = window;
    if (isNew) target_ = targetOf(window);
    const Counted<IDropTarget> target = target_;
    uint32_t effect = effects_;
    const HRESULT result = !target ? E_FAIL : callOutside(E_UNEXPECTED, [&] {
        return isNew ? target->DragEnter(&data_, keys, point, &effect) : target->DragOver(keys, point, &effect);
    });
    effect_ = result < 0 ? DROPEFFECT_NONE : effect & effects_;
}

void Drag::drop(POINT point, uint32_t keys) {
    if (!effect_) return leave();
    const Counted<IDropTarget> target = std::exchange(target_, {});
    uint32_t effect = effects_;
    const HRESULT result = callOutside(E_UNEXPECTED, [&] { return target->Drop(&data_, keys, point, &effect); });
    effect_ = result < 0 ? DROPEFFECT_NONE : effect & effects_;
}

void Drag::showPointer() {
    const HRESULT shown = callOutside(E_UNEXPECTED, [&] { return source_.GiveFeedback(effect_); });
    if (shown != S_OK) SetCursor(systemCursor(effect_ ? IDC_ARROW : IDC_NO));
}

bool Drag::isOver(bool escape) {
    POINT point;
    GetCursorPos(&point);
    const uint32_t keys = keysNow();
    result_ = callOutside(E_UNEXPECTED, [&] { return source_.QueryContinueDrag(escape, keys); });
    if (result_ == S_OK || result_ == DRAGDROP_S_DROP) moveTo(point, keys);
    if (result_ == DRAGDROP_S_DROP) drop(point, keys);
    if (result_ != S_OK) return true;
    showPointer();
    return false;
}

HRESULT Drag::run(uint32_t* effect) {
    const HWND capturing = GetActiveWindow();
    if (!capturing) return E_FAIL;
    const HCURSOR before = GetCursor();
    SetCapture(capturing);
    for (bool over = isOver(false); !over;) {
        MSG message;
        if (GetCapture() != capturing) {   // another window has come, or ours has gone
            result_ = DRAGDROP_S_CANCEL;
            break;
        }
        if (!GetMessageA(&message, 0, 0, 0)) {
            PostQuitMessage(static_cast<int32_t>(message.word));
            result_ = DRAGDROP_S_CANCEL;
            break;
        }
        const bool isMouse = WM_MOUSEFIRST <= message.message && message.message <= WM_MOUSELAST;
        const bool isPress = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
        if (isMouse || isPress || message.message == WM_KEYUP || message.message == WM_SYSKEYUP)
            over = isOver(isPress && message.word == VK_ESCAPE);
        else
            DispatchMessageA(&message);
    }
    if (result_ != DRAGDROP_S_DROP) leave();
    if (GetCapture() == capturing) ReleaseCapture();
    SetCursor(before);
    *effect = effect_;
    return result_;
}

}   // namespace

HRESULT DoDragDrop(IDataObject* data, IDropSource* source, uint32_t effects, uint32_t* effect) {
    if (!data || !source || !effect) return E_INVALIDARG;
    *effect = DROPEFFECT_NONE;
    return withinMemory([&] { return Drag(*data, *source, effects).run(effect); });
}

HRESULT RegisterDragDrop(HWND window, IDropTarget* target) {
    if (!target || !IsWindow(window)) return E_INVALIDARG;
    return withinMemory([&] {
        Locked guard(targets_lock);
        return targets().try_emplace(window, target).second ? S_OK : E_FAIL;
    });
}

HRESULT RevokeDragDrop(HWND window) {
    Counted<IDropTarget> revoked;
    Locked guard(targets_lock);
    const auto found = targets().find(window);
    if (found == targets().end()) return E_INVALIDARG;
    revoked = std::move(found->second);
    targets().erase(found);
    return S_OK;
}
