// Controls for windows of applications, written in C++.
//
// A control is a table of its members, as any class that scripts drive, with a table of its events and a window procedure. All that an
// embedded object must answer besides stands here:
//
//     class Light final : public automation::Control<Light> {
//     public:
//         static constexpr automation::ClassDescription about = {
//             "Shop.Light", "A light that people switch", {0x52D5F0E1, …}, automation::usual_control};
//         static constexpr automation::Event<bool> switched{"Switched", {"isOn"}};
//
//         bool isOn() const { return isOn_; }
//         void setOn(bool isOn) { change("On", [&] { isOn_ = isOn; }); }
//
//         void draw(HDC context, const RECT& place) override { … }
//         intptr_t receive(uint32_t message, uintptr_t word, intptr_t value) override {
//             if (message != WM_LBUTTONDOWN) return Control::receive(message, word, value);
//             setOn(!isOn_);
//             fire(switched, isOn_);
//             return 0;
//         }
//
//         static std::span<const automation::Member> members() { … automation::property<&Light::isOn, &Light::setOn>("On") … }
//         static std::span<const automation::EventDescription> events() { … switched … }
//     };
//     KZ_CLASSES(Light)
//
// Properties that can be read and set are stored with the window. Whatever tells the outside something (`change`, `fire`, calls of the
// site) may run scripts, and these may close the window: the control lives on until its function has returned, but its window may be gone.
//
// Each operation of an interface may be overridden, and `Others` are further interfaces.

#pragma once

#include <algorithm>

#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "toolkit/window.h"
#include "velmorandine/embedding.h"
#include "velmorandine/type_descriptions.h"

namespace automation {

// It has a window as long as it is seen, and knows the window around it before it reads its properties.
inline constexpr uint32_t usual_control = OLEMISC_RECOMPOSEONRESIZE | OLEMISC_CANTLINKINSIDE | OLEMISC_INSIDEOUT |
                                          OLEMISC_ACTIVATEWHENVISIBLE | OLEMISC_SETCLIENTSITEFIRST;

// One whose parameter is a reference (`bool&`) takes an answer.
template <class... Parameters>
struct Event {
    const char* name;
    const char* parameterNames[sizeof...(Parameters) + 1] = {};
    DISPID id = 0;   // of events that all know, such as DISPID_ERROREVENT

