// The process behind the document, its bytes, and its life in the window. Data and drawing: document_view.cpp.

#include "document.h"

#include <algorithm>
#include <utility>

#include "commands.h"
#include "keys.h"
#include "ole/delivered.h"
#include "ole/office_document.h"
#include "platform/host_path.h"
#include "platform/module.h"
#include "platform/within_memory.h"
#include "toolkit/user.h"
#include "velmorandine/automation_objects.h"

using namespace documents;
using automation::query;

namespace {

constexpr RECT new_sheet{0, 0, 6400, 2560};   // in twips: five columns and ten rows
constexpr uint32_t look_timer = 1, look_interval = 250;

std::string utf8(const char16_t* text) {
    // A null text becomes an empty one.
    const BSTR copy = SysAllocString(text ? text : u"");
    std::string result = automation::textOf(copy);
    SysFreeString(copy);
    return result;
}

// People and scripts may call a file C:\prices.ods.
std::string hostPath(const char16_t* path) {
    const std::string name = utf8(path);
    // The first call, without a buffer, tells how much room is needed; the second fills it, and
    // its answer is the final length.
    std::string result(GetHostPathA(name.c_str(), 0, nullptr), 0);
    result.resize(GetHostPathA(name.c_str(), static_cast<uint32_t>(result.size()), result.data()));
    return result;
}

void say(HWND owner, const std::string& text) {
    MessageBoxA(owner, text.c_str(), "Document", MB_OK | MB_ICONEXCLAMATION);
}

}   // namespace

Document::~Document() {
    // It was made with a reference to this document, so it goes while the other members are still
    // there.
    inPlace_.reset();
}

// ---- the process

std::string Document::path() const {
    // Begins with a slash, because run() puts it behind the folder's name; open() cuts the slash
    // off to get a bare file name.
    return "/document" + content_.ending(isSheet_);
}

HRESULT Document::run() {
    // Starts an office and has it open the document, unless one is running. A call that comes in
    // during the start or the end gets E_UNEXPECTED instead of a second process. running_ is set
    // after the document has been opened, so the other functions don't meet a half-started office.
    if (running_) return S_OK;
    if (isStarting_ || isEnding_) return E_UNEXPECTED;
    if (missingPart()) return REGDB_E_CLASSNOTREG;
    // Keeps the object alive until the function returns, even if a call made from here releases
    // the last other reference. The same line elsewhere has the same reason.
    const Counted<IOleObject> held(this);
    isStarting_ = true;
    HRESULT result = E_FAIL;
    try {
        const auto running = std::make_shared<Running>(listener(), told);
        const auto format = content_.format();
        // New documents and those of other formats are saved in the open format from now on; files
        // of the old formats keep theirs.
        const bool converts = format == Content::Format::none || format == Content::Format::other;
        std::string source = running->folder() + path();
        result = S_OK;
        if (format == Content::Format::none)
            source = isSheet_ ? "private:factory/scalc" : "private:factory/swriter";
        else
            result = content_.write(source);
        Message answer;
        // A zero character separates the item from the file's name, as in "/document.ods", zero,
        // "Prices". Without an item there is no separator either.
        const std::string part = item_.empty() ? item_ : '\0' + item_;
        const int32_t becomes = converts ? in_open_format : content_.isOnlyRead() ? in_excel_97 : as_it_is;
        if (result >= 0) result = running->ask({Kind::open, 0, {becomes}}, source + part, &answer);
        if (result >= 0) {
            const auto& [isDone, left, top, width, height, unused] = answer.head.values;
            // The lower edge alone decides: 2560 / 10 = 256 twips, the height of one row. Content
            // that ends at 256 gives the size of a new sheet, content that ends at 512 its own
            // rectangle.
            const bool isEmptySheet =
                isSheet_ && item_.empty() && top + height <= new_sheet.height() / 10;   // a cell at most
            // A part that was stored with the object, or set in an earlier run, is kept.
            if (content_.shown.isEmpty())
                content_.shown = isEmptySheet ? new_sheet : RECT{left, top, left + width, top + height};
            // This is the file that the office saves to and that fetch() reads. After a conversion
            // it differs from the source: prices.csv is written as document.csv and read back as
            // document.ods.
            runningFile_ = converts ? running->folder() + (isSheet_ ? "/document.ods" : "/document.odt") : source;
            running_ = running;
            // These tell what the previous process was asked for and had marked; the new one knows
            // nothing of it.
            askedSize_ = {};
            marks_ = {};
        }
    } catch (const std::exception&) {
        result = E_FAIL;
    }
    isStarting_ = false;
    return result;
}

