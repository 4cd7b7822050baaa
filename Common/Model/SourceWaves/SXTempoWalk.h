#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

/// Tells the seconds of rising positions in quarter notes, by a list of tempo changes (ZTPosValue, in quarter notes a
/// minute).
class SXTempoWalk {
public:
    /// Without changes the tempo is 120.
    explicit SXTempoWalk(ZKList* tempoChanges);

    double getTimeAtBeat(double beat);
    // Where the walk stands.
    double getTempo() const { return _tempo; }
    double getSecondsPerBeat() const { return 60 / _tempo; }

private:
    ZKList* _tempoChanges;
    int32_t _nextIndex = 1;
    double _tempo = 120;
    double _lastBeat = 0;
    double _lastTime = 0;
};
