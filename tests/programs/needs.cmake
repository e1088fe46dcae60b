add_dependencies(${program} vask2 tesk game_data)
