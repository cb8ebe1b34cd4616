// The address book, in which a person chooses who gets a message.

#pragma once

#include <string>
#include <vector>

#include "letter.h"
#include "platform/types.h"

namespace mail {

std::string setting(const std::string& section,
                    const char* key);   // of `mail.ini`; a null key names all keys, with a NUL after each
std::optional<Person> resolve(const std::string& name);   // a name in the book, or an address

// Begins with `recipients`, and leaves there what the person has chosen. False when it was cancelled, or nobody is there to see it.
// Without `mayChoose` it only shows the book.
bool chooseRecipients(HWND owner, const std::string& caption, std::vector<Person>& recipients, bool mayChoose);

}   // namespace mail
