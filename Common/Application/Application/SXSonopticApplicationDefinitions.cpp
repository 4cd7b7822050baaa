// Editors for the analyses of sound files, and opening files.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Application/Documents/SXRunningRecording.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKBusyCursor.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

SXSourceWavePool* getPool() { return SXSourceWavePool::getSharedPool(); }

// The localized text must hold exactly one %@, which takes the file name without its folder.
ZKString* nameIn(const char* text, ZKFilePath* path) {
    return ZKString::createWithFormatString(textOf(text), path->getLastPathComponent());
}

void failToOpen(ZKFilePath* path) { ZKActionQueue::endScriptOfAction(nameIn("%@ cannot be opened.", path)); }

} // namespace

// -- Definition editors

void SXSonopticApplication::openMelodyDefinitionFile() {
    const ZKList* paths = runOpenPanel(nullptr, ZKList::createWithObjects(getMelodyDefinitionFileType()), false, false);
    auto* path = paths ? paths->getFirstObject<ZKFilePath>() : nullptr;
    if (!path)
        return ZKActionQueue::endScriptOfAction(textOf("No melody definition has been chosen."));
    ZKFilePath* soundFilePath = getPool()->findSoundFileForSXDFile(path);
    if (!soundFilePath)
        runAlertPanel(textOf("Open"), ZKString::createWithFormatString(textOf("Cannot find Sound File for SXD %s."),
                                                                       path->getLastPathComponent()));
    // Reached after the alert as well, so both failures end the script's action under the name of
    // the chosen definition file. The order of the tests keeps a null sound path away from the
    // editor.
    if (!soundFilePath || !openDefinitionEditorWithMelody(soundFilePath, nullptr))
        failToOpen(path);
}

void SXSonopticApplication::openDefinitionEditor(ZKFilePath* soundFilePath) {
    openDefinitionEditorWithMelody(soundFilePath, nullptr);
}

// A note without a source wave opens nothing. Its melody goes along so that showDefinitionDocument
// can take over the routing of its track.
void SXSonopticApplication::openDefinitionEditorForNote(SXMelodyNote* note) {
    if (SXSourceWave* sourceWave = note->getSourceWave())
        openDefinitionEditorWithMelody(sourceWave->getSoundFilePath(), note->getMelody());
}

void SXSonopticApplication::followChangedSound(SXSourceWave* sound) {
    const ZKRef<ZKList> songs = getArrangementDocuments();
    // Puts the current document first, so it is preferred when several songs use the sound. It may
    // then stand in the list twice, which does no harm as the loop ends at the first match.
    if (SXArrangementDocument* current = getCurrentDocument())
        songs->insertObjectAtIndex(current, 0);
    // Compares by identity: the song must use this very source wave object, and only the first
    // such song follows the change.
    for (SXArrangementDocument* song : ZKEach<SXArrangementDocument>(songs))
        if (song->getArrangement()->getSourceWaves()->containsObjectIdenticalTo(sound))
            return song->followChangedSounds(ZKList::createWithObjects(sound));
}

// A sound has one editor at most: the one that is open comes to the front.
bool SXSonopticApplication::openDefinitionEditorWithMelody(ZKFilePath* soundFilePath, SXMelody* referenceMelody) {
    const ZKRef<ZKFilePath> definitionPath = getPool()->getSXDFilePath(soundFilePath);
    // Without a definition path, or with one inside the file archive, no editor is opened.
    if (!definitionPath || !SXSourceWavePool::isOutsideFileArchive(definitionPath))
        return false;
    if (SXSourceWave* sourceWave = getPool()->findOpenSourceWave(soundFilePath)) {
        if (const ZKRef<SXEditorController> editor = SXEditorController::findDefiningSourceWave(sourceWave)) {
            runAlertPanel(textOf("Open SXD Editor"),
                          textOf("This File is already in Definition State in another Editor!"));
            editor->orderWindowFront();
            // Answers false although an editor comes to the front, because nothing was opened for
            // this call; openMelodyDefinitionFile then reports a failure.
            return false;
        }
        if (SXDefArrangementDocument* document = SXDefArrangementDocument::findForSourceWave(sourceWave)) {
            document->getWindowControllers()->getFirstObject<ZKViewController>()->orderWindowFront();
            return true;
        }
        if (!prepareForOpening())
            return false;
        // Set up only once prepareForOpening has agreed, and run at the end of this block, so the
        // device resumes before the definition document is read, also when followChangedSound
        // raises. An exception from resuming must not leave the guard, since it may run while
        // another one is under way.
        const ZKScopeExit end([this] { ZKCallWithoutRaising([this] { resumeAudioDevice(); }); });
        followChangedSound(sourceWave);
    }
    const ZKRef<SXDefArrangementDocument> document = readDefinitionDocument(soundFilePath);
    if (document)
        showDefinitionDocument(document, definitionPath, referenceMelody);
    return document;
}

