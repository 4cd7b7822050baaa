/*
 * Records calls that take edits back, groups them into steps and runs them for undo and redo.
 * Registered calls collect in the current frame until closeCurrentFrame() moves it to the undo
 * stack and empties the redo stack. perform() runs a frame's calls backwards; what they register
 * meanwhile fills a new frame, which goes to the opposite stack. Each frame also carries a
 * document state, and comparing the present one with the state at the last save tells whether the
 * document is edited.
 */
#include "ZKFoundation/Model/ZKUndoManager.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKScopeExit.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <string_view>
#include <unordered_set>

ZK_DESCRIBE(ZKUndoManager);

namespace {

int32_t defaultLevelsOfUndo = 25;

ZKRef<ZKUndoManager>& currentUndoManager() {
    // Created on first use and not deleted, so no static destructor releases the manager while the
    // program exits.
    static auto* const manager = new ZKRef<ZKUndoManager>;
    return *manager;
}

void post(ZKString* notificationName, ZKUndoManager* sender) {
    ZKNotificationCenter::getDefaultCenter()->postNotification(notificationName, sender, nullptr, ZKPostNow);
}

void postFrameChange(ZKUndoManager* sender) { post("ZKUndoManagerStackFrameDidChangeNotification"_zk, sender); }

// One call that fails must not keep an undo step from being finished.
template <class Call>
void callOrLog(Call call) {
    // Catches ZKException alone; any other C++ exception still passes through to the caller.
    try {
        call();
    } catch (ZKException* exception) {
        exception->log();
    }
}

/// What a user action registers once. A drag asks for the same calls at each step of the mouse, for every note.
class CallsRegisteredOnce : public ZKList {
public:
    /// False when that method of that target is there.
    bool addCall(ZKMethodInvocation* invocation) {
        // Arguments do not count, so the first call wins. If a drag moves a value from 10 to 20 to
        // 30, the call that restores 10 is kept and the one for 20 refused, and undo returns to
        // where the drag began.
        if (!_calls.insert(invocation).second)
            return false;
        addObject(invocation);
        return true;
    }
    void removeAllCalls() {
        // Set and list are emptied together. An entry left in the set would make addCall() refuse
        // the first such call of the next step.
        _calls.clear();
        removeAllObjects();
    }

private:
    // Has to agree with IsSameCall: both use the target's identity and the characters of the
    // method name, so equal names at different addresses still match.
    struct Hash {
        size_t operator()(const ZKMethodInvocation* call) const {
            return std::hash<ZKObject*>()(call->getTarget()) ^ std::hash<std::string_view>()(call->getMethodName());
        }
    };
    struct IsSameCall {
        bool operator()(const ZKMethodInvocation* a, const ZKMethodInvocation* b) const {
            return a->getTarget() == b->getTarget() && std::string_view(a->getMethodName()) == b->getMethodName();
        }
    };
    std::unordered_set<ZKMethodInvocation*, Hash, IsSameCall> _calls;
};

// The cast holds because the constructor fills _invocationsRegisteredOnce with this type; nothing
// else may be put there.
CallsRegisteredOnce* asCallsRegisteredOnce(ZKList* calls) { return static_cast<CallsRegisteredOnce*>(calls); }

// With the action name "Move" and the format "Undo %@" the title reads "Undo Move" before
// translation. Without a frame or a name it is the plain title.
ZKString* titleForFrame(ZKUndoStackFrame* frame, const char* plainTitle, const char* titleFormat) {
    if (!frame || !frame->getActionName())
        return ZKLocalizedString(plainTitle, "UndoManager");
    return ZKString::createWithFormatString(ZKLocalizedString(titleFormat, "UndoManager"), frame->getActionName());
}

ZKList* titlesForFrames(ZKList* stack, const char* plainTitle, const char* titleFormat) {
    ZKRef<ZKList> titles = ZKNew<ZKList>();
    // Runs from the end, where the latest step lies, so the first title belongs to the step that
    // would be performed next.
    for (int32_t index = stack->getCount() - 1; index >= 0; --index)
        titles->addObject(titleForFrame(stack->getObjectAtIndex<ZKUndoStackFrame>(index), plainTitle, titleFormat));
    return titles.autorelease();
}

void appendInvocations(ZKString* description, ZKUndoStackFrame* frame) {
    constexpr int32_t maximum = 30;
    for (int32_t index = 0; index < std::min(frame->getMethodInvocationCount(), maximum); ++index)
        description->appendFormat("    %@\n", frame->getMethodInvocations()->getObjectAtIndex(index));
}

} // namespace

