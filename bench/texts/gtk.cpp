/*
 * Shows a long text in a GTK text view that wraps at words. `open` creates the window, the view
 * and its buffer, which the other functions share, so it has to come first and `close` last.
 * Loading, scrolling, jumping and typing each change the view, then handle all waiting events and
 * finally redraw at once, so that layout and painting belong to the measured time.
 */
#define GDK_DISABLE_DEPRECATION_WARNINGS   // painting at once is the only way not to wait for the display's next picture
#include <gtk/gtk.h>

#include "rival.h"

namespace gtk {

namespace {

GtkWidget *window, *view;
GtkTextBuffer* buffer;

void finish() {
    while (gtk_events_pending()) gtk_main_iteration();
}

void show() {
    gtk_widget_queue_draw(view);
    gdk_window_process_all_updates();
}

}   // namespace

void open() {
    gtk_init(nullptr, nullptr);
    window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 600, 500);
    view = gtk_text_view_new();
    gtk_text_view_set_wrap_mode(GTK_TEXT_VIEW(view), GTK_WRAP_WORD);
    buffer = gtk_text_view_get_buffer(GTK_TEXT_VIEW(view));
    GtkWidget* scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_container_add(GTK_CONTAINER(scrolled), view);
    gtk_container_add(GTK_CONTAINER(window), scrolled);
    gtk_widget_show_all(window);
    finish();
}

void load(const std::string& text) {
    // The length is in bytes, and GTK requires the text to be valid UTF-8.
    gtk_text_buffer_set_text(buffer, text.c_str(), static_cast<gint>(text.size()));
    finish();   // which measures all of its lines
    show();
}

void scrollTo(int step, int steps) {
    GtkAdjustment* down = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(view));
    // The highest position is the whole height less one page. With 10,500 and 500 pixels, step 1
    // of 4 goes to 2500, and the last step to the very end.
    gtk_adjustment_set_value(down,
                             (gtk_adjustment_get_upper(down) - gtk_adjustment_get_page_size(down)) * step / steps);
    finish();
    show();
}

void goToMiddle() {
    GtkTextIter place;
    gtk_text_buffer_get_iter_at_line(buffer, &place, gtk_text_buffer_get_line_count(buffer) / 2);
    gtk_text_buffer_place_cursor(buffer, &place);
    // Scrolls to the cursor just placed; TRUE with 0.5 puts its line halfway down the view.
    gtk_text_view_scroll_to_mark(GTK_TEXT_VIEW(view), gtk_text_buffer_get_insert(buffer), 0, TRUE, 0, 0.5);
    finish();
    show();
}

void type(const char* letter) {
    // Inserts one byte, so `letter` has to be an ASCII character.
    gtk_text_buffer_insert_interactive_at_cursor(buffer, letter, 1, TRUE);
    finish();
    show();
}

void close() {
    gtk_widget_destroy(window);
    finish();
}

}   // namespace gtk
