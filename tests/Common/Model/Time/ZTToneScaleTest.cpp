#include "Common/Model/Time/ZTToneScale.h"

#include "SampleTimeTrack.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gmock/gmock.h>
#include <random>

using namespace testing;

namespace {

std::vector<int32_t> getUsedNotes(const ZTToneScale* toneScale, bool (ZTToneScale::*isUsed)(int32_t) const) {
    std::vector<int32_t> notes;
    for (int32_t i = 0; i < toneScale->getNotesPerOctave(); ++i)
        if ((toneScale->*isUsed)(i))
            notes.push_back(i);
    return notes;
}

std::vector<int32_t> getScale(const ZTToneScale* toneScale) {
    return getUsedNotes(toneScale, &ZTToneScale::isScaleNoteUsedAtIndex);
}

std::vector<int32_t> getKey(const ZTToneScale* toneScale) {
    return getUsedNotes(toneScale, &ZTToneScale::isKeyNoteUsedAtIndex);
}

const std::vector<int32_t> majorNotes = {0, 2, 4, 5, 7, 9, 11};

class ZTToneScaleTest : public Test {
protected:
    void useOnly(const std::vector<int32_t>& notes) {
        for (int32_t i = 0; i < 12; ++i)
            toneScale->_setKeyUsedNotesAtIndex(std::ranges::count(notes, i) > 0, i);
    }

