// Scripts that work through the sound files of a folder: whether the files are there and analysed, and the user's look
// at each analysis.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXDefArrangementDocument.h"
#include "Common/Application/Scripting/SXScriptParameters.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cstdlib>

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

void log(const char* format, ZKObject* file) {
    auto* path = ZKCast<ZKFilePath>(file);
    ZKObject* name = path ? path->getLastPathComponent() : file;
    ZKActionQueue::logForScript(format, name ? name : ZKString::getEmptyString());
}

void continueScript() {
    if (const ZKRef<ZKActionQueue> queue = ZKActionQueue::getRunningQueue())
        queue->run();
}

void waitForUser() {
    if (ZKActionQueue* queue = ZKActionQueue::getRunningQueue())
        queue->markCurrentActionRunsModal();
}

// The user may still decide against it, but nothing more happens by itself.
void quit(SXSonopticApplication* application) {
    application->terminate();
    ZKActionQueue::endAll();
}

/// The document of a recording's definition. Null when it isn't open.
ZKDocument* findDefinition(ZKFilePath* soundFilePath) {
    SXSourceWave* sourceWave = SXSourceWavePool::getSharedPool()->findOpenSourceWave(soundFilePath);
    return sourceWave ? SXDefArrangementDocument::findForSourceWave(sourceWave) : nullptr;
}

constexpr char checkTitle[] = "Checking Soundfiles";
constexpr char definitionTitle[] = "Run Definition Editor";
constexpr char reviewTitle[] = "Edit Melody Definitions";

} // namespace

void SXSonopticApplication::setConfigurationParameters(ZKAction* action) {
    constexpr char key[] = "shouldCheckChangedDocuments";
    const SXScriptParameters script(action);
    script.take(key, _scripting.checksChangedDocuments);
    if (script.has(key))
        _scripting.isCheckInherited = false;
}

// Where the user is in the midst of another one, the end of his work would find only the new one to go on with.
void SXSonopticApplication::scriptWillBegin() {
    if (ZKActionQueue* caller = ZKActionQueue::getRunningQueue()) {
        if (_scripting.definitionsToCheck || _scripting.processedDocument)
            SXRaiseScriptingException("Another script waits until you have closed what it has opened for you.");
        caller->keepSettings([this, settings = _scripting] { _scripting = settings; });
        _scripting.isCheckInherited = true;
        return; // what the other one has changed so far is not the user's
    }
    for (ZKDocument* document : ZKEach<ZKDocument>(getDocuments()))
        document->gatherChanges();
    noteUnsavedDocuments();
}

bool SXSonopticApplication::isLeftToUserByScript(const ZKDocument* document) {
    if (document == _scripting.processedDocument)
        return true;
    const bool checksDefinition = _scripting.definitionsToCheck && _scripting.definitionIndex >= 0;
    return checksDefinition &&
           document ==
               findDefinition(_scripting.definitionsToCheck->getObjectAtIndex<ZKFilePath>(_scripting.definitionIndex));
}

/// What a script has opened for the user is not his: its settings say whether he is asked.
void SXSonopticApplication::noteUnsavedDocuments() {
    for (ZKDocument* document : ZKEach<ZKDocument>(getDocuments()))
        if (!isLeftToUserByScript(document) && document->isDocumentEdited())
            _scripting.unsavedDocuments->addObjectIfAbsent(document);
}

/// While a script waits, the user may change other songs. What is changed after they are saved is the script's again.
void SXSonopticApplication::updateUnsavedDocuments() {
    if (const ZKActionQueue* queue = ZKActionQueue::getRunningQueue(); queue && queue->isWaiting())
        noteUnsavedDocuments();
    const ZKRef<ZKList> documents = ZKList::createWithList(_scripting.unsavedDocuments);
    for (ZKDocument* document : ZKEach<ZKDocument>(documents))
        if (!getDocuments()->containsObjectIdenticalTo(document) || !document->isDocumentEdited())
            _scripting.unsavedDocuments->removeObject(document);
}

// Another one may have run it, and goes on: what the user had changed is still his. It may have closed all that was
// open, and the program ends with its last window.
void SXSonopticApplication::scriptDidEnd() {
    _scripting = {.unsavedDocuments = _scripting.unsavedDocuments};
    ZKProgressPanel::getSharedProgressPanel()->closeAndDetach(); // it would go by itself a moment later
    if (ZKWindow::getOpenWindows()->getCount() == 0)
        beginWithEmptyDocument();
}

