# Sourced by ./run and ./test: installs what the build needs and is missing, and builds.

packages=(g++ cmake ninja-build pkg-config libgeographiclib-dev libpugixml-dev libboost-dev
          libcurl4-openssl-dev zlib1g-dev libjpeg62-turbo-dev)
test_packages=(ccache curl libgtest-dev libbenchmark-dev libgeos-dev libsimdjson-dev rapidjson-dev libpolyclipping-dev)

install_missing() {
    local missing=()
    for package in "$@"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -gt 0 ] || return 0
    local as_root=()
    if [ "$(id -u)" -ne 0 ]; then
        echo "Installing with sudo: ${missing[*]}"
        as_root=(sudo)
    else
        echo "Installing: ${missing[*]}"
    fi
    "${as_root[@]}" apt-get update -qq
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}"
}

# configure FOLDER [CMake options]
configure() {
    local folder=$1
    shift
    mkdir -p build
    cmake -S . -B "$folder" -G Ninja -DZEPH_WERROR="${ZEPH_WERROR:-OFF}" "$@" >"$folder.log" 2>&1 || { cat "$folder.log"; return 1; }
}

# build FOLDER [TARGET...]: starts nothing more while other work overloads the machine, unless this is CI's turn
build() {
    local folder=$1 restraint=(-l $((4 * $(nproc))))
    shift
    [ -z "${CI:-}" ] || restraint=()
    cmake --build "$folder" --target "${@:-all}" -- "${restraint[@]}"
}
