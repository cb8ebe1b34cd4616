// Interface classes: the public side of a class as a source of its own, which compiles.

#include "../compiler/fixture.h"
#include "../foundation/regional_settings.h"

namespace {

const Compiled::Sources sources = {
    {"n_base.sru",
     "global type n_base from NonVisualObject\npublic:\n   long Inherited\nend type\n"
     "forward prototypes\npublic:\n   function long Below ()\nend prototypes\n"
     "public function long Below ()\n   return 1\nend function\n"},
    {"n_shop.sru",
     "global type n_shop from n_base\n   constant string Quote = \"a~\"b~~\"\n   privatewrite long Count\n"
     "   constant date Opened = Date(\"2024-03-09\")\n   constant double Rate = 0.07\n   double Prices[0 to 5, "
     "3]\nprivate:\n   long Secret\npublic:\n"
     "   event long Sold (long pieces)\nend type\n"
     "forward prototypes\npublic:\n   function string Find (readonly string name, ref long found[])\n"
     "   subroutine Clear ()\nprivate:\n   subroutine Hide ()\nend prototypes\n"
     "public function string Find (readonly string name, ref long found[])\n   return name\nend function\n"
     "public subroutine Clear ()\nend subroutine\nprivate subroutine Hide ()\nend subroutine\n"
     "event long Sold (long pieces)\n   return 0\nend event\n"}};

std::string messagesOf(obThis* session) {
    std::string all;
    CM_ERROR one;
    for (uint32_t i = 0; ob_get_compiler_message(session, i, &one); ++i)
        all += std::string(one.file) + ":" + std::to_string(one.line) + ": " + one.message + "\n";
    return all;
}

ob_group_class_id classOf(obThis* session, const char* name) {
    ob_group_class_id id = no_class_id;
    id.handle = ob_search_class_in_liblist(session, name, &id.group);
    return id;
}

TEST(InterfaceClassTest, ProxyDeclaresWhatIsPublic) {
    const OwnRegion germany(",", ".");
    Compiled application(sources);
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    ob_end_run(session);
    const char* library = application.library().c_str();
    EXPECT_EQ(ob_create_interface_class(session, classOf(session, "n_shop"), "p_shop", library, "made", "the \"shop\""),
              0)
        << messagesOf(session);
    const std::string source = application.sourceOf("p_shop.srx");
    const char* parts[] = {
        "global type p_shop from NonVisualObject\r\n   private string ProxyName = \"the ~\"shop~\"\"\r\npublic:\r\n",
        "   long inherited\r\n",
        "   Constant string quote = \"a~\"b~~\"\r\n",
        "   PrivateWrite long count\r\n",
        "   Constant date opened = Date(\"2024-3-9\")\r\n",
        "   Constant double rate = 0.07\r\n",
        "   double prices[0 TO 5, 3]\r\n",
        "// events\r\n   event type long sold (long pieces)\r\nend type\r\n",
        "   // public scripts from the \"shop\"\r\n",
        "   function long below ()\r\n",
        "   function string find (ReadOnly string name, Ref long found[])\r\n   subroutine clear ()\r\nend prototypes",
        "   return theConnection.CreateInstanceFromProxy(this)\r\n"};
    for (const char* part : parts) EXPECT_NE(source.find(part), std::string::npos) << part << "\nin\n" << source;
    for (const char* part : {"secret", "hide"}) EXPECT_EQ(source.find(part), std::string::npos) << part;
    EXPECT_NE(classOf(session, "p_shop").handle, no_class);

    const ob_group_class_id type = classOf(session, "n_shop");
    EXPECT_EQ(ob_create_interface_class(session, type, "p from x", library, nullptr, nullptr), E_FAIL);
    EXPECT_EQ(ob_create_interface_class(session, type, "p_two", library, nullptr, "a\nend type"), E_FAIL);
    EXPECT_EQ(ob_create_interface_class(session, no_class_id, "p_two", library, nullptr, nullptr), E_FAIL);
}

class Definition final : public ClassDefinitionSource, public ClassNameSource {
public:
    explicit Definition(const char* name) : name_(name) {}
    HRESULT QueryInterface(const GUID&, void**) override { return E_NOINTERFACE; }
    uint32_t AddRef() override { return 1; }
    uint32_t Release() override { return 1; }
    HRESULT GetType(ClassNameSource** out) override {
        *out = this;
        return S_OK;
    }
    HRESULT GetName(const char** out) override {
        *out = name_;
        return S_OK;
    }

private:
    const char* name_;
};

TEST(InterfaceClassTest, LibraryOfInterfaces) {
    Compiled application(sources);
    ASSERT_EQ(application.messages, "");
    obThis* session = application.session();
    ob_end_run(session);
    const testing_platform::TemporaryFolder folder;
    const std::string target = folder.path() + "/interfaces.kzl";
    Definition base("n_base"), shop("n_shop"), missing("n_none");
    ClassDefinitionSource* both[] = {&base, &shop};
    for (int32_t recreate : {1, 0, 1}) {
        EXPECT_EQ(ob_create_interface_in_library(both, 2, target.c_str(), "comment", recreate), 0)
            << messagesOf(session);
        int32_t count = 0;
        char** list = ob_get_liblist(session, &count);
        ASSERT_EQ(count, 1);
        EXPECT_EQ(list[0], application.library());
    }
    ClassDefinitionSource* none[] = {&missing};
    EXPECT_EQ(ob_create_interface_in_library(none, 1, target.c_str(), "", 0), E_FAIL);
    TestSession reader({target});
    EXPECT_EQ(ob_open_lib_for_read(reader, target.c_str()), 0);
    EXPECT_EQ(ob_open_entry_for_read(reader, "n_shop.srx"), 0);
    EntryReader entry(reader);
    std::string source(entry.left(), 0);
    entry.read(source.data(), entry.left());
    ob_close_entry(reader);
    ob_close_lib(reader);
    EXPECT_EQ(source.find("\r\nglobal type n_shop from n_base\r\npublic:\r\n"), 0u) << source;
    EXPECT_EQ(source.find("below"), std::string::npos);
    EXPECT_NE(source.find("   subroutine clear ()\r\nend prototypes\r\n"), std::string::npos);
}

}   // namespace
