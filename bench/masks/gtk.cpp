/*
 * Opens a GTK entry whose handler for inserted text adds the literals of a telephone number. A key
 * goes from type through the entry's own signal to that handler, and is painted before type
 * returns. The window and entry are shared, so open has to come before the other calls.
 */
#include "rival.h"

#define GDK_DISABLE_DEPRECATION_WARNINGS   // painting at once is the only way not to wait for the display's next picture
#include <gtk/gtk.h>

#include <string>

namespace gtk {

namespace {

GtkWidget *window, *entry;

// Replaces what was typed by the same digits with the literals before them. With "(555" in the
// entry and the cursor at 4, a typed 1 becomes ") 1", because the mask has ')' and a space at 4
// and 5.
void insertMasked(GtkEditable* editable, const gchar* typed, gint length, gint* position, gpointer) {
    constexpr const char* mask = "(###) ###-####";
    std::string with;
    size_t place = static_cast<size_t>(*position);
    for (gint i = 0; i < length; ++i) {
        while (mask[place] && mask[place] != '#') with += mask[place++];
        // Characters that aren't digits, and those beyond the end of the mask, are dropped.
        if (!mask[place] || !g_ascii_isdigit(typed[i])) continue;
        with += typed[i];
        ++place;
    }
    // The insertion below emits the same signal again; unless the handler is blocked it would call
    // itself.
    g_signal_handlers_block_by_func(editable, reinterpret_cast<gpointer>(insertMasked), nullptr);
    gtk_editable_insert_text(editable, with.c_str(), static_cast<gint>(with.size()), position);
    g_signal_handlers_unblock_by_func(editable, reinterpret_cast<gpointer>(insertMasked), nullptr);
    // Keeps the entry's default handler from inserting the typed text as well. The position has
    // already been moved behind the new text.
    g_signal_stop_emission_by_name(editable, "insert-text");
}

}   // namespace

void open() {
    gtk_init(nullptr, nullptr);
    window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    entry = gtk_entry_new();
    g_signal_connect(entry, "insert-text", G_CALLBACK(insertMasked), nullptr);
    gtk_container_add(GTK_CONTAINER(window), entry);
    gtk_widget_show_all(window);
    while (gtk_events_pending()) gtk_main_iteration();
}

void clear() {
    gtk_entry_set_text(GTK_ENTRY(entry), "");
}

void type(char digit) {
    const char text[] = {digit, 0};
    g_signal_emit_by_name(entry, "insert-at-cursor", text);   // what a key does
    gdk_window_process_all_updates();
}

// The string belongs to the entry: it must not be freed, and it doesn't outlast a change of the
// text.
const char* text() {
    return gtk_entry_get_text(GTK_ENTRY(entry));
}

void close() {
    gtk_widget_destroy(window);
    while (gtk_events_pending()) gtk_main_iteration();
}

}   // namespace gtk
