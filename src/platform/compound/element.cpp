#include "platform/compound/element.h"

#include <algorithm>

#include "platform/compound/format.h"

namespace compound {

namespace {

// Lower-case letters, and how far their codes lie after the upper-case ones. `everySecond`: both kinds alternate.
struct Letters {
    char16_t first, last;
    int16_t distance;
    bool everySecond;
};

constexpr Letters lower_case_letters[] = {
    {u'a', u'z', 32, false},       {0x00E0, 0x00F6, 32, false}, {0x00F8, 0x00FE, 32, false},
    {0x00FF, 0x00FF, -121, false}, {0x0101, 0x012F, 1, true},   {0x0133, 0x0137, 1, true},
    {0x013A, 0x0148, 1, true},     {0x014B, 0x0177, 1, true},   {0x017A, 0x017E, 1, true},
    {0x03B1, 0x03C1, 32, false},   {0x03C3, 0x03C9, 32, false}, {0x0430, 0x044F, 32, false},
    {0x0451, 0x045F, 80, false},   {0xFF41, 0xFF5A, 32, false},
};

char16_t upperCase(char16_t letter) {
    for (const Letters& letters : lower_case_letters) {
        if (letter < letters.first || letter > letters.last) continue;
        bool isLowerCase = !letters.everySecond || (letter - letters.first) % 2 == 0;
        return isLowerCase ? static_cast<char16_t>(letter - letters.distance) : letter;
    }
    return letter;
}

void markRemoved(Element& element) {
    element.isRemoved = true;
    for (const auto& member : element.members) markRemoved(*member);
}

std::u16string_view nameOf(const std::shared_ptr<Element>& element) {
    return element->name;
}

}   // namespace

bool nameBefore(std::u16string_view a, std::u16string_view b) {
    if (a.size() != b.size()) return a.size() < b.size();
    return std::ranges::lexicographical_compare(a, b, {}, upperCase, upperCase);
}

Element::MemberAt Element::find(std::u16string_view wanted) {
    auto found = std::ranges::lower_bound(members, wanted, nameBefore, nameOf);
    return found == members.end() || nameBefore(wanted, (*found)->name) ? members.end() : found;
}

void Element::add(std::shared_ptr<Element> member) {
    auto place = std::ranges::upper_bound(members, nameOf(member), nameBefore, nameOf);
    members.insert(place, std::move(member));
}

void Element::remove(MemberAt member) {
    markRemoved(**member);
    members.erase(member);
}

void Element::rename(MemberAt member, std::u16string name) {
    std::shared_ptr<Element> element = std::move(*member);
    members.erase(member);   // leaves room for it
    element->name = std::move(name);
    add(std::move(element));
}

std::shared_ptr<Element> Element::copyAt(uint8_t depth) const {
    if (depth > deepest_storage) return nullptr;
    auto copy = std::make_shared<Element>();
    copy->isStorage = isStorage;
    copy->depth = depth;
    copy->name = name;
    copy->content = Content(content);
    copy->classId = classId;
    copy->state = state;
    copy->created = created;
    copy->modified = modified;
    for (const auto& member : members) {
        auto copied = member->copyAt(depth + 1);
        if (!copied) return nullptr;
        copy->members.push_back(std::move(copied));
    }
    return copy;
}

}   // namespace compound
