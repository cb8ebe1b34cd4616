#!/usr/bin/env bash
# news_during_questions.sh KZ: a window with news that a timer opens while a question is open keeps nobody from working on afterwards.
# The window manager knows that it waits for nothing any more. And whoever works in another program has the keys there.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application desk <<'END'
event Open ()
   Open(main)
end event
END
cat >"$folder/desk/main.srw" <<'END'
global type main from Window
   string Title = "Desk"
end type
type name from TextField within main
end type
event name.Modified ()
   puts(name.Text)
end event
type ask from PushButton within main
   string Text = "&Ask"
end type
event ask.Clicked ()
   Timer(0.1, main)
   Open(question)
   name.SetFocus()
end event
type later from PushButton within main
   string Text = "&Later"
end type
event later.Clicked ()
   Timer(1, main)
end event
event Timer ()
   GraphicObject typing
   Timer(0)
   if not IsValid(question) then
      MessageBox("Late news", "Seen?")
      return
   end if
   typing = GetFocus()
   Open(news, main)
   dynamic typing.SetFocus()
   question.Title = "Told"
end event
END
cat >"$folder/desk/question.srw" <<'END'
global type question from Window
   WindowType WindowType = WindowResponse
end type
type answer from TextField within question
end type
type no from PushButton within question
   boolean CancelButton = true
end type
event no.Clicked ()
   Close(question)
end event
END
cat >"$folder/desk/news.srw" <<'END'
global type news from Window
   WindowType WindowType = WindowPopup
   string Title = "News"
end type
type seen from PushButton within news
end type
END
"$kz" run "$folder/desk" >"$folder/program" 2>&1 &
running=$!
await has_focus Desk
xdotool key alt+a
await has_focus Told
xdotool key Escape
await has_focus Desk
sleep 0.5                                         # the window manager may still think otherwise
has_focus Desk || fail "the news has the keyboard"
xdotool key o n Return alt+l
xmessage -title Other other &
other=$!
await has_focus Other
await xdotool search --onlyvisible --name "^Late news$"
sleep 0.5
has_focus Other || fail "the news has taken the keyboard from another program"
kill $other
await has_focus "Late news"
xdotool key Return
await has_focus Desk
xdotool key alt+F4
wait $running
diff "$folder/program" <(echo on)
