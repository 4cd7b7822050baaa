/*
 * Checks that notes go along when the key of their phrase changes. The fixture plays pitches in
 * whole semitones; changeKey then sets a key on the phrase's tone scale and has the phrase bring
 * its notes into it, and getKeys reads the pitches back, rounded. Since changeKey closes its undo
 * frame, one undo takes back one change of key.
 */
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/Model/ZKUndoManager.h"
#include "tests/Common/Model/Arrangements/SampleArrangement.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using Keys = std::vector<int32_t>;

/// A phrase in C major whose notes follow its key.
class SXArrangementKey : public Test {
protected:
    static constexpr int32_t c = 0, e = 4, a = 9;

    SXArrangementKey() {
        play({60, 62, 64, 0, 65, 67, 71});
        sample.phrase->setToneScaleChangesWillChangeAllNotes(true);
        endStep();
    }

    /// Gives the last notes these pitches. 0 is a silence.
    void play(const Keys& keys) {
        // Counting from the end lets a test set just the notes that it has added: with ten notes
        // and three keys the first index is 7.
        const int32_t first = sample.melody->getMelodyNotes()->getCount() - static_cast<int32_t>(keys.size());
        for (size_t i = 0; i < keys.size(); ++i)
            if (SXMelodyNote* note = sample.getNote(first + static_cast<int32_t>(i)); keys[i] > 0)
                note->changePitchBy(static_cast<float>(100 * keys[i]) - note->getPitch(), SXPitchModeFree, false,
                                    toneScale);
    }
    void changeKey(int32_t base) {
        toneScale->setKeyFromScale(base);
        sample.phrase->bringNotesIntoKey(true);
        endStep();
    }
    void endStep() { sample.phrase->getUndoManager()->closeCurrentFrame(); }
    Keys getKeys() {
        Keys keys;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
            if (!note->isNonTonal())
                keys.push_back(static_cast<int32_t>(std::lround(note->getPitch() / 100)));
        return keys;
    }

    SampleArrangement sample{7};
    ZTToneScale* toneScale = sample.phrase->getToneScale();
};

TEST_F(SXArrangementKey, TakesNotesAlongFromTheKeyThatTheyAreIn) {
    const Keys inC = getKeys();
    changeKey(a);
    // A major has C sharp, F sharp and G sharp, so 60, 65 and 67 rise by a semitone, while 62, 64
    // and 71 belong to both keys. The silence is left out, which leaves six pitches.
    const Keys inA = {61, 62, 64, 66, 68, 71};
    EXPECT_EQ(getKeys(), inA);
    toneScale->setTuningForReferenceFrequency(69, 442);
    EXPECT_FALSE(sample.phrase->bringNotesIntoKey(true));
    endStep();
    EXPECT_EQ(getKeys(), inA) << "in another tuning";
    changeKey(e);
    EXPECT_EQ(getKeys(), (Keys{61, 63, 64, 66, 68, 71}));
    EXPECT_FALSE(sample.phrase->bringNotesIntoKey(true)) << "for a second window";
    sample.phrase->getUndoManager()->undo();
    EXPECT_FALSE(sample.phrase->bringNotesIntoKey(true)) << "undo has done it";
    EXPECT_EQ(getKeys(), inA);
    changeKey(c);
    EXPECT_EQ(getKeys(), inC);
}

TEST_F(SXArrangementKey, KnowsNotesThatCameLaterByTheirRecording) {
    changeKey(a);
    const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
    waveSegment->initFromDetectedSourceWave(SampleSourceWave::make(3));
    waveSegment->insertIntoMelodyAtTime(sample.melody, sample.getNote(6), 10);
    // These are pitches of C major although the key is A by now, so in E they have to become 61,
    // 66 and 68.
    play({60, 65, 67});
    changeKey(e);
    EXPECT_EQ(getKeys(), (Keys{61, 63, 64, 66, 68, 71, 61, 66, 68}));
}

// It may have been opened so, or its notes were not to follow meanwhile.
TEST_F(SXArrangementKey, KnowsNotesThatNeverFollowedByTheirRecording) {
    sample.phrase->setToneScaleChangesWillChangeAllNotes(false);
    toneScale->setKeyFromScale(a);
    sample.phrase->setToneScaleChangesWillChangeAllNotes(true);
    toneScale->setTuningForReferenceFrequency(69, 442);
    // The notes are still in C here, and are to stay there until the key changes again.
    EXPECT_FALSE(sample.phrase->bringNotesIntoKey(true));
    changeKey(e);
    EXPECT_EQ(getKeys(), (Keys{61, 63, 64, 66, 68, 71}));
}

} // namespace
