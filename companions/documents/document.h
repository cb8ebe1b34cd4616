// A sheet or letter while somebody works with it: the object of the office, as windows embed it (velmorandine/embedding.h).
//
// It has the document as bytes (content.h) and, from the first call that can't be answered by these, a process of the office
// (running.h). Saving means that the process writes its file, which becomes the bytes. So a process that is killed takes with it only
// what was typed since, and the window goes on with the bytes and the picture that belongs to them.
//
// What it shows is the last picture that came from the process: drawing waits for nobody. Only a picture to be kept or printed is
// asked for, in as many pixels as a page needs.
//
// Calls wait for the process while windows are alive, and anything may happen meanwhile. So they hold the process, and the object
// itself, and look afterwards what is left.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "content.h"
#include "in_place.h"
#include "listener.h"
#include "own_window.h"
#include "running.h"
#include "toolkit/embedding.h"
#include "velmorandine/automation_objects.h"

namespace documents {

using automation::Counted;

class Document final
    : public automation::CountedObject<Document, IOleObject, IPersistStorage, IPersistFile, IDataObject, IViewObject,
                                       IOleInPlaceObject, IOleInPlaceActiveObject, IOleItemContainer,
                                       automation::Undescribed>,
      private Listener {
public:
    explicit Document(bool isSheet) : isSheet_(isSheet) {}
    ~Document();

    // For its window in place.
    bool isSheet() const { return isSheet_; }
    IOleClientSite* site() const { return site_.get(); }
    const RECT& shown() const { return content_.shown; }
    const Marks& marks() const { return marks_; }
    void show(SIZE pixels, const RECT& part);   // from now on, also while the document changes
    bool drawScreen(HDC context, const RECT& bounds) const;
    void tell(Head head, const std::string& text = {});   // also that the document is changed by it
    void copySelection();
    void paste();
    HRESULT open();   // in the office's own window

    HRESULT SetClientSite(IOleClientSite* site) override;
    HRESULT GetClientSite(IOleClientSite** out) override;
    HRESULT SetHostNames(const char16_t* application, const char16_t* object) override;
    HRESULT Close(uint32_t save) override;
    HRESULT DoVerb(int32_t verb, const MSG* message, IOleClientSite* site, int32_t index, HWND window,
                   const RECT* rectangle) override;
    HRESULT GetVerb(uint32_t, OLEVERB*) override { return OLEOBJ_E_NOVERBS; }   // the registry has them
    HRESULT Update() override { return S_OK; }
    HRESULT IsUpToDate() override { return S_OK; }
    HRESULT GetUserClassID(GUID* out) override { return GetClassID(out); }
    HRESULT GetUserType(uint32_t form, BSTR* out) override;
    HRESULT SetExtent(uint32_t aspect, const SIZE* size) override;
    HRESULT GetExtent(uint32_t aspect, SIZE* out) override;
    HRESULT Advise(IAdviseSink* sink, uint32_t* connection) override;   // one sink, which is all that is needed
    HRESULT Unadvise(uint32_t connection) override;
    HRESULT GetMiscStatus(uint32_t aspect, uint32_t* out) override;

    HRESULT GetClassID(GUID* out) override;
    HRESULT IsDirty() override;
    HRESULT InitNew(IStorage* storage) override;
    HRESULT Load(IStorage* storage) override;
    HRESULT Save(IStorage* storage, int32_t sameAsLoad) override;
    HRESULT SaveCompleted(IStorage* storage) override;
    HRESULT HandsOffStorage() override { return S_OK; }   // it keeps none
    HRESULT Load(const char16_t* path, uint32_t mode) override;
    HRESULT Save(const char16_t* path, int32_t remember) override;

    HRESULT GetData(const FORMATETC* format, STGMEDIUM* out) override;
    HRESULT GetDataHere(const FORMATETC*, STGMEDIUM*) override { return DV_E_FORMATETC; }
    HRESULT QueryGetData(const FORMATETC* format) override;
    HRESULT GetCanonicalFormatEtc(const FORMATETC*, FORMATETC*) override { return E_NOTIMPL; }
    HRESULT SetData(const FORMATETC*, STGMEDIUM*, int32_t) override { return DV_E_FORMATETC; }
    HRESULT EnumFormatEtc(uint32_t direction, IEnumFORMATETC** out) override;
    HRESULT DAdvise(const FORMATETC*, uint32_t, IAdviseSink* sink, uint32_t* connection) override;   // one, too
    HRESULT DUnadvise(uint32_t connection) override;
    HRESULT EnumDAdvise(IUnknown**) override { return OLE_E_ADVISENOTSUPPORTED; }

    HRESULT Draw(uint32_t aspect, HDC context, const RECT* bounds) override;
    HRESULT SetAdvise(uint32_t aspect, uint32_t flags, IAdviseSink* sink) override;

    HRESULT GetWindow(HWND* out) override;
    HRESULT ContextSensitiveHelp(int32_t) override { return E_NOTIMPL; }
    HRESULT InPlaceDeactivate() override;
    HRESULT UIDeactivate() override;
    HRESULT SetObjectRects(const RECT* position, const RECT* visible) override;
    HRESULT ReactivateAndUndo() override { return E_NOTIMPL; }
    HRESULT TranslateAccelerator(const MSG* message) override;
    HRESULT OnFrameWindowActivate(int32_t) override { return S_OK; }
    HRESULT OnDocWindowActivate(int32_t active) override;
    HRESULT ResizeBorder(const RECT*, IOleInPlaceUIWindow*, int32_t) override {
        return S_OK;
    }   // it has no tools there
    HRESULT EnableModeless(int32_t) override { return S_OK; }

    // Parts of a sheet, such as "Prices.A1:D4": each is an object like the whole one.
    HRESULT GetObject(const char16_t* item, const GUID& id, void** out) override;
    HRESULT ParseDisplayName(const char16_t*, uint32_t*, IUnknown**) override { return E_NOTIMPL; }
    HRESULT EnumObjects(uint32_t, IEnumUnknown**) override { return E_NOTIMPL; }
    HRESULT LockContainer(int32_t) override { return E_NOTIMPL; }
    HRESULT GetObjectStorage(const char16_t*, const GUID&, void**) override { return E_NOTIMPL; }
    HRESULT IsRunning(const char16_t*) override { return E_NOTIMPL; }

    // Of the workbook or the letter, as scripts know them.
    HRESULT GetIDsOfNames(const GUID& reserved, const char16_t* const* names, uint32_t count, LCID language,
                          DISPID* out) override;
    HRESULT Invoke(DISPID member, const GUID& reserved, LCID language, uint16_t flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) override;

private:
    void somethingTold() override;
    void timePassed() override;
    bool lookAtOwnWindow();        // has the document been saved there?
    HRESULT takeFromOwnWindow();   // also what isn't saved there
    bool isInOwnWindow() const { return ownWindow_ && !ownWindow_->isOfLink(); }

    HRESULT run();                                            // starts the process, unless it runs
    HRESULT fetch(Content* out, bool* isTypedOn = nullptr);   // what the process has, but for a cell that is typed on
    HRESULT takeOver();                                       // so that the bytes have it, too
    HRESULT keepUpToDate();                                   // does that when they lack something
    bool isAhead();                                           // has the process more than the bytes?
    HRESULT saveForOthers(IStorage* file);
    HRESULT picture(Pixels* out);   // in as many pixels as a page needs
    void take(Message& message);
    void ended();
    void viewChanged();
    void dataChanged();
    HRESULT script(Counted<IDispatch>* out);
    std::string path() const;

    const bool isSheet_;
    Content content_;
    std::string file_;   // of a link
    std::string item_;   // the part of the file that is shown; empty for all
    std::string title_;
    std::string copied_;        // the text on the clipboard that came from here
    bool isChanged_ = false;    // in the process, or in its own window: the bytes lack something
    bool isUnstored_ = false;   // the bytes are newer than the window's storage
    bool isStarting_ = false, isEnding_ = false;
    std::shared_ptr<Running> running_;
    std::string runningFile_;   // where the process has the document
    Counted<IDispatch> script_;
    std::vector<std::u16string> members_;   // that with the number 1 first: each office has numbers of its own

    Pixels memory_;                  // of the process
    std::vector<uint32_t> screen_;   // what was last in it
    SIZE screenSize_;
    SIZE askedSize_;
    RECT askedPart_;
    Marks marks_;   // of the process

    Counted<IOleClientSite> site_;
    Counted<IAdviseSink> objectSink_, viewSink_, dataSink_;
    uint32_t viewAspect_ = DVASPECT_CONTENT;
    std::shared_ptr<InPlace> inPlace_;
    std::unique_ptr<OwnWindow> ownWindow_;
};

}   // namespace documents
