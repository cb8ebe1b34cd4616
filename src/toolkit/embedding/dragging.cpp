// Dragging of objects: the loop that follows the mouse, and the windows that take what is dropped.
//
// A window is asked on its own thread, so an object is dropped only where its thread has the window.

#include "toolkit/embedding/dragging.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "platform/components.h"
#include "platform/counted.h"
#include "platform/global.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/thread.h"
#include "toolkit/drawing.h"
#include "toolkit/embedding.h"
#include "toolkit/embedding/outside_types.h"
#include "toolkit/embedding/transferred_data.h"
#include "toolkit/input.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

// Keeps the drop target registered for each window and leads it through a drag that began here or
// in another program. RegisterDragDrop and RevokeDragDrop fill a map, which targetOf and targetAt
// read; targets_lock covers only that map, not the calls into targets. Hovering turns places into
// DragEnter, DragOver, DragLeave and Drop and keeps the resulting effect. DoDragDrop feeds it from
// the message loop in Drag::run, takeDragOfOthers one step at a time, with of_others holding it in
// between.
CRITICAL_SECTION targets_lock;
struct Targets : std::map<HWND, Counted<IDropTarget>> {};
Targets& targets() {
    return lasting<Targets>();
}

// Hands out a counted copy, so a target stays alive while it is called even if its window is
// revoked meanwhile.
Counted<IDropTarget> targetOf(HWND window) {
    Locked guard(targets_lock);
    const auto found = targets().find(window);
    return found == targets().end() ? Counted<IDropTarget>() : found->second;
}

// The window under the point that takes drops, or one around it.
HWND targetAt(POINT point) {
    // The nearest registered window decides: when it belongs to another thread the answer is 0,
    // and the search doesn't go on to its parents.
    for (HWND window = windowSeenAt(point); window; window = GetParent(window))
        if (targetOf(window)) return GetWindowThreadId(window) == GetCurrentThreadId() ? window : 0;
    return 0;
}

uint32_t keysNow() {
    constexpr std::pair<int32_t, uint32_t> keys[] = {
        {VK_LBUTTON, MK_LBUTTON}, {VK_RBUTTON, MK_RBUTTON}, {VK_SHIFT, MK_SHIFT}, {VK_CONTROL, MK_CONTROL}};
    uint32_t held = 0;
    // GetKeyState is negative while a key is down. With the left button and Control held the
    // result is 1 | 8 = 9.
    for (const auto& [key, flag] : keys)
        if (GetKeyState(key) < 0) held |= flag;
    return held;
}

// Data above the windows of this thread: which of them has it, and what would happen if it were dropped.
class Hovering {
public:
    Hovering(IDataObject* data, uint32_t effects) : data_(data), effects_(effects) {}

    void moveTo(HWND window, POINT point, uint32_t keys);   // 0: to where nobody takes it
    void leave() { moveTo(0, {}, 0); }
    void drop(POINT point, uint32_t keys);
    uint32_t effect() const { return effect_; }

private:
    const Counted<IDataObject> data_;
    const uint32_t effects_;
    Counted<IDropTarget> target_;
    uint32_t effect_ = DROPEFFECT_NONE;
};

// Targets are compared, not windows: two windows that share a target object give DragOver, not a
// new DragEnter. target_ is exchanged before the old target hears DragLeave, so whatever that call
// leads to finds the new state.
void Hovering::moveTo(HWND window, POINT point, uint32_t keys) {
    const Counted<IDropTarget> target = targetOf(window);
    const bool isNew = target.get() != target_.get();
    if (const Counted<IDropTarget> left = isNew ? std::exchange(target_, target) : Counted<IDropTarget>())
        callOutside(E_UNEXPECTED, [&] { return left->DragLeave(); });
    // The target gets the allowed effects and narrows them in place. With copy and link allowed (1
    // | 4), an answer of move (2) is masked to 0, DROPEFFECT_NONE. No target or a failed call
    // gives the same.
    uint32_t effect = effects_;
    const HRESULT result = !target ? E_FAIL : callOutside(E_UNEXPECTED, [&] {
        return isNew ? target->DragEnter(data_.get(), keys, point, &effect) : target->DragOver(keys, point, &effect);
    });
    effect_ = result < 0 ? DROPEFFECT_NONE : effect & effects_;
}

