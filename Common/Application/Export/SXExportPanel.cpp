/*
 * Shows the export window for one song and answers whether it was exported. runPanel leads through
 * it: the settings are loaded or proposed, the window is built, and a modal loop runs in which the
 * action table turns clicks into changes of the settings and rebuilds the controls that depend on
 * them. When the chosen tracks change, the panel asks anew what they need, which may demand real
 * time or the sample rate of the device. The song is held only while runPanel runs, and most other
 * methods rely on it.
 */
#include "Common/Application/Export/SXExportPanel.h"

#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(SXExportPanel);

SXExportPanel* SXExportPanel::getSharedPanel() {
    // Made at the first call and then kept: detach gives the reference away, so that nothing here
    // releases the panel.
    static SXExportPanel* const panel = ZKNew<SXExportPanel>().detach();
    return panel;
}

void SXExportPanel::releaseObjects() {
    _trackSwitches = nullptr;
    _controls = nullptr;
    Inherited::releaseObjects();
}

// -- From opening to closing

bool SXExportPanel::runPanel(int32_t kind, SXArrangement* arrangement) {
    if (ZKAudioTimeManager::getDefaultTimeManager()->isPlaying())
        ZKAudioTimeManager::getDefaultTimeManager()->stop();
    // When the user is to choose, _kind keeps its last value, which the panel then starts with.
    _showsKindChooser = kind == UserChooses;
    if (!_showsKindChooser)
        _kind = kind;
    _arrangement = arrangement;
    // Needs the song, so it comes after _arrangement is set. It also runs before the switches are
    // emptied and must not ask them: they may still be those of the last song.
    takeSettings();
    // Forgotten from the last song, so that updateRealtimeState below sees the limit as new and
    // adapts the rate for this one.
    _isSampleRateLimited = false;
    if (!getWindow())
        openWindow();
    _trackSwitches->removeAllObjects();
    rebuild();
    getWindow()->center();
    getWindow()->makeKeyAndOrderFront();
    updateRealtimeState();
    // updateRealtimeState may already have closed the window, when no file format takes the rate
    // of the device. Then no modal loop is started, as nobody could end it, and the answer is
    // false.
    const bool isExported =
        getWindow()->isVisible() && ZKApplication::getApplication()->runModalForWindow(getWindow()) == Exported;
    // Only a song that has an entry of its own keeps its settings here; proposeSettingsOfSoundFile
    // makes that entry. The song is the key, so this must come before it is let go.
    if (const auto own = _settingsOfSongs.find(_arrangement.get()); own != _settingsOfSongs.end())
        own->second = _settings;
    _arrangement = nullptr;
    return isExported;
}

void SXExportPanel::endPanel(Result result) {
    closeWindow(); // which counts as given up
    ZKApplication::getApplication()->stopModal(result);
}

void SXExportPanel::setFileSettings(ZKFilePath* path, int32_t fileFormat, int32_t sampleFormat, double sampleRate) {
    // Without a path, the one from before stays.
    if (path)
        _savePath = path;
    _settings.setMixdown(false);
    _settings.setFileFormat(fileFormat);
    _settings.setSampleFormat(sampleFormat);
    _settings.setSampleRate(sampleRate);
    _settings.setTimeRange(EntireArrangement);
}

// Those of the user, but for a song that is one sound.
void SXExportPanel::takeSettings() {
    // One track with notes and one sound in the whole song: what a sound file looks like that was
    // opened by itself.
    const bool isOneSound =
        _arrangement->getNumberOfTracksWithNotes() == 1 && _arrangement->getSourceWaves()->getCount() == 1;
    const bool isFirstExport = std::exchange(_isFirstExport, false);
    // At the first export an entry under this address can't be meant for this song, and one that
    // has grown beyond a single sound goes back to the user's settings. Otherwise the entry stays
    // and is found below.
    if (isFirstExport || !isOneSound)
        _settingsOfSongs.erase(_arrangement.get());
    if (const auto own = _settingsOfSongs.find(_arrangement.get()); own != _settingsOfSongs.end())
        _settings = own->second;
    else
        _settings.load();
    if (isFirstExport && isOneSound && _kind == Audio)
        proposeSettingsOfSoundFile();
    // Comes last, as the proposal depends on the settings made above: findNeeds asks whether all
    // goes into a mixdown.
    if (_settings.isTimeRangeProposed())
        proposeTimeRange();
}

