#!/usr/bin/env bash
# other_screen.sh KZ: the display has two screens. Windows open on the one that DISPLAY names,
# and scripts learn its size.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application shop <<'END'
event Open ()
   Environment around
   GetEnvironment(around)
   Open(main)
   main.Title = String(around.ScreenWidth) + "x" + String(around.ScreenHeight)
end event
END
cat >"$folder/shop/main.srw" <<'END'
global type main from Window
end type
END
second=$DISPLAY.1
DISPLAY=$second "$kz" run "$folder/shop" >"$folder/program" 2>&1 &
running=$!
is_on_second() { xwininfo -display "$second" -name 640x480; }
await is_on_second
! xwininfo -name 640x480 >/dev/null 2>&1 || fail "it is on the first screen, too"
kill $running
