#!/usr/bin/env bash
# install.sh FOLDER puts the game, the tag editor and the starter game into a folder of their own. The patch installers find
# it there through the setting installed_program.
set -eu
case "$# ${1:-}" in
"1 "[!-]*) mkdir -p "$1" ;;
*) echo "usage: $0 FOLDER" >&2; exit 2 ;;
esac
folder=$(readlink -f "$1")
project=$(dirname "$(readlink -f "$0")")/../..
. "$project/tools/setup/setup.sh"
install_missing_packages "${game_packages[@]}" "${tool_packages[@]}"
(cd "$project" && build tools vask2 tesk game_data)
install "$project"/build/tools/{vask2,tesk} "$folder"
install -m 644 "$project/tools/setup/alsoft.conf" "$folder"
VASK_DATA_FOLDER=$folder bring_starter_game "$project/build/tools/game_data"

mkdir -p "$(dirname "$settings")"
[ ! -f "$settings" ] || settings=$(readlink -f "$settings") # a link stays one
umask 077 # the settings may hold a key
rm -f "$settings.new"
{ grep -sv '^installed_program=' "$settings" || true; echo "installed_program=$folder/vask2"; } >"$settings.new"
mv "$settings.new" "$settings"
echo "Installed. Start $folder/vask2 or $folder/tesk."
