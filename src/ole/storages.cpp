/*
 * Opens, saves, copies and closes compound storages and their streams, as counted objects behind
 * exported functions. Such a function checks its pointers, runs a method or a call on the open
 * content, and turns the resulting code into a status, often with a table of numbers for scripts.
 * Open objects form a tree: a member holds a reference to its parent, while the parent lists its
 * members by plain pointers. Members must therefore take themselves off that list before they let
 * go of the parent. The count of active objects rises when content is opened and falls when it is
 * let go.
 */
#include "ole/storages.h"

#include <algorithm>
#include <cstring>
#include <optional>
#include <span>

#include "ole/application.h"
#include "ole/controls/control.h"
#include "ole/status.h"
#include "platform/compound/element.h"
#include "platform/compound/format.h"
#include "platform/file.h"
#include "platform/within_memory.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/list_controls.h"
#include "toolkit/message.h"

using namespace platform;
using namespace platform::embedding;

namespace {

// Methods return one of these codes, or 0 for success. The exported functions turn them into a
// status, so a bare code shouldn't leave this file.
enum StorageCode : int32_t {
    no_storage = -4010,
    null_parameter = -4015,
    no_stream = -4035,
    stream_has_no_content = -4036,
    not_read = -4037,
    not_written = -4038,
    not_placed = -4039,
    no_information = -4040,
    bad_share = -4041,
    bad_access = -4042,
    bad_stream_access = -4043,
    bad_stream_share = -4044,
    no_memory_for_stream = -4045,
    stream_not_opened = -4046,
    stream_is_closed = -4048,
    bad_stream_name = -4049,
    stream_access_denied = -4050,
    stream_exists = -4051,
    no_such_stream = -4052,
    stream_is_open = -4053,
    bad_origin = -4055,
    storage_is_closed = -4059,
    no_such_member = -4060,
    member_exists = -4061,
    no_resources = -4062,
    member_access_denied = -4063,
    storage_reverted = -4064,
    bad_parameter = -4065,
    member_failed = -4066,
    no_storage_file = -4070,
    parent_is_closed = -4089,
    target_is_closed = -4099,
    bad_target_name = -4100,
    storage_of_stream_is_closed = -4103,
    target_exists = -4112,
    no_memory_for_target = -4113,
    too_many_files = -4114,
    target_access_denied = -4115,
    storage_not_opened = -4136,
    no_memory_for_storage = -6017,
    file_not_made = -6018,
    not_copied = -6050,
    target_not_committed = -6051,
    not_committed = -6052,
    bad_source = -6053,
    null_member_name = -6092,
    null_answer = -6093,
};

// The number of a script for each code that has one of its own.
constexpr ole::Number of_opening_storage[] = {{storage_not_opened, -3}, {parent_is_closed, -2}, {no_storage_file, -1}};
// A number has a meaning only together with its table: -1 is storage_is_closed here but
// no_storage_file on opening. Each exported function has to pass the table that fits its work.
constexpr ole::Number of_storage[] = {
    {storage_is_closed, -1},    {no_such_member, -2},   {no_resources, -3},
    {member_access_denied, -4}, {storage_reverted, -5}, {member_exists, -6},
};
// not_copied, file_not_made and target_not_committed have no entry, so scripts have no number of
// their own for them.
constexpr ole::Number of_saving_as[] = {
    {storage_is_closed, -1},    {bad_target_name, -2}, {target_is_closed, -3},     {target_exists, -4},
    {no_memory_for_target, -5}, {too_many_files, -6},  {target_access_denied, -7},
};
constexpr ole::Number of_opening_stream[] = {
    {no_such_stream, -1},       {stream_exists, -2},   {stream_is_open, -3}, {storage_of_stream_is_closed, -4},
    {stream_access_denied, -5}, {bad_stream_name, -6},
};
// Reading and writing share -2, as a script knows which of the two it has called.
constexpr ole::Number of_stream[] = {{stream_is_closed, -1}, {not_read, -2}, {not_written, -2}};

// Two names are the same when neither sorts before the other. This keeps to the order that
// compound files use for names, which a plain comparison of units might not.
bool isSameName(std::u16string_view a, std::u16string_view b) {
    return !compound::nameBefore(a, b) && !compound::nameBefore(b, a);
}

// STGM_ bits; nothing for a number that means none.
std::optional<uint32_t> accessBits(int32_t access) {
    // STGM_READ is itself 0, so 0 can't stand for a bad number and the result has to be optional:
    // 1 gives the value 0, while 3 gives nothing.
    switch (access) {
    case 0:
    case not_given: return STGM_READWRITE;
    case 1: return STGM_READ;
    case 2: return STGM_WRITE;
    default: return std::nullopt;
    }
}
// For storages alone. Streams can't be shared, and KZROISTREAM::open tests their number itself.
std::optional<uint32_t> shareBits(int32_t share) {
    switch (share) {
    case 0:
    case not_given: return STGM_SHARE_EXCLUSIVE;
    case 1: return STGM_SHARE_DENY_NONE;
    case 2: return STGM_SHARE_DENY_READ;
    case 3: return STGM_SHARE_DENY_WRITE;
    default: return std::nullopt;
    }
}

// A system error within the storage facility's failure range: path not found is 3, which makes
// 0x80030003.
constexpr HRESULT no_such_folder = static_cast<HRESULT>(0x80030000 | ERROR_PATH_NOT_FOUND);
constexpr HRESULT too_many_open_files = static_cast<HRESULT>(0x80030000 | ERROR_TOO_MANY_OPEN_FILES);

// Used for deleting and renaming. What isn't listed becomes member_failed, which has no number in
// of_storage.
int32_t codeOfMember(HRESULT result) {
    switch (result) {
    case S_OK: return 0;
    case STG_E_FILENOTFOUND: return no_such_member;
    case STG_E_FILEALREADYEXISTS: return member_exists;
    case STG_E_ACCESSDENIED: return member_access_denied;
    case STG_E_INVALIDNAME: return bad_parameter;
    case STG_E_REVERTED: return storage_reverted;
    case E_OUTOFMEMORY: return no_resources;
    default: return member_failed;
    }
}

// The same for the target of a copy, where a name that exists or is denied needs codes other than
// a member's.
int32_t codeOfTarget(HRESULT result) {
    switch (result) {
    case S_OK: return 0;
    case too_many_open_files: return too_many_files;
    case STG_E_ACCESSDENIED: return target_access_denied;
    case STG_E_FILEALREADYEXISTS: return target_exists;
    case STG_E_INVALIDNAME: return bad_target_name;
    case E_OUTOFMEMORY: return no_memory_for_target;
    default: return file_not_made;
    }
}

template <class Made>
int32_t make(Made** out, int32_t withoutMemory) {
    // The caller's pointer is null before anything can fail, so a caller may test it instead of
    // the status. Allocation doesn't throw, and a lack of memory becomes the given code.
    if (!out) return ole::status(null_parameter);
    *out = nullptr;
    if (!ole::application()) return ole::status(ole::not_begun, ole::not_begun_failure);
    *out = new (std::nothrow) Made;
    return *out ? 0 : ole::status(withoutMemory);
}

// What an exported function does with its object: the work as a whole fails when memory runs out.
template <class Work>
int32_t withStorage(KZROISTORAGE* storage, std::span<const ole::Number> numbers, Work work) {
    if (!storage) return ole::status(no_storage);
    return ole::statusFor(withinMemory(int32_t{ole::out_of_memory}, work), numbers);
}
template <class Work>
int32_t withOpenStorage(KZROISTORAGE* storage, std::span<const ole::Number> numbers, Work work) {
    // The test runs inside the work, so that storage_is_closed goes through the table of numbers
    // like the codes of the work.
    return withStorage(storage, numbers, [&] { return storage->content() ? work() : int32_t{storage_is_closed}; });
}
// Hands the open content to the work, so that the work needs no test of its own. Unlike
// withStorage it doesn't catch a lack of memory; what allocates has to go through withinMemory
// itself.
template <class Work>
int32_t withOpenStream(KZROISTREAM* stream, Work work) {
    if (!stream) return ole::status(no_stream);
    return ole::statusFor(stream->content() ? work(*stream->content()) : stream_is_closed, of_stream);
}

}   // namespace

