#include "Common/Application/Export/SXAudioExport.h"

#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "Platform/OpenFiles.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientDevice.h"
#include "ZKAudio/SoundFiles/ZKSoundFileClient.h"
#include "ZKAudio/SoundFiles/ZKSoundFileSpotting.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Files/ZKSameFile.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <utility>

namespace {

// The device plays nothing while the phrase is rendered without it. A connection to a host may stay.
class PausedDevice {
public:
    explicit PausedDevice(ZKAudioDevice* device)
        : _device(device), _client(ZKCast<ZKAudioClientDevice>(device)),
          _isSuspended(_client && _client->suspendProcessing()), _wasOpen(device->isOpen()),
          _wasRunning(device->isRunning()) {
        if (_isSuspended)
            return;
        if (_wasRunning)
            _device->stop();
        if (_wasOpen)
            _device->close();
    }
    ~PausedDevice() {
        if (_isSuspended) {
            _client->resumeProcessing();
            return;
        }
        if (_wasOpen)
            _device->open();
        if (_wasRunning && _device->isOpen())
            _device->run();
    }
    PausedDevice(const PausedDevice&) = delete;

    ZKAudioDevice* get() const { return _device; }

private:
    ZKRef<ZKAudioDevice> _device;
    ZKAudioClientDevice* _client; ///< the same, if it is one
    bool _isSuspended;
    bool _wasOpen;
    bool _wasRunning;
};

/// The sounds that songs play, while one is rendered. What can't be read of them is silence, as when their disk has
/// gone.
class PlayedSounds {
public:
    PlayedSounds() {
        for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(SXSourceWavePool::getSharedPool()->getSourceWaves()))
            if (ZKSoundFile* file = sourceWave->getSoundFile(); file && sourceWave->getWaveSegments()->getCount() > 0) {
                ZKSoundFileClient* client = file->addClient();
                _sounds.push_back({sourceWave, file, client, client->getDropoutCount()});
            }
    }
    ~PlayedSounds() {
        for (const Sound& sound : _sounds)
            sound.file->removeClient(sound.client);
    }
    PlayedSounds(const PlayedSounds&) = delete;

    /// Null where all were read.
    ZKString* getFailure() const {
        const auto sound = std::ranges::find_if(_sounds, [](const Sound& each) {
            return each.client->getDropoutCount() != each.dropoutCount && !SXIsOnlyDamaged(each.file) &&
                   !SXIsCutBehindNotes(each.sourceWave);
        });
        if (sound == _sounds.end())
            return nullptr;
        return ZKString::createWithFormatString(ZKLocalizedString("Sound file %@ cannot be read.", "Arrangement"),
                                                sound->file->getFilePathOfChannel(0)->getLastPathComponent());
    }

private:
    struct Sound {
        ZKRef<SXSourceWave> sourceWave;
        ZKRef<ZKSoundFile> file;
        ZKRef<ZKSoundFileClient> client;
        int32_t dropoutCount;
    };
    std::vector<Sound> _sounds;
};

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

private:
    static constexpr double longestPause = 0.5; // between two echoes

    bool hasSettled(double songTime, float level) {
        constexpr float softer = 0.8F;
        _loudest = std::max(_loudest, level);
        if (songTime - _lastCompared < longestPause)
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

} // namespace

SXAudioExport::SXAudioExport(SXArrangement* arrangement, const SXAudioExportRequest& request, bool isRealtime,
                             Progress progress)
    : _arrangement(arrangement), _request(request), _isRealtime(isRealtime), _progress(std::move(progress)),
      _mixer(arrangement->getAudioMixer()), _transport(ZKAudioTimeManager::getDefaultTimeManager()),
      _start(request.start), _end(request.end) {}

SXAudioExport::~SXAudioExport() = default;

// -- From the beginning to the end