// A sound that was edited becomes one of the same kind beside it.
void SXExportPanel::proposeSettingsOfSoundFile() {
    ZKSoundFile* file = _arrangement->getSourceWaves()->getObjectAtIndex<SXSourceWave>(0)->getSoundFile();
    // Without a file nothing is proposed and no entry is made, so the song goes on with the
    // settings that were loaded.
    if (!file)
        return;
    ZKFilePath* path = ZKSoundFile::createUniqueFilePath(
        file->getFilePath(), file->getFilePath()->getLastPathComponentWithoutExtension(), ".sono"_zk, 0, true);
    _savePath = path;
    _settings.proposeMixdown(false);
    _settings.proposeFormat(file->getFileType(), file->getSampleFormat(), file->getSampleRate());
    _settings.keepProposingTimeRange();
    // Only marks the song as one with settings of its own. The entry is empty until runPanel
    // copies _settings into it at the end.
    _settingsOfSongs.try_emplace(_arrangement.get());
}

namespace {

/// Whether its beginning was cut away, such as some talk, and the rest was moved up.
bool hasLostItsBeginning(SXTrack* track) {
    constexpr double longestCorrection = 0.2; // seconds by which notes are moved that stay in their place
    SXMelody* melody = track ? track->getMelody() : nullptr;
    const SXWaveSegment* first = melody && melody->getFirstNote() ? melody->getWaveSegmentOfFirstNote() : nullptr;
    // Both must hold. With 5 seconds of talk cut away and the rest moved up, the first segment
    // begins 5 seconds into the sound and the notes lie 5 seconds early: true. Where the rest has
    // stayed in its place, the notes are not early: false.
    return first && first->getTimeOffsetToSourceWave() > longestCorrection &&
           first->getMedianTimeOffset() < -longestCorrection;
}

} // namespace

// At each export, as the song may have grown since the last one.
void SXExportPanel::proposeTimeRange() {
    // The index is searched for, since getReferenceTrack answers null while there is no pop-up,
    // and one left from before may point to a track without notes.
    SXTrack* track = _arrangement->getTrackAtIndex(findReferenceIndex());
    const Range recording = findRangeOfRecording(track);
    constexpr double tolerance = 0.001;
    // Notes from 0.5 to 9 in a recording from 0 to 10 are within it. A note that was moved to end
    // at 11 is not, and the range of the recording would cut it off.
    const bool isWithinRecording = _arrangement->getFirstNoteStartTime() >= recording.start - tolerance &&
                                   _arrangement->getLastNoteEndTime() <= recording.end + tolerance;
    // Asks all visible tracks and not the selected ones, whose switches are not yet made for this
    // song.
    const bool hasEffects = findNeeds(getMixer()->getVisibleTracks()).isRateLimited; // which ring out after the end
    const bool isLikeRecording = isWithinRecording && !hasEffects && !hasLostItsBeginning(track);
    _settings.proposeTimeRange(isLikeRecording ? AsReferenceTrack : EntireArrangement);
}

// -- Actions

