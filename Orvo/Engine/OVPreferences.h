#pragma once

#include "Common/Model/Preferences/SXPreferences.h"

/// The instrument keeps whole phrases in memory, whatever the preferences say.
class OVPreferences : public SXPreferences {
    ZK_OBJECT(OVPreferences, SXPreferences)
public:
    void applyAudioCacheDuration() override {}
};
