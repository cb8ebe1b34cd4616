// Prototypes, and choosing among them by the arguments of a call.

#include "fixture.h"

#include "objmgr/classes/events.h"
#include "objmgr/classes/function_tables.h"

namespace {

class OverloadsTest : public ClassesTest {
protected:
    OverloadsTest() {
        baseClass = declare(base, "w_base", system, window);
        finish(base, baseClass);
        childClass = declare(child, "w_child", base, baseClass);
        finish(child, childClass);
    }

    struct Actual {
        uint16_t type;
        bool isReference = false, isArray = false;
        OB_GROUP* group = nullptr;
    };
    // The place of the chosen prototype in its class, or the failure.
    std::string call(OB_GROUP* group, ob_class_hndl type, const char* name, const std::vector<Actual>& actuals,
                     int32_t relation = relation_unchecked, int32_t isEvent = 0) {
        std::vector<OB_ACTUAL_ARG> list;
        for (const Actual& one : actuals)
            list.push_back({one.type, one.group ? one.group->id : no_group,
                            static_cast<uint16_t>((one.isArray ? actual_is_array : 0) |
                                                  (one.isReference ? actual_is_reference : 0)),
                            0, nullptr});
        uint16_t result = 0, prototype = no_symbol;
        int32_t kind = 0;
        const char* library = nullptr;
        ob_vtable_id row = ob_vtable_id::none;
        ob_type_proto_ref(session, &group, &type, name, isEvent, relation, list.data(),
                          static_cast<uint16_t>(list.size()), &result, &kind, &library, &prototype, &row, &status);
        return status ? "status " + std::to_string(status) : std::to_string(prototype);
    }
    // The same in a new class that has these functions.
    std::string choose(const std::vector<std::vector<Formal>>& functions, const std::vector<Actual>& actuals) {
        begin(base, baseClass);
        for (const std::vector<Formal>& formals : functions) function(base, baseClass, "f", formals);
        finish(base, baseClass);
        return call(base, baseClass, "F", actuals);
    }

