// Graphs of the rows of a presentation.
//
// Each row gives its value to a category and a series, by the expressions of the part. Rows of the same ones are added up. `graph.value` may
// be several expressions, each with a series of its own, and such as `Average(total)`, which then means the rows of one category.

#include <cmath>
#include <unordered_map>

#include "conversion.h"
#include "events.h"
#include "expressions/summaries.h"
#include "graph/graph.h"
#include "platform/blanks.h"
#include "presentation.h"
#include "text/attributes.h"
#include "text/scanner.h"
#include "view/painting.h"

namespace presentation {

namespace {

struct Measured {
    std::string name;
    Summary summary = Summary::sum;
    std::unique_ptr<Expression> expression;
};

Measured measuredBy(std::string_view text, const Presentation& presentation) {
    Measured measured;
    text = platform::trimmed(text);
    const std::string_view whole = text;
    if (const size_t open = text.find('('); open != text.npos && endOfExpression(text, ')') == text.size() - 1)
        if (const std::optional<Summary> summary = summaryNamed(platform::trimmed(text.substr(0, open)))) {
            measured.summary = *summary;
            text = platform::trimmed(text.substr(open + 1, text.size() - open - 2));
        }
    std::string mistake;
    measured.expression = compile(text, presentation.description, rightsToShow(presentation), mistake);
    const uint32_t column = measured.expression ? measured.expression->column() : 0;
    const std::string& heading = column ? presentation.description.columnPart(column).heading : "";
    measured.name = heading.empty() || measured.summary != Summary::sum ? std::string(whole) : heading;
    return measured;
}

// The graphs of a presentation, by the places of their parts.
class Graphs final : public PresentationPart {
public:
    struct Filled {
        std::shared_ptr<Graph> graph = std::make_shared<Graph>();
        uint64_t version = 0;
        const Rows* rows = nullptr;
        bool isDescribed = false;   // as the text says now
    };
    std::unordered_map<std::string, Filled>
        all;   // by name, so that what scripts have chosen outlives a change of the text

    void descriptionChanged() override {
        for (auto& [name, each] : all) each.isDescribed = false, each.version = 0, each.rows = nullptr;
    }
};

TextLook lookOf(const Font& font, bool isGiven) {
    TextLook look;
    if (!isGiven) return look;
    look.font.height = -font.size * 96 / 72;
    look.font.charSet = DEFAULT_CHARSET;
    font.face.copy(look.font.face, face_size - 1);
    return look;
}

void describe(Graph& graph, const Part& part) {
    graph.kind = static_cast<GraphKind>(part.graph.type);
    graph.title = part.graph.title;
    graph.legend = static_cast<LegendPlace>(part.graph.legend);
    if (isGiven(part, "background.color")) graph.ground = static_cast<COLORREF>(part.background.color) & 0xFFFFFF;
    const TextLook look = lookOf(part.font, isGiven(part, "font.size") || isGiven(part, "font.face"));
    graph.legendLook = graph.valueLook = look;
    for (GraphAxis& axis : graph.axes) axis.labelLook = axis.textLook = look;
    graph.titleLook = look;
    if (look.font.height) {
        graph.titleLook.font.height = look.font.height * 4 / 3;
        graph.titleLook.font.weight = FW_BOLD;
    }
}

class Filler {
public:
    Filler(Presentation& presentation, const Part& part, Graph& graph) : presentation_(presentation), graph_(graph) {
        std::string_view rest = part.graph.value;
        while (!platform::trimmed(rest).empty())
            if (Measured one = measuredBy(takeExpression(rest), presentation); one.expression)
                measured_.push_back(std::move(one));
        category_ = compiled(part.graph.category);
        series_ = compiled(part.graph.series);
        const uint32_t column = category_ ? category_->column() : 0;   // under the axis as in the list
        graph.axes[0].textLook.format = column ? presentation.description.columnPart(column).format : "";
    }

    void fill(uint32_t first = 1, uint32_t last = UINT32_MAX) {
        // What scripts have chosen for a series stays with its name, and for a value with that of its category.
        std::vector<Series> before = std::move(graph_.series);
        const std::vector<Category> categoriesBefore = std::move(graph_.categories);
        graph_.clear();
        const std::shared_ptr<Rows> rows = presentation_.rows;
        const uint32_t changes = presentation_.changes;   // a function of the application may do anything
        for (uint32_t row = first; row <= std::min(last, rows->count()) && presentation_.changes == changes; ++row)
            addRow({.rows = rows.get(),
                    .row = row,
                    .place = rows->placeOf(row),
                    .firstOfGroup = first,
                    .lastOfGroup = last});
        for (Series& each : graph_.series)
            for (Series& old : before)
                if (old.name == each.name) {
                    each.style = old.style;
                    each.isLine = old.isLine;
                    for (auto& [number, style] : old.styles)
                        if (const uint32_t now = numberNow(number, categoriesBefore))
                            each.styles.emplace(now, std::move(style));
                }
        for (size_t i = 0; i < counts_.size(); ++i)
            for (size_t j = 0; j < counts_[i].size(); ++j)
                if (averages_[i] && counts_[i][j]) graph_.series[i].values[j].value /= counts_[i][j];
    }

private:
    // Of a value whose category may have moved; 0 when that has gone.
    uint32_t numberNow(uint32_t number, const std::vector<Category>& before) const {
        if (graph_.isScatter() || number > before.size()) return number;
        const std::string& name = before[number - 1].name;
        const std::vector<Category>& now = graph_.categories;
        if (number <= now.size() && now[number - 1].name == name) return number;   // of several with this name
        return graph_.findCategory(Value::of(name));
    }