// ---- storages

KZROISTORAGE::~KZROISTORAGE() {
    // Each open stream or inner storage holds a reference to this one, so the count can't reach
    // zero before they are closed.
    end();   // nothing is open in it any more
}

// Takes over opened content. The storage must have been emptied by clear() or end() before, or the
// old parent would keep it in its list and the count of active objects would be one too high.
void KZROISTORAGE::enter(Counted<IStorage> content, KZROISTORAGE* parent, const char* name) {
    name_ = name ? name : "";
    if (parent) {
        parent->storages_.push_back(this);
        // Held takes over a reference and doesn't add one, hence the retain() before it.
        parent->retain();
        parent_ = Held(parent);
    }
    content_ = std::move(content);
    KZROI_ActiveObjectAdded();
}

void KZROISTORAGE::leaveParent() {
    if (!parent_) return;
    // Off the list first: letting go of parent_ may delete the parent, and its list with it.
    std::erase(parent_->storages_, this);
    parent_ = {};
}

int32_t KZROISTORAGE::open(KZROI_STORAGE_OPENING& opening) {
    // What was open is closed without saving, and this happens before the arguments are checked. A
    // call with a bad access number therefore still leaves the storage closed.
    clear();
    if (opening.source == 2) {
        Counted<IStorage> made;
        // Without a path StgCreateDocfile makes a temporary file of its own, so this storage has
        // neither name nor parent. Name, access and share of the opening aren't looked at.
        if (StgCreateDocfile(nullptr, STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE, made.out()) != S_OK)
            return file_not_made;
        enter(std::move(made), nullptr, nullptr);
        isWritable_ = true;
        return 0;
    }
    if (opening.source != 0) return bad_source;
    const auto access = accessBits(opening.access), share = shareBits(opening.share);
    if (!access) return bad_access;
    if (!share) return bad_share;
    if (!opening.name) return null_parameter;
    const uint32_t mode = *access | *share;
    if (const int32_t failed = opening.parent ? openMember(opening, mode) : openFile(opening, mode)) return failed;
    // save() commits only storages that were opened for writing.
    isWritable_ = *access != STGM_READ;
    return 0;
}