bool SXAudioExport::run() {
    const ZKRef<ZKAudioDevice> device = _mixer->getDevice();
    ZKAssertNamed(device, "prevDevice");

    const ZKUndoPause pause(_arrangement->getUndoManager());
    const double position = _arrangement->getArrCurrentPos();
    const int32_t cycleMode = _transport->getCycleMode();
    const int32_t clientMode = _transport->getClientMode();
    ZKAudioMixerTrack* click = _arrangement->getTimeTrack()->getMixerTrack();
    const bool wasClickMuted = click->isMuted();
    const bool wasIdle = _transport->isIdle();
    const ZKScopeExit putBack([&] {
        if (ZKString* failure = _mixer->getRecordingFailure())
            _failure = failure;
        SXPlaySettings::get().isExporting = false;
        if (wasIdle)
            _transport->setBusy(false);
        _transport->setClientMode(clientMode);
        _transport->setCycleMode(cycleMode); // which the arrangement only follows when nothing is exported
        _mixer->setRecordingFrameLimit(-1);
        _mixer->setRecordingMode(ZKAudioMixer::NoRecording);
        _mixer->setRecordingFileMode(0);
        _mixer->setRecordingFileFormat(ZKSoundFileNoFormat); // takes have the one of the preferences
        _mixer->setRecordingSampleFormat(ZKAudioNoSampleFormat);
        click->setIsMuted(wasClickMuted);
        select(ZKNew<ZKList>());
        for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(_request.mixerTracks))
            track->setRecordingFilePath(nullptr);
        _arrangement->_setArrCurrentPos(position);
    });

    SXPlaySettings::get().isExporting = true;
    if (wasIdle)
        _transport->setBusy(true); // control surfaces are heard meanwhile, and would stop the song
    _mixer->setRecordingFailure(nullptr);
    _transport->setCycleMode(0);
    click->setIsMuted(true);
    _mixer->setRecordingFileFormat(_request.fileFormat);
    _mixer->setRecordingSampleFormat(_request.sampleFormat);
    _mixer->setRecordingFileMode(_request.layout);
    return _isRealtime ? render() : renderWithoutDevice(device);
}

bool SXAudioExport::renderWithoutDevice(ZKAudioDevice* device) {
    _transport->setClientMode(ZKAudioTimeManager::Exporting);
    const ZKRef<ZKAudioDevice> transportDevice = _transport->getDevice();
    const PausedDevice pausedDevice(device);
    ZKSoundFile::setSynchronousCacheRefill(true);
    _nullDevice = ZKNew<ZKAudioNullDevice>();
    _nullDevice->setSampleRate(_request.sampleRate);
    _request.sampleRate = _nullDevice->getSampleRate();
    const ZKScopeExit giveDeviceBack([&] {
        _nullDevice->stop();
        _nullDevice->close();
        _mixer->setDevice(pausedDevice.get());
        _transport->setDevice(transportDevice);
        _nullDevice = nullptr;
        ZKSoundFile::setSynchronousCacheRefill(false);
    });
    _nullDevice->open();
    _mixer->setDevice(_nullDevice);
    _transport->setDevice(_nullDevice);
    return render();
}

bool SXAudioExport::render() {
    ZKList* tracks = _request.mixerTracks;
    if (_request.isMixdown) {
        _mixer->setRecordingFilePath(_request.path);
        select(tracks);
        return (renderPass(nullptr) && finishMixdown()) || _isCancelled;
    }
    if (!_request.parts.empty())
        return renderParts();
    const ZKRef<ZKList> paths = tracks->getCount() == 1
                                    ? ZKList::createWithObjects(_request.path)
                                    : createTrackFilePaths(tracks, _request.path, _request.fileFormat);
    for (int32_t index = 0; index < tracks->getCount(); ++index)
        tracks->getObjectAtIndex<ZKAudioMixerTrack>(index)->setRecordingFilePath(
            paths->getObjectAtIndex<ZKFilePath>(index));
    if (_request.usesOwnRanges)
        return renderTracksOneByOne();
    return renderTracks(tracks);
}