ZKRef<SXDefArrangementDocument> SXSonopticApplication::readDefinitionDocument(ZKFilePath* soundFilePath) {
    ZKRef<SXDefArrangementDocument> document = ZKNew<SXDefArrangementDocument>();
    // The inner function limits the life of the busy cursor, which is gone again before the alert
    // below waits for the user.
    const bool isRead = [&] {
        const ZKBusyCursor cursor;
        return document->readFromFile(soundFilePath);
    }();
    auto* melody = document->getArrangement()->getMelodiesWithNotes()->getFirstObject<SXMelody>();
    // A file that was read but has no melody with notes is treated like one not yet detected: the
    // alert says so and the caller gets null.
    if (isRead && melody && melody->areAllSourceWavesDetected())
        return document;
    runAlertPanel(textOf("Open"), isRead ? textOf("This File is not yet detected!") : textOf("Cannot open Sound File"));
    return nullptr;
}

void SXSonopticApplication::showDefinitionDocument(SXDefArrangementDocument* document, ZKFilePath* definitionPath,
                                                   SXMelody* referenceMelody) {
    addDocument(document);
    document->showDefinitionEditor();
    // Without a reference melody, or with one that has no track, the document keeps its own
    // routing.
    if (SXMelodyTrack* track = referenceMelody ? referenceMelody->getTrack() : nullptr)
        document->takeOverRouting(track->getMixerTrack());
    SXArrangement* arrangement = document->getArrangement();
    // The range reaches from the start of the first note to the end of the last: with notes from
    // 0.5 to 7.25 it is 0.5 to 7.25. It is set before the undo history is cleared, so the user
    // can't undo it.
    arrangement->setPlayRangeUnsnapped(arrangement->getFirstNoteStartTime(), arrangement->getLastNoteEndTime(), true);
    document->clearUndoHistory(); // so far the user has corrected nothing
    if (ZKWindow* window = document->getWindowControllers()->getLastObject<ZKViewController>()->getWindow()) {
        // The title names the definition file, though the document was read from the sound file.
        window->setTitle(definitionPath->getLastPathComponent());
        window->makeKeyAndOrderFront();
    }
}

// Decides nothing itself: the answer of the panel goes back unchanged to the caller.
int32_t SXSonopticApplication::askToOpenNewerSXDFile(ZKFilePath* path) {
    return runAlertPanel(
        textOf("Open"),
        ZKString::createWithFormatString(textOf("The SXD File %@ was written by a newer version of Sonoptic."),
                                         path->getLastPathComponent()),
        textOf("Try to Open SXD"), textOf("Cancel"));
}

// -- Opening

