// Objects on the clipboard, dragged with the mouse, and side by side in a window.

#include "control_site.h"
#include "ole/application.h"
#include "ole/controls/document_window.h"
#include "platform/global.h"
#include "sample_object.h"
#include "toolkit/clipboard_text.h"
#include "toolkit/input.h"
#include "toolkit/window.h"

namespace {

using platform::Counted;

// A COLORREF keeps red in its lowest byte, so 0xFF0000 is blue, and a note file that holds 65280
// (0x00FF00) is green.
constexpr COLORREF green = 0x00FF00, blue = 0xFF0000;

class ExchangedObjects : public Notes {
protected:
    ExchangedObjects() { KZROI_Init(); }
    ~ExchangedObjects() override {
        // Emptying the clipboard lets go of what a copy left there, and that has to happen while
        // the library is still started.
        OleSetClipboard(nullptr);
        KZROI_Term();
    }
    // Colours the note through Note::newest, so the insertion must have made one. A failed ASSERT
    // leaves only this helper, and the calling test goes on.
    static void insertNote(const PlacedControl& control, COLORREF color) {
        const ROIINSERTCLASSINFO info{"Sample.Note"};
        ASSERT_EQ(KZROI_ControlInsertClass(control.get(), &info), 0);
        Note::newest->setColor(static_cast<int32_t>(color));
    }
    // Fetches each format it counts, so one that is offered but can't be delivered fails the test
    // instead of merely adding to the number.
    static int32_t countOfFormats() {
        Counted<IDataObject> data;
        Counted<IEnumFORMATETC> formats;
        EXPECT_EQ(OleGetClipboard(data.out()), S_OK);
        EXPECT_EQ(data->EnumFormatEtc(DATADIR_GET, formats.out()), S_OK);
        FORMATETC format;
        int32_t count = 0;
        while (formats->Next(1, &format, nullptr) == S_OK) {
            STGMEDIUM medium;
            EXPECT_EQ(data->GetData(&format, &medium), S_OK) << format.format;
            // The receiver of a medium has to free it, whatever kind it is.
            ReleaseStgMedium(&medium);
            ++count;
        }
        return count;
    }
};

TEST_F(ExchangedObjects, AreCutAndPasted) {
    const PlacedControl target;
    // Starts as true, so the check below proves that the call wrote its answer.
    int32_t can = 1;
    EXPECT_EQ(KZROI_ControlCanPaste(target.get(), &can), 0);
    EXPECT_FALSE(can);
    EXPECT_EQ(ole::numberOf(KZROI_ControlClipboardCopy(target.get())), -1);   // nothing to copy
    {
        // The source is destroyed with this block, so what is pasted later can come only from the
        // clipboard.
        const PlacedControl source;
        insertNote(source, green);
        ASSERT_EQ(KZROI_ControlClipboardCut(source.get()), 0);
        EXPECT_FALSE(source->hasObject());
    }
    EXPECT_EQ(Note::count, 0);   // no program runs for the clipboard
    EXPECT_EQ(countOfFormats(), 5);
    ASSERT_TRUE(OpenClipboard(0));
    EXPECT_EQ(platform::takeClipboardText(), "Coloured Note");
    CloseClipboard();

    EXPECT_EQ(KZROI_ControlCanPaste(target.get(), &can), 0);
    EXPECT_TRUE(can);
    // An embedded object has no file to link to, so only the plain paste is offered, and asking
    // for the link anyway gives -1.
    EXPECT_EQ(KZROI_ControlCanPasteLink(target.get(), &can), 0);
    EXPECT_FALSE(can);
    EXPECT_EQ(ole::numberOf(KZROI_ControlClipboardPasteLink(target.get())), -1);
    ASSERT_EQ(KZROI_ControlClipboardPaste(target.get()), 0);
    EXPECT_TRUE(target.place->wasTold("ObjectReplaced"));
    EXPECT_EQ(target.color(), green);

    // A mere text destroys no document.
    ASSERT_TRUE(OpenClipboard(0));
    // Takes away the formats of the note, which leaves the text alone. The paste then fails before
    // it touches the green note in the target.
    EmptyClipboard();
    platform::putClipboardText("12.50");
    CloseClipboard();
    EXPECT_EQ(ole::numberOf(KZROI_ControlClipboardPaste(target.get())), -1);
    EXPECT_EQ(target.color(), green);
}

TEST_F(ExchangedObjects, StayLinkedToTheirFile) {
    const std::u16string path = file("prices.note", "65280");
    // Narrows each UTF-16 unit by itself, which is right only while the path is plain ASCII.
    const std::string name(path.begin(), path.end());
    const PlacedControl source, target;
    ROIINSERTINFO info;
    info.file = name.c_str();
    info.isLink = 1;
    ASSERT_EQ(KZROI_ControlInsert(source.get(), &info), 0);
    ASSERT_EQ(KZROI_ControlClipboardCopy(source.get()), 0);
    // A linked object brings two formats more than the five of the embedded one in
    // AreCutAndPasted.
    EXPECT_EQ(countOfFormats(), 7);
    ASSERT_EQ(KZROI_ControlClipboardPasteLink(target.get()), 0);
    ASSERT_TRUE(target->link);
    BSTR linked = nullptr;
    EXPECT_EQ(target->link->GetSource(&linked, nullptr), S_OK);
    EXPECT_EQ(platform::takeUtf8(linked), name);
    EXPECT_EQ(target.color(), green);
}

// Storages on the clipboard may come from anywhere: each is damaged somewhere, or cut.
TEST_F(ExchangedObjects, AreCheckedWhenTheyArrive) {
    const PlacedControl source, target;
    insertNote(source, green);
    ASSERT_EQ(KZROI_ControlClipboardCopy(source.get()), 0);
    // Registering a name again gives the number it already has, so this finds the format under
    // which the control put its storage.
    const uint32_t format = RegisterClipboardFormatA("Embedded Object");
    ASSERT_TRUE(OpenClipboard(0));
    const HGLOBAL there = GetClipboardData(format);
    // The block belongs to the clipboard and is gone once that is emptied, so the bytes are copied
    // while it is open.
    const std::string bytes(static_cast<const char*>(GlobalLock(there)), GlobalSize(there));
    GlobalUnlock(there);
    CloseClipboard();
    uint32_t random = 7;
    // The fixed seed repeats the same damage in every run. The product wraps at 32 bits, and the
    // division drops the weak low bits, so results stay under 65536 even for a larger limit. The
    // limit must not be 0, because it is a divisor.
    const auto next = [&](size_t below) { return (random = random * 1664525 + 1013904223) / 65536 % below; };
    for (int round = 0; round < 500; ++round) {
        // Rounds 0, 4, 8 and so on, 125 of the 500, are cut at a random length that may be 0; the
        // others keep their full length.
        std::string damaged = bytes.substr(0, round % 4 ? bytes.size() : next(bytes.size()));
        // Four bytes are overwritten, perhaps one of them twice. An empty string is skipped, since
        // next(0) would divide by zero.
        for (size_t i = 0; i < 4 && !damaged.empty(); ++i) damaged[next(damaged.size())] = static_cast<char>(next(256));
        // The extra byte keeps the block from having size 0 when everything was cut away, for such
        // a block can't be locked and written.
        const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, static_cast<uint32_t>(damaged.size()) + 1);
        std::copy(damaged.begin(), damaged.end(), static_cast<char*>(GlobalLock(block)));
        GlobalUnlock(block);
        ASSERT_TRUE(OpenClipboard(0));
        EmptyClipboard();
        // Once this succeeds the system owns the block, so it isn't freed here.
        ASSERT_TRUE(SetClipboardData(format, block));
        CloseClipboard();
        KZROI_ControlClipboardPaste(target.get());   // whatever it answers
    }
}

