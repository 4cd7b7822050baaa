#include "ZKAudio/UserInterface/ZKAudioEffectPanels.h"

#include "ZKAudio/UserInterface/ZKAudioProcessorPanel.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

/// Null when it is not open.
ZKAudioProcessorPanel* findPanel(ZKAudioProcessor* processor) {
    ZKAudioProcessorPanel* panel = ZKAudioProcessorPanel::getPanelForProcessor(processor);
    return panel && panel->getWindow() ? panel : nullptr;
}

} // namespace

ZKString* ZKAudioEffectPanels::getInfo(ZKString* key) {
    ZKApplication* application = ZKApplication::getApplication();
    ZKDictionary* info = application ? application->getInfoDictionary() : nullptr;
    return info ? info->getObjectForKey<ZKString>(key) : nullptr;
}

bool ZKAudioEffectPanels::isEditorShown(ZKAudioProcessor* processor) { return findPanel(processor); }

bool ZKAudioEffectPanels::growEditor(ZKAudioProcessor* processor, ZKSize growth) {
    ZKAudioProcessorPanel* panel = findPanel(processor);
    return panel && panel->growEditor(growth);
}

void ZKAudioEffectPanels::redrawEditor(ZKAudioProcessor* processor) {
    if (ZKAudioProcessorPanel* panel = findPanel(processor))
        panel->getWindow()->setNeedsDisplay();
}
