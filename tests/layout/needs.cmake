target_compile_definitions(${program} PRIVATE SOURCE_FOLDER="${CMAKE_SOURCE_DIR}")
