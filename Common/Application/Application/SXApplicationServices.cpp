/*
 * Carries questions from the model and the audio devices over to the application's windows,
 * documents and shared panels. The constructor installs the object behind three interfaces and the
 * destructor takes it out again, so it can be reached through them between the two. Alerts that
 * come up during the launch may be queued, and tellOfLaunch shows them later. Questions about a
 * sound go through the open documents, which are matched by the identity of the source wave or of
 * the undo manager.
 */
#include "Common/Application/Application/SXApplicationServices.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

#include <algorithm>

namespace {

ZKProgressPanel* getProgressPanel() { return ZKProgressPanel::getSharedProgressPanel(); }

} // namespace

SXApplicationServices::SXApplicationServices(SXSonopticApplication& application)
    : _application(application), _pasteboard(ZKPasteboard::getGeneralPasteboard()) {
    SXModelServices::install(this);
    ZKAudioDeviceDialogs::install(this);
    ZKAudioClientDialogs::install(this);
}

SXApplicationServices::~SXApplicationServices() {
    ZKAudioClientDialogs::install(nullptr);
    ZKAudioDeviceDialogs::install(nullptr);
    SXModelServices::install(nullptr);
}

// -- Questions

int32_t SXApplicationServices::ask(ZKString* title, ZKString* message, ZKList* buttonTitles) {
    // The alert takes three titles, so a shorter list is filled up with null: with two titles,
    // getTitle(2) gives null. A fourth title would not be shown.
    const auto getTitle = [&](int32_t index) {
        return index < buttonTitles->getCount() ? buttonTitles->getObjectAtIndex<ZKString>(index) : nullptr;
    };
    const int32_t answer = _application.runAlertPanel(title, message, getTitle(0), getTitle(1), getTitle(2));
    // A negative result stands for no button, and the base class answers instead.
    return answer >= 0 ? answer : SXModelServices::ask(title, message, buttonTitles);
}

void SXApplicationServices::runAlert(ZKString* title, ZKString* message) {
    // Both conditions must hold for queueing. An alert raised while a modal panel runs is shown at
    // once, even before the launch has finished.
    if (!_application.hasFinishedLaunching() && !_application.isRunningModally())
        _alertsOfLaunch.push_back({title, message});
    else
        _application.runAlertPanel(title, message);
}

void SXApplicationServices::tellOfLaunch() {
    // The exchange empties the queue before the first panel runs. The loop walks its own list,
    // which nothing that happens during a panel can change, and a second call doesn't show the
    // same alerts again.
    for (const Alert& alert : std::exchange(_alertsOfLaunch, {}))
        _application.runAlertPanel(alert.title, alert.message);
}

ZKString* SXApplicationServices::getApplicationTitle() { return _application.getTitle(); }

ZKList* SXApplicationServices::chooseFiles(ZKList* fileTypes) {
    ZKList* files = _application.runOpenPanel(nullptr, fileTypes, false, true);
    // An empty list is answered as null, so callers have a single case to test for when nothing
    // was chosen.
    return files && files->getCount() > 0 ? files : nullptr;
}

int32_t SXApplicationServices::askToOpenNewerSXDFile(ZKFilePath* path) {
    return _application.askToOpenNewerSXDFile(path);
}

void SXApplicationServices::lookForFileArchives() { SXSoundbank::lookForSoundbanks(); }

// -- Progress

void SXApplicationServices::beginProgress(ZKString* title) {
    // The panel is shared, so title, cancelability and progress are set anew before it begins;
    // otherwise those of an earlier use could show.
    getProgressPanel()->setTitle(title);
    getProgressPanel()->setCancelable(false);
    getProgressPanel()->setProgress(0);
    getProgressPanel()->begin();
}

void SXApplicationServices::showProgress(ZKString* text) {
    // Text that arrives while the panel isn't visible is dropped and doesn't open it.
    if (getProgressPanel()->isVisible())
        getProgressPanel()->setMessage(text);
}

void SXApplicationServices::endProgress() { getProgressPanel()->closeAndDetach(); }

// -- MIDI

ZKString* SXApplicationServices::getFirstMidiOutputName() {
    return _application.getMidiOutputNames()->getFirstObject<ZKString>();
}

ZKMidiComponent* SXApplicationServices::getMidiOutput(ZKString* name) {
    return ZKMidiPort::getOutputPortWithName(name);
}

ZKMidiComponent* SXApplicationServices::getReWireMidiOutput(ZKString* name) {
    return ZKReWireAudioProcessor::findMidiQueueForChannelName(name);
}

// -- Documents and views

// While a document is opened, another one is in front, and has nothing to do with the waves that are read.
ZKUndoManager* SXApplicationServices::getUndoManagerOfSourceWave(SXSourceWave* sourceWave) {
    SXArrangementDocument* document = _application.getCurrentDocument();
    ZKUndoManager* undoManager = document ? document->getUndoManager() : nullptr;
    // One segment that belongs to the current document is enough. Without a document undoManager
    // is null, and then both ways out of here answer null.
    for (SXWaveSegment* segment : ZKEach<SXWaveSegment>(sourceWave->getWaveSegments()))
        if (segment->getUndoManager() == undoManager)
            return undoManager;
    return nullptr;
}

