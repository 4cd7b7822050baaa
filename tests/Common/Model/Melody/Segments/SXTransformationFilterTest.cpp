/*
 * Decodes filters from hand-made archives and copies a filled one, to settle which sizes are
 * accepted for the row data and that the values stay behind when a filter is copied.
 */
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"
#include "tests/Common/Model/SampleArchive.h"

namespace {

TEST(SXTransformationFilter, DropsRowsThatItsDataDoesNotHold) {
    const ZKPoolScope pool;
    const ZKRef<ZKObject> data = ZKData::createWithLength(4 * 6);
    // The 24 bytes hold six floats. 2 bins by 3 rows fit as single values, but as pairs they need
    // twelve floats. -2 by -3 multiplies to 6 and 65536 by 65536 wraps to 0 in 32 bits, so a check
    // of the product alone would let both through.
    struct {
        int32_t binCount, rowCount;
        bool hasValuePairs;
        bool isKept;
    } const cases[] = {
        {2, 3, false, true},    {3, 1, true, true},           {2, 3, true, false},
        {-2, -3, false, false}, {65536, 65536, false, false}, {0, 7, true, true},
    };
    for (const auto& [binCount, rowCount, hasValuePairs, isKept] : cases) {
        SCOPED_TRACE(binCount);
        const ZKRef<SampleArchive> archive = SampleArchive::create(1, {data, binCount, rowCount, 7.0f, hasValuePairs});
        const ZKRef<SXTransformationFilter> filter = ZKNew<SXTransformationFilter>();
        filter->initWithCoder(archive);
        EXPECT_TRUE(archive->isReadToItsEnd());
        EXPECT_EQ(filter->getFilterData() != nullptr, isKept);
        EXPECT_EQ(filter->_rowCount, isKept ? rowCount : 0);
        // The parameter is kept even when the rows are dropped.
        EXPECT_EQ(filter->_filterParameter, 7);
    }
}

TEST(SXTransformationFilter, IsNotCopiedWithItsValues) {
    const ZKPoolScope pool;
    const ZKRef<SXTransformationFilter> filter = ZKNew<SXTransformationFilter>();
    filter->allocateValues(6);
    filter->_rowCount = 3;
    filter->_filterParameter = 1;
    EXPECT_EQ(filter->copy()->getFilterData(), nullptr);
    EXPECT_EQ(filter->copy()->_rowCount, 0);
    EXPECT_EQ(filter->copy()->_filterParameter, 100);
}

} // namespace
