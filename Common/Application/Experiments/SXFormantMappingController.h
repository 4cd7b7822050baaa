#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

#include <vector>

class SXFormantMappingView;

/// A window for experiments: the user draws how the formants of a sound are moved. Nothing plays it yet.
class SXFormantMappingController : public ZKWindowController {
    ZK_OBJECT(SXFormantMappingController, ZKWindowController)
public:
    /// With its window, which is there from the first time on.
    static SXFormantMappingController* getSharedController();

    void openWindow() override;
    void performAction(ZKAction* action) override;
    /// Takes the first samples of a sound file that the user chooses.
    void loadSpectrum();

    SXFormantMappingView* getMappingView() const { return _mappingView; }
    const std::vector<float>& getSamples() const { return _sampleBuffer; }

private:
    template <class Control>
    ZKRef<Control> addControl(ZKRect frame, const char* title, const char* actionName = nullptr);
    ZKRef<ZKTextField> addField(ZKRect frame, float value, ZKNumberFormatter* formatter);
    void showFrequencyMapping(bool isShown);
    void redraw();

    ZKRef<ZKView> _content;
    ZKRef<SXFormantMappingView> _mappingView;
    ZKRef<ZKSwitchButton> _mappingActiveSwitch;
    ZKRef<ZKButton> _resetButton;
    ZKRef<ZKButton> _spectrumButton;
    ZKRef<ZKSwitchButton> _frequencySwitch;
    ZKRef<ZKTextField> _boostField;
    ZKRef<ZKTextField> _highLimitField;
    ZKRef<ZKTextField> _factorLimitField;
    std::vector<float> _sampleBuffer; ///< empty before there was a file
};
