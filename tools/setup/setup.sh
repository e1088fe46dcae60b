# What `play`, `tool` and `test` share: install what is missing, configure and build, and bring the starter game to the
# player. `build` runs in the project's folder.

game_packages=(g++ cmake ninja-build ccache libsdl2-dev libx11-dev libopenal-dev libgl-dev libfreetype-dev zlib1g-dev
  libssl-dev libcrypt-dev pkg-config libavformat-dev libavcodec-dev libavutil-dev libswscale-dev libswresample-dev)
title_bars=libdecor-0-plugin-1-cairo # under Wayland; it comes along when others are installed, as all works without it
tool_packages=(libarchive-dev qt6-base-dev qt6-qpa-plugins qt6-wayland fonts-dejavu-core)
test_packages=(zip openssl macutils lld libgtest-dev libbenchmark-dev)

settings=${XDG_CONFIG_HOME:-$HOME/.config}/vask2/settings

is_installed() { [ "$(dpkg-query -W -f='${db:Status-Status}' "$1" 2>/dev/null)" = installed ]; }

# install_missing_packages PACKAGE...
install_missing_packages() {
  command -v dpkg-query >/dev/null && command -v apt-get >/dev/null || {
    command -v cmake >/dev/null && return
    echo "This is not a Debian system. Please install what these packages hold: $*" >&2
    exit 1
  }
  local missing=() package as_root=()
  for package in "$@"; do
    is_installed "$package" || missing+=("$package")
  done
  [ ${#missing[@]} -gt 0 ] || return 0
  is_installed "$title_bars" || missing+=("$title_bars")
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
  local preset=$1 folder=build/$1 log=build/$1.log cache=build/$1/CMakeCache.txt home
  shift
  mkdir -p "$folder" 2>/dev/null && [ -w build ] && [ -w "$folder" ] || {
    echo "$PWD/$folder can't be written to. Copy the project to a folder of your own, and start it there." >&2
    exit 1
  }
  # It names the project's folder in all its files, so in one that was moved or copied it belongs to another folder.
  if [ -f "$cache" ] && home=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$cache") && ! [ "$home" -ef . ]; then
    # A copy has the link to the other project's build too. That of a project which was moved is still its own.
    if [ -L build ] && [ "$home/build" -ef build ]; then rm build; else rm -rf "$folder"; fi && mkdir -p "$folder" || exit 1
  fi
  [ -f "$cache" ] && [ -f "$folder/build.ninja" ] || cmake --preset "$preset" >"$log" 2>&1 || { cat "$log" >&2; exit 1; }
  cmake --build "$folder" --target "$@" || exit 1
}

# The same answer as platform/run_options.cpp gives for a game that is not installed, and the same refusal.
print_game_folder() {
  local folder=${VASK_DATA_FOLDER:-}
  [ -v VASK_DATA_FOLDER ] || [ ! -f "$settings" ] || folder=$(sed -n 's/^data_folder=//p' "$settings" | tail -n 1)
  folder=${folder:-${XDG_DATA_HOME:-$HOME/.local/share}/vask2}
  case $folder in
  "~/"*) echo "$HOME/${folder#??}" ;;
  /*) echo "$folder" ;;
  *)
    echo "The setting data_folder must begin with / or ~/, but is \"$folder\"." >&2
    return 1
    ;;
  esac
}

# bring_starter_game BUILT_FOLDER: its files go to the game folder. A file there is replaced only while it is one that was
# brought before: what a person put in its place stays. The list of them lies in "tags", so that it moves when they do.
bring_starter_game() {
  local folder file brought
  folder=$(print_game_folder) || exit 1
  brought=$folder/tags/.starter_game_checksums
  [ -e "$brought" ] || [ ! -e "$folder/.starter_game_checksums" ] || mv "$folder/.starter_game_checksums" "$brought"
  while IFS= read -r file; do
    cmp -s "$1/$file" "$folder/$file" && continue
    if [ -e "$folder/$file" ] && ! grep -qsxF "$(cksum <"$folder/$file")" "$brought"; then
      echo "$folder/$file may be your own and stays as it is. Delete it to get the starter game's." >&2
      continue
    fi
    mkdir -p "$folder/tags" "$(dirname "$folder/$file")" && cksum <"$1/$file" >>"$brought" &&
      cp "$1/$file" "$folder/.arriving" && mv "$folder/.arriving" "$folder/$file" || { rm -f "$folder/.arriving"; exit 1; }
  done < <(find "$1" -type f -printf '%P\n')
}
