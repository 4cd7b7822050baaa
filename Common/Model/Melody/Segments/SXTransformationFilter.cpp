/*
 * Keeps the filter's floats in one data object, and the row and bin counts that give them a shape
 * beside it. Allocating leaves those counts to the caller, while decoding compares them with the
 * length of the data and empties the filter if they ask for more than is there.
 */
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

ZK_DESCRIBE(SXTransformationFilter);

void SXTransformationFilter::allocateValues(int32_t valueCount) {
    _filterData = ZKData::createWithLength(valueCount * static_cast<int32_t>(sizeof(float)));
    _filterData->setUserValue(ZKSwapFloat);
}

SXTransformationFilter* SXTransformationFilter::copy() { return ZKNew<SXTransformationFilter>().autorelease(); }

bool SXTransformationFilter::fitsItsData() const {
    // Multiplied in 64 bits, as counts from an archive may exceed 32 bits together. 10 rows of 500
    // value pairs need 10 * 500 * 2 = 10000 floats, so 40000 bytes.
    const int64_t values = int64_t{_rowCount} * _binCount * (_hasValuePairs ? 2 : 1);
    return _binCount >= 0 && _rowCount >= 0 && (values == 0 || (_filterData && values <= _filterData->getLength() / 4));
}

void SXTransformationFilter::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("SXTransformationFilter"_zk, 1);
    coder->encodeObject(_filterData);
    coder->encodeInt(_binCount);
    coder->encodeInt(_rowCount);
    coder->encodeFloat(_filterParameter);
    coder->encodeBool(_hasValuePairs);
}

void SXTransformationFilter::initWithCoder(ZKCoder* coder) {
    const int32_t version = coder->getVersionForClassname("SXTransformationFilter"_zk);
    _filterData = coder->decodeObjectOfKind<ZKData>();
    _binCount = coder->decodeInt();
    _rowCount = coder->decodeInt();
    _filterParameter = coder->decodeFloat();
    // Version 0 has no such flag; its bins hold one value each.
    if (version >= 1)
        _hasValuePairs = coder->decodeBool();

    if (!fitsItsData()) {
        _filterData = nullptr;
        _binCount = 0;
        _rowCount = 0;
    }
}
