#pragma once

#include "Common/Model/Playing/SXPlayParameters.h"

/// How the application wants everything played just now. It writes the values when they change; the audio thread reads
/// them once a buffer.
struct SXPlaySettings {
    static SXPlaySettings& get();

    SXMovingValue<bool> isExporting = false;
    SXMovingValue<bool> alwaysUsesBestQuality = false;
    SXMovingValue<bool> processesStereoChannelsSeparately = false;
    SXMovingValue<bool> playsOriginal = false;      ///< the recordings as they are
    SXMovingValue<bool> playsDetectedPitch = false; ///< tones in place of the recordings
    SXMovingValue<bool> drivesPosition = false;     ///< the user moves the position by hand
};
