# Warnings, sanitizers and the compiler cache.

find_program(CCACHE ccache)
if(CCACHE)
    # Without the first three the cache stores nothing that uses a precompiled header.
    set(CMAKE_CXX_COMPILER_LAUNCHER
        env CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_PCH_EXTSUM=1 sh ${CMAKE_SOURCE_DIR}/cmake/compile.sh ${CCACHE})
    if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
        # Its precompiled headers hold the paths of their tree, so the cache serves each tree by itself.
        add_compile_options("$<$<COMPILE_LANGUAGE:CXX>:SHELL:-Xclang -fno-pch-timestamp>")
    else()
        add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-fpch-preprocess>)
    endif()
endif()

if(MSVC)
    add_compile_options(/utf-8) # texts in the sources
endif()

# The module's units count on theirs, also in a build folder that was set up without.
set(CMAKE_DISABLE_PRECOMPILE_HEADERS OFF)

# Our own code is held to this; headers of other libraries are system headers.
add_library(lumoraWarnings INTERFACE)
target_compile_options(lumoraWarnings INTERFACE -Wall -Wextra -Wno-missing-field-initializers -Werror)

set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1")
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    string(APPEND CMAKE_CXX_FLAGS_RELWITHDEBINFO " -fvect-cost-model=dynamic") # else it leaves the loops over pixels slow
endif()
if(LUMORA_SANITIZE)
    add_compile_options(-fsanitize=${LUMORA_SANITIZE} -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${LUMORA_SANITIZE})
    target_compile_options(lumoraWarnings INTERFACE -Wno-maybe-uninitialized) # false alarms in <regex>
    if(LUMORA_SANITIZE MATCHES "undefined")
        add_compile_options(-fno-sanitize-recover=undefined)
    endif()
    set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O1 -g1")
endif()
