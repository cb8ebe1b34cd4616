// The person's desktop: shows the run time's windows there, through the person's own window manager.
//
// Its thread has a connection of its own, so windows stay painted and the clipboard answers while a script computes. Calls of
// the run time's threads become jobs for it. The program decides at once and the window manager decides last: one request for
// a place is on its way at a time, and only its answer is told back.

#pragma once

#include <atomic>
#include <bitset>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

#include <xcb/xcb_cursor.h>

#include "clipboard.h"
#include "connection.h"
#include "dragging.h"
#include "input_method.h"
#include "keyboard.h"
#include "shown_window.h"

namespace display {

class Display final : public Presenter {
public:
    Display(Desk& desk, int32_t scale);   // scale 0: as the display says
    bool isOpen() const { return connection_.isOpen(); }

    Screen screen() override;
    void open(HWND window, const Look& look, Box place, bool anywhere) override;
    void look(HWND window, const Look& look) override;
    void place(HWND window, Box place, uint32_t serial) override;
    void show(HWND window, State state) override;
    void raise(HWND window) override;
    void activate(HWND window) override;
    void close(HWND window) override;
    void changed(HWND window, const Pixels& pixels, std::span<const Box> boxes) override;
    void pointer(HWND window, const PointerShape& shape) override;
    void grab(bool on) override;
    void offer(Exchange through, std::span<const TypedData> data) override;
    bool fetch(Exchange through, const std::string& type, void (*receive)(const std::string& data, void* to),
               void* to) override;
    void beginDrag() override;
    DragPlace dragPlace() override;
    bool endDrag(bool drops) override;
    void answerDrag(uint32_t effect, bool isDropped) override;
    void beep() override;

private:
    using Job = std::function<void()>;
    void later(Job job);
    void with(HWND window, std::function<void(ShownWindow&)> job);   // later, if it is still shown

    // Only in the display's own thread.
    void run();
    void readScreen();                         // also before that one begins
    bool runJobs();                            // whether there were any
    Answer<xcb_generic_event_t> nextEvent();   // null for none
    int32_t settleDue();                       // acts on what has waited long enough; how long to sleep, -1 for ever
    void handle(const xcb_generic_event_t& event);
    void handleConfigure(const xcb_configure_notify_event_t& event, bool byManager);
    void handleButton(const xcb_button_press_event_t& event, bool down);
    HWND seenAt(int16_t x, int16_t y) const;   // on the screen, in real pixels
    void handleFocus(const xcb_focus_in_event_t& event, bool in);
    void handleKey(const xcb_key_press_event_t& event, bool down);
    void letGoUnheard(const xcb_keymap_notify_event_t& now);
    void handleState(xcb_window_t window);
    void handleMessage(const xcb_client_message_event_t& event);
    void handleDragOfOthers(const xcb_client_message_event_t& event);
    void tellDrag(platform::presenting::DragStep step);
    template <class Event>
    Event ofOurs(Event event);
    template <class Event>
    HWND followMouse(const Event& event);   // the window that the server tells it to

    std::shared_ptr<ShownWindow> find(HWND window);
    HWND numberOf(xcb_window_t window) const;
    template <class Event>
    platform::presenting::MousePlace mousePlace(const Event& event) const;
    Box fromScreen(int32_t x, int32_t y, int32_t width, int32_t height) const;
    void applySizes(ShownWindow& shown, bool anywhere);
    void applyFrame(ShownWindow& shown);   // what the window manager draws, and lets the person do
    void changeState(const ShownWindow& shown, const char* state, bool has);
    void applyLook(ShownWindow& shown);
    void requestPlace(ShownWindow& shown);
    void settle(HWND window, ShownWindow& shown);
    void wakeManager(ShownWindow& shown);
    void followManager(ShownWindow& shown);
    void foundAt(HWND window, ShownWindow& shown, int32_t x, int32_t y);
    xcb_window_t usedOfOthers();   // 0: nobody works with another program
    void map(ShownWindow& shown);
    void keepInFront(const ShownWindow& owner);
    void unmap(ShownWindow& shown);
    void handKeysOn(HWND from, const ShownWindow& leaving);
    void putChanges(ShownWindow& shown);
    xcb_cursor_t cursorOf(const PointerShape& shape);
    xcb_cursor_t drawnCursor(const PointerShape& shape);

    Desk& desk_;
    Connection connection_;
    int32_t scale_ = 1;
    std::unique_ptr<Clipboard> clipboard_;
    std::unique_ptr<Dragging> dragging_;
    std::unique_ptr<Keyboard> keyboard_;
    std::unique_ptr<InputMethod> method_;
    xcb_gcontext_t context_ = 0;
    xcb_cursor_context_t* cursors_ = nullptr;
    std::map<uint32_t, xcb_cursor_t> systemCursors_;

    std::mutex lock_;   // guards the jobs, the windows and what is known of the screen
    std::deque<Job> jobs_;
    std::map<HWND, std::shared_ptr<ShownWindow>> windows_;
    Screen screen_{};
    int wake_ = -1;   // a descriptor that ends the thread's sleep

    std::map<xcb_window_t, HWND> numbers_;
    HWND focus_ = 0;                // as the server tells
    HWND left_ = 0;                 // had the keyboard before another program
    HWND active_ = 0;               // the last one that the program or the person has chosen
    bool focusIsLeaving_ = false;   // held back for a moment: closing a dialog takes it away only to give it back
    uint64_t focusLeavesAt_ = 0;
    int32_t grabs_ = 0;
    std::bitset<256> heldKeys_;           // by their places
    Answer<xcb_generic_event_t> ahead_;   // already taken from the connection
};

}   // namespace display
