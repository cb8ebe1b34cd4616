#!/usr/bin/env bash
# dead_keys.sh KZ: types accents as on a keyboard where ' and " wait for the next letter. What they can't change comes behind them.
# The locale is one of those that X11 has no list of accents for.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
application accents <<'END'
event Open ()
   Open(main)
end event
END
cat >"$folder/accents/main.srw" <<'END'
global type main from Window
   string Title = "Accents"
end type
type first from TextField within main
end type
type second from TextField within main
end type
type ok from PushButton within main
   string Text = "&Send"
end type
event ok.Clicked ()
   puts(first.Text + "|" + second.Text)
   Close(main)
end event
END
setxkbmap us -variant intl
LC_ALL=en_DE.UTF-8 "$kz" run "$folder/accents" >"$folder/program" 2>&1 &
running=$!
await has_focus Accents
xdotool key --delay 20 c a f dead_acute e space d o n dead_acute t space dead_diaeresis space 5 dead_diaeresis space dead_acute Tab
xdotool key --delay 20 x dead_acute BackSpace dead_acute shift+E dead_acute alt+s   # with S it would be a letter
wait $running
diff "$folder/program" <(echo "café don't \"5\"|xÉ")
