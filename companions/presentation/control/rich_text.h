// A presentation whose `processing` is richtext: a letter whose input fields show the current row.
//
// The rich-text engine makes the letter, for a Rowscape as a control that fills its window. It calls `rsMakeRichText` itself when a script
// works with the letter of a DataStore.

#pragma once

#include <functional>

#include "platform/types.h"

struct obThis;

namespace presentation {

struct Presentation;

// Makes the letter when there is none or the description has another, fits it into the window and fills its fields. False for other
// presentations.
bool followRichText(Presentation& presentation);
// Before somebody reads the description: what was written into the letter stands there, too.
void describeRichText(Presentation& presentation);
// One for each row: the pages of all, and printing them. Before each page `asks` answers as an event does. How many were printed, or -1.
int32_t countLetterPages(Presentation& presentation, int32_t job);
int32_t printLetters(Presentation& presentation, int32_t job, int32_t copies, bool isPageUsed,
                     const std::function<int32_t(int32_t page, int32_t copy)>& asks);
HWND richTextWindow(const Presentation& presentation);   // 0 for none
// The rich-text engine's function of that name, which a script may call of the object that shows the letter; null for other presentations.
using LetterFunction = int32_t (*)(obThis* session, int32_t count);
LetterFunction functionOfLetter(const Presentation* presentation, const char* name);

}   // namespace presentation
