# Sourced by the scripts: installs what building and running need, once a machine.

isInstalled() { dpkg-query -W -f '${Status}' "$1" 2>/dev/null | grep -q 'ok installed'; }

missing=()
for package in cmake g++ ninja-build ccache pkg-config git libembree-dev libopenimageio-dev \
    libopencolorio-dev libopenvdb-dev libboost-iostreams-dev libcairo2-dev libfreetype-dev fonts-noto-core \
    librsvg2-bin libgtest-dev clang-format-14; do
    isInstalled "$package" || missing+=("$package")
done

asRoot=()
if [ "$(id -u)" != 0 ]; then
    if command -v sudo >/dev/null && { sudo -n true 2>/dev/null || [ -t 0 ]; }; then
        asRoot=(sudo)
    elif [ ${#missing[@]} -gt 0 ]; then
        echo "These packages are missing and cannot be installed from here: ${missing[*]}" >&2
        exit 1
    fi
fi
[ ${#missing[@]} = 0 ] || "${asRoot[@]}" apt-get update -qq

# Clang builds in half the time. Where it is not to be had, g++ serves.
if [ "$(id -u)" = 0 ] || [ ${#asRoot[@]} -gt 0 ]; then
    isInstalled clang-16 || ! apt-cache show clang-16 >/dev/null 2>&1 || missing+=(clang-16)
fi
if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing ${missing[*]}"
    "${asRoot[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq "${missing[@]}" >/dev/null
fi
