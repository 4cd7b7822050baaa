#pragma once

#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorControllerDelegate.h"
#include "ZKUserInterface/Windows/ZKViewController.h"

/// The editor of one audio processor.
///
/// What the user changes goes to the delegate. What has changed in the processor, from whatever thread, is told to
/// `parameterDidChange` when the user interface has time: whoever shows the editor calls `idle` many times a second.
class ZKAudioProcessorController : public ZKViewController {
    ZK_OBJECT(ZKAudioProcessorController, ZKViewController)
public:
    void initObject() override;
    void releaseObjects() override;

    virtual void setProcessor(ZKAudioProcessor* processor);
    virtual ZKAudioProcessor* getProcessor() { return _processor; }
    /// Not retained. Without one the user can change nothing.
    void setDelegate(ZKAudioProcessorControllerDelegate* delegate) { _delegate = delegate; }

    virtual void setProcessorParameterAtIndex(float value, int32_t index, ZKActionPhase phase);
    /// The same, and undo takes it back. Without an undo manager nothing does.
    virtual void editProcessorParameterAtIndex(float value, int32_t index, ZKUndoManager* undoManager,
                                               ZKActionPhase phase);

    virtual void idle() { dispatchParameterChanges(); }
    virtual void dispatchParameterChanges();
    /// Subclasses show the value that the processor has now.
    virtual void parameterDidChange(int32_t index) {}
    /// Subclasses show all of them.
    virtual void updateFromProcessor() {}

private:
    void setParameter(float value, int32_t index);
    void editParameter(float value, int32_t index, ZKObject* undoManager);

    ZKAudioProcessorControllerDelegate* _delegate = nullptr;
    ZKRef<ZKStorage> _changedParameters; ///< a flag for each parameter, which the processor sets
    ZKRef<ZKAudioProcessor> _processor;
};
