#pragma once

#include "Orvo/Engine/OVServices.h"

/// Asks in windows, as long as there is a desktop.
class OVWindowServices : public OVServices {
public:
    int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override;
    ZKList* chooseFiles(ZKList* fileTypes) override;
};
