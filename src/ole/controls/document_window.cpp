// The controls of each window, in the order in which they were made, and the enumerators over them.
//
// An enumerator looks at the list anew for each control, so one that ends meanwhile isn't handed out. All controls of a window belong to
// one thread, but several threads have windows.

#include "ole/controls/document_window.h"

#include <algorithm>
#include <map>
#include <vector>

#include "ole/controls/control.h"
#include "platform/lasting.h"
#include "platform/lock.h"

namespace ole {

using platform::Counted;
using platform::CountedObject;

namespace {

// Keeps a list of controls for each window in one map that several threads share, guarded by
// windows_lock. enterDocumentWindow adds a control and leaveDocumentWindow takes it out, along
// with the window's entry once its list is empty. containerOf hands out the window's Container,
// whose EnumObjects and GetControl make ControlEnumerators. Container and enumerator remember the
// window's handle, not its entry, and go through countOf and objectAt for each look, so both can
// outlive the entry and then find nothing.
struct DocumentWindow;

class Container final : public CountedObject<Container, IOleItemContainer, IVBGetControl> {
public:
    explicit Container(HWND window) : window_(window) {}

    // The base class answers for the interfaces in its template list. IParseDisplayName and
    // IOleContainer aren't there, but IOleItemContainer inherits from both, so the same pointer
    // serves for them. A null `out` goes to the base class as well.
    HRESULT QueryInterface(const GUID& id, void** out) override {
        if (!out || (id != IParseDisplayName::id && id != IOleContainer::id))
            return CountedObject::QueryInterface(id, out);
        *out = static_cast<IOleItemContainer*>(this);
        AddRef();
        return S_OK;
    }
    HRESULT ParseDisplayName(const char16_t*, uint32_t*, IUnknown** out) override { return *out = nullptr, E_NOTIMPL; }
    HRESULT EnumObjects(uint32_t flags, IEnumUnknown** out) override;
    HRESULT LockContainer(int32_t) override { return E_NOTIMPL; }
    HRESULT GetObject(const char16_t*, const GUID&, void** out) override { return *out = nullptr, E_OUTOFMEMORY; }
    HRESULT GetObjectStorage(const char16_t*, const GUID&, void** out) override { return *out = nullptr, E_NOTIMPL; }
    HRESULT IsRunning(const char16_t*) override { return E_NOTIMPL; }
    HRESULT GetControl(uint32_t containerFlags, uint32_t which, IEnumUnknown** out) override;

private:
    const HWND window_;
};

struct DocumentWindow {
    std::vector<KZROICONTROL*> controls;
    // Kept so that later callers get the same one. The entry's reference goes with the entry,
    // while references handed out before live on.
    Counted<Container> container;   // made when somebody asks
};

CRITICAL_SECTION windows_lock;

struct Windows : std::map<HWND, DocumentWindow> {};
Windows& windows() {
    return platform::lasting<Windows>();
}

size_t countOf(HWND window) {
    Locked guard(windows_lock);
    const auto found = windows().find(window);
    return found == windows().end() ? 0 : found->second.controls.size();
}

// False past the end. An empty control has no object to hand out.
bool objectAt(HWND window, size_t place, Counted<IUnknown>* out) {
    *out = {};
    // Locked only after `out` is emptied, so that a last release, which can run an object's own
    // code, doesn't happen under the lock. The new reference is taken while the lock is held,
    // because a control needs the same lock to leave the list.
    Locked guard(windows_lock);
    const auto found = windows().find(window);
    if (found == windows().end() || place >= found->second.controls.size()) return false;
    *out = Counted<IUnknown>(found->second.controls[place]->object.get());
    return true;
}

class ControlEnumerator final : public CountedObject<ControlEnumerator, IEnumUnknown> {
public:
    ControlEnumerator(HWND window, bool isReversed) : window_(window), isReversed_(isReversed) { Reset(); }

    HRESULT Next(uint32_t count, IUnknown** out, uint32_t* fetched) override {
        if (fetched) *fetched = 0;
        if (!fetched && count != 1) return E_POINTER;
        if (!out) return S_FALSE;
        uint32_t given = 0;
        // An empty control uses up a place but not a count. With A, an empty one and C, Next(2)
        // gives A and C and leaves place_ at 3.
        for (Counted<IUnknown> object; given < count && objectAt(window_, place_, &object);) {
            place_ += isReversed_ ? ~size_t{0} : 1;   // before the first one is past the end, too
            if (object) out[given++] = object.detach();
        }
        if (fetched) *fetched = given;
        return given == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(uint32_t count) override {
        // Backwards, place 2 has 3 controls left, and the place before the first one, the largest
        // size_t, wraps to 0 left. Forwards, min() keeps the difference from wrapping when the
        // list has become shorter than place_.
        const size_t left = isReversed_ ? place_ + 1 : countOf(window_) - std::min(place_, countOf(window_));
        const size_t steps = std::min<size_t>(count, left);
        place_ = isReversed_ ? place_ - steps : place_ + steps;
        return count < left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        // With no controls, 0 - 1 wraps to the largest size_t, which objectAt takes for past the
        // end.
        place_ = isReversed_ ? countOf(window_) - 1 : 0;
        return S_OK;
    }
    HRESULT Clone(IEnumUnknown** out) override {
        *out = nullptr;
        return withinMemory([&] {
            *out = new ControlEnumerator(window_, isReversed_);
            return S_OK;
        });
    }

private:
    const HWND window_;
    const bool isReversed_;
    size_t place_ = 0;
};

HRESULT enumerate(HWND window, bool isReversed, IEnumUnknown** out) {
    *out = nullptr;
    return withinMemory([&] {
        *out = new ControlEnumerator(window, isReversed);
        return S_OK;
    });
}

HRESULT Container::EnumObjects(uint32_t, IEnumUnknown** out) {
    return enumerate(window_, false, out);
}
HRESULT Container::GetControl(uint32_t, uint32_t which, IEnumUnknown** out) {
    // Of `which`, the direction bit alone is looked at: the enumerator covers the whole list
    // whatever else is asked.
    return enumerate(window_, which & GC_WCH_FREVERSEDIR, out);
}

}   // namespace

int32_t enterDocumentWindow(HWND window, KZROICONTROL& control) {
    Locked guard(windows_lock);
    std::vector<KZROICONTROL*>& controls = windows()[window].controls;
    const auto found = std::ranges::find(controls, &control);
    // Worked out before push_back, which may invalidate `found`. The third control gets 2 + 1 = 3;
    // entering the second one again gives 2 and adds nothing.
    const auto place = static_cast<int32_t>(found - controls.begin()) + 1;
    if (found == controls.end()) controls.push_back(&control);
    return place;
}

void leaveDocumentWindow(KZROICONTROL& control) {
    Locked guard(windows_lock);
    // The caller doesn't say which window, so every list is searched. erase() returns the entry
    // after the one removed, which keeps the loop valid.
    for (auto window = windows().begin(); window != windows().end();) {
        std::vector<KZROICONTROL*>& controls = window->second.controls;
        std::erase(controls, &control);
        window = controls.empty() ? windows().erase(window) : std::next(window);
    }
}

Counted<IOleContainer> containerOf(HWND window) {
    Locked guard(windows_lock);
    const auto found = windows().find(window);
    if (found == windows().end()) return {};
    Counted<Container>& container = found->second.container;
    if (!container) *container.out() = new Container(window);
    return Counted<IOleContainer>(container.get());
}

}   // namespace ole
