#include "Common/Model/Melody/Segments/SXData.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

ZK_DESCRIBE(SXData);

ZKRef<SXData> SXData::createTable(int32_t elementCount, int32_t unitSize, int32_t elementKind, int32_t count) {
    ZKRef<SXData> table = ZKNew<SXData>();
    table->setLength(elementCount * unitSize);
    std::ranges::fill(ZKLockedBytes(table), uint8_t{0});
    table->setUserValue(elementKind);
    table->setUnitSize(unitSize, count);
    table->invalidateAll();
    return table;
}

void SXData::setLength(int32_t length) {
    Inherited::setLength(length);
    _count = length;
    _sharedElements = nullptr;
}

void SXData::setUnitSize(int32_t unitSize, int32_t count) {
    ZKAssert(unitSize > 0);
    _unitSize = unitSize;
    _count = count != 0 ? count : getLength() / unitSize;
}

// -- What is out of date

void SXData::invalidateAll() { _invalidRange = {0, _count}; }

void SXData::validate() {
    _invalidRange = {ZKInvalidCharacterRangeLocation, 0};
    _sharedElements = nullptr;
}

void SXData::invalidateRange(ZKRange range) {
    ZKAssert(range.location >= 0);
    ZKAssertNamed(int64_t{range.location} + range.length <= getLength() / _unitSize,
                  "range.location+range.length <= (getLength() / _unitSize)");
    if (isValid()) {
        _invalidRange = range;
        return;
    }
    const int32_t end = std::max(_invalidRange.location + _invalidRange.length, range.location + range.length);
    const int32_t location = std::min(_invalidRange.location, range.location);
    _invalidRange = {location, end - location};
}

// -- Archives

void SXData::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    for (int32_t value : {_invalidRange.location, _invalidRange.length, _unitSize, _count})
        coder->encodeInt(value);
}

// A table that does not know itself is out of date as a whole.
void SXData::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _invalidRange.location = coder->decodeInt();
    _invalidRange.length = coder->decodeInt();
    _unitSize = coder->decodeInt();
    _count = coder->decodeInt();

    const int32_t elementCount = getLength() / std::max(_unitSize, 1);
    const bool isRangeSound = isValid() || (_invalidRange.location >= 0 && _invalidRange.length >= 0 &&
                                            _invalidRange.length <= elementCount - _invalidRange.location);
    if (_unitSize < 1 || _count < 0 || _count > elementCount || !isRangeSound) {
        _unitSize = std::max(_unitSize, 1);
        _count = elementCount;
        invalidateAll();
    }
}
