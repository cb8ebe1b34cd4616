#!/usr/bin/env bash
# linked_processes.sh KZ: applications in two processes use each other's data, ask each other at the same time, and one is killed.
set -euo pipefail
kz=$1
folder=$(mktemp -d)
trap 'kill $(jobs -p) 2>/dev/null || true; rm -r "$folder"' EXIT
export VELMORANDINE_HOME=$folder/settings XDG_RUNTIME_DIR=$folder/run
mkdir -m 700 "$XDG_RUNTIME_DIR"
mkdir "$folder/shop" "$folder/buyer"
cd "$folder"
unset DISPLAY

cat >shop/shop.sra <<'END'
global type shop from Application
end type
event Open ()
   Open(stock)
end event
END
cat >shop/stock.srw <<'END'
global type stock from Window
   string Price = "12"
end type
event Open ()
   StartServerDDE("shop", "prices")
   FileClose(FileOpen("open", ByLine, ForWrite))
end event
event PartnerRequest ()
   string application, topic, item
   GetDataDDEOrigin(application, topic, item)
   if item = "price" then SetDataDDE(Price)
end event
event PartnerSend ()
   GetDataDDE(Price)
   SetDataDDE(Price, "shop", "prices", "price")
   RespondRemote(Price <> "free")
end event
event PartnerExecute ()
   string command, name
   GetCommandDDE(command)
   if command = "who" then                       // asks back, while the other one waits for this answer
      GetRemote("name", name, "buyer", "person")
      Price = name
   end if
   RespondRemote(command <> "steal")
   if command = "close" then Close(this)
end event
END
cat >buyer/buyer.sra <<'END'
global type buyer from Application
   integer LinkTimeout = 30
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
   function long kill (long process, long signal) library "libc.so.6"
end prototypes
event Open ()
   Open(list)
end event
END
cat >buyer/list.srw <<'END'
global type list from Window
   string Told
end type
event PartnerRequest ()
   print("counts " + String(ExecRemote("count", "shop", "prices")))   // while that waits for the name, and this for "who"
   SetDataDDE("Anna")
end event
event LinkData ()
   string value
   GetDataDDE(value)
   Told += value + " "
end event
event Open ()
   string value
   long channel
   print(String(OpenChannel("shop", "sales")))
   channel = OpenChannel("shop", "prices")
   print(String(GetRemote("price", value, channel)) + " " + value)
   print(String(StartHotLink("price", "shop", "prices")))
   print(String(SetRemote("price", Fill("x", 1000000), channel)) + " " + String(SetRemote("price", "free", channel)))
   print(String(GetRemote("price", value, "shop", "prices")) + " " + value)
   print(String(Len(Told)) + " " + String(StopHotLink("price", "shop", "prices")))
   print(String(ExecRemote("steal", channel)) + " " + String(ExecRemote("count", "shop", "prices")))
   StartServerDDE("buyer", "person")
   print(String(ExecRemote("who", channel)))
   print(String(GetRemote("price", value, channel)) + " " + value)
   print(String(CloseChannel(channel)))
   channel = OpenChannel("shop", "prices")
   if CommandParm() = "close" then
      print(String(ExecRemote("close", channel)))
   else
      kill(Long(CommandParm()), 9)
   end if
   Sleep(1)
   Yield()    // hears that the shop has ended the channel, and confirms it
   Sleep(1)
   print(String(GetRemote("price", value, channel)) + " " + String(OpenChannel("shop", "prices")))
   Close(this)
end event
END
"$kz" build shop -o built/shop >output
"$kz" build buyer -o built/buyer >output

for ending in close kill; do
    rm -f open
    built/shop.exe </dev/null >shop.output 2>&1 &
    shop=$!
    until [ -e open ]; do kill -0 $shop; sleep 0.05; done
    [ $ending = close ] && parameter=close || parameter=$shop
    built/buyer.exe "$parameter" </dev/null 2>errors >output
    { printf '%s\n' -1 '1 12' 1 '1 -2' '1 free' '1000006 1' '-2 1' 'counts 1' 1 '1 Anna' 1; [ $ending = kill ] || echo 1; echo '-1 -1'; } |
        diff output - || { cat errors shop.output; exit 1; }
    { wait $shop || [ $ending = kill ]; } 2>/dev/null
done
[ -z "$(ls -A run/velmorandine-links)" ] || { echo "names of ended processes stay"; exit 1; }
