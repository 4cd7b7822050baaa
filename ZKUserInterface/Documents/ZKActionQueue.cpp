/*
 * Reads a script into a list of actions and performs them one by one. Running scripts form a
 * chain: the innermost is held globally, and each holds its caller. An action that must wait for
 * the user, or for another script, makes run() return, and a later call of run() resumes after
 * that action. Ending a queue takes it out of the chain, and its caller is then resumed if it was
 * waiting for it. Failures go into a log beside the script and set the exit status of the program.
 */
#include "ZKUserInterface/Documents/ZKActionQueue.h"

#include "ZKFoundation/Files/ZKOwnFilePath.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKPostEventProcessing.h"

#include <algorithm>
#include <cstdlib>

ZK_DESCRIBE(ZKActionQueue);

namespace {

ZKRef<ZKActionQueue>& runningQueue() {
    // Allocated and never freed, so that it can still be used while static objects are destroyed
    // at exit.
    static auto& queue = *new ZKRef<ZKActionQueue>;
    return queue;
}

// Batches may nest, and only the outermost one starts a new set of logs.
int32_t batchDepth = 0;

/// That the present batch has begun. Others tell of former runs.
ZKList* logsOfBatch() {
    static auto& logs = *new ZKRef<ZKList>(ZKNew<ZKList>());
    return logs;
}

/// This run may have nothing to tell.
void deleteFormerLog(ZKFilePath* log) {
    // Called as a script begins, since a run that writes nothing would otherwise leave the old log
    // lying there as if it were its own. A log begun in this batch stays.
    if (log && log->isFile() && !logsOfBatch()->containsObject(log))
        log->deleteFile();
}

/// Null where it can't be written: the script runs without.
ZKFile* openLog(ZKFilePath* log) {
    const bool isBegun = logsOfBatch()->containsObject(log);
    try {
        // The first opening in a batch replaces the file, and later ones add to it. The path is
        // noted only once the file is open, so after a failure the next attempt starts afresh.
        ZKFile* file = isBegun ? log->openFileForAppending() : log->openFileForWriting();
        if (file && !isBegun)
            logsOfBatch()->addObject(log);
        return file;
    } catch (ZKException*) {
        return nullptr;
    }
}

ZKString* modalKey() { return "_ZKRunsModalEntry"_zk; }

} // namespace

ZKActionQueue::Batch::Batch() {
    if (batchDepth++ == 0 && !runningQueue())
        logsOfBatch()->removeAllObjects();
}

ZKActionQueue::Batch::~Batch() { --batchDepth; }

ZKActionQueue* ZKActionQueue::getRunningQueue() { return runningQueue(); }

// It may have run another one that waits already, and be about to open the next file.
ZKActionQueue* ZKActionQueue::getActingQueue() {
    // If B waits for the user while its caller A is still in the midst of the action that ran it,
    // A is the answer: its state remains Acts until that action returns.
    ZKActionQueue* queue = runningQueue();
    while (queue && queue->isWaiting())
        queue = queue->_caller;
    return queue;
}

// -- Reading

ZKRef<ZKActionQueue> ZKActionQueue::createForScript(ZKFilePath* path) {
    ZKString* name = path->getLastPathComponent();
    // Only the ending "xml" is dropped; any other stays part of the log's name.
    if (name->hasPathExtension("xml"_zk))
        name = name->getStringByDeletingPathExtension();
    ZKFilePath* log =
        path->getDirectory()->getPathToFileWithNameAndType(ZKString::createWithFormat("%@.log", name), "txt"_zk);
    ZKRef<ZKActionQueue> queue = ZKNew<ZKActionQueue>();
    queue->setLogFilePath(ZKOwnFilePath::createWithPosixPath(log->getPosixPath(), path));
    return queue;
}

