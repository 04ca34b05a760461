# Sourced by ./run, ./test and bench/run: installs what the build needs and builds a target.

root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)

# need PACKAGE ...: installs the Debian packages that are missing, quietly.
need() {
    local missing=()
    local package installed
    installed=$(dpkg-query -W -f='/${Package} ${Status}/' "$@" 2>/dev/null || true)
    for package in "$@"; do
        [[ $installed == *"/$package install ok installed/"* ]] || missing+=("$package")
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

# An activated environment, such as Conda's, names a compiler, flags and libraries of its own. The build takes those of
# the system, which are still there when the environment has gone.
of_system() {
    env -i PATH=/usr/bin:/bin TMPDIR="${TMPDIR:-/tmp}" "$@"
}

# is_current PROGRAM: whether a program that this user may not build is newer than its sources.
is_current() {
    [ -x "$1" ] && [ -z "$(find "$root/CMakeLists.txt" "$root/src" -type f -newer "$1" -print -quit)" ]
}

# is_made_with COMPILER FOLDER: whether the folder is configured for this version of the compiler.
is_made_with() {
    [ "$(cat "$2/compiler" 2>/dev/null)" = "$1" ]
}

# build FOLDER TARGET OPTION ...: builds the target; silent when it goes well. The folder is configured with the options
# at first, and anew when the project has been moved or copied or the system has another compiler.
build() {
    local folder=$1 target=$2
    shift 2
    local log=$folder/build.log compiler owner
    compiler=$(of_system c++ --version)
    if mkdir -p "$folder" 2>/dev/null; then
        # All else there is replaced, not written to: other members of a group may have made it.
        owner=$(find "$folder" \( -type d -o -name '.ninja*' -o -name 'build.lo*' \) ! -writable -printf %u -quit \
            2>/dev/null || true)
    else
        owner=$(stat -c %U "$root")
    fi
    if [ -n "$owner" ]; then
        is_made_with "$compiler" "$folder" && is_current "$folder/$target" && return
        echo "$folder belongs to $owner, and is not up to date or closed to you." >&2
        echo "Call $0 as $owner, rename that folder, or copy the project into a folder of your own." >&2
        return 1
    fi
    # Runs that are started together must not build in the same folder at once. Some network folders have no locks.
    local lock
    exec {lock}>"$folder/build.lock"
    flock "$lock" 2>/dev/null || true
    if ! grep -qsxF "CMAKE_HOME_DIRECTORY:INTERNAL=$root" "$folder/CMakeCache.txt" ||
        ! is_made_with "$compiler" "$folder"; then
        echo "Building in $folder" >&2
        rm -f "$folder/compiler" "$folder/$target"
        if ! of_system cmake --fresh -S "$root" -B "$folder" -G Ninja "$@" >"$log" 2>&1; then
            cat "$log" >&2
            return 1
        fi
        echo "$compiler" >"$folder/compiler"
    fi
    if ! of_system cmake --build "$folder" --target "$target" >"$log" 2>&1; then
        cat "$log" >&2
        return 1
    fi
    touch -c "$folder/$target" 2>/dev/null || true  # other users compare it with the sources
    exec {lock}>&-
}

# start PROGRAM ARGUMENT ...: a thread that waits is to spin for some tens of microseconds, then sleep. Sleeping at
# once, as many job scripts have it with OMP_WAIT_POLICY=passive, makes a run two to ten times slower on an idle
# computer; the usual milliseconds make it a hundred times slower on a busy one.
start() {
    local policy=${OMP_WAIT_POLICY:-}
    [ "${policy,,}" = active ] || export GOMP_SPINCOUNT=${GOMP_SPINCOUNT:-5000}
    exec "$@"
}

program_packages=(g++ cmake ninja-build libhdf5-dev libgctp-dev)
test_packages=("${program_packages[@]}" libgtest-dev)
