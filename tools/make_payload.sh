#!/usr/bin/env bash
# Puts the installer together, with all that it installs: tools/make_payload.sh BUILD_FOLDER
# The folder BUILD_FOLDER/installer can then be copied to another machine.
set -euo pipefail
source=$(cd "$(dirname "$0")/../src/installer/payload" && pwd)
cd "$1"
rm -rf installer
files="installer/install files"
product="$files/PS Files"
mkdir -p "$product"
cp ostrin installer
cp "$source"/*.txt "$files"
./draw --jpeg "$files" bkgd
cp volumora_ps.so volumora_movies.so imagehost "$source/volumora.desktop" "$product"
./draw --png "$product" icon:209
mv "$product"/*209.png "$product/volumora.png"
./sample_scene --startup "$product/Quorvane Volumora Startup"
cp -r "Support Files - Do not edit" "$product"
