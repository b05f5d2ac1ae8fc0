# Read by run, test and bench: installs missing packages and builds what has changed, saying no more than is needed.
# After it, $home is the folder of the sources.

home=$(CDPATH= cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
set -o pipefail
# Debian's compiler and libraries fit each other; what a player has set is meant for other programs.
command -v apt-get >/dev/null && unset CXX CXXFLAGS LDFLAGS CPATH LD_LIBRARY_PATH

# Runs a command whose output matters only when it fails.
quietly() {
    local output
    output=$("$@" 2>&1 </dev/null) || { echo "$output" >&2; return 1; }
}

# Another apt-get may be at work, such as the system's own. This one can wait for dpkg's lock; for the other locks, or when the
# cache that it wrote was taken away, it has to be asked again.
ask_apt() {
    local output
    until output=$($sudo env LC_ALL=C DEBIAN_FRONTEND=noninteractive apt-get "$@" 2>&1 </dev/null); do
        [[ $output == *"not get lock "*/@(lists|archives)/lock@(". It is held"|" - open (11:")* ||
            $output == *"pkgcache.bin - rename (2:"* ]] || { echo "$output" >&2; return 1; }
        sleep 1
    done
}

install_packages() {
    local wanted missing sudo=
    command -v apt-get >/dev/null || return 0  # another system: its packages have other names
    wanted=$(sort "$home/packages.txt")
    missing=$(comm -23 <(echo "$wanted") <(dpkg-query -W -f '${db:Status-Abbrev} ${Package}\n' $wanted 2>/dev/null | sed -n 's/^ii *//p' | sort -u))
    [ -z "$missing" ] && return
    if [ "$(id -u)" != 0 ]; then
        sudo=sudo
        # sudo true asks for the password, if any, before the output is hidden.
        command -v sudo >/dev/null && sudo true || { echo "Please install as root: apt-get install" $missing >&2; exit 1; }
    fi
    echo "Installing" $missing
    # Only install writes apt's cache: of two updates, one would take away the other's.
    ask_apt -o pkgCacheFile::Generate=false update ||
        echo "The package lists could not be renewed; trying with the old ones." >&2
    ask_apt -o DPkg::Lock::Timeout=600 install -y --no-install-recommends $missing || exit 1
}

# By `sudo`, it is the player who builds and plays all the same: what root had built, he could not build again. Not where
# there is no sudo or no such player, as in a chroot.
if [ "$(id -u)" = 0 ] && [ "${SUDO_UID:-0}" != 0 ] && [ "$(stat -c %u "$home")" = "$SUDO_UID" ] &&
    sudo -n -u "#$SUDO_UID" true 2>/dev/null; then
    install_packages
    chown -R --from=0 "$SUDO_UID" "$home"/build* 2>/dev/null  # from when root still built
    exec sudo -E -H -u "#$SUDO_UID" bash "$0" "$@"
fi

# What ninja says, cut down to one moving line and the compiler's own messages.
show_progress() {
    local line told=0 clear= step all
    while IFS= read -r line; do
        if [[ $line =~ ^\[([0-9]+)/([0-9]+)\]\ (.*) ]]; then
            step=${BASH_REMATCH[1]} all=${BASH_REMATCH[2]}
            line=${BASH_REMATCH[3]#Building CXX object CMakeFiles/*.dir/}
            if [ -t 1 ]; then
                printf '\r\033[K[%s/%s] %.60s' "$step" "$all" "${line%.o}"
                clear=$'\r\033[K'
            elif ((all > 20 && step * 10 / all > told)); then
                told=$((step * 10 / all))
                echo "Building: ${told}0 %"
            fi
        elif [[ $line == ?($'\e['*m)"FAILED: "* ]]; then
            read -r line  # the command line that follows helps nobody
        elif [[ $line != "ninja: "@(Entering|no work|build stopped: subcommand)* && $line != "-- "* ]]; then
            printf '%s%s\n' "$clear" "${line//..\//}"  # names as they are in the sources' folder
            clear=
        fi
    done
    printf '%s' "$clear"
}

# Whether $folder is as the CMake options want it. Only other options or another place need it configured anew; cmake itself sees
# to changes of its files. A folder that was configured by hand is taken as it is.
is_configured() {
    [ -f "$folder/build.ninja" ] && { [ ! -f "$folder/options" ] || [ "$(<"$folder/options")" = "$home $*" ]; }
}

# build FOLDER "PROGRAM..." [CMAKE OPTION...]
build() {
    local folder=$home/$1 programs=$2
    shift 2
    install_packages
    # What isn't ours to empty gives way to a new folder: a link, whatever it leads to, and an empty folder of root's.
    is_configured "$@" || { [ -w "$folder" ] && [ ! -L "$folder" ]; } || rm -rf "$folder"
    mkdir -p "$folder" || exit 1
    # Who builds holds a lock on the folder, which is therefore emptied, not removed. It ends with the build: cmake and ninja don't
    # get it (9<&-), as what they start may live on. Where folders can't be locked, or there is no flock, it goes on without.
    {
        flock -n 9 2>/dev/null
        [ $? = 1 ] && echo "Waiting for the other build." && flock 9
        if ! is_configured "$@"; then
            find "$folder" -mindepth 1 -delete
            quietly cmake -S "$home" -B "$folder" -G Ninja "$@" 9<&- || exit 1
            echo "$home $*" >"$folder/options"
        fi
        [ -t 1 ] && export CLICOLOR_FORCE=1
        ninja -C "$folder" $programs 2>&1 9<&- | show_progress || {
            echo "The build failed. If no change explains it, as after a power cut, delete $folder and start again." >&2
            exit 1
        }
        unset CLICOLOR_FORCE
    } 9<"$folder" || exit 1
}
