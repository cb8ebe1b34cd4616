// The attributes of a control, each with an entry that reads it and one that writes it.
//
// While the control is open, its editor has their values. The object's fields follow, so that a script reads there what holds.

#include <type_traits>
#include "controls/choices/colors.h"
#include "entries/entries.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/upper_layers.h"
#include "platform/near.h"

using namespace richtext;
using namespace sysfunc;

namespace {

enum Field : uint32_t {   // of the object
    field_pointer = 11,
    field_back_color = 14,
    field_input_color = 21,
    field_undo_depth = 29,
    field_margin = 30,
};

template <class Value>
int32_t setFlag(obThis* session, const Held& editor, Arguments& call, Value Settings::*member, uint32_t field) {
    const int32_t value = call.item();
    if (call.anyNull()) return 1;
    editor->settings.*member = value != 0;
    ob_set_int_field(session, calledObject(session), field, value != 0);
    editor->settingsChanged();
    return 1;
}

int32_t setMeasure(obThis* session, const Held& editor, Arguments& call, int32_t Settings::*member, uint32_t field) {
    const int32_t value = call.number();
    if (call.anyNull()) return 1;
    editor->settings.*member = value;
    ob_set_long_field(session, calledObject(session), field, value);
    editor->settingsChanged();
    return 1;
}

int32_t setColor(obThis* session, const Held& editor, Arguments& call, COLORREF Settings::*member, uint32_t field) {
    const int32_t value = call.number();
    if (call.anyNull()) return 1;
    editor->settings.*member = FN_ResGetColor(static_cast<uint32_t>(value));
    ob_set_long_field(session, calledObject(session), field, value);
    editor->settingsChanged();
    return 1;
}

// The object keeps the colour's number, which may be one of the system's.
int32_t giveColor(obThis* session, uint32_t field) {
    return giveLong(session, ob_get_long_field(session, calledObject(session), field));
}

}   // namespace

#define FLAG(name, member, field)                                        \
    EDITOR_FUNCTION(rtc_attr##name##Get, type_boolean) {                 \
        return giveBoolean(session, editor->settings.member);            \
    }                                                                    \
    EDITOR_FUNCTION(rtc_attr##name##Set, type_boolean) {                 \
        return setFlag(session, editor, call, &Settings::member, field); \
    }

FLAG(HScrollBar, hasHorizontalBar, 12)
FLAG(VScrollBar, hasVerticalBar, 13)
FLAG(WordWrap, wrapsWords, 16)
FLAG(PictureFrame, framesPictures, 17)
FLAG(ReturnsVisible, showsReturns, 18)
FLAG(SpacesVisible, showsSpaces, 19)
FLAG(TabsVisible, showsTabs, 20)
FLAG(InputFieldsVisible, showsFields, 22)
FLAG(InputFieldNamesVisible, showsFieldNames, 23)
FLAG(RulerBar, hasRuler, 24)
FLAG(TabBar, hasTabBar, 25)
FLAG(ToolBar, hasToolBar, 26)
FLAG(HeaderFooter, hasHeaderAndFooter, 27)
FLAG(PopMenu, hasMenu, 28)
FLAG(DisplayOnly, isDisplayOnly, 35)
#undef FLAG

#define MEASURE(name, member, field)                                        \
    EDITOR_FUNCTION(rtc_attr##name##Get, type_long) {                       \
        return giveLong(session, editor->settings.member);                  \
    }                                                                       \
    EDITOR_FUNCTION(rtc_attr##name##Set, type_long) {                       \
        return setMeasure(session, editor, call, &Settings::member, field); \
    }

MEASURE(MarginLeft, marginLeft, field_margin)
MEASURE(MarginTop, marginTop, field_margin + 1)
MEASURE(MarginRight, marginRight, field_margin + 2)
MEASURE(MarginBottom, marginBottom, field_margin + 3)
#undef MEASURE

EDITOR_FUNCTION(rtc_attrUndoDepthGet, type_integer) {
    return giveInteger(session, editor->settings.undoDepth);
}
EDITOR_FUNCTION(rtc_attrUndoDepthSet, type_integer) {
    const int32_t value = call.shortNumber();
    if (call.anyNull()) return 1;
    editor->settings.undoDepth = value;
    ob_set_int_field(session, calledObject(session), field_undo_depth, value);
    editor->settingsChanged();
    return 1;
}

EDITOR_FUNCTION(rtc_attrBackColorGet, type_long) {
    return giveColor(session, field_back_color);
}
EDITOR_FUNCTION(rtc_attrBackColorSet, type_long) {
    return setColor(session, editor, call, &Settings::ground, field_back_color);
}
EDITOR_FUNCTION(rtc_attrInputFieldBackColorGet, type_long) {
    return giveColor(session, field_input_color);
}
EDITOR_FUNCTION(rtc_attrInputFieldBackColorSet, type_long) {
    return setColor(session, editor, call, &Settings::fieldGround, field_input_color);
}

EDITOR_FUNCTION(rtc_attrModifiedGet, type_boolean) {
    return giveBoolean(session, editor->isModified());
}
EDITOR_FUNCTION(rtc_attrModifiedSet, type_boolean) {
    const int32_t value = call.item();
    if (!call.anyNull()) editor->setModified(value != 0);
    return 1;
}

EDITOR_FUNCTION(rtc_attrDocumentNameGet, type_string) {
    return giveText(session, editor->name());
}
EDITOR_FUNCTION(rtc_attrDocumentNameSet, type_string) {
    const std::string_view name = call.text();
    if (!call.anyNull()) editor->settings.documentName = name;
    return 1;
}

// The pointer over the control is the window layer's matter, which looks at the field.
EDITOR_FUNCTION(rtc_attrPointerGet, type_string) {
    return giveText(session, editor->settings.pointer);
}
EDITOR_FUNCTION(rtc_attrPointerSet, type_string) {
    const std::string_view name = call.text();
    if (call.anyNull()) return 1;
    editor->settings.pointer = name;
    ob_obinst* object = calledObject(session);
    char* copy = newText(session, name.size());
    name.copy(copy, name.size());
    ob_set_ptr_field(session, object, field_pointer, copy);
    FN_FieldUpdate(session, object, field_pointer, 0);
    return 1;
}
