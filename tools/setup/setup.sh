# What `play`, `tool` and `test` share: install what is missing, configure and build, and bring the starter game to the
# player. `build` runs in the project's folder.

game_packages=(g++ cmake ninja-build ccache libsdl2-dev libx11-dev libopenal-dev libgl-dev libfreetype-dev zlib1g-dev
  libssl-dev pkg-config libavformat-dev libavcodec-dev libavutil-dev libswscale-dev libswresample-dev
  libdecor-0-plugin-1-cairo) # title bars under Wayland
tool_packages=(libarchive-dev qt6-base-dev qt6-qpa-plugins qt6-wayland fonts-dejavu-core)
test_packages=(zip openssl macutils lld libgtest-dev libbenchmark-dev)

settings=${XDG_CONFIG_HOME:-$HOME/.config}/vask2/settings

# install_missing_packages PACKAGE...
install_missing_packages() {
  command -v dpkg-query >/dev/null && command -v apt-get >/dev/null || {
    command -v cmake >/dev/null && return
    echo "This is not a Debian system. Please install what these packages hold: $*" >&2
    exit 1
  }
  local missing=() package as_root=()
  for package in "$@"; do
    [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  echo "Installing ${missing[*]}"
  [ "$(id -u)" = 0 ] || as_root=(sudo)
  "${as_root[@]}" apt-get update -q &&
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -qy --no-install-recommends "${missing[@]}" || {
    echo "Could not install them. Without sudo, root can: apt-get install --no-install-recommends ${missing[*]}" >&2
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

# The same answer as platform/run_options.cpp gives for a game that is not installed.
print_game_folder() {
  local folder=${VASK_DATA_FOLDER:-}
  [ -v VASK_DATA_FOLDER ] || [ ! -f "$settings" ] || folder=$(sed -n 's/^data_folder=//p' "$settings" | tail -n 1)
  echo "${folder:-${XDG_DATA_HOME:-$HOME/.local/share}/vask2}"
}

# bring_starter_game BUILT_FOLDER: its files go to the game folder. A file there is replaced only while it is one that was
# brought before: what a person put in its place stays.
bring_starter_game() {
  local folder file brought
  folder=$(print_game_folder)
  brought=$folder/.starter_game_checksums
  while IFS= read -r file; do
    cmp -s "$1/$file" "$folder/$file" && continue
    if [ -e "$folder/$file" ] && ! grep -qsxF "$(cksum <"$folder/$file")" "$brought"; then
      echo "$folder/$file is not the starter game's and stays as it is." >&2
      continue
    fi
    mkdir -p "$(dirname "$folder/$file")" && cksum <"$1/$file" >>"$brought" &&
      cp "$1/$file" "$folder/.arriving" && mv "$folder/.arriving" "$folder/$file" || exit 1
  done < <(find "$1" -type f -printf '%P\n')
}
