#include "control/words.h"

#include <algorithm>

#include "platform/text.h"

namespace richtext {

namespace {

enum class Kind { end, blank, sign, word };

Kind kindAt(const Story& story, Position position) {
    const std::string& text = story[position.paragraph].text;
    if (position.offset >= text.size()) return Kind::end;
    const uint32_t code = platform::characterIn(text, position.offset).code;
    return code == ' ' || code == '\t' || code == '\v' || code == 0xA0 ? Kind::blank
           : isWordCharacter(code)                                     ? Kind::word
                                                                       : Kind::sign;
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

bool isWordCharacter(uint32_t code) {
    return (code >= '0' && code <= '9') || (code >= 'A' && code <= 'Z') || (code >= 'a' && code <= 'z') ||
           code == '_' || code == '\'' ||
           (code > 0xA0 && code != 0xAB && code != 0xBB && !(code >= 0x2000 && code < 0x2070));
}

Position nextWord(const Story& story, Position from) {
    const Kind kind = kindAt(story, from);
    if (kind == Kind::end) return story.next(from);
    while (kindAt(story, from) == kind) from = story.next(from);
    while (kindAt(story, from) == Kind::blank) from = story.next(from);
    return from;
}

Position previousWord(const Story& story, Position from) {
    if (!from.offset) return story.previous(from);
    const auto before = [&] { return from.offset ? kindAt(story, story.previous(from)) : Kind::end; };
    while (before() == Kind::blank) from = story.previous(from);
    for (const Kind kind = before(); kind != Kind::end && before() == kind;) from = story.previous(from);
    return from;
}

Range wordAround(const Story& story, Position position) {
    Kind kind = kindAt(story, position);
    if (kind == Kind::end && position.offset) kind = kindAt(story, position = story.previous(position));
    if (kind == Kind::end) return {position, position};
    Range word{position, position};
    while (word.from.offset && kindAt(story, story.previous(word.from)) == kind) word.from = story.previous(word.from);
    while (kindAt(story, word.to) == kind) word.to = story.next(word.to);
    return word;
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
            const bool startsWord = !begin || kindAt(story, story.previous({index, begin})) != Kind::word;
            return startsWord && kindAt(story, {index, end}) != Kind::word;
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
