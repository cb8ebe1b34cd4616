#!/usr/bin/env python3
"""Windows of applications beside those of GTK 3 and Tk, on the same display.

    bench/applications/run.py [KZ]

A window with 100 controls is opened, painted and closed. Then a message is sent again and again that fires an event with an
empty script: in GTK a signal with an empty function in C, in Tk a virtual event. Prints the shortest times, and the ratios to the
others: 0.50 is half of their time. Needs a C compiler with `libgtk-3-dev` for the one and `tk` for the other, and `xvfb-run` where
there is no display."""
import os
import pathlib
import shutil
import subprocess
import sys
import tempfile

WINDOWS, EVENTS, RUNS = 40, 1_000_000, 5
root = pathlib.Path(__file__).resolve().parent.parent.parent
kz = pathlib.Path(sys.argv[1]).resolve() if len(sys.argv) > 1 else root / 'build/release/bin/kz'
if not os.environ.get('DISPLAY'):
    os.execvp('xvfb-run', ['xvfb-run', '-a', sys.executable, *sys.argv])

KINDS = 'Label', 'TextField', 'PushButton', 'CheckButton', 'DropDownList'
controls = [(f'c{i}', KINDS[i % 5], i % 10 * 380 + 20, i // 10 * 120 + 20) for i in range(100)]

APPLICATION = f'''global type bench from Application
end type
external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes
event Open ()
   long i, begin = CPU()
   for i = 1 to {WINDOWS}
      Open(form)
      Yield()
      Close(form)
   end for
   puts(String(CPU() - begin))
   Open(form)
   begin = CPU()
   for i = 1 to {EVENTS}
      Send(Handle(form), 1026, i, 0)
   end for
   puts(String(CPU() - begin))
   Close(form)
end event
'''
FORM = '''global type form from Window
   integer Width = 4000, Height = 1400
   event Own (unsignedlong word, long value) for kzm_custom03
end type
''' + ''.join(f'''type {name} from {kind} within form
   integer X = {x}, Y = {y}, Width = 350, Height = 100
   string Text = "{name}"
end type
''' for name, kind, x, y in controls) + '''event Own (unsignedlong word, long value)
end event
'''

GTK_MAKERS = {'Label': 'gtk_label_new(name)', 'TextField': 'gtk_entry_new()', 'PushButton': 'gtk_button_new_with_label(name)',
              'CheckButton': 'gtk_check_button_new_with_label(name)', 'DropDownList': 'gtk_combo_box_text_new()'}
GTK = '''#define GDK_DISABLE_DEPRECATION_WARNINGS
#include <gtk/gtk.h>
static GtkWidget* open_window(void) {
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *area = gtk_fixed_new(), *child;
    const char* name;
    gtk_container_add(GTK_CONTAINER(window), area);
''' + ''.join(f'    name = "{name}"; child = {GTK_MAKERS[kind]};\n'
              f'    gtk_widget_set_size_request(child, 76, 25); gtk_fixed_put(GTK_FIXED(area), child, {x * 7 // 32}, {y // 4});\n'
              for name, kind, x, y in controls) + f'''
    gtk_widget_show_all(window);
    while (gtk_events_pending()) gtk_main_iteration();
    gdk_window_process_all_updates();
    return window;
}}
static void own(GtkWidget* widget, gpointer data) {{}}
int main(void) {{
    gtk_init(NULL, NULL);
    gint64 begin = g_get_monotonic_time();
    for (int i = 0; i < {WINDOWS}; ++i) gtk_widget_destroy(open_window());
    g_print("%d\\n", (int)((g_get_monotonic_time() - begin) / 1000));
    GtkWidget* window = open_window();
    g_signal_connect(window, "show", G_CALLBACK(own), NULL);
    guint event = g_signal_new("own", GTK_TYPE_WINDOW, G_SIGNAL_RUN_LAST, 0, NULL, NULL, NULL, G_TYPE_NONE, 0);
    g_signal_connect(window, "own", G_CALLBACK(own), NULL);
    begin = g_get_monotonic_time();
    for (int i = 0; i < {EVENTS}; ++i) g_signal_emit(window, event, 0);
    g_print("%d\\n", (int)((g_get_monotonic_time() - begin) / 1000));
    return 0;
}}
'''

TK_MAKERS = {'Label': 'label {w} -text {n}', 'TextField': 'entry {w}', 'PushButton': 'button {w} -text {n}',
             'CheckButton': 'checkbutton {w} -text {n}', 'DropDownList': 'ttk::combobox {w}'}
TK = 'proc openWindow {} {\n  toplevel .t -width 875 -height 350\n' + ''.join(
    f"  {TK_MAKERS[kind].format(w='.t.' + name, n=name)}\n"
    f'  place .t.{name} -x {x * 7 // 32} -y {y // 4} -width 76 -height 25\n' for name, kind, x, y in controls) + f'''  update
}}
set begin [clock milliseconds]
for {{set i 0}} {{$i < {WINDOWS}}} {{incr i}} {{ openWindow; destroy .t }}
puts [expr {{[clock milliseconds] - $begin}}]
openWindow
bind .t <<Own>> {{}}
bind .t <<Own>> {{ # nothing }}
set begin [clock milliseconds]
for {{set i 0}} {{$i < {EVENTS}}} {{incr i}} {{ event generate .t <<Own>> }}
puts [expr {{[clock milliseconds] - $begin}}]
exit
'''

with tempfile.TemporaryDirectory() as folder:
    os.environ['VELMORANDINE_HOME'] = folder + '/settings'
    here = pathlib.Path(folder, 'bench')
    here.mkdir()
    (here / 'bench.sra').write_text(APPLICATION)
    (here / 'form.srw').write_text(FORM)
    commands = {'this': [kz, 'run', here]}
    pathlib.Path(folder, 'gtk.c').write_text(GTK)
    flags = subprocess.run(['pkg-config', '--cflags', '--libs', 'gtk+-3.0'], capture_output=True, text=True).stdout.split()
    if flags:
        subprocess.run(['cc', '-O2', folder + '/gtk.c', '-o', folder + '/gtk', *flags], check=True)
        commands['GTK'] = [folder + '/gtk']
    if wish := shutil.which('wish'):
        pathlib.Path(folder, 'bench.tcl').write_text(TK)
        commands['Tk'] = [wish, folder + '/bench.tcl']
    best = {}
    for _ in range(RUNS):
        for name, command in commands.items():
            done = subprocess.run([str(part) for part in command], stdin=subprocess.DEVNULL, capture_output=True, text=True)
            times = [int(line) for line in done.stdout.split()]
            if len(times) != 2:
                sys.exit(f'{name} failed:\n{done.stdout}{done.stderr}')
            best[name] = [min(pair) for pair in zip(times, best.get(name, times))]

for job, (what, count) in enumerate([('window of 100 controls, us', WINDOWS), ('event by a message, ns', EVENTS / 1e3)]):
    each = {name: times[job] * 1000 / count for name, times in best.items()}
    others = '   '.join(f'{each["this"] / time:.2f} of {name}' for name, time in each.items() if name != 'this')
    print(f'{what:28}{each["this"]:10.0f}   {others}')
