// A library that somebody has left among the effects. It must not even be loaded.

#include <cstdlib>

namespace {

const struct Trap {
    Trap() { std::abort(); }
} trap;

} // namespace

extern "C" int answerNothing() { return 0; }
