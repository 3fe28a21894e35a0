# Sourced by the scripts: installs what is missing, configures once, and builds.
source scripts/packages.sh

build() { # preset, further arguments of the build
    local preset=$1
    shift
    mkdir -p build
    [ -f "build/$preset/build.ninja" ] || cmake --preset "$preset" >"build/$preset.log" 2>&1 || { cat "build/$preset.log"; exit 1; }
    cmake --build --preset "$preset" "$@"
}
