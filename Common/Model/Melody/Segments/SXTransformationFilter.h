#pragma once

#include "ZKFoundation/Model/ZKModelObject.h"

/// Gives a sound the timbre of another one: a row of frequency bins for each of its periods.
class SXTransformationFilter : public ZKModelObject {
    ZK_OBJECT(SXTransformationFilter, ZKModelObject)
public:
    /// Makes room for that many floats. The caller says how they are laid out.
    void allocateValues(int32_t valueCount);
    /// A new filter without values: a filter belongs to the sound that it was learned for.
    SXTransformationFilter* copy();

    ZKData* getFilterData() const { return _filterData; }
    int32_t getValuesPerRow() const { return _hasValuePairs ? 2 * _binCount : _binCount; }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    int32_t _binCount = 0;
    int32_t _rowCount = 0;
    float _filterParameter = 100.0f;
    bool _hasValuePairs = false; ///< each bin holds a magnitude ratio and a phase difference

private:
    bool fitsItsData() const;

    ZKRef<ZKData> _filterData;
};
