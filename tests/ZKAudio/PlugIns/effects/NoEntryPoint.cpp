// A library that has nothing to do with effects.
extern "C" [[gnu::visibility("default")]] int getAnswer() { return 42; }
