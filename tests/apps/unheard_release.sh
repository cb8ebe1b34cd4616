#!/usr/bin/env bash
# unheard_release.sh KZ: a key that is let go while no window has the keyboard, as when it has just closed one, works when it is pressed
# again. An Alt key that was for the window manager, as in Alt+F4, opens no menu in the next window.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application counter <<'SOURCE'
event Open ()
   Open(main)
   Open(second, main)
end event
SOURCE
cat >"$folder/counter/main.srw" <<'SOURCE'
global type main from Window
   string Title = "Counter"
   string MenuName = "bar"
end type
type more from PushButton within main
   string Text = "&More"
end type
event more.Clicked ()
   puts("more")
end event
SOURCE
cat >"$folder/counter/second.srw" <<'SOURCE'
global type second from Window
   string Title = "Second"
end type
SOURCE
cat >"$folder/counter/bar.srm" <<'SOURCE'
global type bar from Menu
end type
type file from Menu within bar
   string Text = "&File"
end type
SOURCE
cat >"$folder/press.py" <<'PYTHON'
import ctypes, time
x, t = ctypes.CDLL("libX11.so.6"), ctypes.CDLL("libXtst.so.6")
x.XOpenDisplay.restype = ctypes.c_void_p
display = ctypes.c_void_p(x.XOpenDisplay(None))
window, revert, nobody, to_root, alt, m = ctypes.c_ulong(), ctypes.c_int(), 0, 1, 64, 58
x.XGetInputFocus(display, ctypes.byref(window), ctypes.byref(revert))
for _ in range(5):
    for key, down in (alt, 1), (m, 1):
        t.XTestFakeKeyEvent(display, key, down, 0)
    x.XSetInputFocus(display, ctypes.c_ulong(nobody), to_root, 0)
    for key, down in (m, 0), (alt, 0):
        t.XTestFakeKeyEvent(display, key, down, 0)
    x.XSetInputFocus(display, window, to_root, 0)
    x.XSync(display, 0)
    time.sleep(0.2)
PYTHON
setxkbmap us
"$kz" run "$folder/counter" >"$folder/program" 2>&1 &
running=$!
await has_focus Second
xdotool keydown alt key F4
await has_focus Counter
xdotool keyup alt key space
python3 "$folder/press.py"
xdotool key alt+F4
wait $running
diff "$folder/program" <(yes more | head -n 6)
