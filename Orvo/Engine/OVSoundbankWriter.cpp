/*
 * Gathers the readable sound files of a folder tree, has the shared source wave pool analyse them,
 * and packs each sound that has notes together with its analysis into one archive. `write` drives
 * it all: `collect` fills `_sounds`, then each entry goes through `analyse`, which tells whether
 * there are notes, and `getAnalysis`, which finds or makes the file to pack. The archive grows in
 * a draft, and the soundbank's own path is written only in the last step, so a run that gives up
 * earlier leaves an existing soundbank as it was.
 */
#include "Orvo/Engine/OVSoundbankWriter.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileTimeAndScaleChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

// The agreement may be null; `write` then packs no "/agreement.txt".
OVSoundbankWriter::OVSoundbankWriter(ZKString* identifier, ZKString* title, ZKString* agreement)
    : _identifier(identifier), _title(title), _agreement(agreement) {}

OVSoundbankWriter::~OVSoundbankWriter() = default;

namespace {

// The last components are enough, as `collect` sorts one folder at a time.
int32_t compareNames(ZKObject* a, ZKObject* b, void*) {
    return static_cast<ZKFilePath*>(a)->getLastPathComponent()->compare(
        static_cast<ZKFilePath*>(b)->getLastPathComponent());
}

/// The key that the sound file tells, or 0.
int32_t readKey(ZKFilePath* path) {
    // Added to the key in the chunk: a tonal key of 9 gives 57.
    constexpr int32_t lowestC = 48;
    const ZKRef<ZKSoundFile> file = ZKSoundFile::soundFileWithPath(path);
    ZKDictionary* info = file ? file->getInfoDictionary() : nullptr;
    auto* chunks = info ? info->getObjectForKey<ZKDictionary>("chunks"_zk) : nullptr;
    auto* chunk = chunks
                      ? ZKCast<ZKSoundFileTimeAndScaleChunk>(chunks->getObjectForKey("ZKSoundFileTimeAndScaleChunk"_zk))
                      : nullptr;
    const bool hasKey = chunk && chunk->getTonalGender() != ZKSoundFileTimeAndScaleChunk::NoKey;
    return hasKey ? lowestC + chunk->getTonalKey() : 0;
}

/// Nothing has to be guessed where a single note of an instrument was recorded: the sound is named after its key then.
/// Null for all other sounds.
ZKRef<SXDetectSoundfileParameters> makeParameters(ZKFilePath* path) {
    constexpr int32_t reach = 5; // semitones, less than from one partial to the next
    const int32_t key = path->getLastPathComponentWithoutExtension()->getIntValue();
    // The test for 0 comes first because `readKey` also answers 0 for a file without a key, and
    // two zeros must not count as a match.
    if (key <= 0 || key != readKey(path))
        return nullptr;
    const auto getFrequency = [](int32_t note) { return static_cast<float>(440 * std::exp2((note - 69) / 12.0)); };
    ZKRef<SXDetectSoundfileParameters> parameters = ZKNew<SXDetectSoundfileParameters>();
    parameters->setAutomaticPreset();
    parameters->setNoteSeparationMode(SXDetectSoundfileParameters::SingleNote);
    // For key 57 the limits are the notes 52 and 62, about 165 Hz and 294 Hz.
    parameters->setLowPitchLimit(getFrequency(key - reach));
    parameters->setHighPitchLimit(getFrequency(key + reach));
    return parameters;
}

} // namespace

// The order in a soundbank is the one in which users find the phrases; a disk has none.
void OVSoundbankWriter::collect(ZKFilePath* folder, ZKString* place) {
    ZKList* content = folder->getDirectoryContent();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(content ? content->getSortedListUsingFunction(compareNames) : nullptr)) {
        // A file "57.wav" in a folder whose place is "/Bass" gets "/Bass/57.wav".
        ZKString* placeOfPath = ZKString::createWithFormat("%@/%@", place, path->getLastPathComponent());
        if (path->isDirectory())
            collect(path, placeOfPath);
        else if (ZKSoundFile::isReadableFile(path))
            _sounds.push_back({path, placeOfPath});
    }
}