void SXApplicationServices::analysisOfDocumentsDidChange(SXSourceWave* sourceWave, ZKUndoManager* undoManager) {
    // The document with the given undo manager is left out. Any other one that uses this very
    // sound object is marked, because the sound is shared and the change reaches it too.
    for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(_application.getArrangementDocuments()))
        if (document->getUndoManager() != undoManager &&
            document->getArrangement()->getSourceWaves()->containsObjectIdenticalTo(sourceWave))
            document->setDiffersFromFile(true);
}

// Its notes so far would become those of the whole take.
bool SXApplicationServices::tellIfBeingRecorded(ZKFilePath* path) {
    const auto isBeingRecorded = [path](SXArrangementDocument* document) {
        SXArrangement* song = document->getArrangement();
        // The mixer is asked for only where the song has one. A track counts if it is capturing
        // and keeps this path; one that has finished capturing doesn't.
        return song->hasAudioMixer() &&
               std::ranges::any_of(ZKEach<ZKAudioMixerTrack>(song->getAudioMixer()->getTracks()),
                                   [path](auto* track) { return track->isCapturing() && track->keepsRecording(path); });
    };
    if (std::ranges::none_of(ZKEach<SXArrangementDocument>(_application.getArrangementDocuments()), isBeingRecorded))
        return false;
    runAlert(ZKLocalizedString("Recording", "Application"),
             ZKLocalizedString("This sound is still being recorded.", "Application"));
    // The user has been told by now, so a caller that gets true needs no message of its own.
    return true;
}

// It goes beside a song that has a file, if there is one.
bool SXApplicationServices::prepareForSoundFile(ZKFilePath* path) {
    // In this method true lets the caller go on with the file and false stops it. A running
    // recording is ruled out first, before the pool is searched.
    if (tellIfBeingRecorded(path))
        return false;
    const ZKRef<SXSourceWave> sound = SXSourceWavePool::getSharedPool()->findOpenSourceWave(path);
    if (!sound)
        return true;
    // While a segment of the sound is being edited, this question alone decides, and neither the
    // application nor a document is asked to act on the change.
    if (sound->getEditedWaveSegment())
        return !SXTellIfChangedSoundIsCorrected(sound);
    if (!SXSourceWavePool::playsFormerFile(sound)) {
        _application.followChangedSound(sound);
        return true;
    }
    SXArrangementDocument* keeper = nullptr;
    // A later match replaces the keeper as long as that one has no file. If songs A without a file
    // and B and C with files use the sound, A is taken first, then B, and C is passed over. If
    // none has a file, the last match stays.
    for (SXArrangementDocument* document : ZKEach<SXArrangementDocument>(_application.getArrangementDocuments()))
        if (document->getArrangement()->getSourceWaves()->containsObjectIdenticalTo(sound) &&
            (!keeper || !keeper->getFilePath()))
            keeper = document;
    // If no open song uses the sound, nothing has to be kept and the caller may go on.
    return !keeper || keeper->keepFormerSound(sound);
}

// The user sees score positions while he corrects what was detected.
bool SXApplicationServices::getScoreGrid(SXSourceWave* sourceWave, SXTimeTrack** timeTrack, int32_t* gridQuanta) {
    SXZoroView* view = _application.getCurrentZoroView();
    SXMelody* melody = view && view->canPlayDetectedPitch() ? view->getCurrentMelody() : nullptr;
    SXMelodyNote* note = melody ? melody->getFirstNote() : nullptr;
    // A note can only have come from a view, so once it is known to be there, the view may be used
    // without a test of its own. The two results are written only when the answer is true.
    if (!note || !note->getWaveSegment() || note->getWaveSegment()->getSourceWave() != sourceWave ||
        !view->getArrangement())
        return false;
    *timeTrack = view->getArrangement()->getTimeTrack();
    *gridQuanta = view->getEffectiveQuantizeQuanta();
    return true;
}

bool SXApplicationServices::isNoteEditorInFront() { return _application.isEditorControllerCurrent(); }

int32_t SXApplicationServices::getQuantizeGrid(SXArrangement* arrangement) {
    SXZoroView* view = _application.getCurrentZoroView();
    // The grid of the view counts only for the arrangement it shows. For another one, or without a
    // view, the base class answers.
    return view && view->getArrangement() == arrangement ? view->getEffectiveQuantizeQuanta()
                                                         : SXModelServices::getQuantizeGrid(arrangement);
}

int32_t SXApplicationServices::getMaximumTrackCount() { return _application.getMaximumTrackCount(); }

float SXApplicationServices::getTestValue(int32_t index) { return _application.getTestParameter(index); }
