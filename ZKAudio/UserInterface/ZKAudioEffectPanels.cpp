#include "ZKAudio/UserInterface/ZKAudioEffectPanels.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKAudio/UserInterface/ZKAudioProcessorPanel.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

/// Null when it is not open.
ZKAudioProcessorPanel* findPanel(ZKAudioProcessor* processor) {
    ZKAudioProcessorPanel* panel = ZKAudioProcessorPanel::getPanelForProcessor(processor);
    return panel && panel->getWindow() ? panel : nullptr;
}

/// With an open menu, or with work that shows how far it is. What is dragged in another window gives the pointer back
/// with the button.
bool isPointerKept() {
    ZKApplication* application = ZKApplication::getApplication();
    if (!application)
        return false;
    for (ZKRootView* rootView : ZKEach<ZKRootView>(application->getRootViews())) {
        const platform::Window* platformWindow = rootView->getPlatformWindow();
        ZKWindow* window = rootView->getAssignedWindow();
        const bool isPopUp = window && window->getStyleMask() & (ZKWindow::Menu | ZKWindow::PopUp);
        const bool isAtWork = window && window == application->getActivityWindow();
        if ((isPopUp || isAtWork) && platformWindow && platformWindow->holdsPointer())
            return true;
    }
    return false;
}

} // namespace

ZKString* ZKAudioEffectPanels::getInfo(ZKString* key) {
    ZKApplication* application = ZKApplication::getApplication();
    ZKDictionary* info = application ? application->getInfoDictionary() : nullptr;
    return info ? info->getObjectForKey<ZKString>(key) : nullptr;
}

// An effect may ask something and wait for the answer: what keeps the pointer would keep it from him, for ever.
bool ZKAudioEffectPanels::canEditorWork(ZKAudioProcessor* processor) {
    return findPanel(processor) && !isPointerKept();
}

ZKSize ZKAudioEffectPanels::getSizeInWindow(ZKSize dots) {
    const platform::PixelRect size = platform::WindowSystem::currentScale().toPixels(
        platform::PixelRect{0, 0, ZKTruncate(dots.width), ZKTruncate(dots.height)});
    return {static_cast<float>(size.width), static_cast<float>(size.height)};
}

bool ZKAudioEffectPanels::growEditor(ZKAudioProcessor* processor, ZKSize growth) {
    ZKAudioProcessorPanel* panel = findPanel(processor);
    return panel && panel->growEditor(growth);
}

void ZKAudioEffectPanels::redrawEditor(ZKAudioProcessor* processor) {
    if (ZKAudioProcessorPanel* panel = findPanel(processor))
        panel->getWindow()->setNeedsDisplay();
}