HRESULT Document::fetch(Content* out, bool* isTypedOn) {
    if (const HRESULT started = run(); started < 0) return started;
    // Our own reference, since running_ can be reset while the answer is awaited.
    const std::shared_ptr<Running> running = running_;
    Message answer;
    const HRESULT result = running->ask({Kind::save, 0, {platform::isUnprompted()}}, {}, &answer);
    // If run() fails, this isn't reached and the caller's value stays, so takeOver() starts with
    // false.
    if (isTypedOn) *isTypedOn = answer.head.values[1];
    return result < 0 ? result : out->loadFile(runningFile_);
}

HRESULT Document::keepUpToDate() {
    if (ownWindow_) return takeFromOwnWindow();
    // A new document has no bytes at all, so it is fetched even if nobody has changed it.
    return isAhead() || content_.format() == Content::Format::none ? takeOver() : S_OK;
}

HRESULT Document::takeOver() {
    bool isTypedOn = false;
    if (const HRESULT result = fetch(&content_, &isTypedOn); result < 0) return result;
    // A `changed` that is still waiting tells of something the save already contains. Taken after
    // the next line, it would mark the document as changed again.
    somethingTold();   // what was changed before is saved now
    isChanged_ = isTypedOn;
    // The bytes are up to date now, but the window's storage doesn't have them yet.
    isUnstored_ = true;
    viewChanged();   // the picture may still be on its way
    return S_OK;
}

void Document::somethingTold() {
    const Counted<IOleObject> held(this);
    const std::shared_ptr<Running> running = running_;
    if (!running) return;
    withinMemory(0, [&] {
        while (std::optional<Message> message = running->next()) take(*message);
        // Messages sent before the end are taken first. Taking them may have led to another
        // process or to none, and then this one's end no longer matters.
        if (running->hasEnded() && running == running_) ended();
        return 0;
    });
}

void Document::take(Message& message) {
    const auto& values = message.head.values;
    // What is called below may end the activation and clear inPlace_; this reference keeps the
    // object until the function is done.
    const std::shared_ptr<InPlace> inPlace = inPlace_;
    switch (message.head.kind) {
    // The descriptor now belongs to the new Pixels. The -1 left in the message keeps the last line
    // of this function from closing it a second time.
    case Kind::screen: memory_ = Pixels(values[0], values[1], std::exchange(message.memory, -1)); break;
    case Kind::painted: {
        if (!memory_) break;
        const auto* const pixels = reinterpret_cast<const uint32_t*>(memory_.row(0));
        // Copied before `seen` is told, so later painting in the shared memory doesn't alter the
        // picture kept here.
        screen_.assign(pixels, pixels + static_cast<size_t>(memory_.width()) * static_cast<size_t>(memory_.height()));
        screenSize_ = {memory_.width(), memory_.height()};
        running_->tell({Kind::seen});
        if (inPlace) inPlace->screenChanged();
        viewChanged();
        break;
    }
    case Kind::changed:
        // The first change is enough; after that nothing new is told until isChanged_ is cleared
        // by saving.
        if (!isChanged_) dataChanged();
        break;
    case Kind::caret:
    case Kind::cellFrame:
    case Kind::selection:
        marks_.take(message);
        if (inPlace) inPlace->marksChanged(message.head.kind);
        break;
    case Kind::leaving: UIDeactivate(); break;
    case Kind::answer:   // goes to who has asked, and the others to the office
    case Kind::open:
    case Kind::save:
    case Kind::convert:
    case Kind::picture:
    case Kind::copy:
    case Kind::view:
    case Kind::seen:
    case Kind::key:
    case Kind::mouse:
    case Kind::command:
    case Kind::paste: break;
    }
    if (message.memory >= 0) Pixels(0, 0, message.memory);   // closes it
}

