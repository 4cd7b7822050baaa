#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/SoundFiles/ZKRecordingProblem.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKAudio/SoundFiles/ZKTakeInfo.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

// What the mixer track has recorded becomes notes of the melody.

namespace {

/// What the musician is told of a take that did not come into the song as he has played it.
struct TakeProblem {
    const char* message;       ///< with a place for its name, and one for where it is
    const char* sharedMessage; ///< for several takes, with a place for their names
    bool tellsFolder = false;  ///< as the file is not there
};

/// The take is whole, but on a disk that has gone, or in a folder that has another name now.
constexpr TakeProblem takeIsAway = {
    "The recording \"%@\" is not in the song, as it cannot be read where it was recorded. Its disk may be missing, or "
    "its folder renamed. You can import it once it is found:\n\n%@",
    "These recordings are not in the song, as they cannot be read where they were recorded. Their disk may be missing, "
    "or their folder renamed. You can import them once they are found: %@"};

constexpr TakeProblem takeIsLost = {
    "The recording \"%@\" is lost. Another program has deleted it while it was recorded, and it could not be written "
    "again. The disk may be full:\n\n%@",
    "These recordings are lost. Another program has deleted them while they were recorded, and they could not be "
    "written again. The disk may be full: %@",
    true};

constexpr TakeProblem takeIsReplaced = {
    "The recording \"%@\" is not in the song, as another one has this name now. Another program may have moved yours, "
    "or given it another name. You can import it once it is found. It was recorded in:\n\n%@",
    "These recordings are not in the song, as others have their names now. Another program may have moved yours, or "
    "given them other names. You can import them once they are found: %@",
    true};

constexpr TakeProblem songWentBack = {
    "The song went back while \"%@\" was recorded, as the machine that leads it was behind. Its MIDI clock may have "
    "been missing for a moment. What you played until the song was there again has no room in it. You can import the "
    "whole recording:\n\n%@",
    "The song went back while it was recorded, as the machine that leads it was behind. Its MIDI clock may have been "
    "missing for a moment. What you played until the song was there again has no room in it. You can import the whole "
    "recordings: %@"};

void tell(const TakeProblem& problem, ZKFilePath* path) {
    ZKString* name = path->getLastPathComponent();
    ZKString* folder = path->getDirectory()->getPosixPath();
    ZKString* message = ZKString::createWithFormatString(ZKLocalizedString(problem.message, "Arrangement"), name,
                                                         problem.tellsFolder ? folder : path->getPosixPath());
    ZKRecordingProblem{message, ZKLocalizedString(problem.sharedMessage, "Arrangement"), name, folder}.post(path);
}

/// The part of a recording that is used.
struct Part {
    double start;
    double end;
};

// What was recorded before and after the punch range is not wanted.
void cutToPunchRange(Part& part, const SXTakeTimes& times, const ZKAudioMixer* mixer) {
    if (const ZKAudioTimeStamp* end = mixer->getPunchOutTimeStamp())
        part.end = std::min(part.end, times.getSourceTime(end->getSongTime()));
    if (const ZKAudioTimeStamp* start = mixer->getPunchInTimeStamp())
        part.start = std::max(times.getSourceTime(start->getSongTime()), 0.0);
}

// The song begins with the transport, not with what the card has heard just before.
void cutLeadIn(SXMelodyNote* firstNote, double leadIn, int32_t gridQuanta) {
    const double unwanted = leadIn - firstNote->getStartInSourceWave();
    if (unwanted > 0)
        firstNote->getMelody()->moveSegmentStart(firstNote, unwanted, gridQuanta);
}

/// Without clocks the song plays on, and once they come again it goes back to the machine that leads it. What is played
/// until it is there again has no room in it.
bool hasSongGoneBack(const ZKList* beats, const Part& part) {
    constexpr double shortestLoss = 0.2;
    constexpr double leastStep = 0.34; // in quarter notes: a song that follows a clock wavers, most at a fermata
    const ZKAudioTimeStamp* farthest = nullptr;
    double step = 0;
    for (const ZKAudioTimeStamp* beat : ZKEach<ZKAudioTimeStamp>(beats)) {
        if (!farthest || beat->getBeat() > farthest->getBeat()) {
            farthest = beat;
            step = 0;
        }
        step = std::max(step, farthest->getBeat() - beat->getBeat());
        const double lossStart = std::max(farthest->getSystemTime(), part.start);
        const double lossEnd = std::min(beat->getSystemTime(), part.end);
        if (step > leastStep && lossEnd - lossStart > shortestLoss)
            return true;
    }
    return false;
}

/// Null when there are no notes, of which the user is told when the file can't be read.
ZKRef<ZKList> insertTake(SXMelody* melody, const SXMelody::SoundFileInsertion& take) {
    try {
        ZKList* notes = melody->insertSoundFile(take);
        if (notes || !SXSourceWavePool::getSharedPool()->getReadingProblem(take.path))
            return notes;
    } catch (ZKException* exception) {
        if (!SXIsUnreadableSound(exception))
            throw;
    }
    tell(takeIsAway, take.path);
    return nullptr;
}

} // namespace

