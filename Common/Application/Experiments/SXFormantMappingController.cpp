/*
 * Builds the window in which a formant mapping curve is drawn, and turns the actions of its
 * controls into calls on the mapping view. The shared controller opens its window when it is first
 * asked for; openWindow creates the content view first, since the controls and the mapping view
 * are added to it. Actions arrive by name in performAction, which changes the view or its size and
 * then redraws. Loading a sound goes another way: it fills the sample buffer and leaves the view
 * alone.
 */
#include "Common/Application/Experiments/SXFormantMappingController.h"

#include "Common/Application/Experiments/SXExperimentWindow.h"
#include "Common/Application/Experiments/SXFormantMappingView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXFormantMappingController);

namespace {

constexpr ZKSize plotSize{600, 600};
constexpr float topOfPlot = 62;

ZKRef<ZKNumberFormatter> makeFormatter(int32_t precision) {
    ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setPrecision(precision);
    return formatter;
}

} // namespace

SXFormantMappingController* SXFormantMappingController::getSharedController() {
    // The static is set up once, and detach gives up the reference without releasing it, so the
    // controller lives until the program ends.
    static SXFormantMappingController* const controller = [] {
        ZKRef<SXFormantMappingController> shared = ZKNew<SXFormantMappingController>();
        shared->openWindow();
        return shared.detach();
    }();
    return controller;
}

// -- The window

template <class Control>
ZKRef<Control> SXFormantMappingController::addControl(ZKRect frame, const char* title, const char* actionName) {
    ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    control->setTitle(ZKString::createWithCString(title));
    // Without an action name the control gets no responder; labels and number fields are made that
    // way.
    if (actionName) {
        control->setActionName(ZKString::createWithCString(actionName));
        control->setResponder(this);
    }
    _content->addSubview(control);
    return control;
}

ZKRef<ZKTextField> SXFormantMappingController::addField(ZKRect frame, float value, ZKNumberFormatter* formatter) {
    ZKRef<ZKTextField> field = addControl<ZKTextField>(frame, "");
    field->setFormatter(formatter);
    field->setDragAndEditEnabled(true);
    field->setFloatValue(value);
    return field;
}

void SXFormantMappingController::openWindow() {
    openWindowWithStyleMask(ZKWindow::DocumentStyle);
    // The mapping view takes 600 by 600 below the 62 for the controls, with a margin of 2 on the
    // left, right and bottom: 604 by 664.
    _content = SXAddContentView(getWindow(), {plotSize.width + 4, topOfPlot + plotSize.height + 2});
    getWindow()->setFrameOrigin({400, 400});
    getWindow()->setTitle("Formant Mapping"_zk);

    _mappingActiveSwitch = addControl<ZKSwitchButton>({20, 5, 100, 20}, "Mapping Active", "UpdateTheTestView");
    _mappingActiveSwitch->setIntValue(1);
    _resetButton = addControl<ZKButton>({20, 30, 100, 20}, "Reset", "ResetValues");
    _spectrumButton = addControl<ZKButton>({170, 30, 100, 20}, "Spectrum", "LoadSpectrum");
    _frequencySwitch = addControl<ZKSwitchButton>({580, 30, 100, 20}, " ", "ShowFrequencyMapping");

    addControl<ZKLabel>({140, 5, 100, 20}, "Spectral Boost")->setTextAlignment(1);
    addControl<ZKLabel>({300, 5, 100, 20}, "Hi Freq Limit")->setTextAlignment(1);
    addControl<ZKLabel>({300, 30, 100, 20}, "Factor Limit")->setTextAlignment(1);
    _boostField = addField({250, 5, 60, 20}, 1, makeFormatter(2));
    const ZKRef<ZKNumberFormatter> frequency = makeFormatter(1);
    frequency->setUnit("KHz");
    frequency->setMinValue(1);
    frequency->setMaxValue(20);
    _highLimitField = addField({410, 5, 60, 20}, 20, frequency);
    const ZKRef<ZKNumberFormatter> factor = makeFormatter(2);
    factor->setMinValue(0);
    factor->setMaxValue(1);
    _factorLimitField = addField({410, 30, 60, 20}, 0.5F, factor);

    _mappingView = ZKNew<SXFormantMappingView>();
    _content->addSubview(_mappingView);
    // Gives the view its first frame, so it has to come after the view is made.
    showFrequencyMapping(false);
}

void SXFormantMappingController::showFrequencyMapping(bool isShown) {
    // The plot of bins begins at x 650 in the view, so at a width of 600 it is out of sight and at
    // 1200 it shows.
    const float width = isShown ? 2 * plotSize.width : plotSize.width;
    // The height is read back, as it also holds the room for the window's bars.
    getWindow()->setContentSize({width + 4, getWindow()->getContentSize().height});
    _mappingView->setFrame({2, topOfPlot, width, plotSize.height});
}

void SXFormantMappingController::redraw() {
    _mappingView->setNeedsDisplay();
    getWindow()->displayIfNeeded();
}

// -- Actions

void SXFormantMappingController::performAction(ZKAction* action) {
    // An action without a name becomes an empty string, matches none of the names below and goes
    // to the base class.
    const std::string name = action->getName() ? action->getName()->getUTF8String() : "";
    if (name == "LoadSpectrum")
        return loadSpectrum();
    if (name == "ResetValues") {
        _mappingView->resetMappingTable();
        _mappingView->resetCurve();
    } else if (name == "ShowFrequencyMapping") {
        showFrequencyMapping(_frequencySwitch->getIntValue() != 0);
    } else if (name != "UpdateTheTestView") {
        return Inherited::performAction(action);
    }
    // UpdateTheTestView has no branch of its own and comes straight here.
    redraw();
}

void SXFormantMappingController::loadSpectrum() {
    constexpr int32_t sampleCount = 2048;
    const ZKRef<ZKFilePath> path = ZKApplication::getApplication()
                                       ->runOpenPanel(nullptr, ZKSoundFile::getWritableFileTypes(), false, false)
                                       ->getFirstObject<ZKFilePath>();
    const ZKRef<ZKSoundFile> file = path ? ZKSoundFile::soundFileWithPath(path) : nullptr;
    if (!file)
        return;
    // The samples are read into a vector of their own, so that a failed read keeps those of the
    // last file.
    std::vector<float> samples(sampleCount);
    if (file->getSamplesOfChannelForRange(samples.data(), 0, 0, sampleCount))
        _sampleBuffer = std::move(samples);
}
