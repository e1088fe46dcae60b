# Some input comes in the way that the system brings it.
target_link_libraries(${program} PRIVATE SDL2::SDL2)
