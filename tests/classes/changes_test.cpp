// Changing what is declared: classes that get another name or go, and the events of a class.

#include "fixture.h"

#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/events.h"
#include "objmgr/classes/system_events.h"

namespace {

// Starts each test with a window class w_base in the base group and a class cb_ok nested in it.
// Tests that change w_base's declarations later open it again with begin and close it with finish.
class ChangesTest : public ClassesTest {
protected:
    ChangesTest() {
        baseClass = declare(base, "w_base", system, window);
        button = declare(base, "cb_ok", system, root, baseClass);
        // The nested class is finished before the one around it.
        finish(base, button);
        finish(base, baseClass);
    }

    // Gives no_symbol when the class has no such field; the field's type and index aren't needed
    // here.
    uint16_t fieldOf(OB_GROUP* group, ob_class_hndl type, const char* name) {
        uint16_t fieldType = 0, index = 0;
        return ob_type_field_search(session, group, type, name, &fieldType, &index);
    }
    // Declares an event without arguments that returns a long. A null systemEvent makes one bound
    // to no system event, an unknown name makes none and gives ob_vtable_id::none.
    ob_vtable_id newEvent(const char* name, const char* systemEvent) {
        return ob_new_event(session, {base->id, baseClass}, name, systemEvent, "long", 0, nullptr, nullptr, nullptr,
                            nullptr, 0);
    }
    // Searches by row, which stays the same when an event is renamed. The entry is fetched anew
    // each time, because a change to the class can replace its tables; a prototype kept from
    // before a change must not be used after it.
    const ob_proto* prototypeIn(ob_vtable_id row) {
        OB_GROUP* group = base;
        const ob_class_entry* entry = ob_get_class_entry(session, &group, baseClass);
        for (uint16_t i = 0; i < entry->definition->prototypeCount; ++i)
            if (entry->protoRecords[i].vtable_id == row) return entry->protoRecords + i;
        return nullptr;
    }

