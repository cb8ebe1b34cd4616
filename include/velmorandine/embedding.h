// Embedding: documents and controls of one program within the windows of another.
//
// A window gives an object a place, a site, and each side calls the other by the interfaces here. The object keeps itself in a storage
// of the window, draws itself for it, and may be used in place, with menus and tools of its own. A control (ActiveX) has properties
// and events besides, as any object of automation.h. Whoever writes one takes what controls.h makes of this.
//
// The rules of automation.h hold here, too: slots never move, what is handed out comes with a reference or is freed by the receiver,
// no exception leaves an operation. Any call may run scripts, which may close the window. So hold the other side over the call.
//
// Sizes of objects are in hundredths of a millimetre, places in windows in pixels. `HWND`, `RECT` and `MSG` are those of toolkit/.

#pragma once

#include "toolkit/message.h"
#include "velmorandine/storages.h"

// ---- results

inline constexpr HRESULT OLE_E_ADVISENOTSUPPORTED = static_cast<HRESULT>(0x80040003);
inline constexpr HRESULT OLE_E_NOTRUNNING = static_cast<HRESULT>(0x80040005);
inline constexpr HRESULT OLE_E_BLANK = static_cast<HRESULT>(0x80040007);               // there is no picture yet
inline constexpr HRESULT OLE_E_CANT_BINDTOSOURCE = static_cast<HRESULT>(0x8004000A);   // a link to what isn't there
inline constexpr HRESULT OLE_E_CLASSDIFF =
    static_cast<HRESULT>(0x80040008);                                         // a link's source has become another kind
inline constexpr HRESULT DV_E_FORMATETC = static_cast<HRESULT>(0x80040064);   // not in this format
inline constexpr HRESULT DV_E_LINDEX = static_cast<HRESULT>(0x80040068);
inline constexpr HRESULT DRAGDROP_S_DROP = 0x00040100;
inline constexpr HRESULT DRAGDROP_S_CANCEL = 0x00040101;
inline constexpr HRESULT DRAGDROP_S_USEDEFAULTCURSORS = 0x00040102;
inline constexpr HRESULT OLEOBJ_E_NOVERBS = static_cast<HRESULT>(0x80040180);
inline constexpr HRESULT OLEOBJ_S_INVALIDVERB = 0x00040180;   // unknown: the first one was done in its place
inline constexpr HRESULT INPLACE_E_NOTOOLSPACE = static_cast<HRESULT>(0x800401A1);
inline constexpr HRESULT CONNECT_E_NOCONNECTION = static_cast<HRESULT>(0x80040200);

// ---- data in formats, as the clipboard has them

inline constexpr uint32_t DVASPECT_CONTENT = 1, DVASPECT_THUMBNAIL = 2, DVASPECT_ICON = 4, DVASPECT_DOCPRINT = 8;

// How data is handed over.
inline constexpr uint32_t TYMED_NULL = 0, TYMED_HGLOBAL = 1, TYMED_FILE = 2, TYMED_ISTREAM = 4, TYMED_ISTORAGE = 8,
                          TYMED_GDI = 16, TYMED_MFPICT = 32;

struct FORMATETC {
    uint32_t format = 0;                  // a format of the clipboard; 0: whichever the object likes best
    uint32_t aspect = DVASPECT_CONTENT;   // of what
    int32_t index = -1;                   // always -1: all of it
    uint32_t media = TYMED_HGLOBAL;       // one or several
    bool operator==(const FORMATETC&) const = default;
};

struct STGMEDIUM {
    uint32_t kind = TYMED_NULL;
    union {
        HGLOBAL memory;   // with TYMED_HGLOBAL; with TYMED_MFPICT a METAFILEPICT lies there
        HBITMAP bitmap;   // with TYMED_GDI
        BSTR file;
        IStream* stream;
        IStorage* storage;
        uint64_t whole = 0;
    };
    IUnknown* owner = nullptr;   // to whom the data belongs: it is only released. Null: it is the receiver's
};

