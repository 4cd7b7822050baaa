#pragma once

// Where the build has laid what tests use. One source alone knows the places, so that checkouts share all others that
// any of them has compiled.

extern const char* const resourcePacket;
extern const char* const picturesFolder; ///< for what tests draw, to be looked at
extern const char* const testsFolder;    ///< has the program of <module's folder>/helpers/<name>.cpp under that name