// The window may make the object anew, of what it has stored. So it gets the bytes, but no picture: the last one shows what is lost.
void Document::ended() {
    running_.reset();
    memory_ = {};
    screen_.clear();
    if (isInOwnWindow()) return;   // it was only for the picture
    // Cleared together with script_ before the window is asked to save. isAhead() then answers
    // false, and Save() stores the bytes fetched last instead of asking the office that is gone.
    const bool isLost = std::exchange(isChanged_, false);
    script_ = {};
    if (inPlace_) ReleaseCapture();   // closes a menu that is open: nobody would carry out its commands
    isEnding_ = true;                 // all that is asked meanwhile needs no new office
    InPlaceDeactivate();
    // Bytes that were fetched but not yet stored can still be kept.
    if (const Counted<IOleClientSite> site = site_; site && isUnstored_) site->SaveObject();
    if (const Counted<IAdviseSink> sink = objectSink_) sink->OnClose();
    isEnding_ = false;
    // Comes last, because a message box handles other messages while it is open, and calls that
    // arrive then should find the document in order and able to start again.
    if (isLost)
        say(0, "LibreOffice has ended. What was changed in " + (title_.empty() ? "the document" : title_) +
                   " since it was last saved is lost.");
}

void Document::tell(Head head, const std::string& text) {
    if (!running_) return;
    // These leave the document as it is, as far as can be told beforehand: the mouse, the view,
    // keys released or merely moving, and copying or selecting. The rest counts as a change at
    // once. `seen` and `save` go to running_->tell() directly and so don't come through here.
    const bool isNeutral =
        head.kind == Kind::mouse || head.kind == Kind::view ||
        (head.kind == Kind::key && (head.values[0] != pressed || onlyMoves(head.values[2], isSheet_))) ||
        (head.kind == Kind::command && onlyCopies(text));
    running_->tell(head, text);
    if (!isNeutral) dataChanged();
}

// Told before the office has done it, since an application may ask next whether something is to be saved.
void Document::dataChanged() {
    // Set before the sink is called, as it may ask IsDirty() from within the call.
    isChanged_ = true;
    constexpr FORMATETC all{0, DVASPECT_CONTENT, -1, TYMED_NULL};
    const STGMEDIUM none{};
    // Tells that there is new data without sending it: the medium is empty. The copied pointer
    // keeps the sink alive should it be taken off during the call.
    if (const Counted<IAdviseSink> sink = dataSink_) sink->OnDataChange(&all, &none);
}

void Document::viewChanged() {
    if (const Counted<IAdviseSink> sink = viewSink_) sink->OnViewChange(viewAspect_, -1);
}

// ---- storing

HRESULT Document::GetClassID(GUID* out) {
    *out = isSheet_ ? ole::sheet_document_class : ole::letter_document_class;
    return S_OK;
}

HRESULT Document::IsDirty() {
    if (ownWindow_) withinMemory(E_OUTOFMEMORY, [&] { return takeFromOwnWindow(); });
    // S_OK means changed, S_FALSE unchanged. Either the bytes are not stored yet, or the office
    // has something newer than the bytes.
    return isUnstored_ || isAhead() ? S_OK : S_FALSE;
}

HRESULT Document::InitNew(IStorage*) {
    // Nothing to prepare: content_ begins without a format, for which run() has the office make a
    // new document.
    return S_OK;
}

HRESULT Document::Load(IStorage* storage) {
    if (!storage) return E_INVALIDARG;
    return withinMemory(E_OUTOFMEMORY, [&] { return content_.load(storage); });
}

HRESULT Document::Load(const char16_t* path, uint32_t) {
    return withinMemory(E_OUTOFMEMORY, [&] {
        // Remembered for saving without a path, and to recognize a link: a file without a site is
        // opened itself, not as a copy.
        file_ = hostPath(path);
        return content_.loadFile(file_);
    });
}