void Hovering::drop(POINT point, uint32_t keys) {
    if (!effect_) return leave();
    // Taken out first, because Drop ends the visit: no DragLeave may follow it.
    const Counted<IDropTarget> target = std::exchange(target_, {});
    uint32_t effect = effects_;
    const HRESULT result = callOutside(E_UNEXPECTED, [&] { return target->Drop(data_.get(), keys, point, &effect); });
    effect_ = result < 0 ? DROPEFFECT_NONE : effect & effects_;
}

// ---- from here

// Follows the mouse until the button is let go. Over the windows of other programs the display speaks for us.
class Drag {
public:
    Drag(IDataObject& data, IDropSource& source, uint32_t effects)
        : source_(source), hovering_(&data, effects), display_(presenting::presenter()) {
        if (!display_) return;
        display_->offer(presenting::Exchange::drag, dataForOthers(data));
        display_->beginDrag();
    }

    HRESULT run(uint32_t* effect);

private:
    static std::vector<presenting::TypedData> dataForOthers(IDataObject& data);
    bool isOver(POINT point, bool escape);
    bool isOutside() const { return display_ && display_->dragPlace() != presenting::DragPlace::ours; }
    void showPointer();

    IDropSource& source_;
    Hovering hovering_;
    presenting::Presenter* display_;   // until the dragging has ended there
    uint32_t effect_ = DROPEFFECT_NONE;
    HRESULT result_ = S_OK;
};

// Fetches each format at most once, however often the conversion asks: a failed fetch leaves a
// null entry, which counts as present the next time. The blocks are freed here when the conversion
// is done.
std::vector<presenting::TypedData> Drag::dataForOthers(IDataObject& data) {
    std::map<uint32_t, HGLOBAL> blocks;
    auto typed = embedding::dataForOthers([&](uint32_t format) {
        const FORMATETC wanted{format, DVASPECT_CONTENT, -1, embedding::mediumOf(format)};
        STGMEDIUM medium;
        if (!blocks.contains(format) && callOutside(E_UNEXPECTED, [&] { return data.GetData(&wanted, &medium); }) >= 0)
            blocks[format] = embedding::blockOf(wanted, &medium);
        return blocks[format];
    });
    for (const auto& [format, block] : blocks)
        if (block) GlobalFree(block);
    return typed;
}

void Drag::showPointer() {
    // S_OK means that the source has set a pointer itself. Any other answer, also a failure, gets
    // one of the system's.
    const HRESULT shown = callOutside(E_UNEXPECTED, [&] { return source_.GiveFeedback(effect_); });
    if (shown != S_OK) SetCursor(systemCursor(effect_ ? IDC_ARROW : IDC_NO));
}

// One step of the drag; true ends it. The source decides first: S_OK goes on, DRAGDROP_S_DROP
// drops, and anything else ends it and becomes the result of DoDragDrop.
bool Drag::isOver(POINT point, bool escape) {
    const uint32_t keys = keysNow();
    result_ = callOutside(E_UNEXPECTED, [&] { return source_.QueryContinueDrag(escape, keys); });
    const bool drops = result_ == DRAGDROP_S_DROP, isElsewhere = isOutside();
    if (result_ != S_OK && !drops) return true;
    // Done even when the button was just let go, so the effect is that of the final place.
    // Outside, window 0 makes our last target hear DragLeave.
    hovering_.moveTo(isElsewhere ? 0 : targetAt(point), point, keys);
    effect_ = hovering_.effect();
    if (isElsewhere && display_->dragPlace() == presenting::DragPlace::accepted) effect_ = DROPEFFECT_COPY;
    if (!drops) return showPointer(), false;
    if (isElsewhere) {
        // display_ is emptied here so that run doesn't end the display's drag a second time.
        effect_ = std::exchange(display_, nullptr)->endDrag(true) ? DROPEFFECT_COPY : DROPEFFECT_NONE;
    } else {
        hovering_.drop(point, keys);
        effect_ = hovering_.effect();
    }
    return true;
}

