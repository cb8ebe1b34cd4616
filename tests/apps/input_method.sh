#!/usr/bin/env bash
# input_method.sh KZ METHOD: types quickly in Japanese, by an input method that writes 漢 for a k, also into a window that has only just
# opened. Everything stays in its order, also when the method doesn't answer any more.
set -euo pipefail
kz=$1 method=$2
source "$(dirname "$0")/../display.sh"
application composed <<'END'
event Open ()
   Open(main)
end event
END
cat >"$folder/composed/main.srw" <<'END'
global type main from Window
   string Title = "Composed"
end type
type first from TextField within main
end type
type second from TextField within main
end type
type ok from PushButton within main
   boolean DefaultButton = true
end type
event ok.Clicked ()
   Open(question)
   puts(first.Text + "|" + second.Text + "|" + Message.TextParameter)
   Close(main)
end event
END
cat >"$folder/composed/question.srw" <<'END'
global type question from Window
   string Title = "Question"
   WindowType WindowType = WindowResponse
end type
type answer from TextField within question
end type
type ok from PushButton within question
   boolean DefaultButton = true
end type
event ok.Clicked ()
   CloseWithReturn(question, answer.Text)
end event
END
setxkbmap us
"$method" >"$folder/method" 2>&1 &
server=$!
await grep -q ready "$folder/method"
LC_ALL=ja_JP.UTF-8 XMODIFIERS=@im=tested "$kz" run "$folder/composed" >"$folder/program" 2>&1 &
running=$!
await has_focus Composed
xdotool key Home   # the method learns of the window, and the window of this keyboard
sleep 0.5
xdotool key --delay 2 a shift+b k k k space shift+c space d Tab k space shift+e Return
await has_focus Question
xdotool key --delay 2 k k space shift+f
sleep 0.5
kill -STOP $server
xdotool key --delay 2 shift+g k h Return
wait $running
kill -KILL $server
diff "$folder/program" <(echo "aB漢漢漢C d|漢E|漢漢FGkh")
