/*
 * Produces a sound file and, beside it, an archive laid out as a chosen version of the source wave
 * format. The write method saves the sound, then archives the object itself, which makes the
 * archiver call encodeWithCoder with the public fields as they stand. Set those fields before
 * writing. The free functions write plain sounds, open them through the shared pool and empty that
 * pool.
 */
#include "SampleAnalysis.h"

#include "Common/Model/CommonModel.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "tests/ZKFoundation/Files/Bytes.h"

ZK_DESCRIBE(SampleAnalysis);

namespace {

ZKData* createTable(const std::vector<float>& values) {
    ZKData* data = ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(float)));
    data->setUserValue(ZKSwapFloat);
    return data;
}

ZKList* createNotes(const std::vector<SampleAnalysis::Note>& notes) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (const SampleAnalysis::Note& note : notes) {
        const ZKRef<SXMelodyNote> melodyNote = ZKNew<SXMelodyNote>();
        melodyNote->initWithTimesAndPitch(note.start, note.start, note.end, note.pitch);
        melodyNote->_setNoteType(note.noteType);
        // At 120 a quarter note lasts half a second and has 3072 quanta, so a second has 6144 and
        // a note at 0.5 gets 3072.
        melodyNote->_setOrigScorePositionQuanta(static_cast<int32_t>(note.start * 6144)); // at 120
        list->addObject(melodyNote);
    }
    return list.autorelease();
}

} // namespace

// Has the archive name SXSourceWave as its class, so reading it back yields a real source wave,
// decoded from the values written by encodeWithCoder.
ZKClassDescription* SampleAnalysis::getClassDescriptionForArchiving() { return SXSourceWave::classDescription(); }

std::string SampleAnalysis::getBytes() {
    const ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
    return bytesOf(archiver->getDataForRootObject(this));
}

// The values carry no names, so their order and types are the format, and one value too many or
// too few shifts all that follow. Version 1, for instance, has the path, the sample count, -1 as
// an int and as a float, the frame count, the detected flag, four tables, a null, two discarded
// objects, the notes and the scale, and ends there.
void SampleAnalysis::encodeWithCoder(ZKCoder* coder) {
    const auto encodeDiscarded = [coder](int32_t count) {
        for (int32_t index = 0; index < count; ++index)
            coder->encodeObject("of no use any more"_zk);
    };
    ZKData* table = createTable(std::vector<float>(periods.size(), 1));
    ZKList* noteList = createNotes(notes);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(damageNote ? noteList : nullptr))
        damageNote(note);
    // Adds the same object a second time, not a copy. This comes after the damage loop, so
    // damageNote sees that note just once.
    if (repeatsNotes)
        noteList->addObject(noteList->getLastObject());

    coder->setVersionForClassname("SXSourceWave"_zk, version);
    if (version < 8)
        coder->encodeObject(soundFilePath.empty() ? nullptr : pathOf(soundFilePath));
    coder->encodeInt(sampleCount);
    if (version < 5)
        coder->encodeInt(-1);
    if (version >= 2) {
        coder->encodeDouble(44100);
        coder->encodeDouble(duration);
        coder->encodeDouble(frameRate);
    } else {
        coder->encodeFloat(-1);
    }
    coder->encodeInt(frameCount);
    coder->encodeBool(isDetected);
    if (version == 10 || version == 11)
        coder->encodeBool(true);
    coder->encodeObject(createTable(periods));
    coder->encodeObject(table);
    coder->encodeObject(createTable(pitchWeights));
    if (version < 22)
        coder->encodeObject(table);
    if (version < 19) {
        coder->encodeObject(nullptr);
        encodeDiscarded(2);
    }
    coder->encodeObject(noteList);
    coder->encodeObject(ZKNew<ZTToneScale>()->setNotesPerOctave(12));
    if (version >= 4)
        coder->encodeObject(ZKNew<SXTimeTrack>());
    if (version > 2 && version < 12)
        coder->encodeBool(isTonal);
    // The discarded slots of several version ranges add up: version 13 writes two here, one in the
    // next branch, and another after the flag and the detection parameters.
    if (version > 2 && version < 24)
        encodeDiscarded(2);
    if (version >= 9 && version <= 22)
        encodeDiscarded(1);
    if (version >= 7 && version <= 13)
        coder->encodeBool(true);
    if (version >= 12)
        coder->encodeObject(ZKNew<SXDetectSoundfileParameters>());
    if (version >= 13 && version <= 21)
        encodeDiscarded(1);
    if (version >= 16)
        coder->encodeObject(SXPlayAlgorithmParams::create());
    if (version >= 18) {
        coder->encodeBool(true); // clipped
        coder->encodeBool(true);
    }
    if (version >= 20)
        coder->encodeFloat(20);
    if (version >= 21)
        coder->encodeFloat(21);
    // This value of version 25 precedes those of 22 and 24, so the branches must not be sorted by
    // version.
    if (version >= 25)
        coder->encodeBool(true);
    if (version >= 22)
        coder->encodeObject(ZKNew<ZKList>());
    if (version >= 24) {
        coder->encodeObject(ZKNew<ZKList>());
        coder->encodeBool(true); // percussive
        coder->encodeFloat(220); // main pitch
        for (int32_t measure = 0; measure < 8; ++measure)
            coder->encodeFloat(static_cast<float>(measure));
        coder->encodeFloat(0.24f);  // separation strength
        coder->encodeFloat(0.024f); // energy reference
    }
    if (version >= 26) {
        coder->encodeObject(table);
        coder->encodeBool(true);
        coder->encodeFloat(0.26f);
        coder->encodeBool(true); // polyphonic
    }
    if (version >= 27)
        coder->encodeInt(saveCount);
}

