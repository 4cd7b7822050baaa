#pragma once

#include "ZKUserInterface/Application/ZKAction.h"

class ZKAudioProcessorController;

/// Takes what the user does to the parameters of a processor. A host that records the movements of the controls puts
/// one of its own here.
class ZKAudioProcessorControllerDelegate {
public:
    virtual ~ZKAudioProcessorControllerDelegate() = default;
    /// Sets the value on the processor. The phase says where the movement of the control stands.
    virtual void processorControllerSetParameterValue(ZKAudioProcessorController* controller, float value,
                                                      int32_t index, ZKActionPhase phase);
};
