#include "Common/Model/Detection/SXTempoDetection.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <cmath>

namespace {

/// How far onsets lie from the sixteenths of a tempo on average, in sixteenths. Strong ones count more.
double getDistanceFromGrid(const SXSeparations& onsets, double quarterNotesPerMinute, double firstBeat) {
    const double sixteenthsPerSecond = quarterNotesPerMinute / 60 * 4;
    double distance = 0;
    double weight = 0;
    for (const ZKRef<SXRawNoteSeparation>& onset : onsets) {
        const double place = (onset->getTime() - firstBeat) * sixteenthsPerSecond;
        distance += std::abs(place - std::round(place)) * onset->getStrength();
        weight += onset->getStrength();
    }
    return weight > 0 ? distance / weight : 0.5;
}

/// The tempo at which a sound has a whole number of beats, if it is nearly the detected one and the onsets keep it as
/// well: 0 for none.
float getTempoOfWholeBeats(const SXSeparations& onsets, double duration, const SXDetectedTempo& detected) {
    constexpr double leastBeatCount = 3;
    constexpr double greatestChange = 0.01;
    constexpr double tolerance = 0.03; // in sixteenths
    const double beatCount = std::round(duration * detected.quarterNotesPerMinute / 60);
    const double tempo = 60 * beatCount / duration;
    if (beatCount < leastBeatCount || std::abs(tempo / detected.quarterNotesPerMinute - 1) > greatestChange)
        return 0;
    const double distance = getDistanceFromGrid(onsets, detected.quarterNotesPerMinute, detected.firstBeat);
    return getDistanceFromGrid(onsets, tempo, 0) <= distance + tolerance ? static_cast<float>(tempo) : 0;
}

} // namespace

void SXSourceWave::detectTempoFromOnsets() {
    const SXSeparations onsets = getSeparationsOfList(_onsets);
    std::optional<SXDetectedTempo> detected = detectTempo(onsets, _duration, _frameCount, _frameRate);
    if (!detected)
        return;

    // A short sound whose length nearly is a whole number of beats was cut as a loop, unless it was only played so
    // long, and its onsets leave those beats. So was one whose onsets lie on the beats of its length, and better than
    // on those detected. Onsets that have nothing to do with a grid lie a quarter of its step away.
    constexpr double longestLoop = 30; // seconds
    constexpr double greatestDistance = 0.15;
    constexpr double tolerance = 0.1;
    const float loopTempo = getTempoFromLength();
    const float ratio = loopTempo / detected->quarterNotesPerMinute;
    const auto isAbout = [&](float other) { return std::max(ratio / other, other / ratio) < 1.02f; };
    const double distance = getDistanceFromGrid(onsets, loopTempo, 0);
    const double detectedDistance = getDistanceFromGrid(onsets, detected->quarterNotesPerMinute, detected->firstBeat);
    const auto keepsTempoOfLength = [&] { // though its notes may all sound a little late
        return std::min(distance, getDistanceFromGrid(onsets, loopTempo, detected->firstBeat)) <=
               detectedDistance + tolerance;
    };
    const bool isOnBeatsOfLength = distance < greatestDistance && distance < detectedDistance;
    const bool isCutOnBeats = isAbout(1) ? keepsTempoOfLength() : !isAbout(0.5f) && !isAbout(2) && isOnBeatsOfLength;
    if (_duration <= longestLoop) {
        if (isCutOnBeats)
            detected = {std::trunc(loopTempo * 10 + 0.5f) / 10, 0};
        else if (const float tempo = getTempoOfWholeBeats(onsets, _duration, *detected); tempo > 0)
            detected = {tempo, 0};
    }

    const ZKRef<SXBarTimeDefinition> definition = ZKNew<SXBarTimeDefinition>();
    definition->_setSignatureNum(4);
    definition->_setSignatureDenom(4);
    definition->_setTempo(std::clamp<double>(detected->quarterNotesPerMinute, SXLowestTempo, SXHighestTempo));
    definition->_setExternalTime(detected->firstBeat);
    definition->_setExternalTimeAnchor(detected->firstBeat);
    _timeTrack->takeBarDefinition(definition, detected->firstBeat);
}
