#include "window/presentations/graphs.h"

#include <initializer_list>

#include "engine/presentation_engine.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "toolkit/controls.h"
#include "window/active_objects.h"
#include "window/control_classes/buttons.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/pictures/drawing.h"
#include "window/pictures/resource_cache.h"

using namespace system_classes;

namespace {

using presentation_engine::entries;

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
    look.textColor = part->word(GrDispAttr::TextColor);
    look.backColor = part->word(GrDispAttr::BackColor);
    look.setting10 = static_cast<int16_t>(part->number(GrDispAttr::Setting10));
    look.alignment = part->choice(GrDispAttr::Alignment, 2);
    look.text = known(part->text(GrDispAttr::Text));
    look.setting13 = part->number(GrDispAttr::Setting13);
    LOGFONTA font = part.font(GrDispAttr::FontHeight);
    font.escapement = part->number(GrDispAttr::Escapement);
    look.font = font;
    look.format = known(part->text(GrDispAttr::Format));
    return true;
}

void readAxis(obThis* session, const filling::Fields& graph, uint32_t field, GRAPH_AXIS& axis) {
    axis = {};
    axis.label = "";
    for (GRAPH_LOOK* look : {&axis.labelLook, &axis.textLook}) look->text = look->format = "";
    ob_obinst* object = graph.object(field);
    if (!object) return;
    Part part(session, object);
    axis.label = known(part->text(GrAxis::Label));
    axis.setting1 = part->number(GrAxis::Setting1);
    axis.minimum = part->real(GrAxis::Minimum);
    axis.maximum = part->real(GrAxis::Maximum);
    axis.step = part->real(GrAxis::Step);
    axis.setting5 = static_cast<int16_t>(part->number(GrAxis::Setting5));
    axis.setting6 = static_cast<int16_t>(part->number(GrAxis::Setting6));
    for (uint32_t i = 0; i < std::extent_v<decltype(axis.settings)>; ++i)
        axis.settings[i] = part->number(GrAxis::Setting7 + i);
    readLook(session, *part.operator->(), GrAxis::LabelAttributes, axis.labelLook);
    readLook(session, *part.operator->(), GrAxis::TextAttributes, axis.textLook);
    axis.setting21 = part->number(GrAxis::Setting21);
    axis.setting22 = part->number(GrAxis::Setting22);
    axis.setting23 = static_cast<int16_t>(part->number(GrAxis::Setting23));
    const auto time = [&](uint32_t moment) {
        const auto* value = static_cast<const SH_TIME*>(ob_get_ptr_field(session, object, moment));
        return value ? *value : SH_TIME{};
    };
    axis.setting24 = time(GrAxis::Setting24);
    axis.setting25 = time(GrAxis::Setting25);
}

void fill(filling::Fields& fields) {
    obThis* const session = fields.session();
    fields.begin("button", BS_OWNERDRAW);
    fields.colors(GraphControl::TextColor);
    fields.pointer(GraphControl::Pointer);
    fields.enabled(GraphControl::Enabled);
    fields.borderIf(GraphControl::Border, GraphControl::BorderStyle);
    fields.control().text = fields.text(GraphControl::Title);
    auto& data = fields.data<GraphData>();
    data.showsFocus = fields.isSet(GraphControl::FocusFrame);
    GRAPH_CREATION& settings = data.settings;
    settings.kind = fields.number(GraphControl::GraphKind);
    settings.shadeColor = fields.word(GraphControl::ShadeColor);
    settings.overlap = static_cast<int16_t>(fields.number(GraphControl::Overlap));
    settings.gap = static_cast<int16_t>(fields.number(GraphControl::Gap));
    readLook(session, fields, GraphControl::TitleAttributes, settings.titleLook);
    settings.elevation = static_cast<int16_t>(fields.number(GraphControl::Elevation));
    settings.rotation = static_cast<int16_t>(fields.number(GraphControl::Rotation));
    settings.perspective = static_cast<int16_t>(fields.number(GraphControl::Perspective));
    settings.depth = static_cast<int16_t>(fields.number(GraphControl::Depth));
    for (uint32_t i = 0; i < axis_count; ++i)
        readAxis(session, fields, GraphControl::CategoryAxis + i, settings.axes[i]);
    settings.legend = fields.number(GraphControl::Legend);
    readLook(session, fields, GraphControl::LegendAttributes, settings.legendLook);
    settings.seriesOrder = orderOf(fields.number(GraphControl::SeriesOrder));
    settings.categoryOrder = orderOf(fields.number(GraphControl::CategoryOrder));
    if (!readLook(session, fields, GraphControl::ExtraAttributes, settings.extraLook))
        settings.extraLook = settings.legendLook;
    fields.state<GraphState>();
}

