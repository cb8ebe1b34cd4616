// The application of sessions whose host names none.

#include <gtest/gtest.h>

#include "engine/run_control.h"
#include "objmgr/classes/variables.h"
#include "objmgr/instances/instance_fields.h"
#include "objmgr/instances/instances.h"
#include "objmgr/session/session.h"
#include "window/application.h"
#include "window/runtime.h"

namespace {

class DefaultApplication : public testing::TestWithParam<int32_t> {};

// In p-code and in machine code.
TEST_P(DefaultApplication, HasTheObjectsOfEveryApplication) {
    STG_CONTEXT* context = kzstg_begin(0);
    int32_t status = 0;
    obThis* session = FN_RuntimeCreate(nullptr, nullptr, nullptr, 0, context, GetParam(), nullptr, &status);
    ASSERT_NE(session, nullptr);
    EXPECT_EQ(status, 1);
    ob_obinst* application = FN_GetApplicationObInst(session);
    ASSERT_NE(application, nullptr);
    EXPECT_STREQ(static_cast<char*>(ob_get_ptr_field(session, application, 0)), "__kz_default_application");
    const std::pair<const char*, const char*> variables[] = {{"sqlca", "transaction"},
                                                             {"sqlda", "dynamicdescription"},
                                                             {"sqlsa", "dynamicstaging"},
                                                             {"error", "error"},
                                                             {"message", "message"}};
    for (const auto& [variable, type] : variables) {
        const uint32_t* object = ob_get_global_var_data(session, variable);
        ASSERT_TRUE(object && *object) << variable;
        const char* name = nullptr;
        nearPointer<ob_obinst>(*object)->getClassName(&name);
        EXPECT_STREQ(name, type);
    }
    FN_RuntimeDestroy(session);
    kzstg_end(context);
}

INSTANTIATE_TEST_SUITE_P(All, DefaultApplication, testing::Values(0, 1));

}   // namespace