bool SXAudioExport::renderTracks(ZKList* mixerTracks) {
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixerTracks))
        if (SXTrack* played = getTrack(track);
            _request.writesAnalyses && _end > _start && SXRenderedAnalysis::isPossible(played))
            _analyses.emplace_back(played, _start, _end);
    select(mixerTracks);
    const bool isPlayed = renderPass(mixerTracks);
    bool areAllWritten = true;
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixerTracks))
        areAllWritten = takeFile(track, isPlayed) && areAllWritten;
    return areAllWritten || _isCancelled;
}

bool SXAudioExport::renderTracksOneByOne() {
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(_request.mixerTracks)) {
        if (_isCancelled)
            return true;
        useRangeOf(track);
        if (!renderAlone(track))
            return false;
    }
    return true;
}

bool SXAudioExport::renderParts() {
    auto* track = _request.mixerTracks->getFirstObject<ZKAudioMixerTrack>();
    bool areAllWritten = true;
    for (const SXAudioExportPart& part : _request.parts) {
        track->setRecordingFilePath(part.path);
        _start = part.start;
        _end = part.end;
        _spottedChannelCount = 0; // one behind the other in the same track
        areAllWritten = renderAlone(track) && areAllWritten;
        if (_isCancelled || (!areAllWritten && _request.needsAllParts))
            break;
        ++_donePartCount;
    }
    return areAllWritten;
}

bool SXAudioExport::renderAlone(ZKAudioMixerTrack* track) {
    track->resetEffects(); // or the echo of one file would begin the next
    const ZKRef<ZKList> single = ZKList::createWithObjects(track);
    return renderTracks(single);
}

void SXAudioExport::useRangeOf(ZKAudioMixerTrack* mixerTrack) {
    SXTrack* track = getTrack(mixerTrack);
    if (!track || !track->getMelody())
        return;
    _start = track->getMelody()->getFirstNoteStartTime();
    _end = track->getMelody()->getLastNoteEndTime();
}

SXTrack* SXAudioExport::getTrack(ZKAudioMixerTrack* mixerTrack) const {
    return _arrangement->getTrackForMixerTrack(mixerTrack);
}

void SXAudioExport::select(ZKList* mixerTracks) {
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(_mixer->getTracks()))
        track->setIsSelectedForExport(mixerTracks->containsObject(track));
}

// -- One pass

bool SXAudioExport::renderPass(ZKList* recordedTracks) {
    const double tempo = _arrangement->getArrPlayTempo();
    const double lastTime = _request.ringsOut ? _end + longestRinging * tempo : _end;
    if (!(lastTime > _start)) {
        _failure = ZKLocalizedString("The chosen time range is empty.", "Export");
        return false;
    }
    const double frames = (lastTime - _start) / tempo * _request.sampleRate;
    if (!(frames < std::numeric_limits<int32_t>::max()))
        return false;
    const PlayedSounds sounds;
    const ZKRef<ZKAudioTimeStamp> startStamp = ZKAudioTimeStamp::createWithSongTime(_start);
    _transport->setPlayRange(startStamp, ZKAudioTimeStamp::createWithSongTime(lastTime));
    _mixer->setRecordingFrameLimit(std::max(ZKTruncate<int32_t>(frames), 0));
    _arrangement->resetProcessors();
    if (_nullDevice)
        _nullDevice->run(); // until all is written: effects take their time to start
    _mixer->resetPeakLevels();
    _mixer->setRecordingMode(recordedTracks ? ZKAudioMixer::TrackRecording : ZKAudioMixer::MixdownRecording);
    _arrangement->syncPlaySegments(startStamp); // of the tracks that are heard now
    _mixer->startRecording();
    _mixdown = _mixer->getRecordingSoundFile();
    bool isWhole = false;
    const ZKScopeExit end([&] {
        if (!isWhole)
            for (ZKSoundFile* file : getWrittenFiles(recordedTracks))
                file->keepFormerFile();
        _transport->stopPlaying();
        _mixer->stopRecording();
        _mixer->setRecordingMode(ZKAudioMixer::NoRecording);
        _arrangement->syncPlaySegments(nullptr);
    });
    _transport->updateSyncMode();
    const size_t fileCount = recordedTracks ? static_cast<size_t>(recordedTracks->getCount()) : 1;
    const bool isAtEnd = getWrittenFiles(recordedTracks).size() == fileCount && playToTheEnd();
    // In real time a sound may also come too late, which the device tells.
    ZKString* failure = _nullDevice ? sounds.getFailure() : nullptr;
    if (ZKAudioProcessor* processor = findFailedProcessor())
        failure =
            ZKString::createWithFormatString(ZKLocalizedString("%@ has failed.", "AudioMixer"), processor->getName());
    if (failure)
        _failure = failure;
    const bool isPlayed = isAtEnd && !failure;
    isWhole = isPlayed && !_isCancelled;
    return isPlayed;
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
std::vector<ZKSoundFile*> SXAudioExport::getWrittenFiles(ZKList* recordedTracks) const {
    std::vector<ZKSoundFile*> files;
    if (!recordedTracks && _mixdown)
        files.push_back(_mixdown);
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(recordedTracks))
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
        if (const std::optional<double> time = getSongTime(); time && _request.ringsOut && ringing.isOver(*time, level))
            break;
    }
    return !_transport->isUnderrun();
}

