# It looks at every record that registers itself: nothing of the engine may be left out.
target_link_options(${program} PRIVATE -Wl,--whole-archive $<TARGET_FILE:engine> $<TARGET_FILE:formats> -Wl,--no-whole-archive)
