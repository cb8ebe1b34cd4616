// What a call through an object gives when there is nothing to run, and which error it raises.

#include "../compiler/fixture.h"
#include "engine/calls/calls.h"
#include "objmgr/classes/class_tables.h"
#include "objmgr/classes/enumerations.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"

namespace {

// Calls routines of a small class through an object, by name and by row of its table, and turns
// status, result and raised error into one line of text to compare. The constructor finds the
// class and creates the object; rowOf, byName and byRow work on those two. A function without a
// body raises an error, while an event without one just reports that nothing ran.
class FailedCalls : public testing::Test {
protected:
    // application_ is declared before session, so it is already compiled when this initializer
    // asks for its session.
    FailedCalls() : session(application_.session()) {
        EXPECT_EQ(application_.messages, "");
        type_.handle = ob_search_class_in_liblist(session, "n_test", &type_.group);
        rt_create_obinst(session, "n_test", &created_);
        object_ = created_;
        // Registers object_ as a holder, which the destructor undoes while application_ still
        // exists.
        ob_insert_instance_ref(session, object_, &object_);
        ++session->active_calls;   // as within a script, which could catch the error
    }
    ~FailedCalls() override { ob_clear_instance_ref(session, &object_); }

    ob_vtable_id rowOf(const char* name) {
        calls::RoutineMatch match{};
        EXPECT_TRUE(calls::findRoutine(session, groupOf(session, type_.group), type_.handle, name, functions_and_events,
                                       nullptr, nullptr, 0, &match))
            << name;
        return match.row;
    }
    // Clears the routine number of the prototype with this row. The row itself stays in the table,
    // so a call by row finds the entry but no routine to run.
    void loseBody(const char* name) {
        OB_GROUP* group = groupOf(session, type_.group);
        const ob_class_entry* entry = ob_get_class_entry(session, &group, type_.handle);
        for (uint16_t i = 0; i < entry->definition->prototypeCount; ++i)
            if (entry->protoRecords[i].vtable_id == rowOf(name))
                entry->protoRecords[i].routine_id = ob_routine_id::none;
    }

    // The result, "null" for a null one, and the error that was raised.
    std::string answer(HRESULT done, const OB_DATA_NODE& result) {
        char text[300];
        std::snprintf(text, sizeof text, "%08X%s", static_cast<uint32_t>(done), result.isNull() ? " null" : "");
        // Holds the error object, since clearing the session's reference might otherwise destroy
        // it before its fields are read.
        HeldObject error(session, session->exception);
        if (error) {
            ob_clear_instance_ref(session, &session->exception);
            constexpr uint32_t text_field = 1, number_field = 6;
            const size_t length = std::strlen(text);
            // The precision cuts the message after 40 characters, which is why expected texts stop
            // in the middle of a word.
            std::snprintf(text + length, sizeof text - length, " %d %.40s",
                          ob_get_int_field(session, error, number_field),
                          static_cast<const char*>(ob_get_ptr_field(session, error, text_field)));
        }
        return text;
    }
    std::string byName(const char* name, int32_t selector) {
        OB_DATA_NODE result;
        return answer(ob_invoke_dynamic(object_, nullptr, selector, name, 0, nullptr, &result), result);
    }
    std::string byRow(ob_vtable_id row) {
        OB_DATA_NODE result;
        return answer(ob_invoke_static(object_, nullptr, row, 0, nullptr, &result), result);
    }

    Compiled application_{{{"n_test.sru", R"(global type n_test from NonVisualObject
   event long Silent ()
end type
external prototypes
   function long getpid () library "libc.so.6"
end prototypes
public function long Gone ()
   return 1
end function
public function string Title ()
   return "Kestrel"
end function
public function Alignment Side ()
   return AlignCenter
end function
)"}}};
    obThis* session;
    ob_group_class_id type_;
    ob_obinst* created_ = nullptr;
    Near<ob_obinst> object_;
};

TEST_F(FailedCalls, AreErrorsForFunctionsAndNothingForEvents) {
    EXPECT_EQ(byRow(rowOf("gone")), "00000000");
    loseBody("gone");
    EXPECT_EQ(byRow(rowOf("gone")), "80040C41 null 21 Bad runtime function reference");
    // The same lost body gives error 65 by name but 21 by row.
    EXPECT_EQ(byName("gone", functions_only), "80040C41 null 65 Dynamic function not found. Possible cau");
    EXPECT_EQ(byName("nowhere", functions_only), "80040C41 null 65 Dynamic function not found. Possible cau");
    // 0x00040C51 has its top bit clear, which makes it a success code for an HRESULT: no error is
    // raised and the result is null.
    EXPECT_EQ(byName("silent", events_only), "00040C51 null");
    EXPECT_EQ(byRow(rowOf("silent")), "00040C51 null");
    EXPECT_EQ(byName("nowhere", events_only), "00040C51 null");
    // Row 999 lies outside the table and has a status of its own, though the error is again 21.
    EXPECT_EQ(byRow(static_cast<ob_vtable_id>(999)), "80040C4A null 21 Bad runtime function reference");
}

TEST_F(FailedCalls, AreThoseOfExternalFunctionsInASecuredSession) {
    EXPECT_EQ(byName("getpid", functions_only), "00000000");
    session->secured = 1;
    const char* refused = "80004005 null 70 External DLL function getpid cannot be c";
    EXPECT_EQ(byName("getpid", functions_only), refused);
    EXPECT_EQ(byRow(rowOf("getpid")), refused);
}

TEST_F(FailedCalls, DontHappenWhenAttributesAreReadThroughFunctions) {
    // functions[1] names the function that reads the attribute; with it empty there is no value to
    // return.
    OB_FIELD_INFO field = {};
    EXPECT_EQ(ob_get_indirect_obdata(session, object_, &field), nullptr) << "it can only be written";
    field.functions[1] = "Title";
    OB_DATA_NODE* value = ob_get_indirect_obdata(session, object_, &field);
    ASSERT_NE(value, nullptr);
    EXPECT_STREQ(value->text, "Kestrel");
    EXPECT_EQ(field.itemName, nullptr);
    rtReturnValFree(session);

    field.functions[1] = "Side";
    value = ob_get_indirect_obdata(session, object_, &field);
    ASSERT_NE(value, nullptr);
    // An enumeration value also brings the name of its item, in lower case; the string before left
    // itemName null.
    ASSERT_NE(field.itemName, nullptr);
    EXPECT_STREQ(field.itemName, "aligncenter");
}

}   // namespace
