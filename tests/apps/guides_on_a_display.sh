#!/usr/bin/env bash
# guides_on_a_display.sh KZ: who closes a window of the guides is asked about what he has typed there, and what a field refuses isn't taken.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
example() {   # GUIDE WINDOW: runs an application with the files of this guide, which opens the window
    rm -rf "$folder/shop"
    mkdir "$folder/shop"
    printf 'global type shop from Application\nend type\nevent Open ()\n   Open(any)\nend event\n' >"$folder/shop/shop.sra"
    awk -v folder="$folder/shop/" '/^```$/ { file = "" }  file != "" { print >file }
        /^```(shop\.sra|[A-Za-z_]*\.sr[dfmuw])$/ { file = folder substr($0, 4) }' "$(dirname "$0")/../../docs/$1.md"
    sed -i "s/^   Open(.*/   Open($2)/" "$folder/shop/shop.sra"
    "$kz" run "$folder/shop" >"$folder/program" 2>&1 &
    running=$!
}
keys() { sleep 0.5; xdotool key "$@"; }

while read -r guide window title stay go; do
    example "$guide" "$window"
    await has_focus "$title"
    xdotool type abc
    keys alt+F4
    keys "$stay"
    sleep 0.5
    await has_focus "$title"
    keys alt+F4
    keys "$go"
    wait $running
done <<'END'
presentations order_window Orders Escape n
presentations orders_in_detail Orders Escape n
windows note Note n y
rich-text letters Letters n y
END

example windows entry
await has_focus Entry
xdotool type 100000   # there is no room for it
keys Return
keys Escape
sleep 0.5
xdotool type 12.5     # in its place
keys Return
await has_focus 12.50
keys alt+F4
wait $running
