#!/usr/bin/env bash
# scanned_codes.sh KZ: a scanner for codes is a second keyboard, which types faster than anybody. Its codes come whole, also the first one
# after something was typed on the other keyboard.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application till <<'END'
event Open ()
   Open(main)
end event
END
cat >"$folder/till/main.srw" <<'END'
global type main from Window
   string Title = "Till"
end type
type code from TextField within main
end type
type ok from PushButton within main
   boolean DefaultButton = true
end type
event ok.Clicked ()
   puts(code.Text)
   code.Text = ""
   code.SetFocus()
end event
END
cat >"$folder/scan.py" <<'END'
import ctypes, subprocess, time
x, i, t = (ctypes.CDLL(name) for name in ("libX11.so.6", "libXi.so.6", "libXtst.so.6"))
x.XOpenDisplay.restype = i.XOpenDevice.restype = ctypes.c_void_p
display = ctypes.c_void_p(x.XOpenDisplay(None))
scanner = ctypes.c_void_p(i.XOpenDevice(display, 7))   # the server's own keyboard; xdotool has another one
shift, return_key, one, a = 50, 36, 10, 38
for _ in range(15):
    subprocess.run(["xdotool", "key", "5"])
    for key, down in (one, 1), (one, 0), (shift, 1), (a, 1), (a, 0), (shift, 0), (return_key, 1), (return_key, 0):
        t.XTestFakeDeviceKeyEvent(display, scanner, key, down, None, 0, 0)
        x.XFlush(display)
        time.sleep(0.0005)
    time.sleep(0.2)
END
setxkbmap us
"$kz" run "$folder/till" >"$folder/program" 2>&1 &
running=$!
await has_focus Till
python3 "$folder/scan.py"
xdotool key alt+F4
wait $running
diff "$folder/program" <(yes 51A | head -n 15)
