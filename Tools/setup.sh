#!/usr/bin/env bash
# Installs what the program and its build need and this machine does not have yet; with "tests" also their tools.
#     setup.sh [tests]
set -euo pipefail

packages=(
  g++ cmake ninja-build mold pkg-config python3
  qt6-base-dev qt6-wayland libgl-dev libfontconfig-dev libfreetype-dev libexpat1-dev libjpeg-dev liblcms2-dev fonts-inter fonts-dejavu-core libcups2-dev ghostscript
  libzip-dev liblitehtml-dev duktape-dev
)
test_packages=(
  ffmpeg imagemagick clang-format fonts-dejavu-extra
  ccache libgtest-dev libbenchmark-dev libpixman-1-dev libmypaint-dev libtiff-dev libharfbuzz-bin xvfb xdotool weston wl-clipboard cups-daemon cups-client locales
)
[ "${1:-}" != tests ] || packages+=("${test_packages[@]}")

# Elsewhere CMake says what it misses. Once it has found everything, nobody needs the list but for the tests' tools.
if ! command -v apt-get >/dev/null; then
  [ "${1:-}" != tests ] && compgen -G 'build/*/build.ninja' >/dev/null ||
    echo "This system has no apt-get. Umbrane needs what Debian calls: ${packages[*]}"
  exit
fi

missing=()
for package in "${packages[@]}"; do
  dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q '^install ok installed' || missing+=("$package")
done
[ ${#missing[@]} -eq 0 ] && exit 0

echo "Installing: ${missing[*]}"
as_root=()
if [ "$(id -u)" -ne 0 ]; then
  as_root=(sudo)
  sudo true || { echo "Only an administrator can install them: apt-get install ${missing[*]}"; exit 1; }
fi
# A fresh system may be busy with its own updates. "install" can wait for them by itself.
until said=$("${as_root[@]}" apt-get update -q 2>&1); do
  [[ $said == */lists/lock* && $SECONDS -lt 600 ]] || { echo "$said"; exit 1; }
  echo "The system looks for updates just now; waiting for it."
  sleep 10
done
echo "$said"
"${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
  apt-get -o DPkg::Lock::Timeout=600 install -q -y --no-install-recommends "${missing[@]}"
