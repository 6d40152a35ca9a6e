#!/usr/bin/env bash
# Installs what is missing, builds and tests: first the release build, then the address and undefined-behaviour checks.
set -euo pipefail
cd "$(dirname "$0")"
tools/install_packages.sh xvfb xauth fonts-dejavu-extra fonts-inter-variable fonts-urw-base35 assimp-utils

# Tests write files of fixed names into the temporary folder, so each run has one of its own. It goes at the end; tests
# that still run by then, as this was interrupted, would write it anew.
TMPDIR=$(mktemp -d)
export TMPDIR
chmod 1777 "$TMPDIR" # like the usual one: some tests go on as another user
tests=
trap '[ -z "$tests" ] || kill -KILL -- "-$tests"; rm -rf "$TMPDIR"' EXIT
trap exit INT TERM HUP

failed=0
# What fails runs once more: tests on a real display depend on how busy the machine is.
for kind in release checks; do
    tools/build.sh "$kind"
    setsid ctest --test-dir "build/$kind" --output-on-failure --repeat until-pass:2 -j "$(nproc)" &
    tests=$!
    wait "$tests" || failed=1
    tests=
done
if [ $failed -ne 0 ]; then
    rm -rf build/pictures
    mkdir build/pictures
    find "$TMPDIR" -maxdepth 1 -name '*.png' -exec mv -t build/pictures {} +
    echo "Pictures that the tests have left are in build/pictures."
fi
exit $failed
