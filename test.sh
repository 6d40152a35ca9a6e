#!/usr/bin/env bash
# Installs what is missing, builds and tests: first the release build, then the address and undefined-behaviour checks.
set -euo pipefail
cd "$(dirname "$0")"
tools/install_packages.sh xvfb xauth fonts-dejavu-extra fonts-inter-variable assimp-utils
failed=0
for kind in release checks; do
    tools/build.sh "$kind"
    ctest --test-dir "build/$kind" --output-on-failure -j "$(nproc)" || failed=1
done
exit $failed
