/*
 * Fills in the fields that declared types leave out: position, size, tab order, some looks, the
 * size and centring of what holds the controls, and shortcuts of menus. A container is laid out
 * after its declared ancestor and after the containers inside it, because their sizes are read
 * back to lay out what surrounds them. Each control gets a box in pixels, which is converted to
 * units only when it is written into its type. Written fields count as given from then on, so
 * questions such as whether a control has an x must be asked before the control is placed. Fields
 * that already stand in a type are never replaced.
 */
#include "arrangement.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <set>

#include "development/control_sizes.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/classes.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/member_lists.h"
#include "objmgr/groups/group_records.h"
#include "objmgr/groups/groups.h"
#include "objmgr/values/values.h"
#include "toolkit/layout_units.h"
#include "toolkit/shortcuts.h"

namespace compiler {

namespace {

// ---- how large controls are, in pixels

struct Measure {
    // In lower case, because measureOf compares it with a name in lower case.
    const char* systemClass;
    int32_t width, height;
    int32_t line;         // height of its first line: those of controls beside each other stand at one level
    // Added to the width of the text: a pushbutton whose text takes 100 pixels gets max(80, 100 +
    // 24) = 124, one whose text takes 40 stays at 80.
    int32_t besideText;   // what it needs beside its text; below 0 the text doesn't count
    bool isTabStop;
};
constexpr int32_t no_text = -1;
constexpr Measure measures[] = {
    {"label", 10, 16, 16, 2, false},
    {"linklabel", 10, 16, 16, 2, false},
    {"pushbutton", 80, 26, 26, 24, true},
    {"picturepushbutton", 80, 26, 26, 44, true},
    {"checkbutton", 20, 18, 18, 24, true},
    {"optionbutton", 20, 18, 18, 24, true},
    {"textfield", 150, 22, 22, no_text, true},
    {"maskedfield", 110, 22, 22, no_text, true},
    {"textarea", 250, 80, 22, no_text, true},
    {"dropdownlist", 150, 150, 22, no_text, true},
    {"picturedropdownlist", 150, 150, 22, no_text, true},
    {"textlist", 150, 100, 22, no_text, true},
    {"picturelist", 150, 100, 22, no_text, true},
    {"listviewcontrol", 350, 150, 22, no_text, true},
    {"treeviewcontrol", 200, 150, 22, no_text, true},
    {"richtextcontrol", 350, 200, 22, no_text, true},
    {"tabcontrol", 400, 200, 22, no_text, true},
    {"groupframe", 250, 80, 22, no_text, false},
    {"picturebox", 64, 64, 22, no_text, false},
    {"linkpicture", 64, 64, 22, no_text, false},
    {"horizontalprogressbar", 200, 18, 18, no_text, false},
    {"verticalprogressbar", 18, 120, 22, no_text, false},
    {"horizontalscrollbar", 200, 16, 16, no_text, true},
    {"verticalscrollbar", 16, 120, 22, no_text, true},
    {"horizontaltrackbar", 200, 30, 22, no_text, true},
    {"verticaltrackbar", 30, 120, 22, no_text, true},
    {"userobject", 100, 60, 22, no_text, true},
};
constexpr Measure large_measure = {"", 350, 200, 22, no_text, true};   // tables, graphs, documents
// The margins are the left and top start of the first row, and roomFor adds them again at the
// right and bottom. A row that ends at 38 puts the next one at 38 + 6 = 44.
constexpr int32_t row_height = 26, between_rows = 6, below_large = 4, margin = 16, top_margin = 12, tab_row = 34,
                  least_window = 250;

// Where a class of the system wants to begin otherwise than its ancestor: a text, a number or else `true`.
struct Looks {
    // The field is spelled as it will be written, and lowered for each search. A number of 0 can't
    // be asked for here, since place takes it to mean `true`.
    const char *systemClass, *field, *text;
    int32_t number;
};
constexpr int32_t highlight_color = 0x0800000D;
constexpr Looks looks[] = {
    {"textarea", "VScrollBar", "", 0},
    {"textarea", "KeepEnter", "", 0},
    {"linklabel", "TextColor", "", highlight_color},
    {"linklabel", "FontUnderlined", "", 0},
    {"linklabel", "Pointer", "HyperLink!", 0},
    {"linkpicture", "Pointer", "HyperLink!", 0},
};

struct Box {
    int32_t x = 0, y = 0, width = 0, height = 0;
    int32_t right() const { return x + width; }
    int32_t bottom() const { return y + height; }
    // The right and bottom edges lie outside: a box at x 10 with width 20 contains 10 to 29, but
    // not 30.
    bool contains(int32_t left, int32_t top) const { return left >= x && left < right() && top >= y && top < bottom(); }
    void reachTo(int32_t right, int32_t bottom) {   // at least; from its corner at 0, 0
        width = std::max(width, right);
        height = std::max(height, bottom);
    }
};

// ---- values in the text

std::optional<int32_t> numberIn(const Expression& expression) {
    // The text has no numbers below 0 as literals; they arrive as a negation and are handled
    // further down.
    if (auto* number = std::get_if<NumberLiteral>(&expression.what))
        return static_cast<int32_t>(std::strtol(number->digits.c_str(), nullptr, 10));
    // 1 or 0, so that number() can also read fields such as "titlebar" or "centered".
    if (auto* boolean = std::get_if<BooleanLiteral>(&expression.what)) return boolean->value;
    auto* sign = std::get_if<Unary>(&expression.what);
    // Calls itself for the operand: a negation of 5 gives -5. A negation of something that isn't a
    // constant has no value, like other expressions.
    const std::optional<int32_t> value =
        sign && sign->op == Operator::negate ? numberIn(*sign->operand) : std::optional<int32_t>{};
    return value ? std::optional(-*value) : value;
}

// Adds a field unless the type has one of that name itself; one that only an ancestor has doesn't
// prevent it. Callers that want to respect ancestors ask has() first.
template <class Value>
void give(Type& type, const char* valueType, const char* name, Value value) {
    if (!fieldIn(type, lowerCase(name)))
        setField(type, valueType, name, std::move(value));   // what stands there counts, also 0
}

// A number below 0 becomes a negation of its positive digits, the same form that numberIn reads:
// -40 is stored as negate over "40".
void giveNumber(Type& type, const char* name, int32_t value) {
    if (value >= 0) return give(type, "integer", name, NumberLiteral{std::to_string(value)});
    auto positive = std::make_unique<Expression>();
    positive->what = NumberLiteral{std::to_string(-value)};
    give(type, "integer", name, Unary{Operator::negate, std::move(positive)});
}

// Keeps references to the names and the list, so both must outlive it.
class Arrangement {
public:
    Arrangement(GroupNames& names, const std::vector<DeclaredType>& types)
        : names_(names), session_(names.session), types_(types) {}

