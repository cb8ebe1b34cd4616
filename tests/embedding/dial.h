// A control of another maker, as small as one can be: a number between 0 and 100, which tells of its changes. Class "Sample.Dial".

#pragma once

#include "platform/type_library.h"
#include "sample_object.h"

// Supplies a small working control for tests of containers: one number as a property, two
// connection points, a type library built in memory and a stream that keeps the number. A change
// goes through `setValue`, which asks the listener for properties first and tells it afterwards,
// while a test raises events itself through `fire`. The identifiers here tie the parts together,
// since the type library, the class information and the search for connection points must agree on
// them. Many of the remaining methods just report success, and what a container did can be seen in
// public members.
inline constexpr GUID dial_class = {0x5A3D1F00, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 9}};
inline constexpr GUID dial_functions = {0x5A3D1F00, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 10}};
inline constexpr GUID dial_events = {0x5A3D1F00, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 11}};

// A container creates it by class, so a test gets at the object through `newest` and then reads
// `site` and `ambientChanges` or calls `fire`.
class Dial final : public automation::Automated<Dial, IOleObject, IPersistStorage, IViewObject, IOleControl,
                                                IConnectionPointContainer, IProvideClassInfo> {
    // Keeps one sink.
    template <class Interface>
    class Point final : public platform::CountedObject<Point<Interface>, IConnectionPoint> {
    public:
        // A second listener replaces the first. The connection number is 1 even when the given
        // object lacks the interface, and in that case the earlier listener is gone too.
        HRESULT Advise(IUnknown* given, uint32_t* connection) override {
            sink = platform::query<Interface>(given);
            return *connection = 1, sink ? S_OK : E_NOINTERFACE;
        }
        // The number isn't looked at, as there is just one listener to drop.
        HRESULT Unadvise(uint32_t) override { return sink = {}, S_OK; }
        platform::Counted<Interface> sink;
    };

public:
    // Holds no reference. It's null before the first Dial and after the latest one has gone.
    static inline Dial* newest = nullptr;
    static inline int32_t count = 0;

    Dial() {
        newest = this, ++count;
        *events_.out() = new Point<IDispatch>;
        *properties_.out() = new Point<IPropertyNotifySink>;
        openTypeLibrary(description(), library_.out());
    }
    ~Dial() {
        // An older Dial doesn't move up: after making A and B and destroying B, `newest` is null
        // while `count` is 1.
        if (newest == this) newest = nullptr;
        --count;
    }

    int32_t value() { return value_; }
    void setValue(int32_t value) {
        // Only S_FALSE is a refusal; any other answer, an error included, lets the change through.
        // The local copy of the sink keeps the listener alive if it disconnects during the call.
        if (const auto sink = properties_->sink; sink && sink->OnRequestEdit(DISPID_VALUE) == S_FALSE) return;
        value_ = value;
        // The sink is fetched again because the listener may have left or been replaced during
        // OnRequestEdit. It's told even if the number is the same as before.
        if (const auto sink = properties_->sink) sink->OnChanged(DISPID_VALUE);
    }
    static std::span<const automation::Member> members() {
        // Static, because the returned span only points to the table.
        static constexpr automation::Member all[] = {automation::property<&Dial::value, &Dial::setValue>("Value")};
        return all;
    }
    // The arguments stand last first. What the script answers is in `result`.
    HRESULT fire(DISPID event, std::span<VARIANT> arguments = {}, VARIANT* result = nullptr) {
        // For "Turned" the span holds the text first and the value second. No argument is named.
        DISPPARAMS given = {arguments.data(), nullptr, static_cast<uint32_t>(arguments.size()), 0};
        EXCEPINFO error = {};
        // This copy keeps the listener alive when a handler disconnects it in the middle of the
        // event.
        const auto sink = events_->sink;
        // With nobody connected the answer is E_UNEXPECTED and `result` stays untouched.
        const HRESULT answer = !sink ? E_UNEXPECTED
                                     : sink->Invoke(event, IID_NULL, LOCALE_USER_DEFAULT, DISPATCH_METHOD, &given,
                                                    result, &error, nullptr);
        // Whoever calls Invoke owns these strings. They start as null, which SysFreeString
        // accepts, so this also holds when no error was filled in.
        for (const BSTR text : {error.source, error.description, error.helpFile}) SysFreeString(text);
        return answer;
    }
    platform::Counted<IOleClientSite> site;
    // In order of arrival, with repeats kept.
    std::vector<DISPID> ambientChanges;

    static platform::TypeLibrary description() {
        using Library = platform::TypeLibrary;
        const auto named = [](const char* name) {
            Library::Notes notes;
            notes.name = name;
            return notes;
        };
        // A wrapper of VT_PTR makes the parameter a pointer to `type`.
        const auto parameter = [](const char* name, VARTYPE type, VARTYPE wrapper = VT_EMPTY) {
            return Library::Element{name, type, "", wrapper, PARAMFLAG_FIN};
        };
        Library library;
        library.notes = named("Samples");
        Library::Type functions, events, itself;
        functions.notes = named("DDial"), functions.id = dial_functions;
        // The 0 stands where the events have DISPATCH_METHOD: Value is described as a property,
        // with DISPID_VALUE, the same number that `setValue` reports to its listener.
        functions.members = {{named("Value"), DISPID_VALUE, 0, false, parameter("", VT_I4), {}, 0}};
        events.notes = named("DDialEvents"), events.id = dial_events;
        // The numbers 1 to 4 are what `fire` expects as its event. "Ask" passes a pointer to its
        // number, so a handler can change it for the caller.
        events.members = {
            {named("Click"), 1, DISPATCH_METHOD, false, {}, {}, 0},
            {named("Turned"),
             2,
             DISPATCH_METHOD,
             false,
             {},
             {parameter("value", VT_I4), parameter("text", VT_BSTR)},
             0},
            {named("Ask"), 3, DISPATCH_METHOD, false, {}, {parameter("value", VT_I4, VT_PTR)}, 0},
            {named("Unheard"), 4, DISPATCH_METHOD, false, {}, {}, 0},
        };
        itself.notes = named("Dial"), itself.id = dial_class, itself.kind = TKIND_COCLASS;
        // The class refers to the two interfaces by name, so these must match the names given
        // above. IMPLTYPEFLAG_FSOURCE marks the events as calls that Dial makes rather than
        // answers.
        itself.implemented = {{"DDial", IMPLTYPEFLAG_FDEFAULT},
                              {"DDialEvents", IMPLTYPEFLAG_FDEFAULT | IMPLTYPEFLAG_FSOURCE}};
        library.types = {functions, events, itself};
        return library;
    }

    HRESULT GetTypeInfo(uint32_t, LCID, ITypeInfo** out) override {
        return library_->GetTypeInfoOfGuid(dial_functions, out);
    }
    HRESULT GetClassInfo(ITypeInfo** out) override { return library_->GetTypeInfoOfGuid(dial_class, out); }
    // The new reference from `query` is handed to the caller by `detach`. For an unknown interface
    // `*out` is null, which also decides the result.
    HRESULT FindConnectionPoint(const GUID& interface, IConnectionPoint** out) override {
        *out = interface == dial_events               ? platform::query<IConnectionPoint>(events_.get()).detach()
               : interface == IPropertyNotifySink::id ? platform::query<IConnectionPoint>(properties_.get()).detach()
                                                      : nullptr;
        return *out ? S_OK : CONNECT_E_NOCONNECTION;
    }

    // Says that the control uses Return itself, so a container shouldn't press its default button
    // for it.
    HRESULT GetControlInfo(CONTROLINFO* out) override { return out->flags = CTRLINFO_EATS_RETURN, S_OK; }
    HRESULT OnMnemonic(const MSG*) override { return S_OK; }
    HRESULT OnAmbientPropertyChange(DISPID property) override { return ambientChanges.push_back(property), S_OK; }
    HRESULT FreezeEvents(int32_t) override { return S_OK; }

    HRESULT SetClientSite(IOleClientSite* given) override { return site = platform::Counted(given), S_OK; }
    // A copy is detached so that the caller gets a reference of its own; detaching `site` itself
    // would empty it.
    HRESULT GetClientSite(IOleClientSite** out) override { return *out = platform::Counted(site).detach(), S_OK; }
    HRESULT SetHostNames(const char16_t*, const char16_t*) override { return S_OK; }
    HRESULT Close(uint32_t) override { return S_OK; }
    HRESULT DoVerb(int32_t, const MSG*, IOleClientSite*, int32_t, HWND, const RECT*) override { return S_OK; }
    HRESULT GetVerb(uint32_t, OLEVERB*) override { return OLEOBJ_E_NOVERBS; }
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT GetUserClassID(GUID* out) override { return *out = dial_class, S_OK; }
    HRESULT GetUserType(uint32_t, BSTR* out) override { return *out = SysAllocString(u"Dial"), S_OK; }
    // One size serves all aspects, and GetExtent gives it back unchanged.
    HRESULT SetExtent(uint32_t, const SIZE* size) override { return size_ = *size, S_OK; }
    HRESULT GetExtent(uint32_t, SIZE* out) override { return *out = size_, S_OK; }
    HRESULT Advise(IAdviseSink*, uint32_t* connection) override { return *connection = 1, S_OK; }
    HRESULT Unadvise(uint32_t) override { return S_OK; }
    HRESULT GetMiscStatus(uint32_t, uint32_t* out) override { return *out = OLEMISC_ACTSLIKEBUTTON, S_OK; }

    HRESULT GetClassID(GUID* out) override { return *out = dial_class, S_OK; }
    // S_OK means changed, so a container that asks first will save every time.
    HRESULT IsDirty() override { return S_OK; }
    HRESULT InitNew(IStorage*) override { return S_OK; }
    // Writes straight to `value_`, so no listener is asked or told. If the stream can't be opened,
    // the number stays as it was.
    HRESULT Load(IStorage* storage) override {
        platform::Counted<IStream> stream;
        const HRESULT result = storage->OpenStream(u"Value", STGM_READ | STGM_SHARE_EXCLUSIVE, stream.out());
        return result < 0 ? result : stream->Read(&value_, sizeof value_, nullptr);
    }
    // STGM_CREATE replaces a stream left by an earlier save. The name and the four raw bytes must
    // stay in step with Load.
    HRESULT Save(IStorage* storage, int32_t) override {
        platform::Counted<IStream> stream;
        const HRESULT result =
            storage->CreateStream(u"Value", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
        return result < 0 ? result : stream->Write(&value_, sizeof value_, nullptr);
    }
    HRESULT SaveCompleted(IStorage*) override { return S_OK; }
    HRESULT HandsOffStorage() override { return S_OK; }

    HRESULT Draw(uint32_t, HDC, const RECT*) override { return S_OK; }
    HRESULT SetAdvise(uint32_t, uint32_t, IAdviseSink*) override { return S_OK; }

private:
    int32_t value_ = 0;
    // In hundredths of a millimetre, the unit of GetExtent: 2540 is 25.4 mm, or one inch.
    SIZE size_{2540, 2540};
    // Both points are made in the constructor and stay, so they can be used without a check; only
    // the sink inside may be empty.
    platform::Counted<Point<IDispatch>> events_;
    platform::Counted<Point<IPropertyNotifySink>> properties_;
    platform::Counted<ITypeLib> library_;
};
