// The window of a property sheet or a wizard.
//
// Pages may do anything when they are told something, also end the sheet. So the record stays until the outermost call has
// come back (`Use`), and pages are looked at anew after each question.
//
// sheet_window.cpp has the pages and answers messages, sheet_layout.cpp makes room for them, and property_sheet.cpp runs the
// sheet and knows its keys.

#pragma once

#include <memory>
#include <vector>

#include "controls/property_sheets/page.h"

namespace property_sheets {

enum Control : int32_t {
    ok_button = 1,
    cancel_button = 2,
    help_button = 9,
    tab_control = 1003,
    back_button = 1004,
    next_button = 1005,
    finish_button = 1006,
    line = 1007,
    apply_button = 12321,
};

class Sheet {
public:
    explicit Sheet(const PROPSHEETHEADERA& header);

    class Use {
    public:
        explicit Use(Sheet& sheet) : sheet_(sheet) { ++sheet.uses_; }
        ~Use() {
            if (--sheet_.uses_ == 0 && !IsWindow(sheet_.window_)) delete &sheet_;
        }
        Use& operator=(Use&&) = delete;

    private:
        Sheet& sheet_;
    };

    intptr_t run();   // what `KZPropertySheet` returns
    // As a dialog's procedure does.
    intptr_t handle(HWND window, uint32_t message, uintptr_t word, intptr_t value);

private:
    friend class Use;
    ~Sheet();

    bool is(uint32_t flag) const { return (header_.flags & flag) != 0; }
    HWND item(int32_t id) const { return GetDlgItem(window_, id); }
    int32_t count() const { return static_cast<int32_t>(pages_.size()); }
    bool isPage(int32_t index) const { return index >= 0 && index < count(); }
    PropSheetPage& page(int32_t index) const { return *pages_[static_cast<size_t>(index)]; }
    HWND currentWindow() const { return isPage(current_) ? page(current_).window : 0; }

    void serve();                         // until the sheet is closed
    bool handleKey(const MSG& message);   // false: the message is still to be dispatched
    bool serveKey(const MSG& message);

    void begin();
    void end();
    void setTitle(bool hasPrefix, const char* text);
    void add(const std::shared_ptr<PropSheetPage>& page);
    int32_t addPicture(const PropSheetPage& page) const;   // its place in the tabs' list, -1 for none
    void remove(int32_t index);
    int32_t indexOf(const PropSheetPage* page) const;        // -1: it isn't here
    int32_t given(uintptr_t index, intptr_t handle) const;   // as messages name a page

    intptr_t tell(HWND page, int32_t code, intptr_t value = 0) const;
    bool mayLeaveCurrent() const;                      // asks the current page
    bool goTo(int32_t index, bool mayLeave = false);   // false: the current page refuses
    void goToNextTab(bool backwards);
    void showWizardButtons();
    void focusPage();
    bool apply(bool isLast);   // false: a page refuses
    void press(int32_t button);
    void cancel();
    void enableOwner();
    void close();

    intptr_t answer(uint32_t message, uintptr_t word, intptr_t value);   // PSM_
    void markChanged(HWND page, bool hasChanged);
    void mark(int32_t index, uint32_t flag, bool isSet);

    // ---- sheet_layout.cpp ----
    void removeButtons();
    void makeRoom();

    PROPSHEETHEADERA header_;
    HWND window_ = 0;
    std::vector<std::shared_ptr<PropSheetPage>> waiting_;   // until there is a window
    std::vector<std::shared_ptr<PropSheetPage>> pages_;
    int32_t current_ = -1;
    RECT place_;   // of the pages
    intptr_t result_ = 1;
    bool cantBeUndone_ = false;
    bool eatsKeyUp_ = false;   // of a key that the sheet took
    HWND disabledOwner_ = 0;
    HICON ownIcon_ = 0;
    int32_t uses_ = 0;
};

}   // namespace property_sheets
