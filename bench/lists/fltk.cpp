/*
 * Keeps one window with a browser for the benchmark; open must come first, and whatever changes
 * the picture ends in a flush, so that painting counts in the time.
 */
#include <strings.h>

#include <FL/Fl.H>
#include <FL/Fl_Double_Window.H>
#include <FL/Fl_Hold_Browser.H>

#include "rivals.h"

namespace fltk {

namespace {

Fl_Double_Window* window;
Fl_Hold_Browser* list;

}   // namespace

void open() {
    window = new Fl_Double_Window(300, 400);
    list = new Fl_Hold_Browser(0, 0, 300, 400);
    window->end();
    window->show();
    window->wait_for_expose();
    Fl::flush();
}

void fill(const std::vector<std::string>& texts) {
    list->clear();
    for (const std::string& text : texts) list->add(text.c_str());
    Fl::flush();
}

int find(const std::string& beginning) {
    for (int item = 1; item <= list->size(); ++item)
        if (strncasecmp(list->text(item), beginning.c_str(), beginning.size()) == 0) return item - 1;
    return -1;
}

void scrollTo(int item) {
    list->topline(item + 1);
    Fl::flush();
}

void close() {
    // The browser was made before end(), which makes it a child of the window, so it is deleted
    // too.
    delete window;
    Fl::flush();
}

}   // namespace fltk