class IEnumFORMATETC : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000103);
    virtual HRESULT Next(uint32_t count, FORMATETC* out, uint32_t* fetched) = 0;   // S_FALSE when fewer were left
    virtual HRESULT Skip(uint32_t count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumFORMATETC** out) = 0;
};
class IEnumUnknown : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000100);
    virtual HRESULT Next(uint32_t count, IUnknown** out, uint32_t* fetched) = 0;
    virtual HRESULT Skip(uint32_t count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumUnknown** out) = 0;
};

// What an object tells those who show it. Without results.
class IAdviseSink : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000010F);
    virtual void OnDataChange(const FORMATETC* format, const STGMEDIUM* data /* TYMED_NULL: to be fetched */) = 0;
    virtual void OnViewChange(uint32_t aspect, int32_t index) = 0;
    virtual void OnRename(const char16_t* name) = 0;
    virtual void OnSave() = 0;
    virtual void OnClose() = 0;
};
inline constexpr uint32_t ADVF_NODATA = 1, ADVF_PRIMEFIRST = 2, ADVF_ONLYONCE = 4;

inline constexpr uint32_t DATADIR_GET = 1, DATADIR_SET = 2;

// A format whose name is this id as text: the properties of a control, in a stream.
inline constexpr GUID CLSID_PersistPropset = {
    0xFB8F0821, 0x0164, 0x101B, {0x84, 0xED, 0x08, 0x00, 0x2B, 0x2E, 0xC7, 0x13}};

class IDataObject : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000010E);
    virtual HRESULT GetData(const FORMATETC* format, STGMEDIUM* out) = 0;   // for `ReleaseStgMedium`
    virtual HRESULT GetDataHere(const FORMATETC* format, STGMEDIUM* place) = 0;
    virtual HRESULT QueryGetData(const FORMATETC* format) = 0;
    virtual HRESULT GetCanonicalFormatEtc(const FORMATETC* format, FORMATETC* out) = 0;
    virtual HRESULT SetData(const FORMATETC* format, STGMEDIUM* data, int32_t takeOver) = 0;
    virtual HRESULT EnumFormatEtc(uint32_t direction, IEnumFORMATETC** out) = 0;
    virtual HRESULT DAdvise(const FORMATETC* format, uint32_t flags, IAdviseSink* sink, uint32_t* connection) = 0;
    virtual HRESULT DUnadvise(uint32_t connection) = 0;
    virtual HRESULT EnumDAdvise(IUnknown** out) = 0;   // nobody has it: OLE_E_ADVISENOTSUPPORTED
};

// ---- the object

inline constexpr int32_t OLEIVERB_PRIMARY = 0, OLEIVERB_SHOW = -1, OLEIVERB_OPEN = -2, OLEIVERB_HIDE = -3,
                         OLEIVERB_UIACTIVATE = -4, OLEIVERB_INPLACEACTIVATE = -5, OLEIVERB_DISCARDUNDOSTATE = -6,
                         OLEIVERB_PROPERTIES = -7;

struct OLEVERB {
    int32_t verb = 0;
    BSTR name = nullptr;      // the receiver's; an ampersand before the letter that is underlined
    uint32_t menuFlags = 0;   // MF_…
    uint32_t attributes = 0;
};
inline constexpr uint32_t OLEVERBATTRIB_NEVERDIRTIES = 1, OLEVERBATTRIB_ONCONTAINERMENU = 2;

// What kind of object it is, for one aspect.
inline constexpr uint32_t OLEMISC_RECOMPOSEONRESIZE = 0x1, OLEMISC_ONLYICONIC = 0x2, OLEMISC_CANTLINKINSIDE = 0x10,
                          OLEMISC_INSIDEOUT = 0x80;
