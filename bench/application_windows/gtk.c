/* The window of run.py in GTK: opened, painted and closed as often as the argument says. Prints microseconds for one. */
#include <gtk/gtk.h>
#include <stdio.h>
#include <stdlib.h>

static GtkWidget* control(int i) {
    char text[20];
    sprintf(text, "Text %d", i);
    if (i % 4 == 0) return gtk_label_new(text);
    if (i % 4 == 2) return gtk_button_new_with_label(text);
    if (i % 4 == 3) return gtk_check_button_new_with_label(text);
    GtkWidget* field = gtk_entry_new();
    gtk_entry_set_text(GTK_ENTRY(field), text);
    gtk_entry_set_width_chars(GTK_ENTRY(field), 8);
    return field;
}

static void finish(void) {
    while (gtk_events_pending()) gtk_main_iteration();
}

int main(int count, char** arguments) {
    const int windows = atoi(arguments[1]);
    gtk_init(&count, &arguments);
    const gint64 start = g_get_monotonic_time();
    for (int n = 0; n < windows; ++n) {
        GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
        gtk_window_set_default_size(GTK_WINDOW(window), 1100, 500);
        GtkWidget* area = gtk_fixed_new();
        gtk_container_add(GTK_CONTAINER(window), area);
        for (int i = 0; i < 100; ++i) gtk_fixed_put(GTK_FIXED(area), control(i), i % 10 * 100, i / 10 * 40);
        gtk_widget_show_all(window);
        finish();
        gdk_window_process_all_updates();
        gtk_widget_destroy(window);
        finish();
    }
    printf("%.0f\n", (double)(g_get_monotonic_time() - start) / windows);
    return 0;
}
