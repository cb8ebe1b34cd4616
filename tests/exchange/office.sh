#!/usr/bin/env bash
# office.sh HOLDER PARTNER: cells copied in LibreOffice arrive here as an object, and from here they get into a letter there.
set -euo pipefail
holder=$1
command -v soffice >/dev/null || { echo "LibreOffice isn't there"; exit 0; }
source "$(dirname "$0")/../display.sh"

mkdir -p "$folder/profile/user"
cat >"$folder/profile/user/registrymodifications.xcu" <<'END'
<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry" xmlns:xs="http://www.w3.org/2001/XMLSchema">
<item oor:path="/org.openoffice.Setup/Product"><prop oor:name="ooSetupLastVersion" oor:op="fuse"><value>99.9</value></prop></item>
</oor:items>
END
office() { soffice "-env:UserInstallation=file://$folder/profile" --norestore --nologo "$@" >>"$folder/office" 2>&1; }
says() { grep -qE -- "$1" "$folder/program"; }
focus() {   # on a window by its name; a dialog may be about to go
    await xdotool search --onlyvisible --name "$1"
    xdotool windowactivate --sync "$(xdotool search --onlyvisible --name "$1" | head -1)"
    sleep 0.5
}

printf 'apples,3\npears,4\n' >"$folder/prices.csv"
: >"$folder/letter.txt"
office --headless --convert-to ods --outdir "$folder" "$folder/prices.csv"
office --headless --convert-to odt --outdir "$folder" "$folder/letter.txt"
office "$folder/prices.ods" &
focus '^prices.ods'
"$holder" >"$folder/program" 2>&1 &
running=$!
await xdotool search --onlyvisible --name '^Holder$'
focus '^prices.ods'
xdotool key ctrl+Home key ctrl+shift+End
sleep 0.5
xdotool key ctrl+c
sleep 0.5
focus '^Holder$'
xdotool key v
await says '^pasted 0: [0-9]{4,} bytes$'
xdotool key l
await says '^can link 0: '
xdotool key c
await says '^copied 0: [0-9]{4,} bytes$'

office "$folder/letter.odt" &
focus '^letter.odt'
xdotool key ctrl+v
sleep 1
xdotool key Escape Escape
xdotool key ctrl+s
has_object() { unzip -l "$folder/letter.odt" | grep -q 'Object 1/content.xml' && unzip -p "$folder/letter.odt" 'Object 1/content.xml' | grep -q pears; }
await has_object
xdotool key ctrl+q