/// From a microphone, or from an instrument beside the computer that the song plays.
bool SXAudioExport::hasInput() const {
    const ZKRef<ZKList> tracks = _mixer->getTracks();
    return _mixer->isPlayingThrough() && std::ranges::any_of(ZKEach<ZKAudioMixerTrack>(tracks), [](auto* track) {
               return track->isRecording() && track->isAudible();
           });
}

std::optional<double> SXAudioExport::getSongTime() const {
    const ZKAudioTimeStamp* now = _transport->getTimeStamp();
    return now && now->isSongTimeValid() ? std::optional(now->getSongTime()) : std::nullopt;
}

float SXAudioExport::getDone() const {
    const double now = getSongTime().value_or(_start);
    const double done = _end > _start ? std::clamp((now - _start) / (_end - _start), 0.0, 1.0) : 0;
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

// -- Files

namespace {

// The analysis beside a file that was replaced is that of the former sound, which may have been as long.
void removeFormerAnalysis(ZKSoundFile* file) {
    if (file->hasKeptFormerFile())
        return;
    ZKFilePath* analysis = SXSourceWavePool::getSharedPool()->getSXDFilePath(file->getFilePathOfChannel(0));
    if (analysis && analysis->isFile())
        analysis->deleteFile();
}

} // namespace

bool SXAudioExport::isPlayedBySong(ZKFilePath* path) {
    for (SXSourceWave* sourceWave : ZKEach<SXSourceWave>(SXSourceWavePool::getSharedPool()->getSourceWaves())) {
        ZKSoundFile* file = sourceWave->getSoundFile();
        if (!file || sourceWave->getWaveSegments()->getCount() == 0)
            continue;
        for (const int32_t side : {0, 1})
            if (ZKFilePath* played = file->getFilePathOfChannel(side); played && ZKIsSameFile(path, played))
                return true;
    }
    return platform::isOpenElsewhere(path->getPosixPath()->getUTF8String()); // by the song of somebody else
}

bool SXAudioExport::isWhole(ZKSoundFile* file) {
    if (ZKString* failure = file->getRecordingFailure())
        _failure = failure;
    return !file->getRecordingFailure() && !file->hasKeptFormerFile();
}

// Of a file for each side, the names tell which.
bool SXAudioExport::finishMixdown() {
    removeFormerAnalysis(_mixdown);
    if (!isWhole(_mixdown))
        return false;
    const ZKRef<ZKSoundFile> file = ZKSoundFile::soundFileWithPath(_mixdown->getFilePathOfChannel(0));
    if (!file || file->getSampleCount() == 0)
        return false;
    spot(file);
    return true;
}

void SXAudioExport::spot(ZKSoundFile* file) {
    if (!_request.spotsFiles || _isCancelled)
        return;
    const int16_t fileCount = file->isSplitStereo() ? 2 : 1;
    for (int16_t side = 0; side < fileCount; ++side)
        ZKSoundFileSpotRegionInHostEditor(file, side, _spottedChannelCount);
    _spottedChannelCount += fileCount;
}

// Also after a failure: the song would take what is left for a recording.
bool SXAudioExport::takeFile(ZKAudioMixerTrack* mixerTrack, bool isPlayed) {
    const ZKRef<ZKSoundFile> file = mixerTrack->takeRecordedSoundFile();
    bool isWritten = isPlayed && file && isWhole(file);
    if (file)
        removeFormerAnalysis(file);
    const auto analysis = std::ranges::find(_analyses, getTrack(mixerTrack), &SXRenderedAnalysis::getTrack);
    if (analysis != _analyses.end()) {
        if (ZKString* failure = isWritten && !_isCancelled ? analysis->write(file->getFilePath()) : nullptr) {
            _failure = failure;
            isWritten = false;
        }
        _analyses.erase(analysis);
    }
    if (isWritten)
        spot(file);
    return isWritten;
}

ZKString* SXAudioExport::findFreeFileName(ZKString* name, ZKString* extension, ZKFilePath* folder, ZKList* takenNames) {
    const auto complete = [extension](ZKString* stem) {
        return extension && extension->getLength() > 0 ? ZKString::createWithFormat("%@.%@", stem, extension) : stem;
    };
    const auto isTaken = [&](ZKString* fileName) {
        ZKFilePath* path = folder->getPathToFileWithName(fileName);
        return takenNames->containsObject(fileName) || (path && (path->isFile() || path->isDirectory()));
    };
    ZKString* fileName = complete(name);
    for (int32_t number = 1; isTaken(fileName); ++number)
        fileName = complete(ZKString::createWithFormat("%@_%i", name, number));
    return fileName;
}

namespace {

/// Without an extension that the title may have.
ZKString* removeSoundExtension(ZKString* name) {
    for (ZKFileType* type : ZKEach<ZKFileType>(ZKSoundFile::getWritableFileTypes()))
        for (ZKString* extension : ZKEach<ZKString>(type->getExtensions()))
            if (name->hasSuffix(ZKString::createWithFormat(".%@", extension)))
                return name->getSubstringToIndex(name->getLength() - extension->getLength() - 1);
    return name;
}

/// What begins with a dot would be hidden.
ZKString* removeDotsInFront(ZKString* name) {
    int32_t dotCount = 0;
    while (dotCount < name->getLength() && name->getCharacterAtIndex(dotCount) == '.')
        ++dotCount;
    return name->getSubstringFromIndex(dotCount);
}

} // namespace

// A track whose title makes no name is called by its place among those of the mixer.
ZKList* SXAudioExport::createTrackFilePaths(ZKList* mixerTracks, ZKFilePath* folder, int32_t fileFormat) {
    ZKList* paths = ZKNew<ZKList>().autorelease();
    const ZKRef<ZKList> names = ZKNew<ZKList>();
    ZKString* extension = ZKSoundFile::getFileTypeForFormat(fileFormat)->getExtension();
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixerTracks)) {
        ZKString* title = ZKFilePath::createFileNameFromString(track->getTitle() ? track->getTitle() : ""_zk);
        ZKString* name = removeDotsInFront(removeSoundExtension(title));
        if (name->getLength() == 0) {
            ZKList* siblings = track->getMixer() ? track->getMixer()->getVisibleTracks() : mixerTracks;
            name = ZKString::createWithFormatString(ZKLocalizedString("Track %d", "Arrangement"),
                                                    siblings->getIndexOfObjectIdenticalTo(track) + 1);
        }
        names->addObject(findFreeFileName(name, extension, folder, names));
        paths->addObject(folder->getPathToFileWithName(names->getLastObject<ZKString>()));
    }
    return paths;
}
