#pragma once

#include "Common/Application/Documents/SXPanelServices.h"

/// The panels that documents and their windows open in the editing application. In use while it lives.
class SXApplicationPanels : public SXPanelServices {
public:
    SXApplicationPanels() { install(this); }
    ~SXApplicationPanels() override { install(nullptr); }
    SXApplicationPanels(const SXApplicationPanels&) = delete;
    SXApplicationPanels& operator=(const SXApplicationPanels&) = delete;

    Region chooseRegion(ZKSoundFile* soundFile) override;
    void openEditAssistant(int32_t assistant, SXZoroView* view) override;
    void applyEditAssistant(int32_t assistant, SXZoroView* view) override;
};
