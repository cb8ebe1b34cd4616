// The control: what stands behind each place in a window or presentation that holds a document or a control of another program.
//
// The window layer makes it with a site (site.h), by which it asks for windows and rectangles, and drives it by the functions of
// control_functions.h. On the other side stands the object (velmorandine/embedding.h), which calls back by the interfaces that
// `sites.h` gives it.
//
// An object is there or not; then it is loaded, running, in place, active with menus and tools, and back. A document's program may be
// absent: its last picture is shown then. A control (ActiveX) always runs, draws itself in its own window and stays in place.
//
// Any call into the object or the site may run scripts, which may clear this control or close its window. So whoever calls holds the
// control (`hold`) and looks afterwards what is left.
//
// Operations answer 0 or a code (status.h) unless they say otherwise. A control is used on the thread that made it.

#pragma once

#include <string>
#include <string_view>

#include "ole/controls/control_events.h"
#include "ole/controls/drag_drop.h"
#include "ole/controls/in_place.h"
#include "ole/controls/site.h"
#include "ole/dispatcher.h"
#include "ole/held.h"
#include "ole/status.h"
#include "ole/storages.h"
#include "toolkit/embedding.h"

struct KZOLE_ENUMREQUEST;

namespace ole {

class ObjectSite;   // the interfaces for the object (sites.h)
struct Content;     // an object before it is the control's (content.h)

enum DisplayType : int32_t { display_icon = 0, display_content = 1, display_document = 2 };
enum ContentsAllowed : int32_t { only_embedded = 0, only_linked = 1, any_contents = 2 };
inline constexpr int32_t natural_size = 1;   // else the object fits into its place

}   // namespace ole

class KZROICONTROL final {
public:
    explicit KZROICONTROL(const ROICONTROLCREATEINFO& info);
    KZROICONTROL& operator=(KZROICONTROL&&) = delete;

    void hold() { ++references_; }
    int32_t letGo();              // how many references are left
    void becomeCurrent() const;   // the session is the thread's one again, after a call to the outside

    // ---- the object's life (control.cpp)

    int32_t connectObject(bool pushExtent);   // after `object` was made or loaded
    void releaseObject();
    void clear();
    int32_t activate(ROIACTIVATEINFO& info);
    int32_t doVerb(int32_t verb);
    int32_t setHostNames();
    int32_t setDisplayType(int32_t type);
    int32_t createDispatcher();
    int32_t updateDispatcher();    // lets it drive the object's own functions
    int32_t showPropertyFrame();   // the pages that the object has
    HRESULT requestNewObjectLayout();
    void requestRepaint();   // with a new picture
    // What everybody does who has given the control another object: host names, a new picture, and the site is told.
    void objectReplaced();
    bool hasObject() const { return static_cast<bool>(object); }
    bool isStillOf(IOleObject* before) const { return object.get() == before; }   // after a call to the outside

    // ---- asking the site (site_calls.cpp). Without an answer the result is the code of that question

    void invalidate();
    bool isDesignMode();
    int32_t documentWindow(HWND* out);
    int32_t controlWindow(HWND* out);
    int32_t frameWindow(HWND* out);
    int32_t rectangle(RECT* out);
    int32_t scrolledRectangle(RECT* out);
    int32_t clippingRectangle(RECT* out);
    bool usesDocumentWindow();              // a control without a window of its own
    int32_t notifyParent(int32_t notice);   // ControlNotice; the event's answer, negative for "no"
    void postNotify(int32_t notice);        // the same later
    bool notifyOwner(int32_t code);         // by the notify procedure

    // ---- pictures and sizes (drawing.cpp)

    int32_t draw(const ROIDRAWINFO& info);
    void resetIconCache();
    void adviseView();
    int32_t computeNaturalRectangle();
    int32_t pushExtent();
    int32_t updateExtent();
    int32_t siteRectangles(RECT* position, RECT* visible);

    // ---- making, loading and saving (creation.cpp, loading.cpp, saving.cpp)

