// "Insert Object" and what it opens, as people use them.

#include "ole/dialogs/insert_object.h"
#include "control_site.h"
#include "controls/property_sheets/property_sheet.h"
#include "controls/views/tree_view.h"
#include "dial.h"
#include "dialog_steps.h"
#include "ole/application.h"
#include "ole/dialogs/change_icon.h"
#include "ole/dialogs/class_browser.h"
#include "ole/dialogs/icon_metafile.h"
#include "ole/dialogs/member_sheet.h"
#include "ole/server/class_factory.h"
#include "ole/server/property_page.h"
#include "platform/global.h"
#include "toolkit/input.h"

using namespace testing_platform;
using platform::Counted;
using platform::idText;

namespace {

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

TEST_F(InsertObject, CancelledItLeavesTheOldObject) {
    KZROI_Init();
    {
        const PlacedControl control;
        const ROIINSERTCLASSINFO old{"Sample.Note"};
        ASSERT_EQ(KZROI_ControlInsertClass(control.get(), &old), 0);
        Note::newest->setColor(0x00FF00);
        ROIINSERTINFO info;
        info.owner = owner_;
        steps = {[] { typeKey(VK_ESCAPE); }};
        EXPECT_EQ(KZROI_ControlInsert(control.get(), &info) & 0xFFFF, 1);
        EXPECT_EQ(control.color(), 0x00FF00u);
        steps = {[] { typeText("c"); }, [] { typeKey(VK_RETURN); }};
        EXPECT_EQ(KZROI_ControlInsert(control.get(), &info), 0);
        EXPECT_EQ(control.color(), 0x0000FFu);   // a new note
    }
    KZROI_Term();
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

class DescribedClass : public ClassBrowser {
protected:
    DescribedClass() {
        platform::TypeLibrary library = Dial::description();
        library.id = {0x5A3D1F00, 0x1111, 0x2222, {1, 2, 3, 4, 5, 6, 7, 13}};
        EXPECT_EQ(platform::saveTypeLibrary(library, folder() + "/dial.tlb"), S_OK);
        enter("CLSID\\" + idText(dial_class) + "\\TypeLib", idText(library.id));
        enter("TypeLib\\" + idText(library.id) + "\\1.0\\0\\Win32", folder() + "/dial.tlb");
    }
    static HTREEITEM find(const std::string& text) {
        HTREEITEM item = next(TVGN_ROOT, 0);
        while (item && textOf(item) != text) item = next(TVGN_TREENEXT, item);
        return item;
    }
    static std::string pasteTextOf(const std::string& line) {
        SendMessageA(tree(), TVM_SELECTITEM, TVGN_CARET, find(line));
        const char* const text = KZROI_TreeViewGetPasteText(tree(), 0);
        return text ? text : "none";
    }
};

TEST_F(DescribedClass, HasItsMembersInTheBrowser) {
    steps = {[] {
        const std::string text = treeText();
        EXPECT_NE(text.find("\n Properties\n  long Value\n Events\n  Ask(long value)\n  Click()\n"), text.npos) << text;
        EXPECT_EQ(text.find("\n Functions"), text.npos);   // it has none
        EXPECT_EQ(pasteTextOf("long Value"), "OLECustomControl.object.Value");
        EXPECT_EQ(pasteTextOf("Click()"), "OLECustomControl.Click()");
        typeKey(VK_ESCAPE);
    }};
    ole::browseClass(owner_, ole::control_kind, idText(dial_class));
}

TEST_F(DescribedClass, StandsBelowItsKind) {
    const HWND own =
        CreateWindowExA(0, "KZTreeView32_80", "", WS_POPUP | WS_VISIBLE, 0, 0, 300, 300, 0, 0, nullptr, nullptr);
    ASSERT_EQ(KZROI_FindListLoadTree(own, 0, 0, nullptr), 0);
    const auto walk = [&](uintptr_t way, HTREEITEM from) {
        return static_cast<HTREEITEM>(SendMessageA(own, TVM_GETNEXTITEM, way, from));
    };
    const HTREEITEM documents = walk(TVGN_ROOT, 0), controls = walk(TVGN_NEXT, documents);
    EXPECT_EQ(walk(TVGN_CARET, 0), documents);
    NMTREEVIEWA expanding;
    expanding.action = TVE_EXPAND;
    expanding.newItem.item = controls;
    for (int32_t i = 0; i < 2; ++i) KZROI_TreeViewExpand(own, 0, &expanding);   // the second time nothing is loaded
    const HTREEITEM dial = walk(TVGN_CHILD, controls);
    EXPECT_EQ(walk(TVGN_NEXT, dial), 0u);
    SendMessageA(own, TVM_SELECTITEM, TVGN_CARET, dial);
    EXPECT_STREQ(KZROI_TreeViewGetPasteText(own, 0), "ProgID");   // it has no name for scripts
    KZROI_TreeViewCleanup(own, 0);
    EXPECT_EQ(KZROI_TreeViewGetPasteText(own, 0), nullptr);
    DestroyWindow(own);
    KZROI_Term();
}

TEST_F(DescribedClass, HasAPageForEachKindOfMember) {
    steps = {[] {
                 EXPECT_EQ(linesOf(3101), std::vector<std::string>{});
                 pressWith(VK_CONTROL, VK_TAB);
             },
             [] {
                 EXPECT_EQ(linesOf(3103).front(), "Ask(long value)");
                 pressWith(VK_CONTROL, VK_TAB);
             },
             [] {
                 EXPECT_EQ(linesOf(3102), std::vector<std::string>{"long Value"});
                 typeKey(VK_ESCAPE);
             }};
    EXPECT_EQ(KZOLE_BrowseClassSheet(idText(dial_class).c_str(), owner_), 0);
    EXPECT_LT(KZOLE_BrowseClassSheet(idText(note_class).c_str(), owner_), 0);   // nobody has described it
}

TEST_F(EmbeddingDialogs, HaveThePageOfTheSystemsOwnControls) {
    KZROI_Init();
    {
        Counted<IClassFactory> factory;
        Counted<IPropertyPage> page;
        ASSERT_EQ(
            DllGetClassObject(ole::property_page_class, IClassFactory::id, reinterpret_cast<void**>(factory.out())),
            S_OK);
        ASSERT_EQ(factory->CreateInstance(nullptr, IPropertyPage::id, reinterpret_cast<void**>(page.out())), S_OK);
        PROPPAGEINFO info;
        EXPECT_EQ(page->GetPageInfo(&info), S_OK);
        EXPECT_EQ(platform::takeUtf8(info.title), "Velmorandine");
        const RECT place{0, 0, 90, 90};
        EXPECT_EQ(page->Deactivate(), E_UNEXPECTED);
        EXPECT_EQ(page->Activate(owner_, &place), S_OK);
        EXPECT_EQ(page->Activate(owner_, &place), E_UNEXPECTED);
        EXPECT_EQ(page->Show(SW_SHOW), S_OK);
    }
    KZROI_Term();
}

}   // namespace
