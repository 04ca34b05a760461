# Sourced by ./run, ./test and bench/run: installs what the build needs and builds a target.

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# need PACKAGE ...: installs the Debian packages that are missing, quietly.
need() {
    local missing=()
    local package
    for package in "$@"; do
        dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q '^install ok installed' || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return 0
    local as_root=()
    [ "$(id -u)" -eq 0 ] || as_root=(sudo)
    echo "Installing ${missing[*]}" >&2
    local log
    log=$(mktemp)
    if ! { "${as_root[@]}" apt-get update -qq &&
           "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}"; } \
           >"$log" 2>&1 </dev/null; then
        cat "$log" >&2
        rm -f "$log"
        echo "Could not install ${missing[*]}" >&2
        return 1
    fi
    rm -f "$log"
}

# build FOLDER TARGET OPTION ...: configures once with the options, then builds the target; silent when it goes well.
build() {
    local folder=$1 target=$2
    shift 2
    local log=$folder/build.log
    mkdir -p "$folder"
    # Runs that are started together must not build in the same folder at once. Some network folders have no locks.
    local lock
    exec {lock}>"$folder/build.lock"
    flock "$lock" 2>/dev/null || true
    if [ ! -f "$folder/build.ninja" ]; then
        echo "Building in $folder" >&2
        if ! cmake -S "$root" -B "$folder" -G Ninja "$@" >"$log" 2>&1; then
            cat "$log" >&2
            return 1
        fi
    fi
    if ! cmake --build "$folder" --target "$target" >"$log" 2>&1; then
        cat "$log" >&2
        return 1
    fi
    exec {lock}>&-
}

# start PROGRAM ARGUMENT ...: a thread that waits is to spin for some tens of microseconds, then sleep. Sleeping at
# once halves the speed on an idle computer; the usual milliseconds make a run a hundred times slower on a busy one.
start() {
    [ -n "${OMP_WAIT_POLICY:-}" ] || export GOMP_SPINCOUNT=${GOMP_SPINCOUNT:-5000}
    exec "$@"
}

program_packages=(g++ cmake ninja-build libhdf5-dev libgctp-dev)
test_packages=("${program_packages[@]}" libgtest-dev)
