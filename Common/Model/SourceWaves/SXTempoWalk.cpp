/*
 * Adds up seconds over the tempo changes already passed, moving forward only, so beats must be
 * asked for in rising order.
 */
#include "Common/Model/SourceWaves/SXTempoWalk.h"

#include "Common/Model/Curves/ZTPosValue.h"
#include "ZKFoundation/Collections/ZKList.h"

SXTempoWalk::SXTempoWalk(ZKList* tempoChanges) : _tempoChanges(tempoChanges) {
    if (const auto* first = tempoChanges ? tempoChanges->getFirstObject<ZTPosValue>() : nullptr)
        _tempo = first->getValue();
}

double SXTempoWalk::getTimeAtBeat(double beat) {
    for (; _tempoChanges && _nextIndex < _tempoChanges->getCount(); ++_nextIndex) {
        const auto* change = _tempoChanges->getObjectAtIndex<ZTPosValue>(_nextIndex);
        if (change->getPosition() > beat)
            break;
        // The old tempo must still hold here: at 120, a change at beat 4 adds 4 * 0.5 = 2 seconds.
        _lastTime += (change->getPosition() - _lastBeat) * getSecondsPerBeat();
        _lastBeat = change->getPosition();
        _tempo = change->getValue();
    }
    return (beat - _lastBeat) * getSecondsPerBeat() + _lastTime;
}
