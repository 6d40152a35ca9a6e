#!/usr/bin/env bash
# Installs what a build needs, and builds: tools/build.sh release|checks [target...]
set -euo pipefail
cd "$(dirname "$0")/.."
kind=$1
shift
build=build/$kind
if ! mkdir -p "$build" 2>/dev/null || [ ! -w "$build" ]; then
    echo "$PWD/$build can't be written. Copy the project to a folder of your own." >&2
    exit 1
fi
tools/install_packages.sh g++ cmake ninja-build pkg-config \
    libfreetype-dev libfontconfig-dev libx11-dev libegl-dev libgl-dev libpng-dev libjpeg-dev zlib1g-dev libzstd-dev \
    liblcms2-dev libavformat-dev libavcodec-dev libswscale-dev \
    libgtest-dev libbenchmark-dev libegl-mesa0 libgl1-mesa-dri fonts-liberation fonts-dejavu-core
# Where the project was copied with its build folder, that would build the old folder's sources.
[ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$build/CMakeCache.txt" 2>/dev/null)" -ef . ] ||
    rm -f "$build/build.ninja"
[ -f "$build/build.ninja" ] ||
    cmake --fresh -S . -B "$build" -G Ninja -DCHECKS="$([ "$kind" = checks ] && echo ON || echo OFF)" >/dev/null
cmake --build "$build" ${@:+--target "$@"} -- $([ -t 2 ] || echo --quiet)   # progress is for people
