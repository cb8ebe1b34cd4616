#include "rows/entering.h"

#include <algorithm>

#include "conversion.h"
#include "expressions/expression.h"
#include "foundation/formats/locale_settings.h"
#include "platform/text.h"
#include "text/attributes.h"

namespace presentation {

namespace {

uint32_t charactersIn(std::string_view text) {
    uint32_t count = 0;
    for (size_t at = 0; at < text.size(); at += platform::characterIn(text, at).size) ++count;
    return count;
}

// The data of the value that the text shows; the text itself for others where any may be typed.
std::optional<std::string> dataOf(const Part& part, const std::vector<Choice>& choices, const std::string& text) {
    if (choices.empty() || part.edit.style == EditStyle::check) return text;
    for (const Choice& choice : choices)
        if (choice.show == text) return choice.data;
    const bool isData =
        std::any_of(choices.begin(), choices.end(), [&](const Choice& choice) { return choice.data == text; });
    return isData || part.edit.editable || text.empty() ? std::optional(text) : std::nullopt;
}

// What the column gets; a new text lies in `memory`. Nothing for what it can't hold.
std::optional<Value> valueFor(const Part& part, const std::vector<Choice>& choices, const std::string& text,
                              std::string& memory) {
    const std::optional<std::string> data = dataOf(part, choices, text);
    if (!data) return {};
    memory = *data;
    if (part.edit.letters != Case::any) {
        const bool isUpper = part.edit.letters == Case::upper;
        isUpper ? CharUpperA(memory.data()) : CharLowerA(memory.data());
    }
    if (memory.empty() && part.edit.required) return {};
    if (memory.empty() && (part.nulls_allowed || part.type != Type::text))
        return part.nulls_allowed ? std::optional(Value::null(part.type)) : std::nullopt;
    const int32_t limit = part.edit.limit > 0 ? part.edit.limit : part.length;
    if (part.type == Type::text && limit > 0 && charactersIn(memory) > static_cast<uint32_t>(limit)) return {};
    if (!choices.empty()) return plainValue(memory, part.type);
    return isNumber(part.type) && !shHasWholeGroups(memory.c_str()) ? std::nullopt : typedValue(memory, part.type);
}

bool passes(Presentation& presentation, Place place, const Part& part, const std::string& typed) {
    if (part.validate.empty()) return true;
    std::string mistake;
    const std::unique_ptr<Expression> condition =
        compile(part.validate, presentation.description, rightsOf(presentation), mistake);
    if (!condition) return false;
    Moment moment;
    moment.rows = presentation.rows.get();
    moment.row = presentation.rows->rowOf(place);
    moment.place = place;
    moment.typed = &typed;
    moment.typedColumn = part.column;
    return condition->value(moment).isTrue();
}

}   // namespace

Entered enterText(Presentation& presentation, Place place, uint32_t column, View::Typed typed, std::string& message) {
    const std::string& text = typed.text;
    const Held held = presentation.shared_from_this();
    const std::shared_ptr<Rows> rows = presentation.rows;
    message.clear();
    if (column == 0 || column > presentation.description.columnCount() || !rows->rowOf(place)) return Entered::gone;
    const Part part = presentation.description.columnPart(column);   // scripts may change the text
    if (part.edit.displayonly) return Entered::refused;

    std::string memory;
    const std::optional<Value> value = valueFor(part, choicesOf(presentation, column), text, memory);
    if (value && sameValue(*value, rows->item(place, column))) return Entered::taken;
    const uint32_t row = rows->rowOf(place);
    const auto ask = [&](Event event) {
        return notify(presentation, event,
                      {EventArgument::of(int64_t{row}), EventArgument::ofPart(part.name),
                       EventArgument::of(std::string_view(text))});
    };
    const auto isThere = [&] {
        return presentation.rows == rows && rows->rowOf(place) && column <= rows->columnCount();
    };

    int32_t answer = go_on;
    const bool isGood = value && passes(presentation, place, part, memory);
    if (isGood) answer = ask(Event::item_changed);
    if (!isThere()) return Entered::gone;
    if (isGood && answer == go_on) return rows->set(place, column, *value) ? Entered::taken : Entered::gone;
    if (isGood && answer == leave_out) return Entered::left_out;

    answer = ask(Event::item_validation_error);
    if (!isThere()) return Entered::gone;
    if (answer == leave_out) return Entered::left_out;
    if (answer == go_on)
        message = part.message.empty() ? "\"" + typed.shown + "\" can't be the value of \"" + part.heading + "\"."
                                       : part.message;
    return Entered::refused;
}

std::string textToEdit(Presentation& presentation, Place place, uint32_t column) {
    const Value value = presentation.rows->item(place, column);
    const std::string plain = plainText(value);
    if (column == 0 || column > presentation.description.columnCount()) return plain;
    for (const Choice& choice : choicesOf(presentation, column))
        if (choice.data == plain && !value.isNull) return choice.show;
    if (isTime(value.type) && !value.isNull) {   // as it is shown, if that can be typed
        std::string shown = shownText(presentation, column, value);
        const std::optional<Value> typed = typedValue(shown, value.type);
        if (typed && sameValue(*typed, value)) return shown;
    }
    return typedText(value);
}

}   // namespace presentation