    constexpr operator EventDescription() const {
        return {name, parameterNames, &SignatureOf<void, Parameters...>::signature, id};
    }
};

// Those who listen. They may come and go while they are told.
template <class Sink>
class Sinks {
public:
    HRESULT add(IUnknown* sink, uint32_t* connection) {
        if (!sink || !connection) return E_POINTER;
        Counted<Sink> found = query<Sink>(sink);
        if (!found) return E_NOINTERFACE;
        all_.push_back({++last_, std::move(found)});
        *connection = last_;
        return S_OK;
    }
    HRESULT remove(uint32_t connection) {
        const auto found = std::ranges::find(all_, connection, &One::connection);
        if (found == all_.end()) return CONNECT_E_NOCONNECTION;
        const Counted<Sink> left = std::move(found->sink);
        all_.erase(found);
        return S_OK;
    }
    template <class Work>
    void tell(Work work) const {
        const std::vector<One> told = all_;
        for (const One& one : told) work(*one.sink.operator->());
    }

private:
    struct One {
        uint32_t connection;
        Counted<Sink> sink;
    };
    std::vector<One> all_;
    uint32_t last_ = 0;
};

template <class Sink>
class ConnectionPoint final : public CountedObject<ConnectionPoint<Sink>, IConnectionPoint> {
public:
    Sinks<Sink> sinks;
    HRESULT Advise(IUnknown* sink, uint32_t* connection) override { return sinks.add(sink, connection); }
    HRESULT Unadvise(uint32_t connection) override { return sinks.remove(connection); }
};

template <class Self, class... Others>
class Control : public Automated<Self, IOleObject, IOleControl, IViewObject, IPersistStorage, IOleInPlaceObject,
                                 IOleInPlaceActiveObject, IConnectionPointContainer, IProvideClassInfo, Others...> {
public:
    static constexpr bool is_control = true;

    // What it looks like: in its window, on paper, and while somebody designs the window around it.
    virtual void draw(HDC, const RECT&) {}
    // The messages of its window. Those that it doesn't know go on to `Control::receive`.
    virtual intptr_t receive(uint32_t message, uintptr_t word, intptr_t value);
    // Font, colours or language have changed; it is drawn anew in any case.
    virtual void surroundingsChanged() {}

    Control() {
        *properties_.out() = new ConnectionPoint<IPropertyNotifySink>;
        *events_.out() = new ConnectionPoint<IDispatch>;
    }
    virtual ~Control() {
        if (window_) DestroyWindow(window_);
    }

protected:
    HWND window() const { return window_; }   // 0 while it has none
    IOleClientSite* site() const { return site_.get(); }
    IOleInPlaceFrame* frame() const { return frame_.get(); }            // of the application, while it is in place
    IOleInPlaceUIWindow* document() const { return document_.get(); }   // the one around it, likewise

    // Changes a property, unless a script refuses that, and tells all who watch it.
    template <class Work>
    bool change(const char* property, Work work) {
        const Counted<IDispatch> held(this);
        const DISPID id = idOfMember(property);
        bool isAllowed = true;
        properties_->sinks.tell([&](IPropertyNotifySink& sink) { isAllowed &= sink.OnRequestEdit(id) != S_FALSE; });
        if (!isAllowed) return false;
        work();
        isDirty_ = true;
        properties_->sinks.tell([&](IPropertyNotifySink& sink) { sink.OnChanged(id); });
        repaint();
        return true;
    }
    template <class... Parameters>
    void fire(const Event<Parameters...>& event, std::type_identity_t<Parameters>... values);
    void repaint() {
        if (window_)
            InvalidateRect(window_, nullptr, 0);
        else if (const Counted<IAdviseSink> view = view_)
            view->OnViewChange(DVASPECT_CONTENT, -1);
    }

    // ---- the window around it

    template <class Type>
    Type surrounding(DISPID property, Type otherwise) const {
        const auto around = query<IDispatch>(site_.get());
        DISPPARAMS none = {};
        Value value;
        const bool isTold = around && around->Invoke(property, IID_NULL, LOCALE_USER_DEFAULT, DISPATCH_PROPERTYGET,
                                                     &none, &value, nullptr, nullptr) >= 0;
        return isTold && !value.isNothing() ? value.template as<Type>() : otherwise;
    }
    bool isDesigned() const { return !surrounding(DISPID_AMBIENT_USERMODE, true); }
    LCID language() const { return surrounding(DISPID_AMBIENT_LOCALEID, LOCALE_USER_DEFAULT); }
    COLORREF textColor() const { return colorAround(DISPID_AMBIENT_FORECOLOR, COLOR_WINDOWTEXT); }
    COLORREF backColor() const { return colorAround(DISPID_AMBIENT_BACKCOLOR, COLOR_WINDOW); }
    HFONT font() const {   // belongs to that window
        for (HWND around = windowAround(); around; around = GetParent(around))
            if (const intptr_t font = SendMessageA(around, WM_GETFONT, 0, 0)) return static_cast<HFONT>(font);
        return platform::messageFont();
    }

public:
    HRESULT QueryInterface(const GUID& id, void** out) override {
        return Base::QueryInterface(id == IOleWindow::id ? IOleInPlaceObject::id : id, out);
    }

    // ---- IDispatch, IProvideClassInfo

    HRESULT GetTypeInfoCount(uint32_t* out) override { return out ? *out = 1, S_OK : E_POINTER; }
    HRESULT GetTypeInfo(uint32_t, LCID, ITypeInfo** out) override { return giveType(membersIdOf(Self::about.id), out); }
    HRESULT GetClassInfo(ITypeInfo** out) override { return giveType(Self::about.id, out); }

    // ---- IConnectionPointContainer

    HRESULT FindConnectionPoint(const GUID& interface, IConnectionPoint** out) override {
        if (!out) return E_POINTER;
        Counted<IConnectionPoint> found;
        if (interface == IPropertyNotifySink::id) found = Counted<IConnectionPoint>(properties_.get());
        if (interface == eventsIdOf(Self::about.id)) found = Counted<IConnectionPoint>(events_.get());
        *out = found.detach();
        return *out ? S_OK : CONNECT_E_NOCONNECTION;
    }

    // ---- IOleObject

    HRESULT SetClientSite(IOleClientSite* site) override {
        if (!site) InPlaceDeactivate();
        site_ = Counted(site);
        return S_OK;
    }
    HRESULT GetClientSite(IOleClientSite** out) override {
        return out ? *out = Counted(site_).detach(), S_OK : E_POINTER;
    }
    HRESULT SetHostNames(const char16_t*, const char16_t*) override { return S_OK; }
    HRESULT Close(uint32_t save) override {
        const Counted<IDispatch> held(this);
        if (const Counted<IOleClientSite> site = site_; site && isDirty_ && save != OLECLOSE_NOSAVE) site->SaveObject();
        const HRESULT result = InPlaceDeactivate();
        sinks_.tell([](IAdviseSink& sink) { sink.OnClose(); });
        return result;
    }
    HRESULT DoVerb(int32_t verb, const MSG* message, IOleClientSite* site, int32_t index, HWND window,
                   const RECT* rectangle) override;
    HRESULT GetVerb(uint32_t, OLEVERB*) override { return OLEOBJ_E_NOVERBS; }
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT GetUserClassID(GUID* out) override { return out ? *out = Self::about.id, S_OK : E_POINTER; }
    HRESULT GetUserType(uint32_t, BSTR* out) override {
        if (!out) return E_POINTER;
        *out = SysAllocStringUtf8(Self::about.title);
        return *out ? S_OK : E_OUTOFMEMORY;
    }
    HRESULT SetExtent(uint32_t, const SIZE* size) override { return size ? extent_ = *size, S_OK : E_POINTER; }
    HRESULT GetExtent(uint32_t, SIZE* out) override { return out ? *out = extent_, S_OK : E_POINTER; }
    HRESULT Advise(IAdviseSink* sink, uint32_t* connection) override { return sinks_.add(sink, connection); }
    HRESULT Unadvise(uint32_t connection) override { return sinks_.remove(connection); }
    HRESULT GetMiscStatus(uint32_t, uint32_t* out) override {
        return out ? *out = Self::about.status, S_OK : E_POINTER;
    }

    // ---- IOleControl

    HRESULT GetControlInfo(CONTROLINFO* out) override { return out ? *out = {}, S_OK : E_POINTER; }
    HRESULT OnMnemonic(const MSG*) override { return window_ ? SetFocus(window_), S_OK : S_FALSE; }
    HRESULT OnAmbientPropertyChange(DISPID) override {
        const Counted<IDispatch> held(this);
        surroundingsChanged();
        repaint();
        return S_OK;
    }
    HRESULT FreezeEvents(int32_t freeze) override {
        freezes_ += freeze ? 1 : freezes_ ? -1 : 0;
        return S_OK;
    }

    // ---- IViewObject

    HRESULT Draw(uint32_t aspect, HDC context, const RECT* bounds) override {
        if (!bounds) return E_POINTER;
        if (aspect != DVASPECT_CONTENT) return DV_E_FORMATETC;
        draw(context, *bounds);
        return S_OK;
    }
    HRESULT SetAdvise(uint32_t, uint32_t, IAdviseSink* sink) override { return view_ = Counted(sink), S_OK; }

    // ---- IPersistStorage: the properties, each as its name and its value, as texts that end with a NUL

    HRESULT GetClassID(GUID* out) override { return GetUserClassID(out); }
    HRESULT IsDirty() override { return isDirty_ ? S_OK : S_FALSE; }
    HRESULT InitNew(IStorage*) override { return S_OK; }
    HRESULT Load(IStorage* storage) override;
    HRESULT Save(IStorage* storage, int32_t sameAsLoad) override;
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }

