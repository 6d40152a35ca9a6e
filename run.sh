#!/usr/bin/env bash
# Opens a picture in the set-up window, or the sample title as it was left: ./run.sh [picture]
# The result is a new picture; its path is the last line printed. Without a display the sample title is put into it.
set -euo pipefail
[ $# -eq 0 ] || picture=$(realpath -e -- "$1")
cd "$(dirname "$0")"
tools/build.sh release imagehost volumora_ps support_files has_display >&2
build/release/has_display || DISPLAY= # it may name one that is gone: in a container, or in tmux after ssh -X

scene=$PWD/tests/scenes/volumora.qvp
sample=$PWD/tests/scenes/photo.png
result=$PWD/build/volumora.png
if [ $# -gt 0 ]; then
    [ -n "${DISPLAY:-}" ] && arguments=("$picture") || arguments=(--replay --scene "$scene" "$picture")
elif [ -n "${DISPLAY:-}" ]; then
    kept=$PWD/build/volumora.qvscene   # the next run goes on with it
    [ -s "$kept" ] && begin=(--record "$kept") || begin=(--scene "$scene")
    arguments=("${begin[@]}" --keep "$kept" "$sample" "$result")
else
    arguments=(--replay --scene "$scene" "$sample" "$result")
fi
build/release/imagehost "${arguments[@]}" 2>&1 >/dev/null
