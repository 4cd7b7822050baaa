/*
 * Follows a list of time signatures and computes bar lines from the last one it has passed. goTo()
 * never steps back, so beats must come in rising order, and the bar functions answer for the
 * signature where the walk stands.
 */
#include "Common/Model/SourceWaves/SXBarWalk.h"

#include "Common/Model/Curves/ZTPosValue2.h"
#include "ZKFoundation/ZKFoundation.h"

#include <cmath>

SXBarWalk::SXBarWalk(ZKList* signatures) : _signatures(signatures) { goTo(0); }

// What a damaged file says of its bars is taken for 4/4.
void SXBarWalk::goTo(double beat) {
    while (_next < _signatures->getCount()) {
        const auto* signature = _signatures->getObjectAtIndex<ZTPosValue2>(_next);
        if (_next > 0 && signature->getPosition() > beat) // the first one counts from the beginning
            return;
        _start = _next > 0 ? signature->getPosition() : 0;
        const int32_t numerator = ZKTruncate(signature->getValue());
        const int32_t denominator = ZKTruncate(signature->getValue2());
        // 6/8 gives 4.0 * 6 / 8 = 3 quarter notes.
        _beatsPerBar = numerator > 0 && denominator > 0 ? 4.0 * numerator / denominator : 4;
        ++_next;
    }
}

double SXBarWalk::getStartOfBar(double beat) const {
    // From a start at 3 with 4 beats a bar, beat 9.5 gives 3 + 4 * floor(1.625) = 7.
    return _start + _beatsPerBar * std::floor((beat - _start) / _beatsPerBar);
}