ZKUndoManager* ZKUndoManager::getCurrentUndoManager() { return currentUndoManager(); }

void ZKUndoManager::setCurrentUndoManager(ZKUndoManager* undoManager) { currentUndoManager() = undoManager; }

void ZKUndoManager::setDefaultLevelsOfUndo(int32_t levels) {
    // With 0 levels, dropFramesBeyondLevels() would throw away each step as soon as it was closed.
    // The new default reaches managers constructed later, not existing ones.
    ZKAssert(levels > 0);
    defaultLevelsOfUndo = levels;
}

ZKUndoManager::ZKUndoManager() : _levelsOfUndo(defaultLevelsOfUndo) {
    _invocationsRegisteredOnce = ZKNew<CallsRegisteredOnce>();
}

void ZKUndoManager::initObject() {
    Inherited::initObject();
    startFrame();
}

void ZKUndoManager::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // The decoding order must match encodeWithCoder(). An archived level count below 1 is raised
    // to 1, so the latest step can be kept.
    _levelsOfUndo = std::max(coder->decodeInt(), 1);
    _undoStack = coder->decodeObjectOfKind<ZKList>();
    _redoStack = coder->decodeObjectOfKind<ZKList>();
    if (auto* frame = coder->decodeObjectOfKind<ZKUndoStackFrame>())
        _currentFrame = frame;
}

void ZKUndoManager::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeInt(_levelsOfUndo);
    coder->encodeObject(_undoStack);
    coder->encodeObject(_redoStack);
    coder->encodeObject(_currentFrame);
}

// -- Recording

void ZKUndoManager::registerUndoInvocation(ZKMethodInvocation* invocation) { addMethodInvocation(invocation); }

namespace {

/// The document may have been saved in the middle of a step, as from a MIDI desk while the mouse drags.
void leaveSavedState(ZKUndoStackFrame* frame, uint64_t savedState) {
    // A frame is made here just for the state it brings. Without the change, a step that was saved
    // halfway would still match _savedState and isEdited() would answer false.
    if (frame->getDocumentState() == savedState)
        frame->setDocumentState(ZKNew<ZKUndoStackFrame>()->getDocumentState());
}

} // namespace

void ZKUndoManager::registerUndoInvocationOnce(ZKMethodInvocation* invocation) {
    // Tested before addCall(). Otherwise a call refused during a pause would be remembered as
    // registered, and the same call after the pause would be missing from the frame.
    if (_isRegistrationDisabled || ZKUndoPause::isPaused(this))
        return;
    if (asCallsRegisteredOnce(_invocationsRegisteredOnce)->addCall(invocation))
        addMethodInvocation(invocation);
    else
        leaveSavedState(_currentFrame, _savedState); // the document has changed all the same
}

void ZKUndoManager::addMethodInvocation(ZKMethodInvocation* invocation) {
    if (_isRegistrationDisabled || ZKUndoPause::isPaused(this))
        return;
    leaveSavedState(_currentFrame, _savedState);
    _currentFrame->addMethodInvocation(invocation);
}

// -- The current frame

void ZKUndoManager::startFrame() {
    _currentFrame = ZKNew<ZKUndoStackFrame>();
    // The memory of calls covers one frame. The next step needs its own first call for the same
    // target and method.
    asCallsRegisteredOnce(_invocationsRegisteredOnce)->removeAllCalls();
}

void ZKUndoManager::setActionName(ZKString* actionName) { _currentFrame->setActionName(actionName); }

void ZKUndoManager::setActionNameIfNone(ZKString* actionName) {
    if (!_currentFrame->getActionName())
        setActionName(actionName);
}

bool ZKUndoManager::hasUncommittedChanges() { return getCurrentFrameInvocationCount() > 0; }

int32_t ZKUndoManager::getCurrentFrameInvocationCount() {
    return _currentFrame ? _currentFrame->getMethodInvocationCount() : 0;
}

void ZKUndoManager::truncateCurrentFrame(int32_t count) {
    _currentFrame->truncateToCount(count);
    // A call that survived the cut may now be registered a second time. That does no harm to the
    // result, since calls run backwards and the oldest value is restored last.
    asCallsRegisteredOnce(_invocationsRegisteredOnce)->removeAllCalls(); // they may be gone
}

void ZKUndoManager::discardCurrentFrame() {
    // What the frame's edits did to the document stays; only the way back is gone.
    const bool wasSaved = _savedState == _currentFrame->getDocumentState();
    startFrame();
    // The saved state was that of the frame just dropped, and no frame would answer it again.
    // Marking anew keeps the document unedited.
    if (wasSaved)
        markAsSaved();
}

