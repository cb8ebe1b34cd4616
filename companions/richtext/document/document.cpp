#include "document/document.h"

#include <algorithm>

#include "platform/text.h"

namespace richtext {

// ---- runs

RunPlace runAt(const Paragraph& paragraph, uint32_t offset) {
    uint32_t start = 0;
    size_t index = 0;
    while (index + 1 < paragraph.runs.size() && start + paragraph.runs[index].length <= offset)
        start += paragraph.runs[index++].length;
    return {index, start};
}

CharFormat formatForTyping(const Paragraph& paragraph, uint32_t offset) {
    return paragraph.runs[runAt(paragraph, offset ? offset - 1 : 0).index].format;
}

void mergeRuns(std::vector<Run>& runs) {
    size_t kept = 0;
    for (size_t i = 1; i < runs.size(); ++i) {
        Run& last = runs[kept];
        if (!runs[i].length) continue;
        if (!last.length || (!last.object && !runs[i].object && last.format == runs[i].format)) {
            const uint32_t length = last.length + runs[i].length;
            last = std::move(runs[i]);
            last.length = length;
        } else if (++kept != i) {
            runs[kept] = std::move(runs[i]);
        }
    }
    runs.resize(kept + 1);
}

namespace {

void addRun(Paragraph& paragraph, Run run) {
    Run& last = paragraph.runs.back();
    if (!last.length)
        last = std::move(run);
    else if (!last.object && !run.object && last.format == run.format)
        last.length += run.length;
    else
        paragraph.runs.push_back(std::move(run));
}

Paragraph slice(const Paragraph& paragraph, uint32_t from, uint32_t to) {
    Paragraph part;
    part.format = paragraph.format;
    part.text = paragraph.text.substr(from, to - from);
    if (from == to) {
        part.runs[0].format = formatForTyping(paragraph, from);
        return part;
    }
    part.runs.clear();
    for (auto [index, start] = runAt(paragraph, from); start < to; ++index) {
        const Run& run = paragraph.runs[index];
        const uint32_t end = start + run.length;
        part.runs.push_back({std::min(end, to) - std::max(start, from), run.format, run.object});
        start = end;
    }
    return part;
}

void join(Paragraph& paragraph, Paragraph&& more) {
    if (more.text.empty()) return;
    const bool wasEmpty = paragraph.text.empty();
    paragraph.text += more.text;
    if (wasEmpty) {
        paragraph.runs = std::move(more.runs);
        return;
    }
    for (Run& run : more.runs) addRun(paragraph, std::move(run));
}

}   // namespace

void append(Paragraph& paragraph, std::string_view text, const CharFormat& format) {
    const size_t before = paragraph.text.size();
    const auto isLeftOut = [](char c) { return c == '\r' || c == '\n' || c == '\0'; };
    for (auto from = text.begin(); from != text.end();) {
        const auto end = std::find_if(from, text.end(), isLeftOut);
        paragraph.text.append(from, end);
        from = std::find_if_not(end, text.end(), isLeftOut);
    }
    if (paragraph.text.size() > before)
        addRun(paragraph, {static_cast<uint32_t>(paragraph.text.size() - before), format, nullptr});
    else if (paragraph.text.empty())
        paragraph.runs[0].format = format;
}

void append(Paragraph& paragraph, std::shared_ptr<const Object> object, const CharFormat& format) {
    paragraph.text += object_character;
    addRun(paragraph, {static_cast<uint32_t>(object_character.size()), format, std::move(object)});
}

Fragment fragmentOf(std::string_view text, const CharFormat& format, const ParagraphFormat& paragraph) {
    Fragment fragment;
    for (size_t start = 0;;) {
        const size_t end = std::min(text.find('\n', start), text.size());
        Paragraph& line = fragment.emplace_back();
        line.format = paragraph;
        line.format.beginsPage = paragraph.beginsPage && fragment.size() == 1;
        append(line, text.substr(start, end - start), format);
        if (end == text.size()) return fragment;
        start = end + 1;
    }
}

Position endOf(const Fragment& fragment, Position from) {
    const auto last = static_cast<uint32_t>(fragment.back().text.size());
    if (fragment.size() == 1) return {from.paragraph, from.offset + last};
    return {from.paragraph + static_cast<uint32_t>(fragment.size()) - 1, last};
}

// ---- stories

Position Story::within(Position position) const {
    if (position.paragraph >= size()) return end();
    const std::string& text = paragraphs_[position.paragraph].text;
    if (position.offset >= text.size()) return {position.paragraph, static_cast<uint32_t>(text.size())};
    return {position.paragraph, platform::characterStart(text.c_str(), position.offset)};
}

Position Story::next(Position position) const {
    const std::string& text = paragraphs_[position.paragraph].text;
    if (position.offset < text.size())
        return {position.paragraph, position.offset + platform::characterIn(text, position.offset).size};
    return position.paragraph + 1 < size() ? Position{position.paragraph + 1, 0} : position;
}

Position Story::previous(Position position) const {
    if (position.offset)
        return {position.paragraph,
                platform::characterStart(paragraphs_[position.paragraph].text.c_str(), position.offset - 1)};
    if (!position.paragraph) return position;
    return {position.paragraph - 1, static_cast<uint32_t>(paragraphs_[position.paragraph - 1].text.size())};
}

Fragment Story::copy(const Range& range) const {
    const auto [from, to] = range;
    Fragment part;
    part.reserve(to.paragraph - from.paragraph + 1);
    if (from.paragraph == to.paragraph) {
        part.push_back(slice(paragraphs_[from.paragraph], from.offset, to.offset));
        return part;
    }
    const Paragraph& first = paragraphs_[from.paragraph];
    part.push_back(slice(first, from.offset, static_cast<uint32_t>(first.text.size())));
    part.insert(part.end(), paragraphs_.begin() + from.paragraph + 1, paragraphs_.begin() + to.paragraph);
    part.push_back(slice(paragraphs_[to.paragraph], 0, to.offset));
    return part;
}

std::string Story::text(const Range& range) const {
    std::string text;
    for (uint32_t i = range.from.paragraph; i <= range.to.paragraph; ++i) {
        const Paragraph& paragraph = paragraphs_[i];
        const uint32_t from = i == range.from.paragraph ? range.from.offset : 0;
        const uint32_t to = i == range.to.paragraph ? range.to.offset : static_cast<uint32_t>(paragraph.text.size());
        if (i != range.from.paragraph) text += "\r\n";
        for (auto [index, start] = runAt(paragraph, from); start < to && index < paragraph.runs.size(); ++index) {
            const Run& run = paragraph.runs[index];
            const uint32_t end = start + run.length;
            if (!run.object)
                text.append(paragraph.text, std::max(start, from), std::min(end, to) - std::max(start, from));
            else if (end > from)   // at the end of the text `runAt` gives the run before
                text += run.object->data;
            start = end;
        }
    }
    return text;
}

std::string Story::linesOf(const Range& range) const {
    std::string lines;
    for (const char c : text(range)) {
        const bool endsLine = c == '\v' || (c == '\n' && !lines.ends_with('\r'));
        endsLine ? lines += "\r\n" : lines += c;
    }
    return lines;
}

Fragment Story::exchange(const Range& range, Fragment with) {
    const auto [from, to] = range;
    Paragraph& first = paragraphs_[from.paragraph];
    const Paragraph& last = paragraphs_[to.paragraph];
    Paragraph rest = slice(last, to.offset, static_cast<uint32_t>(last.text.size()));
    Fragment before;
    if (from.paragraph == to.paragraph) {
        before.push_back(slice(first, from.offset, to.offset));
    } else {   // those in between are moved, not copied
        before.reserve(to.paragraph - from.paragraph + 1);
        before.push_back(slice(first, from.offset, static_cast<uint32_t>(first.text.size())));
        const auto middle = paragraphs_.begin() + from.paragraph + 1, end = paragraphs_.begin() + to.paragraph;
        before.insert(before.end(), std::make_move_iterator(middle), std::make_move_iterator(end));
        before.push_back(slice(last, 0, to.offset));
    }
    Paragraph begin = slice(first, 0, from.offset);
    begin.format = with.front().format;
    if (begin.text.empty() && with.front().text.empty()) begin.runs[0].format = with.front().runs[0].format;
    join(begin, std::move(with.front()));
    with.front() = std::move(begin);
    join(with.back(), std::move(rest));

    const size_t old = to.paragraph - from.paragraph + 1, same = std::min(old, with.size());
    const auto place = paragraphs_.begin() + from.paragraph;
    const auto moved = with.begin() + static_cast<ptrdiff_t>(same);
    std::move(with.begin(), moved, place);
    if (old > same)
        paragraphs_.erase(place + static_cast<ptrdiff_t>(same), place + static_cast<ptrdiff_t>(old));
    else
        paragraphs_.insert(place + static_cast<ptrdiff_t>(same), std::make_move_iterator(moved),
                           std::make_move_iterator(with.end()));
    return before;
}

void Story::exchangeLooks(size_t first, std::vector<Look>& looks) {
    for (Look& look : looks) {
        std::swap(paragraphs_[first].runs, look.runs);
        std::swap(paragraphs_[first++].format, look.format);
    }
}

}   // namespace richtext
