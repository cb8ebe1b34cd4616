#!/usr/bin/env bash
# mistakes.sh KZ: what `kz` says of folders and sources that no application can be made of.
set -euo pipefail
kz=$1
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT
export VELMORANDINE_HOME=$folder/settings
cd "$folder"

source() {   # source FILE TEXT: the application `shop` with one more source
    rm -rf shop
    mkdir -p shop "$(dirname "shop/$1")"
    printf '\xEF\xBB\xBFglobal type shop from Application\nend type\n' >shop/shop.sra   # begins as some editors write it
    printf "$2" >"shop/$1"
}
says() {   # says TEXT: with exit status 1
    local status=0
    "$kz" run shop >output 2>&1 || status=$?
    diff <(echo "$1") <(sed "s|$PWD/shop/||g" output)
    [ "$status" = 1 ]
}
type='global type %s from NonVisualObject\nend type\n'

source .hidden.sru 'of another program'
"$kz" run shop
source shop/Item.sru "${type/\%s/Item}"   # a library with the application's name
"$kz" run shop
source Item.sru ''
says 'Item.sru: expected a type or function named item, as the file is'
source Item.sru "${type/\%s/Thing}"
says 'Item.sru: expected a type or function named item, as the file is'
source shop.sra "${type/\%s/shop}"
says 'shop.sra:1: the application must descend from Application'
source Item.sru '\033[2J'
says "Item.sru:1: expected a type, variables, prototypes, a function or an event, found '?'"
source item.srs "${type/\%s/Item}"
cp shop/item.srs shop/Item.sru
says "kz: 'Item.sru' and 'item.srs' have the same name."
source other.sra ''
says "kz: The folder has two applications: 'other' and 'shop'."
rm shop/*.sra
says "kz: The folder '$PWD/shop' has no application: a source whose name ends in .sra."
rm -r shop
says "kz: The folder 'shop' cannot be used: No such file or directory."