int32_t KZROISTORAGE::openFile(KZROI_STORAGE_OPENING& opening, uint32_t mode) {
    const uint32_t attributes = GetFileAttributesA(opening.name);
    // A missing file gives all bits set, the folder bit among them. Without the first test it
    // would pass for a folder and never be made.
    if (attributes != ~uint32_t{0} && attributes & FILE_ATTRIBUTE_DIRECTORY) return no_storage_file;
    const std::u16string path = wideText(opening.name);
    Counted<IStorage> file;
    // Starting from "not found" lets a new file skip the opening and go straight to the part that
    // makes it.
    HRESULT result = STG_E_FILENOTFOUND;
    if (!opening.isNew) result = StgOpenStorage(path.c_str(), mode, file.out());
    if (result == STG_E_FILENOTFOUND) {
        // A file that is opened just for reading isn't made when it is missing. In the other cases
        // isNew is set, which tells the caller that the file was made here.
        if ((mode & (STGM_READWRITE | STGM_WRITE)) == 0) return no_storage_file;
        opening.isNew = true;
        result = StgCreateDocfile(path.c_str(), mode | STGM_CREATE, file.out());
    }
    // These mean that there is no usable storage file at that path, which scripts see as -1. Other
    // failures become -3.
    if (result == STG_E_INVALIDHEADER || result == STG_E_INVALIDNAME || result == no_such_folder)
        return no_storage_file;
    if (result != S_OK) return storage_not_opened;
    enter(std::move(file), nullptr, opening.name);
    return 0;
}

