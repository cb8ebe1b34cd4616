// What windows with objects of other programs need: making, storing and drawing such objects, links, their menus and dialogs.
//
// The interfaces are those of velmorandine/embedding.h. An embedded document is two things: the object of its program, which exists
// only while somebody works with it, and what stands in its place all the time. The latter keeps the storage and the last picture,
// draws it, and makes the other one when it is to run. So a window with documents opens without any other program, also where these
// are not installed. A linked one is the same with a file in place of its storage. A control is its program's own object from the
// start (`CoCreateInstance`).

#pragma once

#include <string>

#include "toolkit/drawing.h"
#include "toolkit/menu.h"
#include "toolkit/metafile.h"
#include "velmorandine/embedding.h"

#pragma GCC visibility push(default)   // modules beside the library call these, too

// ---- making objects. The storage is new, and the object's alone; it holds it. `site` may be null

HRESULT OleCreate(const GUID& classId, IOleClientSite* site, IStorage* storage, IOleObject** out);
// The class is that of the file. STG_E_FILENOTFOUND; REGDB_E_CLASSNOTREG for a file that no program serves.
HRESULT OleCreateFromFile(const char16_t* file, IOleClientSite* site, IStorage* storage, IOleObject** out);
HRESULT OleCreateLink(const char16_t* file, const char16_t* item /* may be null */, IOleClientSite* site,
                      IStorage* storage,
                      IOleObject** out);   // OLE_E_CANT_BINDTOSOURCE for an item that isn't there
HRESULT OleCreateFromData(IDataObject* data, IOleClientSite* site, IStorage* storage, IOleObject** out);
HRESULT OleCreateLinkFromData(IDataObject* data, IOleClientSite* site, IStorage* storage, IOleObject** out);
HRESULT OleQueryCreateFromData(IDataObject* data);   // S_OK when the above would do it, else S_FALSE
HRESULT OleQueryLinkFromData(IDataObject* data);
// What stands in place of an object whose program isn't there. Its storage comes by IPersistStorage.
HRESULT OleCreateDefaultHandler(const GUID& classId, IOleObject** out);

HRESULT OleLoad(IStorage* storage, IOleClientSite* site, IOleObject** out);
HRESULT OleSave(IPersistStorage* object, IStorage* storage,
                int32_t sameAsLoad);   // with its class; `SaveCompleted` follows

// ---- classes

HRESULT GetClassFile(const char16_t* file, GUID* out);       // MK_E_UNAVAILABLE when no program serves it
HRESULT OleGetAutoConvert(const GUID& classId, GUID* out);   // the class that has taken its place; REGDB_E_CLASSNOTREG
HRESULT OleDoAutoConvert(IStorage* storage, GUID* out);      // the class of what is stored, or the one in its place
HRESULT OleRegGetUserType(const GUID& classId, uint32_t form, BSTR* out);
HRESULT OleRegGetMiscStatus(const GUID& classId, uint32_t aspect, uint32_t* out);

// ---- running

HRESULT OleRun(IUnknown* object);
int32_t OleIsRunning(IUnknown* object);
HRESULT OleLockRunning(IUnknown* object, int32_t lock, int32_t lastUnlockCloses);

// ---- drawing

HRESULT OleDraw(IUnknown* object, uint32_t aspect, HDC context, const RECT* bounds);
// Pictures of icons: a METAFILEPICT in a block, with the label, the icon's file and its index as comments.
HGLOBAL OleGetIconOfClass(const GUID& classId, const char16_t* label, int32_t useTypeAsLabel);
HGLOBAL OleGetIconOfFile(const char16_t* file, int32_t useFileAsLabel);
HGLOBAL OleMetafilePictFromIconAndLabel(HICON icon, const char16_t* label, const char16_t* file, uint32_t index);
void OleFreeMetafilePict(HGLOBAL picture);   // null is none

// ---- data

void ReleaseStgMedium(STGMEDIUM* data);   // and leaves it empty
// A copy of the receiver's own. The format tells what a block holds.
HRESULT OleDuplicateMedium(const STGMEDIUM* data, uint32_t format, STGMEDIUM* out);
IEnumFORMATETC* OleFormatEnumerator(const FORMATETC* formats, uint32_t count);   // copies them. Null without memory

// The clipboard as an object. What is set is copied there at once in all its formats, so nothing has to last for it.
HRESULT OleSetClipboard(IDataObject* data);   // null empties it
HRESULT OleGetClipboard(IDataObject** out);   // what it has whenever that is asked

// Dragging, also from and to other programs. Returns when the button was let go: DRAGDROP_S_DROP or DRAGDROP_S_CANCEL.
HRESULT DoDragDrop(IDataObject* data, IDropSource* source, uint32_t effects, uint32_t* effect);
HRESULT RegisterDragDrop(HWND window, IDropTarget* target);   // holds it
HRESULT RevokeDragDrop(HWND window);

