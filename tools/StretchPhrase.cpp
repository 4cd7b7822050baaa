// Plays a sound file at another tempo and pitch, as a phrase: its notes are detected and the model plays them.
//
//     StretchPhrase IN.wav OUT.wav TIME SEMITONES [MODE]
//
// TIME is the length of the output by that of the input. The play mode is the one that the detection proposes, unless
// one is given: 2 and 3 resample, 4 is the vocoder, 5 and 6 go by periods.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>
#include <filesystem>
#include <iostream>

namespace {

// Frames rendered per call of process(); play() also pads its result by this much, so that a last,
// partly needed block still fits.
constexpr int32_t bufferSize = 512;

// A relative path is resolved against the current working directory first.
ZKFilePath* pathOf(const char* path) {
    return ZKFilePath::createWithPosixPath(
        ZKString::createWithUTF8String(absolute(std::filesystem::path(path)).c_str()));
}

// Those that the play modes have for it.
SXPlayAlgorithmParams* findParams(SXSourceWave* wave, int32_t playMode) {
    // Counting down makes the highest matching index win when several share a play mode.
    for (int32_t index = 13; index >= 0; --index) // the last ones keep the formants
        if (SXPlayAlgorithmParams* params = SXPlayAlgorithmParams::createWithAlgorithmIndex(index);
            params->getPlayMode() == playMode)
            return params;
    // Reached when no index matches. Mode 2 then gets the plain parameters; other values, such as
    // the -1 that main() passes when MODE is absent, get those of the wave itself.
    return playMode == 2 ? SXPlayAlgorithmParams::createPlain() : wave->getPlayAlgorithmParams();
}

/// A phrase of one recording, with each note where it was.
ZKRef<SXArrangement> makePhrase(SXSourceWave* wave, int32_t playMode) {
    const ZKRef<SXArrangement> arrangement = ZKNew<SXArrangement>();
    SXMelody* melody = arrangement->addNewTrack()->getMelody();
    const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
    segment->initFromDetectedSourceWave(wave);
    segment->applyPlayAlgorithm(findParams(wave, playMode));
    // Inserting at the first note's own source time keeps the lead-in before it. Without notes
    // nothing is inserted and the melody stays empty.
    if (SXMelodyNote* note = segment->getFirstNote())
        segment->insertIntoMelodyAtTime(melody, nullptr, note->getTimeAnchorInSourceWave());
    return arrangement;
}

// Renders mono in whole blocks. The result is bufferSize samples longer than frameCount, so the
// caller must cut it to length.
std::vector<float> play(SXArrangement* arrangement, int32_t frameCount, double sampleRate, double tempo) {
    SXSonopticProcessor* processor = arrangement->getTrackAtIndex(0)->getProcessor();
    const ZKRef<ZKAudioTimeManager> timeManager = ZKNew<ZKAudioTimeManager>();
    const ZKRef<ZKAudioTimeStamp> timeStamp = ZKAudioTimeStamp::createWithSongTime(0);
    timeManager->setCurrentTimeStamp(timeStamp);
    processor->setTimeManagerForSegments(timeManager);
    processor->setSampleRate(sampleRate);
    processor->setBufferSize(bufferSize);
    processor->setOutputChannelFormat(ZKAudioMono);
    processor->run();
    arrangement->syncPlaySegments(timeStamp);

    // For 1000 frames, blocks start at 0 and 512 and the second ends at 1024, within the 1512
    // samples allocated.
    std::vector<float> sound(static_cast<size_t>(frameCount + bufferSize));
    // Song time that one block covers, in seconds: at 44100 Hz and tempo 0.5, 512 frames last
    // about 11.6 ms but advance the song by only 5.8 ms.
    const double duration = bufferSize / sampleRate * tempo;
    timeManager->setReferenceTime(duration);
    for (int32_t frame = 0; frame < frameCount; frame += bufferSize) {
        // The integer division yields the block index, exact because frame is a multiple of
        // bufferSize. Multiplying it avoids the rounding drift of a running sum.
        timeStamp->setSongTime(frame / bufferSize * duration);
        // The same array serves as input and output, and its samples are still zero here.
        float* out[] = {&sound[static_cast<size_t>(frame)]};
        processor->process(out, out, bufferSize);
    }
    processor->stop();
    return sound;
}

void stretch(const char* in, const char* out, double time, double semitones, int32_t playMode) {
    const ZKRef<SXSourceWave> wave = ZKNew<SXSourceWave>();
    wave->setShouldWriteSXDFile(false);
    if (!SXSourceWave::detect(pathOf(in), wave, nullptr, nullptr))
        throw std::runtime_error("Cannot analyse the sound file.");
    const ZKRef<SXArrangement> arrangement = makePhrase(wave, playMode);
    // Semitones become a frequency ratio: 12 gives 2, -12 gives 0.5 and 0 gives 1.
    arrangement->_setArrPitch(static_cast<float>(std::exp2(semitones / 12)));
    // Tempo is the inverse of the length ratio: a TIME of 2 plays at 0.5. play() must get the same
    // value, as it advances the song time by it.
    arrangement->setPlayTempo(1 / time);
    arrangement->updateTempoAdaptedMelodies();
    SXWaveSegment::flushPendingTableUpdates();

    const auto frameCount = static_cast<int32_t>(wave->getSoundFile()->getSampleCount() * time);
    std::vector<float> sound = play(arrangement, frameCount, wave->getSampleRate(), 1 / time);
    ZKSoundFile* file = ZKSoundFile::soundFileForWriting(pathOf(out), ZKSoundFileWAVE, ZKAudioMono,
                                                         wave->getSampleRate(), ZKAudioInt16);
    float* channels[] = {sound.data()};
    // Writes frameCount samples only, which drops the padding from play().
    file->appendSamples(channels, frameCount);
    file->close();
    arrangement->releaseResources();
}

} // namespace

// Returns 0 on success, 1 when processing fails and 2 when arguments are missing.
int main(int argumentCount, char** arguments) {
    if (argumentCount < 5) {
        std::cerr << "usage: StretchPhrase IN.wav OUT.wav TIME SEMITONES [MODE]\n";
        return 2;
    }
    // Declared outside the try block, so it still exists while the handlers below run.
    ZKPoolScope pool;
    ZKSoundFile::setSynchronousCacheRefill(true);
    SXPlaySettings::get().isExporting = true;
    try {
        // std::stod and std::stoi throw on text that isn't a number, which the first handler
        // reports.
        stretch(arguments[1], arguments[2], std::stod(arguments[3]), std::stod(arguments[4]),
                argumentCount > 5 ? std::stoi(arguments[5]) : -1);
    } catch (const std::exception& exception) {
        std::cerr << exception.what() << '\n';
        return 1;
    } catch (ZKException* exception) {
        // This exception is thrown as a pointer, so the handler for std::exception can't catch it.
        std::cerr << exception->getReason() << '\n';
        return 1;
    }
    return 0;
}
