/*
 * Checks how wave segments come out of archives and what they leave behind when they go. Hand-made
 * archives in the layout of several versions are decoded by calling the decoding steps one by one,
 * and a whole melody also goes through the archiver and back. The other tests watch the shared
 * pool of source waves, a wave's own list of segments and the notification that a segment is
 * unused. Table updates are deferred, so they are flushed before a play segment is looked at.
 */
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Playing/SXPlaySegStruct.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Values = std::vector<SampleArchive::Value>;

// Gives objects of different classes one static type, so that they can stand side by side in a
// list of archive values.
template <class T>
ZKRef<ZKObject> asObject(T* object) {
    return ZKRef<ZKObject>(object);
}

Values join(std::initializer_list<Values> parts) {
    Values all;
    for (const Values& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

TEST(SXWaveSegmentArchive, IsReadInEveryVersion) {
    SampleMelody sample(1, 4); // keeps the source wave in the pool
    const ZKRef<ZKObject> params = asObject(SXPlayAlgorithmParams::create());
    const ZKRef<ZKObject> filter = asObject(ZKNew<SXTransformationFilter>().get());
    // Lists what follows the notes and the empty object in each archive. Versions 0 and 2 differ
    // in the type of the first and third number, and no margin is taken from either: 0.002 is
    // expected. In version 3 and later the margin is read, but NaN and -1 in the last case must
    // come out as 0.002 too.
    struct {
        int32_t version;
        Values values;
        double margin;
        int32_t playMode;
        int32_t saveCount;
    } const archives[] = {
        {0, {1, 2, 3, 4, 0.1f, 5, 0.1f, 0.2f, 0.3f}, 0.002, 2, -1},
        {2, {1.0, 2, 3.0, 4, 0.1f, 5, 0.1f, 0.2f, 0.3f}, 0.002, 2, -1},
        {3, {0.25f, 0.25f, 5, 0.1f, 0.2f, 0.3f}, 0.25, 2, -1},
        {4, {0.25f, 0.25f}, 0.25, 2, -1},
        {10, {0.01, 0.01, params, filter}, 0.01, 5, -1},
        {12, {0.01, 0.01, params, filter, 9}, 0.01, 5, 9},
        {13, {0.01, 0.01, params, filter, 9}, 0.01, 5, 9},
        {13, {std::nan(""), -1.0, params, filter, 9}, 0.002, 5, 9},
    };
    for (const auto& [version, values, margin, playMode, saveCount] : archives) {
        SCOPED_TRACE(version);
        ZKRef<ZKList> notes = SampleSourceWave::makeNotes(2);
        // A foreign object among the notes must not survive decoding, hence the count of 2 below.
        notes->addObject("not a note"_zk);
        ZKFilePath* path = sample.sourceWave->getSoundFilePath();
        // Archives below version 5 hold the path object itself, the others its POSIX string.
        Values reference = {version < 5 ? asObject<ZKObject>(path) : asObject<ZKObject>(path->getPosixPath())};
        if (version < 5)
            reference.push_back(true); // the path is enough
        if (version >= 11)
            reference.push_back(ZKRef<ZKObject>());
        // Values are read one after another, so their order here is the layout of the archive. A
        // value left over shows in isReadToItsEnd.
        const ZKRef<SampleArchive> archive =
            SampleArchive::create(version, join({reference, {asObject(notes.get()), ZKRef<ZKObject>()}, values}));
        const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
        segment->initWithCoder(archive);
        EXPECT_TRUE(archive->isReadToItsEnd());
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            note->setWaveSegment(segment);
        segment->finishDecodingWithCoder(archive);
        segment->awakeFromCoder(archive);
        SXWaveSegment::flushPendingTableUpdates();

        EXPECT_EQ(segment->getSourceWave(), sample.sourceWave);
        EXPECT_EQ(segment->getNotes()->getCount(), 2);
        EXPECT_DOUBLE_EQ(segment->getEndMargin(), margin);
        EXPECT_EQ(segment->getPlayAlgorithm()->getPlayMode(), playMode);
        // Versions 12 and 13 get the same values here, so the version number alone must make the
        // difference.
        EXPECT_EQ(segment->getPlayAlgorithm()->_formantResolution, version < 13 ? 0 : 0.5f);
        EXPECT_EQ(segment->getSourceWaveSaveCount(), saveCount);
        EXPECT_TRUE(segment->getPlaySegment()->get().isEnabled);
        // The segment's reference is declared after the notes and so released before them, which
        // is why their link to it is cut here.
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            note->setWaveSegment(nullptr);
    }
}

TEST(SXWaveSegmentArchive, ComesBackWithItsNotes) {
    SampleMelody sample(2, 4);
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    const ZKRef<SXMelody> copy =
        ZKCast<SXMelody>(unarchiver->getRootObjectForData(ZKNew<ZKArchiver>()->getDataForRootObject(sample.melody)));
    SXWaveSegment::flushPendingTableUpdates();
    ASSERT_TRUE(copy);
    ASSERT_EQ(copy->getAllWaveSegments()->getCount(), 2);
    for (int32_t index = 0; index < 2; ++index) {
        auto* original = sample.melody->getAllWaveSegments()->getObjectAtIndex<SXWaveSegment>(index);
        auto* segment = copy->getAllWaveSegments()->getObjectAtIndex<SXWaveSegment>(index);
        EXPECT_EQ(segment->getMelody(), copy);
        EXPECT_EQ(segment->getNotes()->getCount(), 4);
        EXPECT_DOUBLE_EQ(segment->getPlayStartTime(), original->getPlayStartTime());
        EXPECT_DOUBLE_EQ(segment->getPlayEndTime(), original->getPlayEndTime());
        // Compares the contents of the two tables, not the pointers to them.
        EXPECT_EQ(*segment->getPlaySegment()->get().segmentTableB, *original->getPlaySegment()->get().segmentTableB);
    }
    // Removal shortens the very list that is walked, so the first segment is taken until none is
    // left.
    while (auto* segment = copy->getAllWaveSegments()->getFirstObject<SXWaveSegment>())
        segment->removeFromMelody();
}

/// Counts the notifications that a segment is of no use any more.
class SampleObserver : public ZKObject {
public:
    void handleNotification(ZKNotification* notification) override { ++count; }
    int32_t count = 0;
};

TEST(SXWaveSegmentArchive, LeavesItsSoundWhenNobodyNeedsIt) {
    SampleMelody sample(0, 4);
    const ZKRef<SampleObserver> observer = ZKNew<SampleObserver>();
    ZKNotificationCenter::getDefaultCenter()->addObserver(observer,
                                                          SXWaveSegment::getDidBecomeUnusedNotificationName());
    SXSourceWavePool::getSharedPool()->setKeptSourceWaves(nullptr);
    {
        // Releases what the pool holds at the end of the block, so that the segment is gone before
        // the counts are checked.
        const ZKPoolScope pool;
        const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
        segment->initFromDetectedSourceWave(sample.sourceWave);
        EXPECT_EQ(sample.sourceWave->getWaveSegments()->getCount(), 1);
        // Emptying the notes and then letting the segment go must together give a single
        // notification.
        segment->_setNotes(ZKNew<ZKList>());
    }
    EXPECT_EQ(observer->count, 1);
    EXPECT_EQ(sample.sourceWave->getWaveSegments()->getCount(), 0);
    // The center is shared and must not keep an observer that ends with this test.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(observer);
}

TEST(SXWaveSegmentArchive, LeavesNothingOfAPhraseThatIsDropped) {
    ZKList* sourceWaves = SXSourceWavePool::getSharedPool()->getSourceWaves();
    // The pool is shared too, so its count is compared with what it held before and not with zero.
    const int32_t count = sourceWaves->getCount();
    {
        SampleMelody sample(3, 4);
        EXPECT_EQ(sourceWaves->getCount(), count + 1);
        // Walks a copy, because removeFromMelody changes the melody's own list.
        for (SXWaveSegment* segment :
             ZKEach<SXWaveSegment>(ZKList::createWithList(sample.melody->getAllWaveSegments())))
            segment->removeFromMelody();
        // Undo actions can hold on to removed segments and with them the sound, so they are
        // cleared before the pool is counted.
        sample.track->undoManager->removeAllActions();
    }
    EXPECT_EQ(sourceWaves->getCount(), count);
}

} // namespace
