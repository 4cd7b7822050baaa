/*
 * Reads a position and then a value, floats in version 1 and doubles in version 2; 1.5 and 2.5 are
 * exact in both, so equality holds.
 */
#include "Common/Model/Curves/ZTPosValue.h"
#include "tests/Common/Model/SampleArchive.h"

TEST(ZTPosValueTest, ReadsFloatsOfOldArchives) {
    const ZKPoolScope pool;
    for (const auto& archive : {SampleArchive::create(1, {1.5f, 2.5f}), SampleArchive::create(2, {1.5, 2.5})}) {
        ZKRef<ZTPosValue> pair = ZKNew<ZTPosValue>();
        pair->initWithCoder(archive);
        EXPECT_TRUE(archive->isReadToItsEnd());
        EXPECT_EQ(pair->getPosition(), 1.5);
        EXPECT_EQ(pair->getValue(), 2.5);
    }
}
