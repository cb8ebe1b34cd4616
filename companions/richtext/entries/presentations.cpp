// Letters of presentations, which the presentation engine asks for. Each has its presentation's number.

#include "foundation/export.h"
#include "platform/within_memory.h"
#include "printing/printing.h"
#include "printing/shared_rows.h"
#include "rtf/rtf.h"
#include "toolkit/window.h"

using namespace richtext;

namespace {

void open(Editor& editor, const char* document) {
    Document text;
    if (!rtf::read(document ? document : "", text))
        text[Band::body].exchange({}, fragmentOf(document ? document : "", {}, {}));
    editor.open(std::move(text));
    editor.version = 0;
}

}   // namespace

// With a window the letter is a control in it, which is returned. The document is RTF or plain text.
KZ_API HWND rtcMakeEditor(uint32_t object, HWND window, const char* document) {
    return withinMemory(HWND{0}, [&] {
        const HWND control =
            window ? CreateWindowExA(0, "KZRTC80", "", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, window, 1, nullptr, nullptr)
                   : 0;
        Held editor = control ? editors::find(control) : std::make_shared<Editor>();
        if (!editor) return HWND{0};
        open(*editor, document);
        editor->rows.source = object;
        editors::attach(object, editor);
        if (window) editors::attach(window, std::move(editor));
        return control;
    });
}

KZ_API void rtcOpenDocument(uint32_t object, const char* document) {   // another one in its place
    withinMemory(0, [&] {
        if (const Held editor = editors::find(object)) open(*editor, document);
        return 0;
    });
}

KZ_API void rtcForgetEditor(uint32_t object, HWND window) {
    withinMemory(0, [&] {
        const Held editor = editors::find(object);
        editors::detach(object);
        if (window) editors::detach(window);
        if (editor && editor->window && IsWindow(editor->window)) DestroyWindow(editor->window);
        return 0;
    });
}

KZ_API void rtcShowRow(uint32_t object, int32_t row) {   // 0: none is current
    withinMemory(0, [&] {
        const Held editor = editors::find(object);
        if (editor) row ? showRow(*editor, row) : showRowAgain(*editor);
        return 0;
    });
}

// Its document, when it isn't that `version` any more, which is 0 for the one that it was made with.
KZ_API void rtcTellDocument(uint32_t object, uint32_t* version, void (*take)(void* to, const char* document),
                            void* to) {
    withinMemory(0, [&] {
        const Held editor = editors::find(object);
        if (!editor || editor->version == *version) return 0;
        take(to, rtf::write(editor->document()).c_str());
        *version = editor->version;
        return 1;
    });
}

KZ_API int32_t rtcCountPages(uint32_t object, int32_t job) {
    return withinMemory(0, [&] {
        const Held editor = editors::find(object);
        return editor ? countPages(*editor, job) : 0;
    });
}

// How many pages, or -1. `asks` answers for each as in `PrintWish`, and gets `of`.
KZ_API int32_t rtcPrintInto(uint32_t object, int32_t job, int32_t copies, int32_t isPageUsed,
                            int32_t (*asks)(const void* of, int32_t page, int32_t copy), const void* of) {
    return withinMemory(-1, [&] {
        const Held editor = editors::find(object);
        const auto ask = [&](int32_t page, int32_t copy) { return asks(of, page, copy); };
        return editor ? printInto(*editor, {copies, "", ask}, job, isPageUsed != 0) : -1;
    });
}
