# One library a folder, made from every source in it: a new file is built as soon as it exists.

# The module's folders, from the top floor down: a folder includes headers of itself and of folders further down.
set(moduleFolders module documents live tools render viewer nodeEditor scene plugins settings materials gui core
    catalogues)

function(folder_sources variable folder)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
    set(${variable} ${sources} PARENT_SCOPE)
endfunction()

# Compiles headers once, for all targets that say REUSE_FROM this one. Name them in quotes or <>, as in an #include: with
# its path, the compiler cache would know a header in this tree alone.
function(add_precompiled name libraries)
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/precompiled.cpp CONTENT "")
    add_library(${name} OBJECT ${CMAKE_BINARY_DIR}/precompiled.cpp)
    target_link_libraries(${name} PRIVATE ${libraries})
    target_precompile_headers(${name} PRIVATE ${ARGN})
endfunction()

# The tests of a folder: tests/<folder>/*.cpp become the program test_<folder>, each test run in a process of its own.
function(add_folder_tests folder)
    folder_sources(sources tests/${folder})
    if(NOT sources)
        return()
    endif()
    string(REPLACE "/" "_" name ${folder})
    add_executable(test_${name} ${sources})
    target_link_libraries(test_${name} PRIVATE ${ARGN} GTest::gtest_main lumoraWarnings)
    target_include_directories(test_${name} PRIVATE ${CMAKE_SOURCE_DIR})
    add_dependencies(test_${name} hostLibraries)
    gtest_discover_tests(test_${name} DISCOVERY_MODE PRE_TEST PROPERTIES LABELS ${name} TIMEOUT 300)
endfunction()
