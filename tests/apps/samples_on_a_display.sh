#!/usr/bin/env bash
# samples_on_a_display.sh KZ SAMPLES: writes an order in one sample and presses a button in another, by keys alone.
#
# Sheets are no windows of the display, so their titles are read from message boxes.
set -euo pipefail
kz=$1 samples=$2
source "$(dirname "$0")/../display.sh"
cp -r "$samples"/{orders,controls} "$folder"
"$kz" run "$folder/orders" >"$folder/program" 2>&1 &
running=$!
keys() {   # the program takes them in their order, but the window manager may still move the focus
    sleep 0.3
    xdotool key "$@"
}
write() { xdotool type --delay 20 "$1"; }

await has_focus Orders
keys ctrl+n; sleep 0.5; write Hotel
keys ctrl+s
await has_focus "New order"   # it says what is missing
keys Return
await has_focus Orders
keys alt+d; write 05012027
keys alt+a; write ST-1
keys ctrl+s alt+d Home shift+End BackSpace
keys ctrl+s
await has_focus "Order 25 – Hotel"   # it has got its number
keys Return
await has_focus Orders
keys ctrl+q
wait $running

"$kz" run "$folder/controls" >"$folder/program" 2>&1 &
running=$!
await has_focus "All controls"
keys alt+s
await has_focus "All controls – saved"
keys ctrl+q
wait $running
