#pragma once

#include "ZKAudio/UserInterface/ZKAudioProcessorController.h"
#include "ZKAudio/UserInterface/ZKGenericAudioParameterCtrl.h"
#include "ZKFoundation/Collections/ZKListOf.h"

/// The editor of every processor that names no other: a row for each parameter.
class ZKGenericAudioProcessorCtrl : public ZKAudioProcessorController {
    ZK_OBJECT(ZKGenericAudioProcessorCtrl, ZKAudioProcessorController)
public:
    void loadView() override;
    void closeAndDetach() override;
    void parameterDidChange(int32_t index) override;
    void updateFromProcessor() override;

    /// The height is an estimate: each row says itself how high it is.
    virtual ZKSize getParameterRowSize() { return {330, 20}; }
    virtual ZKSize getParameterRowSpacing() { return {6, 6}; }
    virtual ZKSize getMargins() { return {12, 12}; }
    /// Fills the view with the rows and answers how large it must be.
    virtual ZKSize layoutParameterControls(ZKView* view);
    /// At the frame's place, with its width. Answers the frame that it got.
    virtual ZKRect addParameterControl(int32_t index, ZKView* superview, ZKRect frame);
    /// New and autoreleased.
    virtual ZKGenericAudioParameterCtrl* createParameterControl(int32_t index);

private:
    ZKListOf<ZKGenericAudioParameterCtrl> _parameterControllers;
};