    // ---- IOleInPlaceObject, IOleInPlaceActiveObject

    HRESULT GetWindow(HWND* out) override { return out ? *out = window_, window_ ? S_OK : E_FAIL : E_POINTER; }
    HRESULT ContextSensitiveHelp(int32_t) override { return E_NOTIMPL; }
    HRESULT InPlaceDeactivate() override;
    HRESULT UIDeactivate() override;
    HRESULT SetObjectRects(const RECT* position, const RECT*) override {   // the window around it clips
        if (!position) return E_POINTER;
        if (window_) MoveWindow(window_, position->left, position->top, position->width(), position->height(), 1);
        return S_OK;
    }
    HRESULT ReactivateAndUndo() override { return E_NOTIMPL; }
    HRESULT TranslateAccelerator(const MSG*) override { return S_FALSE; }   // all keys come as messages
    HRESULT OnFrameWindowActivate(int32_t) override { return S_OK; }
    HRESULT OnDocWindowActivate(int32_t) override { return S_OK; }
    HRESULT ResizeBorder(const RECT*, IOleInPlaceUIWindow*, int32_t) override { return S_OK; }
    HRESULT EnableModeless(int32_t) override { return S_OK; }

private:
    using Base = Automated<Self, IOleObject, IOleControl, IViewObject, IPersistStorage, IOleInPlaceObject,
                           IOleInPlaceActiveObject, IConnectionPointContainer, IProvideClassInfo, Others...>;

