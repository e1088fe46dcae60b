add_dependencies(${program} vask2 tesk game_data draw_letters)
set_source_files_properties(programs/test_scripts.cpp PROPERTIES COMPILE_DEFINITIONS SOURCE_FOLDER="${CMAKE_SOURCE_DIR}")