// -- The sound files of the script

ZKList* SXSonopticApplication::getScriptSourceSoundfiles() {
    const ZKActionQueue* queue = ZKActionQueue::getRunningQueue();
    if (!queue)
        return nullptr;
    ZKRef<ZKList> files = ZKNew<ZKList>();
    for (ZKAction* action : ZKEach<ZKAction>(queue->getActions()))
        if (ZKObject* file = action->getUserInfo()->getObjectForKey("sourceSoundfile"_zk))
            files->addObject(file);
    return files.autorelease();
}

namespace {

/// It can be worked with as far as it goes, but nobody would look for what is missing.
void logIfCutOff(ZKFilePath* path) {
    const ZKPoolScope pool; // closes it at once
    if (const ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(path); soundFile && soundFile->isCutOff())
        log("Sound File %@ is shorter than its header says.", path);
}

} // namespace

void SXSonopticApplication::checkSoundfiles(ZKList* paths, ZKList* invalid, ZKList* undetected, ZKList* unchecked) {
    if (!paths || !invalid || !undetected || !unchecked)
        return;
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    for (ZKObject* text : *paths) {
        auto* posixPath = ZKCast<ZKString>(text);
        ZKFilePath* path = posixPath ? ZKFilePath::createWithPosixPath(posixPath) : nullptr;
        bool isDetected = false;
        bool needsChecking = false;
        if (!path || !SXArrangementDocument::isImportable(path) || !pool->canOpenSourceWave(path) ||
            pool->readSXDInfo(nullptr, path, &isDetected, &needsChecking) != 0)
            invalid->addObject(text);
        else if (!isDetected)
            undetected->addObject(path);
        else if (needsChecking)
            unchecked->addObject(path);
        if (path)
            logIfCutOff(path);
    }
}

namespace {

struct CheckedFiles {
    CheckedFiles(SXSonopticApplication& application, ZKList* givenPaths) {
        for (ZKObject* path : ZKEach<ZKObject>(givenPaths))
            paths->addObjectIfAbsent(path);
        application.checkSoundfiles(paths, invalid, undetected, unchecked);
    }
    const ZKRef<ZKList> paths = ZKNew<ZKList>(); ///< each once, whatever the script does with it
    const ZKRef<ZKList> invalid = ZKNew<ZKList>();
    const ZKRef<ZKList> undetected = ZKNew<ZKList>();
    const ZKRef<ZKList> unchecked = ZKNew<ZKList>();
};

/// A check ends the script before its work begins: whoever has started it must not go on as after a success.
void quitInsteadOfWork(SXSonopticApplication* application) {
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_FAILURE);
    quit(application);
}

/// Nothing can be done with such files: what is wrong with them stands in the log. False where there are none.
bool quitForFiles(ZKList* files, const char* logFormat, const char* title, const char* message) {
    if (files->getCount() == 0)
        return false;
    for (ZKObject* file : *files)
        log(logFormat, file);
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    application->runAlertPanel(textOf(title), textOf(message), textOf("Quit"));
    quitInsteadOfWork(application);
    return true;
}

bool quitForInvalidFiles(const CheckedFiles& files, const char* title) {
    return quitForFiles(files.invalid, "Sound File %@ cannot be opened!", title,
                        "There are invalid Soundfiles. See Logfile for Details!");
}

bool quitForUndetectedFiles(const CheckedFiles& files, const char* title) {
    return quitForFiles(files.undetected, "Sound File %@ has to be detected first!", title,
                        "There are undetected Soundfiles. See Logfile for Details!");
}

bool quitForUncheckedFiles(const CheckedFiles& files) {
    return quitForFiles(files.unchecked, "Melody Definition %@ has to be checked first!", checkTitle,
                        "There are unchecked Melody Definitions. See Logfile for Details!");
}

/// Where another take has its name now, the user says which notes it has. He may not be there when it is processed. New
/// ones are unchecked.
void askForNotesOfChangedFiles(const CheckedFiles& files) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    for (ZKString* text : ZKEach<ZKString>(files.paths)) {
        ZKFilePath* path = ZKFilePath::createWithPosixPath(text);
        SXSourceWave* sourceWave = pool->openSourceWave(nullptr, nullptr, path);
        if (!sourceWave) {
            files.invalid->addObject(text);
            continue;
        }
        if (sourceWave->getDetectSoundfileParameters()->needsChecking())
            files.unchecked->addObject(path);
        pool->removeSourceWaveIfUnused(sourceWave);
    }
}

