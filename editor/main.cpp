#include "editor/application.h"

int main(int argument_count, char **arguments) { return vask::editor::run_editor(argument_count, arguments); }
