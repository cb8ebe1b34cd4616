// Compound files as scripts use them: storages, which may lie in one another, and the streams in them.
//
// What is open in a storage holds it: one that its maker has let go lives on until the last stream or storage in it is closed.
// Saving closes the streams of a storage, so nobody goes on writing what is never saved. A storage is used by one thread.
//
// The exported functions answer 0 or a status (status.h), whose lower half is what a script sees.

#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/compound.h"
#include "platform/counted.h"
#include "platform/handle_table.h"
#include "velmorandine/export.h"

struct obThis;
struct ob_obinst;
class KZROICONTROL;
class KZROISTORAGE;
class KZROISTREAM;

inline constexpr int32_t not_given = 77;   // stands for the first choice, like 0

struct KZROI_STORAGE_OPENING {
    const char* name = nullptr;       // of a file, or of a storage in `parent`
    int32_t source = 0;               // 2: a new file that goes with its storage
    int32_t access = 0;               // 0 read and write, 1 read, 2 write
    int32_t share = 0;                // with others: 0 nothing, 1 all, 2 writing, 3 reading
    KZROISTORAGE* parent = nullptr;   // null for a file
    bool isNew = false;               // to be made anew; also set when there was none
};
struct KZROI_STREAM_OPENING {
    KZROISTORAGE* parent = nullptr;
    const char* name = nullptr;
    int32_t access = 0;
    int32_t share = 0;   // a stream is nobody else's: always 0
    bool isNew = false;
};
struct KZROI_STORAGE_COPY {
    const char* name = nullptr;
    KZROISTORAGE* parent = nullptr;   // null for a file
};
struct KZROI_STREAM_TRANSFER {
    uint32_t size;
    void* bytes;
    uint32_t done;   // bytes read or written
};
struct KZROI_STREAM_PLACE {
    int32_t distance;
    int32_t from;   // 0 the start, 1 here, 2 the end
};
struct KZROI_MEMBER_LIST {
    HWND window;
    bool isComboBox;
    int32_t kinds;   // 1 storages, 2 both, else streams
};

KZ_API int32_t KZROI_StorageCreate(void*, KZROISTORAGE** out);
KZ_API int32_t KZROI_StorageDestroy(KZROISTORAGE* storage);
KZ_API int32_t KZROI_StorageOpen(KZROISTORAGE* storage, KZROI_STORAGE_OPENING* opening);
KZ_API int32_t KZROI_StorageClose(KZROISTORAGE* storage);   // saved before
KZ_API int32_t KZROI_StorageClear(KZROISTORAGE* storage);
KZ_API int32_t KZROI_StorageSave(KZROISTORAGE* storage);
KZ_API int32_t KZROI_StorageSaveAs(KZROISTORAGE* storage, const KZROI_STORAGE_COPY* copy);
KZ_API int32_t KZROI_StorageHasChanged(KZROISTORAGE* storage, int32_t* out);
KZ_API int32_t KZROI_StorageMemberExists(KZROISTORAGE* storage, const char* name, int32_t* out);
KZ_API int32_t KZROI_StorageMemberDelete(KZROISTORAGE* storage, const char* name);
KZ_API int32_t KZROI_StorageMemberRename(KZROISTORAGE* storage, const char* name, const char* newName);
KZ_API int32_t KZROI_StorageMemberListBox(KZROISTORAGE* storage, const KZROI_MEMBER_LIST* list);   // fills the list

KZ_API int32_t KZROI_StreamCreate(KZROISTREAM** out);
KZ_API int32_t KZROI_StreamDestroy(KZROISTREAM* stream);
KZ_API int32_t KZROI_StreamOpen(KZROISTREAM* stream, const KZROI_STREAM_OPENING* opening);
KZ_API int32_t KZROI_StreamClose(KZROISTREAM* stream);
KZ_API int32_t KZROI_StreamRead(KZROISTREAM* stream, KZROI_STREAM_TRANSFER* transfer);
KZ_API int32_t KZROI_StreamWrite(KZROISTREAM* stream, KZROI_STREAM_TRANSFER* transfer);
KZ_API int32_t KZROI_StreamSeek(KZROISTREAM* stream, const KZROI_STREAM_PLACE* place);
KZ_API int32_t KZROI_StreamInfo(KZROISTREAM* stream, uint32_t* size);
KZ_API int32_t KZROI_StreamLength(KZROISTREAM* stream, uint32_t* size);   // the same

// The number in an OleStorage or OleStream of a script; 0 for none.
KZ_API int32_t FN_StgGetHandle(obThis* session, ob_obinst* object);

// Their operations return 0 or a code.
namespace ole {

KZROISTORAGE* storageOf(obThis* session, ob_obinst* object);   // behind a script's object; null for none

}   // namespace ole

class KZROISTORAGE final : public platform::Object {
public:
    ~KZROISTORAGE() override;

    int32_t open(KZROI_STORAGE_OPENING& opening);
    int32_t save();
    int32_t saveAs(const KZROI_STORAGE_COPY& copy);
    void clear();   // closes all that is open in it, and then itself

    // Embedded objects that are kept in it (ole/controls): saved with it, and cleared when it is closed. Each holds it.
    void enterControl(KZROICONTROL* control) { controls_.push_back(control); }
    void leaveControl(KZROICONTROL* control) { std::erase(controls_, control); }

    IStorage* content() const { return content_.get(); }   // null for one that isn't open
    const std::string& name() const { return name_; }

private:
    friend class KZROISTREAM;

    int32_t openFile(KZROI_STORAGE_OPENING& opening, uint32_t mode);
    int32_t openMember(const KZROI_STORAGE_OPENING& opening, uint32_t mode);
    void enter(platform::Counted<IStorage> content, KZROISTORAGE* parent, const char* name);
    void end();
    void leaveParent();

    platform::Counted<IStorage> content_;
    platform::Held<KZROISTORAGE> parent_;
    std::vector<KZROISTORAGE*> storages_;   // open ones; each holds this one
    std::vector<KZROISTREAM*> streams_;     // the same
    std::vector<KZROICONTROL*> controls_;   // the same
    std::string name_;
    bool isWritable_ = false;
};

class KZROISTREAM final : public platform::Object {
public:
    ~KZROISTREAM() override { close(); }

    int32_t open(const KZROI_STREAM_OPENING& opening);
    int32_t close();

    IStream* content() const { return content_.get(); }
    const std::string& name() const { return name_; }

private:
    platform::Counted<IStream> content_;
    platform::Held<KZROISTORAGE> parent_;
    std::string name_;
};