// So that a script can write `sales.ValueAxis.Label` at once.
void makeParts(obThis* session, ob_obinst* graph) {
    const auto make = [&](ob_obinst* owner, FN_SYSCLASS type, uint32_t field) {
        ob_obinst* part = owner ? ob_get_inst_field(session, owner, field) : nullptr;
        if (owner && !part) ob_instantiate_child_object(session, owner, type, field, &part);
        return part;
    };
    for (const uint32_t look : std::initializer_list<uint32_t>{
             GraphControl::TitleAttributes, GraphControl::LegendAttributes, GraphControl::ExtraAttributes})
        make(graph, class_graph_attributes, look);
    for (uint32_t i = 0; i < axis_count; ++i) {
        ob_obinst* const axis = make(graph, class_graph_axis, GraphControl::CategoryAxis + i);
        for (const uint32_t look : std::initializer_list<uint32_t>{GrAxis::LabelAttributes, GrAxis::TextAttributes})
            make(axis, class_graph_attributes, look);
    }
}

// One that is there stays, with its data.
void setUp(obThis* session, FN_CTLDATA& control) {
    uint32_t& graph = stateOf<GraphState>(control).graph;
    if (graph || !entries().BGR_ReCreateGraph) return;
    GRAPH_CREATION creation = dataOf<GraphData>(control).settings;
    creation.suitsGap = creation.gap == -1;
    if (creation.suitsGap) creation.gap = 0;
    creation.window = control.window;
    creation.kind = knownKind(creation.kind);
    creation.width = control.width;
    creation.height = control.height;
    creation.title = known(control.text);
    creation.textColor = FN_ColorFromWord(control.textColor);
    creation.backColor = FN_ColorFromWord(control.backColor);
    graph = entries().BGR_ReCreateGraph(session, session->heap, &creation);
    if (graph && control.instance) makeParts(session, control.instance);
}

void release(obThis*, FN_CTLDATA& control) {
    uint32_t& graph = stateOf<GraphState>(control).graph;
    if (graph) entries().BGR_DestroyGraph(graph);
    graph = 0;
}

// Numbers of texts, as the engine counts them: 1 the title, 2 to 4 those along the axes, 5 to 7 their labels, 8 the legend, 9 the values.
enum : int32_t { look_title = 1, look_axis_text = 2, look_axis_label = 5, look_legend = 8, look_extra = 9 };
enum : int32_t { slot_title = 0, slot_legend = 1, slot_first_axis = 2, slots_per_axis = 3, slot_extra = 11 };

// A part by its slot (`FN_ActObjFindGraphPart`). An axis brings the looks of its texts.
void tellPart(uint32_t graph, const GRAPH_CREATION& settings, int32_t slot) {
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
    if (field == GraphControl::TitleAttributes) return slot_title;
    if (field == GraphControl::LegendAttributes) return slot_legend;
    if (field == GraphControl::ExtraAttributes) return slot_extra;
    return slot_first_axis + static_cast<int32_t>(field - GraphControl::CategoryAxis) * slots_per_axis;
}

