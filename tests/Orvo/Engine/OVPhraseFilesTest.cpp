#include "Orvo/Engine/OVPhraseFiles.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "tests/Orvo/Engine/SampleRecording.h"

#include <gtest/gtest.h>

namespace {

class OVPhraseFilesTest : public testing::Test {
protected:
    OVPhraseFilesTest() { SXSourceWavePool::getSharedPool()->setInteractive(false); }

    ZKPoolScope pool;
    SampleRecordings recordings;
};

TEST_F(OVPhraseFilesTest, MakesALoopOfARecording) {
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(recordings.write("bass.wav", {45, 48, 50, 45}));
    ASSERT_TRUE(phrase);
    EXPECT_EQ(phrase->getTracks()->getCount(), 1);
    EXPECT_GE(phrase->getTrackAtIndex(0)->getMelody()->getMelodyNotes()->getCount(), 4);
    EXPECT_DOUBLE_EQ(phrase->getArrPlayRangeStartPos(), 0);
    EXPECT_NEAR(phrase->getArrPlayRangeEndPos(), 2, 0.05);
    EXPECT_TRUE(phrase->getArrLoopMode());
    phrase->releaseResources();
}

TEST_F(OVPhraseFilesTest, MakesATrackOfEachRecordingInAFolder) {
    recordings.write("a.wav", {60, 62});
    recordings.write("b.wav", {48, 50});
    const ZKRef<SXArrangement> phrase = OVNewPhraseWithFilePath(recordings.pathOf());
    ASSERT_TRUE(phrase);
    EXPECT_EQ(phrase->getTracks()->getCount(), 2);
    phrase->releaseResources();
}

TEST_F(OVPhraseFilesTest, MakesNothingOfOtherFiles) {
    EXPECT_FALSE(OVNewPhraseWithFilePath(nullptr));
    EXPECT_FALSE(OVNewPhraseWithFilePath(recordings.pathOf()));
    EXPECT_FALSE(OVNewPhraseWithFilePath(recordings.pathOf("missing.wav")));
}

} // namespace