// Keeps the counts and tables in step: 2 seconds give 88200 samples, 882 frames and 883 table
// entries, one more than the frames. A period of 100 samples at 44100 is the 441 Hz pitch. The
// notes stay as they are.
void SampleAnalysis::setDuration(double seconds) {
    duration = seconds;
    sampleCount = static_cast<int32_t>(seconds * 44100);
    frameCount = static_cast<int32_t>(seconds * 441);
    periods.assign(static_cast<size_t>(frameCount) + 1, 100);
    pitchWeights.assign(static_cast<size_t>(frameCount) + 1, 0.5f);
}

// The analysis name keeps the sound's extension: Take.wav gets Take.wav.sxd. A custom sound does
// not change sampleCount or duration, so set them to match.
void SampleAnalysis::write(const TestFolder& folder, const std::string& name) {
    if (sound.empty())
        writeSilence(folder / name, duration);
    else
        writeSound(folder / name, sound);
    folder.write(name + ".sxd", getBytes());
}

// Any ending other than a lowercase .wav gives a big-endian AIFF file. The samples come by value
// because the buffers need a pointer to mutable floats.
void writeSound(const std::string& path, std::vector<float> samples) {
    const bool isWave = path.ends_with(".wav");
    const ZKRef<ZKSoundFile> soundFile = ZKNew<ZKSoundFile>();
    soundFile->openForWriting(pathOf(path), isWave ? ZKSoundFileWAVE : ZKSoundFileAIFF, ZKAudioMono, 44100,
                              isWave ? ZKAudioInt16LittleEndian : ZKAudioInt16BigEndian);
    float* const buffers[] = {samples.data()};
    soundFile->appendSamples(buffers, static_cast<int32_t>(samples.size()));
    soundFile->close();
}

void writeSilence(const std::string& path, double duration) {
    writeSound(path, std::vector<float>(static_cast<size_t>(duration * 44100)));
}

SXSourceWave* openSampleWave(const std::string& path) {
    return SXSourceWavePool::getSharedPool()->openSourceWave(nullptr, nullptr, pathOf(path));
}

void emptySharedPool() {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    pool->setKeptSourceWaves(nullptr);
    // Fetches the last wave anew each time, as removal changes the list being walked.
    while (auto* wave = pool->getSourceWaves()->getLastObject<SXSourceWave>())
        pool->removeSourceWave(wave);
}
