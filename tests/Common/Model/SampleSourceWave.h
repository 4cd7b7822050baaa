/*
 * Builds a source wave without running a detection. The function make lists the values that an
 * archive would hold, lets initWithCoder read them, and completes the decoding with a silent sound
 * file of the same length. Notes, tables, sample count and file all follow from the number of
 * notes, noteLength and sampleRate, so they agree with each other: 8 notes give 4 seconds and
 * 32000 samples.
 */
#pragma once

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "tests/Common/Model/SampleArchive.h"
#include "tests/Platform/TestFolder.h"

#include <filesystem>
#include <fstream>

/// An analysed recording as the detection would have left it: quarter notes at 120, each a semitone above the one
/// before, and every fourth of them a silence.
namespace SampleSourceWave {

constexpr double noteLength = 0.5;
// In hertz; one note is 4000 samples long.
constexpr int32_t sampleRate = 8000;

/// A silent sound file of that length, which goes with the process.
inline ZKFilePath* makeSoundFile(int32_t sampleCount) {
    // As the function is inline, all sources that include it share this folder and the count, so
    // no name comes twice.
    static const TestFolder folder;
    static int32_t fileCount = 0;
    const std::filesystem::path path = folder / ("phrase-" + std::to_string(++fileCount) + ".wav");
    std::ofstream file(path, std::ios::binary);
    // Writes the lowest byte first, as WAVE files want it: 8000 in four bytes becomes 40 1F 00 00
    // in hexadecimal.
    auto write = [&](uint32_t value, int32_t byteCount) {
        for (; byteCount > 0; --byteCount, value >>= 8)
            file.put(static_cast<char>(value));
    };
    const auto dataSize = static_cast<uint32_t>(sampleCount) * 2;
    file << "RIFF";
    // The size leaves out the first 8 of the 44 header bytes, hence 36.
    write(dataSize + 36, 4);
    file << "WAVEfmt ";
    write(16, 4);
    write(1, 2); // integers
    write(1, 2); // mono
    write(sampleRate, 4);
    // Bytes in a second, then bytes in a frame and bits in a sample.
    write(sampleRate * 2, 4);
    write(2, 2);
    write(16, 2);
    file << "data";
    write(dataSize, 4);
    // Closing writes out the buffered header, which has to be in the file before its size is
    // changed.
    file.close();
    // The bytes that are added read as zeros, which is silence: 4 seconds make a file of 64044
    // bytes.
    std::filesystem::resize_file(path, dataSize + 44);
    return ZKFilePath::createWithPosixPath(ZKString::createWithCString(path.c_str()));
}

// One value more than there are frames, all alike, as the bytes of floats.
inline ZKRef<ZKObject> makeTable(int32_t frameCount, float value) {
    const std::vector<float> values(static_cast<size_t>(frameCount) + 1, value);
    return ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(float)));
}

inline ZKRef<ZKList> makeNotes(int32_t noteCount) {
    ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (int32_t index = 0; index < noteCount; ++index) {
        const double start = index * noteLength;
        ZKRef<SXMelodyNote> note = ZKNew<SXMelodyNote>();
        // In cents, and back at the start after two octaves: note 23 has 8300, note 24 has 6000
        // again.
        note->initWithTimesAndPitch(start, start, start + noteLength, 6000.0f + 100 * static_cast<float>(index % 24));
        // Notes 3, 7, 11 and so on are silences, though they keep a pitch.
        note->_setNoteType(index % 4 == 3 ? SXMelodyNote::Silence : SXMelodyNote::Tonal);
        notes->addObject(note);
    }
    SXSourceWave::setNoteTimeHandles(notes, 0.3f, 0.2f, 0.2f, 0.1f);
    return notes;
}

inline ZKRef<SXSourceWave> make(int32_t noteCount) {
    const double duration = noteCount * noteLength;
    const auto sampleCount = static_cast<int32_t>(duration * sampleRate);
    const double frameRate = SXSourceWave::analysisFrameRate;
    const auto frameCount = static_cast<int32_t>(duration * frameRate);
    ZKRef<SXDetectSoundfileParameters> parameters = ZKNew<SXDetectSoundfileParameters>();
    ZKRef<ZTToneScale> toneScale = ZTToneScale::getDefaultToneScale()->copy();

    // The values below must keep the order and the exact types in which initWithCoder reads this
    // version. SampleArchive does not stop at a wrong type: it drops the value and returns a
    // default, so an int where a double is read becomes 0. That is why the sample rate is cast.
    // Whoever changes the decoding has to change this list with it.
    ZKRef<SampleArchive> archive = SampleArchive::create(SXSourceWave::currentVersion);
    for (const SampleArchive::Value& value :
         std::initializer_list<SampleArchive::Value>{sampleCount,
                                                     double(sampleRate),
                                                     duration,
                                                     frameRate,
                                                     frameCount,
                                                     true,
                                                     makeTable(frameCount, sampleRate / 440.0f),
                                                     makeTable(frameCount, 1),
                                                     makeTable(frameCount, 1),
                                                     ZKRef<ZKObject>(makeNotes(noteCount)),
                                                     ZKRef<ZKObject>(toneScale),
                                                     ZKRef<ZKObject>(ZKNew<SXTimeTrack>()),
                                                     ZKRef<ZKObject>(parameters),
                                                     ZKRef<ZKObject>(SXPlayAlgorithmParams::create()),
                                                     false,
                                                     true,
                                                     0.0f,
                                                     0.0f,
                                                     false,
                                                     ZKRef<ZKObject>(ZKNew<ZKList>()),
                                                     ZKRef<ZKObject>(ZKNew<ZKList>()),
                                                     false,
                                                     440.0f})
        archive->add(value);
    for (int32_t measure = 0; measure < 8; ++measure)
        archive->add(0.0f);
    for (const SampleArchive::Value& value : std::initializer_list<SampleArchive::Value>{
             0.001f, 1.0f, makeTable(frameCount, 1), true, 1.0f, false, int32_t(1)})
        archive->add(value);

    ZKRef<SXSourceWave> sourceWave = ZKNew<SXSourceWave>();
    sourceWave->initWithCoder(archive);
    // The path is static, so it is set just before the decoding is completed and cleared right
    // after, or a later decoding would still find this file.
    SXSourceWave::setCurrentReadPath(makeSoundFile(sampleCount));
    sourceWave->completeDecoding(nullptr);
    SXSourceWave::setCurrentReadPath(nullptr);
    sourceWave->findScoreNotePositions(sourceWave->getNotes());
    return sourceWave;
}

} // namespace SampleSourceWave
