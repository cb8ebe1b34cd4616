#include "objmgr/library/data.h"

#include <algorithm>

#include "objmgr/library/lmi.h"

using namespace library;

namespace {

uint32_t blocksFor(uint32_t length) {
    return length / block_payload + (length % block_payload != 0);
}

}   // namespace

// ---- writing

DataWriter::DataWriter(BlockStore& store, FreeMap& space, uint32_t bufferSize)
    : store_(store), space_(space), blocks_(bufferSize / block_size) {}

void DataWriter::write(const void* data, uint32_t length) {
    const auto* from = static_cast<const uint8_t*>(data);
    if (length > last_address - length_) throw LibraryError{lmi_disk_full};
    length_ += length;
    while (length > 0) {
        if (count_ == 0 || blocks_[count_ - 1].used == block_payload) {
            if (count_ == blocks_.size()) flush(false);
            blocks_[count_] = {};
            setMagic(blocks_[count_++], data_magic);
        }
        DataBlock& block = blocks_[count_ - 1];
        const uint32_t part = std::min(length, block_payload - block.used);
        std::memcpy(block.payload + block.used, from, part);
        block.used = static_cast<uint16_t>(block.used + part);
        from += part;
        length -= part;
    }
}

void DataWriter::finish() {
    if (count_ > 0) flush(true);
}

void DataWriter::flush(bool isLast) {
    const uint32_t wanted = count_ + (isLast ? 0 : 1);
    while (addresses_.size() < wanted) addresses_.push_back(space_.take(1));
    if (!firstBlock_) firstBlock_ = addresses_[0];
    for (uint32_t i = 0; i < count_; ++i) blocks_[i].next = i + 1 < wanted ? addresses_[i + 1] : 0;
    for (uint32_t from = 0, to; from < count_; from = to) {
        to = from + 1;
        while (to < count_ && addresses_[to] == addresses_[to - 1] + block_size) ++to;
        store_.writeNew(addresses_[from], &blocks_[from], (to - from) * block_size);
    }
    addresses_.erase(addresses_.begin(), addresses_.begin() + count_);
    count_ = 0;
}

// ---- reading

DataReader::DataReader(const BlockStore& store, uint32_t firstBlock, uint32_t length, uint32_t bufferSize)
    : store_(store), next_(firstBlock), left_(length) {
    if (blocksFor(length) > store.blockCount()) throw LibraryError{lmi_file_error};
    blocks_.resize(std::min(blocksFor(length), bufferSize / block_size));
}

uint32_t DataReader::nextBlock() {
    if (!store_.holds(next_, block_size)) throw LibraryError{lmi_file_error};
    const uint32_t ahead = (next_ - bufferedAt_) / block_size;
    if (next_ < bufferedAt_ || ahead >= buffered_) {
        buffered_ = std::min({static_cast<uint32_t>(blocks_.size()), blocksFor(left_), store_.blocksFrom(next_)});
        bufferedAt_ = next_;
        store_.read(next_, blocks_.data(), buffered_ * block_size);
        block_ = &blocks_[0];
    } else {
        block_ = &blocks_[ahead];
    }
    const bool isLast = left_ <= block_payload;
    if (!hasMagic(block_, data_magic) || block_->used != std::min(left_, block_payload) ||
        (block_->next == 0) != isLast)
        throw LibraryError{lmi_file_error};
    next_ = block_->next;
    position_ = 0;
    return block_->used;
}

uint32_t DataReader::read(void* out, uint32_t length) {
    auto* to = static_cast<uint8_t*>(out);
    length = std::min(length, left_);
    for (uint32_t done = 0; done < length;) {
        if (!block_ || position_ == block_->used) nextBlock();
        const uint32_t part = std::min(length - done, block_->used - position_);
        if (to) std::memcpy(to + done, block_->payload + position_, part);
        position_ += part;
        left_ -= part;
        done += part;
    }
    return length;
}
