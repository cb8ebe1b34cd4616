// A click hits what somebody has aimed at, though things in the window move.
//
// What moves them by his own doing waits until a person who is pressing a button of the mouse has let it go (`afterClick`). A double click is one
// press, and so is a choice from a list or a menu that a click has opened.
//
// A timer's script may move them just before he presses, and people take a moment to see that. Whoever presses sooner has meant what he saw there:
// the press arrives where that is now, and with it all that the mouse does until the button is up, and the second press of a double click. What he
// drops there arrives so, too. When it has gone, the press or the drop is lost with a beep. So a list notes what is seen before it moves (`keepAim`).
// That counts until the change has been painted and the person has had time to see it, or has himself led on by the wheel or a key.

#pragma once

#include <functional>
#include <string_view>

#include "platform/types.h"
#include "toolkit/rectangle.h"

namespace platform {

// At once when none is pressed; else on this thread, when the click is over.
void afterClick(std::function<void()> work);
void finishClick();   // all that waits is done now: a script goes on with places and sizes
bool isClicking();

#pragma GCC visibility push(default)

inline constexpr uint32_t time_to_see = 300;   // milliseconds
// Tells of each item its place in the window, as far as it is seen, and its name.
using TellSeen = std::function<void(const RECT& place, std::string_view name)>;
// One that isn't seen any more may have changed in its place, unless `hasLeft` says of that name that it has gone, or is out of sight. Does nothing
// for a person's own script.
void keepAim(HWND window, std::function<void(const TellSeen& tell)> look,
             std::function<bool(std::string_view name)> hasLeft);

// While scripts hear of a drop, the mouse is where that is now on which somebody has let go.
class Drop {
public:
    Drop();
    ~Drop();
    Drop& operator=(Drop&&) = delete;
    const bool isThere;   // and hasn't gone
};

#pragma GCC visibility pop

}   // namespace platform