HRESULT Document::Save(IStorage* storage, int32_t sameAsLoad) {
    if (!storage) return E_INVALIDARG;
    return withinMemory(E_OUTOFMEMORY, [&] {
        // A file that the office can't open would become a place that shows nothing, instead of the document that was there.
        HRESULT result = file_.empty() || missingPart() ? S_OK : run();
        // From here the order matters: first the latest bytes, then a format that can be stored,
        // then the storing.
        if (result >= 0) result = keepUpToDate();
        // save() refuses other formats. The office has opened such a file to save it as ODF, so
        // after takeOver() the format is open.
        if (result >= 0 && content_.format() == Content::Format::other) result = takeOver();
        if (result >= 0) result = content_.save(storage);
        // Asked after saving, since save() removes old streams that no longer fit. If they are
        // still there, they belong to these bytes and no conversion is needed.
        const bool isUnknown = storage->IsFile() == S_OK && !Content::hasOldFormat(storage);
        if (result >= 0 && isUnknown && !missingPart()) result = saveForOthers(storage);
        // Without sameAsLoad this was a copy to somewhere else, and the object's own storage still
        // lacks the bytes.
        if (result >= 0 && sameAsLoad) isUnstored_ = false;
        return result;
    });
}

HRESULT Document::SaveCompleted(IStorage* storage) {
    if (storage) isUnstored_ = false;   // it keeps none, but the window has this one from now on
    return S_OK;
}

HRESULT Document::saveForOthers(IStorage* file) {
    if (const HRESULT result = run(); result < 0) return result;
    const std::shared_ptr<Running> running = running_;
    const std::string path = running->folder() + (isSheet_ ? "/converted.xls" : "/converted.doc");
    Message answer;
    Content converted;
    HRESULT result = running->ask({Kind::convert}, path, &answer);
    if (result >= 0) result = converted.loadFile(path);
    // save() writes the shown part too, and an empty one would replace that of the document.
    converted.shown = content_.shown;
    // The converted bytes are a compound file, so their streams are added beside the open one that
    // Save() has just written.
    return result < 0 ? result : converted.save(file);
}

HRESULT Document::Save(const char16_t* path, int32_t) {
    return withinMemory(E_OUTOFMEMORY, [&] {
        const HRESULT result = keepUpToDate();
        // Without a path it goes to the file that it was loaded from.
        return result < 0 ? result : content_.write(path ? hostPath(path) : file_);
    });
}

// ---- in the window

HRESULT Document::SetClientSite(IOleClientSite* site) {
    // Ends the activation while site_ is still known.
    if (!site) InPlaceDeactivate();
    site_ = Counted(site);
    return S_OK;
}

HRESULT Document::GetClientSite(IOleClientSite** out) {
    *out = Counted(site_).detach();
    return S_OK;
}

HRESULT Document::SetHostNames(const char16_t*, const char16_t* object) {
    return withinMemory(E_OUTOFMEMORY, [&] { return title_ = utf8(object), S_OK; });
}

HRESULT Document::Close(uint32_t save) {
    const Counted<IOleObject> held(this);
    // Leaving the menus has the office finish what is being typed, so this comes before the
    // question whether something changed.
    InPlaceDeactivate();
    // Saving may fetch the bytes from the own window or the hidden office, so both are let go
    // afterwards.
    if (save != OLECLOSE_NOSAVE && IsDirty() == S_OK && site_) Counted(site_)->SaveObject();
    ownWindow_.reset();
    script_ = {};
    running_.reset();
    return S_OK;
}