namespace {

[[noreturn]] void raise(const char* reason) { ZKRaiseException("ScriptingException", "%s", reason); }

// In either form of a property list.
bool isList(ZKFilePath* path) {
    ZKData* data = ZKData::createWithContentsOfFile(path);
    if (!data)
        return false;
    if (ZKCast<ZKList>(ZKPropertyListParser::parseData(data)))
        return true;
    const ZKLockedBytes bytes(data);
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    // For files that don't parse, the tag that comes first decides. A missing tag gives npos, the
    // largest value: an array without any dict counts as a list, and a text with neither doesn't.
    return text.find("<array") < text.find("<dict");
}

void copyParameters(ZKDictionary* entry, ZKAction* action) {
    for (ZKString* key : ZKEach<ZKString>(entry->getKeys()))
        if (!key->isEqual("action"_zk))
            action->getUserInfo()->setObjectForKey(entry->getObjectForKey(key), key);
}

ZKRef<ZKAction> createAction(ZKDictionary* entry, ZKList* defaults) {
    if (!entry)
        raise("An action has to be a 'dict'");
    auto* name = entry->getObjectForKey<ZKString>("action"_zk);
    if (!name)
        ZKRaiseException("ScriptingException", "Action %@ has no entry 'action'", entry->getObjectDescription());
    ZKRef<ZKAction> action = ZKAction::actionWithName(name);
    // Defaults go in first and the entry's own values last, so the latter win. Among several
    // defaults of the same name, the later one wins.
    for (int32_t index = 0; defaults && index < defaults->getCount(); ++index) {
        auto* defaultEntry = ZKCast<ZKDictionary>(defaults->getObjectAtIndex(index));
        if (!defaultEntry)
            raise("A default entry has to be a 'dict'");
        if (name->isEqual(defaultEntry->getObjectForKey("action"_zk)))
            copyParameters(defaultEntry, action);
    }
    copyParameters(entry, action);
    return action;
}

} // namespace

void ZKActionQueue::readScript(ZKFilePath* path) {
    std::string failure;
    ZKDictionary* script = ZKDictionary::createWithHandwrittenFile(path, failure);
    // Asked only after reading has failed, to give a more fitting reason than a parse error.
    if (!script && isList(path))
        raise("The root entry has to be a 'dict'");
    if (!script)
        ZKRaiseException("ScriptingException", "Parsing XML property list failed.%s%@", failure.empty() ? "" : "\n\n",
                         ZKString::createWithUTF8String(failure));
    ZKObject* entries = script->getObjectForKey("actions"_zk);
    if (!entries)
        raise("No 'actions' found.");
    auto* list = ZKCast<ZKList>(entries);
    if (!list)
        raise("Value of 'actions' is not an array");
    const ZKRef<ZKList> actions = ZKNew<ZKList>();
    for (int32_t index = 0; index < list->getCount(); ++index)
        actions->addObject(createAction(ZKCast<ZKDictionary>(list->getObjectAtIndex(index)),
                                        script->getObjectForKey<ZKList>("defaults"_zk)));
    // Set only when all entries have been read: a script that raises leaves the former actions as
    // they were.
    _actions = actions;
}

ZKList* ZKActionQueue::getActions() const {
    ZKAssert(_actions);
    return _actions;
}

// Null before the first action, when the index is -1, and once the index has passed the last.
ZKAction* ZKActionQueue::getCurrentAction() const {
    const bool isAction = _actions && _currentIndex >= 0 && _currentIndex < _actions->getCount();
    return isAction ? _actions->getObjectAtIndex<ZKAction>(_currentIndex) : nullptr;
}

bool ZKActionQueue::isToSaveNext() {
    using Use = ZKUseOfDocuments;
    for (int32_t index = _currentIndex + 1; index < _actions->getCount(); ++index) {
        const Use use = ZKApplication::getApplication()->getUseOfDocuments(_actions->getObjectAtIndex<ZKAction>(index));
        // Actions that use no document, or merely work on the present one, are passed over; the
        // first of another kind decides. If none follows, the question goes to the caller, whose
        // actions come next.
        if (use != Use::None && use != Use::WorksOn)
            return use == Use::Saves && !_documents.hasOwnToSave();
    }
    return _caller && _caller->isToSaveNext();
}

// With two actions left, of which one is ZKTerminateApplication, the answer is true; with only
// that one left, it is false.
bool ZKActionQueue::hasWorkLeft() const {
    for (int32_t index = _currentIndex + 1; index < getActions()->getCount(); ++index)
        if (!_actions->getObjectAtIndex<ZKAction>(index)->getName()->isEqual("ZKTerminateApplication"_zk))
            return true;
    return false;
}

// -- Running

