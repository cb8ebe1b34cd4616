// "Insert Object" and what it opens, as people use them.

#include "ole/dialogs/insert_object.h"
#include "controls/property_sheets/property_sheet.h"
#include "controls/views/tree_view.h"
#include "dialog_steps.h"
#include "ole/dialogs/change_icon.h"
#include "ole/dialogs/class_browser.h"
#include "ole/dialogs/icon_metafile.h"
#include "platform/global.h"
#include "toolkit/input.h"

using namespace testing_platform;
using platform::idText;

namespace {

constexpr GUID dial_class = {0x5A3D1F0A, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 8}};

class InsertObject : public EmbeddingDialogs {
protected:
    InsertObject() {
        record_.owner = owner_;
        // Another program's class stands before it, and one whose program is gone.
        const std::string note = "CLSID\\" + idText(note_class), dial = "CLSID\\" + idText(dial_class);
        enter(note + "\\InProcServer32", "rari80.dll");
        enter(dial, "Dial");
        enter(dial + "\\Control", "");
        enter(dial + "\\InProcServer32", "rari80.dll");
        enter(dial + "\\ToolboxBitmap32", "/nothing/there.bmp,1");
        addDocuments("{5A3D1F0B-1111-2222-0102-030405060708}", "Article", "\"/bin/sh\" -c x");
        addDocuments("{5A3D1F0C-1111-2222-0102-030405060708}", "Bill", "/no/such/program.exe");
    }
    ~InsertObject() override { setScreenScale(1); }

    static void addDocuments(const std::string& id, const std::string& name, const std::string& server) {
        enter("CLSID\\" + id, name);
        enter("CLSID\\" + id + "\\Insertable", "");
        enter("CLSID\\" + id + "\\LocalServer32", server);
    }
    static HWND page() { return static_cast<HWND>(SendMessageA(dialog, PSM_GETCURRENTPAGEHWND, 0, 0)); }
    static std::string textOn(int32_t id) {
        char text[500] = "";
        GetDlgItemTextA(page(), id, text, sizeof text);
        return text;
    }
    static std::vector<std::string> linesOf(int32_t id) {
        std::vector<std::string> lines;
        const HWND list = GetDlgItem(page(), id);
        for (intptr_t i = 0; i < SendMessageA(list, LB_GETCOUNT, 0, 0); ++i) {
            char text[300] = "";
            SendMessageA(list, LB_GETTEXT, static_cast<uintptr_t>(i), reinterpret_cast<intptr_t>(text));
            lines.emplace_back(text);
        }
        return lines;
    }
    static void pressWith(int32_t held, int32_t key) {
        pressKey(held);
        typeKey(key);
        releaseKey(held);
    }
    static void pressAlt(const char* letter) {
        pressKey(VK_MENU);
        typeText(letter);
        releaseKey(VK_MENU);
    }
    static void picture(const std::string& name) {
        if (const char* folder = std::getenv("PICTURES")) writePng(shotOf(dialog), folder + ("/" + name + ".png"));
    }

    KZROI_OLEUIINSERTOBJECT record_;
};

TEST_F(InsertObject, OffersRegisteredClassesByKeysAlone) {
    for (const int32_t scale : {1, 2}) {
        setScreenScale(scale);
        record_.showsIcon = false;
        steps = {[&] {
                     picture("new" + std::to_string(scale));
                     EXPECT_EQ(linesOf(2103), (std::vector<std::string>{"Article", "Coloured Note"}));
                     EXPECT_EQ(textOn(2123), "Inserts a new Article object into your document.");
                     typeText("c");
                 },
                 [] { pressAlt("d"); },   // as an icon
                 [&] {
                     picture("icon" + std::to_string(scale));
                     EXPECT_EQ(textOn(2123),
                               "Inserts a new Coloured Note object into your document.  It will be "
                               "displayed as an icon.");
                     typeKey(VK_RETURN);
                 }};
        ASSERT_EQ(KZROI_UIInsertObject(&record_), insert_chosen);
        EXPECT_TRUE(record_.isNew && record_.showsIcon && record_.classId == note_class);
        EXPECT_EQ(KZOLE_MetafileExtractLabel(record_.icon), "Note");
        OleFreeMetafilePict(record_.icon);
    }
}

TEST_F(InsertObject, CancelledItLeavesTheRecord) {
    record_.file = "before";
    steps = {[] { pressWith(VK_CONTROL, VK_TAB); }, [] { typeText("other"); }, [] { pressWith(VK_CONTROL, VK_TAB); },
             [] {
                 picture("control");
                 EXPECT_EQ(linesOf(2114), std::vector<std::string>{"Dial"});
                 typeKey(VK_ESCAPE);
             }};
    EXPECT_EQ(KZROI_UIInsertObject(&record_), insert_cancelled);
    EXPECT_TRUE(record_.isNew && !record_.isFile && record_.file == "before" && record_.classId == GUID{});
}

