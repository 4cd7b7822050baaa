/*
 * Shows the load of the default audio device as a bar in a small shared window. Opening the window
 * builds the controls and starts a timer, whose action comes back through performAction and
 * refreshes the bar. The timer runs on while the window is hidden, but then the bar is left alone.
 */
#include "ZKAudio/UserInterface/Mixer/ZKSystemLoadPanel.h"

#include "ZKAudio/Devices/ZKAudioDevice.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(ZKSystemLoadPanel);

namespace {

ZKString* updateActionName() { return "ZKSystemLoadUpdateAction"_zk; }

ZKString* localized(const char* text) { return ZKLocalizedString(text, "SystemLoad"); }

} // namespace

ZKSystemLoadPanel* ZKSystemLoadPanel::getSharedPanel() {
    // The reference is detached and never released, so the panel lives until the program ends.
    static ZKSystemLoadPanel* const panel = ZKNew<ZKSystemLoadPanel>().detach();
    return panel;
}

void ZKSystemLoadPanel::openWindow() {
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Closable | ZKWindow::Floating);
    ZKWindow* window = getWindow();
    ZKAssertNamed(window, "_window");
    window->setWidthSizable(false);
    window->setHeightSizable(false);

    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setFrame({12, 12, 90, 20});
    label->setTitle(localized("Processor:"));
    window->addSubview(label);

    _deviceBar = ZKNew<ZKProgressBar>();
    _deviceBar->setFrame({108, 12, 120, 20});
    _deviceBar->setMinValue(0);
    _deviceBar->setMaxValue(1);
    window->addSubview(_deviceBar);

    // The bar ends at 108 + 120 = 228, and 12 more for the margin give 240; the height is 12 + 20
    // + 12 = 44.
    window->setContentSize({240, 44});
    window->setTitle(localized("System Load"));
    // Opening the window again keeps the timer there is, as a second one would refresh the bar
    // twice as often.
    if (!_updateTimer)
        _updateTimer = ZKTimer::scheduledTimerWithActionName(updateActionName(), this, 1, true);
    update();
}

void ZKSystemLoadPanel::releaseObjects() {
    // Stopped first, so that no action arrives once the base class has let go of its objects.
    if (_updateTimer)
        _updateTimer->invalidate();
    Inherited::releaseObjects();
}

void ZKSystemLoadPanel::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual(updateActionName()))
        Inherited::performAction(action);
    else if (isWindowVisible())
        update();
}

void ZKSystemLoadPanel::update() {
    ZKAssertNamed(_deviceBar, "_deviceBar != 0");
    ZKAudioDevice* device = ZKAudioDevice::getDefaultDevice();
    // Without a device the bar stays empty, and a negative load counts as 0: -1 shows 0, while 0.4
    // shows 0.4.
    _deviceBar->setFloatValue(device ? std::max(device->getProcessorLoad(), 0.0f) : 0);
}
