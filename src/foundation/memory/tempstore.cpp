// One temporary file for each store: entries of a length word and the data after it, in the order in which they
// came. A handle is the entry's offset plus 1, so that 0 is always a failure. The file is open only during a call,
// and only its user can read it.

#include "foundation/memory/tempstore.h"

#include <algorithm>

#include "foundation/files/osfile.h"
#include "foundation/text/storage_text.h"
#include "platform/file.h"
#include "platform/path.h"

struct KZ_FILE_STORE {
    STG_CONTEXT* context;
    STG_POOL* pool;
    char* fileName;
    uint32_t end;   // of the data stored so far; at most what a file position can be
};

namespace {

using Length = uint32_t;   // the word before the data

// The store's file at a position, for the length of a block.
class OpenStore {
public:
    OpenStore(const KZ_FILE_STORE& store, uint32_t flags, uint32_t offset) {
        OS_OPEN record;
        file_ = osOpenFile(store.fileName, &record, flags);
        if (isOpen() && SetFilePointer(file_, static_cast<int32_t>(offset), FILE_BEGIN) != offset) close();
    }
    ~OpenStore() { close(); }
    OpenStore& operator=(OpenStore&&) = delete;

    bool write(const void* data, uint32_t length) {
        uint32_t written;
        return isOpen() && WriteFile(file_, data, length, &written);
    }
    bool read(void* out, uint32_t length) {
        uint32_t count;
        return isOpen() && ReadFile(file_, out, length, &count) && count == length;
    }

private:
    bool isOpen() const { return file_ != INVALID_HANDLE_VALUE; }
    void close() {
        if (isOpen()) CloseHandle(file_);
        file_ = INVALID_HANDLE_VALUE;
    }

    HANDLE file_;
};

}   // namespace

KZ_FILE_STORE* kzfstg_begin(STG_CONTEXT* context, STG_POOL* pool) {
    char directory[path_size], path[path_size];
    if (GetTempPathA(sizeof directory, directory) >= sizeof directory) return nullptr;
    if (!GetTempFileNameA(directory, "KZTP", 0, path)) return nullptr;
    auto* store = newRecord<KZ_FILE_STORE>(context, pool);
    char* fileName = kzstg_strdup(context, path, pool);
    if (store && fileName) {
        *store = {context, pool, fileName, 0};
        return store;
    }
    DeleteFileA(path);
    kzstg_fee(context, fileName);
    kzstg_fee(context, store);
    return nullptr;
}

uint32_t kzfstg_alloc(KZ_FILE_STORE* store, const void* data, uint32_t length) {
    if (!store || uint64_t{store->end} + sizeof(Length) + length > INT32_MAX) return 0;
    OpenStore file(*store, os_read_write, store->end);
    if (!file.write(&length, sizeof length) || !file.write(data, length)) return 0;
    uint32_t handle = store->end + 1;
    store->end += sizeof length + length;
    return handle;
}

void* kzfstg_get(KZ_FILE_STORE* store, uint32_t handle) {
    if (!store || handle == 0 || handle > store->end || store->end - handle + 1 < sizeof(Length)) return nullptr;
    OpenStore file(*store, os_read, handle - 1);
    Length length;
    uint32_t rest = store->end - (handle - 1) - sizeof length;
    if (!file.read(&length, sizeof length) || length > rest) return nullptr;
    void* data = kzstg_alc(store->context, std::max(length, 1u), store->pool);
    if (data && file.read(data, length)) return data;
    kzstg_fee(store->context, data);
    return nullptr;
}

int16_t kzfstg_free(KZ_FILE_STORE*, uint32_t) {
    return 1;
}

int16_t kzfstg_end(KZ_FILE_STORE* store) {
    if (!store) return 1;
    DeleteFileA(store->fileName);
    kzstg_fee(store->context, store->fileName);
    kzstg_fee(store->context, store);
    return 1;
}
