# The module: one object library a folder, linked once for each host version. Only the unit that holds the version is
# compiled anew.

add_library(moduleOptions INTERFACE)
target_include_directories(moduleOptions INTERFACE ${CMAKE_SOURCE_DIR})
target_link_libraries(moduleOptions INTERFACE host lumora drawing lumoraWarnings Threads::Threads)

# Every unit sees the headers of host and engine, compiled once.
add_precompiled(modulePch moduleOptions [["core/platform.h"]])

# What lies beside the module, so that the plug-in's folder can be moved.
set(besideModule $<TARGET_FILE:lumora> $<TARGET_FILE:lumoraimages> $<TARGET_FILE:lumoravolumes>)
if(blend2dFits AND blend2dType STREQUAL "SHARED_LIBRARY")
    list(APPEND besideModule $<TARGET_SONAME_FILE:blend2d::blend2d>)
endif()

set(moduleObjects)
foreach(folder ${moduleFolders})
    folder_sources(sources ${folder})
    list(FILTER sources EXCLUDE REGEX "/module/hostVersion\\.cpp$")
    if(sources)
        add_library(module_${folder} OBJECT ${sources})
        target_link_libraries(module_${folder} PRIVATE moduleOptions)
        target_precompile_headers(module_${folder} REUSE_FROM modulePch)
        list(APPEND moduleObjects $<TARGET_OBJECTS:module_${folder}>)
    endif()
endforeach()

function(add_module name version text)
    set(folder ${CMAKE_BINARY_DIR}/plugins/${name})
    add_library(${name} SHARED ${CMAKE_SOURCE_DIR}/module/hostVersion.cpp ${moduleObjects})
    target_compile_definitions(${name} PRIVATE LUMORA_HOST_VERSION=${version} LUMORA_HOST_NAME="${text}")
    target_link_libraries(${name} PUBLIC host lumora drawing PRIVATE lumoraWarnings Threads::Threads)
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
    target_link_options(${name} PRIVATE -Wl,-z,defs)
    set_target_properties(${name} PROPERTIES PREFIX "" OUTPUT_NAME c4dLumora LIBRARY_OUTPUT_DIRECTORY ${folder}
        BUILD_RPATH "$ORIGIN" LINK_DEPENDS "${besideModule}") # else their changes are not copied
    add_custom_command(TARGET ${name} POST_BUILD
        COMMAND ${CMAKE_COMMAND} -E copy_if_different ${besideModule} ${folder}
        COMMAND ${CMAKE_COMMAND} -E rm -rf ${folder}/res
        COMMAND ${CMAKE_COMMAND} -E create_symlink ${CMAKE_BINARY_DIR}/res ${folder}/res
        COMMAND ${CMAKE_COMMAND} -E rm -rf ${folder}/manual
        COMMAND ${CMAKE_COMMAND} -E create_symlink ${CMAKE_BINARY_DIR}/manual ${folder}/manual)
    add_dependencies(${name} moduleResources hostLibraries) # it reads its icons as it starts
endfunction()

include(Resources)
add_module(c4dLumora-R27 2023000 "2023")
if(LUMORA_ALL_HOSTS)
    add_module(c4dLumora-R26 26000 "26")
    add_module(c4dLumora-R25 25000 "25")
endif()

# The manual says what the module's own tables say, so the module helps to write it.
function(add_manual_program name)
    list(TRANSFORM ARGN PREPEND ${CMAKE_SOURCE_DIR}/manual/ OUTPUT_VARIABLE sources)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE c4dLumora-R27 lumoraWarnings)
endfunction()
add_manual_program(writeManual writer.cpp parameters.cpp pages.cpp tasks.cpp)
add_manual_program(writePictures pictures.cpp pages.cpp tasks.cpp)
set_target_properties(writePictures PROPERTIES EXCLUDE_FROM_ALL ON)

set(manual ${CMAKE_BINARY_DIR}/manual)
set(asPlugin ${CMAKE_COMMAND} -E env ASAN_OPTIONS=detect_leaks=0 LUMORA_HOME=${manual}/home)
set(plugin ${CMAKE_BINARY_DIR}/plugins/c4dLumora-R27 ${manual}/home)
set(writePages
    COMMAND ${CMAKE_COMMAND} -E make_directory ${manual}/html
    COMMAND ${CMAKE_COMMAND} -E copy_if_different ${CMAKE_SOURCE_DIR}/manual/style.css ${manual}/html
    COMMAND ${CMAKE_COMMAND} -E copy_directory ${CMAKE_SOURCE_DIR}/manual/pictures ${manual}/html/pictures
    COMMAND ${CMAKE_COMMAND} -E copy_directory ${CMAKE_SOURCE_DIR}/examples/pictures ${manual}/html/pictures
    COMMAND ${asPlugin} $<TARGET_FILE:writeManual> ${plugin} ${CMAKE_SOURCE_DIR}/manual ${manual}/html
        ${CMAKE_BINARY_DIR}/res/help.ini
    COMMAND ${CMAKE_COMMAND} -E rm -rf ${manual}/home)
file(GLOB pictures CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/manual/pictures/* ${CMAKE_SOURCE_DIR}/examples/pictures/*)
add_custom_command(OUTPUT ${manual}/html/index.html ${CMAKE_BINARY_DIR}/res/help.ini ${writePages}
    DEPENDS writeManual c4dLumora-R27 ${CMAKE_BINARY_DIR}/res/.stamp ${CMAKE_SOURCE_DIR}/manual/style.css
        ${pictures})
add_custom_target(manual ALL DEPENDS ${manual}/html/index.html)

# Its pictures take some minutes, so they are rendered on demand and kept with the sources.
add_custom_target(manualPictures
    COMMAND ${asPlugin} $<TARGET_FILE:writePictures> ${plugin} ${CMAKE_SOURCE_DIR}/manual ${CMAKE_SOURCE_DIR}/manual
    ${writePages})
add_dependencies(manualPictures writePictures manual)
