// Graphs: series of values over categories, which a script fills or the rows of a presentation do.
//
//     data.cpp        changing series, categories and values        painting.cpp  title, legend, axes, and what they leave to
//     from_rows.cpp   graphs in presentations                       shapes.cpp    bars, lines, areas and pies
//     files.cpp       data from texts and into files, the clipboard surface.h     smooth shapes on the screen, fine ones on paper
//
// Numbers of series, categories and values count from 1. The value of a series with the number n belongs to the category n; those of a
// scatter graph have a place of their own on both axes, and no category.

#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "toolkit/drawing.h"
#include "toolkit/font.h"
#include "value.h"

struct obThis;

namespace presentation {

struct Presentation;
struct Part;

// The numbers of the enumeration `GraphKind`, and those of the texts of presentations.
enum class GraphKind : int32_t {
    area = 1,
    area_stacked,
    bars,
    bars_stacked,
    bars_percent,
    columns,
    columns_stacked,
    columns_percent,
    lines,
    lines_and_columns,
    pie,
    ring,
    scatter,
    solid_bars,
    solid_columns,
    solid_pie,
};
enum class LegendPlace : int32_t { none, left, right, top, bottom };
enum class SymbolKind : int32_t { usual, circle, square, diamond, triangle, cross, none };

// What a script has chosen for a series, or for one of its values. The rest follows from the series, and from its number.
struct GraphStyle {
    std::optional<COLORREF> color, patternGround, lineColor;
    std::optional<int32_t> pattern, lineStyle, lineWidth;
    std::optional<SymbolKind> symbol;
    int32_t explode = 0;   // how far a piece of a pie is drawn out, in percent of the radius
};

// What isn't below it counts as null: sums and scales of such values would be infinite.
constexpr double largest_value = 1e300;

struct GraphValue {
    double value = 0, across = 0;   // the second only in scatter graphs
    bool isNull = true;
};

struct Series {
    std::string name;
    bool isLine = false;   // of lines and columns: drawn as a line
    GraphStyle style;
    std::vector<GraphValue> values;
    std::map<uint32_t, GraphStyle> styles;   // of single values, by their number

    const GraphStyle* styleOf(uint32_t value) const {
        const auto found = styles.find(value);
        return found == styles.end() ? nullptr : &found->second;
    }
};

struct Category {
    std::string name;
    Value value;   // for their order; null for a text
};

struct TextLook {
    LOGFONTA font;                   // a height of 0: the usual one
    std::optional<COLORREF> color;   // else that of the graph
    int32_t alignment = 0;
    std::string format;   // of numbers
};

struct GraphAxis {
    std::string label;
    double minimum = 0, maximum = 0, step = 0;   // equal ones: as the values need it
    TextLook labelLook, textLook;
};

struct Graph {
    GraphKind kind = GraphKind::columns;
    std::string title;
    LegendPlace legend = LegendPlace::bottom;
    COLORREF color = 0, ground = 0xFFFFFF, shade = 0xF0F0F0;   // of texts; behind all; of the walls behind solid shapes
    int32_t overlap = 0, gap = -1;                             // of bars, in percent of their width; -1 suits the graph
    int32_t elevation = 0, rotation = 0, depth = 0;   // of solid shapes: degrees, and percent; 0 is the usual one
    GraphAxis axes[3];                                // categories, values, series
    TextLook titleLook, legendLook, valueLook;
    int32_t seriesOrder = 0, categoryOrder = 0;   // 0 as they are, 1 upwards, 2 downwards

    std::vector<Series> series;
    std::vector<Category> categories;

    bool isScatter() const { return kind == GraphKind::scatter; }
    Series* seriesNumber(uint32_t number) { return number - 1 < series.size() ? &series[number - 1] : nullptr; }

    // A `before` of 0, or behind the last one, means the end. They return the new number.
    uint32_t findSeries(std::string_view name) const;   // 0 for none
    uint32_t insertSeries(std::string name, uint32_t before = 0);
    void removeSeries(uint32_t number);
    uint32_t findCategory(const Value& value) const;
    uint32_t insertCategory(const Value& value, uint32_t before = 0);   // one that is there stays where it is
    void removeCategory(uint32_t number);

    // Later values move on; so does a new category, when there are more values than those.
    uint32_t insertValue(Series& series, const GraphValue& value, uint32_t before = 0);
    void setValue(Series& series, uint32_t number, const GraphValue& value);
    void removeValue(Series& series, uint32_t number);

    void clear();   // no series, and no categories

private:
    void nameCategories();

    // Categories by their names, up to the one with this number; the rest follows with the next search.
    mutable std::unordered_map<std::string, uint32_t> byName_;
    mutable uint32_t named_ = 0;
};

// Of a part of the kind `graph`. It is filled anew when rows have changed.
std::shared_ptr<Graph> graphOf(Presentation& presentation, const Part& part);
// The same for some rows, for the band of a group. It looks as the graph of all rows.
std::shared_ptr<Graph> graphOf(Presentation& presentation, const Part& part, uint32_t firstRow, uint32_t lastRow);
const Part* findGraph(const Presentation& presentation, std::string_view name);   // the first one for ""; null for none

void paintGraph(const Graph& graph, HDC context, const RECT& box, bool isPrinted);

namespace graphs {
struct Mark;
}
// What a graph in such a box shows at a point, which counts from the box's corner.
graphs::Mark whatIsAt(const Graph& graph, HDC context, const RECT& box, POINT point);

// Lines with tabs: series in the first one, then a category with its values in each. Their number, or a code of rows/files.h.
int64_t importGraph(Graph& graph, std::string_view text);
int64_t importGraphFile(Graph& graph, const char* file);
int64_t importGraphClipboard(Graph& graph);
bool saveGraph(const Graph& graph, obThis* session, const char* file, int32_t type);   // of rows/files.h
bool copyGraph(const Graph& graph, SIZE size);                                         // a picture, to the clipboard

// The graphs of controls, by the numbers that the run time has for them.
uint32_t addGraph(std::shared_ptr<Graph> graph);
std::shared_ptr<Graph> findGraph(uint32_t number);   // empty for none
void forgetGraph(uint32_t number);

}   // namespace presentation