HRESULT Document::DoVerb(int32_t verb, const MSG* message, IOleClientSite* site, int32_t, HWND window, const RECT*) {
    constexpr int32_t open_verb = 1;
    const Counted<IOleObject> held(this);
    // These two need no office, so they are answered before a missing part is complained about.
    if (verb == OLEIVERB_HIDE) return InPlaceDeactivate();
    if (verb == OLEIVERB_DISCARDUNDOSTATE) return S_OK;
    if (const char* const missing = missingPart())
        return withinMemory(E_FAIL, [&] { return say(window, missing), E_FAIL; });
    switch (verb) {
    case open_verb:
    case OLEIVERB_OPEN: return open();
    case OLEIVERB_PRIMARY:
    case OLEIVERB_SHOW:
    case OLEIVERB_UIACTIVATE:
    case OLEIVERB_INPLACEACTIVATE: break;
    default:
        // An unknown negative verb is refused. A positive one is carried out like the primary
        // verb, and the end of this function tells that it was unknown.
        if (verb < 0) return E_NOTIMPL;
    }
    if (ownWindow_) return S_OK;   // the person is at it there
    return withinMemory(E_OUTOFMEMORY, [&] {
        HRESULT result = run();
        // run() gives E_FAIL when something is thrown during the start, or passes on the office's
        // own answer; other results are returned without a message.
        if (result == E_FAIL) say(window, "LibreOffice can't open the document: it is damaged, or has a password.");
        if (result < 0) return result;
        if (!site) return open();
        if (!inPlace_) inPlace_ = std::make_shared<InPlace>(*this);
        const std::shared_ptr<InPlace> inPlace = inPlace_;
        result = inPlace->activate(site, verb != OLEIVERB_INPLACEACTIVATE,
                                   message && message->message == WM_LBUTTONDBLCLK ? message : nullptr);
        // Undone if it didn't succeed, but not when a call from within has already replaced or
        // ended this activation.
        if (result != S_OK && inPlace == inPlace_) InPlaceDeactivate();
        // S_FALSE means that it can't be active in this place, so the document opens in a window
        // of its own.
        if (result == S_FALSE) return open();
        // Verb 5 that worked gives OLEOBJ_S_INVALIDVERB, which still counts as success; verb 0
        // gives the plain result.
        return result < 0 || verb <= 0 ? result : OLEOBJ_S_INVALIDVERB;
    });
}

HRESULT Document::open() {
    const Counted<IOleObject> held(this);
    if (ownWindow_) return S_OK;
    InPlaceDeactivate();
    return withinMemory(E_FAIL, [&] {
        // For a link the office's window works on the file itself. An embedded document is brought
        // up to date first, because its hidden office is ended below and would take the changes
        // with it.
        const bool isLink = !file_.empty() && !site_;
        if (const HRESULT result = isLink ? S_OK : keepUpToDate(); result < 0) return result;
        if (!office::Process::hasDisplay()) return E_FAIL;
        ownWindow_ = std::make_unique<OwnWindow>(isLink ? file_ : path().substr(1), isLink ? nullptr : &content_);
        // It speaks to the process that ends here; script() makes a new one for the own window
        // when it is needed.
        script_ = {};
        running_.reset();   // there is one place to change it
        // The window is looked at four times a second, until lookAtOwnWindow() finds none and
        // stops the timer.
        SetTimer(listener(), look_timer, look_interval, nullptr);
        if (site_) Counted(site_)->OnShowWindow(1);
        return S_OK;
    });
}

// What is in the office's own window: is it changed, saved, or closed?
void Document::timePassed() {
    const Counted<IOleObject> held(this);
    withinMemory(0, [&] {
        const Counted<IOleClientSite> site = site_;
        // What was saved in the own window went to a file of ours, so the window that holds the
        // object is asked to store it as well.
        if (lookAtOwnWindow() && site) site->SaveObject();
        // The window may have closed just now, so this is asked again. Once isChanged_ is set the
        // office isn't asked until it is cleared.
        if (Counted<IDispatch> seen; isInOwnWindow() && !isChanged_ && script(&seen) >= 0 && isAhead()) dataChanged();
        return 0;
    });
}

bool Document::lookAtOwnWindow() {
    if (!ownWindow_) {
        KillTimer(listener(), look_timer);
        return false;
    }
    // isOpen is asked first. The other way round, a save followed at once by closing could fall
    // between the two questions and be missed.
    const bool isOpen = ownWindow_->isOpen(),
               wasSaved = ownWindow_->wasSaved() && content_.loadFile(ownWindow_->file()) >= 0;
    if (wasSaved) {
        // Then script_ belongs to the hidden process that is dropped next.
        if (!isInOwnWindow()) script_ = {};
        running_.reset();   // has the old one
        if (run() >= 0) viewChanged();
        isChanged_ = false;
        // With a site the new bytes must still reach its storage; a link's file already has them.
        isUnstored_ = static_cast<bool>(site_);
        if (const Counted<IAdviseSink> sink = objectSink_; sink && !site_) sink->OnSave();
    }
    // run() and viewChanged() call others, who may have closed the document meanwhile.
    if (isOpen || !ownWindow_) return wasSaved;
    ownWindow_.reset();
    script_ = {};
    // What wasn't saved there is gone with the window.
    isChanged_ = false;
    if (site_)
        Counted(site_)->OnShowWindow(0);
    else if (const Counted<IAdviseSink> sink = objectSink_)
        sink->OnClose();   // a link's file is with others again
    return wasSaved;
}

