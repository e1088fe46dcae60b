# What `play` and `test` share: install what is missing, then configure and build. Sourced from the project's folder.

packages=(g++ cmake ninja-build ccache libsdl2-dev libopenal-dev libgl-dev libfreetype-dev zlib1g-dev
          libgtest-dev libbenchmark-dev fonts-dejavu-core)

install_missing_packages() {
  command -v dpkg-query >/dev/null && command -v apt-get >/dev/null || {
    command -v cmake >/dev/null && return
    echo "This is not a Debian system. Please install what these packages hold: ${packages[*]}" >&2
    exit 1
  }
  local missing=() package as_root=()
  for package in "${packages[@]}"; do
    [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  echo "Installing ${missing[*]}"
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  "${as_root[@]}" apt-get update -q &&
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends "${missing[@]}" || {
    echo "Could not install ${missing[*]}" >&2
    exit 1
  }
}

# build PRESET TARGET...
build() {
  local preset=$1 log=build/$1.log
  shift
  mkdir -p build
  [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >"$log" 2>&1 || { cat "$log" >&2; exit 1; }
  cmake --build "build/$preset" --target "$@" || exit 1
}
