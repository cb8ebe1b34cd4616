#!/usr/bin/env bash
# typed_over_a_question.sh KZ: types on while a timer asks, on a keyboard where / is Shift and 7, and lets Shift go first. The text comes whole.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application notes <<'END'
event Open ()
   Open(main)
end event
END
cat >"$folder/notes/main.srw" <<'END'
global type main from Window
   string Title = "Notes"
end type
type note from TextField within main
end type
type later from PushButton within main
   string Text = "&Later"
end type
event later.Clicked ()
   note.SetFocus()
   Timer(0.2, main)
end event
event Timer ()
   Timer(0)
   MessageBox("Late news", "Seen?")
   Title = "Told"
end event
event Close ()
   puts(note.Text)
end event
END
setxkbmap de
"$kz" run "$folder/notes" >"$folder/program" 2>&1 &
running=$!
await has_focus Notes
slash="keydown shift keydown 7 keyup shift keyup 7"
xdotool key alt+l key --delay 30 x x x x x x x x x x x x x x x x x x x x $slash $slash $slash key a
await has_focus "Late news"
sleep 0.7                                         # until he has seen it
xdotool key Return
await has_focus Told
xdotool key alt+F4
wait $running
diff "$folder/program" <(echo "xxxxxxxxxxxxxxxxxxxx///a")
