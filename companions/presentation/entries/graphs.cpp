// Functions of graphs. A graph control has one; of a Rowscape, a DataStore or a child the first argument names which.
//
// Series are named by number or by name, categories by their value. Answers are numbers, or -1 for what isn't there.

#include <cmath>

#include "class_fields.h"
#include "control/screen.h"
#include "controls/choices/colors.h"
#include "conversion.h"
#include "entries/entries.h"
#include "expressions/computed_parts.h"
#include "graph/graph.h"
#include "graph/surface.h"
#include "rows/files.h"
#include "toolkit/contexts.h"
#include "toolkit/input.h"
#include "toolkit/window.h"
#include "view/layout.h"
#include "window/presentations/graphs.h"
#include "window/presentations/rowscape_access.h"

using namespace presentation;
using namespace sysfunc;

namespace {

enum : uint16_t {
    type_fill_pattern = system_enumerations::FillPattern,
    type_graph_color = system_enumerations::GraphColor,
    type_graph_symbol = system_enumerations::GraphSymbol,
    type_graph_spot = system_enumerations::GraphSpot,
};
constexpr uint16_t type_line_style = system_enumerations::LineStyle;

class GraphCall : public Arguments {
public:
    GraphCall(obThis* session, int32_t count)
        : Arguments(session, count), session_(session), owner_(calledPresentation(session)) {
        ob_obinst* const object = calledObject(session);
        if (!owner_) {
            graph_ = findGraph(GR_GetPGraph(session, object));
            window_ = graph_ ? GR_GetHandle(session, object) : 0;
            return;
        }
        part_ = findGraph(*owner_, text());
        if (part_) graph_ = graphOf(*owner_, *part_);
        window_ = owner_->window;
    }

    Graph* operator->() const { return graph_.get(); }
    Graph& operator*() const { return *graph_; }
    explicit operator bool() const { return graph_ != nullptr; }
    HWND window() const { return window_; }
    const Held& owner() const { return owner_; }   // empty for a control's
    const Part* part() const { return part_; }

    uint32_t seriesNumber() {   // 0 for none
        const Value value = valueOf(session_, cellWithText());
        isNamed_ = value.type == Type::text && !value.isNull;
        name_ = isNamed_ ? value.text() : "";
        if (value.isNull) return 0;
        if (value.type == Type::text) return graph_->findSeries(name_);
        std::string memory;
        const std::optional<Value> number = converted(value, Type::whole, memory);
        return number && number->whole > 0 && number->whole <= static_cast<int64_t>(graph_->series.size())
                   ? static_cast<uint32_t>(number->whole)
                   : 0;
    }
    Series* series() { return graph_->seriesNumber(seriesNumber()); }
    Series* seriesOrNew() {   // a new name makes a new series
        const uint32_t number = seriesNumber();
        return graph_->seriesNumber(number || !isNamed_ ? number : graph_->insertSeries(name_));
    }
    uint32_t place() {   // 0 also for what can't be one
        const int32_t number = this->number();
        return number > 0 ? static_cast<uint32_t>(number) : 0;
    }
    Value any() { return valueOf(session_, cellWithText()); }
    // Null also for what is no number.
    static GraphValue measured(const Value& value) {
        std::string memory;
        const std::optional<Value> real = converted(value, WrittenBy::person, Type::real, WrittenBy::person, memory);
        const bool isNull = !real || real->isNull || !(std::abs(real->real) < largest_value);
        return {isNull ? 0 : real->real, 0, isNull};
    }
    // A value; in scatter graphs both places of a point, the first one along the categories.
    GraphValue point(const Value& first, const Value& second) const {
        if (!graph_->isScatter()) return measured(first);
        GraphValue point = measured(second);
        const GraphValue across = measured(first);
        point.across = across.value;
        point.isNull |= across.isNull;
        return point;
    }

    int32_t done(int64_t result = 1) const {   // the graph has changed
        if (window_) InvalidateRect(window_, nullptr, 0);
        return giveLong(session_, result);
    }

private:
    obThis* session_;
    Held owner_;
    const Part* part_ = nullptr;
    std::shared_ptr<Graph> graph_;
    HWND window_ = 0;
    std::string name_;
    bool isNamed_ = false;
};

}   // namespace

