// Lines of fields, as spreadsheets put them into files and on the clipboard.

#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace presentation {

// Reads a text field by field. Any of the `separators` may stand between two of them.
class Fields {
public:
    Fields(std::string_view text, std::string_view separators) : text_(text), ends_(std::string(separators) + "\r\n") {}

    bool atEnd() const { return at_ >= text_.size(); }

    // One field of a line, which may stand in quotes. Gives the separator behind it, or 0 at the end of the line.
    char next(std::string& out) {
        out.clear();
        if (const size_t closing = closingQuote()) {
            for (++at_; at_ < closing; ++at_) {
                out += text_[at_];
                at_ += text_[at_] == '"';   // two stand for one
            }
            ++at_;
        }
        const size_t end = std::min(text_.find_first_of(ends_, at_), text_.size());
        out += text_.substr(at_, end - at_);
        at_ = end;
        if (at_ < text_.size() && text_[at_] != '\r' && text_[at_] != '\n') return text_[at_++];
        at_ += text_.substr(at_, 2) == "\r\n" ? 2 : 1;
        return 0;
    }

private:
    // Of the next field, or 0. Spreadsheets put a text such as "Best" price on the clipboard as it is: it only begins with a quote. Other
    // programs fill a column up with blanks behind the quotes.
    size_t closingQuote() const {
        if (text_.substr(std::min(at_, text_.size()), 1) != "\"") return 0;
        for (size_t at = text_.find('"', at_ + 1); at != text_.npos; at = text_.find('"', at + 2)) {
            const size_t next = text_.find_first_not_of(' ', at + 1);
            if (next == text_.npos || ends_.find(text_[next]) != ends_.npos) return at;
            if (text_[at + 1] != '"') return 0;
        }
        return 0;
    }

    std::string_view text_;
    const std::string ends_;
    size_t at_ = 0;
};

// Rows of several columns have signs between these, so an empty line behind the last one is none.
inline std::string_view withoutEmptyEnd(std::string_view text) {
    return text.substr(0, text.find_last_not_of("\r\n") + 1);
}

}   // namespace presentation
