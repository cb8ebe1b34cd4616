// Objects with fields, from making to collecting: of classes that are put together here and have no scripts.

#include <gtest/gtest.h>

#include <cstring>
#include <deque>
#include <vector>

#include "objmgr/instances/collector.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/instances/local_instance.h"
#include "objmgr/session/session_parts.h"
#include "objmgr/values/array_values.h"
#include "objmgr/values/references.h"
#include "objmgr/values/script_variables.h"
#include "objmgr/values/types.h"
#include "objmgr/values/value_data.h"
#include "platform/clock.h"

namespace {

// Makes objects from class records that are filled in by hand, and follows them through field
// access, conversion, copying, destruction and garbage collection. A test passes a list of cells
// to declare, which become the image that new objects start from; make creates an object that
// nobody holds yet, and hold registers a place for it. The classes share this handle and belong to
// group 1, whose live count tells the tests what is left. No scripts run, so the count depends
// only on holders and the collector.
constexpr ob_class_hndl node_type = 0x8001;

class ObjectsTest : public testing::Test {
protected:
    // Sets up by hand what the tested functions need of a session: its heap, a pool, and two
    // groups with their slots. The session stands as its own parent and runtime.
    ObjectsTest() {
        session->session = session->runtime = session;
        session->heap = heap_;
        session->lvalue_pool = kzstg_new_pool(heap_);
        session->groups = slots_;
        session->group_count = 2;
        session->running = 1;
        session->gc_interval = 100000;   // collections run when a test wants them
        session->gc_last = GetTickCount();
        for (uint16_t id = 0; id < 2; ++id) {
            groups_[id].id = id;
            groups_[id].constants = &constants_;
            references_[id].group = &groups_[id];
            references_[id].state = group_ready;
            slots_[id].reference = &references_[id];
            // Group 0 is permanent; group 1, which has the test's classes, is only locked for
            // reading.
            slots_[id].lock = id ? group_read_locked : group_permanent;
            sh_grwblk_init(&slots_[id].instances, 20, sizeof(void*));
        }
        constants_.data = reinterpret_cast<uint8_t*>(const_cast<char*>("       "));
        constants_.dataUsed = 8;
    }
    // The heap ends last, since the session was given it to work with.
    ~ObjectsTest() override {
        session_parts::endSession(session);
        session_parts::freeSession(session);
        kzstg_end(heap_);
    }

    // The value is zero whatever the type. With pointer flags and no null flag, a string cell made
    // this way reads as "" and a double as 0.
    static OB_DATA_NODE cell(uint16_t type, uint16_t flags) { return {{0}, flags, type}; }
    static OB_DATA_NODE objectField() { return cell(node_type, pointer_flags | cell_null); }

    // The class keeps a bare pointer to the image's data, so the image is stored first and must
    // stay in place. The marks say that there is neither a constructor nor a destructor to run.
    OB_RUNTIME_CLASS* declare(std::vector<OB_DATA_NODE> image) {
        images_.push_back(std::move(image));
        types_.push_back({});
        OB_RUNTIME_CLASS& type = types_.back();
        type.group = &groups_[1];
        type.handle = node_type;
        type.name = const_cast<char*>("node");
        type.image = images_.back().data();
        type.imageCount = static_cast<uint32_t>(images_.back().size());
        type.marks = class_is_known | class_no_constructor | class_no_destructor;
        return &type;
    }
    // Gives null if creation fails, besides reporting it. The result has no holder, so a test must
    // hold, store or destroy it.
    ob_obinst* make(OB_RUNTIME_CLASS* type) {
        ob_obinst* instance = nullptr;
        EXPECT_EQ(OB_OBJECT_LOCAL::create(session, type, nullptr, &instance), S_OK);
        return instance;
    }
    void hold(Near<ob_obinst>& place, ob_obinst* instance, bool local) {
        place = instance;
        ob_obinst_add_ref(instance, &place, local, nullptr, 0);
    }
    int32_t alive() const { return slots_[1].liveInstances; }

    STG_CONTEXT* heap_ = kzstg_begin(0);
    obThis* session = session_parts::makeSession();
    OB_GROUP_SLOT slots_[2]{};

private:
    OB_GROUP groups_[2]{};
    OB_GROUP_REF references_[2]{};
    OB_CONPOOL constants_{};
    // Deques, because adding at the end leaves earlier elements where they are; with vectors, the
    // class pointers handed out by declare could dangle.
    std::deque<OB_RUNTIME_CLASS> types_;
    std::deque<std::vector<OB_DATA_NODE>> images_;
};

}   // namespace