    // The list may name types in any order of ancestry, since arrange first goes to a declared
    // ancestor itself. For a control that stands alone, place is told that x and y are given, so
    // that it gets a size and looks but no position.
    void complete() {
        for (const DeclaredType& one : types_) {
            if (one.type->kind != TypeKind::class_type) continue;
            if (names_.descendsFrom(one.handle, "menu")) completeMenu(*one.type);
            // A container inside another is met twice, here and through the outer one; arranged_
            // lets only the first visit do the work.
            if (isContainer(one.handle))
                arrange(one);
            else if (one.type->within.empty() &&
                     names_.descendsFrom(one.handle, "draggableobject"))   // scripts open them
                place(*one.type, one.handle, sized(one.handle, measureOf(one.handle)), true, true);
        }
    }

private:
    // ---- classes

    bool isContainer(ob_class_hndl type) const {
        return names_.descendsFrom(type, "window") || names_.descendsFrom(type, "userobject") ||
               names_.descendsFrom(type, "tabcontrol");
    }
    // Null for a class that isn't among the types at hand. Such a class can be read and measured,
    // but nothing is written to it.
    const DeclaredType* declared(ob_class_hndl type) const {
        const auto found = std::ranges::find(types_, type, &DeclaredType::handle);
        return found == types_.end() ? nullptr : &*found;
    }
    // Stays within one group, because a bare handle means something only there: if the entry lies
    // in another group, its ancestor's handle can't be used with names_.group and the walk ends
    // with no_class.
    ob_class_hndl ancestorOf(ob_class_hndl type) const {
        OB_GROUP* group = names_.group;
        const ob_class_entry* entry = ob_get_class_entry(session_, &group, type);
        return entry && entry->definition && group == names_.group ? entry->definition->super : no_class;
    }
    // Goes by the system class at the root, so a class derived from a pushbutton is measured as a
    // pushbutton. A class without a name or a row in the table gets the large measure.
    const Measure& measureOf(ob_class_hndl type) const {
        OB_GROUP* group = names_.group;
        const ob_class_hndl systemClass = ob_get_ancestor_system_class(session_, &group, type);
        const char* name = ob_class_name(session_, {session_->typedef_group_id, systemClass});
        const auto found = std::ranges::find_if(
            measures, [&](const Measure& one) { return name && lowerCase(name) == one.systemClass; });
        return found == std::end(measures) ? large_measure : *found;
    }

