// Properties that tools attach to classes, fields, routines and arguments: stored with the group, and inherited.

#include "objmgr/groups/properties.h"

#include "../compiler/fixture.h"
#include "objmgr/groups/group_changes.h"
#include "objmgr/groups/group_io.h"
#include "velmorandine/utilities.h"

namespace {

const char base[] = "global type n_base from NonVisualObject\nend type\n";
const char derived[] = "global type n_derived from n_base\nend type\n";
constexpr auto row = static_cast<ob_vtable_id>(7);

ob_group_class_id classOf(obThis* session, const char* name) {
    ob_group_class_id id = no_class_id;
    id.handle = ob_search_class_in_liblist(session, name, &id.group);
    return id;
}

class Pairs final : public PropertyPairList {
public:
    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    HRESULT reserved() override { return E_NOTIMPL; }
    HRESULT add(IString* name, IString* value) override {
        for (IString* text : {name, value}) {
            const char* characters = nullptr;
            text->GetText(&characters);
            all += std::string(characters) + (text == name ? "=" : " ");
        }
        return S_OK;
    }
    std::string all;
};

std::string pairsOf(obThis* session, const char* name) {
    Pairs pairs;
    EXPECT_EQ(ob_get_class_property_set(session, classOf(session, name), &pairs), 0);
    return pairs.all;
}

TEST(PropertiesTest, StoredWithTheGroupAndInherited) {
    Compiled application({{"n_base.sru", base}, {"n_derived.sru", derived}});
    ASSERT_EQ(application.messages, "");
    const char* library = application.library().c_str();
    {
        TestSession tool({application.library()});
        const ob_group_class_id type = classOf(tool, "n_base");
        OB_GROUP* group = groupOf(tool, type.group);
        ASSERT_NE(group, nullptr);
        EXPECT_EQ(ob_get_class_property(tool, type, "Color"), nullptr);
        OB_PROPERTY_LIST& pairs = ob_create_class_properties(tool, group, type.handle)->pairs;
        for (const auto& [name, value] : {std::pair("Color", "red"), {"Color", "blue"}, {"color", ""}})
            pairs.add(name, value);
        ob_create_field_properties(tool, group, type.handle, 70000)->pairs.add("Label", "Name:");
        ob_create_routine_properties(tool, group, type.handle, row)->pairs.add("Help", "12");
        ob_create_routine_arg_properties(tool, group, type.handle, row, 1)->pairs.add("Unit", "kg");
        ASSERT_EQ(ob_write_group_to_library(tool, library, type.group, 0, nullptr), 0);
    }
    TestSession session({application.library()});
    const ob_group_class_id type = classOf(session, "n_base");
    EXPECT_STREQ(ob_get_class_property(session, type, "Color"), "red");
    EXPECT_STREQ(ob_get_class_property(session, type, "color"), "");
    EXPECT_EQ(ob_get_class_property(session, type, "COLOR"), nullptr);
    EXPECT_STREQ(ob_get_field_property(session, type, 70000, "Label"), "Name:");
    EXPECT_STREQ(ob_get_routine_property(session, type, row, "Help"), "12");
    EXPECT_STREQ(ob_get_routine_arg_property(session, type, row, 1, "Unit"), "kg");
    EXPECT_EQ(ob_get_routine_arg_property(session, type, row, 2, "Unit"), nullptr);
    EXPECT_EQ(pairsOf(session, "n_derived"), "Color=red Color=blue color= ");
    EXPECT_EQ(ob_get_class_property_set(session, no_class_id, nullptr), E_FAIL);

    // Who saves the class into another library may not have looked at them.
    TestLibraries libraries;
    const std::string other = libraries.add("other.kzl");
    {
        TestSession saving({application.library(), other});
        EXPECT_EQ(ob_group_save(saving, classOf(saving, "n_base").group, other.c_str(), ""), 1);
    }
    TestSession reading({other});
    EXPECT_STREQ(ob_get_class_property(reading, classOf(reading, "n_base"), "Color"), "red");
}

// Whatever is cut off, what came before it stays and nothing else is read.
TEST(PropertiesTest, DamagedEntry) {
    Compiled application(Compiled::Sources{{"n_base.sru", base}});
    ASSERT_EQ(application.messages, "");
    const char* library = application.library().c_str();
    std::string stored;
    const auto store = [&](obThis* session, std::string_view bytes) {
        ASSERT_EQ(ob_open_lib_for_write(session, library), 0);
        ASSERT_EQ(ob_open_entry_for_write(session, "n_base.prp", nullptr), 0);
        ob_write(session, bytes.data(), static_cast<uint32_t>(bytes.size()));
        ob_close_entry(session);
        ob_close_lib(session);
    };
    {
        TestSession tool({application.library()});
        const ob_group_class_id type = classOf(tool, "n_base");
        ob_create_class_properties(tool, groupOf(tool, type.group), type.handle)->pairs.add("a", "b");
        ASSERT_EQ(ob_write_group_to_library(tool, library, type.group, 0, nullptr), 0);
        stored = application.sourceOf("n_base.prp");
    }
    for (size_t length = 0; length < stored.size(); ++length) {
        TestSession session({application.library()});
        store(session, std::string_view(stored).substr(0, length));
        const char* value = ob_get_class_property(session, classOf(session, "n_base"), "a");
        EXPECT_STREQ(value, length >= stored.size() - 8 ? "b" : nullptr) << length;
    }
}

}   // namespace