HRESULT Drag::run(uint32_t* effect) {
    const HWND capturing = GetActiveWindow();
    const HCURSOR before = GetCursor();
    POINT point = pointerPlace();
    if (capturing) SetCapture(capturing);
    result_ = capturing ? S_OK : E_FAIL;
    // The source is asked once before any message is waited for. Without an active window it isn't
    // asked, and the result is E_FAIL.
    for (bool over = !capturing || isOver(point, false); !over;) {
        MSG message;
        if (GetCapture() != capturing) {   // another window has come, or ours has gone
            result_ = DRAGDROP_S_CANCEL;
            break;
        }
        if (!GetMessageA(&message, 0, 0, 0)) {
            // WM_QUIT was meant for the loop outside this one, so it is posted again with its exit
            // code.
            PostQuitMessage(static_cast<int32_t>(message.word));
            result_ = DRAGDROP_S_CANCEL;
            break;
        }
        const bool isMouse = WM_MOUSEFIRST <= message.message && message.message <= WM_MOUSELAST;
        const bool isPress = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
        // Key messages keep the point of the last mouse message. Both kinds are used up here; the
        // rest is dispatched to its windows.
        if (isMouse) point = message.point;
        if (isMouse || isPress || message.message == WM_KEYUP || message.message == WM_SYSKEYUP)
            over = isOver(point, isPress && message.word == VK_ESCAPE);
        else
            DispatchMessageA(&message);
    }
    if (result_ != DRAGDROP_S_DROP) hovering_.leave();
    if (display_) display_->endDrag(false);
    if (capturing && GetCapture() == capturing) ReleaseCapture();
    SetCursor(before);
    *effect = result_ == DRAGDROP_S_DROP ? effect_ : uint32_t{DROPEFFECT_NONE};
    return result_;
}

// ---- from other programs

class BlocksOfOthers final : public embedding::BlockSource {
public:
    std::vector<uint32_t> formats() override {
        if (!formats_) formats_ = embedding::formatsOfOthers(presenting::Exchange::drag);
        return formats_.value_or(std::vector<uint32_t>());
    }
    HGLOBAL copyOf(uint32_t format) override {
        return embedding::fetchOfOthers(presenting::Exchange::drag, format).value_or(0);
    }

private:
    std::optional<std::vector<uint32_t>> formats_;   // asked for once
};

thread_local std::unique_ptr<Hovering> of_others;

}   // namespace

HRESULT DoDragDrop(IDataObject* data, IDropSource* source, uint32_t effects, uint32_t* effect) {
    if (!data || !source || !effect) return E_INVALIDARG;
    *effect = DROPEFFECT_NONE;
    return withinMemory([&] { return Drag(*data, *source, effects).run(effect); });
}

// It is copied or linked, never moved, or a file manager would delete the original.
void embedding::takeDragOfOthers(presenting::DragStep step, POINT point, uint32_t effect) {
    using presenting::DragStep;
    // By the usual convention Control asks for a copy and Control with Shift for a link.
    const uint32_t keys = MK_LBUTTON | MK_CONTROL | (effect == DROPEFFECT_LINK ? MK_SHIFT : 0);
    uint32_t answer = DROPEFFECT_NONE;
    withinMemory([&] {
        // Only an over step begins a drag. A drop or leave with none begun calls no target and
        // answers DROPEFFECT_NONE.
        if (!of_others && step == DragStep::over) {
            Counted<IDataObject> data;
            const HRESULT made = newTransferredData(std::make_unique<BlocksOfOthers>(), data.out());
            if (made < 0) return made;
            of_others = std::make_unique<Hovering>(data.get(), DROPEFFECT_COPY | DROPEFFECT_LINK);
        }
        // What is called may ask for messages, and so come back here.
        std::unique_ptr<Hovering> current = std::move(of_others);
        if (!current) return S_OK;
        if (step == DragStep::over)
            current->moveTo(targetAt(point), point, keys);
        else if (step == DragStep::drop)
            current->drop(point, keys);
        else
            current->leave();
        answer = current->effect();
        // After a drop or leave the state ends with current, so the next over step starts with a
        // new data object.
        if (step == DragStep::over) of_others = std::move(current);
        return S_OK;
    });
    presenting::Presenter* const display = presenting::presenter();
    if (display && step != DragStep::leave) display->answerDrag(answer, step == DragStep::drop);
}

HRESULT RegisterDragDrop(HWND window, IDropTarget* target) {
    if (!target || !IsWindow(window)) return E_INVALIDARG;
    return withinMemory([&] {
        Locked guard(targets_lock);
        return targets().try_emplace(window, target).second ? S_OK : E_FAIL;
    });
}

HRESULT RevokeDragDrop(HWND window) {
    // Declared before the guard, so it is destroyed after the lock is released: letting go of the
    // target may run its code, which might need the lock.
    Counted<IDropTarget> revoked;
    Locked guard(targets_lock);
    const auto found = targets().find(window);
    if (found == targets().end()) return E_INVALIDARG;
    revoked = std::move(found->second);
    targets().erase(found);
    return S_OK;
}