void ZKUndoManager::undoCurrentFrame() {
    if (_isPerforming || !hasUncommittedChanges())
        return;
    const ZKRef<ZKList> frames = ZKList::createWithObjects(_currentFrame.get());
    startFrame();
    // The inverse stack is a throwaway list, so taking back an open step leaves nothing to redo.
    // The frame was put in its own list before startFrame() replaced it.
    perform(frames, ZKNew<ZKList>().autorelease(), false);
}

// Splits the open frame. With five calls and a count of 2, the last three become a closed step of
// the same name, and the first two remain in the current frame.
void ZKUndoManager::closeCallsAfter(int32_t count) {
    if (_isPerforming || getCurrentFrameInvocationCount() <= count)
        return;
    const ZKRef<ZKUndoStackFrame> begun = _currentFrame;
    startFrame();
    setActionName(begun->getActionName());
    for (int32_t index = count; index < begun->getMethodInvocationCount(); ++index)
        _currentFrame->addMethodInvocation(begun->getMethodInvocations()->getObjectAtIndex<ZKMethodInvocation>(index));
    // Cut after the loop has read the later calls, and put back as current after closing, because
    // closeCurrentFrame() starts an empty frame.
    begun->truncateToCount(count);
    closeCurrentFrame();
    _currentFrame = begun;
}

void ZKUndoManager::closeCurrentFrame() {
    // While performing, perform() files the frame itself. Closing it here would put it on the undo
    // stack and empty the redo stack in the middle of a redo.
    if (_isPerforming)
        return;
    const bool hasChanges = hasUncommittedChanges();
    if (hasChanges) {
        _undoStack.add(_currentFrame);
        startFrame();
        _redoStack.removeAll();
        dropFramesBeyondLevels();
    } else {
        _currentFrame->setActionName(nullptr); // of a step that has changed nothing
    }
    // Registration that was turned off lasts no longer than the step, even one without changes.
    _isRegistrationDisabled = false;
    if (hasChanges)
        postFrameChange(this);
}

// Joins the open changes to the last step if that step still has the state the caller got last
// time. Say a first call answers 7 and the step is closed; the next one, with open changes of
// state 8, passes 7, merges both and answers 8. Closing then yields one step instead of two.
uint64_t ZKUndoManager::continueLastFrame(uint64_t state) {
    if (!hasUncommittedChanges())
        return state; // the last step may be anybody's
    const ZKRef<ZKUndoStackFrame> last = getLastUndoFrame();
    // A step that ends at the saved state is not extended, or undo could no longer stop at the
    // saved document.
    if (last && last->getDocumentState() == state && state != _savedState) {
        for (ZKMethodInvocation* invocation : ZKEach<ZKMethodInvocation>(_currentFrame->getMethodInvocations()))
            last->addMethodInvocation(invocation);
        last->setDocumentState(_currentFrame->getDocumentState());
        _undoStack.removeAtIndex(_undoStack.getCount() - 1);
        _currentFrame = last;
    }
    return getDocumentState();
}

void ZKUndoManager::dropFramesBeyondLevels() {
    while (_undoStack.getCount() > _levelsOfUndo) {
        // Remembers the state reached once all remaining steps are undone. With 25 levels, the
        // 26th step drops the first, whose state then stands for the bottom of the stack.
        _oldestState = _undoStack.getFirst()->getDocumentState();
        _undoStack.removeAtIndex(0);
    }
}

// -- Undo and redo

bool ZKUndoManager::canUndo() { return _undoStack.getCount() > 0; }

bool ZKUndoManager::canRedo() { return _redoStack.getCount() > 0; }

void ZKUndoManager::undo() {
    if (_isPerforming || !canUndo())
        return;
    if (hasUncommittedChanges()) {
        ZKLog("ZKUndoManager: Current undo frame collected changes before performing undo.");
        // Open changes become the latest step, and it is this step that gets undone.
        closeCurrentFrame();
    }
    perform(_undoStack, _redoStack, false);
}

void ZKUndoManager::redo() {
    if (_isPerforming || !canRedo())
        return;
    if (hasUncommittedChanges()) {
        // A new change leaves nothing to make again.
        ZKLog("ZKUndoManager: Current undo frame collected changes before performing redo.");
        closeCurrentFrame();
        // Closing has emptied the redo stack, so perform() would find no frame.
        return;
    }
    perform(_redoStack, _undoStack, true);
}

