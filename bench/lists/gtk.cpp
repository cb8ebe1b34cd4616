/*
 * Does the benchmark's jobs with a tree view over a list store. The window, the view and the store
 * are shared by the functions, so open has to run before the others and close last. Filling and
 * finding work on the store, while scrolling moves the adjustment of the view and paints at once.
 */
#define GDK_DISABLE_DEPRECATION_WARNINGS   // painting at once is the only way not to wait for the display's next picture
#include <gtk/gtk.h>
#include <strings.h>

#include "rivals.h"

namespace gtk {

namespace {

GtkWidget *window, *list;
GtkListStore* store;

// Runs the main loop until nothing is pending, so that the layout and painting a job has caused
// fall within its measured time.
void finish() {
    while (gtk_events_pending()) gtk_main_iteration();
}

}   // namespace

void open() {
    gtk_init(nullptr, nullptr);
    window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 300, 400);
    store = gtk_list_store_new(1, G_TYPE_STRING);
    list = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store));
    GtkTreeViewColumn* column =
        gtk_tree_view_column_new_with_attributes("", gtk_cell_renderer_text_new(), "text", 0, nullptr);
    gtk_tree_view_column_set_sizing(column, GTK_TREE_VIEW_COLUMN_FIXED);
    gtk_tree_view_append_column(GTK_TREE_VIEW(list), column);
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(list), FALSE);
    // This mode requires that the columns have fixed sizing, which is why the column was set to it
    // first. The view then needn't measure every row.
    gtk_tree_view_set_fixed_height_mode(GTK_TREE_VIEW(list), TRUE);
    GtkWidget* scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_container_add(GTK_CONTAINER(scrolled), list);
    gtk_container_add(GTK_CONTAINER(window), scrolled);
    gtk_widget_show_all(window);
    finish();
}

void fill(const std::vector<std::string>& texts) {
    gtk_tree_view_set_model(GTK_TREE_VIEW(list), nullptr);   // as its manual advises for many rows
    gtk_list_store_clear(store);
    for (const std::string& text : texts) gtk_list_store_insert_with_values(store, nullptr, -1, 0, text.c_str(), -1);
    // The reference from gtk_list_store_new is still held here, so the store outlives the time
    // without a view.
    gtk_tree_view_set_model(GTK_TREE_VIEW(list), GTK_TREE_MODEL(store));
    finish();
}

int find(const std::string& beginning) {
    GtkTreeIter item;
    int index = 0;
    for (gboolean more = gtk_tree_model_get_iter_first(GTK_TREE_MODEL(store), &item); more;
         more = gtk_tree_model_iter_next(GTK_TREE_MODEL(store), &item), ++index) {
        gchar* text;
        gtk_tree_model_get(GTK_TREE_MODEL(store), &item, 0, &text, -1);
        const bool found = strncasecmp(text, beginning.c_str(), beginning.size()) == 0;
        // gtk_tree_model_get gives a copy of the string, which has to be freed on every turn,
        // whether it matches or not.
        g_free(text);
        if (found) return index;
    }
    return -1;
}

void scrollTo(int item) {
    GtkAdjustment* down = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(list));
    // The upper bound is the height of all rows, so the share of it above the item is the item's
    // position: with 100,000 rows of 20 pixels, item 50,000 is at 1,000,000.
    gtk_adjustment_set_value(
        down, gtk_adjustment_get_upper(down) * item / gtk_tree_model_iter_n_children(GTK_TREE_MODEL(store), nullptr));
    gtk_widget_queue_draw(list);
    gdk_window_process_all_updates();
}

void close() {
    gtk_widget_destroy(window);
    finish();
}

}   // namespace gtk
