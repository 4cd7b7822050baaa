/*
 * Records phrases as sound files in a temporary folder and packs that folder into one soundbank
 * file, which serves again on later starts. The finished file takes the modification time of the
 * running program, and a program with another time has it made anew. Progress is shown in two
 * stages, recording and then analysing.
 */
#include "tools/Play/DemoSoundbank.h"

#include "Orvo/Engine/OVSoundbankWriter.h"
#include "Platform/Platform.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tools/Play/MelodySynthesizer.h"
#include "tools/Play/Progress.h"
#include "tools/Play/WithPool.h"

#include <filesystem>
#include <stdexcept>

namespace {

constexpr const char* agreement =
    "You may use these phrases in any music.\n\n"
    "The recorded drums and voices come with Sonic Pi and are in the public domain (CC0). The melodies and notes are "
    "played on the instruments of Fluid (R3), Copyright 2000-2002, 2008 Frank Wen, under the MIT license.\n";

ZKFilePath* getFilePath(const std::string& path) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path));
}

[[noreturn]] void throwCannotWrite(const std::string& path) {
    throw std::runtime_error("The demo soundbank cannot be written to " + path + ": " +
                             platform::errorText(platform::lastError()) + ".");
}

void writeSounds(const std::string& folder, std::span<const DemoPhrase> phrases, Progress& progress) {
    MelodySynthesizer synthesizer;
    size_t number = 0;
    for (const DemoPhrase& phrase : phrases) {
        progress.show("Recording phrases", number++, phrases.size());
        const std::string path = folder + "/" + phrase.place + ".wav";
        // The place of a phrase may name subfolders, which have to exist before the sound is
        // written.
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        withPool([&] { phrase.record(synthesizer).write(getFilePath(path), phrase.key, phrase.beats); });
    }
}

} // namespace

std::string DemoSoundbank::provide(const std::string& folder, Progress& progress) {
    const std::string path = folder + "/Demo.vaspen";
    const auto soundbank = platform::fileInfo(path);
    const auto program = platform::fileInfo(platform::modulePath());
    // Compared for equality, so that an older program also gets its own soundbank. If the
    // program's file tells nothing, any soundbank that is there will do.
    if (soundbank && (!program || soundbank->modified == program->modified))
        return path;
    write(path, DemoPhrase::createAll(), progress);
    // Only after write, which throws on failure: a file that was not finished never gets the date
    // that would let it pass.
    if (program)
        platform::setModificationTime(path, program->modified);
    return path;
}

void DemoSoundbank::write(const std::string& path, std::span<const DemoPhrase> phrases, Progress& progress) {
    const std::string folder = platform::makeTemporaryFolder();
    if (folder.empty())
        throwCannotWrite(path);
    // Also runs when something throws. The error text is put together before that, so the removal
    // cannot change it.
    const ZKScopeExit end([&] { platform::removeTree(folder); });
    const std::string sounds = folder + "/sounds";
    writeSounds(sounds, phrases, progress);

    OVSoundbankWriter writer("org.orvo.demo"_zk, "Demo"_zk, ZKString::createWithUTF8String(agreement));
    writer.setProgress([&](int32_t number, int32_t count, ZKString*) {
        progress.show("Analysing phrases", static_cast<size_t>(number - 1), static_cast<size_t>(count));
    });
    const std::string draft = folder + "/Demo.vaspen";
    // The old file at path is not touched until the draft is complete.
    if (!writer.write(getFilePath(sounds), getFilePath(draft)) || !platform::copyFile(draft, path))
        throwCannotWrite(path);
}
