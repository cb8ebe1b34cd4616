// What callers read and write in a window: its words, styles, texts and properties.
//
// Words have 32 bits: near addresses fit. A procedure has its whole address.

#include <cstring>
#include <optional>
#include <utility>

#include "platform/within_memory.h"
#include "toolkit/dialog.h"
#include "toolkit/windows/names.h"
#include "toolkit/windows/painting.h"
#include "toolkit/windows/placing.h"
#include "toolkit/windows/showing.h"

using namespace platform;
using namespace platform::windows;

namespace {

// The extra word at an offset, or null, with the error set, when the window has none there.
uint8_t* extraWord(Window& window, int32_t offset) {
    const size_t end = static_cast<size_t>(offset) + sizeof(int32_t);
    if (offset >= 0 && end <= window.extra.size()) return &window.extra[static_cast<size_t>(offset)];
    SetLastError(ERROR_INVALID_PARAMETER);
    return nullptr;
}

intptr_t setExtraWord(Window& window, int32_t offset, intptr_t value) {
    int32_t old = 0;
    if (uint8_t* word = extraWord(window, offset)) {
        const auto stored = static_cast<int32_t>(value);
        std::memcpy(&old, word, sizeof old);
        std::memcpy(word, &stored, sizeof stored);
    }
    return old;
}

constexpr uint32_t kept_styles = WS_EX_TOPMOST | WS_EX_MDICHILD;

// Those by which the frame is thicker or thinner, so that another part of the window lies inside of it.
constexpr uint32_t frame_styles = WS_CAPTION | WS_THICKFRAME,
                   extended_frame_styles = WS_EX_DLGMODALFRAME | WS_EX_STATICEDGE | WS_EX_TOOLWINDOW;

// The window may correct the new style, and learns of it when it holds.
intptr_t setStyle(HWND window, int32_t which, uint32_t value) {
    STYLESTRUCT change{static_cast<uint32_t>(GetWindowLongA(window, which)), value};
    const auto word = static_cast<uintptr_t>(which);
    SendMessageA(window, WM_STYLECHANGING, word, reinterpret_cast<intptr_t>(&change));
    bool wasShown = false, showsOrHides = false, changesFrame = false;
    {
        Locked guard(tables_lock);
        const Window* found = find(window);
        if (!found) return 0;
        wasShown = found->wasShown;
        showsOrHides = which == GWL_STYLE && (found->style ^ change.after) & WS_VISIBLE && (found->paint || wasShown);
        changesFrame = !found->parent && found->paint &&
                       (change.before ^ change.after) & (which == GWL_STYLE ? frame_styles : extended_frame_styles);
    }
    std::optional<VisibleChange> visible;
    if (showsOrHides || changesFrame) visible.emplace(window);
    {
        Locked guard(tables_lock);
        Window* found = find(window);
        if (!found) return 0;
        if (which == GWL_STYLE)
            found->style = change.after;
        else   // only SetWindowPos moves a window in front of all others, and a sheet stays one
            found->extendedStyle = (change.after & ~kept_styles) | (found->extendedStyle & kept_styles);
        forgetVisible();   // the bits for clipping
    }
    if (visible) visible->finish(!showsOrHides, !showsOrHides);
    SendMessageA(window, WM_STYLECHANGED, word, reinterpret_cast<intptr_t>(&change));
    if (wasShown) showChanges(window);
    return static_cast<int32_t>(change.before);
}

intptr_t setOwner(HWND window, HWND owner) {
    Locked guard(tables_lock);
    Window* found = find(window);
    Window* above = owner && owner != desktop_window ? find(owner) : nullptr;
    if (!found || found->parent || dependsOn(above, *found)) return 0;
    Window* const before = std::exchange(found->owner, above ? above->top() : nullptr);
    putBehind(*found, found->above);
    return before ? before->handle : 0;
}

}   // namespace

intptr_t GetWindowLongA(HWND window, int32_t offset) {
    if (offset == GWL_HWNDPARENT) return GetParent(window);
    Locked guard(tables_lock);
    Window* found = find(window);
    if (!found) return 0;
    switch (offset) {
    case GWL_WNDPROC: return reinterpret_cast<intptr_t>(found->procedure);
    case DWL_DLGPROC: return reinterpret_cast<intptr_t>(found->dialogProcedure);
    case GWL_HINSTANCE: return reinterpret_cast<intptr_t>(found->instance);
    case GWL_ID: return static_cast<int32_t>(found->id);
    case GWL_STYLE: return static_cast<int32_t>(found->style);
    case GWL_EXSTYLE: return static_cast<int32_t>(found->extendedStyle);
    default: break;
    }
    int32_t value = 0;
    if (const uint8_t* word = extraWord(*found, offset)) std::memcpy(&value, word, sizeof value);
    return value;
}