    std::unique_ptr<Expression> compiled(const std::string& text) const {
        std::string mistake;
        return text.empty() ? nullptr : compile(text, presentation_.description, rightsToShow(presentation_), mistake);
    }

    // What stands at a value: of a column with values to choose from the chosen one.
    std::string nameOf(const Expression& expression, const Value& value) const {
        const uint32_t column = expression.column();
        const bool isChosen = column && !value.isNull && !choicesOf(presentation_, column).empty();
        return isChosen ? shownText(presentation_, column, value) : typedText(value);
    }

    // Two customers of the same name are two series, and two categories.
    uint32_t seriesFor(const std::string& key, const std::string& name, bool isAverage) {
        const auto [found, isNew] = seriesNumbers_.try_emplace(key, 0);
        if (isNew) {
            found->second = graph_.insertSeries(name);
            counts_.emplace_back();
            averages_.push_back(isAverage);
        }
        return found->second;
    }

    uint32_t categoryFor(const Value& value) {
        const auto [found, isNew] = categoryNumbers_.try_emplace(typedText(value), 0);
        if (isNew) {
            const std::string name = category_ ? nameOf(*category_, value) : found->first;
            const bool isOther = value.type == Type::text || name != found->first;
            graph_.categories.push_back({name, isOther ? Value() : value});
            found->second = static_cast<uint32_t>(graph_.categories.size());
        }
        return found->second;
    }

    void addRow(const Moment& moment) {
        std::string memory;
        std::string key, series;
        if (series_) {
            const Value value = series_->value(moment);
            key = typedText(value);
            series = nameOf(*series_, value);
        }
        double across = 0;
        uint32_t category = 0;
        if (graph_.isScatter()) {
            const std::optional<Value> x =
                category_ ? converted(category_->value(moment), Type::real, memory) : std::nullopt;
            if (!x || x->isNull || !(std::abs(x->real) < largest_value)) return;
            across = x->real;
        } else {
            category = categoryFor(category_ ? category_->value(moment) : Value::of(int64_t{moment.row}));
        }
        for (const Measured& each : measured_) {
            // Where a row has no series, its own stays without a name: that of the value would read as the sum of all.
            const std::string measure = !series_ ? each.name : measured_.size() > 1 ? ", " + each.name : "";
            const uint32_t number = seriesFor(key + measure, series + measure, each.summary == Summary::average);
            const Value it = each.expression->value(moment);
            const std::optional<Value> real =
                each.summary == Summary::count ? Value::of(it.isNull ? 0.0 : 1.0) : converted(it, Type::real, memory);
            const bool isNull = !real || real->isNull || !(std::abs(real->real) < largest_value);
            std::vector<GraphValue>& values = graph_.series[number - 1].values;
            if (graph_.isScatter()) {
                values.push_back({isNull ? 0 : real->real, across, isNull});
                continue;
            }
            if (values.size() < category) values.resize(category);
            if (isNull) continue;
            GraphValue& value = values[category - 1];
            const double before = value.value;
            value.value = value.isNull                        ? real->real
                          : each.summary == Summary::least    ? std::min(before, real->real)
                          : each.summary == Summary::greatest ? std::max(before, real->real)
                                                              : before + real->real;
            value.isNull = false;
            std::vector<uint32_t>& counts = counts_[number - 1];
            if (counts.size() < category) counts.resize(category);
            ++counts[category - 1];
        }
    }

    Presentation& presentation_;
    Graph& graph_;
    std::vector<Measured> measured_;
    std::unique_ptr<Expression> category_, series_;
    std::unordered_map<std::string, uint32_t> seriesNumbers_, categoryNumbers_;
    std::vector<std::vector<uint32_t>> counts_;   // how many rows each value comes from
    std::vector<bool> averages_;
};

}   // namespace

const Part* findGraph(const Presentation& presentation, std::string_view name) {
    for (const Part& part : presentation.description.parts)
        if (part.kind == PartKind::graph && (name.empty() || isSameName(part.name, name))) return &part;
    return nullptr;
}

std::shared_ptr<Graph> graphOf(Presentation& presentation, const Part& part) {
    if (!presentation.graphs) presentation.graphs = std::make_unique<Graphs>();
    Graphs& graphs = static_cast<Graphs&>(*presentation.graphs);
    std::string name = part.name.empty() ? std::to_string(&part - presentation.description.parts.data()) : part.name;
    Graphs::Filled& filled = graphs.all[name];
    const std::shared_ptr<Graph> graph = filled.graph;
    if (!filled.isDescribed) describe(*graph, part);
    filled.isDescribed = true;
    if (filled.rows == presentation.rows.get() && filled.version == presentation.rows->version()) return graph;
    filled.rows = presentation.rows.get();
    filled.version = presentation.rows->version();
    Filler(presentation, part, *graph).fill();
    // A script may choose how the new values look. It may also change the rows: the next painting sees that.
    if (isHeard(presentation, Event::graph_create)) notify(presentation, Event::graph_create);
    return graph;
}

std::shared_ptr<Graph> graphOf(Presentation& presentation, const Part& part, uint32_t firstRow, uint32_t lastRow) {
    const uint32_t changes = presentation.changes;
    const std::shared_ptr<Graph> all = graphOf(presentation, part);
    if (presentation.changes != changes) return all;   // the part has gone
    if (firstRow <= 1 && lastRow >= presentation.rows->count()) return all;
    auto some = std::make_shared<Graph>(*all);
    Filler(presentation, part, *some).fill(firstRow, lastRow);
    return some;
}

}   // namespace presentation
