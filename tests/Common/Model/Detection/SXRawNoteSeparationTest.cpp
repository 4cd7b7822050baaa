/*
 * Reads one separation from archives of versions 2 to 5, which share their first ten values and
 * differ in how the kind is stored and what follows it.
 */
#include "Common/Model/Detection/SXRawNoteSeparation.h"
#include "tests/Common/Model/SampleArchive.h"

TEST(SXRawNoteSeparationTest, ReadsEveryVersionOfItsArchive) {
    const ZKPoolScope pool;
    struct {
        int32_t version;
        int32_t storedKind;
        std::vector<SampleArchive::Value> rest;
        int32_t kindFlags;
        int32_t side;
    } const archives[] = {
        {2, 3, {9.0f}, 8, 0}, {3, 6, {}, 64, 0}, {3, 7, {}, 7, 0}, {4, 3, {}, 3, 0}, {5, 0x30, {-1}, 0x30, -1},
    };
    for (const auto& [version, storedKind, rest, kindFlags, side] : archives) {
        SCOPED_TRACE(version);
        const ZKRef<SampleArchive> archive =
            SampleArchive::create(version, {1.0, 0.5, 2.0f, 10.0f, 11.0f, 12.0f, 13.0f, 14.0f, 15.0f, storedKind});
        for (const SampleArchive::Value& value : rest)
            archive->add(value);
        ZKRef<SXRawNoteSeparation> separation = ZKNew<SXRawNoteSeparation>();
        separation->initWithCoder(archive);
        EXPECT_TRUE(archive->isReadToItsEnd());
        EXPECT_EQ(separation->getBoundaryTime(), 0.5);
        EXPECT_EQ(separation->getMeasures()[SXRawNoteSeparation::PeakHighBand], 15);
        EXPECT_EQ(separation->getKindFlags(), kindFlags);
        EXPECT_EQ(separation->getSide(), side);
    }
}
