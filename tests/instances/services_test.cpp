// The system functions of timing objects and services, called as a script calls them.

#include <gtest/gtest.h>

#include <cstring>
#include <deque>

#include "../session_fixture.h"
#include "engine/calls/call_stack.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/fields.h"
#include "objmgr/classes/prototypes.h"
#include "objmgr/groups/object_names.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/values/arguments.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "objmgr/values/value_data.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "platform/thread.h"
#include "sessions/context_services.h"
#include "sessions/timers.h"
#include "toolkit/message.h"

namespace {

// Both are globals because onTimer gets only the session. ticks counts the runs of the timer
// event, and stopAt is the run that stops the timer. The fixture sets both back to 0 for each
// test.
int ticks = 0;
int stopAt = 0;

int32_t nothing(obThis*, int32_t) {
    return 1;
}
// Counts before it compares, so the first run is 1 and a stopAt of 0 never matches. With stopAt 3
// the third run stops the timer from inside its own event.
int32_t onTimer(obThis* session, int32_t) {
    if (++ticks == stopAt) timer_Stop(session, 0);
    return 1;
}

// Gives each test a class with the events and fields that the timing functions work on, and one
// object of it. Tests reach the fields by index, so their order is part of the fixture: 0 is
// "first", 1 "running", 2 "interval".
class ServicesTest : public ForBothKinds {
protected:
    ServicesTest() {
        testing_platform::setClock(2026, 12, 23);
        ticks = stopAt = 0;
        group_ = groupOf(session, ob_group_declare(session, library_.c_str(), "main", kind_user_object));
        int32_t notStored;
        type_ = ob_type_declare(session, group_, "service", scope_group, slot_class, no_class, no_class, 0, &notStored);
        constexpr int timer_event = 24;
        // The bound is inclusive: rows 0 to 24 make 25 prototypes, and the timer event is the last
        // one.
        for (int row = 0; row <= timer_event; ++row) {
            const std::string name = "+event" + std::to_string(row);
            int32_t status;
            ob_type_proto_add(session, group_, type_, name.c_str(), 1, type_void, no_symbol, nullptr, 0,
                              routine_system_dll, "rari80.dll", "x", 0, 0, access_public, 0, 0, 0xFFFF, 0, nullptr, 0,
                              &status);
        }
        OB_GROUP* owner = group_;
        ob_class_entry* entry = ob_get_class_entry(session, &owner, type_);
        // Points the prototypes straight at functions of this test, whatever library and routine
        // they were declared with. Only the row of the timer event counts ticks.
        for (int i = 0; i <= timer_event; ++i) entry->protos[i].address = i == timer_event ? onTimer : nothing;
        field("first", type_long, long_flags);
        field("running", type_boolean, short_flags);
        field("interval", type_double, pointer_flags);
        object = ob_create_obinst(session, {group_->id, type_});
        // The assignment inside the argument fills the variable before its address is handed over
        // as a reference to the object.
        ob_insert_local_inst_ref_dbg(session, object, &(variable = object), "", 0);
    }

    // Builds the instance image anew after each field, so a field that doesn't fit shows up at its
    // own declaration. All fields must be in before the object is created.
    void field(const char* name, uint16_t type, uint16_t flags) {
        int32_t initialised, refused;
        ob_type_field_decl(session, group_, type_, name, flags, 0, type, nullptr, &initialised, &refused);
        EXPECT_EQ(ob_build_instance_image(session, group_, type_), 0);
    }

    // The integer that the function returns.
    int call(OB_NATIVE_FUNC function, std::vector<OB_DATA_NODE> arguments = {}) {
        // The frame makes the object the one that the function is called on. It lives until the
        // result has been read, as locals are destroyed only after the return expression.
        CallFrame frame(session, object);
        ot_set_arglist(session, arguments.data(), nullptr);
        // The 1 is what the native function itself returns. What the script would see is in the
        // return cell, and tests compare that.
        EXPECT_EQ(function(session, static_cast<int32_t>(arguments.size())), 1);
        return session->return_cell->value.integer;
    }
    // The cell holds only an address; the number itself lies in memory of the session.
    OB_DATA_NODE number(double value) {
        OB_DATA_NODE cell;
        cell.set(nearAddress(values::newData(session, value)), pointer_flags, type_double);
        return cell;
    }
    OB_DATA_NODE text(const char* value) {
        OB_DATA_NODE cell;
        cell.set(nearAddress(values::newText(session, value)), pointer_flags, type_string);
        return cell;
    }
    // Takes the type from the packet, so that the cell agrees with the variable it refers to.
    static OB_DATA_NODE reference(OT_REFPAK* packet) {
        OB_DATA_NODE cell;
        cell.set(nearAddress(packet), cell_by_reference, packet->type);
        return cell;
    }
    // Moves the test clock by single milliseconds and empties the message queue after each, so a
    // timer of 5 ms can become due twenty times in 100 ms. No real time has to pass.
    void dispatchFor(uint32_t milliseconds) {
        while (milliseconds-- > 0) {
            testing_platform::advanceClock(1);
            MSG message;
            while (PeekMessageA(&message, 0, 0, 0, PM_REMOVE)) DispatchMessageA(&message);
        }
    }

