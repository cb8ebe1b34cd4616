/*
 * Reads a list of display and data texts into pairs, and finds the first pair with a given data or
 * display text.
 */
#include "controls/masks/code_table.h"

#include <algorithm>

namespace masks {

CodeTable::CodeTable(const char* text) {
    if (!text) return;
    if (*text == '/') ++text;
    std::string piece;
    std::optional<std::string> display;   // once its tab was seen
    const auto end = [&] {
        // A piece without a tab is dropped: of "Yes", tab, "Y/No" only Yes with Y remains.
        if (display) codes_.push_back({std::move(*display), std::move(piece)});
        display.reset();
        piece.clear();
    };
    for (; *text; ++text) {
        if (*text == '\t' && !display) {
            display = std::move(piece);
            piece.clear();
        } else if (*text != '/') {
            piece += *text;
        } else if (text[1] == '/') {
            // Steps over the second slash too, so "A//B" stays one text, A/B.
            piece += *text++;
        } else {
            end();
        }
    }
    end();
}

const CodeTable::Code* CodeTable::withData(std::string_view data) const {
    const auto found = std::ranges::find(codes_, data, &Code::data);
    return found == codes_.end() ? nullptr : &*found;
}

const CodeTable::Code* CodeTable::withDisplay(std::string_view display) const {
    const auto found = std::ranges::find(codes_, display, &Code::display);
    return found == codes_.end() ? nullptr : &*found;
}

}   // namespace masks
