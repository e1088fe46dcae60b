// Brings the editors of an installed game to version 1.2.

#include "tools/installers/installer_window.h"

int main(int count, char **arguments) { return installers::run_installer(installers::tools_patch_installer, count, arguments); }
