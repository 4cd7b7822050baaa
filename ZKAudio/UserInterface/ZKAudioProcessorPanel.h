#pragma once

#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorEdits.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

/// The window with the editor of one processor, which has no more than one.
class ZKAudioProcessorPanel : public ZKWindowController, public ZKAudioProcessorControllerDelegate {
    ZK_OBJECT(ZKAudioProcessorPanel, ZKWindowController)
public:
    void releaseObjects() override;

    /// What the user does there is recorded in the song of that object.
    static void showPanelForProcessor(ZKAudioProcessor* processor, ZKModelObject* songObject = nullptr);
    /// Null when it has none.
    static ZKAudioProcessorPanel* getPanelForProcessor(ZKAudioProcessor* processor);

    /// An open window shows the new one's editor.
    void setProcessor(ZKAudioProcessor* processor, ZKModelObject* songObject = nullptr);
    ZKAudioProcessor* getProcessor() const { return _processor; }

    /// Never null while there is a processor.
    ZKAudioProcessorEdits* getEdits() const { return _edits; }
    void processorControllerSetParameterValue(ZKAudioProcessorController* controller, float value, int32_t index,
                                              ZKActionPhase phase) override;

    /// Gives the editor and its window so many pixels more. False while the window is closed.
    bool growEditor(ZKSize growth);

    void openWindow() override;
    void windowDidBecomeKey() override;
    void windowDidClose() override;

private:
    static void idle(void* panel);

    ZKRef<ZKAudioProcessorController> createController();
    void showController();
    void removeController();

    ZKRef<ZKAudioProcessorController> _controller; ///< while the window is open
    ZKRef<ZKAudioProcessor> _processor;
    ZKRef<ZKAudioProcessorEdits> _edits;
    ZKRef<ZKTimer> _timer;
};