    // Members are built in this order and destroyed in reverse: the library must be there before
    // the session opens it, and must outlast it.
    TestLibraries libraries_;
    std::string library_ = libraries_.add("main.kzl");
    TestSession session{{library_}};
    ob_obinst* object;
    Near<ob_obinst> variable;

private:
    OB_GROUP* group_;
    ob_class_hndl type_;
};

}   // namespace

INSTANTIATE_TEST_SUITE_P(All, ServicesTest, both_kinds, nameOfKind);

TEST_P(ServicesTest, ATimerRunsUntilItIsStoppedAlsoFromItsEvent) {
    EXPECT_EQ(call(timer_Stop), -1);
    EXPECT_EQ(call(timer_Start, {number(0)}), -1);
    // 4294967.296 seconds are 2^32 milliseconds, one more than 32 unsigned bits can hold. An
    // interval of zero is refused in the same way.
    EXPECT_EQ(call(timer_Start, {number(4294967.296)}), -1);
    stopAt = 3;
    EXPECT_EQ(call(timer_Start, {number(0.005)}), 1);
    // A second start fails while the timer runs, and the interval of the first one stays.
    EXPECT_EQ(call(timer_Start, {number(0.005)}), -1);
    EXPECT_EQ(*static_cast<double*>(ob_get_ptr_field(session, object, 2)), 0.005);
    dispatchFor(100);
    // 100 ms have room for many more events than three, so the count shows that the stop inside
    // the third one took effect.
    EXPECT_EQ(ticks, 3);
    EXPECT_EQ(ob_get_uint_field(session, object, 1), 0u);
}

TEST_P(ServicesTest, ATimerEndsWithItsObject) {
    EXPECT_EQ(call(timer_Start, {number(0.005)}), 1);
    // The variable lets go of the object first, so that it doesn't refer to an object that is
    // gone.
    ob_clear_instance_ref_no_del(session, &variable);
    ob_destroy_obinst(session, object);
    // 30 ms would be enough for several events of 5 ms; a timer that outlived its object would
    // raise ticks above 0.
    dispatchFor(30);
    EXPECT_EQ(ticks, 0);
}

TEST_P(ServicesTest, TheSystemTellsItsNameAndVersion) {
    ob_set_ptr_field(session, object, 2, nullptr);   // no host
    // The functions answer through references: each packet leads back to one of these cells, which
    // is read after the call. The result of the call only tells success.
    OB_DATA_NODE name = text(""), version;
    version.set(0, short_flags, type_integer);
    EXPECT_EQ(call(ob_get_ci_ver_name, {reference(ot_build_simple_refpak(session, &name, no_group))}), 1);
    EXPECT_STREQ(name.text, "8.0.4");
    EXPECT_EQ(call(ob_get_ci_majver, {reference(ot_build_simple_refpak(session, &version, no_group))}), 1);
    EXPECT_EQ(version.integer, 8);
}

TEST_P(ServicesTest, AKeywordIsAnEnvironmentVariable) {
    ob_set_ptr_field(session, object, 2, nullptr);
    OB_DATA_NODE values;
    // The array starts as null, so the function has to make it.
    values.set(0, array_flags | cell_null, type_string);
    // Hides the fixture's member of the same name: here it is the argument that refers to the
    // array.
    OB_DATA_NODE variable = reference(ot_build_simple_refpak(session, &values, no_group));
    SetEnvironmentVariableA("KZ_TEST_KEYWORD", "found");
    EXPECT_EQ(call(ob_get_context_keywords, {text("KZ_TEST_KEYWORD"), variable}), 1);
    ASSERT_EQ(ot_array_num_items(session, values.array), 1u);
    EXPECT_STREQ(ot_array_index(session, values.array, 0)->text, "found");
    EXPECT_EQ(call(ob_get_context_keywords, {text("KZ_TEST_NO_KEYWORD"), variable}), -1);
    // A keyword that isn't found empties the array, so the value of the call before doesn't
    // linger.
    EXPECT_EQ(ot_array_num_items(session, values.array), 0u);
}

TEST_P(ServicesTest, AnUnknownServiceIsNobodys) {
    OB_DATA_NODE service;
    service.set(0, pointer_flags | cell_null, 0x8001);
    OB_DATA_NODE variable = reference(ot_build_simple_refpak(session, &service, no_group));
    // An unknown name gives 0 and a null name gives -1. Neither may touch the variable, which is
    // still null at the end.
    EXPECT_EQ(call(ob_get_service, {text("Weather"), variable}), 0);
    OB_DATA_NODE none = text("");
    none.setNull(true);
    EXPECT_EQ(call(ob_get_service, {none, variable}), -1);
    EXPECT_TRUE(service.isNull());
}