    int32_t insert(ROIINSERTINFO& info);   // 1 when the person cancels
    int32_t insertClass(const ROIINSERTCLASSINFO& info);
    int32_t insertFromDialogResult(const KZROI_OLEUIINSERTOBJECT& result, uint32_t eventClass);
    // The old object is left alone until the new one is there.
    int32_t createFromData(IDataObject* data, bool isLink);
    int32_t setIcon(HGLOBAL icon);   // shows the object as this one, and takes it over
    // Puts the content in place of what there is. With a storage it becomes a member of that one.
    int32_t adopt(ole::Content& content, bool pushExtent, KZROISTORAGE* target = nullptr, std::string_view member = {});
    int32_t open(const ROIOPENINFO& info);
    int32_t save(bool sameAsLoad);
    int32_t saveInto(IStorage* target, bool sameAsLoad);   // null for its own one
    int32_t saveAs(const ROISAVEASINFO& info);
    int32_t setBinary(const void* image);
    int32_t getBinary(HGLOBAL* out);   // the bytes of a compound file; 0 for an empty control
    void attachTo(KZROISTORAGE* storage);
    void detach();
    int32_t openDocumentStream(platform::Counted<IStream>* out);   // the view's state; made when it isn't there
    int32_t storageMoved();                                        // the storage has become a copy of itself

    // ---- data, names and help (object_data.cpp, class_names.cpp)

    int32_t getData(uint32_t format, std::string* out);   // the bytes
    int32_t setData(uint32_t format, std::string_view bytes);
    int32_t dataObject(IDataObject** out);
    int32_t classIdText(std::string* out);   // {…}
    int32_t userType(uint32_t form, std::string* out);
    int32_t linkItem(std::string* out);   // the source of a link; empty for others
    std::string documentName() const;     // the file in which the object lies; empty for none
    int32_t runHelp(HWND window);
    int32_t canPaste(int32_t* out);
    int32_t canPasteLink(int32_t* out);
    int32_t canPasteSpecial(int32_t* out);

    // ---- controls (events.cpp, ambient.cpp)

    void initControl();   // connects it, and finds the scripts for its events: one without any is still a control
    int32_t setUpProperties();   // those that tell of their changes
    void readControlInfo();
    HRESULT fireEvent(DISPID id, DISPPARAMS& arguments, VARIANT* result, EXCEPINFO* exception);
    void propertyChanged(DISPID property);
    bool mayEditProperty(DISPID property);
    HRESULT ambientProperty(DISPID property, VARIANT* out);
    HRESULT extendedNames(const char16_t* const* names, uint32_t count, DISPID* out);
    HRESULT useExtended(DISPID member, uint16_t flags, DISPPARAMS& arguments, VARIANT* result);
    int32_t attributeChanged(int32_t field);
    int32_t windowAttributeChanged(int32_t field);
    int32_t displayAsDefault(bool flag);
    int32_t freezeEvents(bool flag);
    bool translateAccelerator(const MSG& message);

    // ---- in place (in_place.cpp, shared_menu.cpp), and what the object's calls mean there

    int32_t addVerbsToMenu(const ROIVERBMENUINFO& info);
    int32_t select(const ROIVERBMENUINFO& info);
    int32_t uiDeactivate();
    int32_t inPlaceDeactivate(bool alsoControls);
    int32_t inPlaceWindowActivated(bool isFrame, bool active);
    int32_t inPlaceResizeBorder(bool isFrame, const RECT& rectangle);
    int32_t inPlaceSetObjectRects(const RECT& position, const RECT& visible);
    bool inPlaceTranslateAccel(const MSG& message);
    bool pointInIPWindow(int32_t x, int32_t y);
    int32_t inPlaceWindow(HWND* out);
    // Tells the site when this window, which is the object's, gets the focus or loses it. Ends with the use in place.
    void watchFocusOf(HWND window);
    void leaveInPlace();   // the window around it is as it was before, whatever the object has told