namespace {

/// The analysis is kept beside the sound, where the next call finds it. Null when it cannot be written.
ZKFilePath* getAnalysis(ZKFilePath* sound) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    ZKFilePath* const analysis = pool->getSXDFilePath(sound);
    if (analysis->isFile())
        return analysis;
    SXSourceWave* wave = pool->openSourceWave(nullptr, nullptr, sound); // which has waited for it
    const bool isWritten = wave && pool->writeSXDFile(wave);
    // The wave was opened only to write its analysis, so the pool may drop it whether or not that
    // succeeded.
    if (wave)
        pool->removeSourceWaveIfUnused(wave);
    return isWritten ? analysis : nullptr;
}

/// The sound may have been recorded anew since. Notes that somebody has corrected in the former one stay beside it.
void putAwayAnalysisOfOtherSound(ZKFilePath* sound) {
    ZKFilePath* const analysis = SXSourceWavePool::getSharedPool()->getSXDFilePath(sound);
    if (!analysis->isFile() || !SXIsAnalysisOfOtherSound(analysis, sound))
        return;
    ZKFilePath* const former =
        ZKFilePath::createWithPosixPath(ZKString::createWithFormat("%@.old", analysis->getPosixPath()));
    // Only one former analysis is kept: an older one makes room for the move.
    if (former->isFile())
        former->deleteFile();
    analysis->moveToPath(former);
}

} // namespace

/// Answers whether notes were found.
bool OVSoundbankWriter::analyse(const Sound& sound) const {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // Must come before the detection and before `getAnalysis`, which takes whatever file lies at
    // that path without comparing it with the sound.
    putAwayAnalysisOfOtherSound(sound.path);
    pool->ensureDetected(makeParameters(sound.path), sound.path);
    // Stays false, and the sound is left out, unless the pool reports a detection.
    bool isDetected = false;
    pool->readSXDInfo(nullptr, sound.path, &isDetected, nullptr);
    return isDetected;
}

ZKData* OVSoundbankWriter::makeInfo() const {
    return ZKDictionary::createWithObjectsAndKeys(_identifier.get(), "identifier"_zk, _title.get(), "title"_zk, nullptr)
        ->getXMLPropertyListData();
}

bool OVSoundbankWriter::write(ZKFilePath* folder, ZKFilePath* soundbank) {
    const ZKPoolScope pool;
    _sounds.clear();
    collect(folder, ""_zk);

    ZKFilePath* const draft =
        ZKFilePath::createWithPosixPath(ZKString::createWithFormat("%@.new", soundbank->getPosixPath()));
    // A draft may be left from a run that was broken off.
    if (draft->isFile())
        draft->deleteFile();
    const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openForWriting(draft);
    // Runs on every return, also after the compact copy below has been made from the draft; the
    // archive is closed before its file is deleted.
    const ZKScopeExit end([&] {
        archive->close();
        draft->deleteFile();
    });
    archive->createFileData("/Info.plist"_zk, makeInfo());
    if (_agreement) {
        const std::string text = _agreement->getUTF8String();
        archive->createFileData("/agreement.txt"_zk,
                                ZKData::createWithBytes(text.data(), static_cast<int32_t>(text.size())));
    }
    for (size_t index = 0; index < _sounds.size(); ++index) {
        // One pool for each sound, so that the contents of the files need not pile up until the
        // last one is packed.
        const ZKPoolScope soundPool;
        const Sound& sound = _sounds[index];
        if (_progress)
            _progress(static_cast<int32_t>(index) + 1, static_cast<int32_t>(_sounds.size()),
                      sound.path->getLastPathComponent());
        if (!analyse(sound))
            continue;
        // A sound without notes is merely skipped, but an analysis that cannot be written ends the
        // whole run.
        ZKFilePath* analysis = getAnalysis(sound.path);
        if (!analysis)
            return false;
        archive->createFileData(sound.place, ZKData::createWithContentsOfFile(sound.path));
        // The analysis lies under the sound's full name: "/Bass/57.wav.sxd" belongs to
        // "/Bass/57.wav".
        archive->createFileData(ZKString::createWithFormat("%@.sxd", sound.place),
                                ZKData::createWithContentsOfFile(analysis));
    }
    return archive->writeCompactCopyToFilePath(soundbank);
}
