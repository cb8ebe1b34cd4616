#!/usr/bin/env bash
# on_a_display.sh NOTEPAD IN_MEMORY: uses the notepad as a person does, on a display with a window manager.
#
# Typed text appears, goes to other programs and comes from them; the window manager moves, sizes and closes the window.
# What the windows show meanwhile is what the second program finds in memory after the same input. Pictures that differ are
# kept in the folder $SHOTS, if there is one.
set -euo pipefail
program=$1 in_memory=$2
folder=$(mktemp -d)
trap 'kill $(jobs -p) 2>/dev/null || true; rm -rf "$folder"' EXIT

exec 3>"$folder/number"
Xvfb -displayfd 3 -screen 0 1024x768x24 >"$folder/server" 2>&1 &

fail() {
    echo "$*" >&2
    cat "$folder"/{program,manager} >&2
    [ -z "${SHOTS:-}" ] || cp "$folder"/*.xwd* "$SHOTS"
    exit 1
}
# Waits until a command succeeds, however busy the machine is: until the notepad has ended, or the whole test takes too long.
await() {
    until "$@" >/dev/null 2>&1; do
        [ -z "${notepad:-}" ] || kill -0 "$notepad" 2>/dev/null || fail "the notepad has ended before: $*"
        [ $SECONDS -lt 280 ] || fail "in vain: $*"
        sleep 0.1
    done
}
manager_is_there() { xprop -root _NET_CLIENT_LIST | grep -q "window id"; }   # windows that open earlier are overlooked

await test -s "$folder/number"
export DISPLAY=:$(cat "$folder/number") VELMORANDINE_HOME=$folder/home
openbox --sm-disable >"$folder/manager" 2>&1 &
await manager_is_there
"$program" >"$folder/program" 2>&1 &
notepad=$!

titled() { xdotool search --onlyvisible --name "$1"; }
menu() { xdotool search --onlyvisible --class Velmorandine | grep -vx "$window"; }
menu_is_open() { [ -n "$(menu)" ]; }
has_focus() { [ "$(xdotool getwindowname "$(xdotool getwindowfocus)")" = "$1" ]; }
clipboard_is() { [ "$(timeout 20 xclip -o -selection clipboard)" = "$1" ]; }
shows_as_in_memory() { xwd -silent -id "$1" -out "$folder/$2.xwd" && "$in_memory" "$2" "$folder/$2.xwd"; }
is_sized() { xdotool getwindowgeometry "$window" | grep -q "Geometry: $1"; }

await titled '^Untitled - Notepad$'
window=$(titled '^Untitled - Notepad$' | head -1)
await has_focus 'Untitled - Notepad'
xdotool type --delay 20 'Hello, "World" (1+1=2)'
await titled '^Untitled\* - Notepad$'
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
wait $notepad || fail "the notepad ended with $?"