// An object without such a graph answers -1 for `type_long`, else null.
#define GRAPH_FUNCTION(name, result)                                              \
    static int32_t name##Call([[maybe_unused]] obThis* session, GraphCall& call); \
    SYSTEM_FUNCTION(name) {                                                       \
        GraphCall call(session, count);                                           \
        return call ? name##Call(session, call) : giveFailure(session, result);   \
    }                                                                             \
    int32_t name##Call([[maybe_unused]] obThis* session, GraphCall& call)

// ---- series and categories

GRAPH_FUNCTION(fngrAddSeries, type_long) {   // its number, also of one that was there
    const std::string name(call.text());
    if (call.anyNull()) return giveNull(session, type_long);
    const uint32_t there = call->findSeries(name);
    return call.done(there ? there : call->insertSeries(name));
}
GRAPH_FUNCTION(fngrInsertSeries, type_long) {   // (name, before)
    const std::string name(call.text());
    const uint32_t before = call.seriesNumber();
    if (call.anyNull()) return giveNull(session, type_long);
    return call->findSeries(name) || !before ? giveLong(session, -1) : call.done(call->insertSeries(name, before));
}
GRAPH_FUNCTION(fngrDeleteSeries, type_long) {
    const uint32_t number = call.seriesNumber();
    if (!number) return giveLong(session, -1);
    call->removeSeries(number);
    return call.done();
}
GRAPH_FUNCTION(fngrFindSeries, type_long) {
    const std::string_view name = call.text();
    if (call.anyNull()) return giveNull(session, type_long);
    const uint32_t number = call->findSeries(name);
    return giveLong(session, number ? int64_t{number} : -1);
}
GRAPH_FUNCTION(fngrSeriesCount, type_long) {
    return giveLong(session, static_cast<int64_t>(call->series.size()));
}
GRAPH_FUNCTION(fngrSeriesName, type_string) {
    const Series* series = call->seriesNumber(call.place());
    return series ? giveText(session, series->name) : giveNullText(session);
}

GRAPH_FUNCTION(fngrAddCategory, type_long) {
    const Value value = call.any();
    return value.isNull ? giveNull(session, type_long) : call.done(call->insertCategory(value));
}
GRAPH_FUNCTION(fngrInsertCategory, type_long) {   // (value, before which one)
    const Value value = call.any(), before = call.any();
    if (value.isNull || before.isNull) return giveNull(session, type_long);
    const uint32_t place = call->findCategory(before);
    return call->findCategory(value) || !place ? giveLong(session, -1) : call.done(call->insertCategory(value, place));
}
GRAPH_FUNCTION(fngrDeleteCategory, type_long) {   // with its values
    const Value value = call.any();
    const uint32_t number = value.isNull ? 0 : call->findCategory(value);
    if (!number) return giveLong(session, -1);
    call->removeCategory(number);
    return call.done();
}
GRAPH_FUNCTION(fngrFindCategory, type_long) {
    const Value value = call.any();
    if (value.isNull) return giveNull(session, type_long);
    const uint32_t number = call->findCategory(value);
    return giveLong(session, number ? int64_t{number} : -1);
}
GRAPH_FUNCTION(fngrCategoryCount, type_long) {
    return giveLong(session, static_cast<int64_t>(call->categories.size()));
}
GRAPH_FUNCTION(fngrCategoryName, type_string) {
    const uint32_t number = call.place();
    return number - 1 < call->categories.size() ? giveText(session, call->categories[number - 1].name)
                                                : giveNullText(session);
}

// ---- data

