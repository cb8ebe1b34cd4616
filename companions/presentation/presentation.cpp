#include "presentation.h"

#include "children.h"
#include "text/text.h"

namespace presentation {

std::shared_ptr<Rows> rowsFor(const Description& description) {
    std::vector<ColumnType> columns;
    for (uint32_t column = 1; column <= description.columnCount(); ++column) {
        const Part& part = description.columnPart(column);
        columns.push_back({part.type, part.scale});
    }
    return std::make_shared<Rows>(std::move(columns));
}

void useRows(Presentation& presentation, std::shared_ptr<Rows> rows) {
    presentation.view.follow(rows.get());   // while the old ones are there
    presentation.rows = std::move(rows);
    presentation.groupStarts.clear();
}

Presentation::~Presentation() {
    endChildren(*this);
}

void descriptionChanged(Presentation& presentation) {
    for (auto* part : {&presentation.database, &presentation.control, &presentation.graphs, &presentation.printing})
        if (*part) (*part)->descriptionChanged();
}

std::string changeText(Presentation& presentation, std::string_view changes) {
    Mistake mistake = modify(presentation.description, changes);
    if (!mistake) descriptionChanged(presentation);
    return std::move(mistake.message);
}

void describeAnew(Presentation& presentation, Description description) {
    std::shared_ptr<Rows> rows = rowsFor(description);
    presentation.description = std::move(description);
    endChildren(presentation);
    for (auto* part : {&presentation.database, &presentation.control, &presentation.graphs, &presentation.printing})
        part->reset();
    useRows(presentation, std::move(rows));
}

Held makePresentation(std::string_view text, obThis* session, std::string& mistake) {
    Description description;
    if (Mistake found = read(text, description)) {
        mistake = std::move(found.message);
        return {};
    }
    const Held made = std::make_shared<Presentation>();
    made->session = session;
    describeAnew(*made, std::move(description));
    return made;
}

}   // namespace presentation
