/*
 * Takes a recording's definition into the editor, and brings it back. setDefinitionMelody fills
 * the arrangement's tone scale and bars from the recording, takeDefinition carries them back with
 * the notes, and endDefinition closes the work. Saving passes through writeRecordedNotes, which
 * first undoes what the tools show, and writeDefinition, which looks after the mark for checking.
 * _sourceWave ties these steps together: it is set at the start and null after the end, and the
 * inner methods rely on their callers having tested it. Its saved pitch values are what unsaved
 * work falls back to.
 */
#include "Common/Application/Definition/SXDefEditorView.h"

#include "Common/Application/Definition/SXDefEditorViewScopes.h"
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXKeptAnalysis.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKCursor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(SXDefEditorView);

namespace {

constexpr int32_t eighthNote = SXQuantaPerQuarterNote / 2;

ZKString* getText(const char* key) { return ZKLocalizedString(key, "DefinitionWindow"); }

} // namespace

SXDefEditorView::SXDefEditorView() { _quantizeQuanta = eighthNote; }

void SXDefEditorView::initObject() {
    Inherited::initObject();
    _isDefinitionView = true;
    _savedTimeTrack = ZKNew<SXTimeTrack>();
    // No sender is named, so other undo managers' notifications arrive too. handleNotification
    // picks out those of this arrangement.
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKUndoManagerWillPerformNotification"_zk);
}

void SXDefEditorView::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    // The member is emptied before the source wave is told. If removeAllRepresentations runs after
    // this, it finds no source wave and asks nothing.
    if (const ZKRef<SXSourceWave> sourceWave = std::exchange(_sourceWave, nullptr))
        sourceWave->setEditedWaveSegment(nullptr);
    Inherited::releaseObjects();
    _melody = nullptr;
    _savedTimeTrack = nullptr;
    _recordedBarPositions = nullptr;
}

void SXDefEditorView::handleNotification(ZKNotification* notification) {
    SXArrangement* arrangement = getArrangement();
    if (arrangement && notification->getSender() == arrangement->getUndoManager()) {
        if (notification->getName()->isEqualToCString("ZKUndoManagerWillPerformNotification"))
            undoWillPerform();
        else if (notification->getName()->isEqualToCString("ZKUndoManagerDidPerformNotification"))
            undoDidPerform();
    }
    Inherited::handleNotification(notification);
}

// -- What it shows

ZTToneScale* SXDefEditorView::getToneScale() { return _toneScale ? _toneScale.get() : SXZoroView::getToneScale(); }

bool SXDefEditorView::isBlackKeyLane(int32_t lane) {
    // The test for less than one note per octave also protects the remainder below from a division
    // by zero.
    if (_tool != SXEditPitchAssignmentTool || !_toneScale || _toneScale->getNotesPerOctave() < 1)
        return Inherited::isBlackKeyLane(lane);
    // Lanes repeat with each octave. With 12 notes per octave, lane 14 has index 2, and is drawn
    // as a black key if the scale doesn't use that note.
    return !_toneScale->isKeyNoteUsedAtIndex(lane % _toneScale->getNotesPerOctave());
}

void SXDefEditorView::setGridColor(ZKGraphicsContext* context, float level) {
    // Red stays at its maximum, so the level fades from pure red at 0 to white at 1.
    context->setColor(ZKColor::colorWithRGB(1, level, level));
}

// -- The definition

void SXDefEditorView::setDefinitionMelody(SXMelody* melody) {
    constexpr float leftMargin = 50;
    const ZTToneScale::Silence silence;
    SXArrangement* arrangement = getArrangement();
    // Holds to the end of the method: taking over the recording's values must not become a step
    // that the user can undo.
    const WithoutUndo withoutUndo(arrangement);
    _melody = melody;
    melody->setIsDefinitionMelody(true);
    SXWaveSegment* waveSegment = melody->getWaveSegmentOfFirstNote();
    _sourceWave = waveSegment->getSourceWave();
    _sourceWave->setEditedWaveSegment(waveSegment);

    // The view shares the arrangement's scale object and fills it from the recording.
    // takeDefinition later reads the same object, so changes to it reach the recording only there.
    _toneScale = arrangement->getToneScale();
    _toneScale->takeValuesFromToneScale(_sourceWave->getToneScale());
    arrangement->getTimeTrack()->takeBarPositionsFrom(_sourceWave->getTimeTrack());
    arrangement->postTimeScaleChange(0);
    arrangement->setPlayRangeIsMusical(false);

    _sourceWave->savePitchValues();
    createRepresentationsForMelodies(ZKList::createWithObjects(melody));
    updateRepresentationBounds();
    const ZKRect visibleRect = getVisibleRect();
    // Leaves 50 units free at the left and centers the notes vertically. Notes 300 high in a view
    // of 500 give an offset of -100, so that 100 remain above and below.
    scrollRectToVisible({_representationBounds.x - leftMargin,
                         _representationBounds.y + (_representationBounds.height - visibleRect.height) / 2,
                         visibleRect.width, visibleRect.height});
}

