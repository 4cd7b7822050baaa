#pragma once

#include "Common/Application/SoundLibrary/SXSoundbank.h"

/// A library of this program's own maker, with a page on his web site.
class SXTarvinoxSoundbank : public SXSoundbank {
    ZK_OBJECT(SXTarvinoxSoundbank, SXSoundbank)
public:
    ZKString* getVendorTitle() override;
    ZKURL* getProductWebSiteURL() override;
};
