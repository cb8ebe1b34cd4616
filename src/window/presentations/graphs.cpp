#include "window/presentations/graphs.h"

#include <algorithm>

#include "engine/presentation_engine.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "toolkit/controls.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/pictures/resource_cache.h"

namespace {

using presentation_engine::entries;

enum : uint32_t { kind = 14, text_color = 15, back_color = 16, shade_color = 17, overlap = 18, gap = 19, title = 20 };
enum : uint32_t { title_look = 21, elevation = 22, rotation = 23, perspective = 24, depth = 25, first_axis = 26 };
enum : uint32_t { legend = 29, legend_look = 30, shows_focus = 32, series_order = 33, category_order = 34 };
enum : uint32_t { extra_look = 35 };
enum : uint32_t { label_look = 19, text_look = 20 };   // of an axis
constexpr int32_t axis_count = 3;

int32_t knownKind(int32_t number) {
    constexpr int32_t last_kind = 16;
    return number >= 1 && number <= last_kind ? number : 0;
}
int32_t orderOf(int32_t number) {
    constexpr int32_t by_event = 3;
    return number == by_event ? 0 : number;
}

// Fields of an object that is no control.
class Part {
public:
    Part(obThis* session, ob_obinst* object) : fields_(session, filled(control_, object)) {}
    filling::Fields* operator->() { return &fields_; }
    const LOGFONTA& font(uint32_t first) {
        fields_.font(first);
        return control_.fontWanted;
    }

private:
    static FN_CTLDATA& filled(FN_CTLDATA& control, ob_obinst* object) {
        control.instance = object;
        return control;
    }
    FN_CTLDATA control_;
    filling::Fields fields_;
};

const char* known(const char* text) {
    return text ? text : "";
}

// False when the object has none in that field.
bool readLook(obThis* session, const filling::Fields& owner, uint32_t field, GRAPH_LOOK& look) {
    look = {};
    look.text = look.format = "";
    ob_obinst* object = owner.object(field);
    if (!object) return false;
    Part part(session, object);
    look.textColor = part->word(8);
    look.backColor = part->word(9);
    look.setting10 = static_cast<int16_t>(part->number(10));
    look.alignment = part->choice(11, 2);
    look.text = known(part->text(12));
    look.setting13 = part->number(13);
    LOGFONTA font = part.font(0);
    font.escapement = part->number(14);
    look.font = font;
    look.format = known(part->text(15));
    return true;
}

void readAxis(obThis* session, const filling::Fields& graph, uint32_t field, GRAPH_AXIS& axis) {
    axis = {};
    axis.label = "";
    for (GRAPH_LOOK* look : {&axis.labelLook, &axis.textLook}) look->text = look->format = "";
    ob_obinst* object = graph.object(field);
    if (!object) return;
    Part part(session, object);
    axis.label = known(part->text(0));
    axis.setting1 = part->number(1);
    axis.minimum = part->real(2);
    axis.maximum = part->real(3);
    axis.step = part->real(4);
    axis.setting5 = static_cast<int16_t>(part->number(5));
    axis.setting6 = static_cast<int16_t>(part->number(6));
    for (uint32_t i = 0; i < std::size(axis.settings); ++i) axis.settings[i] = part->number(7 + i);
    GRAPH_LOOK look;
    readLook(session, *part.operator->(), label_look, look);
    axis.labelLook = look;
    readLook(session, *part.operator->(), text_look, look);
    axis.textLook = look;
    axis.setting21 = part->number(21);
    axis.setting22 = part->number(22);
    axis.setting23 = static_cast<int16_t>(part->number(23));
    const auto time = [&](uint32_t moment) {
        const auto* value = static_cast<const SH_TIME*>(ob_get_ptr_field(session, object, moment));
        return value ? *value : SH_TIME{};
    };
    axis.setting24 = time(24);
    axis.setting25 = time(25);
}

}   // namespace

