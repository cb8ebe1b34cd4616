// Menus of an object in place: its verbs before, and the bar that it shares with the window then.
//
// In a shared bar the second, fourth and sixth group are the object's. Their commands go to the object's window, whose numbers may be
// the same as those of the frame. So it is remembered in which menu the person was last.

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/components.h"
#include "platform/counted.h"
#include "platform/global.h"
#include "platform/near.h"
#include "toolkit/embedding.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

// Under this name the frame keeps the address of its Sharing.
constexpr char property[] = "SharedMenu";

// Of a frame whose menu bar is shared.
struct Sharing {
    // The frame's own procedure, which gets all that isn't passed to the object.
    WNDPROC before = nullptr;
    HWND object = 0;            // 0 when it is over, and another one has subclassed the frame since
    std::vector<HMENU> menus;   // the object's
    // Set while the person moves through menus, and used up by the command that follows.
    bool isInObjectMenu = false;
};

// Searches all levels below. Something that is no menu has a count of -1, so the loop doesn't run.
bool liesIn(HMENU menu, HMENU wanted) {
    if (menu == wanted) return true;
    const int32_t count = GetMenuItemCount(menu);
    for (int32_t i = 0; i < count; ++i)
        if (const HMENU below = GetSubMenu(menu, i); below && liesIn(below, wanted)) return true;
    return false;
}

Sharing* sharingOf(HWND frame) {
    return nearPointer<Sharing>(GetPropA(frame, property));
}

// Stands before the frame's own procedure and sends messages about the object's menus to the
// object's window. WM_MENUSELECT notes whose menu is in use, and WM_COMMAND, which carries no
// menu, relies on that note.
intptr_t frameProcedure(HWND frame, uint32_t message, uintptr_t word, intptr_t value) {
    Sharing* const sharing = sharingOf(frame);
    if (!sharing) return DefWindowProcA(frame, message, word, value);
    // Copied, because WM_NCDESTROY deletes the Sharing before the last line calls this procedure.
    const WNDPROC before = sharing->before;
    const auto isObjects = [&](HMENU menu) {
        // The menus are searched anew each time, so submenus that the object added later count as
        // well.
        return sharing->object && IsWindow(sharing->object) &&
               std::ranges::any_of(sharing->menus, [&](HMENU own) { return liesIn(own, menu); });
    };
    const HWND object = sharing->object;
    switch (message) {
    case WM_INITMENUPOPUP:
        if (isObjects(static_cast<HMENU>(word))) return SendMessageA(object, message, word, value);
        break;
    case WM_MENUSELECT: {
        // Closing comes as 0xFFFF without a menu. It must leave the note alone, or the command
        // after it would go to the frame.
        const bool isClosing = highHalf(static_cast<intptr_t>(word)) == 0xFFFF && !value;   // a choice comes after that
        if (!isClosing) sharing->isInObjectMenu = isObjects(static_cast<HMENU>(value));
        if (!isClosing && sharing->isInObjectMenu) return SendMessageA(object, message, word, value);
        break;
    }
    case WM_COMMAND:
        // A value means a control and a high half an accelerator, and neither touches the note. A
        // choice uses it up: if both sides have a command 100, it goes to the object only when its
        // menu was the last one.
        if (!value && !highHalf(static_cast<intptr_t>(word)) && std::exchange(sharing->isInObjectMenu, false) &&
            IsWindow(object))
            return SendMessageA(object, message, word, value);
        break;
    case WM_NCDESTROY:
        RemovePropA(frame, property);
        SetWindowLongA(frame, GWL_WNDPROC, reinterpret_cast<intptr_t>(before));
        delete sharing;
        break;
    default: break;
    }
    return CallWindowProcA(before, frame, message, word, value);
}

// Copies the handles, so the result doesn't depend on the descriptor. The closing 0 is still among
// them.
std::vector<HMENU> menusIn(HOLEMENU descriptor) {
    std::vector<HMENU> menus;
    if (const auto* const there = static_cast<const HMENU*>(descriptor ? GlobalLock(descriptor) : nullptr)) {
        menus.assign(there, there + GlobalSize(descriptor) / sizeof *there);
        GlobalUnlock(descriptor);
    }
    return menus;
}

void endSharing(HWND frame) {
    Sharing* const sharing = sharingOf(frame);
    if (!sharing) return;
    sharing->object = 0;
    // Someone else's procedure is in front and may still call this one, so the Sharing stays,
    // without an object, until the frame is destroyed or shares again.
    if (GetWindowLongA(frame, GWL_WNDPROC) != reinterpret_cast<intptr_t>(frameProcedure)) return;
    SetWindowLongA(frame, GWL_WNDPROC, reinterpret_cast<intptr_t>(sharing->before));
    RemovePropA(frame, property);
    delete sharing;
}

struct Verb {
    int32_t number;
    std::string name;
    uint32_t flags;
};
// Asks by index until the answer isn't S_OK. Verbs that aren't meant for a container's menu are
// passed over, but don't end the list.
std::vector<Verb> verbsOf(IOleObject* object) {
    std::vector<Verb> verbs;
    OLEVERB verb;
    for (uint32_t i = 0; callOutside(E_UNEXPECTED, [&] { return object->GetVerb(i, &verb); }) == S_OK; ++i) {
        std::string name = takeUtf8(verb.name);
        if (verb.attributes & OLEVERBATTRIB_ONCONTAINERMENU)
            verbs.push_back({verb.verb, std::move(name), verb.menuFlags});
        // The next call must not find the old name, which has been taken already.
        verb = {};
    }
    return verbs;
}

}   // namespace

