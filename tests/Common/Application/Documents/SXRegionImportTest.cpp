/*
 * Checks that importing a sound file with a marked region asks the user first, and that the answer
 * decides what reaches the second track. The fixture writes a melody whose region covers its two
 * middle notes, and reads back the note numbers of that track. The test cancels first and then
 * accepts with the same file, so the order shows that the notes come from the accepted import
 * alone.
 */
#include "tests/Common/Application/Application/SampleStudio.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXRegionImportTest : public Test, protected SampleStudio {
protected:
    /// The notes 60, 64, 67 and 72, half a second each, of which the two in the middle are a region.
    ZKFilePath* writeRegion(const char* name) {
        const ZKRef<ZKSoundFile> melody = ZKSoundFile::soundFileWithPath(writeMelody("Melody.wav"));
        const int32_t frameCount = melody->getSampleCount();
        const ZKRef<ZKDictionary> region = ZKNew<ZKDictionary>();
        // At 44100 frames a second, 22050 is 0.5 s and 66150 is 1.5 s: the region starts with the
        // second note, 64, and stops where the fourth, 72, begins.
        region->setObjectForKey(ZKNumber::createWithInt64(22050), "startFrame"_zk);
        region->setObjectForKey(ZKNumber::createWithInt64(66150), "stopFrame"_zk);
        const ZKRef<ZKDictionary> chunks = ZKNew<ZKDictionary>();
        chunks->setObjectForKey(
            ZKDictionary::createWithObjectsAndKeys(ZKList::createWithObjects(region.get()), "regions"_zk),
            "regionList"_zk);
        // The region list is handed over as the file is created, so the melody's samples are
        // copied into a new file instead of being marked in place.
        const ZKRef<ZKSoundFile> file =
            ZKSoundFile::soundFileForWriting(pathOf(name), ZKSoundFileWAVE, ZKAudioMono, 44100, ZKAudioInt16, false,
                                             ZKDictionary::createWithObjectsAndKeys(chunks.get(), "chunks"_zk));
        const ZKAudioChannels samples = ZKAudioMakeChannels(frameCount, ZKAudioMono);
        melody->readSamples(samples.get(), 0, frameCount);
        file->appendSamples(samples.get(), frameCount);
        // Closed before the path is returned, since the caller imports the file straight away.
        file->close();
        return pathOf(name);
    }
    // Gives an empty list when the track has no melody, which is what a cancelled import should
    // leave.
    std::vector<int32_t> getKeysOfSecondTrack() {
        std::vector<int32_t> keys;
        if (SXMelody* melody = phrase->getTrackAtIndex(1)->getMelody())
            for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
                keys.push_back(note->getAssignedNoteNumber(0, nullptr));
        return keys;
    }
};

TEST_F(SXRegionImportTest, TakesTheRegionThatTheUserChooses) {
    desktop.later([this] {
        EXPECT_FALSE(ZKIsStepOpen()) << "what he mixes at a desk meanwhile isn't undone with the import";
        pressButton(desktop, "Cancel");
    });
    EXPECT_FALSE(document->importSoundFile(writeRegion("Song.wav")));
    EXPECT_THAT(getKeysOfSecondTrack(), IsEmpty());
    desktop.later([this] { pressButton(desktop, "OK"); });
    EXPECT_TRUE(document->importSoundFile(pathOf("Song.wav")));
    EXPECT_THAT(getKeysOfSecondTrack(), ElementsAre(64, 67));
}

} // namespace