void filling::graph(Fields& fields, obThis* session) {
    enum : uint32_t { place = 3, pointer = 11, enabled = 12, has_border = 13, border = 31 };
    fields.begin("button", BS_OWNERDRAW);
    fields.place(place);
    fields.colors(text_color);
    fields.dragging();
    fields.pointer(pointer);
    fields.enabled(enabled);
    fields.borderIf(has_border, border);
    fields.control().text = fields.text(title);
    GRAPH_SETTINGS& settings = fields.data<GraphData>().settings;
    settings.kind = fields.number(kind);
    settings.shadeColor = fields.word(shade_color);
    settings.overlap = static_cast<int16_t>(fields.number(overlap));
    settings.gap = static_cast<int16_t>(fields.number(gap));
    GRAPH_LOOK look;
    readLook(session, fields, title_look, look);
    settings.titleLook = look;
    settings.elevation = fields.number(elevation);
    settings.rotation = fields.number(rotation);
    settings.perspective = fields.number(perspective);
    settings.depth = fields.number(depth);
    for (uint32_t i = 0; i < axis_count; ++i) readAxis(session, fields, first_axis + i, settings.axes[i]);
    settings.legend = fields.number(legend);
    readLook(session, fields, legend_look, look);
    settings.legendLook = look;
    settings.showsFocus = fields.isSet(shows_focus);
    settings.seriesOrder = orderOf(fields.number(series_order));
    settings.categoryOrder = orderOf(fields.number(category_order));
    if (readLook(session, fields, extra_look, look))
        settings.extraLook = look;
    else
        settings.extraLook = settings.legendLook;
    fields.state<GraphState>();
}

namespace {

// So that a script can write `sales.ValueAxis.Label` at once.
void makeParts(obThis* session, ob_obinst* graph) {
    const auto make = [&](ob_obinst* owner, FN_SYSCLASS type, uint32_t field) {
        ob_obinst* part = owner ? ob_get_inst_field(session, owner, field) : nullptr;
        if (owner && !part) ob_instantiate_child_object(session, owner, type, field, &part);
        return part;
    };
    for (const uint32_t look : std::initializer_list<uint32_t>{title_look, legend_look, extra_look})
        make(graph, class_graph_attributes, look);
    for (uint32_t i = 0; i < axis_count; ++i) {
        ob_obinst* const axis = make(graph, class_graph_axis, first_axis + i);
        for (const uint32_t look : std::initializer_list<uint32_t>{label_look, text_look})
            make(axis, class_graph_attributes, look);
    }
}

}   // namespace