// Of controls: what they are like.
inline constexpr uint32_t OLEMISC_ACTIVATEWHENVISIBLE = 0x100, OLEMISC_INVISIBLEATRUNTIME = 0x400,
                          OLEMISC_ALWAYSRUN = 0x800, OLEMISC_ACTSLIKEBUTTON = 0x1000, OLEMISC_ACTSLIKELABEL = 0x2000,
                          OLEMISC_NOUIACTIVATE = 0x4000;
inline constexpr uint32_t OLEMISC_SIMPLEFRAME = 0x10000;          // holds other controls
inline constexpr uint32_t OLEMISC_SETCLIENTSITEFIRST = 0x20000;   // wants its site before its state

inline constexpr uint32_t USERCLASSTYPE_FULL = 1, USERCLASSTYPE_SHORT = 2, USERCLASSTYPE_APPNAME = 3;
inline constexpr uint32_t OLECLOSE_SAVEIFDIRTY = 0, OLECLOSE_NOSAVE = 1, OLECLOSE_PROMPTSAVE = 2;

class IOleClientSite;

class IOleObject : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000112);
    virtual HRESULT SetClientSite(IOleClientSite* site) = 0;   // null at the end. The object holds it
    virtual HRESULT GetClientSite(IOleClientSite** out) = 0;
    virtual HRESULT SetHostNames(const char16_t* application, const char16_t* object) = 0;   // for its own window
    virtual HRESULT Close(uint32_t save) = 0;
    // `message` may be null. The rectangle is the object's place in the window.
    virtual HRESULT DoVerb(int32_t verb, const MSG* message, IOleClientSite* site, int32_t index, HWND window,
                           const RECT* rectangle) = 0;
    virtual HRESULT GetVerb(uint32_t index, OLEVERB* out) = 0;   // S_FALSE past the last one; OLEOBJ_E_NOVERBS
    virtual HRESULT Update() = 0;                                // brings its picture up to date
    virtual HRESULT IsUpToDate() = 0;                            // S_FALSE when it isn't
    virtual HRESULT GetUserClassID(GUID* out) = 0;
    virtual HRESULT GetUserType(uint32_t form, BSTR* out) = 0;
    virtual HRESULT SetExtent(uint32_t aspect, const SIZE* size) = 0;
    virtual HRESULT GetExtent(uint32_t aspect, SIZE* out) = 0;
    virtual HRESULT Advise(IAdviseSink* sink, uint32_t* connection) = 0;   // OnRename, OnSave, OnClose
    virtual HRESULT Unadvise(uint32_t connection) = 0;
    virtual HRESULT GetMiscStatus(uint32_t aspect, uint32_t* out) = 0;
};

class IViewObject : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000010D);
    // Into a context with a mapping of any kind: screen, printer or metafile.
    virtual HRESULT Draw(uint32_t aspect, HDC context, const RECT* bounds) = 0;
    virtual HRESULT GetExtent(uint32_t aspect, SIZE* out) = 0;
    virtual HRESULT SetAdvise(uint32_t aspect, uint32_t flags, IAdviseSink* sink) = 0;   // one sink; null takes it back
};

class IPersistStorage : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000010A);
    virtual HRESULT GetClassID(GUID* out) = 0;
    virtual HRESULT IsDirty() = 0;                    // S_FALSE when nothing was changed
    virtual HRESULT InitNew(IStorage* storage) = 0;   // once, as `Load`: the object may keep the storage
    virtual HRESULT Load(IStorage* storage) = 0;
    virtual HRESULT Save(IStorage* storage, int32_t sameAsLoad) = 0;
    virtual HRESULT SaveCompleted(IStorage* storage /* a new one to keep, or null */) = 0;
    virtual HRESULT HandsOffStorage() = 0;   // let go of it, until `SaveCompleted`
};

// An object whose program may be absent: it shows its cached picture until then. Objects without this always run.
class IRunnableObject : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000126);
    virtual HRESULT Run() = 0;
    virtual int32_t IsRunning() = 0;
    virtual HRESULT LockRunning(int32_t lock, int32_t lastUnlockCloses) = 0;
};

