// What the server's repository says of a component, and what the administrator has chosen for failures.

#include <filesystem>

#include "fixture.h"
#include "platform/environment.h"

namespace {

// Creates components from properties in the repository and checks which of them work and how the
// properties act. Most tests let `define` compile the class and write its properties; `load` asks
// for a definition from the repository as it stands. Whether a definition is usable shows only
// when an instance is activated or called, and the server's log tells why one was refused.
class Definitions : public ComponentTest {
protected:
    // `number` is script text and not a value, so "1 / 0" compiles and fails only when Number is
    // called.
    static Compiled::Sources numbered(const std::string& number) {
        return {
            {"cart.sru", "global type cart from NonVisualObject\nend type\npublic function long Number ()\n   return " +
                             number + "\nend function\n"}};
    }
    static CorvDefinition* load(const char* component) {
        const CorvComponentName name = {nullptr, component};
        return new_CorvComponent(&name);
    }
};

TEST_F(Definitions, WithoutWhatTheyNeedNothingWorks) {
    // Even an unusable definition creates an instance; the refusal comes with its activation.
    const auto isRefused = [&](CorvDefinition* definition) {
        return Component(definition).control("$activate", component_activate) == corv_object_not_exist;
    };
    // The first library is there and holds the class, but one missing entry in the list is enough.
    EXPECT_TRUE(isRefused(define(numbered("1"), {{"librarylist", library + ";missing.kzl"}})));
    EXPECT_NE(
        log().find("KZ Unable to get component class, application name or librarylist from repository for Sales/Cart"),
        std::string::npos);
    EXPECT_TRUE(isRefused(define(numbered("1"), {{"class", ""}})));
    EXPECT_TRUE(isRefused(define(numbered("1"), {{"class", "other"}})));
    EXPECT_TRUE(isRefused(define(numbered("1"), {{"machinecode", "TRUE"}})));
    for (const char* name : {"Sales/Other", "Sales/../Sales/Cart", "", "/", "Cart/"}) {
        // Drops what was logged so far, so that the search below finds only the message for this
        // name.
        log();
        EXPECT_TRUE(isRefused(load(name))) << name;
        // The newline belongs to the search: without it, the empty name would match the message
        // for any other.
        EXPECT_NE(log().find("KZ Unable to get component information from repository for " + std::string(name) + "\n"),
                  std::string::npos);
    }
}

TEST_F(Definitions, LibrariesLieBesideTheComponent) {
    define(numbered("3"));
    const testing_platform::TemporaryFolder server;
    // The folder is made of the component's name and, after the C, its COOKIE, which is set to 3
    // below.
    const std::string folder = server.path() + "/Repository/Component/Sales/Cart/C3";
    std::filesystem::create_directories(folder);
    // The library is moved, not copied, so the answer 3 can't come from its old place. The file is
    // Shop.kzl while the list says $shop.kzl, so case doesn't matter here.
    std::filesystem::rename(library, folder + "/Shop.kzl");
    SetEnvironmentVariableA("CORVANE", server.path().c_str());
    set("librarylist", "$shop.kzl");
    set("COOKIE", "3");
    // `define` would clear the two properties just set, hence `load`.
    EXPECT_EQ(Component(load("Sales/Cart")).call("Number").number(), 3);
}

TEST_F(Definitions, PropertiesAreKeywordsForScripts) {
    const char* source = R"(global type cart from NonVisualObject
end type
public function string ValueOf (string name)
   ContextKeyword keywords
   string values[]
   GetService("keyword", keywords)
   if keywords.GetContextKeywords(name, values) <> 1 then return "none"
   return values[1]
end function
)";
    Component cart(define({{"cart.sru", source}}, {{"colour", "red"}}));
    // Scripts ask by the full name with its prefix; "Colour" finds the property "colour".
    EXPECT_EQ(cart.call("ValueOf", "com.talvex.corvane.component.kz.Colour").text(), "red");
    EXPECT_EQ(cart.call("ValueOf", "PATH").text(), "none");   // nobody else is asked
}

TEST_F(Definitions, LiveEditedClassesAreLookedUpWithEachCall) {
    CorvDefinition* definition = define(numbered("1"), {{"live_edit", "true"}});
    Component before(definition);
    EXPECT_EQ(before.call("Number").number(), 1);
    EXPECT_FALSE(before.canReuse());
    // Another function takes the place of the first.
    compile(
        {{"cart.sru",
          "global type cart from NonVisualObject\nend type\npublic function long Before ()\n   return 5\nend function\n"
          "public function long Number ()\n   return 2\nend function\n"}});
    // The same instance sees the new library. Before now stands where Number stood, so a call that
    // kept the old place would give 5 instead of 2.
    EXPECT_EQ(before.call("Number").number(), 2);
    // A new instance of the old definition finds the new class as well.
    Component after(definition);
    EXPECT_EQ(after.call("Number").number(), 2);
    EXPECT_EQ(after.call("Before").number(), 5);
}

TEST_F(Definitions, TheEnvironmentChoosesWhatAnErrorDoes) {
    SetEnvironmentVariableA("KZRollbackOnRTError", "No");
    Component cart(define(numbered("1 / 0")));
    // The division fails during the call, and the client still gets the exception; only the
    // rollback is left out.
    EXPECT_EQ(cart.call("Number").status, corv_user_exception);
    EXPECT_EQ(log().find("rollback"), std::string::npos);
}

}   // namespace