GRAPH_FUNCTION(fngrAddData, type_long) {   // (series, value[, category]), of a scatter graph (series, x, y)
    Series* const series = call.seriesOrNew();
    const Value first = call.any(), second = call.hasMore() ? call.any() : Value();
    if (!series) return giveLong(session, -1);
    const GraphValue value = call.point(first, second);
    if (call->isScatter() || second.isNull) return call.done(call->insertValue(*series, value));
    const uint32_t category = call->insertCategory(second);
    call->setValue(*series, category, value);
    return call.done(category);
}
GRAPH_FUNCTION(fngrInsertData, type_long) {   // (series, before, value), of a scatter graph (series, before, x, y)
    Series* const series = call.series();
    const uint32_t before = call.place();
    const Value first = call.any(), second = call.hasMore() ? call.any() : Value();
    return series ? call.done(call->insertValue(*series, call.point(first, second), before)) : giveLong(session, -1);
}
GRAPH_FUNCTION(fngrModifyData, type_long) {   // the same, with the number of the data
    Series* const series = call.series();
    const uint32_t number = call.place();
    const Value first = call.any(), second = call.hasMore() ? call.any() : Value();
    if (!series || number - 1 >= series->values.size()) return giveLong(session, -1);
    call->setValue(*series, number, call.point(first, second));
    return call.done();
}
GRAPH_FUNCTION(fngrDeleteData, type_long) {
    Series* const series = call.series();
    const uint32_t number = call.place();
    if (!series || number - 1 >= series->values.size()) return giveLong(session, -1);
    call->removeValue(*series, number);
    return call.done();
}
GRAPH_FUNCTION(fngrDataCount, type_long) {
    const Series* series = call.series();
    return giveLong(session, series ? static_cast<int64_t>(series->values.size()) : -1);
}

namespace {

int32_t giveData(obThis* session, GraphCall& call) {   // (series, number[, its place along the first axis])
    const Series* series = call.series();
    const uint32_t number = call.place();
    const bool isAcross = call.hasMore() && call.item();
    const GraphValue* value = series && number - 1 < series->values.size() ? &series->values[number - 1] : nullptr;
    if (!value || value->isNull) return giveReal(session, 0, true);
    return giveReal(session, isAcross ? value->across : value->value);
}

}   // namespace

GRAPH_FUNCTION(fngrGetData, type_double) {
    return giveData(session, call);
}
GRAPH_FUNCTION(fngrGetDataValue, type_double) {
    return giveData(session, call);
}

GRAPH_FUNCTION(fngrReset, type_long) {   // ([GraphReset])
    enum { all, categories, series };
    const int32_t what = call.hasMore() ? call.item() : all;
    if (call.anyNull()) return giveNull(session, type_long);
    if (what == series) call->series.clear();
    for (Series& each : call->series) each.values.clear(), each.styles.clear();
    if (what == categories) {
        std::vector<Series> kept = std::move(call->series);
        call->clear();
        call->series = std::move(kept);
    }
    if (what == all) call->clear();
    return call.done();
}

// ---- how series and data look

namespace {

// Reads what follows: the enumeration of the next argument tells which setting it is.
bool setStyle(obThis* session, GraphCall& call, GraphStyle& style, bool* isLine) {
    const OB_DATA_NODE* cell = call.cell();
    if (!cell || cell->isNull()) return false;
    const int32_t item = cell->integer;
    switch (cell->type) {
    case type_graph_color: {
        enum { of_fill, of_line, of_pattern };
        const auto color = FN_ResGetColor(static_cast<uint32_t>(call.number()));
        if (call.anyNull()) return false;
        (item == of_line ? style.lineColor : item == of_pattern ? style.patternGround : style.color) = color;
        return true;
    }
    case type_fill_pattern: style.pattern = item; return true;
    case type_graph_symbol: style.symbol = static_cast<SymbolKind>(item); return true;
    case type_line_style:
        style.lineStyle = item;
        if (call.hasMore()) style.lineWidth = call.shortNumber();
        return !call.anyNull();
    case type_boolean:
        if (isLine) *isLine = item != 0;
        return isLine != nullptr;
    default: static_cast<void>(session); return false;
    }
}

// The style of a series, or of one of its values where that has its own. Null for none.
struct Styled {
    const GraphStyle *series = nullptr, *value = nullptr;