// Two places beside each other in a window, each with a child window.
class DraggedObjects : public ExchangedObjects {
protected:
    // The top window starts at (100, 100) on the screen. The left child therefore covers x from
    // 100 to 199 and the right one from 200 to 299, both with y from 100 to 199; the points for
    // dragging are chosen from this.
    DraggedObjects() {
        const WNDCLASSA look{.name = "DragTest", .procedure = procedure};
        RegisterClassA(&look);
        top_ = CreateWindowExA(0, "DragTest", "", WS_POPUP | WS_VISIBLE, 100, 100, 200, 100, 0, 0, nullptr, this);
        for (const int32_t x : {0, 100})
            (x ? right : left) =
                CreateWindowExA(0, "DragTest", "", WS_CHILD | WS_VISIBLE, x, 0, 100, 100, top_, 0, nullptr, nullptr);
        SetActiveWindow(top_);
    }
    // Destroying the top window destroys both children with it, and this runs before the base
    // class ends the library.
    ~DraggedObjects() override { DestroyWindow(top_); }

    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value) {
        return DefWindowProcA(window, message, word, value);
    }
    // All that waits is taken by the loop of the dragging itself.
    static int32_t drag(
        const PlacedControl& source, POINT to, const std::function<void()>& meanwhile = [] {}) {
        // The press at (150, 150) lies in the left window and is served at once, so the button is
        // down when the dragging begins. The moves, what `meanwhile` adds and the release stay
        // queued in that order.
        testing_platform::pressButton({150, 150});
        testing_platform::serveMessages();
        testing_platform::moveMouse({155, 150});
        testing_platform::moveMouse(to);
        meanwhile();
        testing_platform::releaseButton(to);
        // The answer is 2 when the object moved away and 1 when Escape broke it off. It is 0 for a
        // copy as well as for a refused drop, so a copy shows only in the target.
        return ole::numberOf(KZROI_ControlDoDragDrop(source.get()));
    }
    static constexpr POINT on_left{160, 160}, on_right{250, 150}, outside{500, 500};

    HWND top_ = 0, left = 0, right = 0;
};

