/*
 * Turns the paths that the build passes as macros into constants.
 */
#include "tests/BuiltFiles.h"

const char* const resourcePacket = RESOURCE_PACKET;
const char* const picturesFolder = PICTURES;
const char* const testsFolder = TESTS_FOLDER;
