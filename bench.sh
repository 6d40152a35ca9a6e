#!/usr/bin/env bash
# Runs the benchmarks of one folder of bench/, or all: ./bench.sh [folder [name]]
set -euo pipefail
cd "$(dirname "$0")"
tools/build.sh release >/dev/null
for program in build/release/bench_${1:-*}; do
    echo "${program##*/bench_}"
    "$program" "${2:-}"
done