namespace {

bool isScript(ZKFilePath* path) { return path->getFileType()->isEqual(ZKApplication::getXMLFileType()); }

bool isPage(ZKFilePath* path) { return path->getFileType()->isEqual(ZKApplication::getHTMLFileType()); }

/// Also where there is none: a script has nothing new to go on with.
bool areAllPages(ZKList* paths) { return std::ranges::all_of(ZKEach<ZKFilePath>(paths), isPage); }

/// With what it says of the user's questions there. Answers whether there is one.
bool leaveOnlyEndOfProgram(ZKList* actions) {
    bool endsProgram = false;
    // Walks over a copy, because actions are removed from the original list on the way.
    for (ZKAction* action : ZKEach<ZKAction>(ZKList::createWithList(actions))) {
        const bool isSetting = action->getName()->isEqual("SetConfigurationParameters"_zk);
        const bool isEnd = action->getName()->isEqual("ZKTerminateApplication"_zk);
        if (!isSetting && !isEnd)
            actions->removeObject(action);
        // With a setting, another action and the end of the program, the first and the last remain
        // and the answer is true. With settings alone they remain too, but the answer is false and
        // runWithout does not run them.
        endsProgram = endsProgram || isEnd;
    }
    return endsProgram;
}

// A script that can't be read counts as one that does not end the program, so runWithout only logs
// the failure.
bool readEndOfProgram(ZKActionQueue* queue, ZKFilePath* script) {
    try {
        queue->readScript(script);
        return leaveOnlyEndOfProgram(queue->getActions());
    } catch (ZKException*) {
        return false;
    }
}

/// The file is missing for which the script is meant. All it does then is to end the program, as somebody may wait for
/// that.
void runWithout(ZKFilePath* missing, ZKFilePath* script) {
    const ZKRef<ZKActionQueue> queue = ZKActionQueue::createForScript(script);
    const bool endsProgram = readEndOfProgram(queue, script);
    // Logged before the queue runs, since running it may end the program. The text tells whether
    // the remaining actions are still to run.
    queue->logFailure(
        nameIn(endsProgram ? "%@ cannot be opened." : "%@ cannot be opened, and the script has not run.", missing));
    try {
        if (endsProgram)
            queue->run();
    } catch (ZKException* exception) { // another one waits for the user
        queue->logFailure(exception->getReason());
    }
}

} // namespace

void SXSonopticApplication::openDocumentsWithPanel() {
    const bool hasChosenDocument = SXWorkBesideMachine([this] {
        ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
        // Playback ends before the panel opens, so it stays stopped even if the user chooses
        // nothing.
        if (timeManager->isPlaying())
            timeManager->stop();
        ZKList* types = getDocumentFileTypes();
        ZKAssertNamed(types, "fileTypes");
        const ZKRef<ZKList> paths = runOpenPanel(nullptr, types, false, true);
        const ZKBusyCursor cursor;
        openFiles(paths);
        // One file that is no page is enough, and a script counts as well, whether or not it could
        // be opened. Pages alone, or no files, end the script's action below.
        return !areAllPages(paths);
    });
    if (!hasChosenDocument)
        ZKActionQueue::endScriptOfAction(textOf("No document has been chosen."));
}

// A script may open others, which come before what waits. What it does next is meant for the last of them.
void SXSonopticApplication::openFiles(ZKList* paths) {
    const ZKRef<ZKList> files = ZKSoundFile::takeEachSoundOnce(paths);
    // The new files go before the waiting ones: if B and C wait and a script opens X and Y, the
    // list becomes X, Y, B, C.
    const ZKRef<ZKList> laterFiles = std::exchange(_filesToOpen, ZKList::createWithList(files));
    _filesToOpen->addObjectsFromList(laterFiles);
    // Gives the outer call its own list back, also after an exception. It still holds just what
    // waits there, so the outer loop can go on removing its first entry.
    const ZKScopeExit end([&] { _filesToOpen = laterFiles; });
    const ZKActionQueue::Batch batch;
    const ZKRef<ZKActionQueue> caller = ZKActionQueue::getActingQueue();
    ZKRef<ZKFilePath> missing; // the file for which the next scripts are meant, where it can't be opened
    for (ZKFilePath* path : ZKEach<ZKFilePath>(files)) {
        // Taken off before it is opened, so that a nested call and giveUpScripts find only files
        // that are still waiting. The loop itself walks over the separate list of files.
        _filesToOpen->removeObjectAtIndex(0);
        // Asked anew for each file, as the caller may fail during the loop. Only scripts are
        // passed over; documents behind them are still opened.
        if (isScript(path) && caller && !caller->isRunning())
            continue; // one before it has failed, and with it the script that has opened them all
        if (isScript(path) && missing) {
            runWithout(missing, path);
            continue;
        }
        const bool isOpen = openDocumentWithFilePath(path);
        // Scripts and pages leave the missing file as it is. If a can't be opened and the scripts
        // s and t and the document b follow, both scripts go to runWithout for a, and opening b
        // clears it for the scripts after b.
        if (!isScript(path) && !isPage(path))
            missing = isOpen ? nullptr : path;
    }
    // Only a document that is still missing after the last file is reported here.
    if (missing)
        failToOpen(missing);
}