/// Whether the script wants the user to be asked.
bool showsPanel(ZKAction* action) {
    bool shows = true;
    SXScriptParameters(action).take("shouldShowPanel", shows);
    return shows;
}

void askToGoOn(ZKAction* action, const char* message) {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    if (showsPanel(action) &&
        application->runAlertPanel(textOf(checkTitle), textOf(message), textOf("OK"), textOf("Quit")) == 1)
        quitInsteadOfWork(application);
}

} // namespace

void SXSonopticApplication::checkIfAllSoundfilePathsAreValid(ZKAction* action) {
    const CheckedFiles files(*this, getScriptSourceSoundfiles());
    if (!quitForInvalidFiles(files, checkTitle))
        askToGoOn(action, "All Soundfiles Paths are valid. Go on?");
}

void SXSonopticApplication::checkIfAllSoundfilesAreReadyToProcess(ZKAction* action) {
    const CheckedFiles files(*this, getScriptSourceSoundfiles());
    if (quitForInvalidFiles(files, checkTitle) || quitForUndetectedFiles(files, checkTitle) ||
        quitForUncheckedFiles(files))
        return;
    askForNotesOfChangedFiles(files);
    if (!quitForInvalidFiles(files, checkTitle) && !quitForUncheckedFiles(files))
        askToGoOn(action, "All Soundfiles are valid for Processing. Go on?");
}

// -- The user looks at one analysis after the other, while the script waits

void SXSonopticApplication::prepareDefinitionEditing(ZKList* paths) {
    _scripting.definitionsToCheck = nullptr;
    const CheckedFiles files(*this, paths);
    if (quitForInvalidFiles(files, definitionTitle) || quitForUndetectedFiles(files, definitionTitle))
        return; // the user knows
    if (files.unchecked->getCount() > 0)
        _scripting.definitionsToCheck = files.unchecked;
    else
        runAlertPanel(textOf(reviewTitle), textOf("No Soundfiles to be checked!"));
}

void SXSonopticApplication::runDefinitionEditorForAllSoundfiles(ZKAction* action) {
    prepareDefinitionEditing(getScriptSourceSoundfiles());
    _scripting.definitionIndex = -1;
    if (!_scripting.definitionsToCheck)
        return;
    if (showsPanel(action) && runAlertPanel(textOf(reviewTitle), textOf("Start Checking Melody Definitions?"),
                                            textOf("OK"), textOf("Do it later...")) == 1) {
        _scripting.definitionsToCheck = nullptr;
        return;
    }
    editNextMelodyDefinition();
    if (_scripting.definitionsToCheck)
        waitForUser();
}

// A file that does not open would let the script wait for ever.
void SXSonopticApplication::editNextMelodyDefinition() {
    const ZKRef<ZKList> files = _scripting.definitionsToCheck;
    while (files && ++_scripting.definitionIndex < files->getCount())
        if (openDefinitionEditorWithMelody(files->getObjectAtIndex<ZKFilePath>(_scripting.definitionIndex), nullptr))
            return;
    _scripting.definitionsToCheck = nullptr;
    _scripting.definitionIndex = -1;
}

void SXSonopticApplication::definitionEditorDidClose() {
    if (!_scripting.definitionsToCheck)
        return;
    if (_scripting.definitionIndex >= _scripting.definitionsToCheck->getCount() - 1) {
        runAlertPanel(textOf(reviewTitle), textOf("All Melody Definitions have been checked!"));
    } else if (runAlertPanel(textOf(reviewTitle), textOf("Check next Melody Definition?"), textOf("OK"),
                             textOf("Go on later...")) != 1) {
        editNextMelodyDefinition();
        if (_scripting.definitionsToCheck)
            return;
    }
    _scripting.definitionsToCheck = nullptr;
    _scripting.definitionIndex = -1;
    continueScript();
}

// -- The same for what a script has rendered or arranged

void SXSonopticApplication::letUserEditProcessedSound(ZKDocument* document) {
    _scripting.processedDocument = document;
    waitForUser();
}

void SXSonopticApplication::processingEditorDidClose(ZKDocument* document) {
    if (document != _scripting.processedDocument)
        return;
    if (runAlertPanel(textOf("Process Soundfiles"), textOf("Process next Sound File?"), textOf("OK"),
                      textOf("Go on later...")) == 1)
        quit(this);
    _scripting.processedDocument = nullptr;
    continueScript();
}