TEST_F(ObjectsTest, FieldsBeginWithTheClassesValuesAndBelongToTheObject) {
    OB_RUNTIME_CLASS* type = declare({{{7}, long_flags, type_long},
                                      cell(type_string, pointer_flags),
                                      cell(type_double, pointer_flags),
                                      objectField()});
    ob_obinst* first = make(type);
    ob_obinst* second = make(type);
    EXPECT_EQ(ob_get_no_fields(session, first), 4u);
    EXPECT_EQ(ob_get_long_field(session, first, 0), 7);
    EXPECT_STREQ(static_cast<char*>(ob_get_ptr_field(session, first, 1)), "");
    EXPECT_EQ(*static_cast<double*>(ob_get_ptr_field(session, first, 2)), 0);

    EXPECT_EQ(ob_set_ptr_field(session, first, 1, values::newText(session, "changed")), 0);
    EXPECT_EQ(ob_set_long_field(session, first, 0, -3), 0);
    // Changing the first object's fields reaches neither the second object nor the image they both
    // came from.
    EXPECT_STREQ(static_cast<char*>(ob_get_ptr_field(session, second, 1)), "");
    EXPECT_EQ(ob_get_long_field(session, second, 0), 7);

    // What is read and written back stays, and nothing is freed twice.
    OB_DATA_NODE same;
    ob_set_field(session, first, 1, ob_get_field(session, first, 1, &same));
    EXPECT_STREQ(static_cast<char*>(ob_get_ptr_field(session, first, 1)), "changed");

    // Behind the last field there is nothing.
    EXPECT_EQ(ob_get_long_field(session, first, 4), 0);
    // The four fields are numbered 0 to 3, so 4 is the first one behind them. Reading there gives
    // 0, and writing fails.
    EXPECT_EQ(ob_set_long_field(session, first, 4, 1), E_FAIL);

    // A null pointer makes the field null, which differs from the empty text that it began with.
    ob_set_ptr_field(session, first, 1, nullptr);
    EXPECT_TRUE(ob_get_field(session, first, 1, &same)->isNull());
}

// A number would be read as an address, or a text's address as a number.
TEST_F(ObjectsTest, FieldsConvertValuesOfOtherTypes) {
    ob_obinst* object = make(declare({cell(type_long, long_flags), cell(type_string, pointer_flags),
                                      cell(type_double, pointer_flags), cell(type_any, short_flags)}));
    Near<ob_obinst> variable;
    // With this holder registered, releasing the field reference further down can't leave the
    // object without one.
    hold(variable, object, true);
    EXPECT_EQ(ob_set_int_field(session, object, 0, -1), 0);
    EXPECT_EQ(ob_get_long_field(session, object, 0), -1);
    // A number isn't turned into text: the call fails and the field keeps its empty string. The
    // double field below does accept a long and stores 5 as 5.0.
    EXPECT_EQ(ob_set_long_field(session, object, 1, 5), E_FAIL);
    EXPECT_STREQ(static_cast<char*>(ob_get_ptr_field(session, object, 1)), "");
    EXPECT_EQ(ob_set_long_field(session, object, 2, 5), 0);
    EXPECT_EQ(*static_cast<double*>(ob_get_ptr_field(session, object, 2)), 5);

    OT_REFPAK* number = ot_build_field_refpak(session, no_group, object, 0, 0, 0);
    // Assigning through a reference converts too: 2.5 arrives in the long field as 2.
    ot_assign_ref_double(session, number, 2.5, 0);
    EXPECT_EQ(ob_get_long_field(session, object, 0), 2);
    references::release(session, number);

    // An `any` takes another type than it has.
    OB_DATA_NODE value{{7}, long_flags, type_long};
    EXPECT_EQ(ot_set_obinst_var(session, object, 3, &value), 1);
    value = {{nearAddress(values::newText(session, "text"))}, pointer_flags, type_string};
    EXPECT_EQ(ot_set_obinst_var(session, object, 3, &value), 1);
    EXPECT_STREQ(static_cast<char*>(ob_get_ptr_field(session, object, 3)), "text");
}