const ZKActionTable<SXExportPanel>& SXExportPanel::getActions() {
    using Panel = SXExportPanel;
    // The action carries a position in the list, not the value itself. The menus must therefore
    // show their items in the order of these lists.
    constexpr auto getChosen = [](ZKList* numbers, ZKAction* action) {
        return numbers->getObjectAtIndex<ZKNumber>(action->getIntValue());
    };
    // Makes the action for either choice. The needs are asked again, because which tracks are
    // heard in the export depends on the mixdown.
    constexpr auto setMixdown = [](bool isMixdown) {
        return [isMixdown](Panel& panel) {
            panel._settings.setMixdown(isMixdown);
            panel.rebuild();
            panel.updateRealtimeState();
        };
    };
    // Made once and kept for later calls, so the entries take the panel as an argument and hold
    // none.
    static const ZKActionTable<Panel> actions = {
        {"performOK", &Panel::performOK},
        {"performCancel", &Panel::performCancel},
        {"ZKSelectAll", &Panel::selectAllTracks, ZKAlways},
        {"SXChooseExportTrackAction", &Panel::updateRealtimeState},
        {"SXSelectKindAction", [](Panel& panel, ZKAction* action) { panel.chooseKind(action->getIntValue()); }},
        {"SXSelectTimeRangeAction",
         [](Panel& panel, ZKAction* action) { panel.chooseTimeRange(action->getIntValue()); }},
        {"SXSelectSoundFileFormatAction",
         [=](Panel& panel, ZKAction* action) {
             panel._settings.setFileFormat(getChosen(ZKSoundFile::getFileFormatCodes(), action)->getIntValue());
             // Which sample rates can be chosen depends on the file format, so the controls must
             // be built anew.
             panel.rebuild();
         }},
        {"SXExportPanelSetSampleRate",
         [=](Panel& panel, ZKAction* action) {
             panel._settings.setSampleRate(getChosen(panel._settings.getSampleRates(), action)->getDoubleValue());
         }},
        {"SXExportPanelSetSampleFormat",
         [=](Panel& panel, ZKAction* action) {
             panel._settings.setSampleFormat(getChosen(panel._settings.getSampleFormats(), action)->getIntValue());
         }},
        {"SXExportPanelSetFileLayout",
         [](Panel& panel, ZKAction* action) { panel._settings.setLayout(action->getIntValue()); }},
        {"SXExportSXDsAction",
         [](Panel& panel, ZKAction* action) { panel._settings.setWritesAnalyses(action->getIntValue() != 0); }},
        {"SXExportPanelToggleSpotToProTools",
         [](Panel& panel, ZKAction* action) { panel._settings.setSpotsFiles(action->getIntValue() != 0); }},
        {"SXSelectStereoMixAction", setMixdown(true)},
        {"SXSelectSingleFilesAction", setMixdown(false)},
    };
    return actions;
}