    // ---- the values that a class has from its own text, or from its ancestors

    // What new objects of a class begin with, when that is known already.
    const OB_DATA_NODE* stored(ob_class_hndl type, const char* name, OB_GROUP** group) const {
        const uint16_t index = findField(session_, names_.group, type, name, nullptr).index;
        *group = names_.group;
        const ob_class_entry* entry = ob_get_class_entry(session_, group, type);
        // The index is checked against the size of the image before it is used, so a class without
        // an image or without that cell gives null.
        const bool hasImage = entry && entry->definition && entry->image && index < entry->definition->imageCount;
        return hasImage ? entry->image + index : nullptr;
    }
    template <class InText, class InImage>
    auto value(ob_class_hndl type, const char* name, InText inText, InImage inImage) const {
        // The nearest declared class with an initial value wins; a field without one leaves the
        // question to the ancestor. The first class that isn't declared ends the walk, and its
        // stored image answers for itself and what is above it. Both functions must return the
        // same type, and inImage must accept a null cell.
        for (; type != no_class; type = ancestorOf(type)) {
            const DeclaredType* one = declared(type);
            if (!one) break;
            const Variable* field = fieldIn(*one->type, name);
            if (field && field->initial) return inText(*field->initial);
        }
        OB_GROUP* group = nullptr;
        const OB_DATA_NODE* cell = type == no_class ? nullptr : stored(type, name, &group);
        return inImage(cell, group);
    }
    // 0 also when nothing is known or the text holds no constant. Where 0 and "not given" must be
    // told apart, has() is the one to ask.
    int32_t number(ob_class_hndl type, const char* name) const {
        return value(
            type, name, [](const Expression& text) { return numberIn(text).value_or(0); },
            [](const OB_DATA_NODE* cell, OB_GROUP*) { return cell ? int32_t{cell->integer} : 0; });
    }
    // Empty for null, for other types and for text that isn't a plain literal. sized takes that as
    // a text which comes later.
    std::string text(ob_class_hndl type, const char* name) const {
        return value(
            type, name,
            [](const Expression& expression) {
                auto* literal = std::get_if<TextLiteral>(&expression.what);
                return literal ? literal->value : std::string();
            },
            [&](const OB_DATA_NODE* cell, OB_GROUP* group) {
                if (!cell || cell->isNull() || cell->type != type_string || !cell->value) return std::string();
                return std::string(
                    static_cast<const char*>(ot_get_const_valptr(session_, const_cast<OB_DATA_NODE*>(cell), group)));
            });
    }
    // An item of an enumeration by its name, or by its number in an ancestor.
    bool isItem(ob_class_hndl type, const char* name, const char* item, int32_t number) const {
        // The text has the item's name, the image only its number, so callers must pass a name in
        // lower case and the number that belongs to it.
        return value(
            type, name,
            [&](const Expression& expression) {
                auto* used = std::get_if<Name>(&expression.what);
                return used && lowerCase(used->name) == item;
            },
            [&](const OB_DATA_NODE* cell, OB_GROUP*) { return cell && cell->integer == number; });
    }

    // ---- controls