    HRESULT canInPlaceActivate();
    HRESULT onInPlaceActivate();
    HRESULT onUIActivate();
    HRESULT windowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT* position, RECT* visible,
                          OLEINPLACEFRAMEINFO* info);
    HRESULT onUIDeactivate();
    HRESULT onInPlaceDeactivate();
    HRESULT getBorder(bool ofFrame, RECT* out);
    HRESULT requestBorderSpace(bool ofFrame, const BORDERWIDTHS* widths);
    HRESULT setBorderSpace(bool ofFrame, const BORDERWIDTHS* widths);
    HRESULT leaveBorders();   // of a control: its window hears only of documents in place, and clears their borders
    HRESULT setActiveObject(IOleInPlaceActiveObject* active, const char16_t* name);
    HRESULT insertMenus(HMENU shared, OLEMENUGROUPWIDTHS* widths);
    HRESULT setMenu(HMENU shared, HOLEMENU descriptor, HWND window);
    HRESULT removeMenus(HMENU shared);

    // ---- links (links.cpp). The link container of sites.h calls the second group

    void setLinkUpdate();   // as the control's setting says
    int32_t setUpLink();    // after a linked object was loaded: one that is updated by itself is so now
    int32_t updateLinksDialog();

    HRESULT setLinkUpdateOptions(uint32_t option);
    HRESULT getLinkUpdateOptions(uint32_t* out);
    HRESULT setLinkSource(const char16_t* name, uint32_t fileLength, uint32_t* eaten, bool validate);
    HRESULT getLinkSource(BSTR* name, uint32_t* fileLength, BSTR* fullType, BSTR* shortType, int32_t* isAvailable,
                          int32_t* isSelected);
    HRESULT updateLink();
    HRESULT cancelLink();

    // ---- clipboard and dragging (clipboard.cpp, drag_source.cpp, drop_target.cpp)

    int32_t clipboardCut();
    int32_t clipboardCopy();
    int32_t clipboardPaste();
    int32_t clipboardPasteLink();
    int32_t clipboardPasteSpecial(const ROIPASTEINFO& info);   // 1 when the person cancels
    int32_t doDragDrop();                                      // 4001 cancelled, 4002 moved
    int32_t isDropTargetChanged();                             // registers the window as one, or no longer

    // ---- what it consists of. Whoever implements a group above changes its fields

    std::string objectName, applicationName, className;
    std::string memberName;   // of the storage or file where the object is kept
    std::string fileName;     // that it was opened from
    ROINOTIFYPROC* notify;
    void* notifyData;
    platform::Counted<IROIControlSite> site;
    obThis* session;
    Near<ob_obinst> instance{};              // the script's object; null for none, and when it has ended
    KZROIDISPATCHER* dispatcher = nullptr;   // held
    platform::Held<KZROISTORAGE> storage;    // of a script, in which the object has a member

    int32_t isDropTarget = 0;
    int32_t contentsAllowed = ole::any_contents;
    int32_t linkUpdateOption = 0;   // 1: only when asked
    int32_t displayType = ole::display_content;
    int32_t sizeMode = 0;

    platform::Counted<IOleObject> object;         // null while there is none
    platform::Counted<IOleLink> link;             // the same one's, when it is linked
    platform::Counted<IOleControl> control;       // the same one's, when it is a control
    platform::Counted<IStorage> objectStorage;    // its own
    platform::Counted<IStorage> controlStorage;   // within that one: the state of a control
    platform::Counted<IViewObject> view;
    platform::Counted<IOleDocumentView> documentView;
    platform::Counted<IStream> documentStream;
    platform::Counted<ole::ObjectSite> objectSite;
    bool isControl = false;
    bool isOpen = false;   // in a window of its program
    uint32_t miscStatus = 0;
    FORMATETC drawnFormat;   // the aspect that is shown
    RECT objectRectangle, naturalRectangle;
    bool isResized = false;
    CONTROLINFO controlInfo;
    bool hasControlInfo = false, isDefaultButton = false, isExclusive = false, isTriState = false;

    bool isDesigned = true;   // what the window layer said when the object came

    HBITMAP picture = 0;   // what was drawn last
    SIZE pictureSize;
    bool isPictureOld = true, isDrawing = false;
    bool isBusy = false;   // what the object tells of its looks means nothing now
    bool isReleasing = false;
    uint32_t dataConnection = 0, objectConnection = 0;
    uint32_t number = 0;   // for scripts

    ole::ControlEvents events;
    ole::InPlaceState inPlace;
    ole::DragState drag;

private:
    ~KZROICONTROL();
    void noteKindOfValue(ITypeInfo* type, const TYPEDESC& value);

    int32_t references_ = 1;
    bool isCounted_ = false;   // among the objects that are in use
};

namespace ole {

using HeldControl = Held<KZROICONTROL>;

}   // namespace ole
