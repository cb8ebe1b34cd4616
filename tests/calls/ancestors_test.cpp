// Ancestors that no longer fit their descendants, in an application under development.

#include "../compiler/fixture.h"
#include "objmgr/classes/ancestry.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/instances/instance_fields.h"

namespace {

class Ancestors : public testing::Test {
protected:
    Ancestors() : session(application_.session()) {
        EXPECT_EQ(application_.messages, "");
        child_ = groupOf("n_child");
        base_ = groupOf("n_base");
    }

    OB_GROUP* groupOf(const char* name) {
        uint16_t id = no_group;
        EXPECT_NE(ob_search_class_in_liblist(session, name, &id), no_class) << name;
        return ::groupOf(session, id);
    }
    ob_class_def& definitionOf(OB_GROUP* group, const char* name) {
        return *ob_get_class_entry(session, &group, ob_type_reference(session, group, name))->definition;
    }

    // What a use of the class raises.
    std::string check(bool baseWasSound = false) {
        session->groups[child_->id].validated = 0;
        session->groups[base_->id].validated = baseWasSound;
        session->last_status = 0;
        if (ob_check_class_valid(session, child_, ob_type_reference(session, child_, "n_child"))) return "sound";
        HeldObject error(session, session->exception);
        if (!error) return "no error";
        ob_clear_instance_ref(session, &session->exception);
        constexpr uint32_t text_field = 1;
        return std::to_string(session->last_status) + " " +
               static_cast<const char*>(ob_get_ptr_field(session, error, text_field));
    }

    Compiled application_{{{"n_base.sru", "global type n_base from NonVisualObject\nend type\n"},
                           {"n_child.sru",
                            "global type n_child from n_base\nend type\n"
                            "type n_part from NonVisualObject within n_child\nend type\n"}}};
    obThis* session;
    OB_GROUP *base_, *child_;
};

TEST_F(Ancestors, RaiseTheirFirstFaultByItsNames) {
    EXPECT_EQ(check(), "sound");

    constexpr ob_class_hndl unknown = 0x8000 | 99;
    const ob_class_hndl own = std::exchange(definitionOf(child_, "n_part").super, unknown);
    EXPECT_EQ(check(), "8 Missing ancestor object n_part");
    definitionOf(child_, "n_part").super = own;
    const ob_class_hndl system = std::exchange(definitionOf(base_, "n_base").super, unknown);
    EXPECT_EQ(check(), "8 Missing ancestor object n_base");
    EXPECT_EQ(check(true), "8 Missing ancestor object n_child in n_base");
    definitionOf(base_, "n_base").super = system;

    // The ancestor's group has got a class of the same name since.
    int32_t notStored = 0;
    ob_type_declare(session, base_, "n_child", scope_group, slot_class, system, no_class, 0, &notStored);
    base_->modified = child_->compiled;
    EXPECT_EQ(check(), "sound");
    base_->modified = child_->compiled + 1;
    EXPECT_EQ(check(), "9 Conflicting ancestor object n_child in n_child and n_base");
}

}   // namespace
