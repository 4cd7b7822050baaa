#include "SampleProgram.h"

#include <gtest/gtest.h>

#include <X11/Xlib.h> // last, as it gives many names another meaning

// Whoever sets no handler of errors is ended by them.
TEST(SXEffectMistakesTest, EndNoProgramWhoseEffectsHaveNoWindow) {
    SampleProgram program;
    program.launch();
    const XErrorHandler present = XSetErrorHandler(nullptr);
    EXPECT_NE(present, XSetErrorHandler(nullptr));
}
