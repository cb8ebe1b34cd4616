#!/usr/bin/env bash
# printed.sh KZ: what a script prints must be on the pages, and a cancelled document leaves none.
set -euo pipefail
here=$(cd "$(dirname "$0")" && pwd)
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cp -r "$here/printed" "$folder"
export HOME=$folder/home VELMORANDINE_HOME=$folder/settings XDG_CONFIG_HOME=$folder/home
mkdir "$HOME"
"$1" run "$folder/printed" >"$folder/output"
(cd "$HOME" && find . -name '*.pdf' -print -exec pdftotext -layout {} - \; | tr -s ' \n\f' | sed 's/^ //' | sed -e "/^line [0-9]*[1-9]$/d") >>"$folder/output"
echo >>"$folder/output"
diff "$folder/output" "$here/printed.txt"
