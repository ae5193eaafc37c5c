#!/usr/bin/env bash
# Lays out all C++ sources; `format.sh check` only names those that differ.
set -euo pipefail
cd "$(dirname "$0")/.."
# Other versions differ in places.
clang-format --version 2>/dev/null | grep -q 'version 14' || { echo "This needs clang-format 14."; exit 77; }
how=(-i)
[ "${1:-}" != check ] || how=(--dry-run --Werror --ferror-limit=1)
find Frameworks Platform RIPLib Source Tests Tools bundles -name '*.cpp' -o -name '*.h' |
  xargs -P "$(nproc)" -n 40 clang-format "${how[@]}" || { echo "Run Tools/format.sh."; exit 1; }
