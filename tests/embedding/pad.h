// An object that is used in place: what is typed into its window is its content. As a document it brings a menu "Pad" along, and as a
// control it takes the focus by Tab. Classes "Sample.Pad" and "Sample.Knob".

#pragma once

#include "platform/near.h"
#include "sample_object.h"
#include "toolkit/menu.h"
#include "toolkit/window.h"

inline constexpr GUID pad_class = {0x5A3D1F00, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 20}};
inline constexpr GUID knob_class = {0x5A3D1F00, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 21}};

// Answers what no test needs.
class PadBase : public IOleObject, public IPersistStorage, public IDataObject, public IViewObject {
public:
    HRESULT GetClientSite(IOleClientSite** out) override { return *out = platform::Counted(site).detach(), S_OK; }
    HRESULT SetHostNames(const char16_t*, const char16_t*) override { return S_OK; }
    HRESULT GetVerb(uint32_t, OLEVERB*) override { return OLEOBJ_E_NOVERBS; }
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT GetUserType(uint32_t, BSTR* out) override { return *out = SysAllocString(u"Pad"), S_OK; }
    HRESULT SetExtent(uint32_t, const SIZE* size) override { return size_ = *size, S_OK; }
    HRESULT GetExtent(uint32_t, SIZE* out) override { return *out = size_, S_OK; }
    HRESULT Advise(IAdviseSink* given, uint32_t* connection) override {
        return sink = platform::Counted(given), *connection = 1, S_OK;
    }
    HRESULT Unadvise(uint32_t) override { return sink = {}, S_OK; }
    HRESULT GetMiscStatus(uint32_t, uint32_t* out) override { return *out = 0, S_OK; }
    HRESULT InitNew(IStorage*) override { return S_OK; }
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }
    HRESULT GetData(const FORMATETC*, STGMEDIUM*) override { return DV_E_FORMATETC; }
    HRESULT GetDataHere(const FORMATETC*, STGMEDIUM*) override { return DV_E_FORMATETC; }
    HRESULT QueryGetData(const FORMATETC*) override { return DV_E_FORMATETC; }
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(const FORMATETC*, STGMEDIUM*, int32_t) override { return DV_E_FORMATETC; }
    HRESULT EnumFormatEtc(uint32_t, IEnumFORMATETC**) override { return E_NOTIMPL; }
    HRESULT DAdvise(const FORMATETC*, uint32_t, IAdviseSink*, uint32_t*) override { return E_NOTIMPL; }
    HRESULT DUnadvise(uint32_t) override { return E_NOTIMPL; }
    HRESULT EnumDAdvise(IUnknown**) override { return E_NOTIMPL; }
    HRESULT SetAdvise(uint32_t, uint32_t, IAdviseSink* given) override { return view = platform::Counted(given), S_OK; }

    platform::Counted<IOleClientSite> site;
    platform::Counted<IAdviseSink> sink, view;

protected:
    SIZE size_{2540, 1270};
};

