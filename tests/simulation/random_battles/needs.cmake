add_dependencies(${program} game_data)
