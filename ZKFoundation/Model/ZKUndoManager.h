#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Model/ZKUndoStackFrame.h"

/// Takes user actions back and makes them again.
///
/// Each edit registers the call that reverses it. What one user action registers collects in the current frame, which
/// the application closes when the action ends. Undo makes the calls of the newest frame, last first; the edits that
/// they are register their own inverses, and those become the redo frame.
class ZKUndoManager : public ZKObject {
    ZK_OBJECT(ZKUndoManager, ZKObject)
public:
    /// The undo manager that the user's undo and redo commands address, or null.
    static ZKUndoManager* getCurrentUndoManager();
    static void setCurrentUndoManager(ZKUndoManager* undoManager);
    /// For undo managers that are made from now on.
    static void setDefaultLevelsOfUndo(int32_t levels);

    ZKUndoManager();

    // -- Recording; `registerUndo` and its kin end here

    void registerUndoInvocation(ZKMethodInvocation* invocation) override;
    /// Records nothing when this user action has already registered that method of that target here.
    void registerUndoInvocationOnce(ZKMethodInvocation* invocation) override;
    void addMethodInvocation(ZKMethodInvocation* invocation);
    void disableUndoRegistration() { _isRegistrationDisabled = true; }
    void enableUndoRegistration() { _isRegistrationDisabled = false; }
    bool isUndoRegistrationDisabled() const { return _isRegistrationDisabled; }

    // -- The current frame

    void setActionName(ZKString* actionName);
    void setActionNameIfNone(ZKString* actionName);
    int32_t getCurrentFrameInvocationCount();
    void truncateCurrentFrame(int32_t count);
    void discardCurrentFrame();
    /// Takes back what this user action has done so far, as if it had not begun: what could be redone still can.
    void undoCurrentFrame();
    /// Makes a step of all but the first calls of the user action, which goes on: somebody else has changed something
    /// meanwhile, which stays when the user gives up.
    void closeCallsAfter(int32_t count);
    /// Ends the user action. Registration is on again afterwards. While a step is undone or redone this does nothing:
    /// whoever asks the user something meanwhile must not cut it in two.
    void closeCurrentFrame();
    bool hasUncommittedChanges();
    /// Makes one step of the last one and what was done since, if that one has led to the given state of the document
    /// and the user hasn't saved it there. Answers to which state the step leads; the given one where nothing was done.
    uint64_t continueLastFrame(uint64_t state);

    // -- Undo and redo

    void undo();
    void redo();
    bool canUndo();
    bool canRedo();
    void removeAllRedoActions();
    void removeAllActions();
    ZKUndoStackFrame* getLastUndoFrame();
    ZKUndoStackFrame* getLastRedoFrame();
    bool isNamingActions() { return false; }

    ZKString* getUndoMenuItemTitle();
    ZKString* getRedoMenuItemTitle();
    /// One title a frame, newest first.
    ZKList* getUndoMenuItemTitles();
    ZKList* getRedoMenuItemTitles();

    // -- What differs from the saved document

    void markAsSaved();
    bool isEdited();

    ZKString* getDebugDescription();

    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    void perform(ZKList* stack, ZKList* inverseStack, bool isRedo);
    void startFrame();
    void dropFramesBeyondLevels();
    uint64_t getDocumentState();

    int32_t _levelsOfUndo;
    ZKListOf<ZKUndoStackFrame> _undoStack;
    ZKListOf<ZKUndoStackFrame> _redoStack;
    ZKRef<ZKUndoStackFrame> _currentFrame;
    ZKListOf<ZKMethodInvocation> _invocationsRegisteredOnce;
    bool _isRegistrationDisabled = false;
    bool _isPerforming = false;
    /// The document below the oldest frame, and the document as it was saved.
    uint64_t _oldestState = 0;
    uint64_t _savedState = 0;
};
