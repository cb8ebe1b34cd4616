// Lines of fields, as spreadsheets put them into files and on the clipboard.

#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace presentation {

// One field of a line, which may stand in quotes. Says whether the line goes on after it.
class Fields {
public:
    Fields(std::string_view text, char separator) : text_(text), separator_(separator) {}

    bool atEnd() const { return at_ >= text_.size(); }

    bool next(std::string& out) {
        out.clear();
        if (at_ < text_.size() && text_[at_] == '"') {
            for (++at_; at_ < text_.size(); ++at_) {
                if (text_[at_] == '"' && text_.substr(at_ + 1, 1) != "\"") break;
                at_ += text_[at_] == '"';   // two stand for one
                out += text_[at_];
            }
            at_ += at_ < text_.size();
        }
        const size_t end = std::min(text_.find_first_of(std::string{separator_, '\r', '\n'}, at_), text_.size());
        out += text_.substr(at_, end - at_);
        at_ = end;
        if (at_ < text_.size() && text_[at_] == separator_) return ++at_, true;
        at_ += text_.substr(at_, 2) == "\r\n" ? 2 : 1;
        return false;
    }

private:
    std::string_view text_;
    const char separator_;
    size_t at_ = 0;
};

}   // namespace presentation
