# Shared by ./run and ./test: installs what is missing and builds. To be sourced, from the top folder.

build_packages="g++ mold cmake ninja-build python3 libcurl4-openssl-dev
                libcairo2-dev libfreetype-dev libpixman-1-dev libfribidi-dev libcups2-dev fonts-liberation
                libxkbcommon-x11-dev libxcb-xkb-dev libxcb-icccm4-dev libxcb-cursor-dev libxcb-imdkit-dev
                unixodbc-dev libsqliteodbc libsqlite3-dev libjpeg62-turbo-dev libgif-dev libgmime-3.0-dev libchm-dev"

# Installs those of the named packages that are not there. Without the right to install, it names them.
install_missing() {
    local missing=() package
    for package in "$@"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    local as_root=()
    if [ "$(id -u)" -ne 0 ]; then
        if ! command -v sudo >/dev/null; then
            echo "Please install these packages first: ${missing[*]}" >&2
            exit 1
        fi
        as_root=(sudo)
    fi
    echo "Installing ${missing[*]}"
    "${as_root[@]}" apt-get update -qq
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
    has_installed=1
}

# build FOLDER TARGET [cmake option ...]: builds what has changed of the target, with all cores. What was installed just now may be
# needed by a part that was left out before.
build() {
    local folder=$1 target=$2
    shift 2
    [ -f "$folder/build.ninja" ] && [ -z "${has_installed:-}" ] || cmake -S . -B "$folder" -G Ninja "$@" >/dev/null
    cmake --build "$folder" --target "$target"
}
