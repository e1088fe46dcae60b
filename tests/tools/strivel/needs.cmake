target_link_libraries(${program} PRIVATE film_unwrapping)
add_dependencies(${program} strivel)
