// Linked objects: the program's object comes from the file, and the storage has only the file's name and the last picture.

#include <unordered_map>
#include <utility>

#include "platform/file.h"
#include "toolkit/embedding/embedded_object.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/message.h"

namespace platform::embedding {

namespace {

constexpr char16_t stream_name[] = u"\3Link";
// Both lengths in a stored head are held against most_units before memory is taken for the texts,
// so a damaged head can ask for at most 131072 bytes for each.
constexpr uint32_t format_version = 1, most_units = 65536;

// Goes to the stream byte for byte, so the order and sizes of these fields are the stored format.
// Whoever changes them must change format_version too, which loadLink() compares.
struct Head {
    uint32_t version, updateOption;
    GUID classId;
    uint64_t modified;
    uint32_t fileUnits, itemUnits;   // of the texts behind it
};
// 4 + 4 + 16 + 8 + 4 + 4: classId lies at 8 and modified at 24, a multiple of 8, so there is no
// padding with undefined bytes to be written.
static_assert(sizeof(Head) == 40);

uint64_t stampOf(const std::u16string& file) {   // 0 for a file that can't be read
    return withinMemory(uint64_t{0}, [&]() -> uint64_t {
        const std::string path = utf8Text(file.c_str());
        // Shared for writing as well, so that the stamp can be read while a program has the file
        // open to change it.
        const HANDLE opened =
            CreateFileA(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
        if (opened == INVALID_HANDLE_VALUE) return 0;
        const uint64_t stamp = GetFileChangeStamp(opened);
        CloseHandle(opened);
        return stamp;
    });
}

constexpr uint32_t look_interval = 1000;   // milliseconds

// Of this thread, by their timers.
std::unordered_map<uint32_t, EmbeddedObject*>& watching() {
    // A timer without a window belongs to the thread that set it, and so does its entry. The
    // entries are plain pointers that keep no object alive.
    thread_local std::unique_ptr<std::unordered_map<uint32_t, EmbeddedObject*>> all;
    if (!all) all = std::make_unique<std::unordered_map<uint32_t, EmbeddedObject*>>();
    return *all;
}

}   // namespace

// The source is built in full before it replaces link_, so running out of memory leaves the object
// as it was. The file must not be null; a null item means the whole document.
void EmbeddedObject::linkTo(const char16_t* file, const char16_t* item) {
    auto link = std::make_unique<LinkSource>();
    link->file = file;
    if (item) link->item = item;
    link_ = std::move(link);
}

// Goes from the file to its class, from the class to a new program object, and lets that load the
// file. What comes out is the document itself or, if the link names an item, the part that the
// document finds under that name.
HRESULT EmbeddedObject::openSource(Program& made) {
    const std::u16string file = link_->file, item = link_->item;   // a script may change them meanwhile
    if (file.empty()) return OLE_E_CANT_BINDTOSOURCE;
    GUID classId;
    HRESULT result = GetClassFile(file.c_str(), &classId);
    if (result < 0) return result;
    // IID_NULL stands for a class not yet known and accepts any. Otherwise a file that now belongs
    // to another class is refused, until BindToSource() with OLELINKBIND_EVENIFCLASSDIFF forgets
    // the old one.
    if (link_->classId != IID_NULL && link_->classId != classId) return OLE_E_CLASSDIFF;
    link_->classId = classId;
    // Taken before loading: if the file changes meanwhile, the older stamp is kept and the change
    // is still noticed later.
    const uint64_t stamp = stampOf(file);
    Counted<IPersistFile> document;
    result = CoCreateInstance(classId, IPersistFile::id, reinterpret_cast<void**>(document.out()));
    if (result < 0) return result;
    return callOutside(E_UNEXPECTED, [&] {
        if ((result = document->Load(file.c_str(), STGM_READWRITE)) < 0) return result;
        if (!item.empty()) {
            const auto parts = query<IOleItemContainer>(document.get());
            if (!parts || parts->GetObject(item.c_str(), IOleObject::id, reinterpret_cast<void**>(made.out())) < 0)
                return OLE_E_CANT_BINDTOSOURCE;
        } else {
            made = query<IOleObject>(document.get());
        }
        if (!made) return E_NOINTERFACE;
        // Loading ran code from outside, so link_ is tested again before it is written to.
        if (link_) link_->modified = stamp;
        return S_OK;
    });
}

// Takes the file as it is now for the known state, so that lookAtSource() doesn't see a
// difference. If it can't be read, the stamp is 0 and IsUpToDate() answers S_FALSE.
void EmbeddedObject::noteFileTime() {
    if (!link_) return;
    link_->modified = stampOf(link_->file);
    isChanged_ = true;
}

// Any program may change the file, and only one that was started from here tells.
void EmbeddedObject::watchSource() {
    // A timer is needed while a link has a sink to be told. Comparing this with watch_ makes
    // repeated calls harmless: they neither set a second timer nor end one twice.
    const bool isWatched = link_ && viewSink_;
    if (isWatched == (watch_ != 0)) return;
    if (!isWatched) {
        // The entry must go first, while watch_ still has its key; the exchange then sets the
        // field to 0.
        watching().erase(watch_);
        KillTimer(0, std::exchange(watch_, 0));
        return;
    }
    // The callback gets nothing but the timer's number, so the object is found through the map.
    watch_ = SetTimer(0, 0, look_interval, [](HWND, uint32_t, uint32_t timer, uint32_t) {
        const auto found = watching().find(timer);
        if (found == watching().end()) return;
        // Update() may make others let go of the object, so it is held until the callback is done.
        const Counted<IOleObject> held(found->second);
        found->second->lookAtSource();
    });
    // If no timer could be set, watch_ stays 0 and the next call tries again.
    if (watch_) watching()[watch_] = this;
}

void EmbeddedObject::lookAtSource() {
    if (program_ || isStarting_ || link_->updateOption != OLEUPDATE_ALWAYS) return;
    const uint64_t stamp = stampOf(link_->file);
    if (!stamp || stamp == link_->modified) return;
    // With 10 as the known stamp, a first look that finds 12 counts 1, and a second that finds 12
    // counts 2 and updates. Had the second found 13, counting would start again at 1. If updating
    // fails, the count goes on to 3 and this stamp isn't tried again.
    if (std::exchange(link_->seen, stamp) != stamp) link_->timesSeen = 0;
    if (++link_->timesSeen == 2) Update();   // once, and not while it is being written
}

HRESULT EmbeddedObject::IsUpToDate() {
    // The first test matters: a file that can't be read has the stamp 0, which would otherwise
    // equal a source never bound.
    if (link_) return link_->modified && link_->modified == stampOf(link_->file) ? S_OK : S_FALSE;
    return ask<IOleObject>(S_OK, [](IOleObject& program) { return program.IsUpToDate(); });
}

HRESULT EmbeddedObject::SetUpdateOptions(uint32_t option) {
    if (!link_) return E_FAIL;
    if (option != OLEUPDATE_ALWAYS && option != OLEUPDATE_ONCALL) return E_INVALIDARG;
    isChanged_ |= link_->updateOption != option;
    link_->updateOption = option;
    return S_OK;
}

HRESULT EmbeddedObject::GetUpdateOptions(uint32_t* out) {
    *out = link_ ? link_->updateOption : 0;
    return link_ ? S_OK : E_FAIL;
}

HRESULT EmbeddedObject::SetSource(const char16_t* file, const char16_t* item, const GUID& classId) {
    if (!link_) return E_FAIL;
    return withinMemory([&] {
        // Copied before Close(), since the arguments may point into the link that is changed
        // below, and since a lack of memory then leaves the old source in place.
        const std::u16string newFile = file ? file : u"", newItem = item ? item : u"";
        const Counted<IOleObject> self(this);
        Close(OLECLOSE_NOSAVE);   // that of the old source
        link_->file = newFile;
        link_->item = newItem;
        link_->classId = classId;
        // Nothing of the new source has been loaded, so IsUpToDate() says S_FALSE until it is
        // bound.
        link_->modified = 0;
        isChanged_ = true;
        return S_OK;
    });
}

HRESULT EmbeddedObject::GetSource(BSTR* file, BSTR* item) {
    if (!link_) return E_FAIL;
    if (file) *file = SysAllocString(link_->file.c_str());
    if (item) *item = SysAllocString(link_->item.c_str());
    // A link without an item gives an empty text, not null, so null here means that memory ran
    // out.
    return (file && !*file) || (item && !*item) ? E_OUTOFMEMORY : S_OK;
}

HRESULT EmbeddedObject::BindToSource(uint32_t flags) {
    if (!link_) return E_FAIL;
    // The expected class is forgotten only while nothing runs; openSource() then takes whatever
    // class the file has.
    if (!program_ && flags & OLELINKBIND_EVENIFCLASSDIFF) link_->classId = IID_NULL;
    return Run();
}

HRESULT EmbeddedObject::GetBoundSource(IUnknown** out) {
    *out = link_ ? Program(program_).detach() : nullptr;
    return *out ? S_OK : E_FAIL;
}

HRESULT EmbeddedObject::UnbindSource() {
    return link_ ? Close(OLECLOSE_NOSAVE) : E_FAIL;
}

// ---- in the storage

HRESULT EmbeddedObject::saveLink(IStorage* storage) const {
    // An object that isn't a link writes no stream, and loadLink() takes a missing stream to mean
    // just that.
    if (!link_) return S_OK;
    const Head head{format_version,
                    link_->updateOption,
                    link_->classId,
                    link_->modified,
                    static_cast<uint32_t>(link_->file.size()),
                    static_cast<uint32_t>(link_->item.size())};
    Counted<IStream> stream;
    HRESULT result =
        storage->CreateStream(stream_name, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, stream.out());
    if (result >= 0) result = stream->Write(&head, sizeof head, nullptr);
    // The texts follow without a terminator, as the head has their lengths: "a.txt" counts 5 units
    // and takes 10 bytes. After a failure the remaining writes are skipped.
    for (const std::u16string* text : {&link_->file, &link_->item})
        if (result >= 0) result = stream->Write(text->data(), static_cast<uint32_t>(2 * text->size()), nullptr);
    return result;
}

void EmbeddedObject::loadLink(IStorage* storage) {
    Counted<IStream> stream;
    if (storage->OpenStream(stream_name, STGM_READ | STGM_SHARE_EXCLUSIVE, stream.out()) < 0) return;
    auto link = std::make_unique<LinkSource>();
    Head head;
    uint32_t got = 0;
    if (stream->Read(&head, sizeof head, &got) >= 0 && got == sizeof head && head.version == format_version &&
        head.fileUnits <= most_units && head.itemUnits <= most_units) {
        link->classId = head.classId;
        link->modified = head.modified;
        // Other stored values leave the option that a new LinkSource has.
        if (head.updateOption == OLEUPDATE_ONCALL) link->updateOption = OLEUPDATE_ONCALL;
        for (const auto& [text, units] : {std::pair{&link->file, head.fileUnits}, {&link->item, head.itemUnits}}) {
            text->resize(units);
            // A text that was cut short is dropped whole, as half a name could lead to another
            // file. openSource() refuses an empty one.
            if (stream->Read(text->data(), 2 * units, &got) < 0 || got != 2 * units) text->clear();
        }
    }
    link_ = std::move(link);   // a damaged one leads nowhere, but is still a link
}

}   // namespace platform::embedding
