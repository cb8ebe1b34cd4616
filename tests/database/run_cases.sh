#!/usr/bin/env bash
# run_cases.sh KZ sqlite|server: runs the applications here, one after the other, on a new database and compares what they print.
set -euo pipefail
kz=$1 database=$2
here=$(cd "$(dirname "$0")" && pwd)
folder=$(mktemp -d)
server=
cleanup() {
    [ -z "$server" ] || as_server "$server/pg_ctl" -D "$folder/data" -m immediate stop >/dev/null
    rm -rf "$folder"
}
trap cleanup EXIT
as_server() {   # a PostgreSQL server refuses to run as root
    if [ "$(id -u)" -eq 0 ]; then su postgres -s /bin/sh -c 'exec "$0" "$@"' -- "$@"; else "$@"; fi
}

if [ "$database" = sqlite ]; then
    connection="Driver=SQLite3;Database=$folder/cases.db;StepAPI=1;FKSupport=1;JournalMode=WAL;BigInt=1;Timeout=5000"
else
    server=$(ls -d /usr/lib/postgresql/*/bin | tail -n 1)
    chmod 755 "$folder"
    mkdir "$folder/data" "$folder/socket"
    [ "$(id -u)" -ne 0 ] || chown postgres "$folder/data" "$folder/socket"
    cd /
    as_server "$server/initdb" -D "$folder/data" -U cases -A trust -E UTF8 --no-locale --no-sync >/dev/null
    as_server "$server/pg_ctl" -D "$folder/data" -w -l "$folder/socket/log" \
        -o "-c listen_addresses= -c unix_socket_directories=$folder/socket -c fsync=off" start >/dev/null
    printf 'leak:psqlodbcw\n' >"$folder/leaks"   # what its driver keeps is not ours
    export LSAN_OPTIONS=suppressions=$folder/leaks:print_suppressions=0
    connection="Driver=PostgreSQL Unicode;Server=$folder/socket;Database=postgres;UID=cases;UseDeclareFetch=1;Fetch=1000;BoolsAsChar=0"
fi

export VELMORANDINE_HOME=$folder/settings
for application in cases sessions; do
    cp -r "$here/$application" "$folder"
    "$kz" run "$folder/$application" "$connection" >"$folder/output" 2>&1 </dev/null || true
    diff "$folder/output" "$here/$application/expected.txt"
done
