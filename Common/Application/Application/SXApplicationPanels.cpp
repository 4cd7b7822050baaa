/*
 * Hands requests for panels on to the panels themselves: choosing a region of a sound file makes a
 * new panel for the call and runs it modally, while opening or applying an assistant goes to a
 * shared panel picked by number.
 */
#include "Common/Application/Application/SXApplicationPanels.h"

#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/UserInterface/ZKSoundFileRegionPanel.h"

namespace {

SXEditAssistantPanel* getPanel(int32_t assistant) {
    if (assistant == SXPanelServices::CorrectPitch)
        return SXCorrectPitchPanel::getSharedPanel();
    // Any number other than CorrectPitch ends here.
    return SXQuantizeTimePanel::getSharedPanel();
}

} // namespace

SXPanelServices::Region SXApplicationPanels::chooseRegion(ZKSoundFile* soundFile) {
    const ZKRef<ZKSoundFileRegionPanel> panel = ZKSoundFileRegionPanel::create();
    panel->setCopyMode(false);
    const bool isCancelled = panel->runModalForSoundFile(soundFile) == ZKSoundFileRegionPanel::Cancelled;
    // The local reference keeps the panel past its closing, as the time stamps are read from it
    // afterwards, even when the user cancelled.
    panel->closeAndDetach();
    return {isCancelled, panel->getUserTimeStamp(), panel->getStartTimeStamp(), panel->getStopTimeStamp()};
}

void SXApplicationPanels::openEditAssistant(int32_t assistant, SXZoroView* view) {
    getPanel(assistant)->showForView(view);
}

void SXApplicationPanels::applyEditAssistant(int32_t assistant, SXZoroView* view) {
    getPanel(assistant)->applyToView(view);
}
