// "Insert Control": the controls of other makers, each with its small picture. A person can also register further ones here.
//
// Each line's value is the place of its class in `controls_`.

#include <algorithm>
#include <vector>

#include "ole/controls/wait_pointer.h"
#include "ole/dialogs/class_browser.h"
#include "ole/dialogs/class_walk.h"
#include "ole/dialogs/control_registration.h"
#include "ole/dialogs/file_choice.h"
#include "ole/dialogs/insert_pages.h"
#include "ole/dialogs/picture_windows.h"
#include "ole/dialogs/toolbox_pictures.h"
#include "platform/components.h"
#include "platform/resources.h"
#include "toolkit/contexts.h"
#include "toolkit/controls.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/list_controls.h"

using namespace platform;

namespace ole {
namespace {

enum Control : int32_t {
    control_list = 2114,
    register_button = 2115,
    unregister_button = 2116,
    browse_button = 2129,
    result_image = 2121,
    result_text = 2124,
};
// The picture begins 2 to the right of the line's edge and is at most 21 wide, so it ends at 23
// and the text at 25 stays clear of it. `around_picture` is the 1 above the picture and 2 below.
constexpr int32_t picture_width = 21, text_inset = 25, around_picture = 3, highest_line = 45;

// The page owns the bitmap, not the line: copies share the handle, and clear deletes it.
struct Line {
    KZOLE_CLASSRECORD record;
    GUID id;
    SIZE pictureSize;
    HBITMAP picture;
};

class ControlPage final : public InsertPage {
public:
    explicit ControlPage(InsertChoice& choice) : InsertPage(choice, 32243, 8040, 311) {}
    ~ControlPage() override { clear(); }

private:
    void clear() {
        for (const Line& line : controls_)
            if (line.picture) DeleteObject(line.picture);
        controls_.clear();
    }

    void begin() override { fill(); }

    // Builds the list anew from the registry. The list box is emptied before `controls_`, since
    // its items refer to places in there.
    void fill() {
        tell(control_list, WM_SETREDRAW, 0);
        tell(control_list, LB_RESETCONTENT);
        clear();
        const int32_t height = KZOLE_WalkClsidKeys(
            control_classes, choice_.record.excluded, nullptr, [&](const KZOLE_CLASSRECORD& record) {
                // The value is the place that the push_back below will fill. If the line can't be
                // added, nothing is appended either, and the two stay in step.
                if (!addLine(item(control_list), record.name, static_cast<int32_t>(controls_.size()))) return 0;
                Line line{record, {}, {}, toolboxPicture(record.classId, {})};
                // The answer needs no look, as the walk has already converted the same text.
                CLSIDFromString(embedding::wideText(record.classId).c_str(), &line.id);
                BITMAP shape{};
                if (line.picture) GetObjectA(line.picture, sizeof shape, &shape);
                line.pictureSize = {std::min(shape.width, picture_width), shape.height};
                controls_.push_back(line);
                // The walk returns the largest of these answers, which becomes the height of the
                // lines: a picture 20 high asks for 23. One 60 high asks for 63, and the limit
                // below makes it 45.
                return shape.height + around_picture;
            });
        const auto usual = static_cast<int32_t>(tell(control_list, LB_GETITEMHEIGHT));
        tell(control_list, LB_SETITEMHEIGHT, 0, std::clamp(height, usual, highest_line));
        tell(control_list, LB_SETCURSEL, 0);
        tell(control_list, WM_SETREDRAW, 1);
        InvalidateRect(item(control_list), nullptr, 1);
    }

    // The pointer leads into `controls_` and is good until the next fill. Null when nothing is
    // selected.
    const Line* selected() const {
        const int32_t place = selectedIn(item(control_list));
        return place < 0 ? nullptr : &controls_[static_cast<size_t>(place)];
    }

    // Brings the text and the buttons in line with the selection. fill doesn't do this, so command
    // calls it after each fill.
    void show() override {
        const Line* const line = selected();
        constexpr uint32_t inserts = 32409, nothing = 32411;
        SetDlgItemTextA(window_, result_text,
                        line ? textWith(inserts, line->record.name).c_str() : findString(nothing));
        tell(result_image, show_picture, image_embedded);
        for (const int32_t id : {browse_button, unregister_button}) EnableWindow(item(id), line != nullptr);
    }

    // `line` may be null, and registering needs none. After a fill it must not be used any more,
    // and the cases that fill don't do so.
    void command(int32_t id, uint16_t what) override {
        const Line* const line = selected();
        switch (id) {
        case control_list:
            if (what == LBN_SELCHANGE) show();
            if (what == LBN_DBLCLK) pressOk();
            break;
        case browse_button:
            if (line) browseClass(sheet(), control_kind, line->record.classId);
            break;
        case register_button:
            if (!registerControl(sheet())) break;
            fill();
            show();
            break;
        case unregister_button:
            if (!line || !unregisterControl(sheet(), line->record.name, line->record.server)) break;
            fill();
            show();
            break;
        default: break;
        }
    }

    intptr_t handleOther(uint32_t message, intptr_t value) override {
        if (message != WM_DRAWITEM) return 0;
        draw(*reinterpret_cast<const DRAWITEMSTRUCT*>(value));
        return 1;
    }

    // Paints the background first, as text and picture lie on it, and the focus last.
    void draw(const DRAWITEMSTRUCT& drawn) const {
        if (drawn.itemData >= controls_.size()) return;   // an empty list shows its focus
        const Line& line = controls_[drawn.itemData];
        const bool isSelected = drawn.state & ODS_SELECTED;
        FillRect(drawn.context, &drawn.place, GetSysColorBrush(isSelected ? COLOR_HIGHLIGHT : COLOR_WINDOW));
        SetTextColor(drawn.context, GetSysColor(isSelected ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
        SetBkMode(drawn.context, TRANSPARENT);
        RECT text = drawn.place;
        text.left += text_inset;
        DrawTextA(drawn.context, line.record.name.c_str(), -1, &text, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
        // The width was limited in fill. The height is limited here to that of the line, so a
        // picture higher than 45 loses its lower part instead of running into the next line.
        if (line.picture)
            BitBlt(drawn.context, drawn.place.left + 2, drawn.place.top + 1, line.pictureSize.cx,
                   std::min(line.pictureSize.cy, drawn.place.height()), OnBitmap(drawn.context, line.picture), 0, 0,
                   SRCCOPY);
        if (drawn.state & ODS_FOCUS) DrawFocusRect(drawn.context, &drawn.place);
    }

    // Sets all the marks of the shared record, because another page may have left its own there.
    // False leaves the record as it was.
    bool apply() override {
        const Line* const line = selected();
        if (!line) return false;   // the page says that nothing is selected
        KZROI_OLEUIINSERTOBJECT& record = choice_.record;
        record.isControl = true;
        record.isNew = record.isFile = record.isLink = record.showsIcon = false;
        record.classId = line->id;
        record.icon = 0;
        return true;
    }

    // Between two calls of clear this is only appended to, which keeps the values of the list's
    // items right.
    std::vector<Line> controls_;
};

}   // namespace

std::unique_ptr<InsertPage> controlPage(InsertChoice& choice) {
    return std::make_unique<ControlPage>(choice);
}

}   // namespace ole