void follow(obThis* session, FN_CTLDATA* control, uint32_t field) {
    FN_CtlRefill(session, control);
    const GRAPH_CREATION& settings = dataOf<GraphData>(*control).settings;
    const auto& engine = entries();
    if (const uint32_t graph = stateOf<GraphState>(*control).graph) {
        const auto number = [](int32_t value) { return static_cast<uintptr_t>(static_cast<intptr_t>(value)); };
        switch (field) {
        case GraphControl::GraphKind: engine.BGR_SetGraphType(graph, number(knownKind(settings.kind))); break;
        case GraphControl::TextColor: engine.BGR_SetColor(graph, FN_ColorFromWord(control->textColor)); break;
        case GraphControl::BackColor: engine.BGR_SetBkColor(graph, FN_ColorFromWord(control->backColor)); break;
        case GraphControl::ShadeColor: engine.BGR_SetShadeColor(graph, FN_ColorFromWord(settings.shadeColor)); break;
        case GraphControl::Overlap: engine.BGR_SetOverlap(graph, number(settings.overlap)); break;
        case GraphControl::Gap: engine.BGR_SetGap(graph, number(settings.gap)); break;
        case GraphControl::Title: engine.BGR_SetTitle(graph, reinterpret_cast<uintptr_t>(known(control->text))); break;
        case GraphControl::Elevation: engine.BGR_SetElevation(graph, number(settings.elevation)); break;
        case GraphControl::Rotation: engine.BGR_SetRotation(graph, number(settings.rotation)); break;
        case GraphControl::Perspective: engine.BGR_SetPerspective(graph, number(settings.perspective)); break;
        case GraphControl::Depth: engine.BGR_SetDepth(graph, number(settings.depth)); break;
        case GraphControl::Legend: engine.BGR_SetLegend(graph, number(settings.legend)); break;
        case GraphControl::SeriesOrder: engine.BGR_SetSeriesSort(graph, number(settings.seriesOrder)); break;
        case GraphControl::CategoryOrder: engine.BGR_SetCategorySort(graph, number(settings.categoryOrder)); break;
        case GraphControl::FocusFrame: break;
        default: tellPart(graph, settings, slotOf(field));
        }
    }
    updates::redraw(control->window, false);
}

}   // namespace

void application::FN_GraphPartUpdate(obThis* session, ob_obinst* part) {
    int32_t slot = 0;
    FN_CTLDATA* control = FN_ActObjFindGraphPart(session, part, &slot);
    const uint32_t graph = control ? stateOf<GraphState>(*control).graph : 0;
    if (!graph) return;
    FN_CtlRefill(session, control);
    tellPart(graph, dataOf<GraphData>(*control).settings, slot);
    updates::redraw(control->window, false);
}

// ---- as a class of controls

namespace {

constexpr ChangedFields changes[] = {
    {GraphControl::Pointer, FN_UpdPointer},
    {GraphControl::Enabled, FN_UpdEnabled},
    {GraphControl::Border, updates::border<GraphControl::Border, GraphControl::BorderStyle>},
    {GraphControl::GraphKind, GraphControl::LegendAttributes, follow},
    {GraphControl::BorderStyle, updates::border<GraphControl::Border, GraphControl::BorderStyle>},
    {GraphControl::FocusFrame, GraphControl::ExtraAttributes, follow},
};
static_assert(control_classes::haveRows<GraphControl, changes>());

bool draw(FN_CTLDATA& control, const DRAWITEMSTRUCT& item) {
    if (!isToBePainted(item)) return false;
    if (const uint32_t graph = stateOf<GraphState>(control).graph)
        entries().BGR_ShowGraph(graph, item.context, item.place.left, item.place.top, item.place.right,
                                item.place.bottom);
    else
        drawMissing(item);
    drawFocus(item, dataOf<GraphData>(control).showsFocus);
    return true;
}

}   // namespace

CONTROL_PROCEDURE(FN_GraphWnd) {
    buttons::tellFocus(message);
    return message.number == WM_ERASEBKGND ? 0 : buttons::answer(message);
}

namespace control_classes {

extern constexpr ControlClass graph{
    .kind = kind_button,
    .fill = fill,
    .procedure = FN_GraphWnd,
    .changes = changes,
    .ancestor = &draggable_object,
    .setUp = setUp,
    .release = release,
    .draw = draw,
};

}   // namespace control_classes

// ---- for modules

uint32_t GR_GetPGraph(obThis* session, ob_obinst* instance) {
    FN_CTLDATA* control = FN_CtlFromInst(session, instance);
    return control && control->type() == class_graph ? stateOf<GraphState>(*control).graph : 0;
}

int32_t GR_IsGraphTypeScatter(obThis* session, ob_obinst* instance) {
    constexpr int32_t scatter = 13;
    FN_CTLDATA* control = FN_CtlFromInst(session, instance);
    return control && control->type() == class_graph && dataOf<GraphData>(*control).settings.kind == scatter;
}