// Scripts waiting in outer calls of openFiles are reached too, since each nested list ends with
// the files of the outer one. Documents in it are passed over.
void SXSonopticApplication::giveUpScripts() {
    for (ZKFilePath* path : ZKEach<ZKFilePath>(_filesToOpen))
        if (isScript(path))
            ZKActionQueue::createForScript(path)->logFailure(
                textOf("The program was ended before the script could run."));
}

void SXSonopticApplication::closeUntouchedInitialDocument() {
    const ZKList* documents = getArrangementDocuments();
    // Held by a reference because closing its windows may take the document out of the list.
    const ZKRef<SXArrangementDocument> first = documents->getFirstObject<SXArrangementDocument>();
    // Exactly two means the untouched first document and one that has been opened since. The count
    // is tested first, so the first document is not asked for anything when the list is empty.
    if (documents->getCount() == 2 && first->isStartupDocument() && !first->isDocumentEdited())
        first->closeWindows();
}

// A script can switch the questions off. That holds for the scripts that it runs, too, but not while one of them waits
// for the user: what he edits then is his.
bool SXSonopticApplication::asksForChanges() const {
    const ZKActionQueue* queue = ZKActionQueue::getRunningQueue();
    // With the questions switched off, they come back only if the setting is inherited and the
    // running queue is waiting. Without a running queue they stay off.
    return _scripting.checksChangedDocuments || (_scripting.isCheckInherited && queue && queue->isWaiting());
}

/// What the user closes himself, a script can't save any more.
bool SXSonopticApplication::isToBeSavedByScript(const ZKDocument* document) {
    return isLeftToUserByScript(document) && ZKActionQueue::getRunningQueue() &&
           ZKActionQueue::getRunningQueue()->isToSaveNext();
}

// A script may want to close what it has changed, but not what the user had.
int32_t SXSonopticApplication::askSaveChanges(ZKDocument* document) {
    // Any one of the three reasons brings up the usual question. Without them the changes are
    // discarded silently, so a document whose changes must survive a script has to be listed in
    // unsavedDocuments.
    return asksForChanges() || isToBeSavedByScript(document) ||
                   _scripting.unsavedDocuments->containsObjectIdenticalTo(document)
               ? Inherited::askSaveChanges(document)
               : int32_t{Discard};
}

int32_t SXSonopticApplication::askQuit() {
    // Comes before all questions about documents: if the recording can't be ended, quitting is
    // cancelled and nothing else is asked.
    if (!SXEndRunningRecording(getCurrentArrangement()))
        return CancelQuitting;
    const bool isAnyToBeSaved =
        std::ranges::any_of(ZKEach<ZKDocument>(getDocuments()),
                            [this](const ZKDocument* document) { return isToBeSavedByScript(document); });
    // A single document that needs the question is enough for the usual one about quitting.
    // Otherwise the program ends at once and unsaved changes are dropped, in line with
    // askSaveChanges.
    return asksForChanges() || isAnyToBeSaved || _scripting.unsavedDocuments->getCount() > 0 ? Inherited::askQuit()
                                                                                             : int32_t{QuitAnyway};
}
