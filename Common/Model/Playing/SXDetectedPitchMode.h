#pragma once

#include "Common/Model/Playing/SXPlayFactors.h"
#include "Common/Model/Playing/SXPlayMode.h"

class SXPlayTables;

/// A tone at the pitch that the analysis has found, in place of the recording.
class SXDetectedPitchMode : public SXPlayMode {
public:
    SXDetectedPitchMode();

    void restart() noexcept override;
    int32_t render(const SXPlayPassage& passage) noexcept override;

private:
    bool update(const SXPlayPassage& passage, double songTime) noexcept;

    const SXPlayTables& _tables;
    bool _isRunning = false;
    int32_t _countdown = 0;
    SXRamp _level;
    SXRamp _frequency;
    SXGlide _pitchFactor;
    float _phase = 0;
};
