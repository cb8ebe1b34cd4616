// A window manager for tests: it takes what the program wishes, tells of it a little later, as displays do, and does with the windows what
// a person wants of it.

#pragma once

#include <functional>
#include <map>
#include <vector>

#include "toolkit/presenter.h"
#include "toolkit/window.h"

class WindowManager final : public platform::presenting::Presenter {
public:
    using Box = platform::presenting::Box;
    using State = platform::presenting::State;

    // ---- the person
    void minimize(HWND window) { change(window, State::minimized); }
    void restore(HWND window) { change(window, State::normal); }
    void maximize(HWND window) { change(window, State::maximized); }
    void move(HWND window, int32_t x, int32_t y, int32_t wider, int32_t higher) {
        const auto found = windows_.find(window);
        if (found == windows_.end() || found->second.state != State::normal) return;
        Box& box = found->second.box;
        box = {box.x + x, box.y + y, std::max(box.width + wider, 60), std::max(box.height + higher, 30)};
        platform::presenting::desk().placed(window, box, found->second.serial);
    }
    bool isShown(HWND window) const {
        const auto found = windows_.find(window);
        return found != windows_.end() && found->second.state != State::hidden;
    }

    void report() {   // of what the program has asked for since
        for (const auto& each : std::exchange(reports_, {})) each();
    }

    // ---- the program
    platform::presenting::Screen screen() override { return {1024, 768, {0, 0, 1024, 768}, 1}; }
    void open(HWND window, const platform::presenting::Look& look, Box box, bool) override {
        windows_[window] = {look, box, 0, State::hidden};
    }
    void look(HWND window, const platform::presenting::Look& look) override { windows_[window].look = look; }
    void place(HWND window, Box box, uint32_t serial) override {
        windows_[window].box = box;
        windows_[window].serial = serial;
        reports_.emplace_back([=] { platform::presenting::desk().placed(window, box, serial); });
    }
    void show(HWND window, State state) override {
        windows_[window].state = state;
        if (state != State::hidden) reports_.emplace_back([=] { platform::presenting::desk().shown(window, state); });
    }
    void raise(HWND) override {}
    void activate(HWND window) override {
        reports_.emplace_back([this, window] {
            if (isShown(window)) platform::presenting::desk().focused(window);
        });
    }
    void close(HWND window) override { windows_.erase(window); }
    void changed(HWND, const platform::presenting::Pixels&, std::span<const Box>) override {}
    void pointer(HWND, const platform::presenting::PointerShape&) override {}
    void grab(bool) override {}
    void offer(platform::presenting::Exchange, std::span<const platform::presenting::TypedData>) override {}
    bool fetch(platform::presenting::Exchange, const std::string&, void (*)(const std::string&, void*),
               void*) override {
        return false;
    }
    void beginDrag() override {}
    platform::presenting::DragPlace dragPlace() override { return platform::presenting::DragPlace::ours; }
    bool endDrag(bool) override { return false; }
    void answerDrag(uint32_t, bool) override {}
    void beep() override {}

private:
    struct Known {
        platform::presenting::Look look;
        Box box;
        uint32_t serial = 0;
        State state = State::hidden;
    };

    // Windows that belong to one are minimised with it, and each is told of. A minimised one has no keys, and gets them when it comes back.
    void change(HWND window, State state) {
        const auto found = windows_.find(window);
        if (found == windows_.end() || found->second.state == State::hidden || found->second.state == state) return;
        const auto& look = found->second.look;
        if (state == State::minimized ? !look.minimizable : state == State::maximized && !look.maximizable) return;
        const bool changesKeys =
            state == State::minimized ? window == GetActiveWindow() : found->second.state == State::minimized;
        found->second.state = state;
        platform::presenting::desk().shown(window, state);
        if (changesKeys) platform::presenting::desk().focused(state == State::minimized ? 0 : window);
    }

    std::map<HWND, Known> windows_;
    std::vector<std::function<void()>> reports_;
};
