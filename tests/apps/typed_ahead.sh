#!/usr/bin/env bash
# typed_ahead.sh KZ: types on without a pause while each Enter opens a box or a window, or closes it. Every word arrives as a whole, also
# when the window manager is late, as it is once in some hundred times.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application words <<'END'
global variables
   string typed
end variables
event Open ()
   Open(main)
end event
event Close ()
   puts(typed)
end event
END
cat >"$folder/words/main.srw" <<'END'
global type main from Window
   string Title = "Words"
end type
type word from TextField within main
end type
type ask from PushButton within main
   boolean DefaultButton = true
end type
event ask.Clicked ()
   typed += word.Text + " "
   if word.Text = "end" then
      Close(main)
      return
   end if
   boolean isBox = word.Text = "box"
   word.Text = ""
   word.SetFocus()
   if isBox then MessageBox("Words", "Go on") else Open(question)
end event
END
cat >"$folder/words/question.srw" <<'END'
global type question from Window
   WindowType WindowType = WindowResponse
end type
type answer from TextField within question
end type
type ok from PushButton within question
   boolean DefaultButton = true
end type
event ok.Clicked ()
   typed += answer.Text + " "
   Close(question)
end event
END
"$kz" run "$folder/words" >"$folder/program" 2>&1 &
running=$!
await has_focus Words
for i in {1..300}; do printf '%s\n' "key --delay 1 b o x Return Return b o x Return Return w o r d Return k e y s Return"; done | xdotool -
xdotool key e n d Return
wait $running
diff "$folder/program" <(printf 'box box word keys %.0s' {1..300}; echo "end ")
