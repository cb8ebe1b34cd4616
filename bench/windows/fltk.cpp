/*
 * Shows, scrolls, repaints and closes windows of FLTK, and waits for windows that others open on
 * the display. One window at a time is kept in shared pointers, so each opening has to be followed
 * by its closing before the next. Painting is forced with a flush, since no event loop runs
 * between the calls.
 */
#include "rival.h"

#include <FL/Fl.H>
#include <FL/Fl_Button.H>
#include <FL/Fl_Check_Button.H>
#include <FL/Fl_Double_Window.H>
#include <FL/Fl_Input.H>
#include <FL/Fl_Text_Buffer.H>
#include <FL/Fl_Text_Editor.H>
#include <FL/x.H>

namespace rival {

namespace {

Fl_Double_Window* window;
Fl_Text_Editor* editor;
Fl_Text_Buffer* buffer;

void show() {
    // Widgets made since the window was constructed have joined it by themselves; this ends that.
    window->end();
    window->show();
    window->wait_for_expose();
    Fl::flush();
}

void close() {
    delete window;
    Fl::flush();
}

Display* watching() {   // a connection that is told of every window that appears
    static Display* const display = [] {
        Display* opened = XOpenDisplay(nullptr);
        XSelectInput(opened, DefaultRootWindow(opened), SubstructureNotifyMask);
        return opened;
    }();
    return display;
}

}   // namespace

void openEditor(const std::string& text) {
    buffer = new Fl_Text_Buffer;
    buffer->text(text.c_str());
    window = new Fl_Double_Window(640, 480);
    editor = new Fl_Text_Editor(0, 0, 640, 480);
    editor->buffer(buffer);
    show();
}

void scrollEditorTo(int line) {
    editor->scroll(line, 0);
    Fl::flush();
}

void closeEditor() {
    // The editor goes with its window and still detaches itself from the buffer then, so the
    // buffer is deleted last.
    close();
    delete buffer;
}

void openControls(int count) {
    window = new Fl_Double_Window(1000, 500);
    for (int i = 0; i < count; ++i) new Fl_Button(i / 20 * 40, i % 20 * 24, 38, 22, "Push");
    show();
}

void openDialog(int count) {
    window = new Fl_Double_Window(600, 450);
    for (int i = 0; i < count; ++i) {
        const int x = i / 10 * 60, y = i % 10 * 45;
        if (i % 3 == 0) new Fl_Button(x, y, 57, 22, "Push");
        if (i % 3 == 1) (new Fl_Input(x, y, 57, 22))->value("Push");
        if (i % 3 == 2) new Fl_Check_Button(x, y, 57, 22, "Push");
    }
    show();
}

void repaintControls() {
    window->redraw();
    Fl::flush();
}

void closeControls() {
    close();
}

void startAwaiting() {
    XSync(watching(), True);   // forgets those that appeared before
}

void awaitWindow() {
    XEvent event;
    // The root window also reports creations, moves and the like; these are skipped, and the call
    // blocks until a window is mapped.
    do XNextEvent(watching(), &event);
    while (event.type != MapNotify);
}

void finish() {
    XSync(fl_display, False);
}

}   // namespace rival
