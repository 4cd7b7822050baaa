#pragma once

#include "tests/Common/Model/SampleSourceWave.h"

#include <cmath>
#include <functional>

/// Other pitches than those of the notes.
namespace SamplePitches {

/// Gives a stretch of the recording another pitch, in cents over the seconds since its start.
inline void set(SXSourceWave* sourceWave, double startTime, double length,
                const std::function<double(double)>& getPitch) {
    const double frameRate = SXSourceWave::analysisFrameRate;
    std::vector<float> pitches;
    for (int32_t frame = 0; frame < length * frameRate; ++frame)
        pitches.push_back(static_cast<float>(getPitch(frame / frameRate)));
    const std::vector<float> ones(pitches.size(), 1);
    const auto getData = [](const std::vector<float>& values) {
        return ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(float)));
    };
    sourceWave->_setPitchDetectionValues(getData(ones), getData(pitches), getData(ones),
                                         static_cast<int32_t>(startTime * frameRate),
                                         static_cast<int32_t>(pitches.size()));
}

/// Two notes in turn, ten a second.
inline double trill(double seconds) { return std::fmod(seconds, 0.2) < 0.1 ? 6000 : 6200; }

} // namespace SamplePitches
