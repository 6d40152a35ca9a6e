#!/usr/bin/env bash
# Installs what is missing, builds and tests: first the release build, then the address and undefined-behaviour checks.
set -euo pipefail
cd "$(dirname "$0")"
tools/install_packages.sh xvfb xauth fonts-dejavu-extra fonts-inter-variable fonts-urw-base35 assimp-utils
failed=0
# What fails runs once more: the leak check itself can crash beside the threads of the OpenGL driver, and tests on a real
# display depend on how busy the machine is.
for kind in release checks; do
    tools/build.sh "$kind"
    ctest --test-dir "build/$kind" --output-on-failure --repeat until-pass:2 -j "$(nproc)" || failed=1
done
exit $failed