// The pictures that an object keeps, to be drawn while its program doesn't run.
class IOleCache : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000011E);
    virtual HRESULT Cache(const FORMATETC* format, uint32_t flags, uint32_t* connection /* may be null */) = 0;
    virtual HRESULT Uncache(uint32_t connection) = 0;
    virtual HRESULT GetCached(uint32_t index, FORMATETC* out, uint32_t* connection) = 0;   // S_FALSE past the last one
    virtual HRESULT InitCache(IDataObject* source) = 0;                                    // takes its pictures
    virtual HRESULT SetCachedData(const FORMATETC* format, STGMEDIUM* data, int32_t takeOver) = 0;
};

inline constexpr uint32_t OLEUPDATE_ALWAYS = 1, OLEUPDATE_ONCALL = 3;
inline constexpr uint32_t OLELINKBIND_EVENIFCLASSDIFF = 1;

// An object that lies in a file of its own. The item is a part of it, in the words of its program, and may be null.
class IOleLink : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000011D);
    virtual HRESULT SetUpdateOptions(uint32_t option) = 0;
    virtual HRESULT GetUpdateOptions(uint32_t* out) = 0;
    virtual HRESULT SetSource(const char16_t* file /* null: none any more */, const char16_t* item,
                              const GUID& classId /* IID_NULL: not known */) = 0;
    virtual HRESULT GetSource(BSTR* file, BSTR* item) = 0;   // each may be null; texts are empty for none
    virtual HRESULT BindToSource(uint32_t flags) = 0;
    virtual HRESULT GetBoundSource(IUnknown** out) = 0;   // E_FAIL when its program doesn't run
    virtual HRESULT UnbindSource() = 0;
    virtual HRESULT Update() = 0;
};

// ---- the object in place: it has a window of its own within the other one

class IOleWindow : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000114);
    virtual HRESULT GetWindow(HWND* out) = 0;
    virtual HRESULT ContextSensitiveHelp(int32_t enter) = 0;
};
class IOleInPlaceObject : public IOleWindow {
public:
    static constexpr GUID id = automation::interfaceId(0x00000113);
    virtual HRESULT InPlaceDeactivate() = 0;
    virtual HRESULT UIDeactivate() = 0;                                              // keeps its window
    virtual HRESULT SetObjectRects(const RECT* position, const RECT* visible) = 0;   // in the window around it
    virtual HRESULT ReactivateAndUndo() = 0;
};

class IOleInPlaceUIWindow;
class IOleInPlaceActiveObject : public IOleWindow {
public:
    static constexpr GUID id = automation::interfaceId(0x00000117);
    virtual HRESULT TranslateAccelerator(const MSG* message) = 0;   // S_OK when it was the object's, else S_FALSE
    virtual HRESULT OnFrameWindowActivate(int32_t active) = 0;
    virtual HRESULT OnDocWindowActivate(int32_t active) = 0;
    virtual HRESULT ResizeBorder(const RECT* border, IOleInPlaceUIWindow* window, int32_t isFrame) = 0;
    virtual HRESULT EnableModeless(int32_t enable) = 0;
};

// ---- the window's side

class IOleContainer;
class IOleClientSite : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000118);
    virtual HRESULT SaveObject() = 0;
    virtual HRESULT GetMoniker(uint32_t assign, uint32_t which, IUnknown** out) = 0;   // objects here have no names
    virtual HRESULT GetContainer(IOleContainer** out) = 0;
    virtual HRESULT ShowObject() = 0;
    virtual HRESULT OnShowWindow(int32_t show) = 0;   // the object's own one
    virtual HRESULT RequestNewObjectLayout() = 0;
};

using BORDERWIDTHS = RECT;   // how much an object's tools need on each side

