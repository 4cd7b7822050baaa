#pragma once

#include "ZKFoundation/ZKForward.h"

#include <cstdint>

/// Tells of the bars at rising positions in quarter notes, by the time signatures of an analysis (ZTPosValue2).
class SXBarWalk {
public:
    explicit SXBarWalk(ZKList* signatures);

    void goTo(double beat);
    // Where the walk stands.
    double getBeatsPerBar() const { return _beatsPerBar; }
    double getStartOfBar(double beat) const;
    double getEndOfBar(double beat) const { return getStartOfBar(beat) + _beatsPerBar; }

private:
    ZKList* _signatures;
    int32_t _next = 0;
    double _start = 0;
    double _beatsPerBar = 4;
};
