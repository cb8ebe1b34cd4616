#include "window/controls/filling.h"

#include <cstring>

#include "controls/look/control_look.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/values/array_values.h"
#include "platform/hand_out.h"
#include "platform/text.h"
#include "toolkit/controls.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/object_fields.h"

using namespace filling;
using namespace system_classes;

namespace {

template <class Take>
void forItems(obThis* session, ob_obinst* object, uint32_t field, Take take) {
    uint32_t count = 0;
    ob_narray* items = ob_get_array_field(session, object, field, &count);
    for (uint32_t i = 1; items && i <= count; ++i) take(ob_array_index(session, items, i, nullptr));
}

}   // namespace

bool Fields::isSet(uint32_t field) const {
    return ob_get_int_field(session_, object_, field) != 0;
}

int32_t Fields::number(uint32_t field) const {
    return ob_get_int_field(session_, object_, field);
}

uint32_t Fields::word(uint32_t field) const {
    return static_cast<uint32_t>(ob_get_long_field(session_, object_, field));
}

double Fields::real(uint32_t field) const {
    OB_DATA_NODE cell;
    ob_get_field(session_, object_, field, &cell);
    return !cell.isNull() && cell.number ? *cell.number : 0;
}

const char* Fields::text(uint32_t field) const {
    return static_cast<const char*>(ob_get_ptr_field(session_, object_, field));
}

const char* Fields::typedText(uint32_t field) {
    const bool hasCase = control_.type() == class_text_field || control_.type() == class_text_area;
    const uint32_t letters = hasCase ? control_.style & (ES_UPPERCASE | ES_LOWERCASE) : 0;
    const char* const given = text(field);
    if (!letters || !given) return given;
    std::string shown(given);
    (letters & ES_UPPERCASE ? CharUpperA : CharLowerA)(shown.data());
    if (shown != given) setTextField(session_, object_, field, shown);
    return text(field);
}

int32_t Fields::choice(uint32_t field, int32_t last) {
    const int32_t value = number(field);
    if (value >= 0 && value <= last) return value;
    ob_set_int_field(session_, object_, field, 0);
    return 0;
}

ob_obinst* Fields::object(uint32_t field) const {
    return ob_get_inst_field(session_, object_, field);
}

std::vector<const char*> Fields::texts(uint32_t field) const {
    std::vector<const char*> result;
    forItems(session_, object_, field, [&](const OB_DATA_NODE* cell) {
        const char* text = cell && !cell->isNull() ? cell->text.get() : nullptr;
        result.push_back(text ? text : "");
    });
    if (result.size() == 1 && !*result.front()) result.clear();
    return result;
}

std::vector<int32_t> Fields::numbers(uint32_t field) const {
    std::vector<int32_t> result;
    forItems(session_, object_, field, [&](const OB_DATA_NODE* cell) { result.push_back(cell ? cell->integer : 0); });
    return result;
}

std::vector<int32_t> Fields::tabStops(uint32_t field) const {
    std::vector<int32_t> result = numbers(field);
    if (result.size() == 1 && result.front() == 0) result.clear();
    return result;
}

void Fields::begin(const char* windowClass, uint32_t style) {
    control_.windowClass = windowClass;
    control_.style = style | WS_CHILD | WS_CLIPSIBLINGS;
    control_.extendedStyle = 0;
    control_.fontWanted = {.height = -1};
    control_.tag = text(DraggableObject::Tag);
    control_.tabOrder = number(DraggableObject::TabOrder);
    this->style(WS_VISIBLE, isSet(DraggableObject::Visible));
    place(DraggableObject::X);
    const char* icon = text(DraggableObject::DragIcon);
    control_.dragIcon = icon && *icon ? icon : "none!";
    control_.dragsItself = isSet(DraggableObject::DragAuto);
    control_.isBroughtToTop = isSet(DraggableObject::BringToTop);
}

void Fields::place(uint32_t first) {
    struct Side {
        int32_t FN_CTLDATA::*pixels;
        int32_t toPixels, toUnits;
    };
    constexpr Side sides[] = {{&FN_CTLDATA::x, horizontal_units_to_pixels, horizontal_pixels_to_units},
                              {&FN_CTLDATA::y, vertical_units_to_pixels, vertical_pixels_to_units},
                              {&FN_CTLDATA::width, horizontal_units_to_pixels, horizontal_pixels_to_units},
                              {&FN_CTLDATA::height, vertical_units_to_pixels, vertical_pixels_to_units}};
    for (const Side& side : sides) {
        const int32_t units = number(first);
        control_.*side.pixels = FN_ConvertUnits(units, side.toPixels);
        const int32_t exact = FN_ConvertUnits(control_.*side.pixels, side.toUnits);
        if (exact != units) ob_set_int_field(session_, object_, first, exact);
        ++first;
    }
}

void Fields::font(uint32_t first) {
    constexpr uint8_t pitches[] = {DEFAULT_PITCH, FIXED_PITCH, VARIABLE_PITCH};
    constexpr uint8_t families[] = {FF_DONTCARE, FF_ROMAN, FF_SWISS, FF_MODERN, FF_SCRIPT, FF_DECORATIVE};
    const auto oneOf = [&](uint32_t field, const auto& values) {
        const auto index = static_cast<uint32_t>(number(field));
        return index < std::size(values) ? values[index] : values[0];
    };
    LOGFONTA font;
    font.height = number(first);
    font.weight = number(first + 1);
    font.charSet = static_cast<uint8_t>(number(first + 2));
    font.pitchAndFamily = oneOf(first + 3, pitches) | oneOf(first + 4, families);
    if (const char* face = text(first + 5)) platform::handOutCut(face, font.face, face_size);
    font.italic = isSet(first + 6);
    font.underline = isSet(first + 7);

    constexpr LOGFONTA nothing;
    if (std::memcmp(&font, &nothing, sizeof font) == 0) {
        font.height = -1;
    } else if (!*font.face) {
        font.charSet = ANSI_CHARSET;
        std::strcpy(font.face, "System");
    }
    control_.fontWanted = font;
}

void Fields::colors(uint32_t first) {
    control_.textColor = word(first);
    control_.backColor = word(first + 1);
}

void Fields::pointer(uint32_t field) {
    const char* name = text(field);
    control_.pointer = name && *name ? name : nullptr;
}

void Fields::enabled(uint32_t field) {
    style(WS_DISABLED, !isSet(field));
}

void Fields::border(uint32_t type) {
    control_.border = type;
    control_.style = KZC_Style(control_.style, type);
    control_.extendedStyle = KZC_StyleEx(control_.extendedStyle, type);
}

void Fields::borderIf(uint32_t flag, uint32_t type, uint32_t isResizable) {
    if (isResizable && isSet(isResizable)) return border(border_sizing);
    border(isSet(flag) ? static_cast<uint32_t>(number(type)) : border_none);
}

void Fields::onlyDrawnBorder(uint32_t type, uint32_t otherwise) {
    const auto wanted = static_cast<uint32_t>(number(type));
    control_.border = wanted == border_sunken || wanted == border_raised ? wanted : otherwise;
}