void SXExportPanel::performAction(ZKAction* action) {
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

bool SXExportPanel::validateAction(ZKString* actionName) {
    const std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    // An empty answer means that the table doesn't know the action, which is not the same as
    // disabled: only then is the base class asked.
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

void SXExportPanel::chooseKind(int32_t kind) {
    _kind = kind;
    rebuild();
    updateRealtimeState();
}

void SXExportPanel::chooseTimeRange(int32_t timeRange) {
    _settings.setTimeRange(timeRange);
    rebuild();
}

void SXExportPanel::selectAllTracks() {
    // One switch that is off is enough to turn all on; only when all are on does this turn them
    // off.
    const bool areAllOn =
        std::ranges::all_of(_trackSwitches, [](ZKSwitchButton* one) { return one->getIntValue() != 0; });
    for (ZKSwitchButton* one : _trackSwitches)
        one->setIntValue(!areAllOn);
    // The switches were set from here and not by a click, so the needs of the new selection must
    // be asked for explicitly.
    updateRealtimeState();
}

void SXExportPanel::performOK() {
    // Each control is remembered with its state, so that one that was disabled before stays so
    // afterwards. The references keep the controls alive should the panel be rebuilt during the
    // export.
    std::vector<std::pair<ZKRef<ZKControl>, bool>> states;
    for (ZKControl* control : _controls) {
        states.emplace_back(control, control->getIsEnabled());
        control->setIsEnabled(false);
    }
    // Runs however runExport is left, even by an exception.
    const ZKScopeExit enableAgain([&states] {
        for (const auto& [control, wasEnabled] : states)
            control->setIsEnabled(wasEnabled);
    });
    runExport();
}

void SXExportPanel::performCancel() {
    // During an export this only leaves a mark and the panel stays open; closing it here would
    // take the window away from under the running export.
    if (isExporting())
        _isCancelled = true;
    else
        endPanel(GivenUp);
}

// -- The phrase

ZKAudioMixer* SXExportPanel::getMixer() { return _arrangement ? _arrangement->getAudioMixer() : nullptr; }

// Needs a song, unlike getMixer, which answers null without one.
SXTrack* SXExportPanel::getTrack(ZKAudioMixerTrack* mixerTrack) {
    return _arrangement->getTrackForMixerTrack(mixerTrack);
}

bool SXExportPanel::hasNotes(SXTrack* track) {
    return track && track->getMelody() && track->getMelody()->getFirstNote();
}

ZKList* SXExportPanel::getSelectedTracks() {
    ZKList* tracks = ZKNew<ZKList>().autorelease();
    // The switch and the visible track at the same index belong together, so the switches must be
    // built in the order of the mixer's visible tracks.
    for (int32_t index = 0; index < _trackSwitches->getCount(); ++index)
        if (_trackSwitches[index]->getIntValue() != 0)
            tracks->addObject(getMixer()->getVisibleTrackAtIndex(index));
    return tracks;
}

SXTrack* SXExportPanel::getReferenceTrack() {
    // Null is allowed: findRangeOfRecording takes a missing track like one without notes.
    return _referenceTrackPopUp ? _arrangement->getTrackAtIndex(_referenceTrackPopUp->getIntValue()) : nullptr;
}

// The one that was chosen before, or else the first that has notes.
int32_t SXExportPanel::findReferenceIndex() {
    ZKList* tracks = _arrangement->getTracks();
    const int32_t chosen = _referenceTrackPopUp ? _referenceTrackPopUp->getIntValue() : 0;
    // The pop-up may still hold a choice from a song with more tracks, so the index is checked
    // against this one before it is used.
    if (chosen < tracks->getCount() && hasNotes(tracks->getObjectAtIndex<SXTrack>(chosen)))
        return chosen;
    for (int32_t index = 0; index < tracks->getCount(); ++index)
        if (hasNotes(tracks->getObjectAtIndex<SXTrack>(index)))
            return index;
    // No track has notes. The callers get by with the first one, as its range is then the fixed
    // one.
    return 0;
}

// Where the track's sound file lies in the song, however much of it is left there.
SXExportPanel::Range SXExportPanel::findRangeOfRecording(SXTrack* track) {
    SXWaveSegment* waveSegment = hasNotes(track) ? track->getMelody()->getWaveSegmentOfFirstNote() : nullptr;
    if (!waveSegment)
        return {0, 2};
    // Goes back from the first segment to where the sound would begin. If it plays at 12 and
    // starts 3 seconds into a sound of 20, the range is 9 to 29. The start is negative when more
    // was cut away than there is room before the segment.
    const double start = waveSegment->getPlayStartTime() - waveSegment->getTimeOffsetToSourceWave();
    return {start, start + waveSegment->getSourceWave()->getDuration()};
}

double SXExportPanel::getRangeStart() {
    // Must be kept in step with getRangeEnd, as the two are chosen separately. For a file for each
    // marker or note they answer a fixed 0 and 2, whatever the song holds.
    switch (_settings.getTimeRange()) {
    case BetweenLocators: return _arrangement->getArrPlayRangeStartPos();
    case AsReferenceTrack:
    case FromReferenceTrackToEnd: return findRangeOfRecording(getReferenceTrack()).start;
    case FileForEachMarker:
    case FileForEachNote: return 0;
    default: return _arrangement->getFirstNoteStartTime();
    }
}

double SXExportPanel::getRangeEnd() {
    switch (_settings.getTimeRange()) {
    case BetweenLocators: return _arrangement->getArrPlayRangeEndPos();
    case AsReferenceTrack: return findRangeOfRecording(getReferenceTrack()).end;
    case FileForEachMarker:
    case FileForEachNote: return 2;
    // Also the end of FromReferenceTrackToEnd, which takes only its start from the recording.
    default: return _arrangement->getLastNoteEndTime();
    }
}

// -- What the tracks need

SXExportPanel::Needs SXExportPanel::findNeeds(ZKList* mixerTracks) {
    Needs needs;
    ZKAudioMixer* mixer = getMixer();
    // An effect on an aux limits the rate even if none of the tracks sends to it. It does not call
    // for real time.
    for (int32_t index = 0; index < mixer->getNumberOfAuxs(); ++index)
        needs.isRateLimited |= mixer->getAuxAtIndex(index)->getProcessor() != nullptr;
    const auto isChosen = [mixerTracks](const ZKAudioMixerTrack* track) {
        return std::ranges::find(*mixerTracks, track) != mixerTracks->end();
    };
    for (ZKAudioMixerTrack* mixerTrack : ZKEach<ZKAudioMixerTrack>(mixer->getTracks())) {
        // The mixer track itself decides whether it is heard, from the choice and the mixdown, so
        // tracks outside the selection may count, too.
        if (!mixerTrack->isHeardInExport(isChosen, _settings.isMixdown()))
            continue;
        SXTrack* track = getTrack(mixerTrack);
        const bool playsElsewhere =
            mixerTrack->getType() == ZKAudioMixerInstrumentTrack || mixerTrack->getType() == ZKAudioMixerReWireTrack ||
            (track && track->getMelody() && track->getMelody()->getMidiOutput()->shouldSendMidi());
        // Nothing can be added to this, so the remaining tracks need not be asked.
        if (playsElsewhere)
            return {true, true};
        for (int32_t index = 0; index < mixerTrack->getNumberOfInserts(); ++index) {
            ZKAudioMixerInsert* insert = mixerTrack->getInsertAtIndex(index);
            // An insert that is bypassed, or has no processor, leaves the rate free.
            needs.isRateLimited |= insert && insert->getProcessor() && !insert->isBypassing();
        }
    }
    return needs;
}

void SXExportPanel::updateRealtimeState() {
    // Other kinds than audio have no such needs, nor has a panel without a song.
    const Needs needs = _kind == Audio && getMixer() ? findNeeds(getSelectedTracks()) : Needs();
    _isRealtime = needs.isRealtime;
    // Only the step from free to limited adapts the rate, not each click on a track while it is
    // limited.
    const bool becameLimited = needs.isRateLimited && !_isSampleRateLimited;
    _isSampleRateLimited = needs.isRateLimited;
    if (becameLimited)
        limitSampleRate();
    // limitSampleRate may have closed the window. Before it is shown, runPanel has built it
    // already.
    if (getWindow() && getWindow()->isVisible())
        rebuild();
}

// The effects have been prepared for this rate.
void SXExportPanel::limitSampleRate() {
    ZKNumber* rate = ZKNumber::createWithDouble(ZKAudioDevice::getDefaultDevice()->getSampleRate());
    int32_t fileFormat = _settings.getFileFormat();
    // The chosen file format stays if it can hold the rate. Otherwise the first one in the list
    // that can takes its place: with a device at 96000 and a format that ends at 48000, the search
    // goes on to one that has 96000.
    if (!_settings.getSampleRates()->containsObject(rate)) {
        ZKNumber* other = nullptr;
        for (ZKNumber* format : ZKEach<ZKNumber>(ZKSoundFile::getFileFormatCodes()))
            if (!other && SXExportSettings::getSampleRatesOf(format->getIntValue())->containsObject(rate))
                other = format;
        if (!other) {
            tell("Cannot export this tracks with the chosen hardware settings.");
            // No format can hold this rate, so there is nothing to choose in the panel, and it
            // closes without an export.
            return endPanel(GivenUp);
        }
        fileFormat = other->getIntValue();
    }
    _settings.proposeFormat(fileFormat, _settings.getSampleFormat(), rate->getDoubleValue());
}
