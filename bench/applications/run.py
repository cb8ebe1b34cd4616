#!/usr/bin/env python3
"""Windows of applications beside those of GTK 3 and Tk, on the same display.

    bench/applications/run.py [KZ]

A window with 100 controls is opened, painted and closed, then one with a menu of 200 items and toolbars for them. Then a
message is sent again and again that fires an event with an empty script: in GTK a signal with an empty function in C, in Tk a
virtual event. Prints the shortest times, and the ratios to the others: 0.50 is half of their time. Needs a C compiler with
`libgtk-3-dev` for the one and `tk` for the other, and `xvfb-run` where there is no display."""
import os
import pathlib
import shutil
import struct
import subprocess
import sys
import tempfile

WINDOWS, EVENTS, RUNS = 40, 1_000_000, 5
ITEMS, TOOLBARS = 200, 10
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
   begin = CPU()
   for i = 1 to {WINDOWS}
      Open(desk)
      Yield()
      Close(desk)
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

DESK = '''global type desk from Window
   WindowType WindowType = WindowFrame
   string MenuName = "tools"
end type
'''
MENU = '''global type tools from Menu
end type
type all from Menu within tools
   string Text = "All"
end type
''' + ''.join(f'''type item{i} from Menu within all
   string Text = "Item {i}"
   string ToolbarPicture = "picture.bmp"
   integer ToolbarNumber = {i % TOOLBARS + 1}
end type
''' for i in range(ITEMS))
PICTURE = b'BM' + struct.pack('<IIIIiiHHIIIIII', 54 + 768, 0, 54, 40, 16, 16, 1, 24, 0, 768, 0, 0, 0, 0) + b'\x30\x80\xC0' * 256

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
static GtkWidget* open_desk(void) {{
    GtkWidget *window = gtk_window_new(GTK_WINDOW_TOPLEVEL), *box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    GtkWidget *bar = gtk_menu_bar_new(), *all = gtk_menu_item_new_with_label("All"), *menu = gtk_menu_new(), *tools[{TOOLBARS}];
    gtk_container_add(GTK_CONTAINER(window), box);
    gtk_box_pack_start(GTK_BOX(box), bar, FALSE, FALSE, 0);
    gtk_menu_shell_append(GTK_MENU_SHELL(bar), all);
    gtk_menu_item_set_submenu(GTK_MENU_ITEM(all), menu);
    for (int i = 0; i < {TOOLBARS}; ++i)
        gtk_box_pack_start(GTK_BOX(box), tools[i] = gtk_toolbar_new(), FALSE, FALSE, 0);
    static GdkPixbuf* picture;
    if (!picture) picture = gdk_pixbuf_new_from_file("picture.bmp", NULL);
    for (int i = 0; i < {ITEMS}; ++i) {{
        char name[20];
        g_snprintf(name, sizeof name, "Item %d", i);
        gtk_menu_shell_append(GTK_MENU_SHELL(menu), gtk_menu_item_new_with_label(name));
        gtk_toolbar_insert(GTK_TOOLBAR(tools[i % {TOOLBARS}]), gtk_tool_button_new(gtk_image_new_from_pixbuf(picture), name), -1);
    }}
    gtk_window_set_default_size(GTK_WINDOW(window), 1000, 700);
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
    begin = g_get_monotonic_time();
    for (int i = 0; i < {WINDOWS}; ++i) gtk_widget_destroy(open_desk());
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
image create photo picture -width 16 -height 16
picture put #c08030 -to 0 0 16 16
proc openDesk {{}} {{
  toplevel .t -width 1000 -height 700
  pack propagate .t 0
  menu .t.bar
  menu .t.bar.all -tearoff 0
  .t.bar add cascade -label All -menu .t.bar.all
  .t configure -menu .t.bar
  for {{set i 0}} {{$i < {TOOLBARS}}} {{incr i}} {{ pack [frame .t.f$i] -anchor w }}
  for {{set i 0}} {{$i < {ITEMS}}} {{incr i}} {{
    .t.bar.all add command -label "Item $i"
    pack [button .t.f[expr {{$i % {TOOLBARS}}}].b$i -image picture -relief flat] -side left
  }}
  update
}}
set begin [clock milliseconds]
for {{set i 0}} {{$i < {WINDOWS}}} {{incr i}} {{ openDesk; destroy .t }}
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
    (here / 'desk.srw').write_text(DESK)
    (here / 'tools.srm').write_text(MENU)
    (here / 'picture.bmp').write_bytes(PICTURE)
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
            done = subprocess.run([str(part) for part in command], stdin=subprocess.DEVNULL, capture_output=True, text=True,
                                  cwd=here)
            times = [int(line) for line in done.stdout.split()]
            if len(times) != 3:
                sys.exit(f'{name} failed:\n{done.stdout}{done.stderr}')
            best[name] = [min(pair) for pair in zip(times, best.get(name, times))]

for job, (what, count) in enumerate([('window of 100 controls, us', WINDOWS), ('menu and tools of 200, us', WINDOWS),
                                      ('event by a message, ns', EVENTS / 1e3)]):
    each = {name: times[job] * 1000 / count for name, times in best.items()}
    others = '   '.join(f'{each["this"] / time:.2f} of {name}' for name, time in each.items() if name != 'this')
    print(f'{what:28}{each["this"]:10.0f}   {others}')
