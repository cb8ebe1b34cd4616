/*
 * Works out what a file holds when a recorded run of disk calls breaks off. A kill keeps all
 * earlier calls in order and perhaps the beginning of the current one. A power loss keeps for sure
 * only what came before the last flush, and leaves each later cut and each piece of a page to
 * chance. Both work on their own copy of the old bytes.
 */
#include "disk_calls.h"

#include <algorithm>

namespace {

constexpr size_t page = 4096;

void write(std::string& file, size_t position, const std::string& bytes, size_t from, size_t size) {
    // Without this, an empty write past the end would make the file longer. Other writes there
    // fill the gap with zeros.
    if (size == 0) return;
    file.resize(std::max(file.size(), position + from + size));
    file.replace(position + from, size, bytes, from, size);
}

void apply(std::string& file, const DiskCall& call) {
    if (call.kind == DiskCall::write) write(file, call.position, call.bytes, 0, call.bytes.size());
    if (call.kind == DiskCall::cut) file.resize(call.position);
}

}   // namespace

std::string afterKill(std::string file, const std::vector<DiskCall>& calls, size_t call, size_t part) {
    for (size_t i = 0; i < call; ++i) apply(file, calls[i]);
    // The index may be one past the last call, but only with a part of 0.
    if (part > 0) write(file, calls[call].position, calls[call].bytes, 0, part);
    return file;
}

std::string afterPowerLoss(std::string file, const std::vector<DiskCall>& calls, size_t call, std::mt19937& random) {
    // Becomes the index just after the last flush, or 0 if there was none.
    size_t waited = call;
    while (waited > 0 && calls[waited - 1].kind != DiskCall::flush) --waited;
    for (size_t i = 0; i < waited; ++i) apply(file, calls[i]);
    for (size_t i = waited; i < call; ++i) {
        const DiskCall& lost = calls[i];
        if (lost.kind == DiskCall::cut && random() % 2) apply(file, lost);
        for (size_t from = 0, to; from < lost.bytes.size(); from = to) {
            // Ends each piece where a page of the file ends: 200 bytes at position 4000 make
            // pieces of 96 and 104.
            to = std::min(lost.bytes.size(), from + page - (lost.position + from) % page);
            if (random() % 2) write(file, lost.position, lost.bytes, from, to - from);
        }
    }
    return file;
}
