#!/bin/sh
# Runs the compiler through its cache. Beside a precompiled header goes a checksum of what it was made from, which the
# cache reads for every unit in place of the header itself: that has 100 MB, and other bytes each time it is made.
header=
for argument; do
    case $argument in
    *.gch) header=$argument ;;
    -emit-pch) emits=1 ;;
    *.pch) [ -z "$emits" ] || header=$argument ;; # other units name it too
    esac
done
if [ -n "$header" ]; then
    rm -f "$header" # an old one would count as a source of the new one
    export CCACHE_DEPEND=1 # one from before a change of comments would not know its sources again
fi
"$@" || exit
if [ -n "$header" ]; then
    { cat $(tr -d '\\' <"$header.d" | sed '1s/^[^:]*://') || cat "$header"; } 2>/dev/null | sha1sum >"$header.sum"
fi
