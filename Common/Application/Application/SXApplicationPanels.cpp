#include "Common/Application/Application/SXApplicationPanels.h"

#include "Common/Application/Assistants/SXEditAssistantPanel.h"

namespace {

SXEditAssistantPanel* getPanel(int32_t assistant) {
    if (assistant == SXPanelServices::CorrectPitch)
        return SXCorrectPitchPanel::getSharedPanel();
    return SXQuantizeTimePanel::getSharedPanel();
}

} // namespace

void SXApplicationPanels::openEditAssistant(int32_t assistant, SXZoroView* view) {
    getPanel(assistant)->showForView(view);
}

void SXApplicationPanels::applyEditAssistant(int32_t assistant, SXZoroView* view) {
    getPanel(assistant)->applyToView(view);
}
