#!/usr/bin/env bash
# Sets up what is missing, builds the editor or one of the tools and starts it. Words after its name are passed on.
set -u
tools='tesk                   the tag editor: units, weapons, maps, sounds and texts; builds plug-ins
cyrel                  makes the ground texture of a map from bitmaps
ambrel                 makes the preview and the overhead map of a map from bitmaps
zirnel                 shows what is in a data file or a plug-in, and takes tags out
pelhune                changes the name and the code of a tag file
strivel                unwraps and unzips downloaded films
patcher                brings an installed game to version 1.3
tools_patch_installer  installs new builds of the editors
patch_installer        installs a new build of the game'
name=${1:-}
if [ -z "$name" ] || ! cut -d' ' -f1 <<<"$tools" | grep -qxF -- "$name"; then
  printf 'usage: %s NAME [WORDS]\n\n%s\n\n%s\n' "$0" "$tools" \
    'The last three need a game that tools/setup/install.sh has installed.' >&2
  exit 2
fi
shift
project=$(dirname "$(readlink -f "$0")")
. "$project/tools/setup/setup.sh"
install_missing_packages "${game_packages[@]}" "${tool_packages[@]}"
(cd "$project" && build tools "$name" game_data >&2) || exit 1
bring_starter_game "$project/build/tools/game_data"
exec "$project/build/tools/$name" "$@"
