#pragma once

class ZKAudioProcessor;

/// A window in which the user works at a processor. It posts "ZKAudioProcessorPanelDidBecomeKeyNotification" when it
/// gets the keyboard: then the mixer keeps the processor's track playing.
class ZKAudioProcessorEditor {
public:
    virtual ~ZKAudioProcessorEditor() = default;
    virtual ZKAudioProcessor* getProcessor() = 0;
};
