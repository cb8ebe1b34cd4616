#!/usr/bin/env bash
# samples_on_a_display.sh KZ SAMPLES: works with orders in one sample, and presses a button in another. Nothing is lost of what was typed,
# and nothing wrong is stored.
#
# Sheets are no windows of the display, so their titles are read from message boxes.
set -euo pipefail
kz=$1 samples=$2
source "$(dirname "$0")/../display.sh"
cp -r "$samples"/{orders,controls} "$folder"
sed -i "s|Database=:memory:|Database=$folder/orders.db;StepAPI=1|" "$folder/orders/orders.sra"
"$kz" run "$folder/orders" >"$folder/program" 2>&1 &
running=$!
keys() {   # the program takes them in their order, but the window manager may still move the focus
    sleep 0.3
    xdotool key "$@"
}
write() { xdotool type --delay 20 "$1"; }
sql() { python3 -c 'import sqlite3, sys; base = sqlite3.connect(sys.argv[1]); print(*base.execute(sys.argv[2])); base.commit()' "$folder/orders.db" "$1"; }
refuses() {   # what is saved or closed now, and the person goes on
    keys "$2"
    await has_focus "$1"
    keys Escape
    await has_focus Orders
}
nine="Order 9 – Müller & Söhne GmbH"

await has_focus Orders
keys alt+i; write 100
refuses "$nine" ctrl+s                       # there is no room for 100
write 7.5                                    # in its place
keys shift+Tab shift+Tab; write 31.02.2026
refuses "$nine" ctrl+s
write 06.12.2026
keys alt+a; write X1; keys Tab
refuses "$nine" Escape                       # it asks whether to save
keys ctrl+s; sleep 0.3
[ "$(sql "select discount, ordered, article from orders join items using (id) where id = 9 and position = 4")" = "(7.5, '2026-12-06', 'X1')" ]
sql "update orders set version = version + 1 where id = 9"
keys alt+i; write 8
refuses "$nine" ctrl+s                       # a colleague was faster
twice() { xdotool mousemove --window "$(xdotool getwindowfocus)" 385 104 click --repeat 2 --delay 50 1; sleep 0.5; }
twice; keys alt+i; write 9
twice; keys ctrl+s; sleep 0.3                # the first order of the list is still the same window
[ "$(sql "select discount from orders where id = 2")" = "(9,)" ]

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
for each in "Order 25 – Hotel" "$nine"; do   # it asks for both, and first where he is
    await has_focus "$each"
    keys n
done
wait $running

"$kz" run "$folder/controls" >"$folder/program" 2>&1 &
running=$!
await has_focus "All controls"
keys alt+s
await has_focus "All controls – Save"
keys ctrl+q
wait $running
