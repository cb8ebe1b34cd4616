#!/usr/bin/env bash
# dragging.sh HOLDER PARTNER: a file is dragged from another program into a window of ours, and from there into the other program.
set -euo pipefail
holder=$1 partner=$2
source "$(dirname "$0")/../display.sh"

says() { grep -qxF -- "$2" "$folder/$1"; }
drag() {   # from one window's middle to the other's; in steps, since programs look where the mouse goes
    xdotool mousemove --window "$1" 100 100 mousedown 1   # "--sync" would wait for a mouse that is there already
    sleep 0.3
    xdotool mousemove_relative --sync 10 0
    for way in 80 90 100; do
        xdotool mousemove --sync --window "$2" "$way" 100
        sleep 0.2
    done
    xdotool mouseup 1
}

# As much of a document as its kind needs: a name of 8 letters before it.
{ head -c 30 /dev/zero; printf 'mimetypeapplication/vnd.oasis.opendocument.spreadsheet'; } >"$folder/the sheet.ods"
size=$(stat -c %s "$folder/the sheet.ods")

"$holder" >"$folder/program" 2>&1 &
running=$!
"$partner" "$folder/the%20sheet.ods" >"$folder/partner" 2>&1 &
await xdotool search --onlyvisible --name '^Holder$'
await xdotool search --onlyvisible --name '^Partner$'
ours=$(xdotool search --onlyvisible --name '^Holder$') theirs=$(xdotool search --onlyvisible --name '^Partner$')
xdotool windowmove --sync "$ours" 500 100 windowmove --sync "$theirs" 50 100
sleep 0.3

drag "$theirs" "$ours"
await says program "holds 0: $size bytes"
await says partner 'taken as a copy'   # though it would have moved
[ -e "$folder/the sheet.ods" ]

drag "$ours" "$theirs"
await says partner "got $size bytes, application/vnd.oasis.opendocument.spreadsheet"
await says program "dragged 0: $size bytes"   # and stays here

# A program that never says that it is done holds up nobody, and counts as one that has copied.
began=$(date +%s%N)
drag "$ours" "$theirs"
dragged_twice() { [ "$(grep -cxF "dragged 0: $size bytes" "$folder/program")" = 2 ]; }
await dragged_twice
[ $((($(date +%s%N) - began) / 1000000000)) -lt 9 ] || fail "it waited for an answer"
