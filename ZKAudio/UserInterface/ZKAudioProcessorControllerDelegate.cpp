/*
 * Writes the value straight to the controller's processor in whatever phase, without registering
 * undo, and drops it when the controller has no processor.
 */
#include "ZKAudio/UserInterface/ZKAudioProcessorControllerDelegate.h"

#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"

void ZKAudioProcessorControllerDelegate::processorControllerSetParameterValue(ZKAudioProcessorController* controller,
                                                                              float value, int32_t index,
                                                                              ZKActionPhase) {
    if (ZKAudioProcessor* processor = controller->getProcessor())
        processor->setParameterValue(value, index);
}
