// The data of an entry: a chain of blocks with 502 bytes each, all of them full but the last.
//
// Blocks are written in batches, and those that lie one after the other with one call. When a batch goes, the
// address of the block after it is taken already, so no block is ever written twice. Reading goes ahead by as much
// as the buffer holds and the entry may have. A chain that breaks off, runs in a circle or leads out of the file is
// damaged: the reader knows how many bytes there must be and throws.

#pragma once

#include "objmgr/library/free_map.h"

namespace library {

class DataWriter {
public:
    DataWriter(BlockStore& store, FreeMap& space, uint32_t bufferSize);

    void write(const void* data, uint32_t length);
    void finish();   // what is still in the buffer
    uint32_t firstBlock() const { return firstBlock_; }
    uint32_t length() const { return length_; }

private:
    void flush(bool isLast);

    BlockStore& store_;
    FreeMap& space_;
    std::vector<DataBlock> blocks_;
    std::vector<uint32_t> addresses_;   // of the blocks, as far as they are known
    uint32_t count_ = 0;
    uint32_t firstBlock_ = 0;
    uint32_t length_ = 0;
};

class DataReader {
public:
    DataReader(const BlockStore& store, uint32_t firstBlock, uint32_t length, uint32_t bufferSize);

    uint32_t read(void* out, uint32_t length);   // fewer at the end
    void skip(uint32_t length) { read(nullptr, length); }
    uint32_t left() const { return left_; }

    // Calls `visit(address)` for each block that has not been read yet.
    template <class Visit>
    void eachBlock(Visit visit) {
        while (left_ > 0) {
            const uint32_t address = next_, used = nextBlock();
            visit(address);
            skip(used);
        }
    }

private:
    uint32_t nextBlock();   // makes it the current one; returns how many bytes it holds

    const BlockStore& store_;
    std::vector<DataBlock> blocks_;
    uint32_t bufferedAt_ = 0, buffered_ = 0;   // address and number of the blocks in the buffer
    const DataBlock* block_ = nullptr;
    uint32_t position_ = 0;   // in the current block
    uint32_t next_;
    uint32_t left_;
};

}   // namespace library
