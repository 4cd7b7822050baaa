#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Common/Model/Melody/SampleMelody.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>
#include <iomanip>
#include <sstream>

namespace {

/// An empty melody, and a recording of two notes of half a second.
class SXMelodyDetectedNotes : public testing::Test {
protected:
    SXMelodyDetectedNotes() {
        analysis->write(folder, "Take 3.wav");
        sample.melody->setInitialName("Track 1"_zk);
    }

    bool take(const std::string& name = "Take 3.wav") {
        return sample.melody->takeNotesFromSoundFile(nullptr, pathOf(folder / name), nullptr);
    }
    std::vector<double> getTimes() {
        std::vector<double> times;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
            times.push_back(note->getTimeAnchorPlayTime());
        return times;
    }

    TestFolder folder;
    SampleMelody sample{0, 1};
    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
};

TEST_F(SXMelodyDetectedNotes, NameTheMelodyAfterTheirSound) {
    EXPECT_TRUE(sample.melody->isMelodyNameInitial());
    ASSERT_TRUE(take());
    EXPECT_EQ(textOf(sample.melody->getMelodyName()), "Take 3");
    EXPECT_FALSE(sample.melody->isMelodyNameInitial());
    EXPECT_TRUE(sample.melody->tookDetectedNotes());
    EXPECT_EQ(getTimes(), std::vector({0.0, 0.5}));
}

TEST_F(SXMelodyDetectedNotes, LeaveTheMelodyAloneWhenThereAreNone) {
    std::filesystem::remove(folder / "Take 3.wav");
    EXPECT_FALSE(take());
    EXPECT_EQ(textOf(sample.melody->getMelodyName()), "Track 1");
    EXPECT_EQ(sample.melody->getAllWaveSegments()->getCount(), 0);
}

TEST_F(SXMelodyDetectedNotes, AreFoundAgainWhereTheOldOnesWere) {
    ASSERT_TRUE(take());
    sample.melody->moveInTime(2, 0);
    const std::vector<double> times = getTimes();
    const ZKRef<SXMelodyNote> oldNote = sample.getNote(0);
    ZKUndoManager* undoManager = sample.track->undoManager;
    undoManager->closeCurrentFrame();

    sample.melody->redetectNotes(oldNote->getSourceWave());
    undoManager->closeCurrentFrame();
    EXPECT_NE(sample.getNote(0), oldNote);
    EXPECT_EQ(getTimes(), times);
    EXPECT_EQ(sample.melody->getAllWaveSegments()->getCount(), 1);
    undoManager->undo();
    EXPECT_EQ(sample.getNote(0), oldNote);
    EXPECT_EQ(getTimes(), times);
}

TEST_F(SXMelodyDetectedNotes, AreFoundAgainWhereTheOldOnesWereAtAnotherSpeed) {
    analysis->setDuration(8);
    analysis->notes = {{0, 2}, {2, 4}, {4, 6}, {6, 8}};
    analysis->write(folder, "Take 3.wav");
    ASSERT_TRUE(take());
    sample.melody->moveInTime(3, 0);
    sample.melody->scaleTimeByAction("SXReduceByTwoAction"_zk);
    const std::vector<double> times = getTimes();
    ASSERT_LT(times[3] - times[0], 4);
    SXSourceWave* sourceWave = sample.getNote(0)->getSourceWave();
    for (const bool isWhole : {true, false}) {
        isWhole ? sample.melody->redetectNotes(sourceWave) : sourceWave->updateWaveSegmentTables(sample.melody);
        EXPECT_THAT(getTimes(), testing::Pointwise(testing::DoubleNear(0.01), times)) << isWhole;
    }
}

// Sixteen quarter notes, which follow their beats when the song gets another tempo in its third bar.
TEST_F(SXMelodyDetectedNotes, StayOnTheirBeatsWhereTheSongChangesItsTempo) {
    analysis->setDuration(8);
    analysis->notes.clear();
    for (int32_t index = 0; index < 16; ++index)
        analysis->notes.push_back({0.5 * index, 0.5 * index + 0.5});
    analysis->write(folder, "Take 3.wav");
    SXTimeTrack* timeTrack = sample.track->timeTrack;
    timeTrack->toggleBarPositionAtTime(false, 4);
    const auto setTempo = [&](double time, double tempo) {
        timeTrack->setTempoOfBarPosition(timeTrack->getBarPositionForTime(time), tempo, true);
        sample.melody->updateNoteTimesFromTimeTrack(nullptr);
    };
    std::vector<std::pair<int32_t, double>> farMoves;
    for (int32_t index = 0; index < 16; ++index)
        farMoves.emplace_back(index, index % 2 ? -0.14 : 0.14);
    const struct {
        const char* meaning;
        double takeTempo, firstTempo, secondTempo; // the second one of the take is 120
        std::vector<std::pair<int32_t, double>> moves;
        int32_t cut = 0;
    } cases[] = {
        {"in the third bar", 120, 120, 75, {}},
        {"though one was moved", 120, 120, 75, {{5, 0.2}}},
        {"though several were", 120, 120, 150, {{2, -0.2}, {8, 0.1}, {13, 0.2}}},
        {"though all were moved a little",
         120,
         120,
         90,
         {{1, 0.03}, {3, -0.04}, {4, 0.02}, {6, -0.03}, {7, 0.04}, {9, -0.03}, {11, 0.04}, {12, -0.02}, {14, 0.03}}},
        {"though all were moved far", 120, 96, 96, farMoves},
        {"already in the take", 90, 150, 100, {}},
        {"no longer", 90, 120, 120, {}},
        {"behind a cut", 120, 120, 75, {{5, 0.2}}, 6},
    };
    for (const auto& [meaning, takeTempo, firstTempo, secondTempo, moves, cut] : cases) {
        releaseNotes(sample.melody);
        setTempo(0, takeTempo);
        setTempo(100, 120);
        ASSERT_TRUE(take());
        sample.melody->findScorePositions(nullptr, 1);
        setTempo(0, firstTempo);
        setTempo(100, secondTempo);
        const std::vector<double> times = getTimes();
        for (const auto& [index, offset] : moves)
            ASSERT_TRUE(sample.getNote(index)->shiftTimeAnchorPlayTime(offset)) << meaning;
        if (cut > 0)
            sample.getNote(0)->getWaveSegment()->splitAtNotes(sample.getNotes({cut}), false);
        const std::vector<double> movedTimes = getTimes();
        ZKUndoManager* undoManager = sample.track->undoManager;
        for (const bool isWhole : {true, false}) {
            undoManager->closeCurrentFrame();
            SXSourceWave* sourceWave = sample.getNote(0)->getSourceWave();
            isWhole ? sample.melody->redetectNotes(sourceWave) : sourceWave->updateWaveSegmentTables(sample.melody);
            undoManager->closeCurrentFrame();
            EXPECT_THAT(getTimes(), areAbout(times, 0.01)) << meaning << isWhole;
            EXPECT_NEAR(sample.getNote(12)->getWaveSegment()->getPlayTimeForSourceTime(6), times[12], 0.01) << meaning;
            undoManager->undo();
            EXPECT_EQ(getTimes(), movedTimes) << meaning << isWhole;
        }
    }
}

// As a cut leaves them. One that was moved by itself has not made the sound faster or slower.
TEST_F(SXMelodyDetectedNotes, KeepTheirSpeedWhereOneOfFewWasMoved) {
    for (const int32_t count : {2, 3}) {
        analysis->setDuration(0.5 * count);
        analysis->notes = {{0, 0.5}, {0.5, 1}, {1, 1.5}};
        analysis->notes.resize(static_cast<size_t>(count));
        const std::string name = "Take " + std::to_string(count) + ".wav";
        analysis->write(folder, name);
        for (int32_t moved = 0; moved < count; ++moved)
            for (const double offset : {-0.1, 0.2}) {
                releaseNotes(sample.melody);
                ASSERT_TRUE(take(name));
                ASSERT_TRUE(sample.getNote(moved)->shiftTimeAnchorPlayTime(offset));
                const std::vector<double> times = getTimes();
                sample.track->undoManager->closeCurrentFrame();
                sample.getNote(0)->getSourceWave()->updateWaveSegmentTables(sample.melody);
                EXPECT_NEAR(getTimes().back() - getTimes().front(), 0.5 * (count - 1), 0.001) << moved << " " << offset;
                sample.track->undoManager->closeCurrentFrame();
                sample.track->undoManager->undo();
                EXPECT_EQ(getTimes(), times);
            }
    }
}

// Fewer notes tell less of when a sound is played: of one that is cut, stretched, and slower from its third bar on.
TEST_F(SXMelodyDetectedNotes, AreTheSameWhenTheyAreSeparatedAsBefore) {
    std::vector<SampleTone> tones;
    for (int32_t index = 0; index < 16; ++index)
        tones.push_back({0.5 * index, 0.5 * index + 0.5, 60.0 + 4 * (index % 3)});
    writeSound(folder / "Tones.wav", renderTones(tones, 8, 44100));
    ASSERT_TRUE(take("Tones.wav"));
    ASSERT_EQ(getTimes().size(), 16U);
    SXTimeTrack* timeTrack = sample.track->timeTrack;
    timeTrack->toggleBarPositionAtTime(false, 4);
    timeTrack->setTempoOfBarPosition(timeTrack->getBarPositionForTime(4.1), 90, true);
    sample.melody->updateNoteTimesFromTimeTrack(nullptr);
    ASSERT_TRUE(sample.melody->stretchNotesTime(sample.getNotes({12, 13, 14, 15}), false, 1, 0.6));
    sample.getNote(0)->getWaveSegment()->splitAtNotes(sample.getNotes({7}), false);
    const std::vector<double> times = getTimes();
    ASSERT_TRUE(sample.getNote(0)->shiftTimeAnchorPlayTime(0.1));

    const auto separate = [this](float sensitivity) {
        SXSourceWave* sourceWave = sample.getNote(0)->getSourceWave();
        sourceWave->getDetectSoundfileParameters()->setSeparationPeakLimit(sensitivity);
        sourceWave->separateNotes();
        sourceWave->updateWaveSegmentTables(sample.melody);
    };
    const auto getEnds = [this] {
        std::vector<double> ends;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
            ends.push_back(note->getEndInSourceWave());
        return ends;
    };
    const std::vector<double> ends = getEnds();
    for (const float sensitivity : {0.5F, 0.0F}) {
        separate(1);
        EXPECT_THAT(getTimes(), areAbout(times, 0.01)) << sensitivity;
        EXPECT_THAT(getEnds(), areAbout(ends)) << sensitivity;
        separate(sensitivity);
    }
    EXPECT_EQ(getTimes().size(), 2U);
    separate(1);
    EXPECT_THAT(getTimes(), areAbout(times, 0.01));
    EXPECT_THAT(getEnds(), areAbout(ends));
}

TEST_F(SXMelodyDetectedNotes, KeepWhatWasChangedAlikeOnAllOfThem) {
    using Values = std::vector<float>;
    const struct {
        const char* meaning;
        Values moves; // in cents
        float kept;
    } cases[] = {
        {"transposed", {200, 200, 200, 200, 200}, 200},
        {"tuned to another instrument", {-32, -32, -32, -32, -32}, -32},
        {"transposed, and one of them moved on", {-300, -300, 400, -300, -300}, -300},
        {"transposed, and drawn to their steps", {212, 171, 245, 199, 188}, 200},
        {"drawn to their steps", {12, -29, 45, -1, -12}, 0},
        {"a third higher in their scale", {400, 300, 300, 400, 300}, 0},
        {"moved into a minor key", {0, -100, 0, 0, -100}, 0},
        {"one of them moved", {0, 0, 1200, 0, 0}, 0},
        {"a single one transposed", {500}, 500},
        {"a single one drawn to its step", {-58}, 0},
    };
    for (const auto& [meaning, moves, kept] : cases) {
        SCOPED_TRACE(meaning);
        const size_t count = moves.size();
        analysis->setDuration(0.5 * static_cast<double>(count));
        analysis->notes.clear();
        for (size_t index = 0; index < count; ++index)
            analysis->notes.push_back({0.5 * static_cast<double>(index), 0.5 * static_cast<double>(index + 1)});
        const std::string name = std::string(meaning) + ".wav";
        analysis->write(folder, name);
        releaseNotes(sample.melody);
        ASSERT_TRUE(take(name));
        const auto getValues = [this](auto getValue) {
            Values values;
            for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
                values.push_back(getValue(note));
            return values;
        };
        const auto getMoves = [&] {
            return getValues([](SXMelodyNote* note) { return note->getPitch() - note->getOrigPitchCenter(); });
        };
        for (size_t index = 0; index < count; ++index) {
            SXMelodyNote* note = sample.getNote(static_cast<int32_t>(index));
            note->changePitchBy(moves[index], SXPitchModeFree, false, nullptr);
            note->_setAmplitude(0.5F);
            note->_setIsMuted(true);
            note->_setFormant(index == 0 ? 1.5F : 1.2F);
        }
        const Values edited = getMoves();
        ZKUndoManager* undoManager = sample.track->undoManager;
        for (const bool keepsSharedEdits : {true, false}) {
            undoManager->closeCurrentFrame();
            sample.getNote(0)->getSourceWave()->updateWaveSegmentTables(sample.melody, keepsSharedEdits);
            undoManager->closeCurrentFrame();
            const auto areAll = [&](float value, float unchanged) {
                return testing::Pointwise(testing::FloatNear(0.01F),
                                          Values(count, keepsSharedEdits ? value : unchanged));
            };
            EXPECT_THAT(getMoves(), areAll(kept, 0));
            EXPECT_THAT(getValues([](SXMelodyNote* note) { return note->getAmplitude(); }), areAll(0.5F, 1));
            EXPECT_THAT(getValues([](SXMelodyNote* note) { return note->getFormant(); }),
                        areAll(count == 1 ? 1.5F : 1.2F, 1));
            EXPECT_EQ(sample.getNote(0)->isMuted(), keepsSharedEdits);
            undoManager->undo();
            EXPECT_EQ(getMoves(), edited);
        }
    }
}

// One of three that was moved by itself tells nothing. Their sound's other notes do.
TEST_F(SXMelodyDetectedNotes, StayInTheKeyOfTheirSoundAlsoInAShortPhrase) {
    constexpr int32_t count = 12;
    analysis->setDuration(count);
    analysis->notes.clear();
    for (int32_t index = 0; index < count; ++index)
        analysis->notes.push_back({double(index), double(index + 1)});
    analysis->write(folder, "Take 3.wav");
    ASSERT_TRUE(take());
    for (int32_t index = 0; index < count; ++index)
        sample.getNote(index)->changePitchBy(index == 1 ? 300 : 200, SXPitchModeFree, false, nullptr);
    sample.getNote(0)->getWaveSegment()->splitAtNotes(sample.getNotes({3}), false);
    sample.getNote(0)->getSourceWave()->updateWaveSegmentTables(sample.melody, true);
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
        EXPECT_NEAR(note->getPitch() - note->getOrigPitchCenter(), 200, 0.01);
}

TEST_F(SXMelodyDetectedNotes, BringTheirPitchesWhereTheyReplaceATakeWithoutAny) {
    const ZKRef<SampleAnalysis> muted = ZKNew<SampleAnalysis>();
    muted->notes = {{0, 1, 6900, SXMelodyNote::Silence}};
    muted->isDetected = false;
    muted->write(folder, "Take 2.wav");
    const auto record = [this](const char* name) {
        return sample.melody->insertSoundFile({.path = pathOf(folder / name), .playTime = 2, .length = 1});
    };
    ASSERT_TRUE(record("Take 2.wav"));
    ASSERT_FALSE(sample.melody->notesHaveTonalMeaning());
    ASSERT_TRUE(record("Take 3.wav"));
    EXPECT_TRUE(sample.melody->notesHaveTonalMeaning());
    EXPECT_EQ(getTimes(), std::vector({2.0, 2.5}));
}

// A song of ten seconds, and a take from 3.5 to 6.5 of which the part from 4 to 6 is wanted.
TEST_F(SXMelodyDetectedNotes, StandBetweenThePunchPointsAndNowhereElse) {
    using Notes = std::vector<SampleAnalysis::Note>;
    constexpr int32_t silence = SXMelodyNote::Silence;
    constexpr int32_t noise = SXMelodyNote::Noise;
    const struct {
        const char* meaning;
        Notes oldNotes, newNotes;
        const char* result;
    } cases[] = {
        {"held through it all", {{0, 10}}, {{0, 3}}, "old 0.0-4.0, new 4.0-6.0, old 6.0-10.0, "},
        {"one held note after another",
         {{0, 3}, {3, 10}},
         {{0, 1.5}, {1.5, 3}},
         "old 0.0-3.0, old 3.0-4.0, new 4.0-5.0, new 5.0-6.0, old 6.0-10.0, "},
        {"a cough is silenced",
         {{0, 4}, {4, 5}, {5, 6}, {6, 10}},
         {{0, 0.6}, {0.6, 3, 0, silence}},
         "old 0.0-4.0, new 4.0-6.0, old 6.0-10.0, "},
        {"held only for a moment more",
         {{0, 10}},
         {{0, 0.8}, {0.8, 3}},
         "old 0.0-4.0, new 4.0-4.3, new 4.3-6.0, old 6.0-10.0, "},
        {"a note keeps its own beginning",
         {{0, 10}},
         {{0, 0.3, 0, silence}, {0.3, 2.7}, {2.7, 3, 0, silence}},
         "old 0.0-3.8, new 3.8-6.0, old 6.0-10.0, "},
        {"a rest and a note",
         {{0, 10}},
         {{0, 1.5, 0, silence}, {1.5, 2.5}, {2.5, 3, 0, silence}},
         "old 0.0-4.0, new 5.0-6.0, old 6.0-10.0, "},
        {"little of the old notes would be left",
         {{0, 3.9}, {3.9, 5}, {5, 6.1}, {6.1, 10}},
         {{0, 0.5, 0, silence}, {0.5, 2.5}, {2.5, 3, 0, silence}},
         "old 0.0-3.9, new 4.0-6.0, old 6.1-10.0, "},
        {"breaths beside it",
         {{0, 3}, {3, 3.6, 0, silence}, {3.6, 4, 0, noise}, {4, 6}, {6, 6.4, 0, noise}, {6.4, 10}},
         {{0, 3}},
         "old 0.0-3.0, old 3.0-3.6, old 3.6-4.0, new 4.0-6.0, old 6.0-6.4, old 6.4-10.0, "},
        {"a breath of the take's own",
         {{0, 10}},
         {{0, 0.6, 0, silence}, {0.6, 1.2, 0, noise}, {1.2, 3}},
         "old 0.0-4.0, new 4.1-4.7, new 4.7-6.0, old 6.0-10.0, "},
        {"noise through it all",
         {{0, 1}, {1, 9, 0, noise}, {9, 10}},
         {{0, 3}},
         "old 0.0-1.0, old 1.0-4.0, new 4.0-6.0, old 6.0-9.0, old 9.0-10.0, "},
        {"an upbeat", {{0, 5.7}, {5.7, 10}}, {{0, 3}}, "old 0.0-4.0, new 4.0-5.7, old 5.7-10.0, "},
    };
    const auto describeSong = [&] {
        std::ostringstream text;
        text << std::fixed << std::setprecision(1);
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes())) {
            const std::string fileName = textOf(note->getSourceWave()->getSoundFilePath()->getLastPathComponent());
            text << fileName.substr(0, 4) << note->getStartTime() << '-' << note->getEndTime() << ", ";
        }
        return text.str();
    };
    for (const auto& [meaning, oldNotes, newNotes, result] : cases) {
        const auto insert = [&](const std::string& name, double duration, const Notes& notes,
                                SXMelody::SoundFileInsertion insertion) {
            const ZKRef<SampleAnalysis> sound = ZKNew<SampleAnalysis>();
            sound->setDuration(duration);
            sound->notes = notes;
            sound->write(folder, name + meaning + ".wav");
            insertion.path = pathOf(folder / (name + meaning + ".wav"));
            ASSERT_TRUE(sample.melody->insertSoundFile(insertion)) << name << meaning;
            sample.track->undoManager->closeCurrentFrame();
        };
        releaseNotes(sample.melody);
        insert("old ", 10, oldNotes, {.length = 10});
        const std::string before = describeSong();
        insert("new ", 3, newNotes, {.playTime = 4, .length = 2, .sourceStart = 0.5, .isPunched = true});
        EXPECT_EQ(describeSong(), result) << meaning;
        sample.track->undoManager->undo();
        sample.track->undoManager->closeCurrentFrame();
        EXPECT_EQ(describeSong(), before) << meaning;
    }
}

} // namespace
