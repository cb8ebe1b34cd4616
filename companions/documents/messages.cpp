/*
 * Carries messages over a socket, each a fixed head followed by its text, and shares pixels
 * through sealed memory. `send` attaches a descriptor to the head, `receive` takes it out, and
 * `Pixels` maps it on the other side. A false result can leave a message half transferred, so the
 * connection is of no use afterwards.
 */
#include "messages.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

using namespace documents;

namespace {

// 268435456 bytes. It bounds what `receive` allocates on the word of the other side.
constexpr uint32_t most_text = 1 << 28;

// `transfer` is send or recv, which may stop early.
template <class Transfer, class Byte>
bool transferAll(Transfer transfer, int socket, Byte* bytes, size_t size) {
    while (size) {
        // MSG_NOSIGNAL turns a closed connection into an error instead of a SIGPIPE that ends the
        // process.
        const ssize_t done = transfer(socket, bytes, size, MSG_NOSIGNAL);
        if (done < 0 && errno == EINTR) continue;
        if (done <= 0) return false;
        bytes += done;
        size -= static_cast<size_t>(done);
    }
    return true;
}

bool isPicture(int32_t width, int32_t height) {
    // Divides because a product could overflow: at a height of 100000, widths above 2684 are
    // refused.
    return width > 0 && height > 0 && width <= most_pixels / height;
}

}   // namespace

bool documents::send(int socket, Head head, const std::string& text, int memory) {
    head.textSize = static_cast<uint32_t>(text.size());
    iovec place{&head, sizeof head};
    alignas(cmsghdr) char room[CMSG_SPACE(sizeof memory)] = {};
    msghdr message{};
    message.msg_iov = &place;
    message.msg_iovlen = 1;
    if (memory >= 0) {
        message.msg_control = room;
        message.msg_controllen = sizeof room;
        cmsghdr* const handed = CMSG_FIRSTHDR(&message);
        handed->cmsg_level = SOL_SOCKET;
        handed->cmsg_type = SCM_RIGHTS;
        handed->cmsg_len = CMSG_LEN(sizeof memory);
        std::memcpy(CMSG_DATA(handed), &memory, sizeof memory);
    }
    ssize_t sent;
    while ((sent = sendmsg(socket, &message, MSG_NOSIGNAL)) < 0 && errno == EINTR) {
    }
    if (sent <= 0) return false;
    const auto done = static_cast<size_t>(sent);
    // `sendmsg` may have sent only part of the head. The descriptor went with those first bytes,
    // so only plain bytes follow.
    return transferAll(::send, socket, reinterpret_cast<const char*>(&head) + done, sizeof head - done) &&
           transferAll(::send, socket, text.data(), text.size());
}

bool documents::receive(int socket, Message* out) {
    *out = {};
    iovec place{&out->head, sizeof out->head};
    alignas(cmsghdr) char room[CMSG_SPACE(sizeof out->memory)] = {};
    msghdr message{};
    message.msg_iov = &place;
    message.msg_iovlen = 1;
    message.msg_control = room;
    message.msg_controllen = sizeof room;
    ssize_t got;
    while ((got = recvmsg(socket, &message, MSG_CMSG_CLOEXEC)) < 0 && errno == EINTR) {
    }
    if (got <= 0) return false;
    const cmsghdr* const handed = CMSG_FIRSTHDR(&message);
    if (handed && handed->cmsg_type == SCM_RIGHTS) std::memcpy(&out->memory, CMSG_DATA(handed), sizeof out->memory);
    const auto done = static_cast<size_t>(got);
    bool isWhole = transferAll(recv, socket, reinterpret_cast<char*>(&out->head) + done, sizeof out->head - done) &&
                   out->head.textSize <= most_text;
    if (isWhole) {
        out->text.resize(out->head.textSize);
        isWhole = transferAll(recv, socket, out->text.data(), out->text.size());
    }
    // After a failure the caller gets no descriptor to close. After success it is the caller's.
    if (!isWhole && out->memory >= 0) close(std::exchange(out->memory, -1));
    return isWhole;
}

Pixels::Pixels(int32_t width, int32_t height) {
    if (!isPicture(width, height)) return;
    const int memory = memfd_create("pixels", MFD_CLOEXEC | MFD_ALLOW_SEALING);
    if (memory < 0) return;
    width_ = width;
    height_ = height;
    void* mapped = MAP_FAILED;
    // The seal is what the receiver insists on: reading mapped memory whose file has shrunk would
    // end the process.
    if (ftruncate(memory, static_cast<off_t>(size())) == 0 && fcntl(memory, F_ADD_SEALS, F_SEAL_SHRINK) == 0)
        mapped = mmap(nullptr, size(), PROT_READ | PROT_WRITE, MAP_SHARED, memory, 0);
    if (mapped == MAP_FAILED) {
        close(memory);
        return;
    }
    bytes_ = static_cast<uint8_t*>(mapped);
    memory_ = memory;
}

// Takes over the descriptor, and closes it even if nothing is mapped. A mapping outlives its
// descriptor. 640 by 480 pixels need at least 1228800 bytes in the file; with fewer, the object
// tests as false.
Pixels::Pixels(int32_t width, int32_t height, int memory) {
    struct stat file;
    if (memory < 0) return;
    width_ = width;
    height_ = height;
    if (isPicture(width, height) && fcntl(memory, F_GET_SEALS) >= 0 && fcntl(memory, F_GET_SEALS) & F_SEAL_SHRINK &&
        fstat(memory, &file) == 0 && static_cast<size_t>(file.st_size) >= size()) {
        void* const mapped = mmap(nullptr, size(), PROT_READ, MAP_SHARED, memory, 0);
        if (mapped != MAP_FAILED) bytes_ = static_cast<uint8_t*>(mapped);
    }
    close(memory);
}

// Swapping leaves the old memory to the destructor of `other`.
Pixels& Pixels::operator=(Pixels&& other) noexcept {
    std::swap(bytes_, other.bytes_);
    std::swap(width_, other.width_);
    std::swap(height_, other.height_);
    std::swap(memory_, other.memory_);
    return *this;
}

Pixels::~Pixels() {
    if (bytes_) munmap(bytes_, size());
    if (memory_ >= 0) close(memory_);
}

int Pixels::takeMemory() {
    // From here on the caller closes the descriptor, while the mapping stays.
    return std::exchange(memory_, -1);
}
