/*
 * Turns a start of the program with a test option and a path into the test of one library. The
 * library is opened as a plug-in, its descriptions go to stdout as an archive behind a marker, and
 * the result becomes the exit code. Any other command line gives no value, so the program goes on
 * with its own work.
 */
#include "ZKAudio/PlugIns/ZKAudioPlugInTester.h"

#include "Platform/Output.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInTestProcess.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cstdio>
#include <cstdlib>
#include <string_view>

namespace {

void printDescriptions(ZKList* descriptions) {
    const ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    const ZKRef<ZKData> archive = archiver->getDataForRootObject(descriptions);
    ZKAssert(archive);
    const ZKLockedBytes bytes(archive);
    std::fputs(ZKAudioPlugInTestProcess::VstPlugInTestMarker, stdout);
    // Written by length, as fputs would stop at the first zero byte in the archive.
    std::fwrite(bytes.begin(), 1, bytes.size(), stdout);
}

// What the library holds is told while the library is still there: if it fails at the end, the user may use it all the
// same.
bool testLibrary(const char* path) {
    ZKFilePath* file = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
    const ZKRef<ZKAudioPlugInDescription> description = ZKNew<ZKAudioPlugInDescription>();
    description->setBinary(ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(
        ZKAudioPlugInBinary::VST, file->getPosixPath(), file->getLastPathComponentWithoutExtension(), nullptr));
    ZKAudioVSTPlugIn* plugIn = ZKAudioVSTPlugIn::createWithPlugInDescription(description);
    if (!plugIn) {
        std::fputs("The library has no effect that can be used.\n", stderr);
        return false;
    }
    // The guard inside createWithPlugInDescription has ended by now. Without this one, ask would
    // turn an exception of the effect into an empty answer, and the test would go on as if nothing
    // had happened.
    const ZKAudioVSTPlugIn::ExpectedFailures failures; // end the test
    printDescriptions(plugIn->describePlugIns());
    return platform::sendOutputToErrors();
}

} // namespace

std::optional<int> ZKAudioRunPlugInTest(int argumentCount, char** arguments) {
    using namespace std::string_view_literals;
    if (argumentCount != 3 || (arguments[1] != "-testVst"sv && arguments[1] != "-testAU"sv))
        return std::nullopt;
    if (arguments[1] == "-testAU"sv) {
        std::fputs("This machine has no Audio Units.\n", stderr);
        return EXIT_FAILURE;
    }
    return ZKEnter([&] { return testLibrary(arguments[2]); }) ? EXIT_SUCCESS : EXIT_FAILURE;
}
