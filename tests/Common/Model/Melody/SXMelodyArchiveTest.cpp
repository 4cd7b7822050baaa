#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "tests/Common/Model/Melody/SampleMelody.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A melody as an early version stored it, and what becomes of it.
struct OldMelody {
    int32_t version;
    size_t objectCount; ///< all absent, before the other values
    std::vector<SampleArchive::Value> values;
    double playTempoAdaption;
    double startTime;
    int32_t timeMode; ///< of its play parameters; 0 without any
};

const OldMelody oldMelodies[] = {
    {1, 5, {false, 1, 0.0f, 0.0f, 0.0f, 88200.0f, 0.0f, 0.0f, false, false}, 1, 2, 2},
    {3, 5, {false, 0, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, false, false, 0.5f}, 0.5, 0, 1},
    {6, 5, {false, 1, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, false, 0.5f, false}, 0.5, 0, 2},
    {11, 6, {1, 0.5f, 0.0f, 2}, 0.5, 0, 1},
    {12, 4, {1, 0.5, 0.0, 2}, 0.5, 0, 1},
    {14, 4, {0.5}, 0.5, 0, 0},
};

TEST(SXMelodyArchive, ReadsWhatEarlyVersionsWrote) {
    for (const OldMelody& old : oldMelodies) {
        SCOPED_TRACE(old.version);
        const ZKPoolScope pool;
        std::vector<SampleArchive::Value> values(old.objectCount, ZKRef<ZKObject>());
        values.insert(values.end(), old.values.begin(), old.values.end());
        const ZKRef<SampleArchive> archive = SampleArchive::create(old.version, values);
        const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
        melody->initWithCoder(archive);
        melody->finishDecodingWithCoder(archive);
        EXPECT_TRUE(archive->isReadToItsEnd());
        EXPECT_EQ(melody->getPlayTempoAdaption(), old.playTempoAdaption);
        EXPECT_EQ(melody->getLegacyStartTime(), old.startTime);
        const SXPlayAlgorithmParams* params = melody->getPlayAlgorithmParams();
        EXPECT_EQ(params ? params->_timeMode : 0, old.timeMode);
    }
}

TEST(SXMelodyArchive, KeepsNotesAndSettings) {
    const ZKPoolScope pool;
    const TestFolder folder;
    ZKNew<SampleAnalysis>()->write(folder, "Take 3.wav");
    const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    ASSERT_TRUE(melody->takeNotesFromSoundFile(nullptr, pathOf(folder / "Take 3.wav"), nullptr));
    melody->_setPitchRatio(1.5f);
    melody->getMidiOutput()->_setMidiSendChannel(7);
    const std::string archive = getArchive(melody);

    const ZKRef<SXMelody> copy =
        ZKCast<SXMelody>(ZKNew<ZKUnarchiver>().autorelease()->getRootObjectForData(dataOf(archive)));
    ASSERT_TRUE(copy);
    EXPECT_TRUE(copy->getMelodyName()->isEqual("Take 3"_zk));
    EXPECT_EQ(copy->getMelodyNotes()->getCount(), 2);
    EXPECT_EQ(copy->getFirstNote()->getMelody(), copy);
    EXPECT_TRUE(copy->tookDetectedNotes());
    EXPECT_EQ(copy->getPitchRatio(), 1.5f);
    EXPECT_EQ(copy->getMidiOutput()->getMidiSendChannel(), 7);
    EXPECT_TRUE(getArchive(copy) == archive);
    releaseNotes(melody);
    releaseNotes(copy);
}

// -- Damaged phrases

ZKRef<SXMelody> storeAndRead(SXMelody* melody) {
    const ZKPoolScope pool;
    ZKRef<SXMelody> copy = ZKCast<SXMelody>(
        ZKNew<ZKUnarchiver>()->getRootObjectForData(ZKNew<ZKArchiver>()->getDataForRootObject(melody)));
    SXWaveSegment::flushPendingTableUpdates();
    return copy;
}

TEST(SXMelodyArchive, BringsNotesOfOneSoundIntoItsOrder) {
    SampleMelody sample(2, 4);
    sample.melody->_setMelodyNotes(sample.getNotes({4, 2, 0, 1, 3, 7, 6, 5}));
    const ZKRef<SXMelody> copy = storeAndRead(sample.melody);
    ASSERT_TRUE(copy);
    copy->setTrack(sample.track);
    std::vector<SXMelodyNote*> notes;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(copy->getMelodyNotes()))
        notes.push_back(note);
    ASSERT_EQ(notes.size(), 8);
    for (SXMelodyNote* note : notes) {
        SXMelodyNote* next = note->getNextNoteInSegment();
        EXPECT_TRUE(!next || note->getIndexInContext(false) < next->getIndexInContext(false));
    }
    // Whoever walks from note to note comes to an end.
    copy->moveNotesTime(ZKList::createWithObjects(notes[5]), 768, 0.1);
    copy->quantizeTime(ZKList::createWithList(copy->getMelodyNotes()), 1, 8);
    EXPECT_EQ(copy->getMelodyNotes()->getCount(), 8);
    releaseNotes(copy);
}

TEST(SXMelodyArchive, KeepsOnlyNotesThatTheMelodyHolds) {
    SampleMelody sample(3, 4);
    const ZKRef<ZKList> notes = ZKList::createWithList(sample.melody->getMelodyNotes());
    sample.melody->_setMelodyNotes(sample.getNotes({0, 1, 2, 3, 5})); // the wave segments keep theirs
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        note->setMelody(sample.melody);
    const ZKRef<SXMelody> copy = storeAndRead(sample.melody);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getMelodyNotes()->getCount(), 5);
    ASSERT_EQ(copy->getAllWaveSegments()->getCount(), 2);
    EXPECT_EQ(copy->getAllWaveSegments()->getLastObject<SXWaveSegment>()->getNotes()->getCount(), 1);
    releaseNotes(copy);
}

} // namespace
