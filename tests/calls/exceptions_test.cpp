// Run-time errors as objects, in a session with the system classes.

#include "../session_fixture.h"
#include "objmgr/errors.h"
#include "objmgr/instances/holders.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"

namespace {

// Raises four errors in turn and looks at the exception object that the session then holds: its
// class and the number in field 6. The system classes come from the group opened first.
TEST(Exceptions, AreOfAClassThatTellsTheError) {
    TestSession session;
    ob_open_typedef_group(session, "rari80.dll", "_typedef.grp", 0);
    ASSERT_NE(session->typedef_group, nullptr);
    // Overflow has no class of its own in this table and comes as the general runtimeerror.
    const std::pair<int32_t, const char*> cases[] = {
        {error_division_by_zero, "dividebyzeroerror"},
        {error_null_object, "nullobjecterror"},
        {error_secured, "rsruntimeerror"},
        {error_overflow, "runtimeerror"},
    };
    for (auto [number, name] : cases) {
        EXPECT_EQ(rt_error(session, number), 1);
        ASSERT_NE(session->exception.get(), nullptr);
        const char* className = nullptr;
        session->exception->getClassName(&className);
        EXPECT_STRCASEEQ(className, name);
        EXPECT_EQ(ob_get_int_field(session, session->exception, 6), number - 20500);
        // Emptied so that the next round cannot pass on an old exception.
        ob_clear_instance_ref(session, &session->exception);
    }
}

}   // namespace
