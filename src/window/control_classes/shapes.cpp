// Lines, ovals and rectangles. They have no window: the one that they lie in paints them behind its controls.
//
// A line's second point stands in the members for width and height, so moving a line moves its first point alone.

#include <algorithm>

#include "objmgr/instances/instance_fields.h"
#include "toolkit/layout_units.h"
#include "toolkit/window.h"
#include "window/active_objects.h"
#include "window/control_classes/control_class.h"
#include "window/controls/filling.h"
#include "window/controls/updates.h"
#include "window/pictures/drawing.h"
#include "window/pictures/resource_cache.h"
#include "window/windows/opening.h"

using namespace updates;
using filling::Fields;
using system_classes::DrawnShape;
using system_classes::LineShape;
using system_classes::OvalShape;
using system_classes::RectangleShape;
using system_classes::RoundRectangleShape;

namespace {

// ---- from the object's fields

ShapeData& fillLines(Fields& fields) {
    FN_CTLDATA& control = fields.control();
    control.style = fields.isSet(DrawnShape::Visible) ? WS_VISIBLE : 0;
    control.tag = fields.text(DrawnShape::Tag);
    auto& data = fields.data<ShapeData>();
    // A pen has one width for all directions, so the thickness is converted by the vertical scale
    // alone.
    data.thickness = FN_ConvertUnits(fields.number(DrawnShape::LineThickness), vertical_units_to_pixels);
    data.lineStyle = fields.number(DrawnShape::LineStyle);
    data.lineColor = fields.word(DrawnShape::LineColor);
    return data;
}

void fillLine(Fields& fields) {
    fillLines(fields);
    // Four consecutive fields are read as a place, so the line's end point lands in width and
    // height.
    fields.place(LineShape::BeginX);
}

void fillShape(Fields& fields) {
    ShapeData& data = fillLines(fields);
    fields.place(OvalShape::X);
    data.fillColor = fields.word(OvalShape::FillColor);
    data.fillPattern = static_cast<uint32_t>(fields.number(OvalShape::FillPattern));
    // The corner fields belong to round rectangles alone, so the other types must stop before
    // them.
    if (fields.control().type() != class_round_rectangle) return;
    data.cornerHeight = FN_ConvertUnits(fields.number(RoundRectangleShape::CornerHeight), vertical_units_to_pixels);
    data.cornerWidth = FN_ConvertUnits(fields.number(RoundRectangleShape::CornerWidth), horizontal_units_to_pixels);
}

// ---- a script changes them

void visible(obThis* session, FN_CTLDATA* control, uint32_t field) {
    (isSet(session, control, field) ? FN_DrawObjShow : FN_DrawObjHide)(session, control, 0);
}

// Colours, styles and corners don't move the shape, so reading all its fields again and repainting
// is enough.
void look(obThis* session, FN_CTLDATA* control, uint32_t) {
    FN_DrawObjRefill(session, control);
}

// The fields from `first` on are x and y, then the size or the second point.
template <uint32_t first>
void place(obThis* session, FN_CTLDATA* control, uint32_t field) {
    // The changed field is a single number whose direction isn't known yet, so it is converted
    // both ways and the switch uses the one that fits.
    const int32_t units = numberOf(session, control, field);
    const int32_t across = FN_ConvertUnits(units, horizontal_units_to_pixels);
    const int32_t down = FN_ConvertUnits(units, vertical_units_to_pixels);
    // The distance from the first field picks the member. For first + 2 the width, or a line's
    // second x, becomes across while the height stays as it is. The last argument is 0 because the
    // script has already set the field.
    switch (field - first) {
    case 0: FN_DrawObjMove(session, control, across, control->y, 0); break;
    case 1: FN_DrawObjMove(session, control, control->x, down, 0); break;
    case 2: FN_DrawObjResize(session, control, across, control->height, 0); break;
    default: FN_DrawObjResize(session, control, control->width, down, 0);
    }
}

constexpr ChangedFields line_changes[] = {
    {LineShape::Visible, visible},
    {LineShape::LineColor, LineShape::LineThickness, look},
    {LineShape::BeginX, LineShape::EndY, place<LineShape::BeginX>},
};
static_assert(control_classes::haveRows<DrawnShape, line_changes>() &&
              control_classes::haveRows<LineShape, line_changes>());

// Ovals, rectangles and round rectangles share this table, written with the field numbers of the
// round rectangle. The assertions below check it against each of the classes.
constexpr ChangedFields changes[] = {
    {RoundRectangleShape::Visible, visible},
    {RoundRectangleShape::LineColor, RoundRectangleShape::FillPattern, look},
    {RoundRectangleShape::X, RoundRectangleShape::Height, place<RoundRectangleShape::X>},
    {RoundRectangleShape::CornerHeight, RoundRectangleShape::CornerWidth, look},
};
static_assert(control_classes::haveRows<DrawnShape, changes>() && control_classes::haveRows<OvalShape, changes>() &&
              control_classes::haveRows<RectangleShape, changes>() &&
              control_classes::haveRows<RoundRectangleShape, changes>());

// ---- painting and moving

bool isLine(const FN_CTLDATA& shape) {
    return shape.type() == class_line;
}

uint32_t placeField(const FN_CTLDATA& shape) {   // the first of x, y and what belongs to a size
    return isLine(shape) ? uint32_t{LineShape::BeginX} : OvalShape::X;
}

bool isTransparent(uint32_t colorWord) {
    return colorWord & color_transparent;
}

HBRUSH brushOf(const ShapeData& data) {
    // With a pattern, the hatch lines take the line colour, and the fill colour is left for the
    // gaps between them. Pattern 0 means a plain fill.
    const uint32_t color = data.fillPattern ? data.lineColor : data.fillColor;
    if (isTransparent(color)) return GetStockObject(NULL_BRUSH);
    // Hatch styles count from 0 and patterns from 1, since 0 is taken: pattern 3 gives hatch style
    // 2.
    return data.fillPattern ? CreateHatchBrush(data.fillPattern - 1, FN_ColorFromWord(color))
                            : CreateSolidBrush(FN_ColorFromWord(color));
}

void paint(FN_CTLDATA& shape, HDC context) {
    const ShapeData& data = dataOf<ShapeData>(shape);
    // CreatePen draws dashes and dots only at a width of one pixel, so the line style counts up to
    // that. Thicker outlines use PS_INSIDEFRAME, which keeps them within the shape's bounds.
    const HPEN pen = isTransparent(data.lineColor)
                         ? GetStockObject(NULL_PEN)
                         : CreatePen(data.thickness > 1 ? PS_INSIDEFRAME : static_cast<uint32_t>(data.lineStyle),
                                     data.thickness, FN_ColorFromWord(data.lineColor));
    // The saved state brings back the former pen, brush and background. It must be restored before
    // the deletions, since an object that is still selected can't be deleted.
    const int32_t level = SaveDC(context);
    SelectObject(context, pen);
    if (isLine(shape)) {
        // Width and height are the second point here, not distances: 10, 10, 50, 30 draws from
        // (10, 10) to (50, 30).
        const POINT ends[] = {{shape.x, shape.y}, {shape.width, shape.height}};
        Polyline(context, ends, 2);
        RestoreDC(context, level);
        DeleteObject(pen);
        return;
    }
    const HBRUSH brush = brushOf(data);
    SelectObject(context, brush);
    if (data.fillPattern) {
        // The background mode decides the gaps of a hatch: they show what lies beneath if the fill
        // is transparent, and the fill colour otherwise.
        SetBkMode(context, isTransparent(data.fillColor) ? TRANSPARENT : OPAQUE);
        if (!isTransparent(data.fillColor)) SetBkColor(context, FN_ColorFromWord(data.fillColor));
    }
    const int32_t right = shape.x + shape.width, bottom = shape.y + shape.height;
    if (shape.type() == class_oval)
        Ellipse(context, shape.x, shape.y, right, bottom);
    else if (shape.type() == class_rectangle)
        Rectangle(context, shape.x, shape.y, right, bottom);
    else
        RoundRect(context, shape.x, shape.y, right, bottom, data.cornerWidth, data.cornerHeight);
    RestoreDC(context, level);
    DeleteObject(pen);
    // The brush or pen may be a stock object, for which DeleteObject does nothing.
    DeleteObject(brush);
}

void invalidate(FN_CTLDATA& shape, bool erase) {
    RECT place{shape.x, shape.y, shape.x + shape.width, shape.y + shape.height};
    if (isLine(shape)) {
        const int32_t half = dataOf<ShapeData>(shape).thickness / 2;
        // A line may run in any direction, so its two points are sorted into a proper rectangle
        // before that is widened by half the thickness.
        place = RECT{std::min(shape.x, shape.width), std::min(shape.y, shape.height), std::max(shape.x, shape.width),
                     std::max(shape.y, shape.height)}
                    .grownBy(half, half);
        // A rectangle's right and bottom edges lie outside it. A thin line from (10, 20) to (50,
        // 20) would give an empty one; the extra pixel makes it reach to 51 and 21.
        place.right += half == 0;   // the line's own pixels
        place.bottom += half == 0;
    }
    // The window is the one that the shape lies in, as shapes have none of their own.
    InvalidateRect(shape.window, &place, erase);
    redrawLayers(shape.window, place);
}

// Takes pixels and stores layout units in two neighbouring fields, the horizontal one first.
void setFields(obThis* session, const FN_CTLDATA& shape, uint32_t field, int32_t across, int32_t down) {
    ob_set_int_field(session, shape.instance, field, FN_ConvertUnits(across, horizontal_pixels_to_units));
    ob_set_int_field(session, shape.instance, field + 1, FN_ConvertUnits(down, vertical_pixels_to_units));
}

// across and down refer to members of the shape itself, so the first invalidate covers the old
// place and the second the new one. Called with copies, it would repaint the old place twice.
void change(FN_CTLDATA& shape, int32_t& across, int32_t& down, int32_t newAcross, int32_t newDown) {
    invalidate(shape, true);
    across = newAcross;
    down = newDown;
    invalidate(shape, false);
    // Painting happens at once instead of waiting for the next WM_PAINT.
    UpdateWindow(shape.window);
}

void setVisible(obThis* session, FN_CTLDATA* shape, bool isVisible, int32_t setField) {
    // Since the state differs after this check, the xor below is sure to flip it the right way.
    if (((shape->style & WS_VISIBLE) != 0) == isVisible) return;
    shape->style ^= WS_VISIBLE;
    if (setField) ob_set_int_field(session, shape->instance, DrawnShape::Visible, isVisible);
    // Hiding has to erase what was painted; showing only paints on top.
    invalidate(*shape, !isVisible);
    UpdateWindow(shape->window);
}

template <class Act>
void forShapesOf(HWND window, Act&& act) {
    // A window without a control has no shapes to visit. Only direct children are visited, and
    // those of other kinds are skipped.
    FN_CTLDATA* parent = FN_CtlFromHwnd(window);
    for (FN_CTLDATA* child = parent ? parent->firstChild : nullptr; child; child = child->nextSibling)
        if (child->kind() == kind_shape) act(*child);
}

}   // namespace

