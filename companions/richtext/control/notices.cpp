/*
 * Tells the parent window of an event and returns its answer. Each tell puts up to three words, or
 * a text, into a Notification on its stack, which becomes the current one of the thread while
 * SendMessageA waits for the parent. Events can nest, as each Notification remembers the outer one
 * and restores it at its end.
 */
#include "control/notices.h"

#include <cstring>

#include "foundation/memory/skzheap.h"
#include "platform/near.h"
#include "toolkit/window.h"

namespace richtext {

namespace {

thread_local uint32_t* current = nullptr;   // the innermost one; its text lies behind the words

class Notification {   // in the run time's heap, since its readers take addresses of 32 bits
public:
    // If the memory can't be had, the words are null and so is the current notification. The event
    // is still sent, without arguments.
    explicit Notification(size_t bytes = 0)
        : words_(
              static_cast<uint32_t*>(KzHeap_calloc(1, static_cast<uint32_t>(word_count * sizeof(uint32_t) + bytes)))),
          outer_(current) {
        current = words_;
    }
    ~Notification() {
        current = outer_;
        KzHeap_free(words_);
    }
    // Declaring this also rules out copies, which would free the same words twice.
    Notification& operator=(Notification&&) = delete;

    static constexpr size_t word_count = 3;
    uint32_t* words() const { return words_; }

private:
    uint32_t *words_, *outer_;
};

int32_t send(const Editor& editor, Notice notice) {
    const HWND window = editor.window;
    const uint32_t word = platform::halves(GetDlgCtrlID(window), static_cast<uint16_t>(notice));
    return static_cast<int32_t>(SendMessageA(GetParent(window), WM_COMMAND, word, static_cast<intptr_t>(window)));
}

}   // namespace

uint32_t* currentNotification() {
    return current;
}

int32_t tell(Editor& editor, Notice notice, uint32_t first, uint32_t second, uint32_t third) {
    if (!editor.window) return 0;
    const Notification notification;
    if (uint32_t* words = notification.words()) {
        words[0] = first;
        words[1] = second;
        words[2] = third;
    }
    return send(editor, notice);
}

int32_t tell(Editor& editor, Notice notice, const std::string& text) {
    if (!editor.window) return 0;
    const Notification notification(text.size() + 1);
    if (uint32_t* words = notification.words()) {
        char* copy = reinterpret_cast<char*>(words + Notification::word_count);
        std::memcpy(copy, text.c_str(), text.size() + 1);
        // The address is valid until this call returns; a reader that needs the text longer must
        // copy it.
        words[0] = nearAddress(copy);
    }
    return send(editor, notice);
}

}   // namespace richtext
