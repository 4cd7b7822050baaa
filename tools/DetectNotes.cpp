// Writes the notes of sound files beside them: "Flute.wav" gives "Flute.found" with a line for each note that has a
// sound: its time anchor in seconds, its pitch as a MIDI note with a fraction, and its end.

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKFoundation/ZKFoundation.h"

#include <filesystem>
#include <fstream>
#include <iostream>

namespace {

bool writeNotes(const std::filesystem::path& soundFile) {
    ZKPoolScope pool;
    const ZKRef<SXSourceWave> wave = ZKNew<SXSourceWave>();
    wave->setShouldWriteSXDFile(false);
    ZKFilePath* path = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(absolute(soundFile).c_str()));
    if (!SXSourceWave::detect(path, wave, nullptr, nullptr))
        return false;

    std::ofstream file(std::filesystem::path(soundFile).replace_extension("found"));
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(wave->getNotes()))
        if (!note->isSilence())
            file << note->getTimeAnchorInSourceWave() << ' ' << note->getPitch() / 100 << ' '
                 << note->getEndInSourceWave() << '\n';
    return file.good();
}

} // namespace

int main(int argumentCount, char** arguments) {
    bool isDone = argumentCount > 1;
    for (int i = 1; i < argumentCount; ++i) {
        if (!writeNotes(arguments[i])) {
            std::cerr << "Cannot analyse " << arguments[i] << '\n';
            isDone = false;
        }
    }
    return isDone ? 0 : 1;
}
