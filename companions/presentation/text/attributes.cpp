/*
 * Reads and writes the attributes of a presentation by constant tables. A row ties a name to a
 * form, a function that finds the member in its owner and, where they apply, a list of words and
 * the kinds of part that have it. The header's templates look up a row, then hand the member's
 * address, form and words to valueText or setValueText, which cast by the form. A row's place in
 * its table is also its bit in `given`, and a word's place in its list is the number that is
 * stored.
 */
#include "text/attributes.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <utility>

#include "graph/graph.h"
#include "platform/items.h"
#include "text/scanner.h"

namespace presentation {

namespace {

// A word for each item, in their order.
template <class Enumeration, size_t count>
consteval std::array<std::string_view, count> wordsFor(const std::string_view (&words)[count]) {
    // The compiler deduces `count` from the list, so an enumeration that grows without a new word
    // stops the build here. Only the number of words is checked: two words in the wrong order
    // would compile and name each other's values.
    static_assert(count == platform::rowsFor<Enumeration>(), "an item of this enumeration has no word");
    return std::to_array(words);
}
constexpr auto processings = wordsFor<Processing>({"form", "grid", "graph", "richtext"});
constexpr auto units = wordsFor<Units>({"window", "pixels", "inches", "centimetres"});
constexpr auto alignments = wordsFor<Align>({"left", "center", "right"});
constexpr auto borders = wordsFor<Border>({"none", "shadow", "box", "resizable", "plain", "sunken", "raised"});
constexpr auto edit_styles = wordsFor<EditStyle>({"text", "mask", "list", "radio", "check", "document"});
constexpr auto cases = wordsFor<Case>({"any", "upper", "lower"});
// The orientation is a plain int32_t without an enumeration, so wordsFor can't check this list.
// Its places 0, 1 and 2 must agree with the numbers at Printing::orientation.
constexpr std::string_view orientations[] = {"usual", "landscape", "portrait"};
constexpr auto legends = wordsFor<LegendPlace>({"none", "left", "right", "top", "bottom"});
// The empty word holds place 0 but can't be typed: setValueText passes over it and refuses the
// number 0, and listOf leaves it out. So area is 1, bars is 3, and the usual type 6 in GraphData
// is "columns".
constexpr auto graph_types =
    wordsFor<GraphKind>({"", "area", "area_stacked", "bars", "bars_stacked", "bars_percent", "columns",
                         "columns_stacked", "columns_percent", "lines", "lines_and_columns", "pie", "ring", "scatter",
                         "solid_bars", "solid_columns", "solid_pie"});
constexpr auto part_names = wordsFor<PartKind>({"column", "compute", "text", "line", "picture", "button", "graph"});

constexpr Parts columns = only(PartKind::column), computes = only(PartKind::compute), texts = only(PartKind::text),
                lines = only(PartKind::line), pictures = only(PartKind::picture), buttons = only(PartKind::button),
                graphs = only(PartKind::graph);
// 1 + 2 + 4 + 32 = 39; a row that adds `lines` has 47.
constexpr Parts with_text = columns | computes | texts | buttons;

// The lambda captures nothing, so it converts to a plain function pointer that a constant table
// can hold, and it reaches nested members such as font.size, too. Without parentheses around the
// member access, decltype gives the declared type and no reference, which the exact comparisons in
// formsFor need.
#define MEMBER(Owner, member)                                                                                    \
    MemberOf<Owner> {                                                                                            \
        [](Owner& owner) -> void* { return &owner.member; }, formsFor<decltype(std::declval<Owner&>().member)>() \
    }

// setValue and isGiven take a row's distance from the start as its bit, so "width" is bit 3. A row
// without a mask holds for all kinds; `{}` before a mask means that there are no words.
constexpr Attribute<Part> part_attributes[] = {
    {"name", Form::name, MEMBER(Part, name)},
    {"x", Form::number, MEMBER(Part, x)},
    {"y", Form::number, MEMBER(Part, y)},
    {"width", Form::number, MEMBER(Part, width)},
    {"height", Form::number, MEMBER(Part, height)},
    {"visible", Form::flag, MEMBER(Part, visible)},
    {"tag", Form::text, MEMBER(Part, tag)},
    {"border", Form::word, MEMBER(Part, border), borders},
    {"color", Form::color, MEMBER(Part, color), {}, with_text | lines},
    {"background.color", Form::color, MEMBER(Part, background.color)},
    {"background.mode", Form::number, MEMBER(Part, background.mode)},
    {"font.face", Form::text, MEMBER(Part, font.face), {}, with_text | graphs},
    {"font.size", Form::number, MEMBER(Part, font.size), {}, with_text | graphs},
    {"font.bold", Form::flag, MEMBER(Part, font.bold), {}, with_text},
    {"font.italic", Form::flag, MEMBER(Part, font.italic), {}, with_text},
    {"font.underline", Form::flag, MEMBER(Part, font.underline), {}, with_text},
    {"alignment", Form::word, MEMBER(Part, alignment), alignments, columns | computes | texts},
    {"format", Form::text, MEMBER(Part, format), {}, columns | computes},

    {"type", Form::type, MEMBER(Part, type), {}, columns},
    {"scale", Form::number, MEMBER(Part, scale), {}, columns},
    {"length", Form::number, MEMBER(Part, length), {}, columns},
    {"dbname", Form::text, MEMBER(Part, dbname), {}, columns},
    {"key", Form::flag, MEMBER(Part, key), {}, columns},
    {"identity", Form::flag, MEMBER(Part, identity), {}, columns},
    {"update", Form::flag, MEMBER(Part, update), {}, columns},
    {"nulls_allowed", Form::flag, MEMBER(Part, nulls_allowed), {}, columns},
    {"initial_value", Form::text, MEMBER(Part, initial_value), {}, columns},
    {"heading", Form::text, MEMBER(Part, heading), {}, columns | computes},
    {"validate", Form::text, MEMBER(Part, validate), {}, columns},
    {"message", Form::text, MEMBER(Part, message), {}, columns},
    {"tab", Form::number, MEMBER(Part, tab), {}, columns},
    {"edit.style", Form::word, MEMBER(Part, edit.style), edit_styles, columns},
    {"edit.displayonly", Form::flag, MEMBER(Part, edit.displayonly), {}, columns},
    {"edit.required", Form::flag, MEMBER(Part, edit.required), {}, columns},
    {"edit.limit", Form::number, MEMBER(Part, edit.limit), {}, columns},
    {"edit.case", Form::word, MEMBER(Part, edit.letters), cases, columns},
    {"edit.mask", Form::text, MEMBER(Part, edit.mask), {}, columns},
    {"edit.password", Form::flag, MEMBER(Part, edit.password), {}, columns},
    {"edit.multiline", Form::flag, MEMBER(Part, edit.multiline), {}, columns},
    {"edit.editable", Form::flag, MEMBER(Part, edit.editable), {}, columns},
    {"edit.columns", Form::number, MEMBER(Part, edit.columns), {}, columns},
    {"list.object", Form::text, MEMBER(Part, list.object), {}, columns},
    {"list.show", Form::name, MEMBER(Part, list.show), {}, columns},
    {"list.data", Form::name, MEMBER(Part, list.data), {}, columns},

    {"value", Form::text, MEMBER(Part, value), {}, computes},
    {"text", Form::text, MEMBER(Part, text), {}, texts | buttons},
    {"line.width", Form::number, MEMBER(Part, line_width), {}, lines},
    {"file", Form::text, MEMBER(Part, file), {}, pictures},
    {"action", Form::name, MEMBER(Part, action), {}, buttons},

    {"graph.type", Form::word, MEMBER(Part, graph.type), graph_types, graphs},
    {"graph.category", Form::text, MEMBER(Part, graph.category), {}, graphs},
    {"graph.value", Form::text, MEMBER(Part, graph.value), {}, graphs},
    {"graph.series", Form::text, MEMBER(Part, graph.series), {}, graphs},
    {"graph.title", Form::text, MEMBER(Part, graph.title), {}, graphs},
    {"graph.legend", Form::word, MEMBER(Part, graph.legend), legends, graphs},
};

constexpr Attribute<Choice> choice_attributes[] = {
    {"show", Form::text, MEMBER(Choice, show)},
    {"data", Form::text, MEMBER(Choice, data)},
};

// The name in the text and the member are tied only by the row: "list" sets `isList` here, as
// "edit.case" sets `letters` above. Renaming a member leaves the text as it is.
constexpr Attribute<Argument> argument_attributes[] = {
    {"name", Form::name, MEMBER(Argument, name)},
    {"type", Form::type, MEMBER(Argument, type)},
    {"list", Form::flag, MEMBER(Argument, isList)},
};

// The kind and group of a band have no rows, so setValue can't change them; they come from the
// constructor.
constexpr Attribute<Band> band_attributes[] = {
    {"height", Form::number, MEMBER(Band, height)},
    {"color", Form::color, MEMBER(Band, color)},
};

// `by` is a text and not a name, because its commas would not pass the check for names.
constexpr Attribute<Group> group_attributes[] = {
    {"name", Form::name, MEMBER(Group, name)},
    {"by", Form::text, MEMBER(Group, by)},
    {"newpage", Form::flag, MEMBER(Group, newpage)},
};

// Names are compared whole, points included, and never taken apart. So
// "rowscape.print.margin.left" can lead to `print.left` without a structure for margins.
constexpr Attribute<Description> description_attributes[] = {
    {"rowscape.processing", Form::word, MEMBER(Description, processing), processings},
    {"rowscape.units", Form::word, MEMBER(Description, units), units},
    {"rowscape.color", Form::color, MEMBER(Description, color)},
    {"rowscape.document", Form::text, MEMBER(Description, document)},
    {"rowscape.selected.mouse", Form::flag, MEMBER(Description, selected_mouse)},
    {"rowscape.grid.columnmove", Form::flag, MEMBER(Description, grid_columnmove)},
    {"rowscape.grid.lines", Form::flag, MEMBER(Description, grid_lines)},
    {"rowscape.row.resize", Form::flag, MEMBER(Description, row_resize)},
    {"rowscape.print.documentname", Form::text, MEMBER(Description, print.documentname)},
    {"rowscape.print.printer", Form::text, MEMBER(Description, print.printer)},
    {"rowscape.print.copies", Form::number, MEMBER(Description, print.copies)},
    {"rowscape.print.orientation", Form::word, MEMBER(Description, print.orientation), orientations},
    {"rowscape.print.paper", Form::number, MEMBER(Description, print.paper)},
    {"rowscape.print.margin.left", Form::number, MEMBER(Description, print.left)},
    {"rowscape.print.margin.top", Form::number, MEMBER(Description, print.top)},
    {"rowscape.print.margin.right", Form::number, MEMBER(Description, print.right)},
    {"rowscape.print.margin.bottom", Form::number, MEMBER(Description, print.bottom)},
    {"retrieve.statement", Form::text, MEMBER(Description, statement)},
    {"update.table", Form::text, MEMBER(Description, table)},
    {"sort.by", Form::text, MEMBER(Description, sort)},
    {"filter.by", Form::text, MEMBER(Description, filter)},
};

#undef MEMBER

// The 55 rows here fit the 96 bits of Given; std::bitset::set throws for a place beyond them. This
// is the longest table, so the check covers the others as long as that holds.
static_assert(std::size(part_attributes) <= Given().size());

// The words for types are those of scripts, queries and pipelines. The first one for each type is its usual name.
struct TypeName {
    std::string_view name;
    Type type;
};
// Several words may lead to one type, but only the first comes back: "varchar" is read as
// Type::text and written as "string", "money" becomes "decimal". A further synonym belongs behind
// the usual name.
constexpr TypeName type_names[] = {
    {"string", Type::text},  {"long", Type::whole},         {"decimal", Type::decimal},       {"double", Type::real},
    {"date", Type::date},    {"time", Type::time},          {"datetime", Type::datetime},     {"char", Type::text},
    {"varchar", Type::text}, {"int", Type::whole},          {"integer", Type::whole},         {"uint", Type::whole},
    {"ulong", Type::whole},  {"unsignedlong", Type::whole}, {"unsignedinteger", Type::whole}, {"money", Type::decimal},
    {"number", Type::real},  {"real", Type::real},          {"timestamp", Type::datetime},    {"blob", Type::blob},
};
// nameOf relies on finding a row, so a new type without a name must not compile. Type::truth is
// exempt and has no row: nameOf must not be asked for it.
static_assert(
    [] {
        for (size_t i = 0; i < platform::rowsFor<Type>(); ++i)
            if (const auto type = static_cast<Type>(i); type != Type::truth)
                if (std::ranges::find(type_names, type, &TypeName::type) == std::end(type_names)) return false;
        return true;
    }(),
    "a type of columns has no name");

// Makes the list for a message: the alignments give "left, center or right". The last word is
// known by its text, and nothing is put before the first.
std::string listOf(std::span<const std::string_view> words) {
    std::string all;
    for (const std::string_view word : words) {
        if (word.empty()) continue;
        if (!all.empty()) all += word == words.back() ? " or " : ", ";
        all += word;
    }
    return all;
}

bool readNumber(std::string_view text, int32_t& out) {
    // std::from_chars takes a minus but no plus.
    if (text.starts_with('+')) text.remove_prefix(1);
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), out);
    // The whole text has to be the number: "12px" stops early and is refused, as is a number too
    // large for int32_t. `out` may have been written even so, with 12 here, so callers use it only
    // after true.
    return error == std::errc() && end == text.data() + text.size() && !text.empty();
}

}   // namespace

