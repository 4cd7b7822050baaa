# Builds the presets named, or of them only what $target says. Sourced by ./test and ./run, so that other runs in this
# folder wait until the caller ends.
cmake/install-packages

mkdir -p build
exec 9> build/lock
flock --nonblock 9 || { echo "Waiting for another run in this folder."; flock 9; }

for preset in "$@"; do
    cmake --preset "$preset" --log-level=NOTICE > /dev/null
    cmake --build "build/$preset" --target "${target:-all}"
done
