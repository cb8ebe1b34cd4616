// Presentations that the system itself shows. They are named like those of a library: kzrso80.dll(retrieval_args).

#include "children.h"
#include "text/attributes.h"

namespace presentation {

namespace {

constexpr std::string_view library = "kzrso80.dll";

struct SystemPresentation {
    std::string_view name, text;
};

constexpr SystemPresentation presentations[] = {
    // The arguments that a statement asks for. The dialog fills the first two columns, and a person types the third one.
    {"retrieval_args", R"text(
rowscape(processing=grid row.resize=no selected.mouse=no grid.columnmove=no)
column(name=name heading="Argument" width=90 edit.displayonly=yes)
column(name=type type=long heading="Type" width=80 alignment=left edit.displayonly=yes
       value(show="Number" data=1) value(show="Numbers" data=2) value(show="Text" data=3) value(show="Texts" data=4)
       value(show="Date and time" data=5) value(show="Dates and times" data=6) value(show="Date" data=7) value(show="Dates" data=8)
       value(show="Time" data=9) value(show="Times" data=10))
column(name=value heading="Value" width=110)
)text"},
};

}   // namespace

Held presentationNamed(std::string_view name) {
    const size_t open = name.find('(');
    if (open == name.npos || !name.ends_with(')')) return {};
    const std::string_view object = name.substr(open + 1, name.size() - open - 2);
    if (!isSameName(name.substr(0, open), library))
        return loadPresentation(std::string(object), {std::string(name.substr(0, open))}, nullptr);
    std::string mistake;
    for (const SystemPresentation& each : presentations)
        if (isSameName(each.name, object)) return makePresentation(each.text, nullptr, mistake);
    return {};
}

}   // namespace presentation
