// What the run time asks of the display, and the thread that does it.

#include "display.h"

#include <algorithm>
#include <chrono>
#include <cstring>
#include <exception>

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>
#include <xcb/render.h>
#include <xcb/xcb_icccm.h>

#include "toolkit/input.h"

namespace display {

namespace {

// The keymap mask brings the state of all keys right after the focus comes in, since what was
// pressed in other windows before isn't reported here.
constexpr uint32_t window_events = XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_STRUCTURE_NOTIFY |
                                   XCB_EVENT_MASK_FOCUS_CHANGE | XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE |
                                   XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE |
                                   XCB_EVENT_MASK_POINTER_MOTION | XCB_EVENT_MASK_LEAVE_WINDOW |
                                   XCB_EVENT_MASK_PROPERTY_CHANGE | XCB_EVENT_MASK_KEYMAP_STATE;

bool isPopup(const ShownWindow& shown) {
    return shown.look.kind == Kind::popup;
}

}   // namespace

// Runs in the caller's thread and may use the connection freely only because the display's own
// thread is started at the very end, when all that its loop touches exists. Without a display
// nothing is set up and no thread starts, so the caller has to check `isOpen` before using the
// object.
Display::Display(Desk& desk, int32_t scale) : desk_(desk) {
    if (!isOpen()) return;
    scale_ = scale > 0 ? scale : connection_.scaleOfDisplay();
    const uint32_t changes = XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_change_window_attributes(connection_.server, connection_.screen->root, XCB_CW_EVENT_MASK, &changes);
    clipboard_ = std::make_unique<Clipboard>(connection_);
    dragging_ = std::make_unique<Dragging>(connection_, *clipboard_);
    keyboard_ = std::make_unique<Keyboard>(connection_);
    const auto write = [this](xcb_window_t window, std::string_view text) {
        while (!text.empty()) {   // a key of its own for each character
            // Bytes of the form 10xxxxxx continue a UTF-8 character. For "é", which is C3 A9, the
            // size grows to 2 and both bytes go out as one key.
            size_t size = 1;
            while (size < text.size() && (text[size] & 0xC0) == 0x80) ++size;
            const std::string character(text.substr(0, size));
            // The release carries no text, otherwise each character would be entered twice.
            for (const bool down : {true, false}) desk_.key(numberOf(window), 0, down ? character : "", 0, down);
            text.remove_prefix(size);
        }
    };
    method_ = std::make_unique<InputMethod>(
        connection_, [this](const xcb_generic_event_t& event) { handle(event); }, write);
    xcb_cursor_context_new(connection_.server, connection_.screen, &cursors_);
    context_ = xcb_generate_id(connection_.server);
    // With graphics exposures left on, each copy of an area made with this context would bring an
    // additional event.
    const uint32_t none = 0;
    xcb_create_gc(connection_.server, context_, connection_.screen->root, XCB_GC_GRAPHICS_EXPOSURES, &none);
    readScreen();
    // It must not block: the loop in `run` reads it after each `poll`, also when it was the server
    // that had something to say and the count is still 0.
    wake_ = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    // The thread keeps using `this`, so the object must not be destroyed while the process runs.
    std::thread([this] { run(); }).detach();   // it lasts as long as the process
}

// Also when a monitor comes or goes, or a panel of the desktop.
void Display::readScreen() {
    xcb_connection_t* const server = connection_.server;
    const xcb_window_t root = connection_.screen->root;
    const auto size = answer(xcb_get_geometry_reply(server, xcb_get_geometry(server, root), nullptr));
    if (!size) return;
    const Box whole = fromScreen(0, 0, size->width, size->height);
    // The whole screen counts as work area unless the window manager states one.
    Screen now{whole.width, whole.height, whole, scale_};
    // The property holds four numbers for each virtual desktop; only those of the first are read.
    // A shorter value is ignored.
    const auto work = connection_.property(root, "_NET_WORKAREA", 4);
    if (work && xcb_get_property_value_length(work.get()) == 16) {
        int32_t values[4];
        std::memcpy(values, xcb_get_property_value(work.get()), sizeof values);
        now.work = fromScreen(values[0], values[1], values[2], values[3]);
    }
    // Taken only for the assignment, after the round trips to the server, so that `screen` in
    // another thread doesn't wait for them.
    const std::lock_guard guard(lock_);
    screen_ = now;
}

// ---- jobs ------------------------------------------------------------------------------------------

void Display::later(Job job) {
    {
        const std::lock_guard guard(lock_);
        jobs_.push_back(std::move(job));
    }
    // The count stays in the descriptor until it is read. A job that is queued just before the
    // loop goes to sleep therefore still wakes it.
    eventfd_write(wake_, 1);
}

// Looks the window up when the job runs, not when it is queued, so a job for a window that was
// closed in between does nothing. Jobs run in the order in which they came, and `open` queues the
// making of the window first; hence `shown.window` is set by the time a job from here gets to it.
void Display::with(HWND window, std::function<void(ShownWindow&)> job) {
    later([this, window, job = std::move(job)] {
        if (const auto shown = find(window)) job(*shown);
    });
}

// Works through the queue until it is empty, including what the jobs themselves add, and tells
// whether there was anything to do.
bool Display::runJobs() {
    bool any = false;
    for (;; any = true) {
        Job job;
        {
            // Held only while a job is taken out. Jobs call `find` and the like, which take the
            // same lock, and it can't be taken twice by one thread.
            const std::lock_guard guard(lock_);
            if (jobs_.empty()) return any;
            job = std::move(jobs_.front());
            jobs_.pop_front();
        }
        job();
    }
}

// Of the moves that have arrived, only the last one counts: while a button is held, each asks the server what is seen there, and that one may be
// far away.
Answer<xcb_generic_event_t> Display::nextEvent() {
    // Gives the window of a move, and 0 for other events and for none, so that the loop below can
    // test both with one value.
    const auto moveIn = [](const Answer<xcb_generic_event_t>& event) {
        const bool isMove = event && (event->response_type & 0x7F) == XCB_MOTION_NOTIFY;
        return isMove ? reinterpret_cast<const xcb_motion_notify_event_t&>(*event).event : xcb_window_t{0};
    };
    // An event that was read ahead comes first, which keeps the order of the server.
    auto event = ahead_ ? std::move(ahead_) : answer(xcb_poll_for_event(connection_.server));
    while (const xcb_window_t window = moveIn(event)) {
        // Looks only at what xcb has already read, without touching the socket. With three moves
        // in a window and then a press, the first two are dropped, the third is returned and the
        // press waits in `ahead_` for the next call. A move in a different window also ends the
        // search, so each window gets its last one.
        ahead_ = answer(xcb_poll_for_queued_event(connection_.server));
        if (moveIn(ahead_) != window) break;
        event = std::move(ahead_);
    }
    return event;
}

// Each round runs the jobs, handles the events, lets delayed work settle and sends what has
// gathered. It sleeps only after a round with neither jobs nor events, until the server, a new job
// or the end of the pause wakes it.
void Display::run() {
    pollfd sources[] = {{xcb_get_file_descriptor(connection_.server), POLLIN, 0}, {wake_, POLLIN, 0}};
    while (!xcb_connection_has_error(connection_.server)) {
        bool acted = runJobs();
        while (const auto event = nextEvent()) {
            handle(*event);
            acted = true;
        }
        const int32_t pauses[] = {settleDue(), method_->settle()};
        // A negative pause means that nothing is due. From -1 and 40 this makes 40, from 10 and 40
        // it makes 10, and from -1 twice it makes -1, with which `poll` waits without limit.
        const int32_t pause =
            std::min(pauses[0], pauses[1]) < 0 ? std::max(pauses[0], pauses[1]) : std::min(pauses[0], pauses[1]);
        // Requests gather in xcb's buffer. Without this they would stay there while the thread
        // sleeps.
        xcb_flush(connection_.server);
        // Such events lie in xcb's own queue, where `poll` can't see them: it would sleep although
        // there is work.
        if (acted) continue;   // a reply that was waited for may have brought events along
        poll(sources, std::size(sources), pause);
        eventfd_t count;
        eventfd_read(wake_, &count);
    }
    // A window that waits for another one can't close at once, and scripts may open more. The process ends with the last of them.
    for (;; std::this_thread::sleep_for(std::chrono::seconds(1))) desk_.lost();
}

// The shared pointer keeps the record alive for the caller even if the window is closed and taken
// out of the map meanwhile.
std::shared_ptr<ShownWindow> Display::find(HWND window) {
    const std::lock_guard guard(lock_);
    const auto found = windows_.find(window);
    return found == windows_.end() ? nullptr : found->second;
}

// ---- windows ---------------------------------------------------------------------------------------------

Screen Display::screen() {
    const std::lock_guard guard(lock_);
    return screen_;
}

// Enters the window in `windows_` at once, so that calls which follow find it, and leaves the
// making of the X window to the display's thread. Until that job has run, `window` in the record
// is 0. With `anywhere` the window manager chooses the place.
void Display::open(HWND window, const Look& look, Box place, bool anywhere) try {
    auto shown = std::make_shared<ShownWindow>(connection_);
    shown->look = look;
    shown->wanted = shown->asked = shown->real = place;
    {
        const std::lock_guard guard(lock_);
        windows_[window] = shown;
    }
    later([this, window, anywhere, shown] {
        xcb_connection_t* server = connection_.server;
        const xcb_screen_t* screen = connection_.screen;
        shown->window = xcb_generate_id(server);
        numbers_[shown->window] = window;
        const Box& at = shown->wanted;
        // The values must stand in the order of their mask bits, from the lowest up, whatever the
        // order in the call. A popup sets override-redirect, so the window manager neither frames
        // nor moves it. The bit gravity keeps the old pixels at the upper left when the size
        // changes, instead of having them cleared.
        const uint32_t values[] = {screen->white_pixel, XCB_GRAVITY_NORTH_WEST, isPopup(*shown), window_events};
        // The server refuses windows without width or height, hence the least size of 1, taken
        // before scaling.
        xcb_create_window(
            server, XCB_COPY_FROM_PARENT, shown->window, screen->root, static_cast<int16_t>(at.x * scale_),
            static_cast<int16_t>(at.y * scale_), static_cast<uint16_t>(std::max(at.width, 1) * scale_),
            static_cast<uint16_t>(std::max(at.height, 1) * scale_), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
            screen->root_visual, XCB_CW_BACK_PIXEL | XCB_CW_BIT_GRAVITY | XCB_CW_OVERRIDE_REDIRECT | XCB_CW_EVENT_MASK,
            values);
        // With WM_DELETE_WINDOW the window manager sends a message when the window is to be
        // closed; without it, it may cut the whole connection.
        const xcb_atom_t protocols[] = {connection_.atom("WM_DELETE_WINDOW"), connection_.atom("_NET_WM_PING")};
        connection_.setProperty(shown->window, "WM_PROTOCOLS", XCB_ATOM_ATOM, 32, protocols, std::size(protocols));
        const uint32_t draggingVersion = 5;
        connection_.setProperty(shown->window, "XdndAware", XCB_ATOM_ATOM, 32, &draggingVersion, 1);
        // The property wants two texts, each with a NUL at its end. `sizeof` counts the last one,
        // too.
        constexpr char name[] = "velmorandine\0Velmorandine";
        connection_.setProperty(shown->window, "WM_CLASS", XCB_ATOM_STRING, 8, name, sizeof name);
        const auto process = static_cast<uint32_t>(getpid());
        connection_.setProperty(shown->window, "_NET_WM_PID", XCB_ATOM_CARDINAL, 32, &process, 1);
        const char* kinds[] = {"_NET_WM_WINDOW_TYPE_NORMAL", "_NET_WM_WINDOW_TYPE_DIALOG",
                               "_NET_WM_WINDOW_TYPE_POPUP_MENU"};   // by `Kind`
        // `Kind` is used as an index here, so its order and that of the list have to change
        // together.
        const xcb_atom_t kind = connection_.atom(kinds[static_cast<size_t>(shown->look.kind)]);
        connection_.setProperty(shown->window, "_NET_WM_WINDOW_TYPE", XCB_ATOM_ATOM, 32, &kind, 1);
        xcb_icccm_wm_hints_t hints{};
        xcb_icccm_wm_hints_set_input(&hints, 1);
        xcb_icccm_set_wm_hints(server, shown->window, &hints);
        applySizes(*shown, anywhere);
        applyLook(*shown);
    });
} catch (const std::exception&) {
}

// Tells the window manager the limits in pixels of the screen. A window of fixed size gets its
// wanted size as both limits: 300 by 200 at scale 2 makes 600 by 400 for the smallest and the
// largest. So this has to be called again whenever such a window is to get another size, or the
// manager would hold it to the old one.
void Display::applySizes(ShownWindow& shown, bool anywhere) {
    const Look& look = shown.look;
    const Box smallest = look.resizable ? Box{0, 0, look.minimumWidth, look.minimumHeight} : shown.wanted;
    const Box largest = look.resizable ? Box{0, 0, look.maximumWidth, look.maximumHeight} : shown.wanted;
    xcb_size_hints_t size{};
    // The 1 marks the position as chosen by the user, which window managers heed more readily than
    // one chosen by the program.
    if (!anywhere) xcb_icccm_size_hints_set_position(&size, 1, shown.wanted.x * scale_, shown.wanted.y * scale_);
    xcb_icccm_size_hints_set_min_size(&size, smallest.width * scale_, smallest.height * scale_);
    xcb_icccm_size_hints_set_max_size(&size, std::min(32767, largest.width * scale_),
                                      std::min(32767, largest.height * scale_));
    xcb_icccm_size_hints_set_win_gravity(&size, XCB_GRAVITY_STATIC);   // the inside of the frame lies where we say
    // Keeps the size a whole multiple of our units: at scale 2 the width goes from 600 to 602,
    // never to 601.
    if (scale_ > 1) xcb_icccm_size_hints_set_resize_inc(&size, scale_, scale_);
    xcb_icccm_set_wm_normal_hints(connection_.server, shown.window, &size);
}

void Display::applyFrame(ShownWindow& shown) {
    const Look& look = shown.look;
    constexpr uint32_t resize = 2, move = 4, minimize = 8, maximize = 16, close = 32;   // what the person may do
    constexpr uint32_t border = 2, handles = 4, title = 8, menu = 16, minimizer = 32,
                       maximizer = 64;   // what is drawn
    // A window of fixed size can't be maximised, whatever its look says.
    const bool maximizes = look.maximizable && look.resizable;
    const uint32_t actions = move | (look.resizable ? resize : 0) | (look.minimizable ? minimize : 0) |
                             (maximizes ? maximize : 0) | (look.closable ? close : 0);
    const uint32_t parts = border | title | menu | (look.resizable ? handles : 0) | (look.minimizable ? minimizer : 0) |
                           (maximizes ? maximizer : 0);
    // The leading 1 | 2 says that the two fields after it count: what may be done and what is
    // drawn. A closable window of fixed size that can't be minimised gets 4 + 32 = 36 and, with a
    // caption, 2 + 8 + 16 = 26. Without a caption nothing is drawn, but the actions remain.
    const uint32_t frame[] = {1 | 2, actions, look.caption ? parts : 0, 0, 0};
    connection_.setProperty(shown.window, "_MOTIF_WM_HINTS", connection_.atom("_MOTIF_WM_HINTS"), 32, frame,
                            std::size(frame));
}

void Display::applyLook(ShownWindow& shown) {
    const Look& look = shown.look;
    const xcb_atom_t utf8 = connection_.atom("UTF8_STRING");
    connection_.setProperty(shown.window, "_NET_WM_NAME", utf8, 8, look.title.data(), look.title.size());
    connection_.setProperty(shown.window, "WM_NAME", utf8, 8, look.title.data(), look.title.size());
    if (!isPopup(shown)) applyFrame(shown);
    // Only an icon of exactly 1024 pixels is passed on. The property starts with width and height,
    // so it has 1026 words.
    if (constexpr size_t side = 32; look.icon.size() == side * side) {
        std::vector<uint32_t> icon{side, side};
        icon.insert(icon.end(), look.icon.begin(), look.icon.end());
        connection_.setProperty(shown.window, "_NET_WM_ICON", XCB_ATOM_CARDINAL, 32, icon.data(), icon.size());
    }
    // An owner whose X window isn't made yet can't be named here; `keepInFront` sets the hint for
    // windows that were shown before their owner.
    if (const auto owner = look.owner ? find(look.owner) : nullptr; owner && owner->window)
        connection_.setProperty(shown.window, "WM_TRANSIENT_FOR", XCB_ATOM_WINDOW, 32, &owner->window, 1);
}

// Of a window that is shown.
void Display::changeState(const ShownWindow& shown, const char* state, bool has) {
    constexpr uint32_t by_application = 1;
    // `has` becomes the action: 1 adds the state, 0 removes it.
    connection_.tellManager(shown.window, "_NET_WM_STATE", has, connection_.atom(state), 0, by_application);
}

void Display::look(HWND window, const Look& look) try {
    with(window, [this, look](ShownWindow& shown) {
        const Look before = std::exchange(shown.look, look);
        applySizes(shown, false);
        applyLook(shown);
        // A window that isn't mapped needs no messages, since `map` writes its states from the
        // look as it is then.
        if (!shown.isMapped) return;
        if (look.modal != before.modal) changeState(shown, "_NET_WM_STATE_MODAL", look.modal);
        if (look.topmost != before.topmost) changeState(shown, "_NET_WM_STATE_ABOVE", look.topmost);
    });
} catch (const std::exception&) {
}

void Display::place(HWND window, Box place, uint32_t serial) try {
    with(window, [=, this](ShownWindow& shown) {
        shown.wanted = place;
        shown.serial = serial;
        if (!shown.look.resizable) applySizes(shown, false);   // its size is its only one
        // While an earlier request is waiting, only the wish is kept, so a quick series of places
        // doesn't pile up requests.
        if (!shown.isWaiting) requestPlace(shown);
    });
} catch (const std::exception&) {
}

// Asks for the wanted place and notes what was asked, when, and under which sequence number, by
// which an answer can be told from earlier ones. Negative positions survive the cast: -10 at scale
// 2 becomes the bit pattern of -20, which the server reads as signed.
void Display::requestPlace(ShownWindow& shown) {
    const Box& at = shown.wanted;
    const uint32_t values[] = {static_cast<uint32_t>(at.x * scale_), static_cast<uint32_t>(at.y * scale_),
                               static_cast<uint32_t>(std::max(at.width, 1) * scale_),
                               static_cast<uint32_t>(std::max(at.height, 1) * scale_)};
    constexpr uint16_t all =
        XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT;
    shown.request = xcb_configure_window(connection_.server, shown.window, all, values).sequence;
    shown.asked = at;
    shown.requestedAt = now();
    // Only for a mapped window that isn't a popup does a window manager stand in between and have
    // a say; the others get their place directly.
    shown.isWaiting = shown.isMapped && !isPopup(shown);
}

void Display::show(HWND window, State state) try {
    with(window, [=, this](ShownWindow& shown) {
        const State before = std::exchange(shown.state, state);
        if (state == State::hidden) {
            // Has to come before `unmap`, since it does nothing for a window that is no longer
            // marked as mapped.
            handKeysOn(window, shown);
            return unmap(shown);
        }
        // Comes before the messages below, because window managers act on them only for windows
        // they already manage.
        if (!shown.isMapped) map(shown);
        if (isPopup(shown)) return;
        constexpr uint32_t remove = 0, add = 1, by_application = 1;
        const auto maximize = [&](uint32_t action) {
            connection_.tellManager(shown.window, "_NET_WM_STATE", action,
                                    connection_.atom("_NET_WM_STATE_MAXIMIZED_HORZ"),
                                    connection_.atom("_NET_WM_STATE_MAXIMIZED_VERT"), by_application);
        };
        if (state == State::minimized)
            connection_.tellManager(shown.window, "WM_CHANGE_STATE", XCB_ICCCM_WM_STATE_ICONIC);
        else if (state == State::maximized)
            maximize(add);
        else if (before == State::maximized)
            maximize(remove);
        if (before == State::minimized) xcb_map_window(connection_.server, shown.window);   // brings it back
    });
} catch (const std::exception&) {
}

// Whoever goes on typing in another program has the keys there: what a timer opens meanwhile stays behind that. A program that is just
// starting, or has itself closed the window in which somebody worked, may ask for them.
xcb_window_t Display::usedOfOthers() {
    // The result is the active window of another program, or 0 when ours may take the keys. It is
    // 0 at once if `left_` names no window that is still mapped, and also if the window manager
    // doesn't say what is active.
    const auto left = find(left_);
    if (!left || !left->isMapped) return 0;
    const auto active = connection_.property(connection_.screen->root, "_NET_ACTIVE_WINDOW", 1);
    if (!active || xcb_get_property_value_length(active.get()) < static_cast<int>(sizeof(xcb_window_t))) return 0;
    const xcb_window_t window = *static_cast<const xcb_window_t*>(xcb_get_property_value(active.get()));
    // One of our own windows being active is no reason to hold back.
    return numberOf(window) ? 0 : window;
}

// Writes all that the window manager reads when a window appears, and only then maps it; what is
// set afterwards might come too late for the first placing and focus. A popup skips the manager's
// part and is placed by its owner instead.
void Display::map(ShownWindow& shown) {
    if (const auto owner = isPopup(shown) && shown.look.owner ? find(shown.look.owner) : nullptr;
        owner && owner->window) {
        // Some compositors move a window and say nothing: a menu opens beside the place where its owner really is.
        if (const auto real = connection_.placeIn(connection_.screen->root, owner->window)) {
            // The distance to the owner is kept and added to the owner's real place. If the owner
            // wants to be at 100, the menu at 120, and the owner really is at pixel 260, then at
            // scale 2 the menu goes to 260 + 20 * 2 = 300.
            const uint32_t at[] = {static_cast<uint32_t>(real->dst_x + (shown.wanted.x - owner->wanted.x) * scale_),
                                   static_cast<uint32_t>(real->dst_y + (shown.wanted.y - owner->wanted.y) * scale_),
                                   XCB_STACK_MODE_ABOVE};
            xcb_configure_window(connection_.server, shown.window,
                                 XCB_CONFIG_WINDOW_X | XCB_CONFIG_WINDOW_Y | XCB_CONFIG_WINDOW_STACK_MODE, at);
            foundAt(shown.look.owner, *owner, real->dst_x, real->dst_y);
        }
    }
    const xcb_window_t used = isPopup(shown) ? 0 : usedOfOthers();
    if (!isPopup(shown)) {
        const uint32_t time = used ? 0 : connection_.time;   // 0: the window doesn't want the keys
        // When no action of the person is known yet, nothing is written at all: the 0 would be
        // taken as a wish to stay without the keys.
        if (time || used) connection_.setProperty(shown.window, "_NET_WM_USER_TIME", XCB_ATOM_CARDINAL, 32, &time, 1);
    }
    std::vector<xcb_atom_t> states;   // the window manager writes and erases them later
    if (shown.look.modal && !used) states.push_back(connection_.atom("_NET_WM_STATE_MODAL"));
    if (shown.look.topmost) states.push_back(connection_.atom("_NET_WM_STATE_ABOVE"));
    // Written even when the list is empty, which clears what an earlier showing has left.
    connection_.setProperty(shown.window, "_NET_WM_STATE", XCB_ATOM_ATOM, 32, states.data(), states.size());
    xcb_map_window(connection_.server, shown.window);
    constexpr uint32_t from_person = 2;   // else it doesn't count
    // Asked to put this one below it, some managers put it below everything, and its owner, too.
    if (used) connection_.tellManager(used, "_NET_RESTACK_WINDOW", from_person, shown.window, XCB_STACK_MODE_ABOVE);
    shown.isMapped = true;
    shown.showAskedAt = isPopup(shown) ? 0 : now();
}

// A window that is shown before its owner, as one that the owner's event Open opens: the window manager knows of no owner until it has
// shown that one, too.
void Display::keepInFront(const ShownWindow& owner) {
    const HWND window = numberOf(owner.window);
    // Other threads add windows in `open`, so the map must not change while it is walked.
    const std::lock_guard guard(lock_);
    for (const auto& [number, owned] : windows_) {
        if (owned->look.owner != window || !owned->isMapped || isPopup(*owned)) continue;
        connection_.setProperty(owned->window, "WM_TRANSIENT_FOR", XCB_ATOM_WINDOW, 32, &owner.window, 1);
        const uint32_t above = XCB_STACK_MODE_ABOVE;
        xcb_configure_window(connection_.server, owned->window, XCB_CONFIG_WINDOW_STACK_MODE, &above);
    }
}

// Before a window goes: until the window manager has chosen the next one, what is typed would reach nobody. The server's own time counts,
// since the manager may have given this window the keyboard after the last key.
void Display::handKeysOn(HWND from, const ShownWindow& leaving) {
    if (!focus_ || !leaving.isMapped || isPopup(leaving)) return;
    // If another window has been activated already, it is the next one; otherwise the owner is.
    // When that isn't mapped either, the choice is left to the window manager.
    const auto next = find(active_ != from ? active_ : leaving.look.owner);
    if (next && next->isMapped)
        xcb_set_input_focus(connection_.server, XCB_INPUT_FOCUS_POINTER_ROOT, next->window, XCB_CURRENT_TIME);
}

void Display::unmap(ShownWindow& shown) {
    // A second call finds the mark gone and does nothing.
    if (!std::exchange(shown.isMapped, false)) return;
    shown.isWaiting = false;
    shown.showAskedAt = 0;
    xcb_unmap_window(connection_.server, shown.window);
    if (isPopup(shown)) return;
    xcb_unmap_notify_event_t event{};   // tells the window manager also when the window was minimised
    event.response_type = XCB_UNMAP_NOTIFY;
    event.event = connection_.screen->root;
    event.window = shown.window;
    connection_.tellManager(event);
}

void Display::raise(HWND window) try {
    with(window, [this](ShownWindow& shown) {
        if (!isPopup(shown) && usedOfOthers()) return;   // it would cover what he is working with
        const uint32_t above = XCB_STACK_MODE_ABOVE;
        xcb_configure_window(connection_.server, shown.window, XCB_CONFIG_WINDOW_STACK_MODE, &above);
    });
} catch (const std::exception&) {
}

void Display::activate(HWND window) try {
    with(window, [this, window](ShownWindow& shown) {
        // A window that isn't mapped can't take the keys, so the call has no effect on it.
        if (!shown.isMapped) return;
        if (usedOfOthers()) return changeState(shown, "_NET_WM_STATE_DEMANDS_ATTENTION", true);
        // Noted right away, before the window manager has agreed, so that `handKeysOn` knows the
        // successor if a window closes in the meantime.
        active_ = window;
        constexpr uint32_t from_application = 1;
        const auto before = find(focus_);
        connection_.tellManager(shown.window, "_NET_ACTIVE_WINDOW", from_application, connection_.time,
                                before ? before->window : 0);
    });
} catch (const std::exception&) {
}

// The copy of the pixels ends in the caller's thread, the X window later in the display's. In the
// job the keys are passed on first, while the window is still there to pass them from.
void Display::close(HWND window) try {
    if (const auto shown =
            find(window)) {   // now, since the next window may be opened before the server closes this one
        const std::lock_guard guard(shown->lock);
        shown->copy.end();
    }
    with(window, [this, window](ShownWindow& shown) {
        handKeysOn(window, shown);
        numbers_.erase(shown.window);
        xcb_destroy_window(connection_.server, shown.window);
        const std::lock_guard guard(lock_);
        // `with` still holds a pointer to the record, so it outlives this until the job returns.
        windows_.erase(window);
    });
} catch (const std::exception&) {
}

// ---- pixels and pointer ---------------------------------------------------------------------------------------

void Display::changed(HWND window, const Pixels& pixels, std::span<const Box> boxes) try {
    // The pixels are handed to the copy before the call returns. The job that draws them runs
    // later and captures neither them nor the boxes, which belong to the caller.
    const auto shown = find(window);
    if (!shown) return;
    {
        const std::lock_guard guard(shown->lock);
        shown->copy.take(pixels, boxes, scale_);
    }
    with(window, [this](ShownWindow& changed) { putChanges(changed); });
} catch (const std::exception&) {
}

void Display::putChanges(ShownWindow& shown) {
    // The lock that `changed` takes in its thread, so no pixels are replaced while they are being
    // sent.
    const std::lock_guard guard(shown.lock);
    for (const Box& box : shown.copy.takeChanges()) shown.copy.put(shown.window, context_, box);
}

// A known number gives a cursor of the desktop's theme, loaded once and kept in `systemCursors_`.
// All else is drawn from its pixels, and so is a known number when the cursor context couldn't be
// made.
xcb_cursor_t Display::cursorOf(const PointerShape& shape) {
    static const std::map<uint32_t, const char*> names = {{IDC_ARROW, "left_ptr"},
                                                          {IDC_IBEAM, "xterm"},
                                                          {IDC_WAIT, "watch"},
                                                          {IDC_CROSS, "crosshair"},
                                                          {IDC_UPARROW, "sb_up_arrow"},
                                                          {IDC_SIZENWSE, "bd_double_arrow"},
                                                          {IDC_SIZENESW, "fd_double_arrow"},
                                                          {IDC_SIZEWE, "sb_h_double_arrow"},
                                                          {IDC_SIZENS, "sb_v_double_arrow"},
                                                          {IDC_SIZEALL, "fleur"},
                                                          {IDC_NO, "crossed_circle"},
                                                          {IDC_HAND, "hand2"},
                                                          {IDC_APPSTARTING, "left_ptr_watch"},
                                                          {IDC_HELP, "question_arrow"}};
    if (const auto name = names.find(shape.number); name != names.end() && cursors_) {
        xcb_cursor_t& made = systemCursors_[shape.number];
        // A cursor that the theme lacks stays 0 and is looked for again at the next call.
        if (!made) made = xcb_cursor_load_cursor(cursors_, name->second);
        return made;
    }
    // A shape without pixels becomes a single transparent one, which makes the pointer invisible.
    return drawnCursor(shape.pixels.empty() ? PointerShape{.width = 1, .height = 1, .pixels = {0}} : shape);
}

// Builds a cursor with half-transparent pixels through the RENDER extension. Without that, or
// without a fitting format, it gives none, and the window then shows the pointer of its parent.
xcb_cursor_t Display::drawnCursor(const PointerShape& shape) {
    xcb_connection_t* server = connection_.server;
    const auto formats =
        answer(xcb_render_query_pict_formats_reply(server, xcb_render_query_pict_formats(server), nullptr));
    if (!formats) return XCB_CURSOR_NONE;
    const auto* all = xcb_render_query_pict_formats_formats(formats.get());
    const auto* end = all + xcb_render_query_pict_formats_formats_length(formats.get());
    // Looks for 32 bits with alpha on top and red below it, the layout in which the pixels are
    // stored.
    const auto* format = std::find_if(all, end, [](const xcb_render_pictforminfo_t& each) {
        return each.depth == 32 && each.direct.alpha_mask == 0xFF && each.direct.alpha_shift == 24 &&
               each.direct.red_shift == 16;
    });
    if (format == end) return XCB_CURSOR_NONE;

    std::vector<uint32_t> pixels(shape.pixels);   // the server wants colours that are multiplied by their alpha
    for (uint32_t& pixel : pixels) {
        const uint32_t alpha = pixel >> 24;
        // Half-transparent red, 80FF0000, has alpha 128; its red becomes 255 * 128 / 255 = 128 and
        // the pixel 80800000.
        const auto part = [&](uint32_t shift) { return (pixel >> shift & 0xFF) * alpha / 255 << shift; };
        pixel = alpha << 24 | part(16) | part(8) | part(0);
    }
    const auto width = static_cast<uint16_t>(shape.width), height = static_cast<uint16_t>(shape.height);
    const xcb_pixmap_t pixmap = xcb_generate_id(server);
    const xcb_gcontext_t context = xcb_generate_id(server);
    const xcb_render_picture_t picture = xcb_generate_id(server);
    const xcb_cursor_t cursor = xcb_generate_id(server);
    xcb_create_pixmap(server, 32, pixmap, connection_.screen->root, width, height);
    // A context fits only drawables of the depth it was made for, so the one made for the root
    // window won't do for this pixmap of 32 bits.
    xcb_create_gc(server, context, pixmap, 0, nullptr);
    xcb_put_image(server, XCB_IMAGE_FORMAT_Z_PIXMAP, pixmap, context, width, height, 0, 0, 0, 32,
                  static_cast<uint32_t>(pixels.size() * sizeof pixels[0]), reinterpret_cast<uint8_t*>(pixels.data()));
    xcb_render_create_picture(server, picture, pixmap, format->id, 0, nullptr);
    xcb_render_create_cursor(server, cursor, picture, static_cast<uint16_t>(shape.hotX),
                             static_cast<uint16_t>(shape.hotY));
    // The cursor has its own copy of the image by now, so the helpers can go.
    xcb_render_free_picture(server, picture);
    xcb_free_gc(server, context);
    xcb_free_pixmap(server, pixmap);
    return cursor;
}

void Display::pointer(HWND window, const PointerShape& shape) try {
    with(window, [this, shape](ShownWindow& shown) {
        const uint32_t cursor = cursorOf(shape);
        xcb_change_window_attributes(connection_.server, shown.window, XCB_CW_CURSOR, &cursor);
        // `cursorOf` makes an entry for each number that it resolves by name, and those cursors
        // are used again. One without an entry was drawn just for this call.
        if (!systemCursors_.contains(shape.number))
            xcb_free_cursor(connection_.server, cursor);   // the window keeps it
    });
} catch (const std::exception&) {
}

// Grabs are counted, so nested ones cost a single grab at the server, and the pointer is let go
// with the last. A release too many is ignored.
void Display::grab(bool on) try {
    later([this, on] {
        if (!on) {
            if (grabs_ > 0 && --grabs_ == 0) xcb_ungrab_pointer(connection_.server, connection_.time);
            return;
        }
        // The count goes up even without the focus, when nothing is grabbed, so that the later
        // release still matches.
        if (grabs_++ > 0 || !focus_) return;
        constexpr uint16_t events =
            XCB_EVENT_MASK_BUTTON_PRESS | XCB_EVENT_MASK_BUTTON_RELEASE | XCB_EVENT_MASK_POINTER_MOTION;
        // The server waits at each press and release until `handleButton` tells for whom it is. Below the window of a grab the window manager
        // hears of those that are handed on, so that is the root.
        xcb_grab_pointer_unchecked(connection_.server, 1, connection_.screen->root, events, XCB_GRAB_MODE_SYNC,
                                   XCB_GRAB_MODE_ASYNC, XCB_NONE, XCB_NONE, connection_.time);
        // The grab starts with the pointer frozen. This lets it run on until the next press or
        // release.
        xcb_allow_events(connection_.server, XCB_ALLOW_SYNC_POINTER, XCB_CURRENT_TIME);
    });
} catch (const std::exception&) {
}

void Display::beep() try {
    later([this] { xcb_bell(connection_.server, 0); });
} catch (const std::exception&) {
}

// ---- data of other programs, and for them --------------------------------------------------------------------------

void Display::offer(Exchange through, std::span<const TypedData> data) try {
    // The span belongs to the caller and may be gone when the job runs, so the job takes a copy.
    later([this, through, own = std::vector(data.begin(), data.end())] { clipboard_->offer(through, own); });
} catch (const std::exception&) {
}

// Must not be called in the display's thread: it waits for a job that only this thread runs, and
// so would wait until its time is up. `receive` is called at most once, before the return and in
// the caller's thread. False means that our own data is current or that something failed.
bool Display::fetch(Exchange through, const std::string& type, void (*receive)(const std::string& data, void* to),
                    void* to) try {
    // Text and the list of types are expected within a second; other types may take ten.
    const bool isLong = !type.empty() && type != text_type;
    const auto data = clipboard_->fetch(isLong, [&](uint32_t number) {
        // The type is captured as a copy, since the wait may run out and the caller be gone before
        // the job gets its turn.
        later([this, number, through, type] {
            // For a drag the list of types comes from `dragging_`, without a question to the other
            // program.
            if (through == Exchange::drag && type.empty())
                clipboard_->finish(number, dragging_->types());
            else
                clipboard_->ask(number, through, type);
        });
    });
    if (data) receive(*data, to);
    return data.has_value();
} catch (const std::exception&) {
    return false;
}

void Display::beginDrag() try {
    later([this] { dragging_->begin(); });
} catch (const std::exception&) {
}

DragPlace Display::dragPlace() {
    return dragging_->place();
}

bool Display::endDrag(bool drops) try {
    // The answer is needed at once, so this isn't queued as a whole; `end` gets the means to queue
    // what has to run in the display's thread.
    return dragging_->end(drops, [this](Job job) { later(std::move(job)); });
} catch (const std::exception&) {
    return false;
}

void Display::answerDrag(uint32_t effect, bool isDropped) try {
    later([this, effect, isDropped] { dragging_->answerSource(effect, isDropped); });
} catch (const std::exception&) {
}

}   // namespace display

// The run time loads the module by name and asks for its presenter.
extern "C" __attribute__((visibility("default"))) platform::presenting::Presenter* openPresenter(
    platform::presenting::Desk& desk, int32_t scale) try {
    auto* display = new display::Display(desk, scale);   // lasts as long as the process
    // The caller gets null both without a display and after an exception, so no exception crosses
    // the C interface.
    return display->isOpen() ? display : nullptr;
} catch (const std::exception&) {
    return nullptr;
}