template <bool is_control>
class EditedObject : public automation::Automated<EditedObject<is_control>, PadBase, IOleInPlaceObject,
                                                  IOleInPlaceActiveObject, IOleControl> {
public:
    static inline EditedObject* newest = nullptr;
    static inline int32_t count = 0;

    std::string text;
    std::vector<uint32_t> commands;   // from its menu
    int32_t clicks = 0;               // presses and releases
    bool refuses = false;             // to leave
    bool cannotSave = false;
    bool isUiActive = false, isPrinted = false;
    HWND window = 0;

    EditedObject() { newest = this, ++count; }
    static std::span<const automation::Member> members() { return {}; }
    virtual ~EditedObject() {
        if (newest == this) newest = nullptr;
        --count;
    }

    HRESULT QueryInterface(const GUID& id, void** out) override {
        if (!out) return E_INVALIDARG;
        *out = nullptr;
        if (id == IOleObject::id || id == IID_IUnknown) *out = static_cast<IOleObject*>(this);
        if (id == IDispatch::id) *out = static_cast<IDispatch*>(this);
        if (id == IPersistStorage::id) *out = static_cast<IPersistStorage*>(this);
        if (id == IDataObject::id && !is_control) *out = static_cast<IDataObject*>(this);
        if (id == IViewObject::id) *out = static_cast<IViewObject*>(this);
        if (id == IOleWindow::id || id == IOleInPlaceObject::id) *out = static_cast<IOleInPlaceObject*>(this);
        if (id == IOleInPlaceActiveObject::id) *out = static_cast<IOleInPlaceActiveObject*>(this);
        if (id == IOleControl::id && is_control) *out = static_cast<IOleControl*>(this);
        if (!*out) return E_NOINTERFACE;
        this->AddRef();
        return S_OK;
    }

    // Its program is gone: nobody has said that it leaves, and its menu went with it.
    void die() {
        const platform::Counted<IAdviseSink> told = this->sink;
        const platform::Counted<IOleObject> self(this);
        isUiActive = false;
        frame_ = {};
        place_ = {};
        DestroyWindow(std::exchange(window, 0));
        if (told) told->OnClose();
        DestroyMenu(std::exchange(menu_, 0));
        OleDestroyMenuDescriptor(std::exchange(descriptor_, 0));
    }

    HRESULT SetClientSite(IOleClientSite* given) override { return this->site = platform::Counted(given), S_OK; }
    HRESULT Close(uint32_t) override { return InPlaceDeactivate(); }
    HRESULT GetUserClassID(GUID* out) override { return *out = is_control ? knob_class : pad_class, S_OK; }
    HRESULT GetClassID(GUID* out) override { return GetUserClassID(out); }
    HRESULT GetMiscStatus(uint32_t, uint32_t* out) override {
        return *out = is_control ? OLEMISC_ACTIVATEWHENVISIBLE | OLEMISC_INSIDEOUT : 0, S_OK;
    }
    HRESULT IsDirty() override { return text.empty() ? S_FALSE : S_OK; }
    HRESULT Load(IStorage* storage) override {
        platform::Counted<IStream> stream;
        char read[100] = "";
        uint32_t got = 0;
        const HRESULT result = storage->OpenStream(u"Text", STGM_READ | STGM_SHARE_EXCLUSIVE, stream.out());
        if (result >= 0) stream->Read(read, sizeof read, &got);
        return text.assign(read, got), result;
    }
    HRESULT Save(IStorage* storage, int32_t) override {
        if (cannotSave) return STG_E_MEDIUMFULL;
        platform::Counted<IStream> stream;
        const HRESULT result =
            storage->CreateStream(u"Text", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
        return result < 0 ? result : stream->Write(text.data(), static_cast<uint32_t>(text.size()), nullptr);
    }
    HRESULT Draw(uint32_t, HDC context, const RECT* bounds) override {   // green when there is a text
        const HBRUSH brush = CreateSolidBrush(text.empty() ? 0x0000FF : 0x00FF00);
        FillRect(context, bounds, brush);
        DeleteObject(brush);
        isPrinted |= GetDeviceCaps(context, TECHNOLOGY) == DT_RASPRINTER;
        return S_OK;
    }

    HRESULT DoVerb(int32_t verb, const MSG*, IOleClientSite* given, int32_t, HWND, const RECT*) override {
        if (verb == OLEIVERB_HIDE) return InPlaceDeactivate();
        const auto place = platform::query<IOleInPlaceSite>(given);
        if (!place || place->CanInPlaceActivate() != S_OK) return E_FAIL;
        HWND around = 0;
        RECT position, visible;
        OLEINPLACEFRAMEINFO info;
        platform::Counted<IOleInPlaceUIWindow> document;
        if (!window) {
            EXPECT_EQ(place->OnInPlaceActivate(), S_OK);
            EXPECT_EQ(place->GetWindow(&around), S_OK);
            EXPECT_EQ(place->GetWindowContext(frame_.out(), document.out(), &position, &visible, &info), S_OK);
            const WNDCLASSA own{.name = "edited object", .procedure = procedure};
            RegisterClassA(&own);
            window = CreateWindowExA(0, "edited object", "", WS_CHILD | WS_VISIBLE, position.left, position.top,
                                     position.width(), position.height(), around, 0, nullptr, this);
        }
        if (verb == OLEIVERB_INPLACEACTIVATE || isUiActive) return S_OK;
        isUiActive = true;
        place_ = place;
        EXPECT_EQ(place->OnUIActivate(), S_OK);
        frame_->SetActiveObject(this, u"pad");
        if (!is_control) showMenu();
        SetFocus(window);
        return S_OK;
    }
    HRESULT UIDeactivate() override {
        if (!std::exchange(isUiActive, false)) return S_OK;
        if (menu_) {
            frame_->SetMenu(0, 0, 0);
            EXPECT_EQ(frame_->RemoveMenus(menu_), S_OK);
            DestroyMenu(std::exchange(menu_, 0));
            OleDestroyMenuDescriptor(std::exchange(descriptor_, 0));
        }
        frame_->SetActiveObject(nullptr, nullptr);
        return std::exchange(place_, {})->OnUIDeactivate(0);
    }
    HRESULT InPlaceDeactivate() override {
        if (refuses) return E_FAIL;
        const platform::Counted<IOleObject> self(this);
        UIDeactivate();
        if (!window) return S_OK;
        DestroyWindow(std::exchange(window, 0));
        frame_ = {};
        const auto place = platform::query<IOleInPlaceSite>(this->site.get());
        return place ? place->OnInPlaceDeactivate() : S_OK;
    }
    HRESULT SetObjectRects(const RECT* position, const RECT*) override {
        if (window) MoveWindow(window, position->left, position->top, position->width(), position->height(), 1);
        return S_OK;
    }
    HRESULT ReactivateAndUndo() override { return E_NOTIMPL; }
    HRESULT GetWindow(HWND* out) override { return *out = window, window ? S_OK : E_FAIL; }
    HRESULT ContextSensitiveHelp(int32_t) override { return E_NOTIMPL; }
    HRESULT TranslateAccelerator(const MSG* message) override {   // F2 is its own
        if (message->message != WM_KEYDOWN || message->word != 0x71) return S_FALSE;
        text += "<F2>";
        return S_OK;
    }
    HRESULT OnFrameWindowActivate(int32_t) override { return S_OK; }
    HRESULT OnDocWindowActivate(int32_t active) override {   // the menu is that of the active sheet
        if (menu_) frame_->SetMenu(active ? menu_ : 0, active ? descriptor_ : 0, active ? window : 0);
        return S_OK;
    }
    HRESULT ResizeBorder(const RECT*, IOleInPlaceUIWindow*, int32_t) override { return S_OK; }
    HRESULT EnableModeless(int32_t) override { return S_OK; }

    HRESULT GetControlInfo(CONTROLINFO*) override { return E_NOTIMPL; }
    HRESULT OnMnemonic(const MSG*) override { return S_OK; }
    HRESULT OnAmbientPropertyChange(DISPID) override { return S_OK; }
    HRESULT FreezeEvents(int32_t) override { return S_OK; }

private:
    void showMenu() {
        OLEMENUGROUPWIDTHS widths;
        menu_ = CreateMenu();
        EXPECT_EQ(frame_->InsertMenus(menu_, &widths), S_OK);
        const HMENU own = CreatePopupMenu();
        AppendMenuA(own, MF_STRING, 1, "&Wipe");
        InsertMenuA(menu_, static_cast<uint32_t>(widths.widths[0]), MF_BYPOSITION | MF_POPUP, own, "&Pad");
        widths.widths[1] = 1;
        descriptor_ = OleCreateMenuDescriptor(menu_, &widths);
        EXPECT_EQ(frame_->SetMenu(menu_, descriptor_, window), S_OK);
    }
    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        if (message == WM_CREATE)
            SetPropA(window, "Object",
                     nearAddress(static_cast<EditedObject*>(reinterpret_cast<CREATESTRUCTA*>(value)->creationData)));
        auto* const self = nearPointer<EditedObject>(GetPropA(window, "Object"));
        if (message == WM_CHAR && word >= ' ') {
            self->text += static_cast<char>(word);
            if (const auto seen = self->view) seen->OnViewChange(DVASPECT_CONTENT, -1);
            return 0;
        }
        if (message == WM_LBUTTONDOWN || message == WM_LBUTTONUP) ++self->clicks;
        if (message == WM_COMMAND) self->commands.push_back(static_cast<uint32_t>(word));
        return DefWindowProcA(window, message, word, value);
    }

    platform::Counted<IOleInPlaceFrame> frame_;
    platform::Counted<IOleInPlaceSite> place_;
    HMENU menu_ = 0;
    HOLEMENU descriptor_ = 0;
};
using Pad = EditedObject<false>;
using Knob = EditedObject<true>;

class Pads : public Notes {
protected:
    Pads() {
        registerClass<Pad>(pad_class, "Sample.Pad", &registrations_[0]);
        registerClass<Knob>(knob_class, "Sample.Knob", &registrations_[1]);
    }
    ~Pads() override {
        for (const uint32_t registration : registrations_) CoRevokeClassObject(registration);
        EXPECT_EQ(Pad::count + Knob::count, 0);
    }

private:
    template <class Object>
    static void registerClass(const GUID& id, const char* name, uint32_t* registration) {
        enter(std::string(name) + "\\CLSID", platform::idText(id));
        enter("CLSID\\" + platform::idText(id), name);
        enter("CLSID\\" + platform::idText(id) + "\\ProgID", name);
        enter("CLSID\\" + platform::idText(id) + "\\Insertable", "");
        platform::Counted<IUnknown> factory;
        automation::giveFactory<Object>(IID_IUnknown, reinterpret_cast<void**>(factory.out()));
        EXPECT_EQ(CoRegisterClassObject(id, factory.get(), registration), S_OK);
    }

    uint32_t registrations_[2] = {};
};