bool SXDefEditorView::hasUnsavedDefinitionChanges() {
    ZKUndoManager* undoManager = _melody ? _melody->getUndoManager() : nullptr;
    return _currentRepresentation && undoManager && undoManager->isEdited();
}

// Needs a source wave. A recording that is unchecked or lacks its clip check is written even if
// the user has changed nothing.
bool SXDefEditorView::mustBeWritten() const {
    return _sourceWave->getDetectSoundfileParameters()->needsChecking() || _sourceWave->needsClipCheck();
}

/// What the view shows becomes the recording's analysis.
void SXDefEditorView::takeDefinition() {
    SXArrangement* arrangement = getArrangement();
    _sourceWave->getToneScale()->takeValuesFromToneScale(arrangement->getToneScale());
    _sourceWave->getTimeTrack()->takeBarPositionsFrom(arrangement->getTimeTrack());
    _sourceWave->getDetectSoundfileParameters()->setNotesHaveTonalMeaning(_melody->notesHaveTonalMeaning());
    // Without a first note's segment, the recording keeps its former notes and play parameters,
    // while scale, bars and tonal meaning are still taken over.
    if (const SXWaveSegment* waveSegment = _melody->getWaveSegmentOfFirstNote()) {
        // A copy, so that later changes to the segment's parameters don't reach the recording's.
        _sourceWave->setPlayAlgorithmParams(waveSegment->getPlayAlgorithm()->copy());
        _sourceWave->setNotesFromList(waveSegment->getNotes());
    }
    _sourceWave->didChangeForGood();
}

bool SXDefEditorView::saveOrTell() const { return SXSaveMelodyDefinitionOrTell(_sourceWave, "DefinitionWindow"); }

// Whoever opens the recording next need not check it. Where it isn't written, that remains to be done.
bool SXDefEditorView::writeDefinition(const std::function<bool()>& write) {
    const ZKRef<SXDetectSoundfileParameters> parameters = _sourceWave->getDetectSoundfileParameters();
    // Cleared before writing, so that the written analysis already says that it has been checked.
    // A failure sets it, whatever it was before.
    parameters->setNeedsChecking(false);
    const bool isWritten = write();
    parameters->setNeedsChecking(!isWritten);
    return isWritten;
}

void SXDefEditorView::saveMelodyDefinition() {
    if (!_sourceWave || !(hasUnsavedDefinitionChanges() || mustBeWritten()) ||
        !writeRecordedNotes([this] { return saveOrTell(); }))
        return;
    // What was just written becomes the new fallback: a later "Don't save" returns to these
    // pitches. The steps go, since undoing them would lead behind the saved state.
    _sourceWave->savePitchValues();
    _melody->getUndoManager()->removeAllActions();
}

bool SXDefEditorView::writeCopyOfDefinition(ZKFilePath* path) {
    bool isWritten = false;
    const auto writeCopy = [&] {
        isWritten = SXSourceWavePool::writeCopyOfSXDFile(_sourceWave, path);
        // False makes writeRecordedNotes put the former analysis back. The real result is kept in
        // isWritten, which also stays false when there is no source wave.
        return false; // the analysis itself isn't
    };
    if (_sourceWave)
        writeRecordedNotes(writeCopy);
    return isWritten;
}

