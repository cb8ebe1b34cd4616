// Where the caret belongs when a field writes its text in another way.

#pragma once

#include <algorithm>
#include <vector>

namespace platform {

// The place in a text, such as "1250", that belongs to one in the text that was seen, as "1.250,00 €": by the longest sequence of characters
// that both have.
template <class Text>
size_t samePlace(const Text& seen, size_t place, const Text& text) {
    if (place >= seen.size()) return text.size();
    std::vector<std::vector<size_t>> common(seen.size() + 1,
                                            std::vector<size_t>(text.size() + 1));   // behind both places
    for (size_t i = seen.size(); i-- > 0;)
        for (size_t j = text.size(); j-- > 0;)
            common[i][j] = seen[i] == text[j] ? common[i + 1][j + 1] + 1 : std::max(common[i + 1][j], common[i][j + 1]);
    size_t found = 0;
    for (size_t i = 0; i < place;) {
        if (found < text.size() && seen[i] == text[found])
            ++i, ++found;
        else if (common[i + 1][found] == common[i][found])
            ++i;
        else
            ++found;
    }
    return found;
}

}   // namespace platform
