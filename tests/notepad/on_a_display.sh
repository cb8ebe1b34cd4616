#!/usr/bin/env bash
# on_a_display.sh NOTEPAD IN_MEMORY: uses the notepad as a person does, on a display with a window manager.
#
# Typed text appears, goes to other programs and comes from them; the window manager moves, sizes and closes the window.
# What the windows show meanwhile is what the second program finds in memory after the same input. Pictures that differ are
# kept in the folder $SHOTS, if there is one.
set -euo pipefail
program=$1 in_memory=$2
source "$(dirname "$0")/../display.sh"
"$program" >"$folder/program" 2>&1 &
running=$!

titled() { xdotool search --onlyvisible --name "$1"; }
menu() { xdotool search --onlyvisible --class Velmorandine | grep -vx "$window"; }
menu_is_open() { [ -n "$(menu)" ]; }
clipboard_is() { [ "$(timeout 20 xclip -o -selection clipboard)" = "$1" ]; }
shows_as_in_memory() { xwd -silent -id "$1" -out "$folder/$2.xwd" && "$in_memory" "$2" "$folder/$2.xwd"; }
is_sized() { xdotool getwindowgeometry "$window" | grep -q "Geometry: $1"; }

await titled '^Untitled - Notepad$'
window=$(titled '^Untitled - Notepad$' | head -1)
await has_focus 'Untitled - Notepad'
xdotool type --delay 20 'Hello, "World" (1+1=2)'
await titled '^Untitled\* - Notepad$'
xdotool key ctrl+1 ctrl+8 ctrl+plus   # commands of other programs, which type and erase nothing here
xdotool key ctrl+a key ctrl+c
await clipboard_is 'Hello, "World" (1+1=2)'

printf 'Grüße\nfrom elsewhere' | xclip -i -selection clipboard
await clipboard_is $'Grüße\nfrom elsewhere'   # the notepad waits only for a second for what it pastes
xdotool key ctrl+a key ctrl+v key End type '!'
xdotool key ctrl+a key ctrl+c
await clipboard_is $'Grüße\nfrom elsewhere!'

xdotool windowsize "$window" 600 400
await is_sized 600x400
xdotool windowmove "$window" 200 150
await shows_as_in_memory "$window" text

xdotool key alt+e
await menu_is_open
await shows_as_in_memory "$(menu)" menu
xdotool key Right key a
await has_focus 'About Notepad'
await shows_as_in_memory "$(xdotool getwindowfocus)" box
xdotool key Return
await has_focus 'Untitled* - Notepad'

xdotool key alt+F4   # the window manager asks the window to close
await has_focus 'Notepad'
xdotool key n        # and the person keeps the text
await has_focus 'Untitled* - Notepad'
xdotool key alt+F4
await has_focus 'Notepad'
xdotool key y
wait $running || fail "the notepad ended with $?"
