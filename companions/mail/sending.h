// The other programs that mail needs: `sendmail`, which every mail server brings, and the person's own mail program.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "letter.h"

namespace mail {

bool canSend();                                                                     // there is a `sendmail`
uint32_t send(const std::string& content, const std::vector<Person>& recipients);   // a MAPI_RESULT

// Opens a window for a new message, which has all that is known already. False when there is no such program, or nobody to see it.
bool openComposer(const Letter& letter, const std::vector<std::string>& files);

}   // namespace mail
