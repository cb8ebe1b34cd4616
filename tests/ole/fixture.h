// Scripts that drive the class of the module Automated80, which is registered as "Shop.Sample".
//
//   EXPECT_EQ(run("return sample.Add(2, 3)"), "5");

#pragma once

#include "../compiler/fixture.h"
#include "platform/components.h"
#include "platform/registry.h"

class Automation : public testing::Test {
protected:
    Automation() {
        testing_platform::setSettingsRoot(settings_.path());
        const std::string id = "{11111111-2222-3333-4444-555555555555}";
        enter("Shop.Sample\\CLSID", id);
        enter("CLSID\\" + id + "\\InProcServer32", "Automated80.dll");
        enter(".sample", "Shop.Sample");
        enter("Shop.Missing\\CLSID", "{11111111-2222-3333-4444-666666666666}");
    }
    ~Automation() override { testing_platform::setSettingsRoot(""); }

    static void enter(const std::string& path, const std::string& value) {
        HKEY key = nullptr;
        EXPECT_EQ(RegCreateKeyA(HKEY_CLASSES_ROOT, path.c_str(), &key), ERROR_SUCCESS);
        RegSetValueExA(key, nullptr, REG_SZ, value.c_str(), static_cast<uint32_t>(value.size()) + 1);
        RegCloseKey(key);
    }

    const std::string& folder() const { return settings_.path(); }

    // What the statements return as text. They have an object `sample`, whose class has the events.
    static std::string run(const std::string& statements, const std::string& members = "",
                           const std::string& events = "") {
        Compiled::Sources sources = {
            {"n_sample.sru", "global type n_sample from OleObject\nend type\n" + events},
            {"n_test.sru", "global type n_test from NonVisualObject\n" + members +
                               "end type\n"
                               "public function string f ()\n"
                               "n_sample sample\n"
                               "sample = create n_sample\n"
                               "if sample.NewObject(\"Shop.Sample\") <> 0 then return \"not connected\"\n" +
                               statements + "\nend function\n"}};
        Compiled application(sources);
        return application.messages.empty() ? application.call("n_test", "f") : application.messages;
    }

private:
    testing_platform::TemporaryFolder settings_;
};