    template <class Setting>
    auto get(std::optional<Setting> GraphStyle::*setting, Setting usual) const {
        return value && value->*setting ? *(value->*setting) : series ? (series->*setting).value_or(usual) : usual;
    }
};

Styled styled(GraphCall& call, bool ofValue) {
    const Series* series = call.series();
    const uint32_t number = ofValue ? call.place() : 0;
    return series ? Styled{&series->style, series->styleOf(number)} : Styled{};
}

int32_t givePattern(obThis* session, const Styled& style) {
    return giveItem(session, style.get(&GraphStyle::pattern, 0), type_fill_pattern, !style.series);
}
int32_t giveSymbol(obThis* session, const Styled& style) {
    return giveItem(session, static_cast<int32_t>(style.get(&GraphStyle::symbol, SymbolKind::usual)), type_graph_symbol,
                    !style.series);
}
int32_t giveLine(obThis* session, GraphCall& call, const Styled& style) {
    if (call.hasMore())
        if (OT_REFPAK* width = call.variable())
            ot_assign_ref_int(session, width, static_cast<int16_t>(style.get(&GraphStyle::lineWidth, 2)),
                              !style.series);
    return giveItem(session, style.get(&GraphStyle::lineStyle, 0), type_line_style, !style.series);
}
int32_t giveColor(obThis* session, GraphCall& call, const Styled& style) {   // null for one that the graph chooses
    enum { of_fill, of_line, of_pattern };
    const int32_t which = call.item();
    constexpr COLORREF none = 0xFFFFFFFF;
    const COLORREF color = style.get(which == of_line      ? &GraphStyle::lineColor
                                     : which == of_pattern ? &GraphStyle::patternGround
                                                           : &GraphStyle::color,
                                     none);
    return giveLong(session, color == none ? 0 : color, color == none);
}

}   // namespace

GRAPH_FUNCTION(fngrSetSeriesStyle, type_long) {
    Series* const series = call.series();
    return series && setStyle(session, call, series->style, &series->isLine) ? call.done() : giveLong(session, -1);
}
GRAPH_FUNCTION(fngrSetDataStyle, type_long) {
    Series* const series = call.series();
    const uint32_t number = call.place();
    if (!series || number - 1 >= series->values.size()) return giveLong(session, -1);
    return setStyle(session, call, series->styles[number], nullptr) ? call.done() : giveLong(session, -1);
}
GRAPH_FUNCTION(fngrResetDataColors, type_long) {   // (series, number)
    Series* const series = call.series();
    const uint32_t number = call.place();
    if (!series || number - 1 >= series->values.size()) return giveLong(session, -1);
    if (const auto own = series->styles.find(number); own != series->styles.end())
        own->second.color = own->second.lineColor = own->second.patternGround = std::nullopt;
    return call.done();
}
GRAPH_FUNCTION(fngrSeriesStyleBool, type_boolean) {   // drawn as a line
    const Series* series = call.series();
    return giveBoolean(session, series && series->isLine, !series);
}
GRAPH_FUNCTION(fngrSeriesStyleFillPat, type_fill_pattern) {
    return givePattern(session, styled(call, false));
}
GRAPH_FUNCTION(fngrDataStyleFillPat, type_fill_pattern) {
    return givePattern(session, styled(call, true));
}
GRAPH_FUNCTION(fngrSeriesStyleSymType, type_graph_symbol) {
    return giveSymbol(session, styled(call, false));
}
GRAPH_FUNCTION(fngrDataStyleSymType, type_graph_symbol) {
    return giveSymbol(session, styled(call, true));
}
GRAPH_FUNCTION(fngrSeriesStyleLine, type_line_style) {   // (series[, ref width])
    return giveLine(session, call, styled(call, false));
}
GRAPH_FUNCTION(fngrDataStyleLine, type_line_style) {
    return giveLine(session, call, styled(call, true));
}
GRAPH_FUNCTION(fngrSeriesStyleColor, type_long) {
    return giveColor(session, call, styled(call, false));
}
GRAPH_FUNCTION(fngrDataStyleColor, type_long) {
    return giveColor(session, call, styled(call, true));
}

GRAPH_FUNCTION(fngrSetDataPieExplode, type_long) {   // (series, number, percent of the radius)
    Series* const series = call.series();
    const uint32_t number = call.place();
    const int32_t percent = call.shortNumber();
    if (call.anyNull() || !series || number - 1 >= series->values.size() || percent < 0 || percent > 100)
        return giveLong(session, -1);
    series->styles[number].explode = percent;
    return call.done();
}
GRAPH_FUNCTION(fngrGetDataPieExplode, type_integer) {
    const Styled style = styled(call, true);
    return giveInteger(session, style.value ? style.value->explode : 0, !style.series);
}