int32_t KZROISTORAGE::openMember(const KZROI_STORAGE_OPENING& opening, uint32_t mode) {
    // A storage that is to be opened in itself ends here too: clear() in open() has just closed
    // it, so its content is null.
    IStorage* outer = opening.parent->content();
    if (!outer) return parent_is_closed;
    const std::u16string name = wideText(opening.name);
    Counted<IStorage> inner;
    HRESULT result = opening.isNew ? outer->CreateStorage(name.c_str(), mode | STGM_CREATE, inner.out())
                                   : outer->OpenStorage(name.c_str(), mode, inner.out());
    // A missing member is made only under the default mode, access 0 with share 0. With access 2,
    // for writing only, the same case ends as storage_not_opened.
    if (result == STG_E_FILENOTFOUND && mode == (STGM_READWRITE | STGM_SHARE_EXCLUSIVE))
        result = outer->CreateStorage(name.c_str(), mode, inner.out());
    if (result != S_OK) return storage_not_opened;
    enter(std::move(inner), opening.parent, opening.name);
    return 0;
}

void KZROISTORAGE::clear() {
    retain();
    const Held held(this);   // its last member may be all that holds it
    // Members end before the storage's own content, and nothing is saved. Each round has to take
    // its element off the list, or the loop wouldn't end; close() does so for streams, and
    // leaveParent() for inner storages.
    while (!controls_.empty()) {
        KZROICONTROL* control = controls_.back();
        control->detach();
        control->clear();
    }
    while (!streams_.empty()) streams_.back()->close();
    while (!storages_.empty()) storages_.back()->clear();
    end();
}

void KZROISTORAGE::end() {
    // Counted down only if something was open, so end() may run twice, as when the destructor
    // follows clear().
    if (content_) KZROI_ActiveObjectRemoved();
    content_ = {};
    name_.clear();
    isWritable_ = false;
    // Comes last, so that the outer storage is still held while the inner content is let go.
    leaveParent();
}

int32_t KZROISTORAGE::save() {
    if (!content_) return storage_is_closed;
    int32_t failed = 0;
    // Saving a control may change controls_, so the loop runs over a copy and looks each control
    // up again before touching it. A failure doesn't stop the others, and the last code is the one
    // returned.
    for (KZROICONTROL* control : std::vector(controls_))
        if (std::ranges::find(controls_, control) != controls_.end())   // a script may have ended it
            if (const int32_t code = control->save(true)) failed = code;
    // Saving a control may also have closed this storage.
    if (!content_) return storage_is_closed;
    for (KZROISTORAGE* storage : storages_)
        if (const int32_t code = storage->save()) failed = code;
    while (!streams_.empty()) streams_.back()->close();
    // Inner storages are saved and streams closed before the commit, so that it includes what they
    // wrote. A stream that was open here must be opened again after a save. The commit is tried
    // even if a member failed, and its own failure replaces the earlier code; a storage opened for
    // reading skips it.
    return !isWritable_ || content_->Commit() == S_OK ? failed : not_committed;
}