TEST_F(ObjectsTest, ACopyHasItsOwnDataAndAnObjectThatNobodyHoldsIsNotCopied) {
    ob_obinst* object = make(declare({cell(type_string, pointer_flags)}));
    ob_set_ptr_field(session, object, 0, values::newText(session, "one"));
    // Nobody holds the object, so no one could notice a change to it, and the same object is given
    // back.
    EXPECT_EQ(ob_copy_rtinst(session, object), object);
    Near<ob_obinst> variable;
    hold(variable, object, true);
    ob_obinst* copy = ob_copy_rtinst(session, object);
    ASSERT_NE(copy, object);
    EXPECT_EQ(ob_object_reference_count(session, copy), 0);
    // The original changes after the copy was made; if they shared the text, the copy would show
    // "two".
    ob_set_ptr_field(session, object, 0, values::newText(session, "two"));
    EXPECT_STREQ(static_cast<char*>(ob_get_ptr_field(session, copy, 0)), "one");
    EXPECT_EQ(alive(), 2);
}

TEST_F(ObjectsTest, ADestroyedObjectIsNullEverywhereAndLetsGoOfItsOwn) {
    OB_RUNTIME_CLASS* type = declare({objectField()});
    ob_obinst* object = make(type);
    ob_obinst* owner = make(type);
    Near<ob_obinst> variable, outside;
    hold(variable, object, true);
    hold(outside, object, false);
    // The owner's field becomes a third holder of the object, beside one local and one external
    // variable.
    EXPECT_EQ(ob_set_ptr_field(session, owner, 0, object), 0);
    // This object is held by nothing but the field, so it has to go when the object that has the
    // field goes.
    ob_set_obinst_field(session, object, 0, make(type));
    EXPECT_EQ(alive(), 3);
    EXPECT_EQ(ob_destroy_obinst(session, object), 1);
    EXPECT_FALSE(variable);
    EXPECT_FALSE(outside);
    EXPECT_EQ(ob_get_inst_field(session, owner, 0), nullptr);
    // Of the three, only the owner remains.
    EXPECT_EQ(alive(), 1);   // what only the object held went with it
}

TEST_F(ObjectsTest, TheCollectorTakesWhatNothingInUseLeadsTo) {
    OB_RUNTIME_CLASS* type = declare({objectField(), cell(type_any, pointer_flags | cell_null)});
    Near<ob_obinst> outside, circle;
    hold(outside, make(type), false);
    ob_set_obinst_field(session, outside, 0, make(type));
    hold(circle, make(type), true);
    ob_set_obinst_field(session, circle, 0, make(type));
    // Closes the circle: the second object points back to the first. Once the variable is cleared
    // they still hold each other, so counting holders alone would never free them.
    ob_set_obinst_field(session, ob_get_inst_field(session, circle, 0), 0, circle);
    ob_clear_instance_ref(session, &circle);
    EXPECT_EQ(alive(), 4);   // the two hold each other

    // Even a forced collection does nothing while the session isn't running.
    session->running = 0;
    ob_run_garbage_collection(session, 1);
    EXPECT_EQ(alive(), 4);
    session->running = 1;
    // Without force it depends on the interval, which the fixture made long enough that none is
    // due.
    ob_run_garbage_collection(session, 0);
    EXPECT_EQ(alive(), 4);
    ob_run_garbage_collection(session, 1);
    // The two that remain are the object that outside holds and the one in its field; the circle
    // is gone.
    EXPECT_EQ(alive(), 2);
    EXPECT_NE(ob_get_inst_field(session, outside, 0), nullptr);
}

TEST_F(ObjectsTest, WhatRunningCodeHasIsNotCollected) {
    ob_obinst* running = make(declare({objectField()}));
    // The object has no holder at all, so being the current instance is the only thing that keeps
    // it. Once that is null, the same collection takes it.
    session->current_instance = running;
    session->active_calls = 1;
    ob_run_garbage_collection(session, 1);
    EXPECT_EQ(alive(), 1);
    session->current_instance = nullptr;
    ob_run_garbage_collection(session, 1);
    EXPECT_EQ(alive(), 0);
}

// The collector has to follow the list from its first object to its last, and clearing the first
// holder has to free it all. One nested call for each of the 200001 objects could exhaust the
// stack in either case.
TEST_F(ObjectsTest, ALongListIsMarkedAndFreedWithoutDeepCalls) {
    OB_RUNTIME_CLASS* type = declare({objectField()});
    Near<ob_obinst> first;
    hold(first, make(type), false);
    ob_obinst* last = first.get();
    for (int i = 0; i < 200000; ++i) {
        ob_obinst* next = make(type);
        ob_set_obinst_field(session, last, 0, next);
        last = next;
    }
    ob_run_garbage_collection(session, 1);
    EXPECT_EQ(alive(), 200001);
    ob_clear_instance_ref(session, &first);
    EXPECT_EQ(alive(), 0);
}