    static Box inPixels(Box units) {
        return {FN_ConvertUnits(units.x, horizontal_units_to_pixels),
                FN_ConvertUnits(units.y, vertical_units_to_pixels),
                FN_ConvertUnits(units.width, horizontal_units_to_pixels),
                FN_ConvertUnits(units.height, vertical_units_to_pixels)};
    }
    // In pixels. Fields that nobody gave come out as 0, which sized and place read as missing.
    Box boxOf(ob_class_hndl type) const {
        return inPixels({number(type, "x"), number(type, "y"), number(type, "width"), number(type, "height")});
    }

    // All that a class has, those of its ancestors first.
    std::vector<ob_class_hndl> controlsOf(const DeclaredType& outer) const {
        // The order of this list matters: arrange fills rows in it, and numberTabStops counts in
        // it.
        std::vector<ob_class_hndl> controls;
        const ob_class_hndl ancestor = ancestorOf(outer.handle);
        // A declared ancestor is asked through the same method, so its controls include those of
        // its own ancestors. Otherwise they come from the listed fields of the class.
        if (const DeclaredType* above = declared(ancestor)) {
            controls = controlsOf(*above);
        } else {
            for (const OB_FIELD_INFO& field : classes::listFields(session_, names_.group, outer.handle, true)) {
                const char* name =
                    isClass(field.type) ? ob_class_name(session_, {names_.group->id, field.type}) : nullptr;
                // A control is a field that has the same name as its class, where that class is
                // nested in another. Other fields of a class type are plain variables.
                if (name && lowerCase(name) == lowerCase(field.name) &&
                    ob_get_nested_class(session_, names_.group, field.type) != no_class)
                    controls.push_back(field.type);
            }
        }
        // Nested types may be among the listed fields already; the search keeps them from being
        // placed twice.
        for (const DeclaredType& inner : types_)
            if (lowerCase(inner.type->within) == lowerCase(outer.type->name) &&
                std::ranges::find(controls, inner.handle) == controls.end())
                controls.push_back(inner.handle);
        std::erase_if(controls, [&](ob_class_hndl type) {
            return !names_.descendsFrom(type, "draggableobject");   // drawn shapes stand where they are wanted
        });
        return controls;
    }

    // Its size, where nobody has given one.
    Box sized(ob_class_hndl control, const Measure& measure) const {
        // Starts from what is given or inherited; the measure only fills a width or height that is
        // 0.
        Box box = boxOf(control);
        const DeclaredType* here = declared(control);
        int32_t width = measure.width, height = measure.height;
        if (measure.besideText != no_text) {
            const std::string shown = text(control, "text");
            const bool isLater = shown.empty();   // a script writes it
            // With no text yet, "x" is measured for the height of the font alone. Its width is
            // left out, so a pushbutton gets max(80, 0 + 24) = 80.
            const OB_ROOM room = ob_room_of_text(isLater ? "x" : shown.c_str(), text(control, "fontface").c_str(),
                                                 number(control, "fontheight"), number(control, "fontweight"));
            width = std::max(width, (isLater ? 0 : room.width) + measure.besideText);
            height = std::max(height, room.height);
            // A new text may be longer than the ancestor's.
            if (here && fieldIn(*here->type, "text") && !fieldIn(*here->type, "width"))
                box.width = std::max(box.width, width);
        }
        // A width of 0 counts as missing here, but if it stands in the type itself, give will
        // leave it there.
        if (!box.width) box.width = width;
        if (!box.height) box.height = height;
        return box;
    }