HRESULT Document::takeFromOwnWindow() {
    const Counted<IOleObject> held(this);
    Counted<IDispatch> seen;
    HRESULT result = S_OK;
    if (isInOwnWindow() && script(&seen) >= 0)
        result = query<IPersistFile>(seen.get())->Save(nullptr, !platform::isUnprompted());
    lookAtOwnWindow();
    // If the window has closed meanwhile, a failed save no longer matters: the bytes are those of
    // its last save.
    return ownWindow_ ? result : S_OK;
}

HRESULT Document::GetWindow(HWND* out) {
    *out = inPlace_ ? inPlace_->window() : 0;
    return *out ? S_OK : E_FAIL;
}

HRESULT Document::UIDeactivate() {
    const Counted<IOleObject> held(this);
    const std::shared_ptr<InPlace> inPlace = inPlace_;
    if (inPlace && inPlace->hasMenus()) {
        // Told directly, as tell() would count a save as a change.
        if (running_ && isChanged_) running_->tell({Kind::save});   // ends what is being typed
        inPlace->leaveMenus();
    }
    return S_OK;
}

HRESULT Document::InPlaceDeactivate() {
    if (!inPlace_) return S_OK;
    UIDeactivate();
    // Cleared before end() is called, so that a nested call returns at the top. It can be null
    // already if leaving the menus led here.
    if (const std::shared_ptr<InPlace> inPlace = std::exchange(inPlace_, nullptr)) inPlace->end();
    show(askedSize_, content_.shown);   // from the beginning again
    return S_OK;
}

HRESULT Document::SetObjectRects(const RECT* position, const RECT*) {
    if (!position) return E_INVALIDARG;
    if (inPlace_) inPlace_->place(*position);
    return S_OK;
}

HRESULT Document::TranslateAccelerator(const MSG* message) {
    const Counted<IOleObject> held(this);
    const std::shared_ptr<InPlace> inPlace = inPlace_;
    // S_FALSE leaves the key to the application.
    if (!inPlace || !message || message->window != inPlace->window()) return S_FALSE;
    return withinMemory(S_FALSE, [&] { return inPlace->takeKey(*message) ? S_OK : S_FALSE; });
}

HRESULT Document::OnDocWindowActivate(int32_t active) {
    const Counted<IOleObject> held(this);
    if (const std::shared_ptr<InPlace> inPlace = inPlace_) inPlace->showMenus(active);
    return S_OK;
}

HRESULT Document::GetObject(const char16_t* item, const GUID& id, void** out) {
    if (!item || !out) return E_INVALIDARG;
    *out = nullptr;
    return withinMemory(E_OUTOFMEMORY, [&] {
        Counted<Document> part;
        *part.out() = new Document(isSheet_);
        part->file_ = file_;
        part->item_ = utf8(item);
        // The part is a document of its own with the same bytes, and run() starts a separate
        // office for it.
        part->content_ = content_;
        // The office is asked to open the file together with the item's name, so an item that
        // doesn't exist makes this fail.
        const HRESULT result = part->run();   // which knows whether it is there
        return result < 0 ? result : part->QueryInterface(id, out);
    });
}

// ---- scripts

