// Regional settings of a test's own, with which nothing of the machine's user can interfere.

#pragma once

#include <gtest/gtest.h>

#include <initializer_list>

#include "foundation/formats/locale_settings.h"
#include "platform/profile.h"
#include "platform/testing.h"

class WithRegion : public testing::Test {
protected:
    struct Setting {
        const char* key;
        const char* value;
    };

    WithRegion() {
        testing_platform::setSettingsRoot(folder_.path());
        kzshr_intl();
    }

    static void set(std::initializer_list<Setting> settings) {
        for (auto [key, value] : settings) WriteProfileStringA("intl", key, value);
        kzshr_intl();
    }

private:
    testing_platform::TemporaryFolder folder_;
};