inline namespace application {

void FN_GraphCreate(obThis* session, FN_CTLDATA* control) {
    uint32_t& graph = stateOf<GraphState>(*control).graph;
    if (graph || !entries().BGR_ReCreateGraph) return;
    const GRAPH_SETTINGS& settings = dataOf<GraphData>(*control).settings;
    GRAPH_CREATION creation{};
    creation.suitsGap = settings.gap == -1;
    creation.window = control->window;
    creation.kind = knownKind(settings.kind);
    creation.width = control->width;
    creation.height = control->height;
    creation.title = known(control->text);
    creation.textColor = FN_ColorFromWord(control->textColor);
    creation.shadeColor = settings.shadeColor;
    creation.backColor = FN_ColorFromWord(control->backColor);
    creation.overlap = settings.overlap;
    creation.gap = settings.gap == -1 ? int16_t{0} : settings.gap;
    creation.elevation = static_cast<int16_t>(settings.elevation);
    creation.rotation = static_cast<int16_t>(settings.rotation);
    creation.perspective = static_cast<int16_t>(settings.perspective);
    creation.depth = static_cast<int16_t>(settings.depth);
    std::copy_n(settings.axes, axis_count, creation.axes);
    creation.titleLook = settings.titleLook;
    creation.legend = settings.legend;
    creation.legendLook = settings.legendLook;
    creation.seriesOrder = settings.seriesOrder;
    creation.categoryOrder = settings.categoryOrder;
    creation.extraLook = settings.extraLook;
    graph = entries().BGR_ReCreateGraph(session, session->heap, &creation);
    if (graph && control->instance) makeParts(session, control->instance);
}

void FN_GraphDestroy(FN_CTLDATA* control) {
    if (!control->state) return;
    uint32_t& graph = stateOf<GraphState>(*control).graph;
    if (graph) entries().BGR_DestroyGraph(graph);
    graph = 0;
}

namespace {

// Numbers of texts, as the engine counts them: 1 the title, 2 to 4 those along the axes, 5 to 7 their labels, 8 the legend, 9 the values.
enum : int32_t { look_title = 1, look_axis_text = 2, look_axis_label = 5, look_legend = 8, look_extra = 9 };
enum : int32_t { slot_title = 0, slot_legend = 1, slot_first_axis = 2, slots_per_axis = 3, slot_extra = 11 };

// A part by its slot (`FN_ActObjFindGraphPart`). An axis brings the looks of its texts.
void tellPart(uint32_t graph, const GRAPH_SETTINGS& settings, int32_t slot) {
    const auto& engine = entries();
    const auto tellLook = [&](int32_t number, const GRAPH_LOOK& look) {
        engine.BGR_SetDisplayAttributes(graph, number, &look);
    };
    if (slot == slot_title) return tellLook(look_title, settings.titleLook);
    if (slot == slot_legend) return tellLook(look_legend, settings.legendLook);
    if (slot == slot_extra) return tellLook(look_extra, settings.extraLook);
    const int32_t number = (slot - slot_first_axis) / slots_per_axis, part = (slot - slot_first_axis) % slots_per_axis;
    const GRAPH_AXIS& axis = settings.axes[number];
    if (part == 0) return engine.BGR_SetAxisValues(graph, number, &axis);
    if (part == 1) return tellLook(look_axis_label + number, axis.labelLook);
    tellLook(look_axis_text + number, axis.textLook);
}

int32_t slotOf(uint32_t field) {
    if (field == title_look) return slot_title;
    if (field == legend_look) return slot_legend;
    if (field == extra_look) return slot_extra;
    return slot_first_axis + static_cast<int32_t>(field - first_axis) * slots_per_axis;
}

}   // namespace

void FN_GraphUpdate(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const GRAPH_SETTINGS& settings = dataOf<GraphData>(*control).settings;
    const auto& engine = entries();
    if (const uint32_t graph = stateOf<GraphState>(*control).graph) {
        const auto number = [](int32_t value) { return static_cast<uintptr_t>(static_cast<intptr_t>(value)); };
        switch (field) {
        case kind: engine.BGR_SetGraphType(graph, number(knownKind(settings.kind))); break;
        case text_color: engine.BGR_SetColor(graph, FN_ColorFromWord(control->textColor)); break;
        case back_color: engine.BGR_SetBkColor(graph, FN_ColorFromWord(control->backColor)); break;
        case shade_color: engine.BGR_SetShadeColor(graph, FN_ColorFromWord(settings.shadeColor)); break;
        case overlap: engine.BGR_SetOverlap(graph, number(settings.overlap)); break;
        case gap: engine.BGR_SetGap(graph, number(settings.gap)); break;
        case title: engine.BGR_SetTitle(graph, reinterpret_cast<uintptr_t>(known(control->text))); break;
        case elevation: engine.BGR_SetElevation(graph, number(settings.elevation)); break;
        case rotation: engine.BGR_SetRotation(graph, number(settings.rotation)); break;
        case perspective: engine.BGR_SetPerspective(graph, number(settings.perspective)); break;
        case depth: engine.BGR_SetDepth(graph, number(settings.depth)); break;
        case legend: engine.BGR_SetLegend(graph, number(settings.legend)); break;
        case series_order: engine.BGR_SetSeriesSort(graph, number(settings.seriesOrder)); break;
        case category_order: engine.BGR_SetCategorySort(graph, number(settings.categoryOrder)); break;
        case shows_focus: break;
        default: tellPart(graph, settings, slotOf(field));
        }
    }
    updates::redraw(control->window, false);
}

void FN_GraphPartUpdate(obThis* session, ob_obinst* part) {
    int32_t slot = 0;
    FN_CTLDATA* control = FN_ActObjFindGraphPart(session, part, &slot);
    const uint32_t graph = control ? stateOf<GraphState>(*control).graph : 0;
    if (!graph) return;
    FN_CtlRefill(session, control);
    tellPart(graph, dataOf<GraphData>(*control).settings, slot);
    updates::redraw(control->window, false);
}

}   // namespace application

// ---- for modules

uint32_t GR_GetPGraph(obThis* session, ob_obinst* instance) {
    FN_CTLDATA* control = FN_CtlFromInst(session, instance);
    return control && control->type == class_graph ? stateOf<GraphState>(*control).graph : 0;
}

int32_t GR_IsGraphTypeScatter(obThis* session, ob_obinst* instance) {
    constexpr int32_t scatter = 13;
    FN_CTLDATA* control = FN_CtlFromInst(session, instance);
    return control && control->type == class_graph && dataOf<GraphData>(*control).settings.kind == scatter;
}