    ob_class_hndl baseClass, button;
};

// A nested class is also a field of the class around it, so renaming or deleting it must change
// both. The new name is given as "CB_Close" but stored and found in lower case.
TEST_F(ChangesTest, RenamesANestedClassWithItsField) {
    EXPECT_EQ(ob_class_rename(session, {base->id, button}, "CB_Close"), 1);
    EXPECT_EQ(ob_class_reference(session, base->id, "cb_close").handle, button);
    EXPECT_EQ(ob_class_reference(session, base->id, "cb_ok").handle, no_class);
    EXPECT_STREQ(ob_class_name(session, {base->id, button}), "cb_close");
    EXPECT_EQ(fieldOf(base, baseClass, "cb_ok"), no_symbol);
    EXPECT_NE(fieldOf(base, baseClass, "cb_close"), no_symbol);
    // A handle that belongs to no class is refused with 0.
    EXPECT_EQ(ob_class_rename(session, {base->id, 0x8000 | 99}, "cb_other"), 0);

    ob_class_delete(session, {base->id, button});
    EXPECT_EQ(fieldOf(base, baseClass, "cb_close"), no_symbol);
    EXPECT_EQ(ob_class_reference(session, base->id, "cb_close").handle, no_class);
    EXPECT_EQ(ob_class_name(session, {base->id, button}), nullptr);
}

// The st_inner declared in w_child hides the one that w_child inherits from w_base. Renaming it
// frees the name, and a lookup in the child group must then find the ancestor's type again.
TEST_F(ChangesTest, BringsTheAncestorsTypeThatARenamedClassHid) {
    const ob_class_hndl inner = declare(base, "st_inner", system, root, button);
    const ob_class_hndl childClass = declare(child, "w_child", base, baseClass);
    const ob_class_hndl own = declare(child, "st_inner", system, root, childClass);

    ASSERT_EQ(ob_class_rename(session, {child->id, own}, "st_mine"), 1);
    EXPECT_EQ(ob_type_reference(session, child, "st_mine"), own);
    // A class entry in the child group, not the ancestor's own handle. Its parent is the st_inner
    // of the base group, and it lies within w_child although the original lies within cb_ok. It
    // counts as inherited, unlike the renamed class, which was declared in the child.
    const ob_class_hndl inherited = ob_type_reference(session, child, "st_inner");
    ASSERT_NE(inherited, no_class);
    EXPECT_EQ(ob_get_parent_class(session, {child->id, inherited}), (ob_group_class_id{base->id, inner}));
    EXPECT_EQ(ob_get_within_class(session, {child->id, inherited}).handle, childClass);
    EXPECT_TRUE(ob_is_class_inherited(session, {child->id, inherited}));
    EXPECT_FALSE(ob_is_class_inherited(session, {child->id, own}));
}

TEST_F(ChangesTest, BindsEventsToSystemEvents) {
    // The first two names in sorted order, whatever they are; the test needs two different valid
    // system events and compares their tokens.
    const char* dragged = FN_SysEvtNameSorted(0);
    const char* dropped = FN_SysEvtNameSorted(1);
    const auto token = [](const char* name) { return static_cast<uint16_t>(FN_SysEvtSrch(name)); };
    const ob_group_class_id type = {base->id, baseClass};
    EXPECT_EQ(newEvent("ue_wrong", "kzm_nonsense"), ob_vtable_id::none);
    const ob_vtable_id event = newEvent("UE_Moved", dragged);
    ASSERT_NE(event, ob_vtable_id::none);
    ob_vtable_id row = ob_vtable_id::none;
    // Events are found with or without the leading "+", and in lower case although declared as
    // "UE_Moved".
    EXPECT_EQ(ob_get_event_token_id(session, type, "+ue_moved", &row), token(dragged));
    EXPECT_EQ(row, event);

    // Both an unknown system event and an unknown event of the class are refused with 0.
    EXPECT_EQ(ob_modify_event(session, type, "ue_moved", "kzm_nonsense"), 0);
    EXPECT_EQ(ob_modify_event(session, type, "ue_unknown", dropped), 0);
    EXPECT_EQ(ob_modify_event(session, type, "Ue_Moved", dropped), 1);
    EXPECT_EQ(ob_get_event_token_id(session, type, "ue_moved", &row), token(dropped));
    // A miss also resets row, which still held the event from the lookup before, so a caller can't
    // go on with an old row.
    EXPECT_EQ(ob_get_event_token_id(session, type, "ue_unknown", &row), no_event_token);
    EXPECT_EQ(row, ob_vtable_id::none);

    EXPECT_EQ(ob_delete_event(session, type, "ue_unknown"), 0);
    EXPECT_EQ(ob_delete_event(session, type, "+UE_MOVED"), 1);
    EXPECT_EQ(ob_get_event_token_id(session, type, "ue_moved", &row), no_event_token);
}

TEST_F(ChangesTest, ReplacesAllThatIsDeclaredAboutAnEvent) {
    const ob_group_class_id type = {base->id, baseClass};
    // The second event isn't touched by the update; it is there to show that its row stays as it
    // was.
    const ob_vtable_id first = newEvent("ue_first", FN_SysEvtNameSorted(0)), second = newEvent("ue_second", nullptr);
    // These lists run in parallel, one place for each argument: a string by value called as_Name,
    // and an array of long by reference called al_Values.
    const int32_t modes[] = {pass_value, pass_reference}, arrays[] = {0, 1};
    const char *types[] = {"string", "long"}, *names[] = {"as_Name", "al_Values"}, *throws[] = {"cb_ok"};
    // The bad type comes second, so the update fails after its first argument has been accepted
    // and must still leave the event as it was.
    const char* unknown[] = {"string", "no_such_type"};
    // Row and argument types vary; name, return type, modes and the thrown class stay the same, so
    // the refused calls differ from the good one in one thing each.
    const auto update = [&](ob_vtable_id row, const char* const* typeNames) {
        return ob_update_event(session, type, row, "UE_Changed", nullptr, "integer", 2, modes, typeNames, names, arrays,
                               1, 1, throws);
    };
    EXPECT_EQ(update(first, unknown), 0);
    EXPECT_EQ(update(static_cast<ob_vtable_id>(99), types), 0);
    EXPECT_STREQ(base->types->classTexts->textAt(prototypeIn(first)->name), "+ue_first") << "a failure changes nothing";
    ASSERT_EQ(update(first, types), 1);

    // Fetched after the update, as the earlier prototype may have gone with the old tables.
    const ob_proto& event = *prototypeIn(first);
    EXPECT_STREQ(base->types->classTexts->textAt(event.name), "+ue_changed");
    // The event was bound to a system event before; passing null for it in the update takes that
    // binding away.
    EXPECT_EQ(event.token_id, no_event_token);
    EXPECT_EQ(event.return_type, type_integer);
    EXPECT_EQ(event.throwsCount(), 1);
    EXPECT_TRUE(event.isEvent() && event.attrs & proto_external && event.attrs & proto_local);
    ASSERT_EQ(event.argumentCount(), 2);
    const auto* arguments = base->types->argumentTexts->at<OB_PROTO_ARG>(event.arg_descs);
    EXPECT_STREQ(base->types->classTexts->textAt(arguments[0].name), "as_name");
    EXPECT_EQ(arguments[1].type, type_long);
    EXPECT_EQ(arguments[1].passMode(), pass_reference);
    EXPECT_TRUE(arguments[1].isArray());

    ob_vtable_id row = ob_vtable_id::none;
    EXPECT_EQ(ob_get_event_token_id(session, type, "ue_first", &row), no_event_token);
    EXPECT_EQ(row, ob_vtable_id::none);
    // The new name leads to the same row as before the update, so the row can go on identifying
    // the event, while the old name finds nothing.
    ob_get_event_token_id(session, type, "ue_changed", &row);
    EXPECT_EQ(row, first);
    ob_get_event_token_id(session, type, "ue_second", &row);
    EXPECT_EQ(row, second);
}

// Goes from a system event's token back to the row of the event bound to it, the reverse of
// ob_get_event_token_id.
TEST_F(ChangesTest, FindsTheEventOfAMessage) {
    const ob_group_class_id type = {base->id, baseClass};
    begin(base, baseClass);
    function(base, baseClass, "ue_low", {}, type_long, access_public, true);
    function(base, baseClass, "ue_high", {}, type_long, access_public, true);
    finish(base, baseClass);
    // The events have no system event yet, and token 0 must not match them.
    EXPECT_EQ(ob_get_event_id_from_token(session, type, 0), ob_vtable_id::none);
    const char *low = FN_SysEvtName(40), *high = FN_SysEvtName(42);
    // Bound in the opposite order to their declaration, the higher token first, so the search
    // can't rely on events being declared in the order of their tokens.
    ASSERT_EQ(ob_modify_event(session, type, "ue_high", high), 1);
    ASSERT_EQ(ob_modify_event(session, type, "ue_low", low), 1);
    newEvent("ue_other", nullptr);   // makes the class's tables anew
    ob_vtable_id row = ob_vtable_id::none;
    for (const char* name : {"ue_low", "ue_high"}) {
        const uint16_t token = ob_get_event_token_id(session, type, name, &row);
        EXPECT_EQ(ob_get_event_id_from_token(session, type, token), row) << name;
    }
    // Tokens just below, between and just above the two bound ones, and the largest possible. A
    // search that stops at the nearest token instead of an equal one would fail here.
    for (uint16_t token : {39, 41, 43, 0xFFFF})
        EXPECT_EQ(ob_get_event_id_from_token(session, type, token), ob_vtable_id::none) << token;
}

// Outside code calls the external events of a group through a class of their own.
TEST_F(ChangesTest, CopiesExternalEventsIntoTheirOwnClass) {
    const ob_class_hndl outside = declare(base, "w_base_events", system, root);
    begin(base, baseClass);
    function(base, baseClass, "plain", {}, type_long);
    const std::vector<OB_PROTO_ARG> list = arguments({{type_long}, {type_string, pass_reference}});
    // Of the three events ue_inner alone isn't declared external, so it must be missing from the
    // copies. It stands in the middle to leave a gap in the order.
    for (const char* name : {"ue_sold", "ue_inner", "ue_bought"})
        ob_type_proto_decl(session, base, baseClass, name, 1, type_integer, no_symbol, list.data(), 2, routine_script,
                           nullptr, nullptr, 0, 2, access_public, 0, 1, 0xFFFF, name != std::string("ue_inner"),
                           nullptr, 0, &status);
    // Declaring that class leaves the list alone.
    ob_declare_external_event_type(session, base, no_class, no_class, &status);
    // Names the class that receives the copies. This is done once: the second compilation below
    // doesn't repeat it and still brings the copies up to date.
    ob_declare_external_event_type(session, base, outside, no_class, &status);
    EXPECT_EQ(status, 0);
    finish(base, baseClass);

    OB_GROUP* group = base;
    // One function and three events; the class for outside code gets two of them.
    EXPECT_EQ(ob_get_class_entry(session, &group, baseClass)->definition->prototypeCount, 4);
    const ob_class_entry* entry = ob_get_class_entry(session, &group, outside);
    ASSERT_EQ(entry->definition->prototypeCount, 2);
    EXPECT_EQ(entry->definition->eventCount, 2);
    EXPECT_EQ(entry->definition->hasEvents, 2);
    EXPECT_EQ(entry->definition->currentFunction, no_symbol);
    const char* names[] = {"+ue_sold", "+ue_bought"};
    for (uint16_t i = 0; i < 2; ++i) {
        const ob_proto& copy = entry->protoRecords[i];
        EXPECT_STREQ(base->types->classTexts->textAt(copy.name), names[i]);
        EXPECT_STREQ(ob_get_rout_symbol_name(session, const_cast<ob_class_entry*>(entry), copy.module_id), names[i]);
        // Numbered by place among the external events, not among the prototypes: ue_bought is the
        // fourth prototype of w_base but has target 1.
        EXPECT_EQ(entry->modules.at(copy.module_id)->target(), i);
        // A copy has no script of its own, and the next check shows that it isn't marked external
        // itself.
        EXPECT_EQ(copy.routine_id, ob_routine_id::none);
        EXPECT_FALSE(copy.attrs & proto_external);
        EXPECT_EQ(copy.argumentCount(), 2);
        ob_vtable_id row = ob_vtable_id::none;
        // The copies also take part in the lookup by name, each under a row of its own class.
        ob_get_event_token_id(session, {base->id, outside}, names[i], &row);
        EXPECT_EQ(row, copy.vtable_id);
        EXPECT_NE(row, ob_vtable_id::none);
    }

    // Compiled once more, with one event less.
    begin(base, baseClass);
    // Declares ue_bought alone, so ue_sold has to go from the copies too.
    ob_type_proto_decl(session, base, baseClass, "ue_bought", 1, type_integer, no_symbol, list.data(), 2,
                       routine_script, nullptr, nullptr, 0, 2, access_public, 0, 1, 0xFFFF, 1, nullptr, 0, &status);
    finish(base, baseClass);
    // Fetched again, since compiling the class has made new tables and the old pointer may no
    // longer hold.
    entry = ob_get_class_entry(session, &group, outside);
    ASSERT_EQ(entry->definition->prototypeCount, 1);
    EXPECT_STREQ(base->types->classTexts->textAt(entry->protoRecords[0].name), "+ue_bought");
    // The target of ue_bought has moved from 1 to 0: targets are numbered afresh at each
    // compilation and mustn't be kept across one.
    EXPECT_EQ(entry->modules.at(entry->protoRecords[0].module_id)->target(), 0);
    ob_vtable_id row = ob_vtable_id::none;
    ob_get_event_token_id(session, {base->id, outside}, "ue_sold", &row);
    EXPECT_EQ(row, ob_vtable_id::none);
}

}   // namespace
