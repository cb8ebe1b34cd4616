// The image of a loaded group: its memory, laid out anew for another address.
//
// In the heap's debug mode each block of a pool is one by itself, with its exact size, and the pool has them all in a
// list. What lies in a block and is an address within one of them is a pointer. All other pointers are known: those of
// the session that loads.

#include "group_image.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <new>
#include <string>
#include <vector>

#include "foundation/containers/hash_table.h"
#include "foundation/memory/heap/pool.h"
#include "foundation/process/trace.h"
#include "objmgr/groups/group_image.h"
#include "objmgr/groups/group_loader.h"
#include "objmgr/groups/name_tables.h"
#include "objmgr/groups/object_names.h"
#include "sessions/lifetime.h"

using namespace heap;

namespace {

constexpr uint32_t first_block = sizeof(GroupImage);

class Image {
public:
    Image(obThis* session, OB_GROUP* group, const std::string& entries, uint32_t address)
        : session_(session), address_(address) {
        STG_POOL* pool = group->pool;
        pool->next = pool->prev = pool;   // it is in no context's ring
        MemoryPool* memory = pool->heap->heapPool;
        add(memory, sizeof(MemoryPool));   // the first one: all others are its blocks
        add(pool->heap, sizeof(MEM_POOL));
        add(pool, sizeof(STG_POOL));
        std::vector<Block*> blocks;
        for (Block* block = blockOf(memory)->next; block; block = block->next) blocks.push_back(block);
        std::reverse(blocks.begin(), blocks.end());   // as they were made: what is used together lies together
        for (Block* block : blocks) add(block->user(), sizeOf(block));
        std::ranges::sort(parts_, {}, &Part::from);

        bytes_.resize(end_);
        for (const Part& part : parts_) copy(part);
        at<Block>(placeOf(memory) - sizeof(Block)) = {nullptr, nullptr, is_lasting | has_links | is_pool, nullptr};
        new (&at<MemoryPool>(placeOf(memory))) MemoryPool{};
        at<MemoryPool>(placeOf(memory)).userData = addressOf(pool->heap);
        const auto* names = reinterpret_cast<const char*>(uint64_t{address} + end_);
        at<GroupImage>(0) = {address, end_, static_cast<OB_GROUP*>(addressOf(group)), names};
        bytes_.insert(bytes_.end(), entries.begin(), entries.end());
    }

    bool write(const char* name) const {
        std::FILE* file = isWhole_ ? std::fopen(name, "wb") : nullptr;
        return file && (std::fwrite(bytes_.data(), bytes_.size(), 1, file) == 1) & (std::fclose(file) == 0);
    }

private:
    struct Part {
        uintptr_t from;
        uint32_t size, place;   // in the image, as all places
    };

    void add(void* block, uint32_t size) {
        end_ += sizeof(Block);
        parts_.push_back({reinterpret_cast<uintptr_t>(block), size, end_});
        end_ += roundUpToAlignment(class_sizes[classOf(size)]);   // for whoever resizes it
    }

    const Part* find(uintptr_t address) const {
        auto after = std::ranges::upper_bound(parts_, address, {}, &Part::from);
        return after != parts_.begin() && address < after[-1].from + after[-1].size ? &after[-1] : nullptr;
    }

    uint32_t placeOf(const void* inBlock) const {
        const auto address = reinterpret_cast<uintptr_t>(inBlock);
        const Part* part = find(address);
        return part->place + static_cast<uint32_t>(address - part->from);
    }

    void* addressOf(const void* inBlock) const {
        return reinterpret_cast<void*>(uint64_t{address_} + placeOf(inBlock));
    }

    template <class Record>
    Record& at(uint32_t place) {
        return *reinterpret_cast<Record*>(bytes_.data() + place);
    }

    void copy(const Part& part) {
        Block& header = at<Block>(part.place - sizeof(Block));
        header.word = is_lasting | classOf(part.size) << 8;
        header.owner = Near<Block>::at(address_ + first_block);
        std::memcpy(bytes_.data() + part.place, reinterpret_cast<const void*>(part.from), part.size);
        for (uint32_t i = 0; i + 8 <= part.size; i += 8) move(at<uint64_t>(part.place + i));
    }

    void move(uint64_t& word) {
        if (find(word))
            word = reinterpret_cast<uint64_t>(addressOf(reinterpret_cast<void*>(word)));
        else if (word == reinterpret_cast<uint64_t>(session_->heap) ||
                 word == reinterpret_cast<uint64_t>(&ob_looksym_keyfunc))
            word = 0;
        else if (word > parts_.front().from && word < parts_.back().from)
            isWhole_ = false;   // a pointer to something of another pool
    }

    obThis* session_;
    uint32_t address_, end_ = first_block;
    bool isWhole_ = true;
    std::vector<Part> parts_;
    std::vector<char> bytes_;
};

}   // namespace

bool makeImage(const char* library, const char* file, uint32_t address) {
    KzHeap_debugOn();
    STG_CONTEXT* memory = kzstg_begin(0);
    SH_DBG* trace = sh_dbg_init(memory);
    obThis* session = ob_mgr_init_ex(trace, memory, library);
    if (!session || !ob_open_typedef_group(session, library, typedef_entry, 0)) return false;
    session->typedef_group->entryName = nullptr;
    SH_LIST* entries = ob_list_library_entries(session, library, ob_get_group_in_list, ".*");
    std::string names;
    for (const char* name : itemsOf<const char>(entries)) names += std::string(name) + '\0';
    return !names.empty() && Image(session, session->typedef_group, names + '\0', address).write(file);
}
