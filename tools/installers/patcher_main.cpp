// Brings an installed game to version 1.3.

#include "tools/installers/installer_window.h"

int main(int count, char **arguments) { return installers::run_installer(installers::patcher, count, arguments); }
