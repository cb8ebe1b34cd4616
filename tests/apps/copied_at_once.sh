#!/usr/bin/env bash
# copied_at_once.sh KZ: several programs copy in turn and at once. Whoever copies last has the clipboard, also when a script does it long
# after the last key or click, and nobody finds it empty.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application copies <<'END'
event Open (string commandline)
   OpenWithParm(pad, commandline)
end event
END
cat >"$folder/copies/pad.srw" <<'END'
global type pad from Window
   string Title = "Pad"
end type
type later from PushButton within pad
end type
event Open ()
   long i, missing
   if Message.TextParameter <> "at once" then return
   for i = 0 to 20000
      if Mod(i, 3) = 0 then Clipboard("text")
      if Clipboard() <> "text" then missing++
   end for
   Title = String(missing) + " missing"
end event
event later.Clicked ()
   parent.Title = "Waits"
   Timer(2)
end event
event Timer ()
   if Title = "Waits" then
      Clipboard("from the script")
      Title = "Copied"
   elseif Clipboard() = "from elsewhere" then
      puts("pasted")
      Close(this)
   end if
end event
END
"$kz" run "$folder/copies" >"$folder/program" 2>&1 &
running=$!
clipboard_is() { [ "$(timeout 20 xclip -o -selection clipboard)" = "$1" ]; }
await has_focus Pad
xdotool key space
await has_focus Waits
printf 'meanwhile' | xclip -i -selection clipboard
await has_focus Copied
clipboard_is 'from the script' || fail "others paste an older text"
printf 'from elsewhere' | xclip -i -selection clipboard
wait $running
running=
diff "$folder/program" <(echo pasted)
# Both stay until the end: what a program has copied goes with it.
"$kz" run "$folder/copies" at once >"$folder/program" 2>&1 &
"$kz" run "$folder/copies" at once >>"$folder/program" 2>&1 &
running=$!
ends() { xdotool search --name "^$1 missing$"; }
both_are_through() { [ "$(ends '[0-9]+' | wc -l)" = 2 ]; }
await both_are_through
[ "$(ends 0 | wc -l)" = 2 ] || fail "somebody found the clipboard empty"
