/*
 * Exercises SXData, a block of elements that tracks which of them are out of date. The cases
 * follow its count, its single invalid range, the sharing of its elements and its way through an
 * archive. The last one feeds in contradictory numbers through TableArchive, which supplies the
 * bytes itself.
 */
#include "Common/Model/Melody/Segments/SXData.h"
#include "tests/Common/Model/SampleArchive.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

TEST(SXData, CountsElementsByTheirSize) {
    const ZKPoolScope pool;
    const ZKRef<SXData> data = ZKNew<SXData>();
    EXPECT_TRUE(data->isValid());
    EXPECT_EQ(data->getCount(), 1);
    data->setLength(40);
    data->setUnitSize(4);
    EXPECT_EQ(data->getCount(), 10);
    data->setLength(64);
    // An explicit count wins over what would fit: 64 bytes hold 8 units of 8 bytes, yet 7 are
    // counted.
    data->setUnitSize(8, 7);
    EXPECT_EQ(data->getCount(), 7);
}

TEST(SXData, KeepsTheHullOfWhatIsOutOfDate) {
    const ZKPoolScope pool;
    // 29 of the 30 elements count, which is why invalidating {0, 29} below is enough to make the
    // table completely invalid.
    const ZKRef<SXData> table = SXData::createTable<float>(30, 29);
    EXPECT_TRUE(table->isCompletelyInvalid());
    table->validate();
    EXPECT_TRUE(table->isValid());

    // {5, 3} covers 5 to 7 and {2, 1} covers 2. One range is kept, so the hull is {2, 6},
    // including 3 and 4, which nobody named.
    table->invalidateRange({5, 3});
    table->invalidateRange({2, 1});
    EXPECT_EQ(table->getInvalidRange(), (ZKRange{2, 6}));
    EXPECT_THROW(table->invalidateRange({-1, 2}), ZKException*);
    EXPECT_THROW(table->invalidateRange({25, 6}), ZKException*);
    // 25 + 2147483647 does not fit into 32 bits, so a bounds check that adds the two without care
    // would miss it. A refused range leaves the present one as it was.
    EXPECT_THROW(table->invalidateRange({25, 2147483647}), ZKException*);
    EXPECT_EQ(table->getInvalidRange(), (ZKRange{2, 6}));
    table->invalidateRange({0, 0});
    table->invalidateRange({0, 29});
    EXPECT_TRUE(table->isCompletelyInvalid());
}

TEST(SXData, SharesElementsThatNobodyChanges) {
    const ZKPoolScope pool;
    const ZKRef<SXData> table = SXData::createTable<float>(2);
    SXElements<float>(table.get())[1] = 1;
    table->validate();
    const auto before = table->share<float>();
    // With no write in between, sharing again gives an equal result.
    EXPECT_EQ(table->share<float>(), before);

    // Elements shared earlier must keep their old value 1; the next share shows the 2.
    SXElements<float>(table.get())[1] = 2;
    table->validate();
    EXPECT_THAT(*before, ElementsAre(0, 1));
    EXPECT_THAT(*table->share<float>(), ElementsAre(0, 2));
}

TEST(SXData, IsReadFromAnArchive) {
    const ZKPoolScope pool;
    const ZKRef<SXData> table = SXData::createTable<double>(4, 3);
    SXElements<double>(table.get())[2] = 0.1;
    table->validate();
    // Left partly out of date on purpose, to see that the range survives the archive.
    table->invalidateRange({1, 2});

    const ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    auto* copy = ZKCast<SXData>(unarchiver->getRootObjectForData(archiver->getDataForRootObject(table)));
    ASSERT_TRUE(copy);
    // All 4 elements return, although 3 are counted.
    EXPECT_THAT(*copy->share<double>(), ElementsAre(0, 0, 0.1, 0));
    EXPECT_EQ(copy->getInvalidRange(), (ZKRange{1, 2}));
    EXPECT_EQ(copy->getCount(), 3);
    EXPECT_EQ(copy->getUnitSize(), 8);
}

/// Reads the bytes of a data object, which are not what is tested here.
class TableArchive : public SampleArchive {
public:
    void* decodeBytesWithReturnedLength(int32_t* length) override {
        *length = 8;
        return ZKMalloc(8);
    }
};

TEST(SXData, IsOutOfDateWhenItsArchiveContradictsItself) {
    const ZKPoolScope pool;
    // The 8 bytes hold 2 units of 4, so stored counts of 3 and -1 become 2. A unit size of 0 leads
    // to 8, one element per byte. The last three rows have ranges that run past the end, overflow
    // or have a negative length.
    struct {
        int32_t location, length, unitSize, count;
        int32_t expectedCount;
    } const archives[] = {
        {0, 1, 0, 2, 8}, {0, 1, 4, 3, 2}, {0, 1, 4, -1, 2}, {1, 2, 4, 2, 2}, {2147483647, 1, 4, 2, 2}, {0, -5, 4, 2, 2},
    };
    for (const auto& values : archives) {
        SCOPED_TRACE(PrintToString(values.location) + " " + PrintToString(values.unitSize));
        const ZKRef<TableArchive> archive = ZKNew<TableArchive>();
        // These have to be in the order in which initWithCoder reads them.
        for (int32_t value : {0, 8, values.location, values.length, values.unitSize, values.count})
            archive->add(value);
        const ZKRef<SXData> table = ZKNew<SXData>();
        table->initWithCoder(archive);
        EXPECT_TRUE(table->isCompletelyInvalid());
        EXPECT_EQ(table->getCount(), values.expectedCount);
    }
}

} // namespace
