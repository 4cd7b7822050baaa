/*
 * Renders an arrangement into sound files: one mixdown, one file per track or one per part of a
 * track. run() sets up mixer and transport and puts them back at the end, whichever way it ends.
 * Unless the export is in real time, a null device takes the place of the real one meanwhile.
 * render() then chooses the kind of export; separate files go through renderTracks(), which
 * selects the tracks, runs a pass and takes over what was written. Cancelling is not reported as a
 * failure of the pass.
 */
#include "Common/Application/Export/SXAudioExport.h"

#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientDevice.h"
#include "ZKAudio/Midi/ZKMidiDeviceInput.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/ZKFoundation.h"

#include <utility>

namespace {

// The device plays nothing while the phrase is rendered without it. A connection to a host may stay.
class PausedDevice {
public:
    // A client device is first asked to suspend; only if it refuses, or if the device is of
    // another kind, is it stopped and closed. Members are set in the order of their declaration,
    // so _client has to stand before _isSuspended.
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
        // Opening may have failed, and then there is nothing to run.
        if (_wasRunning && _device->isOpen())
            _device->run();
    }
    // A copy would bring the device back a second time.
    PausedDevice(const PausedDevice&) = delete;

    ZKAudioDevice* get() const { return _device; }

private:
    ZKRef<ZKAudioDevice> _device;
    ZKAudioClientDevice* _client; ///< the same, if it is one
    bool _isSuspended;
    bool _wasOpen;
    bool _wasRunning;
};

} // namespace

// _start and _end are copies of the request's range, since exports by part or by the tracks' own
// ranges change them for each file.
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

    if (_transport->isPlaying()) { // a machine may have started it since the user was asked
        _transport->stop();
        _transport->stopPlaying(); // a host would take its time
    }
    if (SXFileBrowserController* tuneDepot = SXFileBrowserController::getExistingController())
        tuneDepot->getPreview().stopPlayer(); // which plays into the mix
    const ZKMidiDevicePause devicePause;      // a fader would be heard in the file
    const ZKUndoPause undoPause(_arrangement->getUndoManager());
    const double position = _arrangement->getArrCurrentPos();
    const int32_t cycleMode = _transport->getCycleMode();
    const int32_t clientMode = _transport->getClientMode();
    ZKAudioMixerTrack* click = _arrangement->getTimeTrack()->getMixerTrack();
    const bool wasClickMuted = click->isMuted();
    const bool wasIdle = _transport->isIdle();
    // Runs on each return below. It is declared after the two pauses and so runs before they end:
    // undo is still paused while the old position is put back.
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
        // An empty list takes the export mark off all tracks of the mixer.
        select(ZKNew<ZKList>());
        for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(_request.mixerTracks))
            track->setRecordingFilePath(nullptr);
        _arrangement->_setArrCurrentPos(position);
        _mixer->setDelegate(nullptr);
    });

    SXPlaySettings::get().isExporting = true;
    _mixer->setDelegate(this);
    if (wasIdle)
        _transport->setBusy(true); // machines are heard meanwhile, and would stop the song
    // Otherwise a failure left from an earlier recording would be reported as one of this export.
    _mixer->setRecordingFailure(nullptr);
    _transport->setCycleMode(0);
    click->setIsMuted(true);
    _mixer->setRecordingFileFormat(_request.fileFormat);
    _mixer->setRecordingSampleFormat(_request.sampleFormat);
    _mixer->setRecordingFileMode(_request.layout);
    if (!_isRealtime)
        return renderWithoutDevice(device);
    _mixer->resetEffects(); // or the file would begin with the echo of what was played just before
    return render();
}

bool SXAudioExport::renderWithoutDevice(ZKAudioDevice* device) {
    _transport->setClientMode(ZKAudioTimeManager::Exporting);
    const ZKRef<ZKAudioDevice> transportDevice = _transport->getDevice();
    // Has to stand before giveDeviceBack. That one is made later and so runs first: mixer and
    // transport get their devices back while this one is still paused, and only then is it woken.
    const PausedDevice pausedDevice(device);
    ZKSoundFile::setSynchronousCacheRefill(true);
    _nullDevice = ZKNew<ZKAudioNullDevice>();
    _nullDevice->setSampleRate(_request.sampleRate);
    // Read back, so that the request has the rate that the device really took.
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
        // Cancelling gives true, like a finished file, so the caller sees false only for a real
        // failure.
        return (renderPass() && finishMixdown()) || _isCancelled;
    }
    if (!_request.parts.empty())
        return renderParts();
    // A single track gets the path of the request as it stands; several get one each, matched by
    // index below.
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
    // The analyses are made before the pass that they belong to. An empty range gets none, and
    // neither does a mixer track without a track in the arrangement.
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixerTracks))
        if (SXTrack* played = getTrack(track);
            _request.writesAnalyses && _end > _start && SXExportedAnalysis::isPossible(played))
            _analyses.emplace_back(played, _start, _end);
    select(mixerTracks);
    _recordedTracks = mixerTracks;
    const bool isPlayed = renderPass();
    bool areAllWritten = true;
    // takeFile() stands first, or && would skip the files that come after a failed one.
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
        // Rendered before the old result is looked at, so one failed part does not keep the next
        // from being tried, unless the request needs all of them.
        areAllWritten = renderAlone(track) && areAllWritten;
        if (_isCancelled || (!areAllWritten && _request.needsAllParts))
            break;
        // Not reached for a part that was cancelled or that ended the loop by its failure.
        ++_donePartCount;
    }
    return areAllWritten;
}

bool SXAudioExport::renderAlone(ZKAudioMixerTrack* track) {
    // Comes before each pass, as the same mixer, and for parts the same track, plays one file
    // after the other.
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
    // May give null, which is why useRangeOf() and renderTracks() check the result.
    return _arrangement->getTrackForMixerTrack(mixerTrack);
}

void SXAudioExport::select(ZKList* mixerTracks) {
    // Goes through all tracks of the mixer and not just the given ones, so none stays selected
    // from the pass before.
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(_mixer->getTracks()))
        track->setIsSelectedForExport(mixerTracks->containsObject(track));
}
