// "Create New": the classes whose documents can be embedded. Each line's value is the place of its class in `classes_`.

#include <vector>

#include "ole/dialogs/change_icon.h"
#include "ole/dialogs/class_browser.h"
#include "ole/dialogs/class_walk.h"
#include "ole/dialogs/file_choice.h"
#include "ole/dialogs/icon_metafile.h"
#include "ole/dialogs/insert_pages.h"
#include "ole/dialogs/picture_windows.h"
#include "platform/components.h"
#include "platform/resources.h"
#include "toolkit/embedding/texts.h"
#include "toolkit/list_controls.h"

using namespace platform;

namespace ole {
namespace {

enum Control : int32_t {
    class_list = 2103,
    icon_check = 2104,
    icon_box = 2110,
    change_button = 2131,
    browse_button = 2128,
    result_image = 2120,
    result_text = 2123,
};

// An entry stays at its place in `classes_` for the page's life, because the list's lines refer to
// it by number. The class is kept as text for browseClass and as a GUID for the icon and the
// caller's record.
struct Line {
    std::string name, classId;
    GUID id;
    IconPicture icon;   // made when it is first shown
};

class NewObjectPage final : public InsertPage {
public:
    explicit NewObjectPage(InsertChoice& choice) : InsertPage(choice, 32242, 8038, 309) {}

private:
    void begin() override {
        // The line gets the number that its class is about to have, and the class is pushed only
        // if the line was added. With three classes present the new line carries 3 and its class
        // lands in classes_[3]. Pushing a class without its line would shift all later ones.
        const auto add = [&](const KZOLE_CLASSRECORD& record) {
            if (!addLine(item(class_list), record.name, static_cast<int32_t>(classes_.size()))) return 0;
            GUID id;
            CLSIDFromString(embedding::wideText(record.classId).c_str(), &id);
            classes_.push_back({record.name, record.classId, id, IconPicture()});
            return 0;
        };
        // Both walks use the same `add`, so the places of the second go on where the first
        // stopped.
        KZOLE_WalkOle1Classes(choice_.record.excluded, nullptr, add);
        KZOLE_WalkClsidKeys(insertable_classes, choice_.record.excluded, nullptr, add);
        // LB_SETCURSEL sends no LBN_SELCHANGE, so this alone doesn't bring show() about. In an
        // empty list it selects nothing, and selected() then answers null.
        tell(class_list, LB_SETCURSEL, 0);
    }

    // The pointer leads into `classes_`, which grows only in begin(), so it holds while a command
    // is handled. Null when no line is selected; callers have to check.
    Line* selected() {
        const int32_t place = selectedIn(item(class_list));
        return place < 0 ? nullptr : &classes_[static_cast<size_t>(place)];
    }

    void show() override {
        Line* const line = selected();
        CheckDlgButton(window_, icon_check, choice_.showsIcon);
        for (const int32_t id : {icon_box, change_button}) {
            ShowWindow(item(id), choice_.showsIcon ? SW_SHOW : SW_HIDE);
            EnableWindow(item(id), choice_.showsIcon && line);
        }
        // Loading an icon is put off until its line is shown as an icon, so a long list opens
        // without loading them all. If none was made, the next show() asks again.
        if (line && choice_.showsIcon && !line->icon.get())
            line->icon = IconPicture(OleGetIconOfClass(line->id, nullptr, 1));
        // The box only borrows the picture, the line goes on owning it. 0 empties the box.
        tell(icon_box, show_picture, line && choice_.showsIcon ? line->icon.get() : 0);
        EnableWindow(item(browse_button), line != nullptr);
        constexpr uint32_t as_content = 32400, as_icon = 32401, nothing = 32411;
        SetDlgItemTextA(
            window_, result_text,
            line ? textWith(choice_.showsIcon ? as_icon : as_content, line->name).c_str() : findString(nothing));
        tell(result_image, show_picture, choice_.showsIcon ? image_icon : image_embedded);
    }

    void command(int32_t id, uint16_t what) override {
        switch (id) {
        case class_list:
            if (what == LBN_SELCHANGE) show();
            if (what == LBN_DBLCLK) pressOk();
            break;
        case icon_check:
            choice_.showsIcon = IsDlgButtonChecked(window_, icon_check) != 0;
            show();
            break;
        case change_button: changeIconOf(selected()); break;
        case browse_button:
            if (const Line* line = selected()) browseClass(sheet(), insertable_kind, line->classId);
            break;
        default: break;
        }
    }

    void changeIconOf(Line* line) {
        if (!line) return;
        // release() hands the picture to the dialog's record, and the one found there afterwards
        // is taken back whatever changeIcon answers, so a single owner remains. show() has to
        // follow, as the icon box still holds the earlier handle.
        KZOLE_CHANGEICON change{window_, CIF_SELECTCURRENT | (choice_.record.help ? CIF_SHOWHELP : 0),
                                line->icon.release(), line->id, ""};
        changeIcon(&change);
        line->icon = IconPicture(change.icon);
        show();
    }

    bool apply() override {
        Line* const line = selected();
        if (!line) return false;   // the page says that nothing is selected
        KZROI_OLEUIINSERTOBJECT& record = choice_.record;
        record.isNew = true;
        record.isFile = record.isControl = record.isLink = false;
        record.showsIcon = choice_.showsIcon;
        record.classId = line->id;
        // The picture passes to the caller's record here, so the page no longer frees it. When the
        // content is shown, the record gets 0 and the line keeps its icon.
        record.icon = choice_.showsIcon ? line->icon.release() : 0;
        return true;
    }

    std::vector<Line> classes_;
};

}   // namespace

std::unique_ptr<InsertPage> newObjectPage(InsertChoice& choice) {
    return std::make_unique<NewObjectPage>(choice);
}

}   // namespace ole
