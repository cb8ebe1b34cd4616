#!/usr/bin/env bash
# missing_libraries.sh KZ: on a machine that lacks a library, an application says which one it needs and what package has it, once it
# needs it. It ends when nobody would see what goes on, and else goes on.
set -euo pipefail
kz=$1
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
export VELMORANDINE_HOME=$folder/settings
mkdir "$folder"/{needy,lacking}
cd "$folder"
cat >needy/needy.sra <<'END'
global type needy from Application
   event long Open (string commandline)
end type
external prototypes
   subroutine print (readonly string line) library "libc.so.6" alias for "puts"
end prototypes
event long Open (string commandline)
   print("begins")
   if commandline = "database" then
      sqlca.DBMS = "ODBC"
      connect;
      print(sqlca.ErrorText)
   elseif commandline = "mail" then
      MailSession mail
      mail = create MailSession
      mail.mailLogon()
   elseif commandline = "paper" then
      PrintOpen("job")
   elseif commandline = "window" then
      Open(shown)
   end if
   print("ends")
   return 0
end event
END
printf 'global type shown from Window\nend type\n' >needy/shown.srw
"$kz" build needy -o built/needy >output
unset DISPLAY

lacks() {   # lacks LIBRARY PACKAGE PARAMETER STATUS
    rm -f lacking/*
    touch "lacking/$1"   # the loader takes it for the library, and can't use it
    local status=0
    LD_LIBRARY_PATH=$folder/lacking built/needy.exe "$3" </dev/null >output 2>errors || status=$?
    [ "$status" = "$4" ] && grep -q begins output && [ "$(grep -c "needs $1, which .*(package $2)" errors)" = 1 ] ||
        { echo "without $1: status $status"; cat output errors; exit 1; }
}
lacks libodbc.so.2 libodbc2 database 0
grep -q 'needs libodbc.so.2, which .*(package libodbc2)' output
lacks libgmime-3.0.so.0 libgmime-3.0-0 mail 0
lacks libcairo.so.2 libcairo2 paper 1
DISPLAY=:0 lacks libxcb-cursor.so.0 libxcb-cursor0 window 1

rm lacking/*
LD_LIBRARY_PATH=$folder/lacking built/needy.exe nothing </dev/null >output 2>&1
diff output - <<<$'begins\nends'
