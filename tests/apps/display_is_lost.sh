#!/usr/bin/env bash
# display_is_lost.sh KZ: the display goes while a window that proposes an answer waits for a dialog, and the first window wouldn't close. The
# proposal is no answer then, and the program still runs its Close event, says what has happened and ends with 1. So does one that has a menu
# open.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application shop <<'END'
event Open ()
   Open(main)
end event

event Close ()
   puts("closed")
end event
END
cat >"$folder/shop/main.srw" <<'END'
global type main from Window
   string Title = "Shop"
end type

event Activate ()
   Post(Handle(this), 1024, 0, 0)
end event

event Other (unsignedlong wparam, long lparam)
   if Message.Number = 1024 and Title = "Shop" then
      Title = "Shop asks"
      OpenWithParm(amount, "500")
      puts("paid " + Message.TextParameter + ".")
   end if
end event

event CloseQuery ()
   return 1
end event
END
cat >"$folder/shop/amount.srw" <<'END'
global type amount from Window
   WindowType WindowType = WindowResponse
end type

event Open ()
   Post(Handle(this), 1024, 0, 0)
end event

event Other (unsignedlong wparam, long lparam)
   if Message.Number = 1024 then MessageBox("Question", "Go on?", IconQuestion, ButtonsYesNo)
end event
END
"$kz" run "$folder/shop" >"$folder/program" 2>&1 &
running=$!
await has_focus Question

application desk <<'END'
event Open ()
   Open(main)
end event

event Close ()
   puts("closed")
end event
END
cat >"$folder/desk/main.srw" <<'END'
global type main from Window
   string Title = "Desk"
   string MenuName = "bar"
end type
END
cat >"$folder/desk/bar.srm" <<'END'
global type bar from Menu
end type

type file from Menu within bar
   string Text = "&File"
end type

type leave from Menu within file
   string Text = "&Exit"
end type

event leave.Selected ()
   main.Title = "Menu"
end event
END
"$kz" run "$folder/desk" >"$folder/menu" 2>&1 &
programs="$running $!" running=
await has_focus Desk
xdotool key alt+f
await has_focus Menu

kill "$(pgrep -P $$ -x Xvfb)"
for program in $programs; do
    is_over() { ! kill -0 "$program"; }
    await is_over
    code=0
    wait "$program" || code=$?
    [ $code = 1 ] || fail "the exit code is $code"
done
for output in program menu; do
    grep -q '^closed$' "$folder/$output" || fail "its event Close didn't run"
done
grep -q '^paid \.$' "$folder/program" || fail "the proposal counts as an answer"
grep -q 'display has gone' "$folder/program" || fail "it doesn't say why"
