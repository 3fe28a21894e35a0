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

# Blend2D where it is installed, else platform/drawing has the same interface.
find_package(blend2d QUIET)
if(blend2d_FOUND)
    get_target_property(blend2dType blend2d::blend2d TYPE)
    # Its functions had other names in the past.
    try_compile(blend2dFits SOURCE_FROM_CONTENT blend2d.cpp [[
        #include <blend2d/blend2d.h>
        int main() {
            BLImage image(1, 1, BL_FORMAT_PRGB32);
            return BLContext(image).fill_rect(BLRect(0, 0, 1, 1)) != BL_SUCCESS || image.is_empty();
        }]] LINK_LIBRARIES blend2d::blend2d NO_CACHE)
    if(NOT blend2dFits)
        message(STATUS "Blend2D in ${blend2d_DIR} does not fit (0.21 does): the project's own drawing library is used")
    endif()
endif()