intptr_t SetWindowLongA(HWND window, int32_t offset, intptr_t value) {
    if (offset == GWL_STYLE || offset == GWL_EXSTYLE)
        return IsWindow(window) ? setStyle(window, offset, static_cast<uint32_t>(value)) : 0;
    if (offset == GWL_HWNDPARENT) {
        const auto parent = static_cast<HWND>(value);
        return isChildStyle(styleOf(window)) ? SetParent(window, parent) : setOwner(window, parent);
    }
    Locked guard(tables_lock);
    Window* found = find(window);
    if (!found) return 0;
    switch (offset) {
    case GWL_WNDPROC: {
        const WNDPROC before = std::exchange(found->procedure, reinterpret_cast<WNDPROC>(value));
        forgetTargets();
        return reinterpret_cast<intptr_t>(before);
    }
    case DWL_DLGPROC:
        return reinterpret_cast<intptr_t>(std::exchange(found->dialogProcedure, reinterpret_cast<WNDPROC>(value)));
    case GWL_HINSTANCE:
        return reinterpret_cast<intptr_t>(std::exchange(found->instance, reinterpret_cast<HMODULE>(value)));
    case GWL_ID: return static_cast<int32_t>(std::exchange(found->id, static_cast<uint32_t>(value)));
    default: return setExtraWord(*found, offset, value);
    }
}

intptr_t CallWindowProcA(WNDPROC procedure, HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    return procedure ? procedure(window, message, word, value) : 0;
}

// ---- texts -------------------------------------------------------------------------------------------------------------

int32_t GetWindowTextA(HWND window, char* buffer, int32_t size) {
    if (size <= 0 || !buffer) return 0;
    *buffer = 0;
    return static_cast<int32_t>(
        SendMessageA(window, WM_GETTEXT, static_cast<uintptr_t>(size), reinterpret_cast<intptr_t>(buffer)));
}

int32_t GetWindowTextLengthA(HWND window) {
    return static_cast<int32_t>(SendMessageA(window, WM_GETTEXTLENGTH, 0, 0));
}

int32_t SetWindowTextA(HWND window, const char* text) {
    return IsWindow(window) && SendMessageA(window, WM_SETTEXT, 0, reinterpret_cast<intptr_t>(text));
}

// ---- properties ----------------------------------------------------------------------------------------------------------

namespace {

// Hands the properties, and their name for a name or an atom, to `use`.
template <class Use>
uint32_t withProperties(HWND window, const char* name, Use use) {
    return withinMemory(0u, [&] {
        std::string ofAtom;
        if (isAtom(name)) name = (ofAtom = nameOfAtom(name)).c_str();
        Locked guard(tables_lock);
        Window* found = find(window);
        return found ? use(found->properties, name) : 0u;
    });
}

}   // namespace

int32_t SetPropA(HWND window, const char* name, uint32_t value) {
    return withProperties(window, name, [=](auto& properties, const char* key) {
               properties.insert_or_assign(key, value);
               forgetTargets();
               return 1u;
           }) != 0;
}

// Whoever subclasses a window, or keeps a record for it, asks with every message.
uint32_t GetPropA(HWND window, const char* name) {
    const auto atom = isAtom(name) ? static_cast<uint32_t>(reinterpret_cast<uintptr_t>(name)) : 0;
    const uint64_t changes = targetChanges();
    KnownProperty* known = atom ? knownProperty(window, atom) : nullptr;
    if (known && known->window == window && known->atom == atom && known->changes == changes) return known->value;
    const uint32_t value = withProperties(window, name, [](auto& properties, const char* key) {
        const auto found = properties.find(key);
        return found == properties.end() ? 0 : found->second;
    });
    if (known) *known = {changes, window, atom, value};
    return value;
}

const char* platform::quickName(const char* name) {
    const uint16_t atom = AddAtomA(name);
    return atom ? atomName(atom) : name;
}

uint32_t RemovePropA(HWND window, const char* name) {
    return withProperties(window, name, [](auto& properties, const char* key) {
        const auto found = properties.find(key);
        if (found == properties.end()) return 0u;
        const uint32_t value = found->second;
        properties.erase(found);
        forgetTargets();
        return value;
    });
}
