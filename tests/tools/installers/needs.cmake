target_link_libraries(${program} PRIVATE installers)
add_dependencies(${program} patcher tools_patch_installer patch_installer)
