// Sorts over arrays of pointers and searches in sorted arrays.
//
// The order in which equal items come out shows in lists and files, and comparisons may come from scripts
// and contradict themselves: so the heap sort is written out here, step for step, and stays inside the
// array whatever the comparison answers.

#include "foundation/containers/sorting.h"

#include <algorithm>

#include "foundation/text/multibyte.h"

namespace {

// Places `item` at `position` or below, in a heap counted from 1.
template <class Compare>
void siftDown(void** heap, uint32_t size, uint32_t position, void* item, Compare compare) {
    for (uint32_t child = 2 * position; child <= size; child = 2 * position) {
        if (child < size && compare(heap[child], heap[child + 1]) < 0) ++child;
        if (compare(item, heap[child]) >= 0) break;
        heap[position] = heap[child];
        position = child;
    }
    heap[position] = item;
}

template <class Compare>
void heapSort(void** items, uint32_t count, Compare compare) {
    if (count < 2) return;
    void** heap = items - 1;
    for (uint32_t position = count / 2; position >= 1; --position)
        siftDown(heap, count, position, heap[position], compare);
    for (uint32_t last = count; last > 1; --last) {
        void* item = heap[last];
        heap[last] = heap[1];
        siftDown(heap, last - 1, 1, item, compare);
    }
}

struct Found {
    int32_t index;   // of an equal element, else of the last one that sorts before the key
    bool equal;
};

Found search(const void* key, const void* base, uint32_t width, uint32_t count, SH_KEY_COMPARE compare) {
    int32_t low = 0, high = static_cast<int32_t>(count) - 1;
    while (low <= high) {
        int32_t middle = low + (high - low) / 2;
        int32_t order = compare(key, static_cast<const char*>(base) + static_cast<uint32_t>(middle) * width);
        if (order == 0) return {middle, true};
        if (order < 0)
            high = middle - 1;
        else
            low = middle + 1;
    }
    return {high, false};
}

int32_t valueOf(const char* key, const SH_STRING_ENTRY* table, uint32_t count, SH_KEY_COMPARE compare) {
    Found found = search(key, table, sizeof(SH_STRING_ENTRY), count, compare);
    return found.equal ? table[found.index].value : -1;
}

const char* textOf(const void* entry) {
    return static_cast<const SH_STRING_ENTRY*>(entry)->text;
}

}   // namespace

void sh_heapsort(void** items, uint32_t count, SH_COMPARE compare) {
    heapSort(items, count, compare);
}

void sh_heapsort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM compare) {
    heapSort(items, count, [=](void* a, void* b) { return compare(parameter, a, b); });
}

void sh_hugeheapsort(void** items, uint32_t count, SH_COMPARE compare) {
    sh_heapsort(items, count, compare);
}

void sh_hugeheapsort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM compare) {
    sh_heapsort_param(parameter, items, count, compare);
}

// Not a sort but one pass that chains each item to those further on that may follow it.
void sh_simplesort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM test) {
    if (count < 4) return;
    auto mayFollow = [=](uint32_t a, uint32_t b) { return test(parameter, items[a], items[b]) == 0; };
    for (uint32_t at = 0; at < count - 1; ++at) {
        if (mayFollow(at, at + 1)) continue;
        for (uint32_t candidate = count - 1; candidate > at + 1;) {
            if (mayFollow(at, candidate)) {
                std::rotate(items + at + 1, items + candidate, items + candidate + 1);
                ++at;   // the candidate's place holds the item that stood before it
            } else {
                --candidate;
            }
        }
    }
}

void sh_hugesimplesort_param(void* parameter, void** items, uint32_t count, SH_COMPARE_PARAM test) {
    sh_simplesort_param(parameter, items, count, test);
}

int32_t sh_binary_search(const void* key, const void* base, uint32_t width, uint32_t count, SH_KEY_COMPARE compare) {
    Found found = search(key, base, width, count, compare);
    return found.equal ? found.index : -1;
}

int32_t sh_bin_search(const void* key, const void* base, uint32_t width, uint32_t count, SH_KEY_COMPARE compare,
                      int32_t* equal) {
    Found found = search(key, base, width, count, compare);
    *equal = found.equal;
    return found.index;
}

int32_t shBinSrch(const char* key, const SH_STRING_ENTRY* table, uint32_t count) {
    return valueOf(key, table, count, [](const void* text, const void* entry) {
        return text::compareText(static_cast<const char*>(text), textOf(entry));
    });
}

int32_t shBinSrchi(const char* key, const SH_STRING_ENTRY* table, uint32_t count) {
    return valueOf(key, table, count, [](const void* text, const void* entry) {
        return _stricmp(static_cast<const char*>(text), textOf(entry));
    });
}