// ---- menus that a window shares with an object in place

HOLEMENU OleCreateMenuDescriptor(HMENU shared, const OLEMENUGROUPWIDTHS* widths);   // by the object; 0 without memory
HRESULT OleDestroyMenuDescriptor(HOLEMENU descriptor);
// From now on commands of the object's pop-ups go to its window. 0 as descriptor ends that.
HRESULT OleSetMenuDescriptor(HOLEMENU descriptor, HWND frame, HWND object);

// The verbs of an object in place of a menu's item at that position: one as the item itself, several as a pop-up, which is handed out
// and else 0. `object` may be null: a greyed item. False without verbs.
bool OleUIAddVerbMenu(IOleObject* object, HMENU menu, uint32_t position, uint32_t firstId, uint32_t lastId, HMENU* out);

// ---- dialogs. They answer OLEUI_OK or OLEUI_CANCEL; anything else is a failure

inline constexpr uint32_t OLEUI_OK = 1, OLEUI_CANCEL = 2, OLEUI_ERR = 100;

inline constexpr uint32_t OLEUIPASTE_PASTE = 512, OLEUIPASTE_LINKANYTYPE = 1024;   // how an entry may be taken
struct OLEUIPASTEENTRY {
    FORMATETC format;
    const char16_t* formatName;   // %s stands for the type of the object
    const char16_t* resultText;
    uint32_t flags;
};
struct OLEUIPASTESPECIAL {
    HWND owner = 0;
    IDataObject* data = nullptr;   // null: the clipboard's
    const OLEUIPASTEENTRY* entries = nullptr;
    uint32_t entryCount = 0;
    bool wantsLink = false;   // at the start
    // What was chosen.
    IDataObject* chosenData = nullptr;   // with a reference for the caller
    uint32_t chosenEntry = 0;
    bool isLink = false;
    HGLOBAL icon = 0;   // the caller's; 0 when it is to be shown with its content
};
uint32_t OleUIPasteSpecial(OLEUIPASTESPECIAL* dialog);

// The links of a window, each with a number that isn't 0.
class IOleUILinkContainer : public IUnknown {
public:
    static constexpr GUID id = automation::interfaceId(0x000004FF);
    virtual uint32_t GetNextLink(uint32_t link) = 0;   // 0 begins, and ends
    virtual HRESULT SetLinkUpdateOptions(uint32_t link, uint32_t option) = 0;
    virtual HRESULT GetLinkUpdateOptions(uint32_t link, uint32_t* out) = 0;
    // The file, then, behind an exclamation mark, the item. S_FALSE when that isn't there.
    virtual HRESULT SetLinkSource(uint32_t link, const char16_t* name, uint32_t fileLength, uint32_t* eaten,
                                  int32_t validate) = 0;
    // Each out-parameter may be null. Texts are the receiver's.
    virtual HRESULT GetLinkSource(uint32_t link, BSTR* name, uint32_t* fileLength, BSTR* fullType, BSTR* shortType,
                                  int32_t* isAvailable, int32_t* isSelected) = 0;
    virtual HRESULT OpenLinkSource(uint32_t link) = 0;
    virtual HRESULT UpdateLink(uint32_t link, int32_t showErrors, int32_t reserved) = 0;
    virtual HRESULT CancelLink(uint32_t link) = 0;
};
inline constexpr uint32_t ELF_DISABLECANCELLINK = 0x10;
uint32_t OleUIEditLinks(HWND owner, IOleUILinkContainer* links, uint32_t flags);
// Updates the automatic ones. False when not every one could be.
bool OleUIUpdateLinks(IOleUILinkContainer* links);

// The pages of an object's properties, with OK, Cancel and Apply.
HRESULT OleCreatePropertyFrame(HWND owner, const char16_t* caption, uint32_t count, IUnknown* const* objects,
                               uint32_t pageCount, const GUID* pages, LCID language);

#pragma GCC visibility pop

namespace platform {

// What the clipboard's formats "Object Descriptor" and "Link Source Descriptor" hold.
struct ObjectDescriptor {
    GUID classId = IID_NULL;
    uint32_t aspect = DVASPECT_CONTENT;
    SIZE size;
    POINT point;
    uint32_t status = 0;   // OLEMISC_…
    std::u16string type, source;
};
HGLOBAL makeObjectDescriptor(const ObjectDescriptor& descriptor);   // 0 without memory
bool readObjectDescriptor(HGLOBAL block, ObjectDescriptor* out);    // checks it against the bytes that are there

}   // namespace platform
