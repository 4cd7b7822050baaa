/*
 * Makes phrases that loop out of sound files. Each file is read into a melody, which counts only
 * when all its sounds are analysed; `makePhrase` then gives each melody a track, moves the first
 * bar to time 0 and sets the range that repeats. Stored arrangements are loaded without these
 * steps.
 */
#include "Orvo/Engine/OVPhraseFiles.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cstdlib>
#include <vector>

namespace {

using Melodies = std::vector<ZKRef<SXMelody>>;

// -- Sound files

ZKRef<SXMelody> readMelody(ZKFilePath* path) {
    const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    ZKString* archiveIdentifier = SXSourceWavePool::getSharedPool()->getFileArchiveIdentifierForPath(path);
    bool isRead = false;
    try {
        // An exception is logged and then counts as a file that could not be read, so that one bad
        // file does not end the reading of a folder.
        isRead = melody->takeNotesFromSoundFile(archiveIdentifier, path, nullptr);
    } catch (ZKException* exception) {
        ZKLog("%s: %s", exception->getName(), exception->getReason());
    }
    if (isRead && melody->areAllSourceWavesDetected())
        return melody;
    melody->removeAllWaveSegments();
    return nullptr;
}

/// A loop's tempo is known to a tenth of a beat per minute: by the rest it would drift from the song while its key is
/// held.
int32_t findEnd(const SXTimeTrack* timeTrack, double duration) {
    // Rounds to whole beats if the end is within a fortieth of a beat of them. With 480 quanta to
    // a beat, 12 are allowed: 3850 becomes 3840, while 3860 stays. What is shorter than half a
    // beat rounds to 0 beats and keeps its own end.
    const int32_t end = timeTrack->getQuantaForTime(duration);
    const int32_t beat = timeTrack->getFirstBarPosition()->getQuantaPerBeat();
    const int32_t wholeBeats = (end + beat / 2) / beat * beat;
    return wholeBeats > 0 && std::abs(end - wholeBeats) <= beat / 40 ? wholeBeats : end;
}

// The phrase begins with its first bar, and lasts as many whole quanta as its first sound.
ZKRef<SXArrangement> makePhrase(const Melodies& melodies) {
    if (melodies.empty())
        return nullptr;
    const ZKRef<SXArrangement> phrase = ZKNew<SXArrangement>();
    for (SXMelody* melody : melodies) {
        const ZKRef<SXTrack> track = ZKNew<SXTrack>();
        phrase->_addTrack(track);
        track->setMelody(melody);
    }
    SXTimeTrack* timeTrack = phrase->getTimeTrack();
    // Read before the start time changes, since it tells how far the notes have to move: if time 0
    // was at 1920 quanta, a note there goes to 0 along with the first bar.
    const int32_t firstQuanta = timeTrack->getQuantaForTime(0);
    timeTrack->setStartTime(0);
    if (firstQuanta != 0)
        for (SXMelody* melody : melodies)
            melody->shiftNotesByQuanta(melody->getMelodyNotes(), -firstQuanta);

    // The first melody sets the length for all tracks; of a folder, that is the first file that
    // could be read.
    const double duration = melodies.front()->getWaveSegmentOfFirstNote()->getSourceWave()->getDuration();
    phrase->setPlayRangeStartTime(0);
    phrase->setPlayRangeEndTime(timeTrack->getTimeForQuanta(findEnd(timeTrack, duration)));
    phrase->setLoopMode(true);
    return phrase;
}

} // namespace

ZKRef<SXArrangement> OVNewPhraseWithFilePath(ZKFilePath* path) {
    if (!path)
        return nullptr;
    if (path->isDirectory())
        return OVNewPhraseWithFolder(path);
    const ZKPoolScope pool;
    // An arrangement has its own tracks and times, so it does not go through `makePhrase`.
    if (path->getPosixPath()->getPathExtension()->isEqual("sar"_zk))
        return SXArrangement::createWithContentsOfFile(path);
    const ZKRef<SXMelody> melody = readMelody(path);
    return melody ? makePhrase({melody}) : nullptr;
}

// Files that cannot be read or analysed are left out. If none remains, `makePhrase` answers null.
ZKRef<SXArrangement> OVNewPhraseWithFolder(ZKFilePath* folder) {
    const ZKPoolScope pool;
    Melodies melodies;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(folder->getDirectoryContent()))
        if (ZKSoundFile::isReadableFile(path))
            if (const ZKRef<SXMelody> melody = readMelody(path))
                melodies.push_back(melody);
    return makePhrase(melodies);
}
