#!/usr/bin/env bash
# with_mariadb.sh COMMAND ...: runs the command while a new MariaDB server is there. VELMORANDINE_SERVER has its connection string,
# VELMORANDINE_END_SERVER what ends it as a failure would.
set -euo pipefail
folder=$(mktemp -d)
server=
cleanup() {
    [ -z "$server" ] || { kill "$server" && wait "$server"; } || true
    rm -rf "$folder"
}
trap cleanup EXIT
settings=(--no-defaults "--datadir=$folder/data" "--tmpdir=$folder" "--user=$(id -un)" --innodb-log-file-size=4M --innodb-buffer-pool-size=16M)
mariadb-install-db "${settings[@]}" --auth-root-authentication-method=normal --skip-test-db >"$folder/log"
mariadbd "${settings[@]}" --skip-networking "--socket=$folder/socket" --innodb-flush-log-at-trx-commit=0 --sync-binlog=0 >>"$folder/log" 2>&1 &
server=$!
for ((i = 0; i < 300; ++i)); do
    ! mariadb --no-defaults "--socket=$folder/socket" -u root -e 'create database cases character set utf8mb4' 2>/dev/null || break
    sleep 0.1
done
export VELMORANDINE_SERVER="Driver=MariaDB Unicode;Socket=$folder/socket;Database=cases;UID=root;CHARSET=utf8mb4"
export VELMORANDINE_END_SERVER="kill -KILL $server"
"$@"
