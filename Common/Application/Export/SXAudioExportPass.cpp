// One pass of an export: the song plays from the start to the end, and what it plays is written.

#include "Common/Application/Export/SXAudioExport.h"

#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXReplacedSound.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"
#include "ZKAudio/SoundFiles/ZKSoundFileLength.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Files/ZKFileVersion.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <utility>

namespace {

/// The sounds that songs play, while one is rendered. What can't be read of them is silence, as when their disk has
/// gone.
class PlayedSounds {
public:
    explicit PlayedSounds(const SXArrangement* arrangement) {
        for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(SXSourceWavePool::getSharedPool()->getSourceWaves()))
            if (ZKSoundFile* file = sourceWave->getSoundFile(); file && sourceWave->getWaveSegments()->getCount() > 0) {
                ZKSoundFileClient* client = file->addClient();
                const bool doesAnswer = sourceWave->canLookAtSoundFile(
                    isHeard(sourceWave, arrangement) ? platform::longestAwakening : platform::shortWait);
                _sounds.push_back({sourceWave, file, client, client->getDropoutCount(),
                                   doesAnswer ? std::optional(getVersions(file)) : std::nullopt});
            }
    }
    ~PlayedSounds() {
        for (const Sound& sound : _sounds)
            sound.file->removeClient(sound.client);
    }
    PlayedSounds(const PlayedSounds&) = delete;

    /// Null where nobody has written over one that is heard. Its beginning would be that of another sound than its end;
    /// what was put in its place is not heard yet.
    ZKString* describeChange(const SXArrangement* arrangement) const {
        const auto sound = std::ranges::find_if(_sounds, [arrangement](const Sound& each) {
            return each.versions && isHeard(each.sourceWave, arrangement) && getVersions(each.file) != *each.versions &&
                   !each.file->isReplaced() && each.sourceWave->hasOtherSoundFile();
        });
        return describe(sound, "Sound file %@ has changed meanwhile. Please export again.");
    }

    /// Null where all were read.
    ZKString* getFailure() const {
        const auto sound = std::ranges::find_if(_sounds, [](const Sound& each) {
            return each.client->getDropoutCount() != each.dropoutCount && !SXIsOnlyDamaged(each.file) &&
                   !SXIsCutBehindNotes(each.sourceWave);
        });
        ZKFilePath* path = sound != _sounds.end() ? sound->file->getFilePathOfChannel(0) : nullptr;
        ZKString* problem = path ? SXSourceWavePool::getSharedPool()->getReadingProblem(path) : nullptr;
        return problem ? ZKString::createWithFormatString(
                             ZKLocalizedString("Sound file %@ cannot be read: %@.", "SourceWave"),
                             path->getLastPathComponent(), problem)
                       : describe(sound, "Sound file %@ cannot be read.");
    }

private:
    using Versions = std::array<std::optional<platform::FileVersion>, 2>; ///< a stereo sound may be two files

    struct Sound {
        ZKRef<SXSourceWave> sourceWave;
        ZKRef<ZKSoundFile> file;
        ZKRef<ZKSoundFileClient> client;
        int32_t dropoutCount;
        std::optional<Versions> versions; ///< none of another song's on a lost disk, say
    };

    static bool isHeard(SXSourceWave* sound, const SXArrangement* arrangement) {
        return std::ranges::any_of(ZKEach<SXTrack>(arrangement->getTracks()), [sound](SXTrack* track) {
            return track->hasMixerTrack() && track->getMixerTrack()->isAudible() && track->getMelody() &&
                   track->getMelody()->getSourceWaves()->containsObjectIdenticalTo(sound);
        });
    }
    static Versions getVersions(ZKSoundFile* file) {
        return {ZKGetFileVersion(file->getFilePathOfChannel(0)), ZKGetFileVersion(file->getFilePathOfChannel(1))};
    }
    ZKString* describe(std::vector<Sound>::const_iterator sound, const char* problem) const {
        if (sound == _sounds.end())
            return nullptr;
        return ZKString::createWithFormatString(ZKLocalizedString(problem, "Arrangement"),
                                                sound->file->getFilePathOfChannel(0)->getLastPathComponent());
    }

    std::vector<Sound> _sounds;
};

/// Not that of the device's time stamp, which is being written: it may still tell where the last export has ended.
double getSongTime() { return SXSongTransport::get()->getPlayingSongTime(); }

constexpr double longestRinging = 30; // seconds: some effects never end

/// Follows the song beyond its last note, until nothing more is heard. With an input in the mix it never gets silent:
/// then it is followed until it gets no softer.
class Ringing {
public:
    Ringing(double end, bool hasInput) : _end(end), _hasInput(hasInput) {}

    bool isOver(double songTime, float level) {
        constexpr float silence = 1.0F / (1 << 16); // half a step of 16 bits
        if (songTime < _end)
            return false;
        if (level > silence)
            _lastHeard = songTime;
        return songTime - _lastHeard > longestPause || (_hasInput && hasSettled(songTime, level));
    }