void SXTrack::insertRecordedFiles(int32_t gridQuanta, bool determinesTempo) {
    if (!_melody)
        createMelody();
    while (ZKSoundFile* soundFile = getMixerTrack()->takeRecordedSoundFile())
        insertRecordedFile(soundFile, gridQuanta, determinesTempo);
}

void SXTrack::insertRecordedFile(ZKSoundFile* soundFile, int32_t gridQuanta, bool determinesTempo) {
    const ZKTakeInfo take = ZKTakeInfo::of(soundFile);
    if (!take.start)
        return;
    const std::optional<double> playTime = findPlayTime(take.start);
    if (!playTime) {
        ZKLog("Cannot insert audio file. No recording time stamp available.");
        return;
    }
    if (take.isLost)
        return tell(takeIsLost, take.path);
    if (take.isReplaced)
        return tell(takeIsReplaced, take.path);
    const SXTakeTimes times = findTimesOfRecording(soundFile, *playTime);
    Part part{0, soundFile->getDuration()};
    const ZKAudioMixer* mixer = getMixerTrack()->getMixer();
    const bool isPunched = mixer && mixer->hasPunchRange();
    if (isPunched)
        cutToPunchRange(part, times, mixer);

    const bool isTransferred =
        ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() == ZKAudioTimeManager::BridgeClient;
    SXModelServices::get()->beginProgress(ZKLocalizedString("Detecting", "Arrangement"));
    const ZKScopeExit endOfProgress([] { SXModelServices::get()->endProgress(); });
    SXModelServices::get()->showProgress(
        ZKLocalizedString(isTransferred ? "Detecting Transferred File" : "Detecting Recorded File", "Arrangement"));
    const ZKRef<ZKList> notes = insertTake(_melody, {.path = take.path,
                                                     .playTime = times.getPlayTime(part.start),
                                                     .length = part.end - part.start,
                                                     .sourceStart = part.start,
                                                     .takeTimes = &times,
                                                     .scoreGridQuanta = gridQuanta,
                                                     .detectsAgainstTempoMap = true,
                                                     .adoptsTempo = determinesTempo,
                                                     .isPunched = isPunched});
    auto* firstNote = notes ? notes->getFirstObject<SXMelodyNote>() : nullptr;
    if (!firstNote)
        return;
    // At one speed, all of it comes into the song.
    if (!times.isAtOneSpeed() && hasSongGoneBack(take.beats, part))
        tell(songWentBack, take.path);
    cutLeadIn(firstNote, take.leadIn, gridQuanta);
    if (!SXPlaySettings::get().playsOriginal)
        _melody->takeGlobalPitchOffNotes(notes);
    if (!times.isAsRecorded())
        _melody->updateTempoCompensation();
}

// The original has its own tempo.
SXTakeTimes SXTrack::findTimesOfRecording(const ZKSoundFile* soundFile, double playTime) {
    constexpr double slowest = 0.01; // also in a damaged song
    const ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->getSyncMode() != ZKAudioTimeManager::Synchronous)
        return {{0, playTime}, SXPlaySettings::get().playsOriginal ? 1 : std::max(getPlayTempo(), slowest)};
    if (timeManager->getClientMode() != ZKAudioTimeManager::StandAlone)
        return {{0, playTime}, 1};
    return findTimesOfMachine(soundFile, playTime);
}

// A machine that led the song has decided how fast its beats passed. Where the song has taken its tempo since, that is
// the song's own one.
SXTakeTimes SXTrack::findTimesOfMachine(const ZKSoundFile* soundFile, double playTime) {
    const ZKRef<ZKList> beats = ZKTakeInfo::of(soundFile).beats;
    std::vector<SXTakeTimes::Place> places;
    for (const ZKAudioTimeStamp* beat : ZKEach<ZKAudioTimeStamp>(getTimeTrack() ? beats.get() : nullptr)) {
        const double beatTime = getTimeTrack()->getTimeForQuarterNotes(beat->getBeat());
        if (places.empty() || beatTime > places.back().playTime)
            places.push_back({beat->getSystemTime(), beatTime});
    }
    return places.size() > 1 ? SXTakeTimes(std::move(places)) : SXTakeTimes({0, playTime}, 1);
}

// The song time at which the recording began; a host may have told its beat or the system's time instead.
std::optional<double> SXTrack::findPlayTime(const ZKAudioTimeStamp* recordingTime) {
    if (recordingTime->isSongTimeValid())
        return recordingTime->getSongTime();
    if (recordingTime->isBeatValid() && getTimeTrack())
        return getTimeTrack()->getTimeForQuarterNotes(recordingTime->getBeat());
    const ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    const ZKAudioTimeStamp* last = timeManager->getLastBufferTimeStamp();
    if (!recordingTime->isSystemTimeValid() || !last || !last->isSystemTimeValid() || !last->isSongTimeValid())
        return std::nullopt;
    const ZKAudioTimeStamp* reference = timeManager->getStartReferenceTimeStamp();
    if (!reference || !reference->isSystemTimeValid())
        ZKLog("Recoding system time is not available. Inserting the sound file will ignore latencies.");
    return last->getSongTime() + (recordingTime->getSystemTime() - last->getSystemTime()) * getPlayTempo();
}
