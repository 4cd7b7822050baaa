#pragma once

#include "tests/Common/Model/SampleSourceWave.h"

#include <cmath>
#include <functional>

/// Other pitches than those of the notes.
namespace SamplePitches {

inline ZKData* makeData(const std::vector<float>& values) {
    return ZKData::createWithBytes(values.data(), static_cast<int32_t>(values.size() * sizeof(float)));
}

/// Gives a stretch of the recording another pitch, in cents over the seconds since its start.
inline void set(SXSourceWave* sourceWave, double startTime, double length,
                const std::function<double(double)>& getPitch) {
    const double frameRate = SXSourceWave::analysisFrameRate;
    std::vector<float> pitches;
    for (int32_t frame = 0; frame < length * frameRate; ++frame)
        pitches.push_back(static_cast<float>(getPitch(frame / frameRate)));
    const std::vector<float> ones(pitches.size(), 1);
    sourceWave->_setPitchDetectionValues(makeData(ones), makeData(pitches), makeData(ones),
                                         static_cast<int32_t>(startTime * frameRate),
                                         static_cast<int32_t>(pitches.size()));
}

/// Gives the whole recording a voice: it glides from note to note, trembles, and rests.
inline void sing(SXSourceWave* sourceWave) {
    std::vector<float> periods, pitches, weights;
    for (int32_t frame = 0; frame <= sourceWave->getFrameCount(); ++frame) {
        const double time = frame / SXSourceWave::analysisFrameRate;
        const double note = std::floor(time / SampleSourceWave::noteLength);
        const double part = time / SampleSourceWave::noteLength - note;
        const double glide = 100 * std::min(part * 8, 1.0);
        pitches.push_back(static_cast<float>(5900 + 100 * note + glide + 20 * std::sin(time * 34)));
        periods.push_back(SampleSourceWave::sampleRate / ZTToneScale::centsToHertz(pitches.back()));
        weights.push_back(static_cast<float>(0.2 + 0.8 * std::sin(part * 3.14)));
    }
    sourceWave->_setPitchDetectionValues(makeData(periods), makeData(pitches), makeData(weights), 0,
                                         static_cast<int32_t>(pitches.size()));
}

/// Two notes in turn, ten a second.
inline double trill(double seconds) { return std::fmod(seconds, 0.2) < 0.1 ? 6000 : 6200; }

} // namespace SamplePitches
