#include "address_book.h"

#include <cstring>

#include "platform/near.h"
#include "platform/profile.h"
#include "platform/within_memory.h"
#include "toolkit/dialog.h"
#include "toolkit/list_controls.h"
#include "toolkit/presenter.h"
#include "toolkit/user.h"
#include "toolkit/window.h"
#include "velmorandine/mail.h"

namespace mail {

namespace {

constexpr uint16_t dialog_number = 1900;
enum Control : int32_t { list_of_names = 101, to_button, copy_button, remove_button, list_of_recipients };

struct Choice {
    std::vector<Person>& recipients;
    const std::string& caption;
    const bool mayChoose;
};

std::vector<std::string> namesInBook() {
    std::vector<std::string> names;
    const std::string all = setting("Addresses", nullptr);
    for (size_t start = 0; start < all.size(); start += names.back().size() + 1)
        names.emplace_back(all.c_str() + start);
    return names;
}

void add(HWND dialog, Control list, const std::string& text) {
    SendDlgItemMessageA(dialog, list, LB_ADDSTRING, 0, reinterpret_cast<intptr_t>(text.c_str()));
}

void showRecipients(HWND dialog, const Choice& choice) {
    SendDlgItemMessageA(dialog, list_of_recipients, LB_RESETCONTENT, 0, 0);
    for (const Person& each : choice.recipients)
        add(dialog, list_of_recipients,
            (each.kind == mapi_to     ? ""
             : each.kind == mapi_copy ? "Copy: "
                                      : "Blind copy: ") +
                each.name);
}

void begin(HWND dialog, const Choice& choice) {
    if (!choice.caption.empty()) SetWindowTextA(dialog, choice.caption.c_str());
    for (const std::string& each : namesInBook()) add(dialog, list_of_names, each);
    SendDlgItemMessageA(dialog, list_of_names, LB_SETCURSEL, 0, 0);
    for (const Control each : {to_button, copy_button, remove_button})
        EnableWindow(GetDlgItem(dialog, each), choice.mayChoose);
    showRecipients(dialog, choice);
}

void addSelected(HWND dialog, Choice& choice, uint32_t kind) {
    const intptr_t place = SendDlgItemMessageA(dialog, list_of_names, LB_GETCURSEL, 0, 0);
    const intptr_t length =
        place < 0 ? 0 : SendDlgItemMessageA(dialog, list_of_names, LB_GETTEXTLEN, static_cast<uintptr_t>(place), 0);
    if (length <= 0) return;
    std::string name(static_cast<size_t>(length) + 1, '\0');
    SendDlgItemMessageA(dialog, list_of_names, LB_GETTEXT, static_cast<uintptr_t>(place),
                        reinterpret_cast<intptr_t>(name.data()));
    name.resize(static_cast<size_t>(length));
    std::optional<Person> person = resolve(name);
    if (!person) {
        MessageBoxA(dialog, ("The address book has no address for " + name + ".").c_str(), "Address Book",
                    MB_ICONEXCLAMATION);
        return;
    }
    person->kind = kind;
    choice.recipients.push_back(std::move(*person));
    showRecipients(dialog, choice);
}

void removeSelected(HWND dialog, Choice& choice) {
    const intptr_t place = SendDlgItemMessageA(dialog, list_of_recipients, LB_GETCURSEL, 0, 0);
    if (place < 0 || place >= static_cast<intptr_t>(choice.recipients.size())) return;
    choice.recipients.erase(choice.recipients.begin() + place);
    showRecipients(dialog, choice);
}

void press(HWND dialog, Choice& choice, int32_t control) {
    switch (control) {
    case to_button: return addSelected(dialog, choice, mapi_to);
    case copy_button: return addSelected(dialog, choice, mapi_copy);
    case remove_button: return removeSelected(dialog, choice);
    case IDOK:
    case IDCANCEL: EndDialog(dialog, control); return;
    default: return;
    }
}

intptr_t answer(HWND dialog, uint32_t message, uintptr_t word, intptr_t value) {
    return withinMemory<intptr_t>(0, [&]() -> intptr_t {
        if (message == WM_INITDIALOG) {
            SetWindowLongA(dialog, DWL_USER, value);
            begin(dialog, *reinterpret_cast<const Choice*>(value));
            return 1;
        }
        if (message != WM_COMMAND || platform::highHalf(static_cast<intptr_t>(word)) != 0) return 0;
        press(dialog, *nearPointer<Choice>(static_cast<uint32_t>(GetWindowLongA(dialog, DWL_USER))),
              platform::lowHalf(static_cast<intptr_t>(word)));
        return 1;
    });
}

}   // namespace

std::string setting(const std::string& section, const char* key) {
    for (uint32_t size = 1024;; size *= 4) {
        std::string value(size, '\0');
        const uint32_t length = GetPrivateProfileStringA(section.c_str(), key, "", value.data(), size, "mail.ini");
        if (length + 2 >= size && size < 1 << 24) continue;
        value.resize(length);
        return value;
    }
}

std::optional<Person> resolve(const std::string& name) {
    if (name.find('@') != std::string::npos) return personIn(name);
    const std::string known = name.empty() ? "" : setting("Addresses", name.c_str());
    std::optional<Person> person = known.empty() ? std::nullopt : personIn(known);
    if (person && person->name == person->address) person->name = name;
    return person;
}

bool chooseRecipients(HWND owner, const std::string& caption, std::vector<Person>& recipients, bool mayChoose) {
    if (platform::presenting::isNobodyThere()) return false;
    std::vector<Person> chosen = recipients;
    Choice choice{chosen, caption, mayChoose};
    if (DialogBoxParamA(nullptr, platform::atomName(dialog_number), owner, answer,
                        reinterpret_cast<intptr_t>(&choice)) != IDOK)
        return false;
    recipients = std::move(chosen);
    return true;
}

}   // namespace mail