/// Whatever the tool, the tempo and the pitch of the phrase make of them. Where they can't be written, the recording's
/// analysis stays as it was: the user works on.
bool SXDefEditorView::writeRecordedNotes(const std::function<bool()>& write) {
    SXArrangement* arrangement = getArrangement();
    const WithoutUndo withoutUndo(arrangement);
    const PlainPlayback plainPlayback(arrangement);
    // The result has to be kept in a variable: notes that were on their beats return there when it
    // goes out of scope.
    const auto recordedTiming = useRecordedTiming();
    const bool showsPitchCenters = _tool == SXCorrectPitchCenterTool;
    if (showsPitchCenters)
        showPitchCenters(false);
    if (_tool == SXEditPitchTransitionTool)
        resetPitches();
    // Ends before the scopes declared above it. Pitch centers come back first, then the notes go
    // to their beats, and all of that still happens without undo.
    const ZKScopeExit end([&] {
        if (showsPitchCenters)
            showPitchCenters(true);
        redrawAllLater();
    });
    // Taken right before takeDefinition overwrites the analysis, so that a failed write can be
    // reversed below.
    const ZKRef<SXKeptAnalysis> former = ZKNew<SXKeptAnalysis>(_sourceWave);
    takeDefinition();
    if (writeDefinition(write))
        return true;
    former->putInto(_sourceWave);
    SXSourceWavePool::getSharedPool()->forgetUnwrittenAnalysis(_sourceWave);
    return false;
}

// -- The end

// Who has only had a look misses nothing where it can't be written. A script that lets him check it would find it
// unchecked the next time.
bool SXDefEditorView::writeCheckedDefinition() const {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    ZKApplication* application = ZKApplication::getApplication();
    // Without an application there is no document either, and the choice below falls on writing
    // through the pool.
    const ZKDocument* document = application ? SXDefArrangementDocument::findForSourceWave(_sourceWave) : nullptr;
    const bool isCheckedForScript = document && application->isLeftToUserByScript(document);
    return isCheckedForScript && !pool->isSXDFileSavedByOthers(_sourceWave) ? saveOrTell()
                                                                            : pool->writeSXDFile(_sourceWave);
}

void SXDefEditorView::removeAllRepresentations() {
    // Comes before the inherited removal, because endDefinition still works with the current
    // representation. A second call finds no source wave and goes straight on.
    if (_sourceWave && getArrangement())
        endDefinition();
    Inherited::removeAllRepresentations();
}

void SXDefEditorView::endDefinition() {
    const ZKRef<SXSourceWave> sourceWave = _sourceWave;
    SXArrangement* arrangement = getArrangement();
    // Determined before the tool is put away, so that the answer describes the user's work and not
    // the cleaning up.
    const bool hasChanges = hasUnsavedDefinitionChanges();
    {
        const WithoutUndo withoutUndo(arrangement);
        PlainPlayback::begin(arrangement);
        // Both calls run while _tool still names the old tool. The block ends before the question,
        // so that undo isn't held off while the panel stands.
        toolWillChange(_currentRepresentation, _tool, SXSelectTool);
        showNotesAsRecorded(); // also where nothing is shown any more
        _tool = SXSelectTool;
        setCursor(getCursorForTool(SXSelectTool));
    }
    ZKApplication* application = ZKApplication::getApplication();
    // The user is asked only if there are changes. Without an application the answer is no, and
    // the pitches are restored.
    const bool saves = hasChanges && application &&
                       application->runAlertPanel(getText("Definition"), getText("Save melody definition?"),
                                                  getText("Save"), getText("Don't save")) == 0;
    if (!_sourceWave)
        return; // the document was closed while the question stood
    if (saves) {
        takeDefinition(); // for as long as the program runs, also where it can't be written: then songs can keep it
        if (!writeDefinition([this] { return saveOrTell(); }))
            SXModelServices::get()->analysisOfDocumentsDidChange(sourceWave, arrangement->getUndoManager());
    } else {
        // Goes back to the pitches of the last save, or of the start. This has to come before a
        // write that is due anyway, so that rejected pitches don't get into the file.
        sourceWave->restorePitchValues();
        if (mustBeWritten())
            writeDefinition([&] { return writeCheckedDefinition(); });
    }
    // Needed by neither branch any more. Released earlier, the saved pitches would be missing for
    // the restoring above.
    sourceWave->releaseSavedPitchValues();
    sourceWave->setEditedWaveSegment(nullptr);
    _sourceWave = nullptr;
}