    static HRESULT giveType(const GUID& id, ITypeInfo** out) {
        if (!out) return E_POINTER;
        *out = nullptr;
        static ITypeLib* const all = [] {   // as long as the module, which stays loaded
            ITypeLib* made = nullptr;
            Module<Self>::giveTypes(&made);
            return made;
        }();
        return all ? all->GetTypeInfoOfGuid(id, out) : E_OUTOFMEMORY;
    }
    static DISPID idOfMember(const char* name) {
        const std::span<const Member> all = Self::members();
        for (size_t i = 0; i < all.size(); ++i)
            if (std::strcmp(all[i].name, name) == 0) return idOf(all, i);
        return DISPID_UNKNOWN;
    }
    static bool isStored(const Member& member) {
        return member.get && member.put && member.signature && !member.signature->count;
    }

    HWND windowAround() const {
        HWND around = window_ ? GetParent(window_) : 0;
        if (const auto place = query<IOleInPlaceSite>(site_.get()); place && !around) place->GetWindow(&around);
        return around;
    }
    COLORREF colorAround(DISPID property, int32_t otherwise) const {
        return surrounding(property, static_cast<COLORREF>(GetSysColor(otherwise)));
    }

    HRESULT activate();
    void uiActivate();
    // The window knows it by two of its extra words, which have 32 bits each.
    static void keep(HWND window, const void* self) {
        const auto address = reinterpret_cast<uintptr_t>(self);
        SetWindowLongA(window, 0, static_cast<int32_t>(address));
        SetWindowLongA(window, 4, static_cast<int32_t>(address >> 32));
    }
    static Self* kept(HWND window) {
        const auto word = [&](int32_t offset) {
            return static_cast<uintptr_t>(static_cast<uint32_t>(GetWindowLongA(window, offset)));
        };
        return reinterpret_cast<Self*>(word(0) | word(4) << 32);
    }
    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value);

    Counted<IOleClientSite> site_;
    Counted<IOleInPlaceFrame> frame_;
    Counted<IOleInPlaceUIWindow> document_;
    Counted<IAdviseSink> view_;
    Counted<ConnectionPoint<IPropertyNotifySink>> properties_;
    Counted<ConnectionPoint<IDispatch>> events_;
    Sinks<IAdviseSink> sinks_;
    HWND window_ = 0;
    SIZE extent_{5080, 3810};   // 2 by 1.5 inches
    int32_t freezes_ = 0;
    bool isDirty_ = false, isInPlace_ = false, isUiActive_ = false;
};

// ---- events

template <class Self, class... Others>
template <class... Parameters>
void Control<Self, Others...>::fire(const Event<Parameters...>& event, std::type_identity_t<Parameters>... values) {
    if (freezes_) return;
    const Counted<IDispatch> held(this);
    const std::span<const EventDescription> all = eventsOf<Self>();
    size_t index = 0;
    while (index < all.size() && std::strcmp(all[index].name, event.name) != 0) ++index;
    if (index == all.size()) throw std::logic_error(std::string(event.name) + " is missing in the list of events.");

    constexpr size_t count = sizeof...(Parameters);
    Value given[count + 1] = {Value(values)...};
    constexpr bool areVariables[] = {is_variable<Parameters>..., false};
    VARIANT arguments[count + 1] = {};   // the last one first
    for (size_t i = 0; i < count; ++i) {
        VARIANT& argument = arguments[count - 1 - i];
        argument = given[i];
        if (!areVariables[i]) continue;
        argument.type = VT_BYREF | VT_VARIANT;
        argument.variant = &given[i];
    }
    events_->sinks.tell([&](IDispatch& sink) {
        DISPPARAMS parameters = {arguments, nullptr, count, 0};
        sink.Invoke(idOf(all, index), IID_NULL, LOCALE_USER_DEFAULT, DISPATCH_METHOD, &parameters, nullptr, nullptr,
                    nullptr);
    });
    const Value* answer = given;
    const auto take = [&]<class Type>(std::type_identity_t<Type>& value) {
        if constexpr (is_variable<Type>)
            if (!answer->isNothing()) value = answer->template as<std::remove_reference_t<Type>>();
        ++answer;
    };
    (take.template operator()<Parameters>(values), ...);
    (void)take;
}

