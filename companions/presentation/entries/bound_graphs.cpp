// What the window layer calls for the graphs on windows: making, changing, showing and ending them, by their numbers.

#include <cmath>

#include "controls/choices/colors.h"
#include "controls/graph.h"
#include "graph/graph.h"
#include "platform/within_memory.h"

using namespace presentation;

struct obThis;
struct STG_CONTEXT;

namespace {

std::string textIn(PackedNear<const char> text) {
    return text.get() ? text.get() : "";
}

TextLook lookOf(const GRAPH_LOOK& from) {
    constexpr int32_t points_per_inch = 72, pixels_per_inch = 96;
    TextLook look;
    look.font = from.font;
    const int32_t height = look.font.height;
    if (height == -1) look.font = {.escapement = look.font.escapement};   // no font at all
    if (height < -1) look.font.height = height * pixels_per_inch / points_per_inch;
    if (from.textColor) look.color = FN_ResGetColor(from.textColor);
    look.alignment = from.alignment;
    look.format = textIn(from.format);
    return look;
}

// The looks of its texts come with it.
GraphAxis axisOf(const GRAPH_AXIS& from) {
    GraphAxis axis{textIn(from.label), from.minimum,           from.maximum,
                   from.step,          lookOf(from.labelLook), lookOf(from.textLook)};
    if (!(std::abs(axis.minimum) < largest_value && std::abs(axis.maximum) < largest_value))
        axis.minimum = axis.maximum = 0;
    return axis;
}

GraphKind kindOf(int32_t number) {
    return number >= 1 && number <= 16 ? static_cast<GraphKind>(number) : GraphKind::columns;
}
LegendPlace legendOf(int32_t number) {
    return number >= 0 && number <= 4 ? static_cast<LegendPlace>(number) : LegendPlace::none;
}

template <class Change>
void change(uint32_t number, Change change) {
    withinMemory(0, [&] {
        if (const std::shared_ptr<Graph> graph = findGraph(number)) change(*graph);
        return 0;
    });
}

}   // namespace

KZ_API uint32_t BGR_ReCreateGraph(obThis*, STG_CONTEXT*, const void* record) {
    if (!record) return 0;
    return withinMemory<uint32_t>(0, [&] {
        const auto& from = *static_cast<const GRAPH_CREATION*>(record);
        auto graph = std::make_shared<Graph>();
        graph->kind = kindOf(from.kind);
        graph->title = textIn(from.title);
        graph->color = from.textColor;
        graph->ground = from.backColor;
        graph->shade = FN_ResGetColor(from.shadeColor);
        graph->overlap = from.overlap;
        graph->gap = from.suitsGap ? -1 : from.gap;
        graph->elevation = from.elevation;
        graph->rotation = from.rotation;
        graph->depth = from.depth;
        for (size_t i = 0; i < std::size(graph->axes); ++i) graph->axes[i] = axisOf(from.axes[i]);
        graph->titleLook = lookOf(from.titleLook);
        graph->legend = legendOf(from.legend);
        graph->legendLook = lookOf(from.legendLook);
        graph->seriesOrder = from.seriesOrder;
        graph->categoryOrder = from.categoryOrder;
        graph->valueLook = lookOf(from.extraLook);
        return addGraph(std::move(graph));
    });
}

KZ_API void BGR_DestroyGraph(uint32_t graph) {
    withinMemory(0, [&] { return forgetGraph(graph), 0; });
}

KZ_API void BGR_ShowGraph(uint32_t graph, HDC context, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    change(graph, [&](const Graph& it) { paintGraph(it, context, {left, top, right, bottom}, false); });
}

KZ_API void BGR_SetAxisValues(uint32_t graph, int32_t axis, const void* record) {
    if (!record || axis < 0 || axis > 2) return;
    change(graph, [&](Graph& it) { it.axes[axis] = axisOf(*static_cast<const GRAPH_AXIS*>(record)); });
}

// Numbers: 1 the title, 2 to 4 the texts along the axes, 5 to 7 their labels, 8 the legend, 9 what stands on the shapes.
KZ_API void BGR_SetDisplayAttributes(uint32_t graph, int32_t number, const void* record) {
    if (!record) return;
    change(graph, [&](Graph& it) {
        TextLook* const looks[] = {&it.titleLook,         &it.axes[0].textLook,  &it.axes[1].textLook,
                                   &it.axes[2].textLook,  &it.axes[0].labelLook, &it.axes[1].labelLook,
                                   &it.axes[2].labelLook, &it.legendLook,        &it.valueLook};
        if (number >= 1 && number <= 9) *looks[number - 1] = lookOf(*static_cast<const GRAPH_LOOK*>(record));
    });
}

// ---- single settings

#define GRAPH_SETTING(name, ...)                        \
    KZ_API void name(uint32_t graph, uintptr_t value);  \
    void name(uint32_t graph, uintptr_t value) {        \
        change(graph, [&](Graph& it) { __VA_ARGS__; }); \
    }

GRAPH_SETTING(BGR_SetGraphType, it.kind = kindOf(static_cast<int32_t>(value)))
GRAPH_SETTING(BGR_SetColor, it.color = static_cast<COLORREF>(value))
GRAPH_SETTING(BGR_SetBkColor, it.ground = static_cast<COLORREF>(value))
GRAPH_SETTING(BGR_SetShadeColor, it.shade = static_cast<COLORREF>(value))
GRAPH_SETTING(BGR_SetOverlap, it.overlap = static_cast<int32_t>(value))
GRAPH_SETTING(BGR_SetGap, it.gap = static_cast<int32_t>(value))
GRAPH_SETTING(BGR_SetTitle, it.title = value ? reinterpret_cast<const char*>(value) : "")
GRAPH_SETTING(BGR_SetElevation, it.elevation = static_cast<int32_t>(value))
GRAPH_SETTING(BGR_SetRotation, it.rotation = static_cast<int32_t>(value))
GRAPH_SETTING(BGR_SetPerspective, static_cast<void>(it), static_cast<void>(value))   // all is seen from afar
GRAPH_SETTING(BGR_SetDepth, it.depth = static_cast<int32_t>(value))
GRAPH_SETTING(BGR_SetLegend, it.legend = legendOf(static_cast<int32_t>(value)))
GRAPH_SETTING(BGR_SetSeriesSort, it.seriesOrder = static_cast<int32_t>(value))
GRAPH_SETTING(BGR_SetCategorySort, it.categoryOrder = static_cast<int32_t>(value))
