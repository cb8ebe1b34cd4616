// A process whose memory has run out.

#pragma once

#include <sys/resource.h>

#include <cstddef>
#include <new>
#include <utility>

// Takes all memory that the process can get, down to the smallest block, for as long as it lives.
class NoMemory {
public:
    NoMemory() {
        getrlimit(RLIMIT_AS, &before_);
        const rlimit little = {64 << 20, before_.rlim_max};
        setrlimit(RLIMIT_AS, &little);   // less than is in use: nothing more is mapped
        for (size_t size = 1 << 20; size >= sizeof(Block); size = size * 3 / 4)   // of every size that the heap has
            while (void* memory = ::operator new(size, std::nothrow)) blocks_ = new (memory) Block{blocks_};
    }
    ~NoMemory() {
        while (blocks_) ::operator delete(std::exchange(blocks_, blocks_->next));
        setrlimit(RLIMIT_AS, &before_);
    }

private:
    struct Block {
        Block* next;
    };

    rlimit before_;
    Block* blocks_ = nullptr;
};