    ZKPoolScope pool;
    ZKRef<ZTToneScale> toneScale = ZKNew<ZTToneScale>()->setNotesPerOctave(12);
};

// -- Pitches

TEST_F(ZTToneScaleTest, HasEqualStepsAtFirst) {
    EXPECT_EQ(toneScale->getCentsForNote(69), 6900);
    EXPECT_EQ(toneScale->getCentsForNote(-1), -100);
    EXPECT_NEAR(ZTToneScale::centsToHertz(6900), 439.9993, 0.0001);
    EXPECT_EQ(getKey(toneScale), majorNotes);
    EXPECT_EQ(textOf(toneScale->getScaleName()), "Equal Temperament");
}

TEST_F(ZTToneScaleTest, FindsTheNearestNote) {
    EXPECT_EQ(toneScale->getNearestKeyNote(6950), 69);
    EXPECT_EQ(toneScale->getNearestKeyNote(6951), 70);
    EXPECT_EQ(toneScale->getNearestUsedKeyNote(6100), 60);
    useOnly({2, 5, 7});
    EXPECT_EQ(toneScale->getNearestUsedKeyNote(1190), 14);
    EXPECT_EQ(toneScale->getNearestUsedKeyNote(1200), 14);
    useOnly({});
    EXPECT_EQ(toneScale->getNearestUsedKeyNote(6100), 61);
}

TEST_F(ZTToneScaleTest, FindsTheNextNoteInADirection) {
    const struct {
        float cents;
        int32_t above;
        int32_t below;
    } cases[] = {{6000, 62, 59}, {6050, 62, 60}, {6499, 65, 64}, {7199, 72, 71}, {1200, 14, 11}};
    for (const auto& [cents, above, below] : cases) {
        EXPECT_EQ(toneScale->getNearestUsedKeyNoteAbove(cents), above) << cents;
        EXPECT_EQ(toneScale->getNearestUsedKeyNoteBelow(cents), below) << cents;
    }
    EXPECT_EQ(toneScale->nextUsedKeyNoteAbove(64), 65);
    EXPECT_EQ(toneScale->nextUsedKeyNoteBelow(60), 59);
    EXPECT_EQ(toneScale->getNextUsedKeyNoteInDirection(0, -1), 0);
}

// The search is fast because the notes are kept in order. This one looks at all.
TEST_F(ZTToneScaleTest, FindsTheNearestNoteInAnyTuning) {
    std::mt19937 random(1);
    for (int32_t round = 0; round < 100; ++round) {
        for (int32_t i = 0; i < 12; ++i) {
            toneScale->_setKeyNoteCentAtIndex(static_cast<float>(random() % 48 * 25), i);
            toneScale->_setKeyUsedNotesAtIndex(random() % 3 == 0, i);
        }
        const std::vector<int32_t> used = getKey(toneScale);
        for (float cents = 0; cents < 1200 && !used.empty(); cents += 12.5f) {
            float nearest = 2000;
            int32_t expected = 0;
            for (int32_t i = 0; i < 12 + used.front() + 1; ++i) {
                const float distance = std::abs(cents - toneScale->getCentsForNote(i));
                if (toneScale->isKeyNoteUsedAtIndex(i % 12) && distance < nearest) {
                    nearest = distance;
                    expected = i;
                }
            }
            ASSERT_EQ(toneScale->getNearestUsedKeyNote(cents), expected) << round << " " << cents;
        }
    }
}

TEST_F(ZTToneScaleTest, TunesANoteToAFrequency) {
    const struct {
        int32_t note;
        float hertz;
        float offset;
    } cases[] = {{9, 442, 7.85f}, {9, 440, 0}, {11, 525, 105.78f}, {0, 493.8833f, -100}};
    for (const auto& [note, hertz, offset] : cases) {
        toneScale->setTuningForReferenceFrequency(note, hertz);
        EXPECT_NEAR(toneScale->getTuningOffset(), offset, 0.01) << hertz;
    }
    toneScale->_setTuningOffset(1);
    for (const float hertz : {0.0f, -1.0f, std::numeric_limits<float>::infinity()})
        toneScale->setTuningForReferenceFrequency(9, hertz);
    EXPECT_EQ(toneScale->getTuningOffset(), 1);
}

// -- Keys

TEST_F(ZTToneScaleTest, CountsTheKeyFromC) {
    const float scale[] = {0,       111.73f, 203.91f, 315.64f, 386.31f,  498.04f,
                           590.22f, 701.96f, 813.69f, 884.36f, 1017.60f, 1088.27f};
    const float key[] = {0,       70.67f,  182.40f, 294.13f, 386.31f, 498.04f,
                         568.71f, 680.44f, 772.62f, 884.36f, 996.09f, 1066.76f};
    for (int32_t i = 0; i < 12; ++i)
        toneScale->_setScaleNoteCentAtIndex(scale[i], i);
    toneScale->applyScaleBaseNote(14);
    EXPECT_EQ(toneScale->getScaleBaseNote(), 2);
    for (int32_t i = 0; i < 12; ++i)
        EXPECT_NEAR(toneScale->getKeyNoteCentAtIndex(i), key[i], 0.011) << i;
}

TEST_F(ZTToneScaleTest, ChangesBetweenMajorAndMinor) {
    toneScale->toggleMajorMinor();
    EXPECT_EQ(getKey(toneScale), (std::vector{0, 2, 3, 5, 7, 8, 10}));
    EXPECT_TRUE(toneScale->isMinorPattern());
    toneScale->toggleMajorMinor();
    EXPECT_EQ(getKey(toneScale), majorNotes);
    toneScale->moveKeyBaseNoteWithinKey(9);
    EXPECT_EQ(toneScale->getKeyBaseNote(), 9);
    EXPECT_EQ(getScale(toneScale), (std::vector{0, 2, 3, 5, 7, 8, 10}));
    EXPECT_EQ(getKey(toneScale), majorNotes);
    toneScale->moveKeyBaseNoteWithinKey(1);
    EXPECT_EQ(toneScale->getKeyBaseNote(), 9);
}

TEST_F(ZTToneScaleTest, IsMadeFromAListOfSteps) {
    EXPECT_EQ(getKey(ZTToneScale::createWithNameAndScaleSteps("x"_zk, "100101010010"_zk)),
              (std::vector{0, 3, 5, 7, 10}));
    EXPECT_EQ(getKey(ZTToneScale::createWithNameAndScaleSteps("x"_zk, "1001"_zk)), majorNotes);
}

// -- Names

class ZTToneScaleNames : public ZTToneScaleTest {
protected:
    static void SetUpTestSuite() { useTitles("B", "English"); }
    static void useTitles(const char* titleOfB, const char* language) {
        ZKPoolScope pool;
        ZKList* titles =
            ZKList::createWithObjects("C"_zk, "C#"_zk, "Db"_zk, "D"_zk, "D#"_zk, "Eb"_zk, "E"_zk, "E#"_zk, "Fb"_zk,
                                      "F"_zk, "F#"_zk, "Gb"_zk, "G"_zk, "G#"_zk, "Ab"_zk, "A"_zk, "A#"_zk, "Bb"_zk,
                                      ZKString::createWithCString(titleOfB), "B#"_zk, "Cb"_zk);
        ZKRef<ZKDictionary> dictionary = ZKNew<ZKDictionary>();
        dictionary->setObjectForKey(titles, "ToneTitles"_zk);
        ZKRef<ZKLocale> locale = ZKNew<ZKLocale>();
        locale->initWithNameAndDictionary(ZKString::createWithCString(language), dictionary);
        ZKLocale::setCurrentLocale(locale);
    }
};

TEST_F(ZTToneScaleNames, FollowTheKey) {
    EXPECT_EQ(textOf(toneScale->getNoteName(61, false)), "C#");
    toneScale->setKeyFromScale(5);
    EXPECT_EQ(textOf(toneScale->getNoteName(61, false)), "Db");
    EXPECT_EQ(textOf(toneScale->getNoteName(61, true)), "C#");
    const std::pair<int32_t, const char*> notes[] = {{60, "C 3"}, {11, "B -2"}, {70, "Bb 3"}, {-1, "(none)"}};
    for (const auto& [note, name] : notes)
        EXPECT_EQ(textOf(ZTToneScale::getNoteNameWithOctave(toneScale, note)), name);
}

TEST_F(ZTToneScaleNames, CountAccidentals) {
    const std::pair<int32_t, int32_t> majorKeys[] = {{0, 0}, {7, 1}, {5, -1}, {6, 6}, {1, -5}};
    for (const auto& [baseNote, accidentals] : majorKeys) {
        toneScale->setKeyFromScale(baseNote);
        EXPECT_EQ(toneScale->getKeyAccidentals(), accidentals) << baseNote;
    }
    toneScale->toggleMajorMinor();
    const std::pair<int32_t, int32_t> minorKeys[] = {{9, 0}, {2, -1}};
    for (const auto& [baseNote, accidentals] : minorKeys) {
        toneScale->setKeyFromScale(baseNote);
        EXPECT_EQ(toneScale->getKeyAccidentals(), accidentals) << baseNote;
    }
}

TEST_F(ZTToneScaleNames, AreRead) {
    const struct {
        const char* name;
        int32_t note;
        bool hasOctave;
    } cases[] = {{"C3", 60, true},   {"c#3", 61, true}, {"Eb", 3, false},  {"C-1", 12, true},
                 {"C -1", 12, true}, {"Bb2", 58, true}, {"X4", -1, true},  {"C12a3", 168, true},
                 {"Cb", -1, false},  {"", -1, false},   {"B3", 71, true},  {"C99999999999", 12000024, true},
                 {"C♯3", 61, true},  {"D♭3", 61, true}, {"Es4", 75, true}, {"fis3", 66, true},
                 {"As", 8, false}};
    for (const auto& [name, note, expectedOctave] : cases) {
        bool hasOctave = !expectedOctave;
        EXPECT_EQ(ZTToneScale::getNoteNumberForName(ZKString::createWithUTF8String(name), &hasOctave), note) << name;
        EXPECT_EQ(hasOctave, expectedOctave) << name;
    }
    useTitles("H", "German");
    EXPECT_EQ(ZTToneScale::getNoteNumberForName("B3"_zk), 70);
    EXPECT_EQ(ZTToneScale::getNoteNumberForName("h3"_zk), 71);
    ZKLocale::setCurrentLocale(ZKLocale::getDefaultLocale());
}

// -- Undo and archives

TEST_F(ZTToneScaleTest, TakesEditsBack) {
    const ZKRef<SampleTimeTrackOwner> owner = ZKNew<SampleTimeTrackOwner>();
    toneScale->_setSuperobject(owner);
    const std::string before = archiveOf(toneScale);
    toneScale->applyScaleBaseNote(4);
    toneScale->toggleMajorMinor();
    toneScale->takeValuesFromToneScale(ZTToneScale::createWithNameAndScaleSteps("x"_zk, "100101010010"_zk));
    toneScale->setTuningForReferenceFrequency(9, 430);
    const std::string after = archiveOf(toneScale);
    EXPECT_EQ(toneScale->getNearestUsedKeyNote(400), 5);
    owner->_undoManager->closeCurrentFrame();
    owner->_undoManager->undo();
    EXPECT_EQ(archiveOf(toneScale), before);
    EXPECT_EQ(toneScale->getNearestUsedKeyNote(400), 4);
    owner->_undoManager->redo();
    EXPECT_EQ(archiveOf(toneScale), after);
}

/// A scale of two notes a tritone apart, on D, as each version has written it.
std::string getToneScaleRecord(int32_t version, const std::string& counts = "i2 i1 i0 ",
                               const char* lastArray = "i0 i2 b0001 ") {
    std::string record = "i1 i3 i1 i" + std::to_string(version) +
                         " *ZTToneScale i2 i1 *ZKData i3 i1 *ZKString i5 i1 i2 i2 i2 i2 i2 i3 i4 i5 i0 " + counts +
                         "f7.5 cN cN ";
    if (version >= 2)
        record += "i2 ";
    if (version >= 3)
        record += "i0 ";
    return items(record + "i2 i1 i8 b0000000044160000 i2 i1 i8 b0000000044160000 i0 i2 b0100 " + lastArray);
}

ZTToneScale* decodeToneScale(const std::string& record) {
    return ZKCast<ZTToneScale>(ZKNew<ZKUnarchiver>()->getRootObjectForData(dataOf(record)));
}

TEST(ZTToneScaleArchives, AreReadInAllVersions) {
    for (int32_t version = 1; version <= 3; ++version) {
        ZKPoolScope pool;
        const ZTToneScale* toneScale = decodeToneScale(getToneScaleRecord(version));
        ASSERT_TRUE(toneScale) << version;
        EXPECT_EQ(toneScale->getCentsForNote(3), 1807.5);
        EXPECT_EQ(getKey(toneScale), std::vector{1});
        EXPECT_EQ(toneScale->getScaleBaseNote(), 1);
        EXPECT_FALSE(toneScale->shouldChangeKeyNotes());
        EXPECT_EQ(toneScale->getDefinitionState(), version >= 2 ? ZTToneScaleIsFromUser : ZTToneScaleIsUndefined);
    }
}

TEST(ZTToneScaleArchives, AreRefusedWhenNotesAreMissing) {
    for (const char* counts : {"i0 i0 i0 ", "i-1 i0 i0 ", "i3 i0 i0 ", "i2 i2 i0 ", "i2 i0 i-1 "}) {
        ZKPoolScope pool;
        EXPECT_FALSE(decodeToneScale(getToneScaleRecord(3, counts))) << counts;
    }
    ZKPoolScope pool;
    EXPECT_FALSE(decodeToneScale(getToneScaleRecord(3, "i2 i0 i0 ", "i0 i1 b00 ")));
}

TEST_F(ZTToneScaleTest, ReadsMinorKeysOfOldArchives) {
    std::string archive = archiveOf(toneScale);
    // The flag for minor is the first of two that follow each other.
    const size_t flags = archive.rfind(items("cN cY").substr(0));
    ASSERT_NE(flags, std::string::npos);
    archive.replace(flags, items("cN").size(), items("cY"));
    const ZTToneScale* minor = decodeToneScale(archive);
    ASSERT_TRUE(minor);
    EXPECT_EQ(minor->getKeyBaseNote(), 9);
    EXPECT_EQ(getScale(minor), (std::vector{0, 2, 3, 5, 7, 8, 10}));
    EXPECT_EQ(getKey(minor), majorNotes);
}

} // namespace
