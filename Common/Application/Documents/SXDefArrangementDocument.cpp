/*
 * Keeps a document for the analysis of one sound, reached through its phrase: the first melody
 * with notes leads to the wave segment of its first note, and that to the source wave. By this
 * wave an open document is found again, and the place of its analysis is derived. The edited state
 * itself lives in the view of the definition controller, so saving and writing a copy both go
 * through that view. makeWindowControllers has to run before these or showDefinitionEditor can do
 * anything. Actions meant for ordinary phrases are swallowed or disabled.
 */
#include "Common/Application/Documents/SXDefArrangementDocument.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Application/Windows/SXDefEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <algorithm>
#include <string_view>
#include <vector>

ZK_DESCRIBE(SXDefArrangementDocument);

void SXDefArrangementDocument::windowControllerDidClose(ZKViewController* windowController) {
    // Keeps the document alive to the end of this method, even if the inherited call gives up the
    // last other reference to it.
    const ZKRef<ZKDocument> self = this;
    Inherited::windowControllerDidClose(windowController);
    SXSonopticApplication::getApplication()->definitionEditorDidClose();
}

// Waves are compared by pointer, so another object for the same sound file doesn't match. Phrases
// without notes or without a wave segment are passed over.
SXDefArrangementDocument* SXDefArrangementDocument::findForSourceWave(SXSourceWave* sourceWave) {
    for (SXDefArrangementDocument* document :
         ZKEach<SXDefArrangementDocument>(ZKApplication::getApplication()->getDocuments())) {
        ZKList* melodies = document->getArrangement()->getMelodiesWithNotes();
        SXMelody* melody = melodies->getCount() > 0 ? melodies->getObjectAtIndex<SXMelody>(0) : nullptr;
        const SXWaveSegment* segment = melody ? melody->getWaveSegmentOfFirstNote() : nullptr;
        // A document can still be in the list when its window controllers are gone. It must not be
        // found then, as it has no window to bring forward.
        if (segment && segment->getSourceWave() == sourceWave && document->getWindowControllers()->getCount() > 0)
            return document;
    }
    return nullptr;
}

void SXDefArrangementDocument::makeWindowControllers() {
    // Kept in the field as well, because showDefinitionEditor, save and writeCopyToFile take a
    // null controller to mean that there is no editor.
    _definitionController = ZKNew<SXDefEditorController>();
    addWindowControllerAndOpen(_definitionController);
}

void SXDefArrangementDocument::showDefinitionEditor() {
    if (!_definitionController)
        return;
    ZKList* melodies = _arrangement->getMelodiesWithNotes();
    SXDefEditorView* view = _definitionController->getDefinitionView();
    ZKAudioMixer* mixer = _arrangement->getAudioMixer();
    mixer->setSuperobject(nullptr);                         // nobody saves it: its faders correct nothing
    mixer->addObserverForChangeNotifications(_arrangement); // melodies play its instruments all the same
    // The melody is handed over before the window is shown. Without notes the window still comes
    // up, but the view gets no melody.
    if (view && melodies->getCount() > 0)
        view->setDefinitionMelody(melodies->getObjectAtIndex<SXMelody>(0));
    rememberRights();
    _definitionController->setTitleWithDocumentName(nullptr); // the melody names it
    _definitionController->showWindow();
}

// The analysis is what the user edits here.
bool SXDefArrangementDocument::save() {
    if (!_definitionController)
        return false;
    // Where the user would rather go on recording, the work is not run: the answer is false, the
    // transport is left alone and nothing is written.
    return SXWorkBesideMachine([this] {
        stopTransport();
        SXDefEditorView* view = _definitionController->getDefinitionView();
        if (!view)
            return false;
        view->saveMelodyDefinition();
        // Success is read from the view's state, not from the call before: as long as it reports
        // unsaved changes, the document counts as not saved.
        return !view->hasUnsavedDefinitionChanges();
    });
}

// -- When nobody can be asked. Songs play by the analysis that lies beside the sound: what the user has only tried must
// not take its place.

SXSourceWave* SXDefArrangementDocument::getSourceWave() const {
    // Each step may find nothing, and null is passed on. getFilePathOfChanges then answers null
    // too.
    auto* melody = _arrangement->getMelodiesWithNotes()->getFirstObject<SXMelody>();
    const SXWaveSegment* segment = melody ? melody->getWaveSegmentOfFirstNote() : nullptr;
    return segment ? segment->getSourceWave() : nullptr;
}

ZKFilePath* SXDefArrangementDocument::getFilePathOfChanges() {
    const SXSourceWave* sourceWave = getSourceWave();
    return sourceWave ? SXSourceWavePool::getSharedPool()->getSXDFilePath(sourceWave->getSoundFilePath()) : nullptr;
}

