// Four bytes stand for "reads", "writes", "keeps readers out" and "keeps writers out". A holder has a
// shared lock on each that is true of it, so holders who say the same never meet; then it asks whether
// anyone holds the opposite. Since it marks before it asks, two who exclude each other never both pass.
// They may both fail, if they ask at the same moment: each then withdraws and tries again a little later.

#include "platform/files/sharing.h"

#include <fcntl.h>

#include <cerrno>
#include <ctime>

#include "platform/file.h"

using namespace platform;

namespace {

constexpr off_t first_mark = 0x7000'0000'0000'0000;
constexpr int mark_count = 4;
constexpr int attempts = 6;

constexpr int opposite(int mark) {
    return mark ^ 2;
}

struct flock markLock(short type, int mark, int count = 1) {
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = first_mark + mark;
    lock.l_len = count;
    return lock;
}

// A file system without locks, or a file that may be written but not read, keeps no one out.
bool setMark(int descriptor, int mark) {
    struct flock lock = markLock(F_RDLCK, mark);
    return fcntl(descriptor, F_OFD_SETLK, &lock) == 0 || (errno != EAGAIN && errno != EACCES);
}

bool isMarkedByOthers(int descriptor, int mark) {
    struct flock lock = markLock(F_WRLCK, mark);
    return fcntl(descriptor, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

bool tryToClaim(int descriptor, const bool (&marks)[mark_count]) {
    for (int mark = 0; mark < mark_count; ++mark)
        if (marks[mark] && !setMark(descriptor, mark)) return false;
    for (int mark = 0; mark < mark_count; ++mark)
        if (marks[mark] && isMarkedByOthers(descriptor, opposite(mark))) return false;
    return true;
}

// Up to 20 microseconds, and twice as long each time; the clock's last digits make two who met part.
void pauseBriefly(int attempt) {
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    timespec pause = {0, now.tv_nsec % (20'000L << attempt)};
    nanosleep(&pause, nullptr);
}

}   // namespace

bool platform::claimFile(int descriptor, uint32_t access, uint32_t share) {
    const bool marks[mark_count] = {(access & GENERIC_READ) != 0, (access & GENERIC_WRITE) != 0,
                                    (share & FILE_SHARE_READ) == 0, (share & FILE_SHARE_WRITE) == 0};
    for (int attempt = 0; attempt < attempts; ++attempt) {
        if (tryToClaim(descriptor, marks)) return true;
        withdrawClaim(descriptor);
        pauseBriefly(attempt);
    }
    return false;
}

void platform::withdrawClaim(int descriptor) {
    struct flock lock = markLock(F_UNLCK, 0, mark_count);
    fcntl(descriptor, F_OFD_SETLK, &lock);
}
