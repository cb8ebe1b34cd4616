/*
 * Builds a tree of three levels in a GTK window, then opens, collapses and scrolls it on demand.
 * open() has to come first, as it sets the window, view and store that the other functions share.
 * Opening, collapsing and closing end by running the main loop until no event is pending, while
 * scrolling paints at once without the loop.
 */
#define GDK_DISABLE_DEPRECATION_WARNINGS   // painting at once is the only way not to wait for the display's next picture
#include <gtk/gtk.h>

#include <string>

#include "rival.h"

namespace gtk {

namespace {

GtkWidget *window, *tree;
GtkTreeStore* store;

void finish() {
    while (gtk_events_pending()) gtk_main_iteration();
}

void show() {
    // Only what is marked as invalid gets painted by the next call, so the whole tree is marked
    // first.
    gtk_widget_queue_draw(tree);
    gdk_window_process_all_updates();
}

GtkTreeIter add(GtkTreeIter* parent, const char* kind, int number) {
    GtkTreeIter item;
    gtk_tree_store_insert_with_values(store, &item, parent, -1, 0, (kind + std::to_string(number)).c_str(), -1);
    return item;
}

}   // namespace

void open(int outer, int inner, int leaves) {
    gtk_init(nullptr, nullptr);
    window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_default_size(GTK_WINDOW(window), 400, 400);
    store = gtk_tree_store_new(1, G_TYPE_STRING);
    for (int i = 0; i < outer; ++i) {
        GtkTreeIter region = add(nullptr, "Region ", i);
        for (int j = 0; j < inner; ++j) {
            GtkTreeIter customer = add(&region, "Customer ", j);
            for (int k = 0; k < leaves; ++k) add(&customer, "Order ", k);
        }
    }
    // The view comes after the rows, so that it needn't handle an insertion for each of them.
    tree = gtk_tree_view_new_with_model(GTK_TREE_MODEL(store));
    GtkTreeViewColumn* column =
        gtk_tree_view_column_new_with_attributes("Heading", gtk_cell_renderer_text_new(), "text", 0, nullptr);
    gtk_tree_view_column_set_sizing(column, GTK_TREE_VIEW_COLUMN_FIXED);   // without it GTK measures every row
    gtk_tree_view_column_set_fixed_width(column, 380);
    gtk_tree_view_append_column(GTK_TREE_VIEW(tree), column);
    gtk_tree_view_set_headers_visible(GTK_TREE_VIEW(tree), FALSE);
    // GTK wants fixed sizing for the columns before it accepts this, so it follows the column's
    // setup.
    gtk_tree_view_set_fixed_height_mode(GTK_TREE_VIEW(tree), TRUE);
    GtkWidget* scrolled = gtk_scrolled_window_new(nullptr, nullptr);
    gtk_container_add(GTK_CONTAINER(scrolled), tree);
    gtk_container_add(GTK_CONTAINER(window), scrolled);
    gtk_widget_show_all(window);
    finish();
}

void expand() {
    gtk_tree_view_expand_all(GTK_TREE_VIEW(tree));
    finish();
}

void collapse() {
    gtk_tree_view_collapse_all(GTK_TREE_VIEW(tree));
    finish();
}

void scrollTo(int row, int rows) {
    GtkAdjustment* down = gtk_scrollable_get_vadjustment(GTK_SCROLLABLE(tree));
    // The upper bound is a double and the height of all rows: row 300 of 1,000 gives 0.3 of it.
    gtk_adjustment_set_value(down, gtk_adjustment_get_upper(down) * row / rows);
    show();
}

void close() {
    gtk_widget_destroy(window);
    finish();
}

}   // namespace gtk
