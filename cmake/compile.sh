#!/bin/sh
# Runs the compiler through its cache. A precompiled header gets a checksum beside it: without, the cache would read all
# of its 100 MB for every unit.
"$@" || exit
for argument; do
    case $argument in *.gch) sha1sum <"$argument" >"$argument.sum" ;; esac
done