TEST_F(DraggedObjects, MoveOrAreCopied) {
    const PlacedControl source, target;
    // Place::Window hands out these windows, so they are set before the controls become drop
    // targets.
    source.place->window = left;
    target.place->window = right;
    insertNote(source, blue);
    EXPECT_EQ(KZROI_ControlSetIsDropTarget(source.get(), 1), 0);
    EXPECT_EQ(KZROI_ControlSetIsDropTarget(target.get(), 1), 0);

    EXPECT_EQ(drag(source, on_left), 0);   // back on itself
    EXPECT_EQ(drag(source, outside), 0);
    EXPECT_EQ(drag(source, on_right, [] { testing_platform::pressKey(VK_ESCAPE); }), 1);
    // Keys stay down until they are released and served; otherwise the next drag would begin with
    // Escape held.
    testing_platform::releaseKey(VK_ESCAPE);
    testing_platform::serveMessages();
    EXPECT_FALSE(target->hasObject());
    target.place->answer = -1;   // the window's event refuses
    EXPECT_EQ(drag(source, on_right), 0);
    EXPECT_FALSE(target->hasObject());
    target.place->answer = 0;

    // Holding Control turns the move into a copy, after which both places show blue.
    testing_platform::pressKey(VK_CONTROL);
    testing_platform::serveMessages();
    EXPECT_EQ(drag(source, on_right), 0);
    testing_platform::releaseKey(VK_CONTROL);
    testing_platform::serveMessages();
    EXPECT_EQ(target.color(), blue);
    EXPECT_EQ(source.color(), blue);
    // The notices pile up over all the drags so far, so this proves that each kind came at least
    // once, but not in which order.
    const std::vector<int32_t> all = target.place->notices;
    for (const int32_t notice : {notice_drag_enter, notice_drag_within, notice_drag_leave, notice_drag_drop})
        EXPECT_NE(std::ranges::find(all, notice), all.end()) << notice;

    // After this, insertNote can reach only a note made by the coming insertion, not one left from
    // the copying.
    Note::newest = nullptr;
    insertNote(source, green);
    EXPECT_EQ(drag(source, on_right), 2);
    EXPECT_EQ(target.color(), green);
    EXPECT_FALSE(source->hasObject());
}

TEST_F(DraggedObjects, KnowWhoElseIsInTheWindow) {
    const PlacedControl first, second, empty;
    insertNote(first, green);
    insertNote(second, blue);
    // Numbers are given in order of entry, and entering again returns the old one. The empty
    // control takes number 2 but has no object, so the enumeration below passes over it.
    EXPECT_EQ(ole::enterDocumentWindow(top_, *first.get()), 1);
    EXPECT_EQ(ole::enterDocumentWindow(top_, *empty.get()), 2);
    EXPECT_EQ(ole::enterDocumentWindow(top_, *second.get()), 3);
    EXPECT_EQ(ole::enterDocumentWindow(top_, *first.get()), 1);
    const auto container = ole::containerOf(top_);
    const auto controls = platform::query<IVBGetControl>(container.get());
    ASSERT_TRUE(controls);
    const auto colorsOf = [&](uint32_t which) {
        Counted<IEnumUnknown> all;
        EXPECT_EQ(controls->GetControl(0, which, all.out()), S_OK);
        std::vector<COLORREF> colors;
        // The second round proves that Reset starts again from the beginning, which is why two
        // objects give four colours.
        for (int round = 0; round < 2; ++round) {
            for (Counted<IUnknown> each; all->Next(1, each.out(), nullptr) == S_OK;)
                colors.push_back(colorOf(each.get()));
            EXPECT_EQ(all->Skip(1), S_FALSE);
            all->Reset();
        }
        return colors;
    };
    EXPECT_EQ(colorsOf(0), (std::vector<COLORREF>{green, blue, green, blue}));
    EXPECT_EQ(colorsOf(GC_WCH_FREVERSEDIR), (std::vector<COLORREF>{blue, green, blue, green}));
}

}   // namespace