// ---- in place

template <class Self, class... Others>
HRESULT Control<Self, Others...>::DoVerb(int32_t verb, const MSG*, IOleClientSite*, int32_t, HWND, const RECT*) {
    const Counted<IDispatch> held(this);
    switch (verb) {
    case OLEIVERB_DISCARDUNDOSTATE: return S_OK;
    case OLEIVERB_PROPERTIES: return E_NOTIMPL;   // the window around it shows the pages, if there are any
    case OLEIVERB_HIDE:
        UIDeactivate();
        if (window_) ShowWindow(window_, SW_HIDE);
        return S_OK;
    default: break;
    }
    const HRESULT result = activate();
    if (result >= 0 && verb != OLEIVERB_INPLACEACTIVATE && verb != OLEIVERB_SHOW) uiActivate();
    return result >= 0 && verb > OLEIVERB_PRIMARY ? OLEOBJ_S_INVALIDVERB : result;
}

template <class Self, class... Others>
HRESULT Control<Self, Others...>::activate() {
    if (window_) return ShowWindow(window_, SW_SHOWNA), S_OK;
    if (Self::about.status & OLEMISC_INVISIBLEATRUNTIME) return S_OK;
    const auto place = query<IOleInPlaceSite>(site_.get());
    if (!place || place->CanInPlaceActivate() != S_OK || place->OnInPlaceActivate() < 0) return E_FAIL;
    isInPlace_ = true;

    static constexpr WNDCLASSA windowClass = {
        .name = Self::about.name, .procedure = procedure, .extraBytes = sizeof(void*), .style = CS_DBLCLKS};
    static const int32_t isRegistered = RegisterClassA(&windowClass);
    HWND around = 0;
    RECT position, visible;
    OLEINPLACEFRAMEINFO info;
    if (isRegistered && place->GetWindow(&around) >= 0 &&
        place->GetWindowContext(frame_.out(), document_.out(), &position, &visible, &info) >= 0)
        window_ = CreateWindowExA(0, windowClass.name, "", WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS | WS_CLIPCHILDREN,
                                  position.left, position.top, position.width(), position.height(), around, 0, nullptr,
                                  static_cast<Self*>(this));
    if (window_) return S_OK;
    InPlaceDeactivate();
    return E_FAIL;
}

// From now on it is asked first about keys, and may have tools at the borders.
template <class Self, class... Others>
void Control<Self, Others...>::uiActivate() {
    if (!window_) return;
    const HWND focus = GetFocus();
    if (focus != window_ && !IsChild(window_, focus)) SetFocus(window_);   // comes back here
    if (!window_ || std::exchange(isUiActive_, true)) return;
    if (const auto place = query<IOleInPlaceSite>(site_.get())) place->OnUIActivate();
    const BSTR name = SysAllocStringUtf8(Self::about.title);
    if (const auto frame = frame_) frame->SetActiveObject(this, name);
    if (const auto document = document_) document->SetActiveObject(this, name);
    SysFreeString(name);
    if (const auto frame = frame_) frame->SetBorderSpace(nullptr);
}

template <class Self, class... Others>
HRESULT Control<Self, Others...>::UIDeactivate() {
    if (!std::exchange(isUiActive_, false)) return S_OK;
    const Counted<IDispatch> held(this);
    if (const auto frame = frame_) frame->SetActiveObject(nullptr, nullptr);
    if (const auto document = document_) document->SetActiveObject(nullptr, nullptr);
    if (const auto place = query<IOleInPlaceSite>(site_.get())) place->OnUIDeactivate(0);
    return S_OK;
}

