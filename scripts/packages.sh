# Sourced by the scripts: installs what building and running need, once a machine.

missing=()
for package in cmake g++ ninja-build ccache pkg-config git libembree-dev libopenimageio-dev \
    libopencolorio-dev libopenvdb-dev libboost-iostreams-dev libcairo2-dev libfreetype-dev fonts-noto-core \
    librsvg2-bin libgtest-dev clang-format-14; do
    dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
done

if [ ${#missing[@]} -gt 0 ]; then
    asRoot=()
    if [ "$(id -u)" != 0 ]; then
        if ! command -v sudo >/dev/null || ! sudo -n true 2>/dev/null && [ ! -t 0 ]; then
            echo "These packages are missing and cannot be installed from here: ${missing[*]}" >&2
            exit 1
        fi
        asRoot=(sudo)
    fi
    echo "Installing ${missing[*]}"
    "${asRoot[@]}" apt-get update -qq
    "${asRoot[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq "${missing[@]}" >/dev/null
fi
