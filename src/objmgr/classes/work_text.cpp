// Texts that are built for a moment (work_text.h).

#include "objmgr/classes/work_text.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <utility>

#include "foundation/text/multibyte.h"

namespace classes {

void WorkText::add(std::string_view part) {
    uint32_t length = length_ + static_cast<uint32_t>(part.size());
    if (failed_ || (part.empty() && text_)) return;
    if (length >= capacity_) {
        uint32_t capacity = length + 1 + length_;   // doubles for what is added piece by piece
        void* text = text_ ? kzstg_realc(session_->heap, text_, capacity, session_->work_pool)
                           : kzstg_alc(session_->heap, capacity, session_->work_pool);
        if (!text) {
            failed_ = true;
            kzstg_fee(session_->heap, std::exchange(text_, nullptr));
            return;
        }
        text_ = static_cast<char*>(text);
        capacity_ = capacity;
    }
    std::memcpy(text_ + length_, part.data(), part.size());
    length_ = length;
    text_[length_] = 0;
}

void WorkText::addClass(std::string_view name) {
    const uint32_t begin = length_;
    add(name);
    if (text_) std::replace(text_ + begin, text_ + length_, '`', '.');
}

void WorkText::addNumber(int32_t number) {
    char digits[12];
    add({digits, std::to_chars(digits, std::end(digits), number).ptr});
}

void WorkText::lower() {
    if (text_) text::lowerText(text_);
}

char* WorkText::detach() {
    return std::exchange(text_, nullptr);
}

}   // namespace classes
