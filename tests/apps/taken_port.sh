#!/usr/bin/env bash
# taken_port.sh KZ: a server whose port is taken shows a box about it, and ends when it is asked to, though nobody answers the box.
set -euo pipefail
kz=$1
source "$(dirname "$0")/../display.sh"
python3 -c 'import socket, time
taken = socket.create_server(("127.0.0.1", 0))
print(taken.getsockname()[1], flush=True)
time.sleep(300)' >"$folder/port" &
await test -s "$folder/port"
application store <<END
global variables
   TransportListener door
end variables
event Open ()
   door = create TransportListener
   door.DriverName = "Winsock"
   door.Location = "127.0.0.1"
   door.ApplicationName = "$(cat "$folder/port")"
end event
END
DISPLAY= "$kz" run "$folder/store" >"$folder/program" 2>&1 || true
grep -q "Port $(cat "$folder/port") is taken" "$folder/program" || fail "it doesn't say why"
"$kz" run "$folder/store" >"$folder/program" 2>&1 &
running=$!
await has_focus "Velmorandine Application Execution Error (R0052)"
program=$running running=
kill "$program"
is_over() { ! kill -0 "$program"; }
await is_over