void ZKUndoManager::perform(ZKList* stack, ZKList* inverseStack, bool isRedo) {
    // Keeps the manager alive while calls and observers run. Declared before the scope exit, it is
    // destroyed after it, so _isPerforming can still be reset.
    const ZKRef<ZKUndoManager> self = this;
    _isPerforming = true;
    _isRegistrationDisabled = false; // by a step that has changed nothing
    const ZKScopeExit end([this] { _isPerforming = false; });
    post("ZKUndoManagerWillPerformNotification"_zk, this);
    ZKRef<ZKUndoStackFrame> frame = stack->getLastObject<ZKUndoStackFrame>();
    ZKAssert(frame);
    // Taken out first: what they register goes into another frame, and never makes this one longer.
    const ZKRef<ZKList> invocations = ZKNew<ZKList>();
    frame->getMethodInvocations()->moveAllObjectsToFrontOfList(invocations);
    while (invocations->getCount() > 0) {
        ZKRef<ZKMethodInvocation> invocation = invocations->getLastObject<ZKMethodInvocation>();
        // Last registered, first run, so each call meets the document as it was right after its
        // own edit.
        invocations->removeLastObject();
        if (invocation)
            callOrLog([&] { invocation->invoke(); });
    }
    callOrLog([&] { post("ZKUndoManagerWillFinishPerformingNotification"_zk, this); });

    if (isRedo)
        _currentFrame->setActionName(frame->getActionName());
    if (hasUncommittedChanges()) {
        // The edits that took the step back have registered how to make it again.
        _currentFrame->setActionName(frame->getActionName());
        // The inverse frame takes over the state. After saving at state 5, undo shows the state
        // below it and the document counts as edited; redo brings 5 back, and it matches the save
        // again.
        _currentFrame->setDocumentState(frame->getDocumentState());
        inverseStack->addObject(_currentFrame);
        startFrame();
    }
    // The frame stayed on its stack during the calls. One of them may have emptied that stack,
    // hence the tolerant removal.
    stack->removeObjectIfPresent(frame);
    callOrLog([&] { post("ZKUndoManagerDidPerformNotification"_zk, this); });
    postFrameChange(this);
}

void ZKUndoManager::removeAllRedoActions() {
    _redoStack.removeAll();
    postFrameChange(this);
}

void ZKUndoManager::removeAllActions() {
    _undoStack.removeAll();
    _redoStack.removeAll();
    startFrame();
    // Comes after the clearing: getDocumentState() then answers _oldestState, which becomes the
    // saved state, so isEdited() answers false.
    markAsSaved();
    postFrameChange(this);
}

ZKUndoStackFrame* ZKUndoManager::getLastUndoFrame() { return _undoStack.getLast(); }

ZKUndoStackFrame* ZKUndoManager::getLastRedoFrame() { return _redoStack.getLast(); }

ZKString* ZKUndoManager::getUndoMenuItemTitle() { return titleForFrame(getLastUndoFrame(), "Undo", "Undo %@"); }

ZKString* ZKUndoManager::getRedoMenuItemTitle() { return titleForFrame(getLastRedoFrame(), "Redo", "Redo %@"); }

ZKList* ZKUndoManager::getUndoMenuItemTitles() { return titlesForFrames(_undoStack, "Undo", "Undo %@"); }

ZKList* ZKUndoManager::getRedoMenuItemTitles() { return titlesForFrames(_redoStack, "Redo", "Redo %@"); }

// -- What differs from the saved document

uint64_t ZKUndoManager::getDocumentState() {
    // Open changes come first, then the last closed step, and with neither the state left by
    // dropped steps.
    if (hasUncommittedChanges())
        return _currentFrame->getDocumentState();
    return canUndo() ? getLastUndoFrame()->getDocumentState() : _oldestState;
}

void ZKUndoManager::markAsSaved() { _savedState = getDocumentState(); }

bool ZKUndoManager::isEdited() { return getDocumentState() != _savedState; }

ZKString* ZKUndoManager::getDebugDescription() {
    ZKRef<ZKString> description = ZKNew<ZKString>();
    description->appendCString("Current Frame: \n");
    appendInvocations(description, _currentFrame);
    constexpr int32_t shownCount = 3; // the last ones
    const int32_t count = _undoStack.getCount();
    // Newest first: of five frames it shows 4, 3 and 2. With fewer than three, the lower bound
    // stops at 0.
    for (int32_t index = count - 1; index >= std::max(count - shownCount, 0); --index) {
        description->appendFormat("Frame %i: \n", index);
        appendInvocations(description, _undoStack[index]);
    }
    return description.autorelease();
}