void ZKActionQueue::run() {
    ZKAssert(_actions);
    // stop() drops the reference of the chain, which may be the last one, while this method still
    // needs its members.
    const ZKRef<ZKActionQueue> self = this;
    // Only the first call begins the script; a later one finds the index at the action that has
    // waited.
    if (_currentIndex < 0) {
        ZKApplication::getApplication()->scriptWillBegin();
        deleteFormerLog(_logFilePath);
        // Asked before this queue enters the chain, or it might find itself instead of its caller.
        if (ZKActionQueue* caller = getActingQueue())
            _documents = caller->_documents.lend();
        else
            _documents.followCommand();
    }
    // A queue that resumes is at the head already and must not be entered twice, as it would
    // become its own caller.
    if (runningQueue() != this)
        _caller = std::exchange(runningQueue(), self);
    if (isWaiting()) {
        _documents.noteClosedByUser();
        _hasUserAnswered = true;
    }
    _state = Acts;
    try {
        while (_state == Acts)
            runNextAction();
    } catch (ZKException* exception) {
        ZKString* reason = exception->getReason();
        ZKString* message =
            reason
                ? ZKString::createWithFormatString(ZKLocalizedString("Running script failed: %@", "Scripting"), reason)
                : ZKLocalizedString("Running script failed.", "Scripting");
        // Fails before the alert is shown, so that the log is written and the queue is out of the
        // chain while the user reads.
        fail(message);
        ZKApplication::getApplication()->runAlertPanel(ZKLocalizedString("Scripting", "Scripting"), message);
    }
    // A queue that merely waits returns here without touching its caller.
    if (_state == Ended)
        continueCaller();
}

// It waits only if this one has let the user do something; else it is about to go on by itself.
void ZKActionQueue::continueCaller() {
    // By now this queue has left the chain. An acting caller is still inside its action further up
    // the call stack and needs only its documents back; one that waits for a script has returned
    // long ago and must be run again.
    if (ZKActionQueue* acting = getActingQueue()) {
        acting->_documents.takeBack(_documents);
    } else if (const ZKRef<ZKActionQueue> caller = runningQueue(); caller && caller->_state == WaitsForScript) {
        caller->_documents.takeBack(_documents);
        caller->run();
    }
}

void ZKActionQueue::runNextAction() {
    // With three actions, the script ends when the index is 2. An empty one ends at once, as -1 >=
    // -1.
    if (_currentIndex >= _actions->getCount() - 1)
        return stop();
    performNextAction();
    // The action may have ended this very script, and that must not be overwritten, or the loop in
    // run() would go on.
    if (_state != Ended)
        _state = getStateAfterAction();
}

ZKActionQueue::State ZKActionQueue::getStateAfterAction() const {
    // Another queue at the head means that the action has started a script which hasn't ended yet.
    if (runningQueue() != this)
        return WaitsForScript;
    ZKAction* action = getCurrentAction();
    return action && action->getUserInfo()->containsKey(modalKey()) ? WaitsForUser : Acts;
}

void ZKActionQueue::performNextAction() {
    ZKAssert(_actions);
    // Advanced before the action is performed, so that the action itself, and whatever it calls,
    // finds itself as the current one.
    if (_currentIndex < _actions->getCount())
        ++_currentIndex;
    const ZKRef<ZKAction> action = getCurrentAction();
    if (!action)
        return;
    ZKPoolScope pool;
    const ZKRef<ZKApplication> application = ZKApplication::getApplication();
    using Answer = ZKDocumentsOfScript::Answer;
    // The documents decide first whether the action may reach its target: it can be skipped, or
    // end the script.
    const Answer answer = _documents.prepareFor(application->getUseOfDocuments(action));
    if (answer == Answer::Perform) {
        const ZKRef<ZKResponder> target = application->getActionTarget();
        target->performAction(action);
    } else if (answer == Answer::SkipAsHandedOver) {
        logSkippedAction("%@ has been skipped: until ZKCloseDocument, actions are for the document that the user has "
                         "edited.");
    } else if (answer == Answer::SkipAsOfUser) {
        logSkippedAction("%@ has been skipped: the script has opened others, and this document is the user's.");
    } else if (answer == Answer::End) {
        failForClosedDocument();
    }
    // Done after skipped actions as well, and before the documents follow, so that they see the
    // state after the pending work.
    ZKRunPostEventProcessing(nullptr);
    _documents.followCommand();
}

// Once is enough for whoever has written the script.
void ZKActionQueue::logSkippedAction(const char* format) {
    if (!std::exchange(_hasLoggedSkippedAction, true))
        logFailure(ZKString::createWithFormat(format, getCurrentAction()->getName()));
}

// The log is all for a script that runs by itself: nobody may be there to answer.
void ZKActionQueue::failForClosedDocument() {
    ZKString* reason = ZKLocalizedString("The document has been closed.", "Application");
    fail(reason);
    if (_hasUserAnswered)
        ZKApplication::getApplication()->runAlertPanel(ZKLocalizedString("Scripting", "Scripting"), reason);
}

