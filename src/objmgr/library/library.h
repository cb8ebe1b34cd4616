// An open library.
//
// The one who writes keeps header, bitmaps and directory in memory, since nobody else changes them. A reader looks
// whether the file has changed whenever it looks something up (`LookUp`). One entry at a time is open; what is
// written to it becomes part of the library when it is closed, with `commit`. Several operations may be gathered: their
// changes stay in memory until the last one, and are lost together when one fails.
//
// Inside, errors are thrown as LibraryError. `guarded` turns them into the results of exported functions, and takes
// back what the failed operation has done.

#pragma once

#include <exception>
#include <memory>
#include <optional>
#include <string>

#include "objmgr/library/data.h"
#include "objmgr/library/directory.h"
#include "objmgr/library/held_file.h"
#include "objmgr/library/lmi.h"

namespace library {

inline constexpr uint32_t stub_type = 256, usual_stub = 305;   // the resource that executables begin with

bool mapsAreRight(LMI_LIBRARY& library);   // check.h

}   // namespace library

struct LMI_LIBRARY {
    LMI_LIBRARY(STG_CONTEXT* context, std::string path, int32_t mode, uint32_t bufferSize)
        : context(context), path(std::move(path)), mode(mode), bufferSize(bufferSize) {}

    STG_CONTEXT* const context;
    const std::string path;   // in full
    const int32_t mode;
    const uint32_t bufferSize;                 // for entry data; at least one block
    bool isCached = false;                     // belongs to the run-time cache, which closes it
    std::shared_ptr<library::HeldFile> held;   // where an application has one; else the file is whichever has the name
    std::string executable;                    // that is to get the entries of this temporary library

    bool writes() const { return store.writes(); }
    uint32_t openFile();   // ERROR_SUCCESS or the reason
    void attach();         // to the file, which is open
    void closeFile();      // of a cached library, until it is used again
    bool reopenFile();
    void readHeader();

    library::BlockStore store;
    library::FreeMap space{store, [this] { return library::mapsAreRight(*this); }};
    library::Directory directory{store, space};
    library::LibraryHeader header = {};
    bool isHeaderRead = false;                         // after the file's last change
    std::optional<library::LibraryHeader> newHeader;   // of the operation under way

    void commit();   // the operation is complete
    void forget();   // the operation has failed: the library is as it was before

    struct Gathering {
        library::LibraryHeader headerBefore;
        int32_t failure;   // of the first operation that failed, which ended them all
    };
    std::optional<Gathering> gathering;

    enum class State { idle, reading, writing, listing };
    State state = State::idle;
    std::string entryName;
    library::EntryRecord entry = {};   // of the open entry: as it is, or as it will be
    std::string comment;
    std::optional<library::EntryLock> entryLock;
    std::optional<library::DataReader> reader;
    std::optional<library::DataWriter> writer;
    int32_t failure = 0;                // of an earlier write to the entry
    std::string shownName;              // handed out with the last information
    uint32_t shownRegistryLength = 0;   // the length told last, for which the caller makes a buffer
};

namespace library {

// While it lives, a reader sees one finished state of the library.
class LookUp {
public:
    explicit LookUp(LMI_LIBRARY& library);

private:
    static const DiskFile* afterWriter(const DiskFile* file) {
        const LockedFile notBefore(file, DiskFile::writer_waits, false);
        return file;
    }

    LockedFile lock_;
};

// Answers a question about the directory. While the file has not changed, a reader asks its memory and needs no lock.
template <class Question>
auto lookUp(LMI_LIBRARY& library, Question question) {
    if (!library.writes() && library.directory.isKnown() && !library.store.mayHaveChanged()) {
        struct InMemory {
            explicit InMemory(Directory& directory) : directory(directory) { directory.stayInMemory(true); }
            ~InMemory() { directory.stayInMemory(false); }
            Directory& directory;
        };
        try {
            const InMemory only(library.directory);
            return question();
        } catch (const NotInMemory&) {
        }
    }
    const LookUp look(library);
    return question();
}

template <class Operation>
int32_t guarded(LMI_LIBRARY& library, Operation operation) {
    int32_t code = lmi_file_error;
    try {
        return operation();
    } catch (const LibraryError& error) {
        code = error.code;
    } catch (const std::exception&) {   // memory has run out
    }
    if (library.gathering && library.gathering->failure == 0) library.gathering->failure = code;
    library.forget();
    return code;
}

// The name in the system's form, in full. A library to read may also lie beside the program or on the search path.
std::string libraryPath(const char* name, bool writes);
LMI_LIBRARY* openLibrary(STG_CONTEXT* context, const char* name, int32_t mode, uint32_t bufferSize,
                         std::shared_ptr<HeldFile> held = {});   // null when it can't be
bool isSameLibrary(const std::string& a, const std::string& b);

}   // namespace library
