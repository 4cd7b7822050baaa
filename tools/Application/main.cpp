// Starts the editing application with the files that it is given.

#include "Common/Application/Application/SXProgram.h"
#include "Platform/Files.h"
#include "Platform/Output.h"
#include "Platform/Shell.h"
#include "Platform/UserInterface/WindowSystem.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientChoice.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInTester.h"
#include "ZKAudio/Sound/ZKSoundFileOutput.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cstdlib>
#include <filesystem>
#include <iostream>

namespace {

void tellSoundFile(const std::string& path) { platform::print("What you play goes to " + path + '\n'); }

/// A machine without loudspeakers plays into sound files, a new one each time: the song may play the one before.
void provideSoundOutput() {
    using Output = platform::SoundOutput;
    // Opened only to learn whether there is a device; the result is dropped at once.
    if (Output::open({}))
        return;
    const std::string path = std::filesystem::current_path() / "Sonoptic.wav";
    platform::print("This machine has no loudspeakers. What you play goes to sound files.\n");
    // The function is called when an output is opened later, so it has a copy of the path, not a
    // reference to a local variable that is gone by then.
    Output::replaceWith([path](const Output::Format& format) -> std::unique_ptr<Output> {
        auto output =
            std::make_unique<ZKSoundFileOutput>(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path)),
                                                format.channelCount, format.sampleRate);
        output->keepOtherFiles(tellSoundFile);
        return output;
    });
}

/// Reports of problems take from it what crashes have left there.
void keepLog() {
    constexpr int64_t largestLog = 262144;
    const std::string folder = platform::specialFolder(platform::SpecialFolder::caches);
    if (folder.empty() || !ZKFilePath::createDirectoryPathForString(ZKString::createWithUTF8String(folder)))
        return;
    ZKFilePath* log = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder + "/Sonoptic.log"));
    // The log is kept from one start to the next, and only thrown away when it has passed 256 KiB.
    // This comes before the path is set, so before this run's log goes there.
    if (log->isFile() && log->getFileSize() > largestLog)
        log->deleteFile();
    ZKSetLogFilePath(log);
}

} // namespace

int main(int argumentCount, char** arguments) {
    platform::provideStandardStreams();
    // Comes before the search for a desktop, so that a run which only tests a plug-in doesn't need
    // one.
    if (const std::optional<int> exitCode = ZKAudioRunPlugInTest(argumentCount, arguments))
        return *exitCode;
    if (!platform::WindowSystem::current()) {
        std::cerr << "There is no desktop to open windows on.\n";
        return EXIT_FAILURE;
    }
    std::vector<std::string> files;
    for (int index = 1; index < argumentCount; ++index) {
        // This is a switch and not a file, so it must not reach the check below, which would end
        // the program.
        if (std::string_view(arguments[index]) == "/dde") {
            ZKAudioClientChoice::setStartedByHost(true);
            continue;
        }
        files.push_back(platform::pathFromArgument(arguments[index]));
        // The first missing file ends the program before any window opens, even if the others
        // exist.
        if (!platform::fileInfo(files.back())) {
            std::cerr << "There is no file " << files.back() << ".\n";
            return EXIT_FAILURE;
        }
    }
    provideSoundOutput();
    {
        // The braces end this pool before the program is made, so that it spans no more than
        // keepLog.
        const ZKPoolScope pool;
        keepLog();
    }
    SXProgram program;
    program.open(files);
    program.run();
    return ZKTask::getCurrentTask()->getTerminationStatus(); // a script may have failed
}
