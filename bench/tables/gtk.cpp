/*
 * Shows rows of three texts in a GTK tree view, whose model is a list store. `open` has to come
 * first, since it creates the window, the view and the store that all other functions share.
 * Filling ends by handling the waiting events, while sorting and scrolling redraw the list at
 * once, so that their time includes the painting. `close` destroys the widgets, after which only
 * `open` may follow.
 */
#define GDK_DISABLE_DEPRECATION_WARNINGS   // painting at once is the only way not to wait for the display's next picture
#include <gtk/gtk.h>

#include "rival.h"

namespace gtk {

namespace {

GtkWidget *window, *list;
GtkListStore* store;

// Returns only when no event is waiting, so layout and painting that are already due happen within
// the measured time.
void finish() {
    while (gtk_events_pending()) gtk_main_iteration();
}

void show() {
    gtk_widget_queue_draw(list);
    gdk_window_process_all_updates();
}

}   // namespace

void open() {
    gtk_init(nullptr, nullptr);
    window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 400, 400);
    store = gtk_list_store_new(3, G_TYPE_STRING, G_TYPE_STRING, G_TYPE_STRING);
    list = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store));
    for (int each = 0; each < 3; ++each) {
        GtkTreeViewColumn* column =
            gtk_tree_view_column_new_with_attributes("Heading", gtk_cell_renderer_text_new(), "text", each, nullptr);
        gtk_tree_view_column_set_sizing(column, GTK_TREE_VIEW_COLUMN_FIXED);
        gtk_tree_view_column_set_fixed_width(column, 125);
        gtk_tree_view_append_column(GTK_TREE_VIEW(list), column);
    }
    // This mode demands columns of fixed sizing, so it's set after they have been added. It spares
    // GTK from measuring each row.
    gtk_tree_view_set_fixed_height_mode(GTK_TREE_VIEW(list), TRUE);
    GtkWidget* scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_container_add(GTK_CONTAINER(scrolled), list);
    gtk_container_add(GTK_CONTAINER(window), scrolled);
    gtk_widget_show_all(window);
    finish();
}

void fill(const std::vector<Row>& rows) {
    gtk_tree_view_set_model(GTK_TREE_VIEW(list), nullptr);   // as its manual advises for many rows
    // After a sort the store would put each new row into its sorted place. Unsorted, it just
    // appends them.
    gtk_tree_sortable_set_sort_column_id(GTK_TREE_SORTABLE(store), GTK_TREE_SORTABLE_UNSORTED_SORT_COLUMN_ID,
                                         GTK_SORT_ASCENDING);
    gtk_list_store_clear(store);
    // The first -1 appends the row, and the last one ends the pairs of column and text.
    for (const Row& row : rows)
        gtk_list_store_insert_with_values(store, nullptr, -1, 0, row[0].c_str(), 1, row[1].c_str(), 2, row[2].c_str(),
                                          -1);
    // The store has outlived its time without a view because `store` holds a reference of its own.
    gtk_tree_view_set_model(GTK_TREE_VIEW(list), GTK_TREE_MODEL(store));
    finish();
}

// Setting the order sorts the store right away. The same column and direction again would change
// nothing, so callers have to alternate.
void sort(int column, bool descending) {
    gtk_tree_sortable_set_sort_column_id(GTK_TREE_SORTABLE(store), column,
                                         descending ? GTK_SORT_DESCENDING : GTK_SORT_ASCENDING);
    show();
}

void scrollTo(int row) {
    GtkAdjustment* down = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(list));
    // The row's share of the whole height: with 2,400,000 pixels for 100,000 rows, row 250 is at
    // 6000.
    gtk_adjustment_set_value(
        down, gtk_adjustment_get_upper(down) * row / gtk_tree_model_iter_n_children(GTK_TREE_MODEL(store), nullptr));
    show();
}

void close() {
    gtk_widget_destroy(window);
    finish();
}

}   // namespace gtk