void ZKActionQueue::markCurrentActionRunsModal() {
    // The mark lies in the action's user info, where getStateAfterAction() looks for it as soon as
    // the action returns.
    if (ZKAction* action = getCurrentAction())
        action->getUserInfo()->setObjectForKey(ZKNumber::createWithBool(true), modalKey());
}

// A script that it has run may still wait for the user, and goes on.
void ZKActionQueue::stop() {
    const ZKRef<ZKActionQueue> self = this;
    _state = Ended;
    const bool wasRunningQueue = runningQueue() == this;
    // Walks the references themselves, so that the queue can be taken out anywhere: if C was run
    // by B and B by A, stopping B makes A the caller of C. A queue that has left the chain isn't
    // found, and a second stop changes nothing.
    ZKRef<ZKActionQueue>* place = &runningQueue();
    while (*place && *place != this)
        place = &(*place)->_caller;
    if (*place)
        *place = std::exchange(_caller, nullptr);
    // The rest is for the innermost script; one taken out from further up leaves the running one
    // undisturbed.
    if (!wasRunningQueue)
        return;
    if (ZKApplication* application = ZKApplication::getApplication())
        application->scriptDidEnd();
    // Emptied before it is called, so the settings are taken back once for each time they were
    // kept.
    if (const ZKRef<ZKActionQueue> caller = runningQueue(); caller && caller->_takeBackSettings)
        std::exchange(caller->_takeBackSettings, nullptr)();
}

// One that waits for the user has not run this one: he has.
void ZKActionQueue::fail(ZKString* reason) {
    // Read beforehand, because stop() clears it.
    const ZKRef<ZKActionQueue> caller = _caller;
    logFailure(reason);
    stop();
    if (caller && caller->_state != WaitsForUser)
        caller->fail(reason);
}

void ZKActionQueue::endScriptOfAction(ZKString* reason) {
    if (const ZKRef<ZKActionQueue> queue = getActingQueue())
        queue->fail(reason);
}

ZKDocument* ZKActionQueue::getDocumentOfAction() {
    const ZKActionQueue* queue = getActingQueue();
    return queue ? queue->_documents.getMeant() : nullptr;
}

void ZKActionQueue::noteOpenedDocument(ZKDocument* document) {
    if (ZKActionQueue* queue = getActingQueue())
        queue->_documents.noteOpened(document);
}

void ZKActionQueue::leaveOutDocumentOfAction() {
    if (ZKActionQueue* queue = getActingQueue())
        queue->_documents.leaveOut();
}

void ZKActionQueue::endAll() {
    // Each pass takes at least the head out of the chain, and fail() may take its callers along,
    // so the loop comes to an end.
    while (const ZKRef<ZKActionQueue> queue = getRunningQueue()) {
        if (queue->hasWorkLeft())
            queue->fail(ZKLocalizedString("The script was ended before it had done all.", "Scripting"));
        else
            queue->stop();
    }
}

void ZKActionQueue::failWithProgram() {
    logFailure(ZKLocalizedString("The program was ended before the script had done all.", "Scripting"));
}

// Leaves out this queue itself, and only writes logs and sets the status; the chain stays as it
// is.
void ZKActionQueue::failCallersWithProgram() {
    for (ZKActionQueue* caller = _caller; caller; caller = caller->_caller)
        if (caller->hasWorkLeft())
            caller->failWithProgram();
}

void ZKActionQueue::logFailure(ZKString* reason) {
    // Without a reason nothing is written, but the exit status still tells of the failure.
    if (reason)
        log("%@", reason);
    ZKTask::getCurrentTask()->setTerminationStatus(EXIT_FAILURE);
}

// -- The log

// What a script or a file is called stays on the line that tells of it. The same script may have more to tell in
// another queue before this one ends, so that none keeps the file open.
void ZKActionQueue::logText(ZKString* text) {
    const ZKRef<ZKFile> file = _logFilePath ? openLog(_logFilePath) : nullptr;
    if (!file)
        return;
    std::string line = text->getUTF8String();
    if (line.ends_with('\n'))
        line.pop_back();
    // Line breaks inside become spaces: "a\nb\n" is written as "a b" and one line end. The cast
    // matters for UTF-8, whose bytes from 0x80 up would be negative in a signed char and be
    // replaced, too.
    std::ranges::replace_if(
        line, [](char character) { return static_cast<unsigned char>(character) < ' '; }, ' ');
    // An empty text adds no line, while a lone line break gives an empty one.
    if (text->getLength() > 0)
        line += '\n';
    file->writeBytes(line.data(), static_cast<int32_t>(line.size()));
    file->close();
}