    ob_class_hndl baseClass, childClass;
};

constexpr auto I = type_integer, L = type_long, D = type_double, S = type_string, C = type_character;

TEST_F(OverloadsTest, TakesTheNearestTypes) {
    const OB_PASS_MODE ref = pass_reference, list = pass_variable_list;
    const struct {
        std::vector<std::vector<Formal>> functions;
        std::vector<Actual> actuals;
        const char* expected;
    } cases[] = {
        {{{{L}}, {{I}}}, {{I}}, "1"},
        {{{{D}}, {{L}}}, {{I}}, "1"},
        {{{{L}, {D}}, {{D}, {L}}}, {{I}, {I}}, "0"},
        {{{{D}, {L}}, {{L}, {D}}}, {{I}, {I}}, "1"},
        {{{{S}}, {{C}}}, {{C}}, "1"},
        {{{{S}}}, {{C, false, true}}, "0"},
        {{{{S}}}, {{I}}, "status 3"},
        {{{{type_any}}, {{D}}}, {{I}}, "1"},
        {{{{type_any, pass_value, true}}}, {{I}}, "status 3"},
        {{{{I}}, {{S}}}, {{type_any}}, "status 10"},
        {{{{I, ref}}}, {{I, true}}, "0"},
        {{{{I, ref}}}, {{I}}, "status 5"},
        {{{{I, ref}}}, {{L, true}}, "status 7"},
        {{{{I}}}, {}, "status 2"},
        {{{{I}}}, {{I}, {I}}, "status 2"},
        {{{}}, {}, "0"},
        {{{{type_any, list}}}, {}, "0"},
        {{{{type_any, list}}, {}}, {}, "1"},
        {{{{D}, {type_any, list}}, {{I}}}, {{I}}, "1"},
        {{{{I}, {type_any, list}}, {{I}}}, {{I}, {S}, {S}}, "0"},
    };
    for (const auto& one : cases) EXPECT_EQ(choose(one.functions, one.actuals), one.expected) << &one - cases;
    EXPECT_EQ(call(base, baseClass, "g", {}), "status 1");
}

TEST_F(OverloadsTest, MatchesObjectsByTheirAncestors) {
    begin(base, baseClass);
    function(base, baseClass, "show", {{root}});
    function(base, baseClass, "show", {{baseClass}});
    function(base, baseClass, "fill", {{baseClass, pass_reference}});
    finish(base, baseClass);
    const Actual aChild = {childClass, false, false, child}, aWindow = {window, false, false, system};
    EXPECT_EQ(call(base, baseClass, "show", {aChild}), "1");
    EXPECT_EQ(call(base, baseClass, "show", {aWindow}), "0");
    EXPECT_EQ(call(base, baseClass, "show", {{structure, false, false, system}}), "0");
    EXPECT_EQ(call(base, baseClass, "fill", {{childClass, true, false, child}}), "2");
    EXPECT_EQ(call(base, baseClass, "fill", {{window, true, false, system}}), "status 9");
    EXPECT_EQ(call(base, baseClass, "fill", {{structure, true, false, system}}), "status 7");
}

TEST_F(OverloadsTest, InheritsAndOverridesAcrossGroups) {
    begin(base, baseClass);
    function(base, baseClass, "run", {{L}}, L);
    function(base, baseClass, "own", {}, type_void, access_private);
    function(base, baseClass, "kept", {}, type_void, access_protected);
    function(base, baseClass, "clash", {{L}}, L);
    finish(base, baseClass);
    begin(child, childClass);
    function(child, childClass, "more", {});
    function(child, childClass, "run", {{L}}, L);
    function(child, childClass, "run", {{S}}, L);
    function(child, childClass, "clash", {{L}}, S);
    finish(child, childClass);

    const ob_vtable_id row = ob_get_vtable_id_from_proto_id(session, {base->id, baseClass}, 0);
    EXPECT_EQ(ob_get_vtable_id_from_proto_id(session, {child->id, childClass}, 1), row)
        << "it overrides the ancestor's";
    EXPECT_EQ(call(child, childClass, "run", {{L}}), "1");
    EXPECT_EQ(call(child, childClass, "run", {{S}}), "2");
    EXPECT_EQ(call(base, baseClass, "run", {{L}}), "0");
    EXPECT_EQ(call(child, childClass, "clash", {{L}}), "status 8") << "an ancestor's has another result";

    EXPECT_EQ(call(child, childClass, "kept", {}, relation_same), "2");
    EXPECT_EQ(call(child, childClass, "own", {}, relation_same), "status 4");
    EXPECT_EQ(call(base, baseClass, "own", {}, relation_same), "1");
    EXPECT_EQ(call(base, baseClass, "kept", {}, relation_other), "status 4");
}

TEST_F(OverloadsTest, KnowsDeclarationsByNameAndTypes) {
    begin(base, baseClass);
    const uint16_t first = function(base, baseClass, "f", {{I}}, L);
    EXPECT_EQ(function(base, baseClass, "F", {{I, pass_reference}}, S), first);
    EXPECT_EQ(status, proto_known);
    const uint16_t event = function(base, baseClass, "open", {{I}}, L, access_public, true);
    EXPECT_EQ(function(base, baseClass, "open", {}, L, access_public, true), event) << "events have one declaration";
    for (int i = 0; i < 12; ++i)
        EXPECT_EQ(function(base, baseClass, ("g" + std::to_string(i)).c_str(), {{I}}), event + 1 + i);
    finish(base, baseClass);

    OB_GROUP* group = base;
    const ob_class_entry* entry = ob_get_class_entry(session, &group, baseClass);
    EXPECT_EQ(entry->definition->functionCount, 13);
    EXPECT_EQ(entry->definition->eventCount, 1);
    EXPECT_STREQ(base->types->classTexts->textAt(entry->protoRecords[event].name), "+open");
    EXPECT_STREQ(base->types->classTexts->textAt(entry->protoRecords[2].name), "g0") << "the list has grown since";

    // One of them goes, the others move up and keep what they are.
    ASSERT_EQ(ob_type_proto_delete(session, base, baseClass, first), 1);
    EXPECT_EQ(call(base, baseClass, "f", {{I}}), "status 1");
    EXPECT_EQ(call(base, baseClass, "g11", {{I}}), "12");
}

TEST_F(OverloadsTest, FindsEachOfManyAmongThoseOfTheAncestorsAndOtherNames) {
    constexpr uint16_t many = 50;
    const std::vector<Actual> actuals(many, {L});
    const auto declareMany = [&](OB_GROUP* group, ob_class_hndl type, uint16_t first) {
        begin(group, type);
        for (uint16_t i = first; i < many; i += 2) {
            function(group, type, i % 4 ? "f" : "F", std::vector<Formal>(i, {L}));
            function(group, type, ("g" + std::to_string(i)).c_str(), {});
        }
        finish(group, type);
    };
    declareMany(base, baseClass, 0);
    declareMany(child, childClass, 1);
    for (uint16_t i = 0; i < many; ++i) {
        const std::vector<Actual> some(actuals.begin(), actuals.begin() + i);
        EXPECT_EQ(call(child, childClass, "f", some), std::to_string(i / 2 * 2)) << i;
        EXPECT_EQ(call(child, childClass, ("G" + std::to_string(i)).c_str(), {}), std::to_string(i / 2 * 2 + 1)) << i;
    }
    EXPECT_EQ(call(child, childClass, "g50", {}), "status 1");
    EXPECT_EQ(call(child, childClass, "f", {}, relation_unchecked, 1), "status 1") << "it is no event";
}

TEST_F(OverloadsTest, WritesSignatures) {
    begin(base, baseClass);
    const OB_ARRAY_DEF bounded = {0x4001, 0};
    struct {
        OB_ARRAY_DEF definition;
        OB_ARRAY_DIM bounds;
    } five = {bounded, {1, 5}}, fromZero = {bounded, {0, 5}};
    auto store = [this](const void* definition) {
        return ob_add_const_data(session, base->types->classTexts, definition, constant_array_definition, 1, 12);
    };
    OB_PROTO_ARG list[] = {{no_position, no_position, I, pass_reference << 1},
                           {no_position, store(&five), S, 1},
                           {no_position, store(&fromZero), baseClass, 1 | pass_readonly << 1},
                           {no_position, no_position, type_any, pass_variable_list << 1}};
    uint16_t index = ob_type_proto_decl(session, base, baseClass, "f", 0, L, no_symbol, list, 4, routine_script,
                                        nullptr, nullptr, 0, 0, 0, 0, 0, 0xFFFF, 0, nullptr, 0, &status);
    const uint16_t plain = function(base, baseClass, "g", {});
    finish(base, baseClass);
    OB_GROUP* group = base;
    const ob_class_entry* entry = ob_get_class_entry(session, &group, baseClass);
    auto signature = [&](uint16_t i) { return base->types->argumentTexts->textAt(entry->protoRecords[i].signature); };
    EXPECT_STREQ(signature(index), "LRIS[5]XCw_base.[0TO5]V");
    EXPECT_STREQ(signature(plain), "Q");
}

TEST_F(OverloadsTest, SeesStoredPrototypesThatPointOutside) {
    begin(base, baseClass);
    function(base, baseClass, "f", {{I}, {S, pass_value, true}});
    finish(base, baseClass);
    OB_GROUP* group = base;
    const ob_class_entry* entry = ob_get_class_entry(session, &group, baseClass);
    ob_proto& prototype = entry->protoRecords[0];
    const ob_proto sound = prototype;
    EXPECT_TRUE(arePrototypesSound(*base->types, *entry));
    for (uint32_t ob_proto::*position : {&ob_proto::name, &ob_proto::signature, &ob_proto::arg_descs}) {
        prototype = sound;
        prototype.*position = 0x7FFFFFFF;
        EXPECT_FALSE(arePrototypesSound(*base->types, *entry));
    }
    prototype = sound;
    prototype.flags |= 0xFF;   // more arguments than there are
    EXPECT_FALSE(arePrototypesSound(*base->types, *entry));
    prototype = sound;
}

TEST_F(OverloadsTest, CopiesPrototypesIntoOtherGroups) {
    begin(base, baseClass);
    const uint16_t source = function(base, baseClass, "take", {{baseClass}, {S, pass_reference, true}}, baseClass);
    finish(base, baseClass);
    const ob_class_hndl stranger = declare(child, "w_other", system, window);
    const uint16_t copy = ob_type_proto_clone(session, base, baseClass, source, child, stranger, &status);
    ASSERT_NE(copy, no_symbol);
    EXPECT_EQ(call(child, stranger, "take", {{childClass, false, false, child}, {S, true, true}}),
              std::to_string(copy));
    EXPECT_EQ(ob_type_proto_clone(session, base, baseClass, source, child, stranger, &status), no_symbol);
    EXPECT_EQ(status, proto_known);
}

TEST_F(OverloadsTest, FindsEventsByNameInTheNearestClass) {
    const ob_vtable_id added = ob_new_event(session, {base->id, baseClass}, "ue_Done", nullptr, "long", 0, nullptr,
                                            nullptr, nullptr, nullptr, 0);
    ASSERT_NE(added, ob_vtable_id::none);
    ob_vtable_id row = ob_vtable_id::none;
    EXPECT_EQ(ob_get_event_token_id(session, {child->id, childClass}, "UE_DONE", &row), no_event_token);
    EXPECT_EQ(row, added);
    ob_group_class_id type = {child->id, childClass};
    EXPECT_EQ(ob_find_first_event(session, &type, "+ue_done"), added);
    EXPECT_EQ(type, (ob_group_class_id{base->id, baseClass}));
    EXPECT_TRUE(ob_has_events(session, type));

    // A descendant that declares it too has it in the same row, also while neither has a script.
    EXPECT_EQ(ob_new_event(session, {child->id, childClass}, "ue_done", nullptr, "long", 0, nullptr, nullptr, nullptr,
                           nullptr, 0),
              added);
}

}   // namespace
