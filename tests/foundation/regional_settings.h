// Regional settings of a test's own, with which nothing of the machine's user can interfere.

#pragma once

#include <gtest/gtest.h>

#include <initializer_list>

#include "foundation/formats/locale_settings.h"
#include "platform/profile.h"
#include "platform/testing.h"

class OwnRegion {   // the usual one, until a test sets something; it ends with this object
public:
    struct Setting {
        const char* key;
        const char* value;
    };

    OwnRegion() {
        testing_platform::setSettingsRoot(folder_.path());
        kzshr_intl();
    }
    OwnRegion(const char* decimal, const char* thousands) : OwnRegion() { separate(decimal, thousands); }
    ~OwnRegion() {
        WriteProfileStringA("intl", nullptr, nullptr);
        kzshr_intl();
    }
    OwnRegion& operator=(OwnRegion&&) = delete;

    static void set(std::initializer_list<Setting> settings) {
        for (auto [key, value] : settings) WriteProfileStringA("intl", key, value);
        kzshr_intl();
    }
    static void separate(const char* decimal, const char* thousands) {   // the signs of numbers
        set({{"sDecimal", decimal}, {"sThousand", thousands}});
    }

private:
    testing_platform::TemporaryFolder folder_;
};

class WithRegion : public testing::Test {
protected:
    using Setting = OwnRegion::Setting;
    static void set(std::initializer_list<Setting> settings) { OwnRegion::set(settings); }

private:
    OwnRegion region_;
};