class IOleInPlaceUIWindow : public IOleWindow {
public:
    static constexpr GUID id = automation::interfaceId(0x00000115);
    virtual HRESULT GetBorder(RECT* out) = 0;
    virtual HRESULT RequestBorderSpace(const BORDERWIDTHS* widths) = 0;
    virtual HRESULT SetBorderSpace(const BORDERWIDTHS* widths) = 0;
    virtual HRESULT SetActiveObject(IOleInPlaceActiveObject* object, const char16_t* name) = 0;
};

// How many pop-ups each group has in a shared menu: File (the window's), Edit (the object's), Container, Object, Window, Help.
struct OLEMENUGROUPWIDTHS {
    int32_t widths[6] = {};
};
using HOLEMENU = uint32_t;

class IOleInPlaceFrame : public IOleInPlaceUIWindow {
public:
    static constexpr GUID id = automation::interfaceId(0x00000116);
    virtual HRESULT InsertMenus(HMENU shared,
                                OLEMENUGROUPWIDTHS* widths) = 0;   // the window's; the object adds its own
    virtual HRESULT SetMenu(HMENU shared, HOLEMENU descriptor, HWND object) = 0;
    virtual HRESULT RemoveMenus(HMENU shared) = 0;
    virtual HRESULT SetStatusText(const char16_t* text) = 0;
    virtual HRESULT EnableModeless(int32_t enable) = 0;
    virtual HRESULT TranslateAccelerator(const MSG* message, uint16_t command) = 0;
};

struct OLEINPLACEFRAMEINFO {
    int32_t isMdi = 0;
    HWND frame = 0;
    HACCEL accelerators = 0;
    uint32_t acceleratorCount = 0;
};

class IOleInPlaceSite : public IOleWindow {
public:
    static constexpr GUID id = automation::interfaceId(0x00000119);
    virtual HRESULT CanInPlaceActivate() = 0;   // S_FALSE: in its own window only
    virtual HRESULT OnInPlaceActivate() = 0;
    virtual HRESULT OnUIActivate() = 0;
    virtual HRESULT GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT* position,
                                     RECT* visible, OLEINPLACEFRAMEINFO* info) = 0;
    virtual HRESULT Scroll(SIZE distance) = 0;
    virtual HRESULT OnUIDeactivate(int32_t canUndo) = 0;
    virtual HRESULT OnInPlaceDeactivate() = 0;
    virtual HRESULT DiscardUndoState() = 0;
    virtual HRESULT DeactivateAndUndo() = 0;
    virtual HRESULT OnPosRectChange(const RECT* position) = 0;
};

// ---- controls

inline constexpr uint32_t CTRLINFO_EATS_RETURN = 1, CTRLINFO_EATS_ESCAPE = 2;
struct CONTROLINFO {
    uint32_t size = sizeof(CONTROLINFO);
    HACCEL accelerators = 0;
    uint16_t acceleratorCount = 0;
    uint32_t flags = 0;
};
static_assert(sizeof(CONTROLINFO) == 16);

// Types of a control's value that say what kind it is: a box with a third state, and a button that is pressed alone in its group.
inline constexpr GUID GUID_TRISTATE = {0x6650430A, 0xBE0F, 0x101A, {0x8B, 0xBB, 0x00, 0xAA, 0x00, 0x30, 0x0C, 0xAB}};
inline constexpr GUID GUID_OPTIONVALUEEXCLUSIVE = {
    0x6650430B, 0xBE0F, 0x101A, {0x8B, 0xBB, 0x00, 0xAA, 0x00, 0x30, 0x0C, 0xAB}};

class IOleControl : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB196B288);
    virtual HRESULT GetControlInfo(CONTROLINFO* out) = 0;
    virtual HRESULT OnMnemonic(const MSG* message) = 0;
    virtual HRESULT OnAmbientPropertyChange(DISPID property) = 0;   // DISPID_UNKNOWN: several
    virtual HRESULT FreezeEvents(int32_t freeze) = 0;               // counted
};

