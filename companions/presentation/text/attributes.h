// All that the text of a presentation can say, in tables: reader, writer, `describe`, `modify` and their messages work by these.
//
// A new attribute is a member in description.h, whose usual value stands there, and a row here.

#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "foundation/text/names.h"
#include "text/description.h"

namespace presentation {

enum class Form : uint8_t {
    number,
    flag,   // yes, no; also 1 and 0
    text,
    name,   // a text that is written without quotes
    word,   // one of `words`, or its number
    color,
    type,
};

using Parts = uint8_t;   // a bit for each kind of part
constexpr Parts only(PartKind kind) {
    return static_cast<Parts>(1u << static_cast<uint32_t>(kind));
}
inline constexpr Parts all_parts = 0x7F;

// The forms that a member of this type can have, a bit for each.
template <class Member>
constexpr uint32_t formsFor() {
    const auto bit = [](Form form) { return 1u << static_cast<uint32_t>(form); };
    if constexpr (std::is_same_v<Member, bool>) return bit(Form::flag);
    if constexpr (std::is_same_v<Member, std::string>) return bit(Form::text) | bit(Form::name);
    if constexpr (std::is_same_v<Member, Type>) return bit(Form::type);
    if constexpr (std::is_same_v<Member, int32_t>) return bit(Form::number) | bit(Form::color) | bit(Form::word);
    if constexpr (std::is_enum_v<Member> && sizeof(Member) == sizeof(int32_t)) return bit(Form::word);
    return 0;
}

template <class Owner>
struct MemberOf {
    void* (*find)(Owner& owner);
    uint32_t forms;
};

// A form that doesn't fit its member would overwrite what stands beside that: such a row doesn't compile.
template <class Owner>
struct Attribute {
    consteval Attribute(std::string_view attributeName, Form attributeForm, MemberOf<Owner> of,
                        std::span<const std::string_view> itsWords = {}, Parts itsParts = all_parts)
        : name(attributeName), form(attributeForm), member(of.find), words(itsWords), parts(itsParts) {
        if (!(of.forms >> static_cast<uint32_t>(attributeForm) & 1)) throw "the form doesn't fit the member's type";
    }

    std::string_view name;   // with points: background.color
    Form form;
    void* (*member)(Owner& owner);
    std::span<const std::string_view> words;
    Parts parts;   // that have it
};

// Of Description, Band, Group, Part, Argument and Choice.
template <class Owner>
std::span<const Attribute<Owner>> attributes();

using text::isSameName;
std::string_view nameOf(PartKind kind);
std::string_view nameOf(Type type);
std::optional<Type> typeNamed(std::string_view name);

// A member as the text has it, without quotes. The other takes it over from text, or answers what was expected; it is as it was then.
std::string valueText(const void* member, Form form, std::span<const std::string_view> words);
std::string setValueText(void* member, Form form, std::span<const std::string_view> words, std::string_view text);

// Case doesn't matter; null for none, also for a part of another kind.
template <class Owner>
const Attribute<Owner>* findAttribute(const Owner& owner, std::string_view name) {
    for (const Attribute<Owner>& attribute : attributes<Owner>()) {
        if (!isSameName(attribute.name, name)) continue;
        if constexpr (std::is_same_v<Owner, Part>)
            if (!(attribute.parts & only(owner.kind))) continue;
        return &attribute;
    }
    return nullptr;
}

template <class Owner>
std::string valueOf(const Owner& owner, const Attribute<Owner>& attribute) {
    return valueText(attribute.member(const_cast<Owner&>(owner)), attribute.form, attribute.words);
}

template <class Owner>
std::string setValue(Owner& owner, const Attribute<Owner>& attribute, std::string_view text) {
    std::string expected = setValueText(attribute.member(owner), attribute.form, attribute.words, text);
    if (expected.empty()) owner.given.set(static_cast<size_t>(&attribute - attributes<Owner>().data()));
    return expected;
}

// Whether the text says it, and it isn't left to `arrange`.
template <class Owner>
bool isGiven(const Owner& owner, std::string_view name) {
    const Attribute<Owner>* attribute = findAttribute(owner, name);
    return attribute && owner.given.test(static_cast<size_t>(attribute - attributes<Owner>().data()));
}

}   // namespace presentation
