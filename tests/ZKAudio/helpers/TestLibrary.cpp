// Tests a library for the tests, as the application does for itself.

#include "ZKAudio/PlugIns/ZKAudioPlugInTester.h"

#include <cstdlib>

int main(int argumentCount, char** arguments) {
    return ZKAudioRunPlugInTest(argumentCount, arguments).value_or(EXIT_FAILURE);
}
