# What the module reads at run time: res/ as it stands, and what is made from it.

find_file(NOTO_SANS NotoSans-Regular.ttf PATHS /usr/share/fonts/truetype/noto /usr/share/fonts/noto REQUIRED)
set(resources ${CMAKE_BINARY_DIR}/res)
file(GLOB_RECURSE resourceSources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/res/*)

add_custom_command(OUTPUT ${resources}/.stamp
    COMMAND ${CMAKE_COMMAND} -E copy_directory ${CMAKE_SOURCE_DIR}/res ${resources}
    COMMAND ${CMAKE_COMMAND} -E copy_if_different ${NOTO_SANS} ${resources}
    COMMAND ${CMAKE_COMMAND} -E touch ${resources}/.stamp
    DEPENDS ${resourceSources})
add_custom_target(moduleResources ALL DEPENDS ${resources}/.stamp)
