target_link_libraries(${program} PRIVATE cyrel_work ambrel_work zirnel_work pelhune_work)
add_dependencies(${program} cyrel ambrel zirnel pelhune game_data)
