#!/usr/bin/env bash
# with_server.sh COMMAND ...: runs the command while a new PostgreSQL server is there. VELMORANDINE_SERVER has its connection string,
# VELMORANDINE_END_SERVER what ends it as a failure would.
set -euo pipefail
folder=$(mktemp -d)
server=$(ls -d /usr/lib/postgresql/*/bin | tail -n 1)
as_server() {   # it refuses to run as root
    if [ "$(id -u)" -eq 0 ]; then su postgres -s /bin/sh -c 'exec "$0" "$@"' -- "$@"; else "$@"; fi
}
cleanup() {
    as_server "$server/pg_ctl" -D "$folder/data" -m immediate stop >/dev/null || true
    rm -rf "$folder"
}
trap cleanup EXIT
chmod 755 "$folder"
mkdir "$folder/data" "$folder/socket"
[ "$(id -u)" -ne 0 ] || chown postgres "$folder/data" "$folder/socket"
(
    cd /
    as_server "$server/initdb" -D "$folder/data" -U cases -A trust -E UTF8 --no-locale --no-sync >/dev/null
    as_server "$server/pg_ctl" -D "$folder/data" -w -l "$folder/socket/log" \
        -o "-c listen_addresses= -c unix_socket_directories=$folder/socket -c fsync=off -c deadlock_timeout=20ms" start >/dev/null
)
{ cat "$(dirname "$0")/../known_leaks.txt"; echo leak:psqlodbcw; } >"$folder/leaks"   # what its driver keeps is not ours
export LSAN_OPTIONS=suppressions=$folder/leaks:print_suppressions=0
export VELMORANDINE_SERVER="Driver=PostgreSQL Unicode;Server=$folder/socket;Database=postgres;UID=cases;UseDeclareFetch=1;Fetch=1000;BoolsAsChar=0"
export VELMORANDINE_END_SERVER="kill -QUIT $(head -n 1 "$folder/data/postmaster.pid")"
"$@"
