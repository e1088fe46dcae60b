target_link_libraries(${program} PRIVATE editor Qt6::Test)
add_dependencies(${program} game_data)