HOLEMENU OleCreateMenuDescriptor(HMENU shared, const OLEMENUGROUPWIDTHS* widths) {
    if (!IsMenu(shared) || !widths) return 0;
    return withinMemory(HOLEMENU{0}, [&] {
        std::vector<HMENU> menus;
        int32_t position = 0;
        // The position runs through all groups, but only the odd indices are the object's. Widths
        // of 1, 1, 2, 1, 0, 1 give the submenus at 1, 4 and 5. Items without a submenu are left
        // out.
        for (size_t group = 0; group < std::size(widths->widths); ++group)
            for (int32_t i = 0; i < widths->widths[group]; ++i, ++position)
                if (const HMENU menu = group % 2 ? GetSubMenu(shared, position) : 0) menus.push_back(menu);
        menus.push_back(0);   // a block is never empty
        return platform::blockWith({reinterpret_cast<const char*>(menus.data()), menus.size() * sizeof(HMENU)});
    });
}

HRESULT OleDestroyMenuDescriptor(HOLEMENU descriptor) {
    return GlobalFree(descriptor) ? S_OK : E_INVALIDARG;
}

HRESULT OleSetMenuDescriptor(HOLEMENU descriptor, HWND frame, HWND object) {
    if (!IsWindow(frame)) return E_INVALIDARG;
    if (!descriptor) {
        endSharing(frame);
        return S_OK;
    }
    return withinMemory([&] {
        // Read before anything is changed, so that a lack of memory here leaves the frame as it
        // was.
        std::vector<HMENU> menus = menusIn(descriptor);
        std::erase(menus, 0u);
        Sharing* sharing = sharingOf(frame);
        // One that is still there is used again, even if endSharing had to leave it. Subclassing a
        // second time could make frameProcedure its own predecessor.
        if (!sharing) {
            auto made = std::make_unique<Sharing>();
            // The property comes before the procedure, since frameProcedure without it would pass
            // messages to DefWindowProcA instead of the frame's own.
            if (!SetPropA(frame, property, nearAddress(made.get()))) return E_OUTOFMEMORY;
            sharing = made.release();
            sharing->before = reinterpret_cast<WNDPROC>(
                SetWindowLongA(frame, GWL_WNDPROC, reinterpret_cast<intptr_t>(frameProcedure)));
        }
        sharing->menus = std::move(menus);
        sharing->object = object;
        sharing->isInObjectMenu = false;
        return S_OK;
    });
}

// In place of the item that is there.
bool OleUIAddVerbMenu(IOleObject* object, HMENU menu, uint32_t position, uint32_t firstId, uint32_t lastId,
                      HMENU* out) {
    // Stays 0 on each way that makes no submenu.
    if (out) *out = 0;
    return withinMemory(false, [&] {
        const std::vector<Verb> verbs = object ? verbsOf(object) : std::vector<Verb>();
        BSTR type = nullptr;
        if (object) callOutside(E_UNEXPECTED, [&] { return object->GetUserType(USERCLASSTYPE_SHORT, &type); });
        const std::string name = takeUtf8(type), objectName = name.empty() ? "&Object" : name + " &Object";
        // Each way below inserts one item at this position again.
        DeleteMenu(menu, position, MF_BYPOSITION);
        const auto idOf = [&](const Verb& verb) { return firstId + static_cast<uint32_t>(verb.number); };
        const auto isOffered = [&](const Verb& verb) {
            // With numbers from 100 to 102 the verbs 0 to 2 are offered and 3 isn't. A lastId of 0
            // sets no limit, and the comparison with firstId catches a sum that wrapped around.
            return verb.number >= 0 && idOf(verb) >= firstId && (!lastId || idOf(verb) <= lastId);
        };
        if (std::ranges::none_of(verbs, isOffered)) {
            InsertMenuA(menu, position, MF_BYPOSITION | MF_STRING | MF_GRAYED, firstId, objectName.c_str());
            return false;
        }
        // The check above has shown that this one is offered. It needs no submenu: "Edit" of a
        // "Chart" becomes "Edit Chart Object".
        if (verbs.size() == 1) {
            const std::string text = verbs[0].name + " " + (name.empty() ? "Object" : name + " Object");
            InsertMenuA(menu, position, MF_BYPOSITION | MF_STRING | verbs[0].flags, idOf(verbs[0]), text.c_str());
            return true;
        }
        const HMENU below = CreatePopupMenu();
        for (const Verb& verb : verbs)
            if (isOffered(verb)) AppendMenuA(below, MF_STRING | verb.flags, idOf(verb), verb.name.c_str());
        // From here on the submenu belongs to `menu` and is destroyed with it.
        InsertMenuA(menu, position, MF_BYPOSITION | MF_POPUP, below, objectName.c_str());
        if (out) *out = below;
        return true;
    });
}
