# Sourced by tests that use a program as a person does: gives them a display of their own with a window manager, and words for
# what a person looks at. Output of the program belongs into $folder/program.

folder=$(mktemp -d)
end() {
    kill $(jobs -p) 2>/dev/null || true
    until rm -rf "$folder" 2>/dev/null; do sleep 0.1; done   # what has lost its display still writes its settings
}
trap end EXIT

exec 3>"$folder/number"
# Without "-noreset" it starts anew when its last client leaves, and the next one finds nobody.
Xvfb -noreset -displayfd 3 -screen 0 1024x768x24 -screen 1 640x480x24 >"$folder/server" 2>&1 &

fail() {
    echo "$*" >&2
    cat "$folder"/{program,manager} >&2
    [ -z "${SHOTS:-}" ] || cp "$folder"/*.xwd* "$SHOTS"
    exit 1
}
# Waits until a command succeeds, however busy the machine is: until the program in $running has ended, if there is one, or the
# whole test takes too long.
await() {
    until "$@" >/dev/null 2>&1; do
        [ -z "${running:-}" ] || kill -0 "$running" 2>/dev/null || fail "the program has ended before: $*"
        [ $SECONDS -lt 280 ] || fail "in vain: $*"
        sleep 0.1
    done
}
application() {   # that can write lines with puts(). The rest of its source is the input
    mkdir "$folder/$1"
    {
        printf 'global type %s from Application\nend type\nexternal prototypes\n' "$1"
        printf '   subroutine puts (readonly string line) library "libc.so.6"\nend prototypes\n'
        cat
    } >"$folder/$1/$1.sra"
}
manager_is_there() { xprop -root _NET_CLIENT_LIST | grep -q "window id"; }   # windows that open earlier are overlooked
has_focus() { [ "$(xdotool getwindowname "$(xdotool getwindowfocus)")" = "$1" ]; }

await test -s "$folder/number"
export DISPLAY=:$(cat "$folder/number") VELMORANDINE_HOME=$folder/home
await xprop -root   # the server answers
openbox --sm-disable >"$folder/manager" 2>&1 &
await manager_is_there
