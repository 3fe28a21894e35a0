# Libraries from the system. OpenImageIO and OpenColorIO come through pkg-config: their CMake files name targets that
# Debian does not install.

find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)
find_package(ZLIB REQUIRED)
find_package(PNG REQUIRED)
pkg_check_modules(OpenImageIO REQUIRED IMPORTED_TARGET OpenImageIO)
pkg_check_modules(OpenColorIO REQUIRED IMPORTED_TARGET OpenColorIO)
pkg_check_modules(Cairo REQUIRED IMPORTED_TARGET cairo)
pkg_check_modules(FreeType REQUIRED IMPORTED_TARGET freetype2)
find_package(embree 3 REQUIRED)
find_package(GTest REQUIRED)

find_path(OPENVDB_CMAKE FindOpenVDB.cmake PATH_SUFFIXES cmake/OpenVDB lib/cmake/OpenVDB
          PATHS /usr/lib/${CMAKE_LIBRARY_ARCHITECTURE} /usr/lib /usr/local/lib)
list(APPEND CMAKE_MODULE_PATH ${OPENVDB_CMAKE})
find_package(OpenVDB REQUIRED COMPONENTS openvdb)
