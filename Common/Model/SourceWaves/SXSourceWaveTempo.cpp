#include "Common/Model/Detection/SXTempoDetection.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>

void SXSourceWave::detectTempoFromOnsets() {
    std::optional<SXDetectedTempo> detected =
        detectTempo(getSeparationsOfList(_onsets), _duration, _frameCount, _frameRate);
    if (!detected)
        return;

    // A short sound whose length nearly is a whole number of beats was cut as a loop.
    constexpr double longestLoop = 30; // seconds
    const float loopTempo = getTempoFromLength();
    const float ratio = loopTempo / detected->quarterNotesPerMinute;
    if (_duration <= longestLoop && std::max(ratio, 1 / ratio) < 1.02f)
        detected = {std::trunc(loopTempo * 10 + 0.5f) / 10, 0};

    const ZKRef<SXBarTimeDefinition> definition = ZKNew<SXBarTimeDefinition>();
    definition->_setSignatureNum(4);
    definition->_setSignatureDenom(4);
    definition->_setTempo(std::clamp<double>(detected->quarterNotesPerMinute, SXLowestTempo, SXHighestTempo));
    definition->_setExternalTime(detected->firstBeat);
    definition->_setExternalTimeAnchor(detected->firstBeat);
    _timeTrack->takeBarDefinition(definition, detected->firstBeat);
}
