# Included by run, test and bench. Provides `build`, which installs missing packages and builds what has changed, with little
# output. Sets $home to the project's folder.

home=$(CDPATH= cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
set -o pipefail
# Settings for other compilers and libraries don't fit those of Debian.
command -v apt-get >/dev/null && unset CXX CXXFLAGS LDFLAGS CPATH LD_LIBRARY_PATH

# Runs a command, and prints its output only if it fails.
quietly() {
    local output
    output=$("$@" 2>&1 </dev/null) || { echo "$output" >&2; return 1; }
}

# Runs apt-get, and repeats it while another apt-get holds a lock or has removed this one's cache. (apt-get can wait for dpkg's
# lock by itself, but not for the others.)
run_apt() {
    local output
    until output=$($sudo env LC_ALL=C DEBIAN_FRONTEND=noninteractive apt-get "$@" 2>&1 </dev/null); do
        [[ $output == *"not get lock "*/@(lists|archives)/lock@(". It is held"|" - open (11:")* ||
            $output == *"pkgcache.bin - rename (2:"* ]] || { echo "$output" >&2; return 1; }
        sleep 1
    done
}

install_packages() {
    local wanted missing sudo=
    command -v apt-get >/dev/null || return 0  # other systems have other package names
    wanted=$(sort "$home/packages.txt")
    missing=$(comm -23 <(echo "$wanted") <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^ii *//p' | sort -u))
    [ -z "$missing" ] && return
    if [ "$(id -u)" != 0 ]; then
        sudo=sudo
        # Asks for the password before the output is hidden.
        command -v sudo >/dev/null && sudo true || { echo "Some packages are missing. Install them as root: apt-get install" $missing >&2; exit 1; }
    fi
    echo "Installing" $missing
    # Only `install` may write apt's cache, because two updates at once would remove each other's.
    run_apt -o pkgCacheFile::Generate=false update ||
        echo "The package lists could not be updated. Trying the old ones." >&2
    run_apt -o DPkg::Lock::Timeout=600 install -y --no-install-recommends $missing || exit 1
}

# If the script was started with `sudo`, it builds and plays as the user who called `sudo`. That user could not change files that
# belong to root. In a chroot, the user or `sudo` may be missing; then it continues as root.
if [ "$(id -u)" = 0 ] && [ "${SUDO_UID:-0}" != 0 ] && [ "$(stat -c %u "$home")" = "$SUDO_UID" ] &&
    sudo -n -u "#$SUDO_UID" true 2>/dev/null; then
    install_packages
    chown -R --from=0 "$SUDO_UID" "$home"/build* 2>/dev/null  # files that root built with earlier versions
    exec sudo -E -H -u "#$SUDO_UID" bash "$0" "$@"
fi

# Shortens ninja's output to one line of progress and the compiler's messages.
show_progress() {
    local line printed=0 clear= step all
    while IFS= read -r line; do
        if [[ $line =~ ^\[([0-9]+)/([0-9]+)\]\ (.*) ]]; then
            step=${BASH_REMATCH[1]} all=${BASH_REMATCH[2]}
            line=${BASH_REMATCH[3]#Building CXX object CMakeFiles/*.dir/}
            if [ -t 1 ]; then
                printf '\r\033[K[%s/%s] %.60s' "$step" "$all" "${line%.o}"
                clear=$'\r\033[K'
            elif ((all > 20 && step * 10 / all > printed)); then
                printed=$((step * 10 / all))
                echo "Building: ${printed}0 %"
            fi
        elif [[ $line == ?($'\e['*m)"FAILED: "* ]]; then
            read -r line  # skips the long command
        elif [[ $line != "ninja: "@(Entering|no work|build stopped: subcommand)* && $line != "-- "* ]]; then
            printf '%s%s\n' "$clear" "${line//..\//}"  # paths as seen from the project's folder
            clear=
        fi
    done
    printf '%s' "$clear"
}

# Whether $folder is already configured with these CMake options. It must be configured again only after the options or the
# project's folder have changed; cmake itself notices changes of its files. A folder that was configured by hand is never changed.
is_configured() {
    [ -f "$folder/build.ninja" ] && { [ ! -f "$folder/options" ] || [ "$(<"$folder/options")" = "$home $*" ]; }
}

# build FOLDER "PROGRAM..." [CMAKE OPTION...]
build() {
    local folder=$home/$1 programs=$2
    shift 2
    install_packages
    # Replaces what can't be emptied: a symbolic link, or a folder that belongs to root.
    is_configured "$@" || { [ -w "$folder" ] && [ ! -L "$folder" ]; } || rm -rf "$folder"
    mkdir -p "$folder" || exit 1
    # Locks the folder during the build, so the folder is emptied but never removed. cmake and ninja don't inherit the lock (9<&-),
    # because programs that they start may run longer than the build. If the system can't lock folders, the build runs without.
    {
        flock -n 9 2>/dev/null
        [ $? = 1 ] && echo "Waiting for another build to finish." && flock 9
        if ! is_configured "$@"; then
            find "$folder" -mindepth 1 -delete
            quietly cmake -S "$home" -B "$folder" -G Ninja "$@" 9<&- || exit 1
            echo "$home $*" >"$folder/options"
        fi
        [ -t 1 ] && export CLICOLOR_FORCE=1
        ninja -C "$folder" $programs 2>&1 9<&- | show_progress || {
            echo "The build failed. If the code is not the reason (for example after a power failure), delete $folder and try again." >&2
            exit 1
        }
        unset CLICOLOR_FORCE
    } 9<"$folder" || exit 1
}