// From then on this is the copy. Nobody goes on writing into the old one: what was open there is closed.
int32_t KZROISTORAGE::saveAs(const KZROI_STORAGE_COPY& copy) {
    if (!content_) return storage_is_closed;
    if (!copy.name || !*copy.name) return bad_target_name;
    if (copy.parent && !copy.parent->content()) return target_is_closed;
    constexpr uint32_t mode = STGM_CREATE | STGM_SHARE_EXCLUSIVE | STGM_READWRITE;
    const std::u16string name = wideText(copy.name);
    // Goes up from the target's parent to the outermost storage. If A is to be copied into B and B
    // lies in A, the walk meets A and stops.
    for (const KZROISTORAGE* outer = copy.parent; outer; outer = outer->parent_.get())
        if (outer == this) return not_copied;   // into itself
    // An open storage can't make room for a copy: this one may lie there.
    if (copy.parent && std::ranges::any_of(copy.parent->storages_, [&](const KZROISTORAGE* open) {
            return isSameName(wideText(open->name_), name);
        }))
        return target_access_denied;
    // Has to be asked before the target is made, since the file is there afterwards in either
    // case.
    const bool isNewFile = !copy.parent && GetFileAttributesA(copy.name) == ~uint32_t{0};
    Counted<IStorage> target;
    if (const int32_t failed =
            codeOfTarget(copy.parent ? copy.parent->content()->CreateStorage(name.c_str(), mode, target.out())
                                     : StgCreateDocfile(name.c_str(), mode, target.out())))
        return failed;
    // Up to the end of the commit this storage is untouched, so any failure until then leaves it
    // open as it was.
    int32_t failed = content_->CopyTo(target.get()) == S_OK ? 0 : not_copied;
    if (!failed && target->Commit() != S_OK) failed = target_not_committed;
    if (failed) {   // an old file of that name stays, and a new one doesn't
        target->Revert();
        // The target was opened for itself alone, so it must be let go before its file or element
        // can be deleted.
        target = {};
        if (isNewFile) DeleteFileA(copy.name);
        if (copy.parent) copy.parent->content()->DestroyElement(name.c_str());
        return failed;
    }
    const std::string newName = copy.name;   // may be our own
    // The target's parent may be our own one, when the copy goes beside the original. clear()
    // gives back our reference to it, which may be the last, so another is held until enter() has
    // taken its own.
    Held<KZROISTORAGE> parent(copy.parent);
    if (parent) parent->retain();
    // Taken out before clear(), which would otherwise detach and clear them. The second line is
    // needed because a moved-from vector may hold anything.
    const std::vector<KZROICONTROL*> controls = std::move(controls_);   // they go on in the copy
    controls_.clear();
    clear();
    enter(std::move(target), parent.get(), newName.c_str());
    isWritable_ = true;
    controls_ = controls;
    // The controls are told only now, when the copy is already the content. A failure from here on
    // is returned, but the storage stays the copy and doesn't go back.
    for (KZROICONTROL* control : controls)
        if (std::ranges::find(controls_, control) != controls_.end())
            if (const int32_t code = control->storageMoved()) failed = code;
    // The first commit came before the controls moved, so what they wrote on moving needs a second
    // one. One of them may have closed the storage, hence the test of content_.
    if (!controls.empty() && content_ && content_->Commit() != S_OK) failed = target_not_committed;
    return failed;
}

// ---- streams

int32_t KZROISTREAM::open(const KZROI_STREAM_OPENING& opening) {
    // An open stream is refused, unlike an open storage, which is closed first.
    if (content_) return stream_is_open;
    if (!opening.parent) return no_storage;
    IStorage* storage = opening.parent->content();
    if (!storage) return storage_of_stream_is_closed;
    const auto access = accessBits(opening.access);
    if (!access) return bad_stream_access;
    // Compound files open a stream for one user at a time, so no other share is taken.
    if (opening.share != 0 && opening.share != not_given) return bad_stream_share;
    if (!opening.name) return null_parameter;
    const std::u16string name = wideText(opening.name);
    const uint32_t mode = *access | STGM_SHARE_EXCLUSIVE;
    Counted<IStream> stream;
    // A new stream is made without STGM_CREATE, so one of the same name isn't replaced but
    // reported as stream_exists. A missing stream is made as well, unless it is wanted just for
    // reading.
    HRESULT result = opening.isNew ? storage->CreateStream(name.c_str(), mode, stream.out())
                                   : storage->OpenStream(name.c_str(), mode, stream.out());
    if (result == STG_E_FILENOTFOUND && *access != STGM_READ)
        result = storage->CreateStream(name.c_str(), mode, stream.out());
    switch (result) {
    case S_OK: break;
    case STG_E_FILENOTFOUND: return no_such_stream;
    case STG_E_ACCESSDENIED: return stream_access_denied;
    case STG_E_FILEALREADYEXISTS: return stream_exists;
    case STG_E_INVALIDNAME: return bad_stream_name;
    default: return stream_not_opened;
    }
    // The object changes only after the opening has worked, so a failed one leaves it closed and
    // under its old name.
    name_ = opening.name;
    opening.parent->streams_.push_back(this);
    opening.parent->retain();
    parent_ = Held(opening.parent);
    content_ = std::move(stream);
    KZROI_ActiveObjectAdded();
    return 0;
}