TEST_F(InsertObject, TakesAFileOnlyIfItIsThere) {
    const std::string name = folder() + "/a.note";
    file("a.note", "255\n");
    record_.pages = insert_page_file;
    steps = {[] {
                 typeText("/no/such.note");
                 typeKey(VK_RETURN);
             },
             [&] {
                 const std::vector<Box> boxes = takeBoxes();
                 ASSERT_EQ(boxes.size(), 1u);
                 EXPECT_EQ(boxes[0].text, "File /no/such.note does not exist.");
                 typeText(name);   // in place of the old one, which is selected
             },
             [] { pressAlt("l"); },
             [] {
                 picture("file");
                 typeKey(VK_RETURN);
             }};
    takeBoxes();
    answerBoxes({IDOK});
    ASSERT_EQ(KZROI_UIInsertObject(&record_), insert_chosen);
    EXPECT_TRUE(record_.isFile && record_.isLink && !record_.isNew && !record_.showsIcon);
    EXPECT_EQ(record_.file, name);
}

TEST_F(InsertObject, LeavesOutWhatTheCallerHasNoUseFor) {
    record_.excluded = {note_class};
    record_.isControl = true;   // which page is shown first
    steps = {[] {
                 EXPECT_EQ(linesOf(2114), std::vector<std::string>{"Dial"});
                 pressWith(VK_CONTROL, VK_TAB);
             },
             [] {
                 EXPECT_EQ(linesOf(2103), std::vector<std::string>{"Article"});
                 pressWith(VK_CONTROL, VK_TAB);
             },
             [] { pressWith(VK_CONTROL, VK_TAB); }, [] { typeKey(VK_RETURN); }};
    ASSERT_EQ(KZROI_UIInsertObject(&record_), insert_chosen);
    EXPECT_TRUE(record_.isControl && record_.classId == dial_class);
}

TEST_F(InsertObject, AnotherIconAndLabel) {
    KZOLE_CHANGEICON change{owner_, CIF_SELECTCURRENT, OleGetIconOfClass(note_class, nullptr, 1), note_class, ""};
    steps = {[] {
                 picture("change");
                 EXPECT_EQ(textOf(129), "Note");
                 pressAlt("l");
             },
             [] { typeText("Prices"); }, [] { typeKey(VK_RETURN); }};
    ASSERT_EQ(ole::changeIcon(&change), IDOK);
    EXPECT_EQ(KZOLE_MetafileExtractLabel(change.icon), "Prices");
    ole::IconSource source;
    EXPECT_TRUE(KZOLE_MetafileExtractIconSource(change.icon, &source));
    const HICON icon = KZOLE_MetafileExtractIcon(change.icon);
    EXPECT_NE(icon, 0u);
    DestroyIcon(icon);
    steps = {[] { typeKey(VK_ESCAPE); }};
    EXPECT_EQ(ole::changeIcon(&change), IDCANCEL);
    EXPECT_EQ(KZOLE_MetafileExtractLabel(change.icon), "Prices");
    OleFreeMetafilePict(change.icon);
}

class ClassBrowser : public InsertObject {
protected:
    static HWND tree() { return GetDlgItem(dialog, 3107); }
    static HTREEITEM next(uintptr_t way, HTREEITEM from) {
        return static_cast<HTREEITEM>(SendMessageA(tree(), TVM_GETNEXTITEM, way, from));
    }
    static std::string textOf(HTREEITEM item) {
        char text[300] = "";
        const TVITEMA values{.mask = TVIF_TEXT, .item = item, .text = text, .textSize = sizeof text};
        SendMessageA(tree(), TVM_GETITEMA, 0, reinterpret_cast<intptr_t>(&values));
        return text;
    }
    static std::string treeText(HTREEITEM parent = 0, const std::string& indent = "") {
        std::string text;
        for (HTREEITEM item = next(parent ? TVGN_CHILD : TVGN_ROOT, parent); item; item = next(TVGN_NEXT, item))
            text += indent + textOf(item) + "\n" + treeText(item, indent + " ");
        return text;
    }
};

TEST_F(ClassBrowser, ShowsTheClassOfALine) {
    steps = {[] {
        picture("browser");
        EXPECT_EQ(treeText(), "Dial\n Class Information\n  GUID = " + idText(dial_class) +
                                  "\n  Control\n  InProcServer32 = rari80.dll\n  ToolboxBitmap32 = "
                                  "/nothing/there.bmp,1\n");
        typeKey(VK_ESCAPE);
    }};
    ole::browseClass(owner_, ole::control_kind, idText(dial_class));
}

}   // namespace
