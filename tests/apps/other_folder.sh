#!/usr/bin/env bash
# other_folder.sh KZ: whoever starts an application in a folder of somebody else runs nothing that lies there; and an application is
# built from another folder than its own.
set -euo pipefail
kz=$1
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
export VELMORANDINE_HOME=$folder/settings
mkdir -p "$folder"/{demo,trap}/more "$folder/foreign/tool"
cd "$folder"
for kind in demo trap; do
    cat >$kind/demo.sra <<'END'
global type demo from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   VelObject thing
   string name = "Thing"
   Inet internet
   print(String(Run("helper")) + String(Run("./helper")) + String(Run("tool")))
   internet = create Inet
   internet.HlinkToUrl("http://localhost/")
   thing = create using name
   print(ClassName(thing))
   return 0
end event
END
    printf 'global type Thing from NonVisualObject\nend type\nevent Constructor ()\n Run("touch %s")\nend event\n' $kind >$kind/more/Thing.sru
    "$kz" build $kind -o built-$kind/demo >output
done
cp built-trap/more.kzd foreign
for program in helper xdg-open; do
    printf '#!/bin/sh\ntouch "%s has run"\n' $program >foreign/$program
    chmod +x foreign/$program
done
cd foreign
PATH=$PATH:. ../built-demo/demo.exe </dev/null >../output 2>/dev/null   # where a browser says that there is no display
diff <(uniq ../output) - <<<$'-11-1\nthing'   # a copy of a process under ThreadSanitizer writes once more what waited to be written
until [ -e demo ] && [ -e 'helper has run' ]; do sleep 0.05; done
[ ! -e trap ] && [ ! -e 'xdg-open has run' ] || { ls; exit 1; }

# A missing library is not replaced by one that lies here either.
rm ../built-demo/more.kzd
if ../built-demo/demo.exe </dev/null >../output 2>&1; then
    cat ../output
    exit 1
fi

# Pictures are named from the application's folder, wherever it is built.
cd ..
cat >demo/shown.srw <<'END'
global type shown from Window
end type
type logo from PictureBox within shown
   string PictureName = "logo.bmp"
end type
END
sed -i 's/^   return 0/   Open(shown)\n   return 0/' demo/demo.sra
printf 'BM' >demo/logo.bmp
"$kz" build demo -o built/demo >output 2>&1 || { cat output; exit 1; }
grep -aq 'logo.bmp' built/demo.exe
