// The pages of "Insert Object", and what they share.
//
// The page that was shown last is the choice. Until OK nothing of the caller's record changes.

#pragma once

#include <memory>
#include <string>

#include "controls/property_sheets/property_sheet.h"
#include "ole/dialogs/insert_object.h"
#include "toolkit/dialog.h"

namespace ole {

struct InsertChoice {
    KZROI_OLEUIINSERTOBJECT& record;
    const class InsertPage* active = nullptr;
    bool isLink = false, showsIcon = false;
};

class InsertPage {
public:
    InsertPage(InsertChoice& choice, uint16_t dialog, uint32_t title, uint32_t helpTopic)
        : choice_(choice), dialog_(dialog), title_(title), helpTopic_(helpTopic) {}
    virtual ~InsertPage() = default;
    InsertPage& operator=(InsertPage&&) = delete;

    PROPSHEETPAGEA description();   // this stays where it is as long as the sheet

protected:
    virtual void begin() = 0;
    virtual void command(int32_t id, uint16_t what) = 0;
    virtual void show() = 0;    // what the choices are now
    virtual bool apply() = 0;   // into the record; false: it can't be, and the person has been told
    virtual intptr_t handleOther(uint32_t, intptr_t) { return 0; }

    HWND item(int32_t id) const { return GetDlgItem(window_, id); }
    HWND sheet() const { return GetParent(window_); }
    intptr_t tell(int32_t id, uint32_t message, uintptr_t word = 0, intptr_t value = 0) const {
        return SendDlgItemMessageA(window_, id, message, word, value);
    }
    void pressOk() const { SendMessageA(sheet(), PSM_PRESSBUTTON, PSBTN_OK, 0); }

    InsertChoice& choice_;
    HWND window_ = 0;

private:
    static intptr_t procedure(HWND window, uint32_t message, uintptr_t word, intptr_t value);
    intptr_t handle(uint32_t message, uintptr_t word, intptr_t value);
    void help(uint32_t topic) const;

    const uint16_t dialog_;
    const uint32_t title_, helpTopic_;
};

std::unique_ptr<InsertPage> newObjectPage(InsertChoice& choice);
std::unique_ptr<InsertPage> fromFilePage(InsertChoice& choice);
std::unique_ptr<InsertPage> controlPage(InsertChoice& choice);

// What the line that is selected in a list has as its value; -1 for none.
int32_t selectedIn(HWND list);
// False when the list has a line of this text already.
bool addLine(HWND list, const std::string& text, int32_t value);

}   // namespace ole