    /// Of what is worth keeping.
    double getEnd() const { return _lastHeard + rest; }

private:
    static constexpr double longestPause = 4; // between two echoes: a bar of 4/4 at 60 quarter notes a minute
    static constexpr double rest = 0.5;

    bool hasSettled(double songTime, float level) {
        constexpr float softer = 0.8F;
        _loudest = std::max(_loudest, level);
        if (songTime - _lastCompared < rest)
            return false;
        _lastCompared = songTime;
        const float loudest = std::exchange(_loudest, 0.0F);
        return loudest > softer * std::exchange(_loudestBefore, loudest);
    }

    const double _end;
    const bool _hasInput;
    double _lastHeard = _end; // so that an echo may come after a rest
    double _lastCompared = _end;
    float _loudest = 0;
    float _loudestBefore = std::numeric_limits<float>::infinity();
};

/// Asked again at the end: somebody may have opened a song since the user chose the name.
bool replacesPlayedSound(ZKSoundFile* file) {
    return SXIsPlayedBySong(file->getFilePathOfChannel(0)) || SXIsPlayedBySong(file->getFilePathOfChannel(1));
}

} // namespace

bool SXAudioExport::renderPass() {
    const double lastTime = _request.ringsOut ? _end + longestRinging * _arrangement->getArrPlayTempo() : _end;
    if (ZKString* problem = findRangeProblem(lastTime)) {
        _failure = problem;
        return false;
    }
    const PlayedSounds sounds(_arrangement);
    const ZKRef<ZKAudioTimeStamp> startStamp = ZKAudioTimeStamp::createWithSongTime(_start);
    _transport->setPlayRange(startStamp, ZKAudioTimeStamp::createWithSongTime(lastTime));
    _mixer->setRecordingFrameLimit(std::max(ZKTruncate(countFrames(lastTime)), 0));
    _arrangement->resetProcessors();
    if (_nullDevice)
        _nullDevice->run(); // until all is written: effects take their time to start
    _mixer->resetPeakLevels();
    _mixer->setRecordingMode(_recordedTracks ? ZKAudioMixer::TrackRecording : ZKAudioMixer::MixdownRecording);
    _arrangement->syncPlaySegments(startStamp); // of the tracks that are heard now
    _mixer->startRecording();
    _mixdown = _mixer->getRecordingSoundFile();
    bool isWhole = false;
    const ZKScopeExit end([&] {
        decideOnFormerFiles(isWhole);
        _transport->stopPlaying();
        _mixer->stopRecording();
        _mixer->setRecordingMode(ZKAudioMixer::NoRecording);
        _arrangement->syncPlaySegments(nullptr);
    });
    _transport->updateSyncMode();
    const size_t fileCount = _recordedTracks ? static_cast<size_t>(_recordedTracks->getCount()) : 1;
    const bool isAtEnd = getWrittenFiles().size() == fileCount && playToTheEnd();
    ZKString* failure = sounds.describeChange(_arrangement);
    if (!failure && _nullDevice) // in real time a sound may also come too late, which the device tells
        failure = sounds.getFailure();
    if (ZKAudioProcessor* processor = findFailedProcessor())
        failure =
            ZKString::createWithFormatString(ZKLocalizedString("%@ has failed.", "AudioMixer"), processor->getName());
    if (failure)
        _failure = failure;
    const bool isPlayed = isAtEnd && !failure;
    isWhole = isPlayed && !_isCancelled;
    return isPlayed;
}

/// Told before gigabytes are written.
ZKString* SXAudioExport::findRangeProblem(double lastTime) const {
    if (!(lastTime > _start))
        return ZKLocalizedString("The chosen time range is empty.", "Export");
    const bool hasFileForEachSide = _request.layout == 1;
    const bool isStereo =
        !hasFileForEachSide &&
        (!_recordedTracks || std::ranges::any_of(ZKEach<ZKAudioMixerTrack>(_recordedTracks), [](auto* track) {
            return track->getChannelFormat() == ZKAudioStereo;
        }));
    return ZKSoundFileFindLengthProblem(ZKTruncateToInt64(countFrames(_end)), isStereo ? 2 : 1,
                                        _mixer->getRecordingSampleFormat());
}

double SXAudioExport::countFrames(double end) const {
    constexpr double roundingError = 1e-3; // 9.2 - 2 is a hair below 7.2
    return (end - _start) / _arrangement->getArrPlayTempo() * _request.sampleRate + roundingError;
}

