#include "control/words.h"

#include <optional>

#include "platform/text.h"
#include "toolkit/words.h"

namespace richtext {

namespace {

using Kind = std::optional<platform::TextKind>;   // nothing at the end of a paragraph
constexpr auto blank = platform::TextKind::blank, word = platform::TextKind::word;

Kind kindAt(const Story& story, Position position) {
    const std::string& text = story[position.paragraph].text;
    return position.offset < text.size() ? Kind(platform::textKindAt(text, position.offset)) : std::nullopt;
}

std::string folded(std::string_view text, std::vector<uint32_t>* places) {
    std::string out;
    char bytes[4];
    for (size_t i = 0; i < text.size();) {
        const auto [code, size] = platform::characterIn(text, i);
        const auto length = static_cast<size_t>(platform::putCharacter(bytes, platform::lowerCode(code)) - bytes);
        out.append(bytes, length);
        if (places) places->insert(places->end(), length, static_cast<uint32_t>(i));
        i += size;
    }
    if (places) places->push_back(static_cast<uint32_t>(text.size()));
    return out;
}

}   // namespace

Position nextWord(const Story& story, Position from) {
    const Kind kind = kindAt(story, from);
    if (!kind) return story.next(from);
    while (kindAt(story, from) == kind) from = story.next(from);
    while (kindAt(story, from) == blank) from = story.next(from);
    return from;
}

Position previousWord(const Story& story, Position from) {
    if (!from.offset) return story.previous(from);
    const auto before = [&] { return from.offset ? kindAt(story, story.previous(from)) : Kind(); };
    while (before() == blank) from = story.previous(from);
    for (const Kind kind = before(); kind && before() == kind;) from = story.previous(from);
    return from;
}

Range wordAround(const Story& story, Position position) {
    Kind kind = kindAt(story, position);
    if (!kind && position.offset) kind = kindAt(story, position = story.previous(position));
    if (!kind) return {position, position};
    Range around{position, position};
    while (around.from.offset && kindAt(story, story.previous(around.from)) == kind)
        around.from = story.previous(around.from);
    while (kindAt(story, around.to) == kind) around.to = story.next(around.to);
    return around;
}

Range find(const Story& story, const Search& search, Position from) {
    const std::string wanted = search.matchesCase ? search.text : folded(search.text, nullptr);
    if (wanted.empty()) return {from, from};
    std::vector<uint32_t> places;
    for (size_t step = 0; step < story.size(); ++step) {
        if (search.isBackward ? step > from.paragraph : from.paragraph + step >= story.size()) break;
        const auto index = static_cast<uint32_t>(search.isBackward ? from.paragraph - step : from.paragraph + step);
        const std::string& own = story[index].text;
        places.clear();
        const std::string text = search.matchesCase ? own : folded(own, &places);
        const auto place = [&](size_t offset) {
            return search.matchesCase ? static_cast<uint32_t>(offset) : places[offset];
        };
        const auto suits = [&](size_t found) {
            const uint32_t begin = place(found), end = place(found + wanted.size());
            if (step == 0 && (search.isBackward ? end > from.offset : begin < from.offset)) return false;
            if (!search.wholeWords) return true;
            const bool startsWord = !begin || kindAt(story, story.previous({index, begin})) != word;
            return startsWord && kindAt(story, {index, end}) != word;
        };
        size_t found = search.isBackward ? text.rfind(wanted) : text.find(wanted);
        while (found != std::string::npos && !suits(found)) {
            if (search.isBackward && !found)
                found = std::string::npos;
            else
                found = search.isBackward ? text.rfind(wanted, found - 1) : text.find(wanted, found + 1);
        }
        if (found != std::string::npos) return {{index, place(found)}, {index, place(found + wanted.size())}};
    }
    return {from, from};
}

}   // namespace richtext
