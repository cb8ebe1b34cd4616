#include "layout/story_layout.h"

#include <algorithm>

namespace richtext {

void StoryLayout::lay(const Story& story) {
    laid_.clear();
    laid_.reserve(story.size());
    for (const Paragraph& each : story.paragraphs()) laid_.push_back(layouter_.lay(each));
    known_ = 0;
    widest_ = -1;
}

void StoryLayout::change(const Story& story, size_t first, size_t before, size_t after) {
    const auto place = laid_.begin() + static_cast<ptrdiff_t>(first);
    if (after > before)
        laid_.insert(place, after - before, {});
    else
        laid_.erase(place, place + static_cast<ptrdiff_t>(before - after));
    for (size_t i = first; i < first + after; ++i) laid_[i] = layouter_.lay(story[i]);
    known_ = std::min(known_, first + 1);
    widest_ = -1;
}

const StoryLayout::Start& StoryLayout::start(size_t paragraph) const {
    if (starts_.size() != laid_.size() + 1) starts_.resize(laid_.size() + 1);
    if (!known_) starts_[known_++] = {};
    for (; known_ <= paragraph; ++known_) {
        const Laid& last = laid_[known_ - 1];
        starts_[known_] = {starts_[known_ - 1].top + last.height,
                           starts_[known_ - 1].line + static_cast<uint32_t>(last.lines.size())};
    }
    return starts_[paragraph];
}

int32_t StoryLayout::widest() const {
    if (widest_ < 0) {
        widest_ = 0;
        for (const Laid& each : laid_)
            for (const Line& line : each.lines) widest_ = std::max(widest_, line.left + line.width);
    }
    return widest_;
}

StoryLayout::LinePlace StoryLayout::lineAt(int32_t y) const {
    start(laid_.size());
    const auto after = std::upper_bound(starts_.begin() + 1, starts_.end() - 1, y,
                                        [](int32_t wanted, const Start& each) { return wanted < each.top; });
    const auto paragraph = static_cast<size_t>(after - starts_.begin()) - 1;
    const std::vector<Line>& lines = laid_[paragraph].lines;
    y -= starts_[paragraph].top;
    size_t line = 0;
    while (line + 1 < lines.size() && lines[line + 1].top <= y) ++line;
    return {paragraph, line};
}

StoryLayout::LinePlace StoryLayout::lineNumbered(size_t number) const {
    number = std::min(number, lineCount() - 1);
    const auto after = std::upper_bound(starts_.begin() + 1, starts_.end() - 1, number,
                                        [](size_t wanted, const Start& each) { return wanted < each.line; });
    const auto paragraph = static_cast<size_t>(after - starts_.begin()) - 1;
    return {paragraph, number - starts_[paragraph].line};
}

}   // namespace richtext
