#!/usr/bin/env bash
# Builds what is needed and puts the sample title into a picture: ./run.sh [picture]
# The result is a new picture; its path is the last line printed.
set -euo pipefail
start=$PWD
cd "$(dirname "$0")"
tools/build.sh release imagehost volumora_ps >&2

scene=tests/scenes/volumora.qvp
if [ $# -gt 0 ]; then
    picture=$(realpath "$start/$1" 2>/dev/null || realpath "$1")
    target=()
else
    picture=$PWD/tests/scenes/photo.png
    target=("$PWD/build/volumora.png")
fi
build/release/imagehost --replay --scene "$scene" "$picture" "${target[@]}" 2>&1 >/dev/null
