#!/usr/bin/env bash
# on_a_display.sh ORDER_FORM: fills in the form by mouse, then by keys alone, and chooses a file among ten thousand, a folder, a
# colour, a font and a printer, as a person does it on a display with a window manager.
set -euo pipefail
program=$1
source "$(dirname "$0")/../display.sh"

open() {   # the window's title, what is to be chosen
    "$program" "$2" >"$folder/program" 2>&1 &
    await has_focus "$1"
    window=$(xdotool getwindowfocus)
}
is_over() { ! kill -0 $!; }
chose() {
    await is_over
    [ "$(cat "$folder/program")" = "$1" ] || fail "not $1"
}
click() {   # the window manager sees it first, so keys could overtake it
    xdotool mousemove --sync --window "$window" "$1" "$2" click 1
    sleep 0.3
}

# Letters that the keyboard lacks take the place of a key for a moment, and the program has to see it in time.
write() { xdotool type --delay 300 "$1"; }

open Auftrag form
click 120 24; write 'Müller'
click 120 54; xdotool key End Return
click 120 90; write 'Łódź'
click 120 128
click 295 54; click 295 82   # by parcel, in parts
click 220 328
chose 'Müller|東京|Łódź|Bürodrehstuhl|1||parcel in parts|0'

open Auftrag form
write '東京'
xdotool key Tab l alt+v; xdotool type --delay 20 'Bahn'
xdotool key alt+a b shift+Down alt+m 1 2 alt+p alt+r Right Right Return
chose '東京|Lüneburg|Bahn|Bürodrehstuhl+Rollcontainer|12||parcel|2'

mkdir "$folder/files" && cd "$folder/files"
mkdir orders && seq -f 'order %g.txt' 10001 20000 | xargs -d '\n' touch
open Open file
xdotool key alt+i; xdotool type --delay 5 'order 17777'; xdotool key Return
chose 'order 17777.txt'

open Folder folder
xdotool key alt+i o Return
chose "$(echo "C:$folder/files/orders" | tr / '\\')"

open Colours colour
xdotool key alt+b Right space alt+e; xdotool type 10; xdotool key Return
chose b80aff

open Font font
xdotool key alt+f; xdotool type --delay 5 'courier n'; xdotool key alt+s; xdotool type 24; xdotool key Return
chose 'Courier New 24'

open Print printer
xdotool key alt+r; xdotool type pdf; xdotool key alt+n; xdotool type 3; xdotool key Return
chose 'PDF 3'