    void arrange(const DeclaredType& outer) {
        // Marked before the work begins, so each container is laid out once, however many ways
        // lead to it.
        if (!arranged_.insert(outer.handle).second) return;
        // The ancestor's controls must have their positions before this class is laid out. They
        // then count as given, keep their places, and the new ones follow below them.
        if (const DeclaredType* above = declared(ancestorOf(outer.handle))) arrange(*above);
        if (names_.descendsFrom(outer.handle, "tabcontrol")) return arrangePages(outer);
        // The current row begins at top, left is where its next control without an x goes, and
        // bottom is the lowest point so far. A bottom of 0 means that nothing has been placed yet.
        int32_t top = top_margin, bottom = 0, left = margin, right = 0;
        std::vector<Placed> all;
        Box own;   // around what an ancestor's size has no room for
        for (const ob_class_hndl control : controlsOf(outer)) {
            const DeclaredType* here = declared(control);
            // Its size follows from its content, so it must be finished before sized reads it.
            if (here && isContainer(control)) arrange(*here);
            const Measure& measure = measureOf(control);
            Box box = sized(control, measure);
            // Asked before place, which writes X and Y and would make both answers true.
            const bool hasX = has(control, "x"), hasY = has(control, "y");
            // Centres the first line in the row of 26: a label gets (26 - 16) / 2 = 5, a textfield
            // 2, a pushbutton 0. In a row at 12 their y are 17, 14 and 12, and their texts are
            // level.
            const int32_t inset = (row_height - measure.line) / 2;
            if (hasY) {
                // A given y chooses the row, with 2 pixels of tolerance: in a row at 48, a label
                // at y 52 belongs to it, since 52 - 5 = 47. A label at 60 moves the row to 55.
                if (std::abs(box.y - inset - top) > 2) top = box.y - inset, left = hasX ? box.x : left;
            } else if (!hasX || !bottom) {   // a new row
                // Reached without a y. A control without an x starts a new row; one with an x
                // stays in the row of the control before it, unless it is the first.
                if (bottom) top = bottom + between_rows;
                // Only the first control can get here with an x, and later rows then begin at that
                // x too.
                if (hasX) left = box.x;
            }
            if (!hasX) box.x = left;
            if (!hasY) box.y = top + inset;
            // The height of a dropdownlist includes its opened list, which covers what lies below,
            // so only the closed line takes up room.
            const int32_t shownHeight = names_.descendsFrom(control, "dropdownlist") ? measure.line : box.height;
            // A picturebox in a row at 12 stands at 14 and ends at 14 + 64 + 4 = 82, so the next
            // row begins at 88.
            const int32_t below = box.y + shownHeight + (shownHeight > row_height ? below_large : 0);
            bottom = std::max({bottom, top + row_height, below});
            right = std::max(right, box.right());
            if (needsRoom(outer, control, box)) own.reachTo(box.right(), below);
            if (here) place(*here->type, control, box, hasX, hasY);
            all.push_back({control, box});
        }
        // Needs the finished list, because a frame may come after the option buttons that lie in
        // it.
        numberTabStops(all);
        completeContainer(outer, {0, 0, right, bottom}, own);
    }

    struct Placed {
        ob_class_hndl control;
        Box box;
    };

    // Option buttons in a frame have one tab stop together: the frame, which gives the keys to the one that is chosen.
    ob_class_hndl tabStopFor(const Placed& one, const std::vector<Placed>& all) const {
        if (!names_.descendsFrom(one.control, "optionbutton")) return one.control;
        const Placed* nearest = nullptr;
        // Of several frames around the button's corner, the one that begins furthest right is
        // taken: with frames at x 16 and x 30 it is the inner one at 30.
        for (const Placed& each : all)
            if (names_.descendsFrom(each.control, "groupframe") && each.box.contains(one.box.x, one.box.y) &&
                (!nearest || each.box.x > nearest->box.x))
                nearest = &each;
        // A frame that can't be written and has no tab order of its own is no use as a stop, so
        // the button keeps its own.
        return nearest && (declared(nearest->control) || number(nearest->control, "taborder")) ? nearest->control
                                                                                               : one.control;
    }

    void numberTabStops(const std::vector<Placed>& all) const {
        int32_t last = 0;
        for (const Placed& one : all) {
            // Numbers already given raise the count for the controls after them, but not for those
            // before.
            last = std::max(last, number(one.control, "taborder"));
            if (!measureOf(one.control).isTabStop || has(one.control, "taborder")) continue;
            const ob_class_hndl stop = tabStopFor(one, all);
            const DeclaredType* const here = declared(stop);
            // The first option button numbers its frame; the next ones find the frame numbered and
            // are passed over. Classes that aren't declared are left as they are.
            if (!here || has(stop, "taborder")) continue;
            // Goes to the next multiple of ten: 0 gives 10, 25 gives 30, and 30 gives 40.
            last = last / 10 * 10 + 10;
            giveNumber(*here->type, "TabOrder", last);
        }
    }