template <class Self, class... Others>
HRESULT Control<Self, Others...>::InPlaceDeactivate() {
    const Counted<IDispatch> held(this);
    UIDeactivate();
    if (!std::exchange(isInPlace_, false)) return S_OK;
    if (window_) DestroyWindow(window_);
    frame_ = {};
    document_ = {};
    if (const auto place = query<IOleInPlaceSite>(site_.get())) place->OnInPlaceDeactivate();
    return S_OK;
}

template <class Self, class... Others>
intptr_t Control<Self, Others...>::procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
    if (message == WM_NCCREATE) keep(window, reinterpret_cast<const CREATESTRUCTA*>(value)->creationData);
    Self* const self = kept(window);
    if (!self) return DefWindowProcA(window, message, word, value);
    const Counted<IDispatch> held(self);
    Control& control = *self;
    if (message == WM_NCCREATE) control.window_ = window;
    try {
        if (message == WM_LBUTTONDOWN || message == WM_SETFOCUS) control.uiActivate();
        if (control.window_) return control.receive(message, word, value);
    } catch (const std::exception&) {   // there is nobody to tell
    }
    return 0;
}

template <class Self, class... Others>
intptr_t Control<Self, Others...>::receive(uint32_t message, uintptr_t word, intptr_t value) {
    const HWND window = window_;
    if (message == WM_ERASEBKGND) return 1;   // `draw` does all
    if (message == WM_NCDESTROY) {
        window_ = 0;
        keep(window, nullptr);
        InPlaceDeactivate();   // also when somebody else has closed it
    }
    if (message != WM_PAINT) return DefWindowProcA(window, message, word, value);
    PAINTSTRUCT paint;
    RECT place;
    const HDC context = BeginPaint(window, &paint);
    GetClientRect(window, &place);
    draw(context, place);
    EndPaint(window, &paint);
    return 0;
}

// ---- kept with the window

inline constexpr const char16_t* properties_stream = u"Properties";

template <class Self, class... Others>
HRESULT Control<Self, Others...>::Save(IStorage* storage, int32_t) {
    if (!storage) return E_POINTER;
    std::string text;
    for (const Member& member : Self::members()) {
        if (!isStored(member)) continue;
        Value value;
        DISPPARAMS none = {};
        Call call = {static_cast<Self*>(this), &none, &value};
        try {
            member.get(call);
            if (!value.isNothing()) text += member.name + std::string(1, 0) + value.as<std::string>().c_str() + '\0';
        } catch (const std::exception&) {   // this one has no form as text
        }
    }
    Counted<IStream> stream;
    const HRESULT made =
        storage->CreateStream(properties_stream, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
    const HRESULT result = made < 0 ? made : stream->Write(text.data(), static_cast<uint32_t>(text.size()), nullptr);
    if (result >= 0) isDirty_ = false;
    return result;
}

template <class Self, class... Others>
HRESULT Control<Self, Others...>::Load(IStorage* storage) {
    if (!storage) return E_POINTER;
    Counted<IStream> stream;
    const HRESULT opened = storage->OpenStream(properties_stream, STGM_READ | STGM_SHARE_EXCLUSIVE, stream.out());
    if (opened < 0) return opened;
    std::string text;
    char part[4096];
    for (uint32_t count = 1; count; text.append(part, count))
        if (const HRESULT result = stream->Read(part, sizeof part, &count); result < 0) return result;

    for (size_t place = 0; place < text.size();) {
        const size_t nameEnd = text.find('\0', place), end = text.find('\0', nameEnd + 1);
        if (nameEnd == text.npos || end == text.npos) return E_FAIL;
        const std::string name = text.substr(place, nameEnd - place);
        const std::string content = text.substr(nameEnd + 1, end - nameEnd - 1);
        place = end + 1;
        for (const Member& member : Self::members()) {
            if (name != member.name || !isStored(member)) continue;
            Value value(content);
            DISPPARAMS given = {&value, nullptr, 1, 0};
            Call call = {static_cast<Self*>(this), &given, nullptr};
            try {
                member.put(call);
            } catch (const std::exception&) {   // it no longer takes such a value
            }
        }
    }
    isDirty_ = false;
    return S_OK;
}

}   // namespace automation
