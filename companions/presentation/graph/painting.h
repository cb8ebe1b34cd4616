// Painting a graph: what its parts share.

#pragma once

#include "graph/graph.h"
#include "graph/surface.h"

namespace presentation::graphs {

// The values of an axis, in round steps.
struct Scale {
    double least = 0, greatest = 1, step = 1;
    double share(double value) const { return (value - least) / (greatest - least); }   // 0 to 1 within it
};
Scale roundScale(double least, double greatest, const GraphAxis& axis, int32_t steps);
std::string textOf(double value, const Scale& scale, const std::string& format);

// The area of the shapes. One axis has a slot for each category, or values of its own; the other one has values.
struct Frame {
    Box box;
    bool isSideways = false;   // categories go downwards, values to the right
    double slots = 1;
    Scale values, across;   // the second in scatter graphs
    Dot back;               // from the front of solid shapes to their back

    // Where a place along the categories, counted in slots from 0, and a value are.
    Dot at(double slot, double value) const {
        const double along = slot / slots, up = values.share(value);
        return isSideways ? Dot{box.left + up * box.width(), box.top + along * box.height()}
                          : Dot{box.left + along * box.width(), box.bottom - up * box.height()};
    }
    double slotSize() const { return (isSideways ? box.height() : box.width()) / slots; }
};

class Painter {
public:
    Painter(const Graph& graph, Surface& surface, Box box);
    void paint();

private:
    struct LegendEntry {
        std::string text;
        uint32_t series, value;   // one of them is 0
    };

    // ---- painting.cpp
    Writing writing(const TextLook& look, int32_t larger = 0, bool isBold = false) const;
    std::string fitted(std::string text, const LOGFONTA& font, double width);
    SIZE widest(std::span<const std::string> texts, const LOGFONTA& font);
    void paintTitle();
    std::vector<LegendEntry> legendEntries() const;
    void paintLegend();
    void paintSample(const LegendEntry& entry, Dot place);
    std::pair<double, double> range() const;   // of the values, as they are piled up
    std::string categoryText(uint32_t category) const;
    void paintGrid(const Frame& frame);
    void paintAxes();
    void paintAxisLabel(const GraphAxis& axis, bool isBelow);
    void paintValues(const Frame& frame, std::span<const std::string> texts, Writing own);
    void paintAcross(const Frame& frame, std::span<const std::string> texts, Writing own);
    void paintCategories(const Frame& frame, std::span<const std::string> texts, const Writing& own, bool isSlanted);
    Dot depth() const;

    // ---- shapes.cpp
    COLORREF colorOf(uint32_t series, uint32_t value = 0) const;
    Ink inkOf(uint32_t series, uint32_t value = 0) const;
    LineInk lineOf(uint32_t series) const;
    void paintBars(const Frame& frame);
    void paintSolidBar(const Frame& frame, const Box& box, const Ink& ink);
    void paintLines(const Frame& frame);
    void paintAreas(const Frame& frame);
    void paintScatter(const Frame& frame);
    void addSymbol(std::vector<Outline>& outlines, SymbolKind kind, Dot place, double radius) const;
    void paintSymbols(uint32_t series, std::span<const std::pair<Dot, uint32_t>> places, double radius);
    void paintPies();
    void paintPie(uint32_t series, const Box& box);

    bool isPie() const {
        return graph_.kind == GraphKind::pie || graph_.kind == GraphKind::ring || graph_.kind == GraphKind::solid_pie;
    }
    bool isSolid() const { return graph_.kind == GraphKind::solid_bars || graph_.kind == GraphKind::solid_columns; }
    bool isPiled() const {
        return graph_.kind == GraphKind::area_stacked || graph_.kind == GraphKind::bars_stacked ||
               graph_.kind == GraphKind::columns_stacked || isPercent();
    }
    bool isPercent() const {
        return graph_.kind == GraphKind::bars_percent || graph_.kind == GraphKind::columns_percent;
    }
    bool isLine(uint32_t series) const {   // of lines and columns: the last series, unless a script has chosen others
        return graph_.kind == GraphKind::lines ||
               (graph_.kind == GraphKind::lines_and_columns &&
                (hasChosenLine_ ? graph_.series[series - 1].isLine : series == graph_.series.size() && series > 1));
    }
    const GraphValue* valueOf(uint32_t series, uint32_t number) const {   // null for none
        const std::vector<GraphValue>& values = graph_.series[series - 1].values;
        return number - 1 < values.size() && !values[number - 1].isNull ? &values[number - 1] : nullptr;
    }
    double sumOf(uint32_t category) const;   // of all sizes, for percentages

    const Graph& graph_;
    Surface& surface_;
    const Box whole_;
    Box rest_;                                    // what is still free
    std::vector<uint32_t> series_, categories_;   // by their numbers, in the order in which they are shown
    bool hasChosenLine_ = false;
    LOGFONTA usualFont_;
};

}   // namespace presentation::graphs
