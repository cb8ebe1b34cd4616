/*
 * Shows a modal dialog and gives back its answers as one line of text. The dialog procedure fills
 * the lists and ranges when the dialog is created, and on OK it copies the state of the controls
 * into a string shared by this file. That has to happen before the dialog is ended, because its
 * controls are gone afterwards. Cancelling skips the copy, so the caller gets the empty string set
 * at the start.
 */
#include "order_form.h"

#include "toolkit/bars.h"
#include "toolkit/controls.h"
#include "toolkit/controls/control.h"
#include "toolkit/dialog.h"
#include "toolkit/list_controls.h"
#include "toolkit/user.h"
#include "toolkit/window.h"

using namespace platform;

namespace {

using namespace order_form;

std::string answers;

void addTexts(HWND dialog, int32_t id, uint32_t message, std::initializer_list<const char*> texts) {
    for (const char* each : texts) SendDlgItemMessageA(dialog, id, message, 0, reinterpret_cast<intptr_t>(each));
}

void begin(HWND dialog) {
    addTexts(dialog, place, CB_ADDSTRING, {"Görlitz", "Łódź", "Lüneburg", "東京"});
    addTexts(dialog, carrier, CB_ADDSTRING, {"Bahn", "Schiff", "Straße"});
    addTexts(dialog, articles, LB_ADDSTRING,
             {"Arbeitsplatzleuchte", "Bürodrehstuhl", "Rollcontainer", "Schreibtisch", "Tonerkartusche"});
    CheckDlgButton(dialog, freight, BST_CHECKED);
    SendDlgItemMessageA(dialog, discount, TBM_SETRANGE, 1, static_cast<intptr_t>(halves(0, 10)));
    SendDlgItemMessageA(dialog, weight, PBM_SETPOS, 60, 0);
    SetScrollRange(GetDlgItem(dialog, position), SB_CTL, 0, 10, 1);
}

std::string chosenArticles(HWND dialog) {
    std::string all;
    const HWND list = GetDlgItem(dialog, articles);
    for (uintptr_t i = 0; i < static_cast<uintptr_t>(SendMessageA(list, LB_GETCOUNT, 0, 0)); ++i) {
        // LB_GETTEXT is told no buffer size, so a text must fit with its closing zero. The
        // articles added in `begin` are far shorter than 100 bytes.
        char text[100];
        // LB_GETSEL gives a positive number for a chosen item, 0 for another and -1 on an error;
        // the last two are both skipped.
        if (SendMessageA(list, LB_GETSEL, i, 0) <= 0) continue;
        SendMessageA(list, LB_GETTEXT, i, reinterpret_cast<intptr_t>(text));
        all += (all.empty() ? "" : "+") + std::string(text);
    }
    return all;
}

void readAnswers(HWND dialog) {
    const auto text = [=](int32_t id) { return controls::textOf(GetDlgItem(dialog, id)); };
    // An unanswered field keeps its bar, so an answer can be found by its position: "1||parcel" is
    // an amount of 1 and an empty note.
    answers = text(customer) + "|" + text(place) + "|" + text(carrier) + "|" + chosenArticles(dialog) + "|" +
              text(amount) + "|" + text(note) + "|" + (IsDlgButtonChecked(dialog, parcel) ? "parcel" : "freight") +
              (IsDlgButtonChecked(dialog, in_parts) ? " in parts" : "") + "|" +
              std::to_string(SendDlgItemMessageA(dialog, discount, TBM_GETPOS, 0, 0));
}

intptr_t procedure(HWND dialog, uint32_t message, uintptr_t word, intptr_t) {
    // Returning 1 lets the dialog manager set the first focus itself.
    if (message == WM_INITDIALOG) return begin(dialog), 1;
    if (message != WM_COMMAND) return 0;
    // The low half of the word is the control's number; the high half holds the notification code.
    const int32_t id = lowHalf(static_cast<intptr_t>(word));
    if (id == IDOK) readAnswers(dialog);
    return (id == IDOK || id == IDCANCEL) && EndDialog(dialog, id);
}

}   // namespace

std::string order_form::run(HWND owner) {
    // The string outlives a call, so without this a cancelled form would return the answers of the
    // one before.
    answers.clear();
    DialogBoxParamA(nullptr, atomName(200), owner, procedure, 0);
    return answers;
}
