#!/usr/bin/env bash
# typed_ahead.sh KZ: types on without a pause while each Enter opens a window or closes it. Every word arrives as a whole.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
mkdir "$folder/words"
cat >"$folder/words/words.sra" <<'END'
global type words from Application
end type
global variables
   string typed
end variables
external prototypes
   subroutine puts (readonly string line) library "libc.so.6"
end prototypes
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
   word.Text = ""
   word.SetFocus()
   Open(question)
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
words=$(printf 'keyboard%.0s ' {1..60})end
for word in $words; do printf '%s\n' "type --delay 2 $word" "key --delay 2 Return"; done | xdotool -
wait $running
diff "$folder/program" - <<<"$words "
