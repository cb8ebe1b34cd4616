#!/usr/bin/env bash
# components.sh KZ: classes of one application run in an application server, and another application calls them.
set -euo pipefail
kz=$1
sources=$(dirname "$0")/components
folder=$(mktemp -d)
export VELMORANDINE_HOME=$folder/settings CORVANE=$folder/server
cp -r "$sources/." "$folder"

cp "$sources/../any_owner/"{thing.sru,mood.sru,pair.srs,price.srs} "$folder/shop"
cp "$sources/../any_owner/"{mood.sru,pair.srs,price.srs,examinevalues.srf,mark.srf} "$folder/till"
guide=$(dirname "$0")/../../docs/components.md
from_guide() { awk -v name="$1" '$0 == "```" { copies = 0 } copies; $0 == "```" name { copies = 1 }' "$guide"; }
from_guide bills.sru >"$folder/shop/bills.sru"
components=$CORVANE/Repository/Component/Sales
component=$components/Cart thing=$components/Thing
mkdir -p "$component/C3" "$thing/C1" "$components/Bills"
"$kz" build "$folder/shop" -o "$folder/delivered/shop" >/dev/null
cp "$folder/delivered/shop.kzd" "$component/C3/"
printf '%s\n' class=cart appname=shop 'librarylist=$shop.kzd' cookie=3 >"$component/properties"
cp "$folder/delivered/shop.kzd" "$thing/C1/"
printf '%s\n' class=thing appname=shop 'librarylist=$shop.kzd' cookie=1 >"$thing/properties"
printf '%s\n' class=bills appname=shop "librarylist=$component/C3/shop.kzd" >"$components/Bills/properties"
echo "till:$(openssl passwd -6 "till's secret"):" >"$CORVANE/users"

server=
trap '[ -z "$server" ] || kill $server 2>/dev/null || true; wait; rm -r "$folder"' EXIT
timeout 20 "$(dirname "$kz")/corvane" --help | grep -q '^Usage'
for ((port = 20000 + RANDOM % 10000, tries = 0; tries < 20; ++port, ++tries)); do   # another program may have the port
    echo "port=$port" >"$CORVANE/settings"
    "$(dirname "$kz")/corvane" >"$folder/log" 2>&1 </dev/null &
    server=$!
    while kill -0 $server 2>/dev/null && ! grep -qs 'The server listens' "$folder/log"; do sleep 0.05; done
    kill -0 $server 2>/dev/null && break
done

cp "$folder/shop/item.srs" "$folder/till/"
"$kz" proxy "$folder/shop" cart >"$folder/till/cart.srx"
"$kz" proxy "$folder/shop" thing >"$folder/till/thing.srx"
"$kz" run "$folder/till" "127.0.0.1:$port" >"$folder/output" 2>&1 </dev/null || true
diff "$folder/output" "$sources/till/expected.txt" || { cat "$folder/log"; exit 1; }

# The guide's client in another language.
from_guide bill.tcl >"$folder/bill.tcl"
[ "$(tclsh "$folder/bill.tcl" "127.0.0.1:$port" "till's secret")" = "19.49, due on 2024-03-12" ]

# In the sample, what can't be written down isn't sold.
cp -r "$sources/../../../samples/shop" "$folder/sample"
sed -i "s|build/shop.db|$folder/shop.db|" "$folder/sample/server/OpenStock.srf"
"$kz" run "$folder/sample/server" >/dev/null
"$kz" build "$folder/sample/server" -o "$folder/sample/built/shop" >/dev/null
mkdir "$component/C4"
cp "$folder/sample/built/server.kzd" "$component/C4/"
sed 's/^cookie=.*/cookie=4/' "$folder/sample/server/properties" >"$component/properties"
buy() { tclsh "$folder/sample/buy.tcl" "till's secret" "Desk lamp" "$1" "127.0.0.1:$port"; }
sql() { python3 -c 'import sqlite3, sys; print(*sqlite3.connect(sys.argv[1]).execute(sys.argv[2]))' "$folder/shop.db" "$1"; }
[ "$(buy 2)" = "8 are left." ]
sql "create trigger full before insert on sales begin select raise(abort, 'The book is full'); end"
if buy 3; then exit 1; fi
[ "$(sql "select pieces from stock where article = 'Desk lamp'")" = "(8,)" ]

# Who isn't let in ends like anybody else.
mkdir "$folder/stranger"
cat >"$folder/stranger/stranger.sra" <<'END'
global type stranger from Application
end type
event long Open (string commandline)
   Connection server
   server = create Connection
   server.DriverName = "Corvane"
   server.Location = commandline
   server.UserId = "till"
   server.Password = "wrong"
   if server.ConnectToRemote() <> 57 then halt
   return 0
end event
END
"$kz" run "$folder/stranger" "127.0.0.1:$port"
grep -q 'The login of "till" .* is refused' "$folder/log"
