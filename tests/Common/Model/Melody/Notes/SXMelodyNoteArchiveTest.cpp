/*
 * Checks that notes are read from archives of many versions and written in the present one. An
 * archive is built from a string of value kinds, and each value is its own place in that string.
 * So a field that was read tells by its number which place it came from, and a reader that skips
 * or swaps a value is found out. Other tests take a note through the steps after reading, or feed
 * it numbers that can't be used.
 */
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "tests/Common/Model/SampleSourceWave.h"

namespace {

/// Values of these kinds, o for an object, b, i, f and d for bools, ints, floats and doubles, each of which is its
/// place in the row. Bools are true at odd places.
ZKRef<SampleArchive> makeArchive(int32_t version, const char* kinds, ZKObject* timeHandle) {
    std::vector<SampleArchive::Value> values = {ZKRef<ZKObject>(), ZKRef<ZKObject>()};
    if (version < 10)
        values.emplace_back(ZKRef<ZKObject>());
    values.emplace_back(ZKRef<ZKObject>(timeHandle));
    int32_t place = 0;
    for (const char* kind = kinds; *kind; ++kind) {
        if (*kind == ' ')
            continue;
        ++place;
        switch (*kind) {
        case 'b': values.emplace_back(place % 2 == 1); break;
        case 'i': values.emplace_back(place); break;
        case 'f': values.emplace_back(static_cast<float>(place)); break;
        case 'd': values.emplace_back(static_cast<double>(place)); break;
        }
    }
    return SampleArchive::create(version, values);
}

class SXMelodyNoteArchiveTest : public testing::Test {
protected:
    // Reads into the note of the fixture and checks that nothing is left over. The later steps of
    // decoding are up to the test.
    void read(int32_t version, const char* kinds) {
        const ZKRef<SampleArchive> archive = makeArchive(version, kinds, timeHandle);
        note->initWithCoder(archive);
        EXPECT_TRUE(archive->isReadToItsEnd());
    }