int32_t KZROISTREAM::close() {
    if (!content_) return stream_has_no_content;
    // The content goes while the parent is still held, and the list entry before the parent, as
    // that may be deleted with this reference. The object itself stays and can be opened again.
    content_ = {};
    KZROI_ActiveObjectRemoved();
    std::erase(parent_->streams_, this);
    parent_ = {};
    return 0;
}

// ---- exported functions

int32_t KZROI_StorageCreate(void*, KZROISTORAGE** out) {
    return make(out, no_memory_for_storage);
}

int32_t KZROI_StorageDestroy(KZROISTORAGE* storage) {
    return withStorage(storage, {}, [&] {
        storage->release();
        return 0;
    });
}

int32_t KZROI_StorageOpen(KZROISTORAGE* storage, KZROI_STORAGE_OPENING* opening) {
    if (!opening) return ole::status(null_parameter);
    return withStorage(storage, of_opening_storage, [&] { return storage->open(*opening); });
}

int32_t KZROI_StorageClose(KZROISTORAGE* storage) {
    return withStorage(storage, of_storage, [&] {
        const int32_t failed = storage->save();
        // If saving fails the storage stays open, and the script can try again or give up with
        // clear.
        if (!failed) storage->clear();
        return failed;
    });
}

int32_t KZROI_StorageClear(KZROISTORAGE* storage) {
    return withStorage(storage, {}, [&] {
        storage->clear();
        return 0;
    });
}

int32_t KZROI_StorageSave(KZROISTORAGE* storage) {
    // A null storage has nothing to save and counts as success, while the other storage functions
    // report no_storage.
    return storage ? withStorage(storage, of_storage, [&] { return storage->save(); }) : 0;
}

int32_t KZROI_StorageSaveAs(KZROISTORAGE* storage, const KZROI_STORAGE_COPY* copy) {
    if (!copy) return ole::status(null_parameter);
    return withStorage(storage, of_saving_as, [&] { return storage->saveAs(*copy); });
}

// Nothing in the system marks a storage as changed.
int32_t KZROI_StorageHasChanged(KZROISTORAGE* storage, int32_t* out) {
    if (!out) return ole::status(null_parameter);
    *out = 0;
    return ole::status(storage ? 0 : no_storage);
}

int32_t KZROI_StorageMemberExists(KZROISTORAGE* storage, const char* name, int32_t* out) {
    return withOpenStorage(storage, of_storage, [&] {
        // Written as int32_t because all returns of such a lambda must have one type, and the bare
        // enum value would be another.
        if (!name) return int32_t{null_member_name};
        if (!out) return int32_t{null_answer};
        const std::u16string wanted = wideText(name);
        // One unit more than the longest name, for the zero at its end.
        char16_t member[compound::most_name_units + 1];
        bool isStorage;
        uint64_t size;
        *out = 0;
        // Streams and inner storages both count. The walk ends at the first match or when
        // GetElement gives no further element, and the status is 0 either way.
        for (uint32_t index = 0; !*out && storage->content()->GetElement(index, member, &isStorage, &size) == S_OK;
             ++index)
            *out = isSameName(member, wanted);
        return 0;
    });
}

int32_t KZROI_StorageMemberDelete(KZROISTORAGE* storage, const char* name) {
    return withOpenStorage(storage, of_storage, [&] {
        // A null name becomes an empty one, and DestroyElement decides what to make of it.
        return codeOfMember(storage->content()->DestroyElement(wideText(name ? name : "").c_str()));
    });
}

int32_t KZROI_StorageMemberRename(KZROISTORAGE* storage, const char* name, const char* newName) {
    return withOpenStorage(storage, of_storage, [&] {
        return codeOfMember(storage->content()->RenameElement(wideText(name ? name : "").c_str(),
                                                              wideText(newName ? newName : "").c_str()));
    });
}