bool SXDefArrangementDocument::isFileMissing() const { return SXSourceWavePool::isSoundFileMissing(getSourceWave()); }

// Whatever is played, recorded or exported goes on.
bool SXDefArrangementDocument::writeCopyToFile(ZKFilePath* path) {
    // False where the controller or its view is lacking, and otherwise what the view answers.
    // Unlike save, this neither stops the transport nor asks about a recording.
    SXDefEditorView* view = _definitionController ? _definitionController->getDefinitionView() : nullptr;
    return view && view->writeCopyOfDefinition(path);
}

ZKString* SXDefArrangementDocument::describeCopy(ZKFilePath* copy) {
    ZKString* sentence = Inherited::describeCopy(copy);
    // Null without a copy, so the return below also guards the use of copy further down. The
    // inherited sentence then stands alone.
    ZKFilePath* analysis = copy ? getFilePathOfChanges() : nullptr;
    if (!analysis)
        return sentence;
    // A copy in the analysis's own folder only needs another name, so the last path component is
    // enough. From any other folder the user has to move it, and is told the full path.
    const bool liesBeside = copy->getDirectory()->isEqual(analysis->getDirectory());
    return ZKString::createWithFormatString(
        ZKLocalizedString(liesBeside ? "%@ To go on with them, rename that file to %@."
                                     : "%@ To go on with them, move that file to %@.",
                          "Application"),
        sentence, liesBeside ? analysis->getLastPathComponent() : analysis->getPosixPath());
}

// -- Where it is heard

void SXDefArrangementDocument::takeOverRouting(ZKAudioMixerTrack* source) {
    // Copies the main out of the other mixer first, then the output of the given track. Does
    // nothing without a source, a melody with notes or a mixer track for it.
    ZKList* melodies = _arrangement->getMelodiesWithNotes();
    if (!source || melodies->getCount() == 0)
        return;
    SXMelodyTrack* track = melodies->getObjectAtIndex<SXMelody>(0)->getTrack();
    ZKAudioMixerTrack* mixerTrack = track ? track->getMixerTrack() : nullptr;
    if (!mixerTrack)
        return;
    if (const ZKAudioMixer* sourceMixer = source->getMixer())
        _arrangement->getAudioMixer()->setMainOutChannelStringValue(sourceMixer->getMainOutChannelStringValue());
    // Groups of the other phrase are not here: what counts is where the last one goes.
    std::vector<const ZKAudioMixerTrack*> passed;
    // Follows the groups to the last one: a voice in group 1, which goes to group 2, ends with
    // source at group 2, whose channels are taken below. The list of passed tracks ends the walk
    // if groups lead back to one already seen; otherwise it would go round forever.
    while (source->getOutGroupTrack() && std::ranges::find(passed, source) == passed.end()) {
        passed.push_back(source);
        source = source->getOutGroupTrack();
    }
    // Tested on the last group reached, since source has moved on from the track that was given.
    if (source->isRoutedToMainOut())
        mixerTrack->setIsRoutedToMainOut(true);
    else
        mixerTrack->setOutChannels(source->getOutFirstChannel(), source->getOutChannelCount());
}

// -- As a responder

namespace {

// Compares the characters, not the pointers, and a null name is among none. The views only point
// at their text, which is enough for literals within the call.
bool isAmong(ZKString* name, std::initializer_list<std::string_view> names) {
    return name && std::ranges::find(names, std::string_view(name->getCString())) != names.end();
}

/// They are taken all the same: nobody else is to do them for another document.
bool isAboutTracks(ZKString* name) {
    return isAmong(name, {"SXAddMelodyAction", "SXAddTrackAction", "SXRemoveTrackAction",
                          "SXShowArrangementWindowAction", "SXShowEditorWindowAction"});
}

} // namespace

void SXDefArrangementDocument::performAction(ZKAction* action) {
    // Returning without the inherited call is what swallows these actions. An action without a
    // name goes on to the base class.
    if (!isAboutTracks(action->getName()))
        Inherited::performAction(action);
}

bool SXDefArrangementDocument::validateAction(ZKString* actionName) {
    // Comes before the inherited answer, which might allow these for a phrase.
    if (isAboutTracks(actionName) ||
        isAmong(actionName, {"ZKSaveDocumentAs", "SXExportDocumentAction", "SXEditAdvancedMelodyDefinitionAction",
                             "SXToggleCorrectDefinitionToolAction"}))
        return false;
    // Saving is enabled without asking the base class, whatever it thinks of the phrase.
    return isAmong(actionName, {"ZKSaveDocument"}) || Inherited::validateAction(actionName);
}