// The owner appears only in the return type, by which the compiler tells these specializations
// apart. Each one views a single constant array, so a row's distance from data() is the same at
// every call.
template <>
std::span<const Attribute<Part>> attributes() {
    return part_attributes;
}
template <>
std::span<const Attribute<Choice>> attributes() {
    return choice_attributes;
}
template <>
std::span<const Attribute<Argument>> attributes() {
    return argument_attributes;
}
template <>
std::span<const Attribute<Band>> attributes() {
    return band_attributes;
}
template <>
std::span<const Attribute<Group>> attributes() {
    return group_attributes;
}
template <>
std::span<const Attribute<Description>> attributes() {
    return description_attributes;
}

std::string_view nameOf(PartKind kind) {
    return part_names[static_cast<size_t>(kind)];
}

std::string_view nameOf(Type type) {
    // Searching from the front is what makes the first row of a type its usual name.
    return std::find_if(std::begin(type_names), std::end(type_names),
                        [&](const TypeName& each) { return each.type == type; })
        ->name;
}

std::optional<Type> typeNamed(std::string_view name) {
    for (const TypeName& each : type_names)
        if (isSameName(each.name, name)) return each.type;
    return {};
}

// `member` has lost its type, so `form` alone decides the cast. Both must come from the same row,
// where the constructor of Attribute has checked that they fit.
std::string valueText(const void* member, Form form, std::span<const std::string_view> words) {
    switch (form) {
    case Form::text:
    case Form::name: return *static_cast<const std::string*>(member);
    case Form::flag: return *static_cast<const bool*>(member) ? "yes" : "no";
    case Form::type: return std::string(nameOf(*static_cast<const Type*>(member)));
    case Form::number:
    case Form::color:
    case Form::word: break;
    }
    // The enumerations in the tables are as wide as int32_t, so one read serves numbers, colours
    // and words.
    const int32_t number = *static_cast<const int32_t*>(member);
    // A number that has no word is written in digits and so isn't lost: alignment 1 gives
    // "center", 7 gives "7".
    const bool isWord = form == Form::word && number >= 0 && static_cast<size_t>(number) < words.size();
    return isWord ? std::string(words[static_cast<size_t>(number)]) : std::to_string(number);
}

