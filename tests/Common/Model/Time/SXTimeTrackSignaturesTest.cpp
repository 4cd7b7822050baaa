/*
 * Tries numerators from 1 to 99 over denominators from 1 to 64 on songs with one tempo, a tempo
 * change or tapped beats, and checks that the music keeps its place. The fixture records where
 * half beats and bars lie at first. Each case types a signature, compares with that record and
 * undoes it, so that the next case starts from the same map.
 */
#include "SampleTimeTrack.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

using Map = std::vector<SampleBars>;

/// A beat is never as long as the one before it.
void tapBeats(SampleTimeTrack& timeTrack) {
    // The 192 sixteenth notes last about 0.125 s, and their length changes from beat to beat by at
    // most 0.01 s either way around that.
    SubBeatEntries entries = {{}};
    for (int32_t beat = 0; beat < 48; ++beat)
        for (int32_t sixteenth = 0; sixteenth < 4; ++sixteenth)
            entries.push_back(entries.back().movedBy(1, 0.125 + 0.01 * std::sin(beat)));
    timeTrack->makeNewBarPositionsFromSubBeatEntries(entries, 1, 1);
}

struct SignedSong {
    const char* name;
    Map map;
    bool isTapped = false;
};

void PrintTo(const SignedSong& song, std::ostream* stream) { *stream << song.name; }

const SignedSong signedSongs[] = {
    {"OneTempo", {{}}}, {"TempoChangesLater", {{}, {4, 4, 90, 10}}}, {"Tapped", {{}}, true}};

class SXTimeTrackSignatures : public testing::TestWithParam<SignedSong> {
protected:
    SXTimeTrackSignatures() {
        if (GetParam().isTapped)
            tapBeats(timeTrack);
        start = timeTrack->getBarPositionForQuarterNotes(8)->getExternalTime();
        for (int32_t i = 0; i < 80; ++i) {
            halfBeats.push_back(timeTrack->getTimeForQuarterNotes(0.5 * i));
            // The 0.01 s keeps rounding from putting a half beat on a bar line into the bar
            // before.
            bars.push_back(timeTrack->getBarIndexForTime(halfBeats.back() + 0.01));
        }
        // Closes the frame that holds the tapped beats, so that the undo in a case takes back the
        // signature alone.
        timeTrack.getUndoManager()->closeCurrentFrame();
    }

    // Looked up by time for each step, so that no pointer is kept across an edit.
    SXBarTimeDefinition* getChanged() const { return timeTrack->getBarPositionForTime(start + 0.01); }

    // The two edits pass through a signature in between: 4/4 reaches 3/8 by way of 3/4 or of 4/8,
    // depending on the order.
    void type(int32_t numerator, int32_t denominator, bool isNumeratorFirst) {
        const auto typeNumerator = [&] { timeTrack->setSignatureNumeratorAt(getChanged(), numerator); };
        if (isNumeratorFirst)
            typeNumerator();
        timeTrack->setSignatureAt(getChanged(), getChanged()->getSignatureNum(), denominator);
        if (!isNumeratorFirst)
            typeNumerator();
        EXPECT_EQ(getChanged()->getSignatureNum(), numerator);
        EXPECT_EQ(getChanged()->getSignatureDenom(), denominator);
    }

    void expectBeatsInTheirPlaces() const {
        double farthest = 0;
        // Half beat i belongs at quarter note i / 2, and the limit of 0.02 counts in half beats.
        for (size_t i = 0; i < halfBeats.size(); ++i)
            farthest = std::max(farthest, std::abs(2 * timeTrack->getQuarterNotesForTime(halfBeats[i]) - i));
        EXPECT_LT(farthest, 0.02);
    }

    void expectWholeBars() const {
        // Follows each part's own beats to the next start: a bar that is cut short would end later
        // than the next part begins.
        for (const auto* part = timeTrack[0]; !part->isLastBarPosition(); part = part->getNextBarPosition())
            EXPECT_NEAR(part->getTimeForQuarterNotes(part->getNextStartQuarterNotes()), part->getNextExternalTime(),
                        0.001);
    }

    void expectOldBars() const {
        for (size_t i = 0; i < halfBeats.size(); ++i)
            EXPECT_EQ(timeTrack->getBarIndexForTime(halfBeats[i] + 0.01), bars[i]) << halfBeats[i];
    }

    const ZKPoolScope pool;
    SampleTimeTrack timeTrack{GetParam().map};
    double start = 0; ///< of what gets new signatures: the third bar where each has its own beats
    std::vector<double> halfBeats;
    std::vector<int32_t> bars; ///< of the half beats
};

TEST_P(SXTimeTrackSignatures, LeaveAllBeatsInTheirPlaces) {
    const Map map = timeTrack.getMap();
    for (int32_t denominator = 1; denominator <= 64; denominator *= 2)
        for (int32_t numerator = 1; numerator <= 99; ++numerator)
            for (const bool isNumeratorFirst : {false, true}) {
                SCOPED_TRACE(testing::Message() << numerator << '/' << denominator << ' ' << isNumeratorFirst);
                const ZKPoolScope casePool;
                type(numerator, denominator, isNumeratorFirst);
                // For example, 16 * 3 % 32 leaves 16, so 3/32 is passed over, while 2/32 is
                // checked.
                if (16 * numerator % denominator == 0) // bars that end between two sixteenth notes have even beats
                    expectBeatsInTheirPlaces();
                expectWholeBars();
                // Such a bar lasts four quarter notes, as in 4/4, so no bar line may move.
                if (numerator == denominator)
                    expectOldBars();
                timeTrack.getUndoManager()->closeCurrentFrame();
                timeTrack.getUndoManager()->undo();
                ASSERT_EQ(timeTrack.getMap(), map);
            }
}

INSTANTIATE_TEST_SUITE_P(Song, SXTimeTrackSignatures, testing::ValuesIn(signedSongs));

} // namespace
