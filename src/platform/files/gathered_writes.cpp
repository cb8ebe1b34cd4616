/*
 * Collects small writes in memory and passes them to the host in larger pieces. `take` appends to
 * the bytes of its file and lists the object as waiting; a thread, started when first needed,
 * wakes, pauses and writes out what is listed. One lock guards the list and the bytes of all
 * files. `finish` writes out a single file at once, and a failure stays noted for later calls.
 */
#include "platform/files/gathered_writes.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cstdlib>
#include <utility>
#include <vector>

#include "platform/files/host_file.h"
#include "platform/lasting.h"
#include "platform/lock.h"
#include "platform/thread.h"
#include "platform/wait.h"

namespace platform {

namespace {

constexpr uint32_t most_gathered = 65536, largest_taken = 8192;
constexpr timespec longest_delay{0, 20'000'000};

}   // namespace

// One thread writes out what all files have gathered. It sleeps while there is nothing.
struct Gatherers {
    CRITICAL_SECTION lock;   // guards this and every gathered write
    std::vector<GatheredWrites*> waiting;
    const HANDLE somethingWaits = CreateEventA(0, 0);
    bool isRunning = false;

    static Gatherers& all() { return lasting<Gatherers>(); }

    void writeOut() {
        const Locked guard(lock);
        // The list is emptied and the flag cleared, so that the next `take` lists the object again
        // and wakes the thread.
        for (GatheredWrites* each : std::exchange(waiting, {})) {
            each->isListed_ = false;
            each->writeOut();
        }
    }

    bool begin() {   // with the lock held
        if (isRunning) return true;
        const auto run = [](void*) -> uint32_t {
            for (;;) {
                WaitForSingleObject(all().somethingWaits, INFINITE);
                // The pause begins after the wake-up, and later writes join the batch without
                // prolonging it.
                nanosleep(&longest_delay, nullptr);
                all().writeOut();
            }
        };
        const HANDLE thread = beginThread(run, nullptr);
        if (!thread) return false;
        CloseHandle(thread);
        // The thread ends with the process, perhaps in the middle of its pause, so a normal exit
        // writes out the rest.
        std::atexit(writeOutGathered);
        return isRunning = true;
    }
};

void writeOutGathered() {
    Gatherers::all().writeOut();
}

GatheredWrites::~GatheredWrites() {
    finish();
    const Locked guard(Gatherers::all().lock);
    struct stat status;
    // Cutting a file to the size it already has gives back the blocks reserved beyond its end.
    if (reservedEnd_ && fstat(descriptor_, &status) == 0 && status.st_size < reservedEnd_)
        hasFailed_ = ftruncate(descriptor_, status.st_size) != 0;
}

void GatheredWrites::writeOut() {
    if (!writeAll(descriptor_, bytes_)) hasFailed_ = true;
    bytes_.clear();
}

bool GatheredWrites::take(const void* data, uint32_t size) {
    if (size > largest_taken) return false;
    Gatherers& all = Gatherers::all();
    const Locked guard(all.lock);
    // With 60000 bytes gathered, 8192 more would make 68192, above 65536, so the old ones go out
    // first.
    if (bytes_.size() + size > most_gathered) writeOut();
    if (hasFailed_) return false;
    if (bytes_.empty()) {
        const int64_t position = lseek(descriptor_, 0, SEEK_CUR);
        if (position < 0 || !all.begin()) return false;
        // From position 0, room up to 131072 is reserved; the next reservation comes only once a
        // batch starts beyond 65536.
        if (position + most_gathered > reservedEnd_) {
            // Some file systems can't reserve: then nothing is gathered.
            if (fallocate(descriptor_, FALLOC_FL_KEEP_SIZE, position, 2 * most_gathered) != 0) return false;
            reservedEnd_ = position + 2 * most_gathered;
        }
        bytes_.reserve(most_gathered);
    }
    if (!isListed_) {
        all.waiting.push_back(this);
        isListed_ = true;
        SetEvent(all.somethingWaits);
    }
    bytes_.append(static_cast<const char*>(data), size);
    return true;
}

bool GatheredWrites::finish() {
    Gatherers& all = Gatherers::all();
    const Locked guard(all.lock);
    // The thread must not keep a pointer to an object that may be destroyed after this.
    if (isListed_) std::erase(all.waiting, this);
    isListed_ = false;
    writeOut();
    return !hasFailed_;
}

}   // namespace platform