HRESULT Document::script(Counted<IDispatch>* out) {
    // Made at the first use and kept until its process is replaced; the places that end a process
    // clear script_ too.
    if (!script_) {
        const bool isSeen = isInOwnWindow();   // there is one place to change it
        if (isSeen && !office::Process::isListening(ownWindow_->address())) return OLE_E_NOTRUNNING;   // it is starting
        if (const HRESULT result = isSeen ? S_OK : run(); result < 0) return result;
        const std::shared_ptr<Running> running = running_;
        const HMODULE module = LoadLibraryA("office80.dll");
        const auto make =
            reinterpret_cast<decltype(&OfficeDocument)>(module ? GetProcAddress(module, "OfficeDocument") : nullptr);
        if (!make) return REGDB_E_CLASSNOTREG;
        Counted<IDispatch> made;
        // A file name is passed for links alone; with a site it is empty.
        const std::string linked = site_ ? "" : file_;
        if (const HRESULT result =
                make((isSeen ? ownWindow_->address() : running->address()).c_str(), linked.c_str(), made.out());
            result < 0)
            return result;
        // While it was made the process may have ended, or the document moved to its own window.
        // The object would then speak to the wrong one, so it isn't kept.
        if (running != running_ || isSeen != isInOwnWindow()) return RPC_E_SERVER_DIED;
        script_ = made;
    }
    *out = script_;
    return S_OK;
}

bool Document::isAhead() {
    const Counted<IDispatch> script = script_;
    // Scripts change the document without passing through tell(), so isChanged_ alone isn't enough
    // once there is a script object. Without one there is nothing more to ask.
    if (isChanged_ || !script) return isChanged_;
    const char16_t* const name = u"Saved";
    DISPID member;
    DISPPARAMS none{};
    automation::Value saved;
    if (script->GetIDsOfNames(IID_NULL, &name, 1, 0, &member) < 0 ||
        script->Invoke(member, IID_NULL, 0, DISPATCH_PROPERTYGET, &none, &saved, nullptr, nullptr) < 0) {
        script_ = {};
        // For the hidden office the answer is yes, so that the bytes are fetched rather than a
        // change missed.
        return !isInOwnWindow();   // it can't be told. That one is just closed, or begins anew
    }
    // The property is true when nothing has changed since the last save, so false means ahead. A
    // value of another type counts as not ahead.
    return saved.type == VT_BOOL && !saved.boolean;
}

HRESULT Document::GetIDsOfNames(const GUID& reserved, const char16_t* const* names, uint32_t count, LCID language,
                                DISPID* out) {
    const Counted<IOleObject> held(this);
    Counted<IDispatch> object;
    return withinMemory(E_OUTOFMEMORY, [&] {
        HRESULT result = script(&object);
        if (result >= 0) result = object->GetIDsOfNames(reserved, names, count, language, out);
        // The default member keeps its number, 0, which is why our own numbers begin at 1.
        if (result < 0 || *out == DISPID_VALUE) return result;
        // Callers may keep a number while script_ is replaced by an object that numbers its
        // members differently. So they get a place in members_ instead: the first name gets 1, the
        // second 2, and a name asked again its earlier number. Names after the first are those of
        // arguments and keep the object's numbers.
        const auto known = std::ranges::find(members_, names[0]);
        *out = static_cast<DISPID>(known - members_.begin()) + 1;
        // This may move the list and make `known` invalid, so the number is worked out before.
        if (known == members_.end()) members_.emplace_back(names[0]);
        return result;
    });
}

HRESULT Document::Invoke(DISPID member, const GUID& reserved, LCID language, uint16_t flags, DISPPARAMS* arguments,
                         VARIANT* result, EXCEPINFO* exception, uint32_t* badArgument) {
    const Counted<IOleObject> held(this);
    Counted<IDispatch> object;
    const HRESULT found = withinMemory(E_OUTOFMEMORY, [&] {
        const HRESULT made = script(&object);
        // Numbers that aren't from members_, such as 0 or the negative standard ones, go to the
        // object unchanged.
        if (made < 0 || member < 1 || static_cast<size_t>(member) > members_.size()) return made;
        const char16_t* const name = members_[static_cast<size_t>(member) - 1].c_str();
        // Replaces our number with the one that the present object has for this name.
        return object->GetIDsOfNames(IID_NULL, &name, 1, language, &member);
    });
    return found < 0 ? found
                     : object->Invoke(member, reserved, language, flags, arguments, result, exception, badArgument);
}