// What a control asks its site's IDispatch for.
inline constexpr DISPID DISPID_AMBIENT_BACKCOLOR = -701, DISPID_AMBIENT_DISPLAYNAME = -702, DISPID_AMBIENT_FONT = -703,
                        DISPID_AMBIENT_FORECOLOR = -704, DISPID_AMBIENT_LOCALEID = -705,
                        DISPID_AMBIENT_MESSAGEREFLECT = -706, DISPID_AMBIENT_SCALEUNITS = -707,
                        DISPID_AMBIENT_TEXTALIGN = -708, DISPID_AMBIENT_USERMODE = -709, DISPID_AMBIENT_UIDEAD = -710,
                        DISPID_AMBIENT_SHOWGRABHANDLES = -711, DISPID_AMBIENT_SHOWHATCHING = -712,
                        DISPID_AMBIENT_DISPLAYASDEFAULT = -713, DISPID_AMBIENT_SUPPORTSMNEMONICS = -714,
                        DISPID_AMBIENT_AUTOCLIP = -715;
inline constexpr DISPID DISPID_ERROREVENT = -608;   // the standard event Error

struct POINTF {
    float x, y;
};
inline constexpr uint32_t XFORMCOORDS_POSITION = 1, XFORMCOORDS_SIZE = 2, XFORMCOORDS_HIMETRICTOCONTAINER = 4,
                          XFORMCOORDS_CONTAINERTOHIMETRIC = 8;

class IOleControlSite : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB196B289);
    virtual HRESULT OnControlInfoChanged() = 0;
    virtual HRESULT LockInPlaceActive(int32_t lock) = 0;
    virtual HRESULT GetExtendedControl(IDispatch** out) = 0;   // what the window adds: name, place, visibility
    virtual HRESULT TransformCoords(POINT* himetric, POINTF* container, uint32_t flags) = 0;
    virtual HRESULT TranslateAccelerator(const MSG* message, uint32_t modifiers) = 0;
    virtual HRESULT OnFocus(int32_t gotFocus) = 0;
    virtual HRESULT ShowPropertyFrame() = 0;
};

// Lets a control that holds others see messages first.
class ISimpleFrameSite : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x742B0E01);
    virtual HRESULT PreMessageFilter(HWND window, uint32_t message, uintptr_t word, intptr_t value, intptr_t* result,
                                     uint32_t* cookie) = 0;
    virtual HRESULT PostMessageFilter(HWND window, uint32_t message, uintptr_t word, intptr_t value, intptr_t* result,
                                      uint32_t cookie) = 0;
};

class IPropertyNotifySink : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x9BFBBC02);
    virtual HRESULT OnChanged(DISPID property) = 0;
    virtual HRESULT OnRequestEdit(DISPID property) = 0;   // S_FALSE refuses the change
};

// Where an object sends its events: one connection point for each interface that others implement.
class IConnectionPoint : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB196B286);
    virtual HRESULT Advise(IUnknown* sink, uint32_t* connection) = 0;
    virtual HRESULT Unadvise(uint32_t connection) = 0;   // CONNECT_E_NOCONNECTION
};
class IConnectionPointContainer : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB196B284);
    virtual HRESULT FindConnectionPoint(const GUID& interface, IConnectionPoint** out) = 0;   // CONNECT_E_NOCONNECTION
};

class IProvideClassInfo : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB196B283);
    virtual HRESULT GetClassInfo(ITypeInfo** out) = 0;   // of the class itself, which names its events
};

// ---- pages on which a person sets properties. Each is an object of a class of its own

class ISpecifyPropertyPages : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB196B28B);
    virtual HRESULT GetPages(GUID* classes, uint32_t room, uint32_t* count) = 0;   // as many as fit; `count` tells all
};