    ZKPoolScope pool;
    ZKRef<SXBezierTimeHandle> timeHandle = ZKNew<SXBezierTimeHandle>();
    ZKRef<SXMelodyNote> note = ZKNew<SXMelodyNote>();
};

// The layout of version 30, with 52 values behind the objects. The last int is at place 51, where
// the note type is expected.
constexpr const char* presentKinds = "dd ffff b ffff ff ff bb f ff ffff f ff b i b id i iii ddddd iii dd bb f d i f";

TEST_F(SXMelodyNoteArchiveTest, ReadsAndWritesThePresentVersion) {
    read(30, presentKinds);
    EXPECT_EQ(note->getStartInSourceWave(), 1);
    EXPECT_EQ(note->getAssignCorrection(), 14);
    EXPECT_EQ(note->getPitchOffset(), 19);
    EXPECT_EQ(note->getAmpTransition(), 24);
    EXPECT_EQ(note->getCurrentScorePositionQuanta(), 33);
    EXPECT_EQ(note->getOrigTempo(), 37);
    EXPECT_EQ(note->getCurrentTempo(), 40);
    EXPECT_EQ(note->getMaximumEnergyTime(), 46);
    EXPECT_EQ(note->getNoteType(), 51);

    const ZKRef<SampleArchive> written = SampleArchive::create();
    note->encodeWithCoder(written);
    EXPECT_EQ(written->version, 30);
    // Writing must give back the same values in the same order, including the fields that have no
    // check of their own above.
    EXPECT_EQ(written->getValues(), makeArchive(30, presentKinds, timeHandle)->getValues());
}

TEST_F(SXMelodyNoteArchiveTest, ReadsSamplesOfVersion2) {
    read(2, "bb ff b ffff f ffff bb ffffffff f f ff i b");
    EXPECT_EQ(note->getNoteType(), SXMelodyNote::Silence);
    // Times are counted in samples here, so the 3 at the third place means 3 / 44100 s.
    EXPECT_NEAR(note->getStartInSourceWave(), 3 / 44100.0, 1e-12);
    EXPECT_NEAR(note->getOwnEndInSourceWave(), 4 / 44100.0, 1e-12);
    EXPECT_FLOAT_EQ(note->getFormantTransition(), 24 / 44100.0f);
    // This version has no such time, and the start of the note stands in for it.
    EXPECT_EQ(note->getMaximumEnergyTime(), note->getStartInSourceWave());
    EXPECT_EQ(note->getRhythmSeparationState(), 29);
    EXPECT_FALSE(note->isMuted());
    EXPECT_EQ(note->getCurrentScorePositionQuanta(), 0);
    EXPECT_TRUE(note->wantsPitchTransition());
    // The display pitch is not in the archive either and gets a value far below any note.
    EXPECT_EQ(note->getOrigDisplayPitchCenter(), -12000);
}

TEST_F(SXMelodyNoteArchiveTest, ReadsLateNotesOfVersion2) {
    const ZKRef<SampleArchive> archive = makeArchive(2, "bb ff b ffff f ffff bb ffffffff f f ff i b", timeHandle);
    const std::deque<SampleArchive::Value>& values = archive->getValues();
    std::vector<SampleArchive::Value> lateValues(values.begin(), values.end());
    // Four objects and two bools come before the start of the note.
    constexpr size_t start = 6;
    // 600 * 44100 = 26460000 is above 2^24, where a float holds even whole numbers only. This one
    // and the end at 26504100 are even, so both arrive exactly.
    lateValues[start] = 600 * 44100.0f;
    lateValues[start + 1] = 601 * 44100.0f;
    note->initWithCoder(SampleArchive::create(2, lateValues));
    EXPECT_EQ(note->getStartInSourceWave(), 600);
    EXPECT_EQ(note->getOwnEndInSourceWave(), 601);
}

TEST_F(SXMelodyNoteArchiveTest, ReadsWhatEachVersionHas) {
    // The numbers are places in the string beside them. Where a version lacks a field, its default
    // is expected: version 4 has one score position that serves for both, tempo 60 and a signature
    // of 4. From version 28 on the type is an int of its own near the end, and before that it
    // comes out as 1.
    struct {
        int32_t version;
        const char* kinds;
        int32_t noteType;
        int32_t origScorePosition;
        int32_t currentScorePosition;
        double currentTempo;
        int32_t origSignatureNum;
    } const versions[] = {
        {4, "bb ff b ffff f ffff bb ffffffff f ff i b if f", 1, 30, 30, 60, 4},
        {6, "bb ff b ffff f ffff bb ffffffff f ff i b if i iii ff", 1, 30, 32, 36, 34},
        {8, "b ff b ffff f ffff bb ffffffff f ff i b if i iii ff ff iii", 1, 29, 31, 37, 40},
        {12, "b dd b ffff f ffff bb ffffffff f i b id i iii dd dd iii i", 1, 27, 29, 35, 38},
        {15, "b dd b ffff f ffff bb ffffffff f b i b id i iii dd d dd iii", 1, 28, 30, 37, 40},
        {20, "b dd ffff b ffff f ffff bbb ffffffff ff f b i b id i iii dd d dd iii", 1, 35, 37, 44, 47},
        {27, "b dd ffff b ffff ffff bb ffffffff ff f b i b id i iii dd d dd iii d d bb f d", 1, 33, 35, 42, 45},
        {28, "dd ffff b ffff ffff bb ffffffff ff f b i b id i iii dd d dd iii d d bb f d i", 52, 32, 34, 41, 44},
        {29, "dd ffff b ffff ffff bb ffffffff ff b i b id i iii dd d dd iii d d bb f d i", 51, 31, 33, 40, 43},
    };
    for (const auto& version : versions) {
        SCOPED_TRACE(version.version);
        // A fresh note for each row, or a field that a version lacks would keep the value of the
        // row before.
        note = ZKNew<SXMelodyNote>();
        read(version.version, version.kinds);
        EXPECT_EQ(note->getNoteType(), version.noteType);
        EXPECT_EQ(note->getOrigScorePositionQuanta(), version.origScorePosition);
        EXPECT_EQ(note->getCurrentScorePositionQuanta(), version.currentScorePosition);
        EXPECT_EQ(note->getCurrentTempo(), version.currentTempo);
        EXPECT_EQ(note->getOrigSignatureNum(), version.origSignatureNum);
        EXPECT_EQ(note->getOrigDisplayPitchCenter(), -12000);
    }
}

TEST_F(SXMelodyNoteArchiveTest, BringsOldNotesUpToDateWithTheirRecording) {
    const ZKRef<SXSourceWave> sourceWave = SampleSourceWave::make(8);
    // The handle is set up before reading, as the archive passes on this same object. Its
    // compensation of 1.25 must arrive in the note.
    timeHandle->getBezierSegment()->initLinear(1, 1, 9, 9);
    timeHandle->_setTempoCompensation(1.25);
    read(20, "b dd ffff b ffff f ffff bbb ffffffff ff f b i b id i iii dd d dd iii");
    const ZKRef<SampleArchive> archive = SampleArchive::create(20);
    // The order matters: the values are read, decoding is finished, the note gets its recording,
    // and then it wakes up and fits its times to that recording.
    note->finishDecodingWithCoder(archive);
    note->setSourceWave(sourceWave);
    note->awakeFromCoder(archive);
    // The start was read as 2 from the second place and may move a little when it is fitted to the
    // recording.
    EXPECT_NEAR(note->getStartInSourceWave(), 2, 0.01);
    EXPECT_EQ(note->getTimeAnchorInSourceWave(), note->getStartInSourceWave());
    EXPECT_NEAR(note->getMaximumEnergyTime(), 2, 0.01);
    EXPECT_EQ(note->getWantedTempoCompensation(), 1.25);
    // Seconds times quarter notes a minute, divided by 60: at tempo 60 a distance of half a second
    // is half a quarter note.
    const double quarterNotes = (note->getTimeAnchorInSourceWave() - note->getCurrentScoreQuantaSourceWaveAnchor()) *
                                note->getCurrentTempo() / 60;
    EXPECT_NEAR(note->getUnquantizedDistToQuantizedPosInQuarters(), quarterNotes, 1e-9);
}

TEST_F(SXMelodyNoteArchiveTest, MendsNumbersThatAreNone) {
    const ZKRef<SampleArchive> archive = makeArchive(30, presentKinds, nullptr);
    std::deque<SampleArchive::Value> values = archive->getValues();
    // Each kind gets its own bad value: no number, minus infinity, or a zero that would be fatal
    // as a tempo or a denominator. The kinds stay as they are, so the layout is still that of
    // version 30.
    for (SampleArchive::Value& value : values) {
        if (std::holds_alternative<float>(value))
            value = std::nanf("");
        if (std::holds_alternative<double>(value))
            value = -std::numeric_limits<double>::infinity();
        if (std::holds_alternative<int32_t>(value))
            value = 0;
    }
    const auto damaged = SampleArchive::create(30, {values.begin(), values.end()});
    note->initWithCoder(damaged);
    EXPECT_TRUE(damaged->isReadToItsEnd());
    // The archive has no time handle, yet the note must not be left without one.
    EXPECT_NE(note->getTimeHandle(), nullptr);
    // Each field falls back on a default of its own, not on a common zero.
    EXPECT_EQ(note->getPitch(), 4335);
    EXPECT_EQ(note->getAmplitude(), 1);
    EXPECT_EQ(note->getOrigTempo(), 60);
    EXPECT_EQ(note->getCurrentSignatureDenom(), 4);
}

} // namespace