// ---- in and out

GRAPH_FUNCTION(fngrImportString, type_long) {   // the number of categories, or a code of rows/files.h
    const std::string text(call.text());
    return call.anyNull() ? giveNull(session, type_long) : call.done(importGraph(*call, text));
}
GRAPH_FUNCTION(fngrImportFile, type_long) {
    const std::string file(call.text());
    return call.anyNull() ? giveNull(session, type_long) : call.done(importGraphFile(*call, file.c_str()));
}
GRAPH_FUNCTION(fngrImportClipboard, type_long) {
    return call.done(importGraphClipboard(*call));
}
GRAPH_FUNCTION(fngrSaveAs, type_long) {   // ([file, format]); without them, to the clipboard
    const std::string file(call.hasMore() ? call.text() : "");
    const int32_t type = call.hasMore() ? call.item() : file.empty() ? save_clipboard : save_text;
    if (call.anyNull()) return giveNull(session, type_long);
    return giveDone(session, saveGraph(*call, session, file.c_str(), type));
}

namespace {

// Where the graph stands in its window.
RECT boxOf(const GraphCall& call, POINT point = {}) {
    RECT box{};
    if (call.part())
        box = call.owner()->view.window ? placeOfPart(*call.owner(), *call.part(), point)
                                        : placeOf(call.owner()->description, *call.part());
    else if (call.window())
        GetClientRect(call.window(), &box);
    return box;
}

// In the band of a group a person sees the graph of its rows. What is told are the numbers in that of all rows, which all functions know.
graphs::Mark markAt(const GraphCall& call, HDC context, POINT point) {
    const RECT box = boxOf(call, point);
    if (!box.contains(point)) return {};
    const POINT inside{point.x - box.left, point.y - box.top};
    const Held& owner = call.owner();
    const Hit hit = owner && owner->view.window ? hitAt(*owner, point) : Hit();
    if (!hit.row || hit.part != call.part()) return whatIsAt(*call, context, box, inside);

    const uint32_t changes = owner->changes;
    const Moment moment = momentFor(*owner, hit.band, hit.row);   // may run a script
    if (owner->changes != changes) return {};
    const std::shared_ptr<Graph> group = graphOf(*owner, *call.part(), moment.firstOfGroup, moment.lastOfGroup);
    graphs::Mark mark = whatIsAt(*group, context, box, inside);
    if (group.get() == &*call) return mark;
    const Series* const series = group->seriesNumber(mark.seriesNumber);
    if (series) mark.seriesNumber = call->findSeries(series->name);
    if (!call->isScatter()) {
        if (mark.valueNumber - 1 < group->categories.size())
            mark.valueNumber = call->findCategory(Value::of(group->categories[mark.valueNumber - 1].name));
    } else if (series && moment.firstOfGroup > 1 && owner->changes == changes) {   // after the points of the rows above
        const std::shared_ptr<Graph> above = graphOf(*owner, *call.part(), 1, moment.firstOfGroup - 1);
        if (const Series* const same = above->seriesNumber(above->findSeries(series->name)))
            mark.valueNumber += static_cast<uint32_t>(same->values.size());
    }
    return mark;
}

}   // namespace

GRAPH_FUNCTION(fngrClipboard, type_long) {   // a picture
    const RECT box = boxOf(call);
    return giveDone(session, copyGraph(*call, {box.width(), box.height()}));
}

GRAPH_FUNCTION(fngrObjectAtPointer, type_graph_spot) {   // (ref series, ref number)
    OT_REFPAK *const series = call.variable(), *const number = call.variable();
    const POINT point = platform::mapped(platform::pointerPlace(), 0, call.window());
    const graphs::Mark mark = markAt(call, platform::WindowContext(call.window()), point);
    if (series) ot_assign_ref_int(session, series, static_cast<int16_t>(mark.seriesNumber), 0);
    if (number) ot_assign_ref_long(session, number, static_cast<int32_t>(mark.valueNumber), 0);
    return giveItem(session, mark.kind, type_graph_spot);
}