    // The pages of a tab control lie behind each other, and have the size of the largest.
    void arrangePages(const DeclaredType& outer) {
        Box largest, own;
        for (const ob_class_hndl page : controlsOf(outer)) {
            const DeclaredType* here = declared(page);
            if (here) arrange(*here);
            const Box box = sized(page, measureOf(page));
            // Both positions are reported as given, so a page gets a size and looks but no X or Y.
            if (here) place(*here->type, page, box, true, true);
            // Only the sizes are compared; where a page says it stands has no influence.
            largest.reachTo(box.width, box.height);
            if (needsRoom(outer, page, box)) own.reachTo(box.width, box.height);
        }
        completeContainer(outer, largest, own);
    }

    // Whether a control is new here, or larger than the ancestor's that it changes.
    bool needsRoom(const DeclaredType& outer, ob_class_hndl control, const Box& box) const {
        const DeclaredType* here = declared(control);
        if (!here || lowerCase(here->type->within) != lowerCase(outer.type->name)) return false;
        // A type that names its ancestor is a new control. Without a name it changes one that the
        // outer class inherited, and only growth counts: a right edge that moves from 116 to 140
        // needs room.
        if (!here->type->ancestor.name.empty()) return true;
        const Box before = boxOf(ancestorOf(control));
        return box.right() > before.right() || box.bottom() > before.bottom();
    }

    // Given in the text, or by an ancestor that is no class of the system.
    bool has(ob_class_hndl type, const char* name) const {
        // Fields that place or completeContainer wrote into declared ancestors are found here too.
        for (; type != no_class; type = ancestorOf(type)) {
            const DeclaredType* one = declared(type);
            if (!one) break;
            if (fieldIn(*one->type, name)) return true;
        }
        // From here on each class is held together with its group, so the search can follow
        // parents into other groups, which ancestorOf doesn't do. It stops at the first class that
        // isn't of a group, so defaults of the system don't count as given.
        ob_group_class_id place = ob_classhndl_indirect(session_, {names_.group->id, type});
        for (; scopeOf(place.handle) == scope_group; place = ob_get_parent_class(session_, place)) {
            uint16_t fieldType = 0, index = 0;
            if (ob_type_field_search(session_, groupOf(session_, place.group), place.handle, name, &fieldType,
                                     &index) != no_symbol)
                return true;
        }
        return false;
    }

    void place(Type& type, ob_class_hndl control, const Box& box, bool hasX, bool hasY) {
        // Must be read before the first giveNumber, which would change what boxOf finds.
        const Box before = boxOf(control);
        if (!hasX) giveNumber(type, "X", FN_ConvertUnits(box.x, horizontal_pixels_to_units));
        if (!hasY) giveNumber(type, "Y", FN_ConvertUnits(box.y, vertical_pixels_to_units));
        const bool isOwnSize = !before.width && !before.height;
        // Compared in pixels, so that a size which is already right stays inherited and isn't
        // written again.
        if (box.width != before.width)
            giveNumber(type, "Width", FN_ConvertUnits(box.width, horizontal_pixels_to_units));
        if (box.height != before.height)
            giveNumber(type, "Height", FN_ConvertUnits(box.height, vertical_pixels_to_units));
        const bool isPicture = names_.descendsFrom(control, "picturebox") ||
                               (names_.descendsFrom(control, "picturepushbutton") && text(control, "text").empty());
        // Only where neither width nor height was known before; a size that somebody chose isn't
        // overruled by that of the picture.
        if (isOwnSize && isPicture && !has(control, "naturalsize"))
            give(type, "boolean", "NaturalSize", BooleanLiteral{true});
        for (const Looks& one : looks) {
            // A string_view compares the characters; two plain pointers would compare addresses.
            if (std::string_view(one.systemClass) != measureOf(control).systemClass) continue;
            if (has(control, lowerCase(one.field).c_str())) continue;
            if (*one.text)
                give(type, "string", one.field, TextLiteral{one.text});
            else if (one.number)
                give(type, "long", one.field, NumberLiteral{std::to_string(one.number)});
            else
                give(type, "boolean", one.field, BooleanLiteral{true});
        }
    }