int32_t KZROI_StorageMemberListBox(KZROISTORAGE* storage, const KZROI_MEMBER_LIST* list) {
    if (!list) return ole::status(null_parameter);
    return withOpenStorage(storage, {}, [&] {
        // List boxes and combo boxes have different message numbers for the same step. The old
        // lines go first, so calling this again doesn't double them.
        SendMessageA(list->window, list->isComboBox ? CB_RESETCONTENT : LB_RESETCONTENT, 0, 0);
        const uint32_t add = list->isComboBox ? CB_ADDSTRING : LB_ADDSTRING;
        char16_t member[compound::most_name_units + 1];
        bool isStorage;
        uint64_t size;
        // Kind 2 lists all members, kind 1 the storages, and any other number the streams: for 0
        // the right side is false, which fits members that aren't storages. The text is a
        // temporary that lives until SendMessageA returns.
        for (uint32_t index = 0; storage->content()->GetElement(index, member, &isStorage, &size) == S_OK; ++index)
            if (list->kinds == 2 || isStorage == (list->kinds == 1))
                SendMessageA(list->window, add, 0, reinterpret_cast<intptr_t>(utf8Text(member).c_str()));
        return 0;
    });
}

int32_t KZROI_StreamCreate(KZROISTREAM** out) {
    return make(out, no_memory_for_stream);
}

int32_t KZROI_StreamDestroy(KZROISTREAM* stream) {
    if (!stream) return ole::status(no_stream);
    stream->release();
    return 0;
}

int32_t KZROI_StreamOpen(KZROISTREAM* stream, const KZROI_STREAM_OPENING* opening) {
    if (!stream) return ole::status(no_stream);
    if (!opening) return ole::status(null_parameter);
    // Opening allocates the wide name and a place in the parent's list, so a lack of memory is
    // caught here.
    return ole::statusFor(withinMemory(int32_t{ole::out_of_memory}, [&] { return stream->open(*opening); }),
                          of_opening_stream);
}

int32_t KZROI_StreamClose(KZROISTREAM* stream) {
    // A closed stream is caught by withOpenStream, so it is reported as stream_is_closed, which
    // scripts see as -1, before close() can answer stream_has_no_content.
    return withOpenStream(stream, [&](IStream&) { return stream->close(); });
}

int32_t KZROI_StreamRead(KZROISTREAM* stream, KZROI_STREAM_TRANSFER* transfer) {
    // Set before any check, so the caller finds 0 and no stale count when the stream is null or
    // closed.
    transfer->done = 0;
    return withOpenStream(stream, [&](IStream& content) {
        return content.Read(transfer->bytes, transfer->size, &transfer->done) == S_OK ? 0 : int32_t{not_read};
    });
}

int32_t KZROI_StreamWrite(KZROISTREAM* stream, KZROI_STREAM_TRANSFER* transfer) {
    transfer->done = 0;
    return withOpenStream(stream, [&](IStream& content) {
        return content.Write(transfer->bytes, transfer->size, &transfer->done) == S_OK ? 0 : int32_t{not_written};
    });
}

int32_t KZROI_StreamSeek(KZROISTREAM* stream, const KZROI_STREAM_PLACE* place) {
    return withOpenStream(stream, [&](IStream& content) {
        // Origins are those of IStream: 0 is the start, 1 the present place and 2 the end. A
        // distance of -10 from 2 is thus ten bytes before the end.
        const int32_t from = place->from == not_given ? 0 : place->from;
        if (from < 0 || from > 2) return int32_t{bad_origin};
        return content.Seek(place->distance, static_cast<uint32_t>(from), nullptr) == S_OK ? 0 : int32_t{not_placed};
    });
}

int32_t KZROI_StreamInfo(KZROISTREAM* stream, uint32_t* size) {
    return KZROI_StreamLength(stream, size);
}

int32_t KZROI_StreamLength(KZROISTREAM* stream, uint32_t* size) {
    return withOpenStream(stream, [&](IStream& content) {
        // The caller's size is written only on success and otherwise keeps its value.
        uint64_t bytes = 0;
        if (content.GetSize(&bytes) != S_OK) return int32_t{no_information};
        *size = static_cast<uint32_t>(bytes);
        return 0;
    });
}
