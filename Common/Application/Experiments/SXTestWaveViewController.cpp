/*
 * Opens a window with a row of controls above a scrolling wave view and passes their settings on
 * to it. The controls share one action with this object as its responder; performAction picks it
 * out, and updateWaveView reads the track count and two of the switches anew and hands them over
 * as one set of options. openWindow has to come first, as it makes the view and the controls.
 */
#include "Common/Application/Experiments/SXTestWaveViewController.h"

#include "Common/Application/Experiments/SXExperimentWindow.h"
#include "Common/Application/Experiments/SXTestWaveView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXTestWaveViewController);

SXTestWaveViewController* SXTestWaveViewController::getSharedController() {
    // Made once, at the first call; later calls return the same pointer.
    static SXTestWaveViewController* const controller = ZKNew<SXTestWaveViewController>().detach();
    return controller;
}

// -- The window

template <class Control>
ZKRef<Control> SXTestWaveViewController::addControl(ZKRect frame) {
    ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    // One name for all controls, which has to match the one that performAction looks for.
    control->setActionName("UpdateTheTestWaveView"_zk);
    control->setResponder(this);
    _content->addSubview(control);
    return control;
}

ZKRef<ZKSwitchButton> SXTestWaveViewController::addSwitch(float x, const char* title) {
    ZKRef<ZKSwitchButton> button = addControl<ZKSwitchButton>({x, 5, 90, 20});
    button->setTitle(ZKString::createWithCString(title));
    return button;
}

void SXTestWaveViewController::openWindow() {
    constexpr ZKSize size{1830, 620};
    constexpr float topOfView = 30;
    openWindowWithStyleMask(ZKWindow::DocumentStyle);
    // addControl puts its controls in here, so the content has to be there before them.
    _content = SXAddContentView(getWindow(), size);
    getWindow()->setFrameOrigin({50, 520});
    getWindow()->setTitle("Wave View"_zk);

    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({0, topOfView, size.width, size.height - topOfView});
    scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    scrollView->setHasHorizontalScroller(true);
    scrollView->setHasVerticalScroller(true);
    scrollView->setKeepsSpaceForWindowResizeButton(true);
    scrollView->addZoomButtons();
    _waveView = ZKNew<SXTestWaveView>();
    _waveView->setFrame({0, 0, size.width, 570});
    scrollView->setDocumentView(_waveView);
    _content->addSubview(scrollView);

    _trackCountField = addControl<ZKTextField>({30, 5, 50, 18});
    _trackCountField->setTextAlignment(2);
    _trackCountField->setIntValue(1);
    _separateSwitch = addSwitch(86, "Separate");
    _syncPhaseSwitch = addSwitch(182, "Sync Phase");
    _stereoSwitch = addSwitch(278, "Stereo");
    // Comes after the scroll view has taken the wave view, as scrolling to the beginning needs it.
    _waveView->attachArrangement();
}

// -- What it shows

void SXTestWaveViewController::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqualToCString("UpdateTheTestWaveView"))
        Inherited::performAction(action);
    else if (isWindowVisible())
        updateWaveView();
}

void SXTestWaveViewController::updateWaveView() {
    _waveView->setOptions({.trackCount = _trackCountField->getIntValue(),
                           .syncsPhase = _syncPhaseSwitch->getIntValue() != 0,
                           .isStereo = _stereoSwitch->getIntValue() != 0});
    // Draws at once, so the options have to be set before.
    _waveView->followPlayStart();
}
