/*
 * Creates, copies, compares and archives the separations that the detection works with. Writing
 * and reading go through the same values in the same order, so a change to one needs the same
 * change to the other and a new version number, by which reading tells older archives apart.
 */
#include "Common/Model/Detection/SXRawNoteSeparation.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(SXRawNoteSeparation);

namespace {

template <class Number>
int32_t compareNumbers(Number a, Number b) {
    // Subtracting and casting to an integer would turn 0.7 - 0.2 into 0 and so make different
    // values equal.
    return a > b ? 1 : a < b ? -1 : 0;
}

} // namespace

SXRawNoteSeparation* SXRawNoteSeparation::create(double time, float strength, int32_t kindFlags) {
    ZKRef<SXRawNoteSeparation> separation = ZKNew<SXRawNoteSeparation>();
    separation->_time = time;
    separation->_boundaryTime = time;
    separation->_strength = strength;
    separation->_kindFlags = kindFlags;
    return separation.autorelease();
}

SXRawNoteSeparation* SXRawNoteSeparation::copy() {
    SXRawNoteSeparation* separation = create(_time, _strength, _kindFlags);
    // create() has set this to the time, so a boundary that was moved since must be carried over.
    separation->_boundaryTime = _boundaryTime;
    separation->_measures = _measures;
    separation->_side = _side;
    return separation;
}

int32_t SXRawNoteSeparation::compareStrength(ZKObject* a, ZKObject* b, void* context) {
    return compareNumbers(static_cast<SXRawNoteSeparation*>(a)->_strength,
                          static_cast<SXRawNoteSeparation*>(b)->_strength);
}

int32_t SXRawNoteSeparation::compareTime(ZKObject* a, ZKObject* b, void* context) {
    return compareNumbers(static_cast<SXRawNoteSeparation*>(a)->_time, static_cast<SXRawNoteSeparation*>(b)->_time);
}

void SXRawNoteSeparation::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("SXRawNoteSeparation"_zk, 5);
    coder->encodeDouble(_time);
    coder->encodeDouble(_boundaryTime);
    coder->encodeFloat(_strength);
    for (const float measure : _measures)
        coder->encodeFloat(measure);
    coder->encodeInt(_kindFlags);
    coder->encodeInt(_side);
}

void SXRawNoteSeparation::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXRawNoteSeparation"_zk);
    _time = coder->decodeDouble();
    _boundaryTime = coder->decodeDouble();
    _strength = coder->decodeFloat();
    for (float& measure : _measures)
        measure = coder->decodeFloat();
    _kindFlags = coder->decodeInt();
    if (version == 2)
        coder->decodeFloat(); // no longer used
    // Number 3 becomes 1 << 3 = 8; a value outside 0 to 6 is left as it is.
    if (version < 4 && _kindFlags >= 0 && _kindFlags <= 6)
        _kindFlags = 1 << _kindFlags; // it was the number of a single kind
    // Older archives do not hold this value, and reading it would take what follows the object;
    // the side then stays 0 in a new one.
    if (version >= 5)
        _side = coder->decodeInt();
}