class IPropertyPageSite : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB196B28C);
    virtual HRESULT OnStatusChange() = 0;   // the page asks to be looked at again: `IsPageDirty`
    virtual HRESULT GetLocaleID(LCID* out) = 0;
};
struct PROPPAGEINFO {
    BSTR title = nullptr;   // the receiver's
    SIZE size;
};
class IPropertyPage : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB196B28D);
    virtual HRESULT SetPageSite(IPropertyPageSite* site) = 0;
    virtual HRESULT GetPageInfo(PROPPAGEINFO* out) = 0;
    virtual HRESULT SetObjects(uint32_t count, IUnknown* const* objects) = 0;
    virtual HRESULT Activate(HWND parent, const RECT* rectangle) = 0;   // makes its window
    virtual HRESULT Deactivate() = 0;
    virtual HRESULT Show(int32_t show) = 0;
    virtual HRESULT IsPageDirty() = 0;   // S_FALSE when nothing was changed
    virtual HRESULT Apply() = 0;
    virtual HRESULT TranslateAccelerator(const MSG* message) = 0;   // S_FALSE: the dialog's own keys
};

// ---- objects in the same window

class IParseDisplayName : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x0000011A);
    virtual HRESULT ParseDisplayName(const char16_t* name, uint32_t* eaten, IUnknown** out) = 0;
};
class IOleContainer : public IParseDisplayName {
public:
    static constexpr GUID id = automation::interfaceId(0x0000011B);
    virtual HRESULT EnumObjects(uint32_t flags, IEnumUnknown** out) = 0;
    virtual HRESULT LockContainer(int32_t lock) = 0;
};
// Also what a link asks the object of its file for, when the link means a part of it.
class IOleItemContainer : public IOleContainer {
public:
    static constexpr GUID id = automation::interfaceId(0x0000011C);
    virtual HRESULT GetObject(const char16_t* item, const GUID& id, void** out) = 0;
    virtual HRESULT GetObjectStorage(const char16_t* item, const GUID& id, void** out) = 0;
    virtual HRESULT IsRunning(const char16_t* item) = 0;
};
inline constexpr uint32_t GC_WCH_FREVERSEDIR = 0x08000000;
class IVBGetControl : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x40A050A0);
    virtual HRESULT GetControl(uint32_t containerFlags, uint32_t which, IEnumUnknown** out) = 0;
};

// ---- documents that fill the window as if it were their own

class IOleDocumentView : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB722BCC6);
    virtual HRESULT SetInPlaceSite(IOleInPlaceSite* site) = 0;
    virtual HRESULT SetRect(const RECT* rectangle) = 0;
    virtual HRESULT Show(int32_t show) = 0;
    virtual HRESULT UIActivate(int32_t active) = 0;
    virtual HRESULT SaveViewState(IStream* stream) = 0;
    virtual HRESULT ApplyViewState(IStream* stream) = 0;
};
class IOleDocument : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB722BCC5);
    virtual HRESULT CreateView(IOleInPlaceSite* site, IStream* state, uint32_t reserved, IOleDocumentView** out) = 0;
};
class IOleDocumentSite : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0xB722BCC7);
    virtual HRESULT ActivateMe(IOleDocumentView* view) = 0;
};

// ---- dragging

inline constexpr uint32_t DROPEFFECT_NONE = 0, DROPEFFECT_COPY = 1, DROPEFFECT_MOVE = 2, DROPEFFECT_LINK = 4;

class IDropSource : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x00000121);
    virtual HRESULT QueryContinueDrag(int32_t escapePressed, uint32_t keys /* MK_… */) = 0;
    virtual HRESULT GiveFeedback(uint32_t effect) = 0;
};
class IDropTarget : public IUnknown {   // places on the screen
public:
    static constexpr GUID id = automation::interfaceId(0x00000122);
    virtual HRESULT DragEnter(IDataObject* data, uint32_t keys, POINT point, uint32_t* effect) = 0;
    virtual HRESULT DragOver(uint32_t keys, POINT point, uint32_t* effect) = 0;
    virtual HRESULT DragLeave() = 0;
    virtual HRESULT Drop(IDataObject* data, uint32_t keys, POINT point, uint32_t* effect) = 0;
};