std::string setValueText(void* member, Form form, std::span<const std::string_view> words, std::string_view text) {
    // Numbers are parsed into this local first, so a refused text leaves the member as it was.
    int32_t number = 0;
    switch (form) {
    case Form::text: static_cast<std::string*>(member)->assign(text); return "";
    case Form::name:
        // An empty text passes, as all_of is true for no characters; this is how a name can be
        // cleared.
        if (!std::all_of(text.begin(), text.end(), isOfName)) return "a name of letters, digits and _";
        static_cast<std::string*>(member)->assign(text);
        return "";
    case Form::flag:
        // The comma expression stores the value, then returns the empty string that means success.
        if (isSameName(text, "yes") || isSameName(text, "true") || text == "1")
            return *static_cast<bool*>(member) = true, "";
        if (isSameName(text, "no") || isSameName(text, "false") || text == "0")
            return *static_cast<bool*>(member) = false, "";
        return "yes or no";
    case Form::type:
        if (const std::optional<Type> type = typeNamed(text)) return *static_cast<Type*>(member) = *type, "";
        return "string, long, decimal, double, date, time or datetime";
    case Form::word:
        // Words are tried before numbers: "portrait" is found at place 2, while "2" falls through
        // and gives the same value below.
        for (size_t i = 0; i < words.size(); ++i)
            if (!words[i].empty() && isSameName(words[i], text))
                return *static_cast<int32_t*>(member) = static_cast<int32_t>(i), "";
        // The test for a negative number comes before the cast to size_t, which would turn it into
        // a huge one. For graph.type, 0 is refused for its empty word and 17 for lying behind the
        // last.
        if (!readNumber(text, number) || number < 0 || static_cast<size_t>(number) >= words.size() ||
            words[static_cast<size_t>(number)].empty())
            return listOf(words);
        break;
    case Form::number:
    case Form::color:
        // Colours are decimal numbers, too: 16777215 is 0xFFFFFF, while a text with 0x is refused
        // at the x.
        if (!readNumber(text, number)) return "a number";
    }
    *static_cast<int32_t*>(member) = number;
    return "";
}

}   // namespace presentation
