#include "SampleTimeTrack.h"

#include <cmath>

ZK_DESCRIBE(SampleTimeTrackOwner);

bool operator==(const SampleBars& a, const SampleBars& b) {
    return a.signatureNum == b.signatureNum && a.signatureDenom == b.signatureDenom &&
           std::abs(a.tempo - b.tempo) < 0.001 && std::abs(a.start - b.start) < 0.00001;
}

std::ostream& operator<<(std::ostream& stream, const SampleBars& bars) {
    return stream << bars.signatureNum << '/' << bars.signatureDenom << " at " << bars.tempo << " from " << bars.start;
}

SampleTimeTrack::SampleTimeTrack(const std::vector<SampleBars>& map) {
    const ZKRef<ZKList> barPositions = ZKNew<ZKList>();
    for (const SampleBars& bars : map) {
        const ZKRef<SXBarTimeDefinition> barPosition = ZKNew<SXBarTimeDefinition>();
        barPosition->setSignatureTempoAndTime(bars.signatureNum, bars.signatureDenom, bars.tempo, bars.start);
        barPositions->addObject(barPosition);
    }
    _timeTrack->_setBarPositions(barPositions);
    _timeTrack->rebuildClickTable();
    _timeTrack->_setArrangement(_owner);
}

SXBarTimeDefinition* SampleTimeTrack::operator[](int32_t index) const {
    return _timeTrack->getBarPositions()->getObjectAtIndex<SXBarTimeDefinition>(index);
}

std::vector<SampleBars> SampleTimeTrack::readMap(ZKList* barPositions) {
    std::vector<SampleBars> map;
    for (const SXBarTimeDefinition* barPosition : ZKEach<SXBarTimeDefinition>(barPositions))
        map.push_back({barPosition->getSignatureNum(), barPosition->getSignatureDenom(), barPosition->getTempo(),
                       barPosition->getExternalTime()});
    return map;
}
