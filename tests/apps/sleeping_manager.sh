#!/usr/bin/env bash
# sleeping_manager.sh KZ: a window is seen although the window manager, which is just starting, has read the request to show it and looks at
# it only when it hears of something else. It is also seen again when the manager hides it late, for a request that is older than the one to
# show it: a question stayed unseen when its window was minimised and came back at once.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application shop <<'SOURCE'
event Open ()
   Open(main)
end event
SOURCE
cat >"$folder/shop/main.srw" <<'SOURCE'
global type main from Window
   string Title = "Shop"
end type
SOURCE
cat >"$folder/manager.py" <<'PYTHON'
import ctypes, time
x = ctypes.CDLL("libX11.so.6")
x.XOpenDisplay.restype = ctypes.c_void_p
x.XDefaultRootWindow.restype = ctypes.c_ulong
display = ctypes.c_void_p(x.XOpenDisplay(None))
redirect, map_request = 1 << 20, 20
event = (ctypes.c_long * 24)()   # its kind comes first, the window of a request sixth
def await_request():
    event[0] = 0
    while event[0] & 0x7F != map_request:
        x.XNextEvent(display, event)
x.XSelectInput(display, ctypes.c_ulong(x.XDefaultRootWindow(display)), ctypes.c_long(redirect))
x.XSync(display, 0)
print("ready", flush=True)
await_request()
window = ctypes.c_ulong(event[5])
time.sleep(1)
while x.XPending(display):
    x.XNextEvent(display, event)
x.XNextEvent(display, event)
x.XMapWindow(display, window)
state = ctypes.c_ulong(x.XInternAtom(display, b"WM_STATE", 0))
normal = (ctypes.c_long * 2)(1, 0)
x.XChangeProperty(display, window, state, state, 32, 0, normal, 2)
x.XSync(display, 0)
time.sleep(1)
x.XUnmapWindow(display, window)
x.XDeleteProperty(display, window, state)
await_request()
x.XMapWindow(display, window)
x.XSync(display, 0)
print("shown again", flush=True)
time.sleep(60)
PYTHON
export DISPLAY=$DISPLAY.1   # has no window manager yet
python3 "$folder/manager.py" >"$folder/manager" 2>&1 &
await grep -q ready "$folder/manager"
"$kz" run "$folder/shop" >"$folder/program" 2>&1 &
running=$!
await xdotool search --onlyvisible --name '^Shop$'
await grep -q again "$folder/manager"