inline namespace application {

// Shapes are painted in the order of the child list, so a later one covers an earlier one.
void FN_DrawObjPaintAll(HWND window, HDC context) {
    forShapesOf(window, [&](FN_CTLDATA& shape) {
        if (shape.style & WS_VISIBLE) paint(shape, context);
    });
}

void FN_DrawObjShow(obThis* session, FN_CTLDATA* shape, int32_t setField) {
    setVisible(session, shape, true, setField);
}
void FN_DrawObjHide(obThis* session, FN_CTLDATA* shape, int32_t setField) {
    setVisible(session, shape, false, setField);
}

void FN_DrawObjMove(obThis* session, FN_CTLDATA* shape, int32_t x, int32_t y, int32_t setField) {
    if (shape->x == x && shape->y == y) return;
    // setField is nonzero when the move doesn't come from the field itself, and the object must
    // then be told.
    if (setField) setFields(session, *shape, placeField(*shape), x, y);
    change(*shape, shape->x, shape->y, x, y);
}

void FN_DrawObjResize(obThis* session, FN_CTLDATA* shape, int32_t width, int32_t height, int32_t setField) {
    if (shape->width == width && shape->height == height) return;
    // The second pair of fields follows x and y, hence the 2; for a line it is the end point.
    if (setField) setFields(session, *shape, placeField(*shape) + 2, width, height);
    change(*shape, shape->width, shape->height, width, height);
}

void FN_DrawObjRefill(obThis* session, FN_CTLDATA* shape) {
    // The old place must be marked before the refill, which may change the thickness that its size
    // depends on.
    invalidate(*shape, true);
    FN_CtlRefill(session, shape);
    invalidate(*shape, true);
    UpdateWindow(shape->window);
}

// The window has been scrolled, and with it what they have painted. As with controls, scripts find each where it is now, and one that is
// hidden appears there.
void FN_DrawObjScroll(HWND window, int32_t horizontal, int32_t delta) {
    forShapesOf(window, [&](FN_CTLDATA& shape) {
        (horizontal ? shape.x : shape.y) += delta;
        // The fields are written back so that they agree with the shifted members. Nothing is
        // invalidated here.
        setFields(shape.session, shape, placeField(shape), shape.x, shape.y);
        // Width and height of other shapes are sizes, which scrolling leaves alone. A line's
        // second point has to move along with the first, or the line would change its slant.
        if (!isLine(shape)) return;
        (horizontal ? shape.width : shape.height) += delta;
        setFields(shape.session, shape, LineShape::EndX, shape.width, shape.height);
    });
}

}   // namespace application

namespace control_classes {

// Neither class has a window procedure, as there is no window to get messages.
extern constexpr ControlClass line{.kind = kind_shape, .fill = fillLine, .changes = line_changes};
extern constexpr ControlClass shape{.kind = kind_shape, .fill = fillShape, .changes = changes};

}   // namespace control_classes