    // ---- what holds them

    OB_ROOM roomFor(const DeclaredType& outer, Box content) const {
        const bool isWindow = names_.descendsFrom(outer.handle, "window");
        const bool isFrame = isWindow && (isItem(outer.handle, "windowtype", "windowframe", 4) ||
                                          isItem(outer.handle, "windowtype", "windowframewithhelp", 5));
        OB_ROOM room = {content.width + margin, content.height + top_margin};
        // Nothing inside, so there is nothing to measure: a frame window starts at 1000 by 700,
        // another window at 400 by 250.
        if (!content.width) room = isFrame ? OB_ROOM{1000, 700} : isWindow ? OB_ROOM{400, 250} : OB_ROOM{0, 0};
        if (names_.descendsFrom(outer.handle, "tabcontrol")) room = {content.width + 8, content.height + tab_row};
        // A window with one textfield ends at 16 + 150 = 166, needs 166 + 16 = 182, and is widened
        // to 250. This comes before ob_room_of_window, which gets the widened room.
        if (isWindow) room.width = std::max(room.width, least_window);   // for its title
        if (isWindow)
            room = ob_room_of_window(room, number(outer.handle, "titlebar"), number(outer.handle, "resizable"),
                                     !text(outer.handle, "menuname").empty());
        return room;
    }

    // The size that an ancestor has is kept, unless new controls need more.
    void completeContainer(const DeclaredType& outer, Box content, Box own) {
        Type& type = *outer.type;
        const bool isWindow = names_.descendsFrom(outer.handle, "window");
        // The first counts every control, the second only those that needsRoom picked out. Without
        // such controls needed is 0, can't exceed the size before, and the ancestor's size stays.
        const OB_ROOM all = roomFor(outer, content), needed = own.width ? roomFor(outer, own) : OB_ROOM{0, 0};
        // Width and height are decided apart, so one may be inherited while the other is worked
        // out from the content.
        const int32_t width = has(outer.handle, "width") ? needed.width : all.width,
                      height = has(outer.handle, "height") ? needed.height : all.height;
        const Box before = boxOf(outer.handle);
        if (!fieldIn(type, "width") && width > before.width)
            giveNumber(type, "Width", FN_ConvertUnits(width, horizontal_pixels_to_units));
        if (!fieldIn(type, "height") && height > before.height)
            giveNumber(type, "Height", FN_ConvertUnits(height, vertical_pixels_to_units));
        if (!isWindow || fieldIn(type, "centered") || isItem(outer.handle, "windowtype", "windowchild", 1)) return;
        // Placed means by this type's own text. Then Centered is only written, as false, to undo
        // an inherited true; otherwise it becomes true, unless it is already or an ancestor gives
        // an x or y.
        const bool isPlaced = fieldIn(type, "x") || fieldIn(type, "y"), isCentered = number(outer.handle, "centered");
        if (isPlaced ? isCentered : !isCentered && !has(outer.handle, "x") && !has(outer.handle, "y"))
            give(type, "boolean", "Centered", BooleanLiteral{!isPlaced});
    }

    static void completeMenu(Type& type) {
        // Looks only at the menu's own literal text, not at an ancestor's. A shortcut of 0 means
        // that the text names none, and nothing is written.
        const Variable* field = fieldIn(type, "text");
        auto* text = field && field->initial ? std::get_if<TextLiteral>(&field->initial->what) : nullptr;
        if (!text || fieldIn(type, "shortcut")) return;
        if (const int32_t shortcut = platform::shortcutNamed(text->value)) giveNumber(type, "Shortcut", shortcut);
    }

    GroupNames& names_;
    obThis* session_;
    // The list is const, but the types that its entries point to are not: they receive the new
    // fields.
    const std::vector<DeclaredType>& types_;
    std::set<ob_class_hndl> arranged_;
};

}   // namespace

// Returns nothing: the results are the fields added to the types behind the list.
void completeFields(GroupNames& names, const std::vector<DeclaredType>& types) {
    Arrangement(names, types).complete();
}

}   // namespace compiler