/// What was there before stays unless the new file is whole, and wherever a song plays it.
void SXAudioExport::decideOnFormerFiles(bool isWhole) {
    for (ZKSoundFile* file : getWrittenFiles()) {
        if (!isWhole)
            file->keepFormerFile();
        if (!replacesPlayedSound(file))
            continue;
        file->discard();
        _failure = ZKString::createWithFormatString(
            ZKLocalizedString("%@ cannot be replaced, as a song that was opened meanwhile plays its sound. Please "
                              "choose another name.",
                              "Export"),
            file->getFilePathOfChannel(0)->getLastPathComponent());
    }
}

/// Of all that is heard in what is written.
ZKAudioProcessor* SXAudioExport::findFailedProcessor() const {
    const ZKRef<ZKList> tracks = _mixer->getTracks();
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(tracks))
        if (ZKAudioProcessor* processor = track->findFailedProcessor(); processor && track->isAudible())
            return processor;
    const auto isHeard = [&](int32_t aux) {
        return std::ranges::any_of(ZKEach<ZKAudioMixerTrack>(tracks), [aux](ZKAudioMixerTrack* track) {
            return track->isAudible() && track->isSendingToAuxAtIndex(aux);
        });
    };
    for (int32_t index = 0; _request.isMixdown && index < _mixer->getNumberOfAuxs(); ++index)
        if (ZKAudioProcessor* processor = _mixer->getAuxAtIndex(index)->getProcessor();
            processor && processor->hasFailed() && isHeard(index))
            return processor;
    return nullptr;
}

/// Those that are open.
std::vector<ZKSoundFile*> SXAudioExport::getWrittenFiles() const {
    std::vector<ZKSoundFile*> files;
    if (!_recordedTracks && _mixdown)
        files.push_back(_mixdown);
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(_recordedTracks))
        if (ZKSoundFile* file = track->getRecordingSoundFile())
            files.push_back(file);
    return files;
}

// In real time the device plays, and may end by itself.
bool SXAudioExport::playToTheEnd() {
    constexpr platform::Milliseconds pollInterval(10);
    Ringing ringing(_end, !_nullDevice && hasInput());
    while (_transport->isPlaying() && !_transport->isStopNeeded()) {
        const ZKPoolScope pool;
        if (_nullDevice) {
            _nullDevice->renderNextBuffer();
            _arrangement->syncPlaySegments(_transport->getTimeStamp());
        } else {
            if (!_mixer->getDevice()->isRunning())
                return false;
            platform::sleepFor(pollInterval);
        }
        if ((_mixdown && !isWhole(_mixdown)) || findFailedProcessor())
            return false; // the disk is full, or an effect has failed: nobody should wait for the song's end
        const float level = takePeaks();
        if (!_progress(getDone())) {
            _isCancelled = true;
            return true;
        }
        if (_request.ringsOut && ringing.isOver(getSongTime(), level))
            break;
    }
    if (_request.ringsOut)
        for (ZKSoundFile* file : getWrittenFiles())
            file->setWrittenSampleLimit(ZKTruncate(countFrames(ringing.getEnd())));
    return !_transport->isUnderrun();
}

/// From a microphone, or from an instrument beside the computer that the song plays.
bool SXAudioExport::hasInput() const {
    const ZKRef<ZKList> tracks = _mixer->getTracks();
    return _mixer->isPlayingThrough() && std::ranges::any_of(ZKEach<ZKAudioMixerTrack>(tracks), [](auto* track) {
               return track->isRecording() && track->isAudible();
           });
}

float SXAudioExport::getDone() const {
    const double done = _end > _start ? std::clamp((getSongTime() - _start) / (_end - _start), 0.0, 1.0) : 0;
    const size_t partCount = std::max<size_t>(_request.parts.size(), 1);
    return static_cast<float>((static_cast<double>(_donePartCount) + done) / static_cast<double>(partCount));
}

float SXAudioExport::takePeaks() {
    float mainPeak = 0;
    for (int32_t side = 0; side < _mixer->getMainOutChannelCount(); ++side)
        mainPeak = std::max(mainPeak, _mixer->takePeakLevelOfOutputChannel(_mixer->getMainOutChannel() + side));
    _peaks.mainOutput = std::max(_peaks.mainOutput, mainPeak);
    float trackPeak = 0;
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(_request.mixerTracks)) {
        const float peak = track->takeRecordedPeakLevel(); // its meter may show the input, or nothing
        trackPeak = std::max(trackPeak, peak);
        if (peak > 1)
            _peaks.add({track, peak});
    }
    return _request.isMixdown ? mainPeak : trackPeak;
}

void SXAudioExportPeaks::add(const LoudTrack& loud) {
    const auto known = std::ranges::find(loudTracks, loud.track, &LoudTrack::track);
    if (known == loudTracks.end())
        loudTracks.push_back(loud);
    else
        known->peak = std::max(known->peak, loud.peak);
}

void SXAudioExportPeaks::add(const SXAudioExportPeaks& others) {
    mainOutput = std::max(mainOutput, others.mainOutput);
    for (const LoudTrack& loud : others.loudTracks)
        add(loud);
}
