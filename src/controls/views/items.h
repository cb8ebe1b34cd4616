// What list views and trees do alike with their items.

#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "toolkit/window.h"

namespace views {

// Without regard to case, in every language.
bool isSameText(std::string_view a, std::string_view b);
bool beginsWith(std::string_view text, std::string_view beginning);

// Whatever `isBefore` answers, each item comes out once: a script may contradict itself.
template <class Each, class IsBefore>
void mergeSort(std::vector<Each>& all, IsBefore isBefore) {
    std::vector<Each> merged(all.size());
    for (size_t length = 1; length < all.size(); length *= 2) {
        for (size_t first = 0; first < all.size(); first += 2 * length) {
            const size_t middle = std::min(first + length, all.size()), end = std::min(middle + length, all.size());
            size_t left = first, right = middle;
            const bool isSorted = middle == end || !isBefore(all[middle], all[middle - 1]);
            for (size_t out = first; out < end; ++out) {
                const bool takesRight = !isSorted && right < end && (left == middle || isBefore(all[right], all[left]));
                merged[out] = std::move(all[takesRight || left == middle ? right++ : left++]);
            }
        }
        all.swap(merged);
    }
}

// The field over a label that is edited. `ending` is the message by which its view ends that; with the word 1 the label stays as it was.
intptr_t answerLabelField(HWND field, uint32_t message, uintptr_t word, intptr_t value, uint32_t ending);

}   // namespace views
