#pragma once

#include "Common/Model/Playing/SXPlayFactors.h"
#include "Common/Model/Playing/SXPlayMode.h"

class SXPlayTables;

/// A tone at the pitch that the analysis has found, in place of the recording.
class SXDetectedPitchMode : public SXPlayMode {
public:
    SXDetectedPitchMode();

protected:
    bool begin(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t update(const SXPlayPassage& passage, int32_t frame) noexcept override;
    int32_t play(const SXPlayPassage& passage, int32_t frame, int32_t count) noexcept override;

private:
    const SXPlayTables& _tables;
    SXRamp _level;
    SXRamp _frequency;
    SXGlide _pitchFactor;
    float _phase = 0;
};
