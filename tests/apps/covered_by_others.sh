#!/usr/bin/env bash
# covered_by_others.sh KZ: a press beside an open menu or list goes to what the person sees there: to a field, into another program's window or to
# its title, but never to a button that such a window covers, and so is what somebody drags dropped. A window that another one opens before it is
# seen itself stays in front of it, and leaves it the keys when a script says so. What a timer opens in a program that nobody uses stays right behind
# the one in use.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application files <<'END'
event Open ()
   Open(main)
end event
END
cat >"$folder/files/main.srw" <<'END'
global type main from Window
   string Title = "Files"
   string MenuName = "bar"
   integer Width = 2000
   integer Height = 1500
end type
type name from TextField within main
   integer Y = 20
   integer Width = 600
   integer Height = 90
end type
type kind from DropDownList within main
   string Items[] = {"draft", "final"}
   integer Y = 200
   integer Width = 600
   integer Height = 400
end type
type delete from PushButton within main
   string Text = "Delete"
   integer Y = 700
   integer Width = 2000
   integer Height = 700
end type
type row from Label within main
   string Text = "a row"
   boolean DragAuto = true
   integer X = 1200
   integer Y = 20
   integer Width = 400
   integer Height = 80
end type
event Open ()
   Open(note, main)
end event
event delete.Clicked ()
   puts("deleted")
end event
event delete.DragDrop ()
   puts("dropped")
end event
event Close ()
   puts(name.Text + "," + kind.Text)
end event
END
cat >"$folder/files/note.srw" <<'END'
global type note from Window
   string Title = "Note"
   WindowType WindowType = WindowPopup
   integer Width = 600
   integer Height = 300
end type
event Open ()
   Move(0, 0)
end event
END
cat >"$folder/files/bar.srm" <<'END'
global type bar from Menu
end type
type file from Menu within bar
   string Text = "&File"
end type
type open from Menu within file
   string Text = "Open"
end type
END
"$kz" run "$folder/files" >"$folder/program" 2>&1 &
running=$!
await has_focus Files
main=$(xdotool getwindowfocus)
is_in_front() { xprop -root _NET_CLIENT_LIST_STACKING | grep -q "$(printf '%x$' "$(xdotool search --name "^$1$")")"; }
await is_in_front Note
press() { xdotool mousemove --window "$main" "$1" "$2" click 1; }
seen() { xdotool search --onlyvisible --maxdepth 1 '' 2>/dev/null | wc -l; }
is_open() { [ "$(seen)" -gt "$usual" ]; }
is_closed() { [ "$(seen)" = "$usual" ]; }
open() {   # a menu or a list. The press also brings the window to the front
    press "$@"
    await is_open
}

eval "$(xdotool getwindowgeometry --shell "$main")"   # X and Y
xclock -geometry "200x100+$((X + 100))+$((Y + 250))" 2>"$folder/clock" &
await xdotool search --onlyvisible --class xclock
clock=$(xdotool search --onlyvisible --class xclock | tail -1)
xdotool windowactivate --sync "$main"
usual=$(seen)

open 60 80
press 60 35
await is_closed
xdotool key d a y
for place in "15 10" "60 80"; do
    open $place
    xdotool windowraise "$clock" sleep 0.3   # the window manager does it
    press 200 300
    await is_closed
done
application others <<'END'
event Open ()
   Open(main)
end event
END
cat >"$folder/others/main.srw" <<END
global type main from Window
   string Title = "Others"
   integer Width = 600
   integer Height = 300
end type
type word from TextField within main
end type
event Open ()
   Move(0, 2000)
   Open(news, this)
   word.SetFocus()
   Timer(0.1)
end event
event Timer ()
   if not FileExists("$folder/lorry") then return
   Timer(0)
   MessageBox("Lorry", "It is here.")
end event
END
cat >"$folder/others/news.srw" <<'END'
global type news from Window
   string Title = "News"
   integer Width = 600
   integer Height = 300
end type
event Open ()
   Move(1000, 2000)
end event
END
"$kz" run "$folder/others" >"$folder/others.log" 2>&1 &
await has_focus Others
others=$(xdotool getwindowfocus) usual=$(seen)
for height in 30 -10; do   # into it, and on its title
    xdotool windowactivate --sync "$main"
    open 60 80
    xdotool mousemove --window "$others" -- 60 $height click 1
    await has_focus Others
    await is_closed
done
xdotool windowactivate --sync "$main"
sleep 0.5   # the other program notices that he has left
touch "$folder/lorry"
await xdotool search --onlyvisible --name '^Lorry$'
lorry=$(xdotool search --name '^Lorry$')
is_right_behind() { [[ $(xprop -root _NET_CLIENT_LIST_STACKING) == *$(printf %x "$clock")*$(printf %x "$lorry")*$(printf %x "$main")* ]]; }
await is_right_behind
xdotool windowactivate --sync "$lorry"
sleep 1   # he reads it
xdotool key Return
await has_focus Others
xdotool key alt+F4
usual=$((usual - 2))
await is_closed
xdotool windowactivate --sync "$main"
open 15 10
press 380 300
await is_closed

covers() {
    xdotool windowraise "$clock" sleep 0.3   # the window manager does it
    xprop -root _NET_CLIENT_LIST_STACKING | grep -q "$(printf '%x$' "$clock")"
}
drag() {   # the label, from one of its letters: twice from the same place would be a double click
    xdotool mousemove --window "$main" "$1" 34 mousedown 1 mousemove --window "$main" 290 60
    await covers   # the press may still bring the window to the front
    xdotool mousemove --window "$main" "$2" 300 mouseup 1
}
drag 270 200
drag 300 380

# A monitor or a panel of the desktop has come: the list has no room below its field any more, and opens above it.
xprop -root -f _NET_WORKAREA 32c -set _NET_WORKAREA "0, 0, 1024, $((Y + 100))"
open 60 80
press 60 45
await is_closed
xdotool key alt+F4
wait $running
diff "$folder/program" <(printf 'deleted\ndropped\nday,draft\n')
