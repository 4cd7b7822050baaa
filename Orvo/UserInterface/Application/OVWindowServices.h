#pragma once

#include "Common/UserInterface/Views/SXViewPasteboard.h"
#include "Orvo/Engine/OVServices.h"

/// Asks in windows, as long as there is a desktop, and shares the clipboard with other programs.
class OVWindowServices : public OVServices {
public:
    int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override;
    ZKList* chooseFiles(ZKList* fileTypes) override;
    SXPasteboard* getPasteboard() override { return &_pasteboard; }

private:
    SXViewPasteboard _pasteboard{ZKPasteboard::getGeneralPasteboard()};
};
