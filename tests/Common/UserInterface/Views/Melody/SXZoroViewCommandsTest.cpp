/*
 * Sends commands by action name to a view on sample notes and measures what becomes of the tempo
 * map, the notes and the recordings. A test sets up its state, calls send or a method of the view,
 * compares times, tempo or score positions, and often reads the name of the undo step and undoes
 * it. Steps of the set-up are taken with takeStepName beforehand, so that the next name belongs to
 * the command. At 120 a beat is a quarter note, lasts 0.5 seconds and has 3072 quanta, and most
 * expected numbers follow from that.
 */
#include "Common/Model/Detection/SXRawNoteSeparation.h"
#include "Common/Model/Melody/Notes/SXBezierTimeHandle.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "tests/Common/Model/SamplePitches.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"
#include "tests/ZKUserInterface/Alerts.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Two recordings of four notes each, at 120 quarter notes a minute.
struct SXZoroViewCommands : NoteViewFixture, Test {
    SXZoroViewCommands() : NoteViewFixture(4, 2) {}

    SXTimeTrack* getTimeTrack() const { return sample.phrase->getTimeTrack(); }
    double getTempo() const { return getTimeTrack()->getTempoAtTime(0); }
    double getLength() const { return sample.melody->getLastNoteEndTime(); }
    int32_t getNoteCount() const { return sample.melody->getMelodyNotes()->getCount(); }
    SXSourceWave* getSourceWave() const { return sample.getNote(0)->getSourceWave(); }
    // Returns the text of the alert. The action goes along as a function because the alert has to
    // be answered while the command is still running.
    std::string answer(const char* button, const char* action) {
        return answerAlert(desktop, button, [&] { send(action); });
    }

    /// The beginnings are in seconds.
    SXMelody* addTrack(std::initializer_list<std::pair<SXSourceWave*, double>> sounds) {
        SXMelody* melody = sample.phrase->addNewTrack()->getMelody();
        for (const auto& [sound, start] : sounds) {
            const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
            waveSegment->initFromDetectedSourceWave(sound);
            // The last note is looked up anew for each sound, because the segment inserted before
            // it has added notes. Sounds are therefore listed in the order of their beginnings.
            waveSegment->insertIntoMelodyAtTime(melody, melody->getMelodyNotes()->getLastObject<SXMelodyNote>(), start);
        }
        melody->findScorePositions(nullptr, 0);
        return melody;
    }
    /// Chooses the first one until then.
    [[nodiscard]] auto releaseAtEnd(SXMelody* chosen, SXMelody* other) {
        melodyRep->setDisplayedItem(chosen);
        // The guard does its work when it is destroyed, so the caller has to keep it in a
        // variable; a dropped result would switch back at once. It holds bare pointers, so both
        // melodies must still exist at that moment.
        return ZKScopeExit([this, chosen, other] {
            // The view goes back to the sample's melody first, so that it no longer displays the
            // chosen one when the notes of that are released.
            melodyRep->setDisplayedItem(sample.melody);
            releaseNotes(chosen);
            releaseNotes(other);
        });
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
};

} // namespace

// -- The tempo map

TEST_F(SXZoroViewCommands, ChangeTheTempoWithOrWithoutTheNotes) {
    struct Case {
        const char* action;
        double tempo, length;
    };
    // The song has eight notes of one beat. Without stretching they keep their 4 seconds; with it
    // they keep their beats, so they last 8 * 60 / 240 = 2 seconds at 240 and 8 seconds at 60.
    // Each case starts from 120 again, which is why undo has to restore tempo and length.
    for (const Case& expected :
         {Case{"SXArrTakeDoubleTempoAction", 240, 4}, Case{"SXArrTakeHalfTempoAction", 60, 4},
          Case{"SXArrTakeDoubleTempoAndStretchAction", 240, 2}, Case{"SXArrTakeHalfTempoAndStretchAction", 60, 8}}) {
        SCOPED_TRACE(expected.action);
        send(expected.action);
        EXPECT_NEAR(getTempo(), expected.tempo, 0.01);
        EXPECT_NEAR(getLength(), expected.length, 0.1);
        EXPECT_EQ(takeStepName(), "Changing Tempo");
        sample.phrase->getUndoManager()->undo();
        EXPECT_NEAR(getTempo(), 120, 0.01);
        EXPECT_NEAR(getLength(), 4, 0.01);
    }
}

// Nothing is heard until it plays again.
TEST_F(SXZoroViewCommands, HaveAllThatIsHeardInTheNewTempoReadyBeforeTheSongStops) {
    // The time moves on by half a second while edits are closed, so the test can tell whether the
    // position is read before or after that call.
    struct Transport : SampleTransport {
        void closePendingEdits() override {
            SampleTransport::closePendingEdits();
            time += 0.5; // which is heard, too
        }
        void stopPlaying() override {
            EXPECT_EQ(SXWaveSegment::getSegmentsAwaitingTableUpdate()->getCount(), 0);
            SampleTransport::stopPlaying();
        }
    } transport;
    transport.plays = true;
    transport.time = 2;
    view->setNoteAdaptionToTempoActive(true);
    view->changeTempo(60, nullptr, true, false);
    EXPECT_EQ(transport.takeLog(), "close; stop; play; ");
    // The song was at 2 seconds and reached 2.5 during closing. That is 5 beats at 120, and 5
    // beats take 5 seconds at 60. A position read before closing would give 4.
    EXPECT_NEAR(sample.phrase->getArrCurrentPos(), 5, 0.01);
}

TEST_F(SXZoroViewCommands, LeaveNotesInTheirBarsWhenTheyFollowTheTempo) {
    // Adds a second bar definition at 2 seconds, where bar 1 begins. It is the one that
    // getLastBarPosition returns from here on.
    ASSERT_TRUE(getTimeTrack()->toggleBarPositionAtTime(false, 2));
    view->setSignatureNumerator(getTimeTrack()->getLastBarPosition(), 3);
    takeStepName();
    // Places are compared in quarter notes because the seconds change with the tempo, while a note
    // that follows it keeps its quarter note. The first entry is the beginning of the 3/4 part,
    // which has to stay in place as well.
    const auto getPlaces = [&] {
        std::vector<double> quarterNotes = {getTimeTrack()->getLastBarPosition()->getStartQuarterNotes()};
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(view->getCurrentMelody()->getMelodyNotes()))
            quarterNotes.push_back(getTimeTrack()->getQuarterNotesForTime(note->getStartTime()));
        return quarterNotes;
    };
    const std::vector<double> places = getPlaces();
    for (const char* action : {"SXArrTakeDoubleTempoAndStretchAction", "SXArrTakeHalfTempoAndStretchAction"}) {
        SCOPED_TRACE(action);
        send(action);
        EXPECT_THAT(getPlaces(), Pointwise(DoubleNear(0.01), places));
        sample.phrase->getUndoManager()->undo();
    }
}

TEST_F(SXZoroViewCommands, LeaveNotesOnTheirBeatsWhenASignatureIsTyped) {
    ASSERT_TRUE(getTimeTrack()->toggleBarPositionAtTime(false, 2));
    // A beat lasts 1 second in the second part and 0.5 before it, so the notes are tested against
    // a change of tempo, too.
    view->changeTempo(60, getTimeTrack()->getLastBarPosition(), false, false);
    takeStepName();
    const auto expectNotesOnBeats = [&] {
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(sample.melody->getMelodyNotes()))
            EXPECT_NEAR(getTimeTrack()->getTimeForQuanta(note->getCurrentScorePositionQuanta()), note->getStartTime(),
                        0.05);
    };
    // Both orders are tried because the signature in between differs: 4/2 if the denominator is
    // typed first, 2/4 if the numerator is. The notes have to be on their beats after either step.
    for (const bool isNumeratorFirst : {false, true}) {
        SCOPED_TRACE(isNumeratorFirst);
        for (const bool isNumerator : {isNumeratorFirst, !isNumeratorFirst}) {
            if (isNumerator)
                view->setSignatureNumerator(nullptr, 2);
            else
                view->setSignatureDenominator(nullptr, 2);
            EXPECT_EQ(takeStepName(), "Changing Signature");
            expectNotesOnBeats();
        }
        // 2/2 holds four quarter notes as 4/4 does, so a bar still lasts 2 seconds at 120 and the
        // second part begins with bar 1. Each number typed is a step of its own, hence the two
        // undos.
        EXPECT_EQ(getTimeTrack()->getBarIndexForTime(2.01), 1);
        sample.phrase->getUndoManager()->undo();
        sample.phrase->getUndoManager()->undo();
        EXPECT_EQ(getTimeTrack()->getFirstBarPosition()->getSignatureDenom(), 4);
        EXPECT_EQ(getTimeTrack()->getFirstBarPosition()->getSignatureNum(), 4);
        expectNotesOnBeats();
    }
}

TEST_F(SXZoroViewCommands, ChangeTheBarsFromThePlayPositionOn) {
    ASSERT_TRUE(getTimeTrack()->toggleBarPositionAtTime(false, 2));
    view->changeTempo(100, getTimeTrack()->getLastBarPosition(), false, false);
    view->setSignatureNumerator(getTimeTrack()->getLastBarPosition(), 3);
    // At position 0 the first part is the model for what follows: the second takes over its 4
    // beats, then its tempo of 120. The notes do not move, so the length remains 4 seconds.
    view->setCurrentPosition(0);
    send("SXSetFollowingBarsToSameSignatureAction");
    EXPECT_EQ(getTimeTrack()->getLastBarPosition()->getSignatureNum(), 4);
    send("SXSetFollowingBarsToSameTempoAction");
    EXPECT_NEAR(getTimeTrack()->getTempoAtTime(10), 120, 0.01);
    EXPECT_NEAR(getLength(), 4, 0.01);
}

// A note that begins a part starts a little before its bar line, and the song stands there when it is clicked.
TEST_F(SXZoroViewCommands, ChangeTheBarsThatTheSongIsShownAt) {
    ASSERT_TRUE(getTimeTrack()->toggleBarPositionAtTime(false, 2));
    const SXBarTimeDefinition* part = getTimeTrack()->getLastBarPosition();
    view->changeTempo(100, getTimeTrack()->getLastBarPosition(), false, false);
    // At 3 milliseconds before the part, the position already counts as the part. Were the first
    // bars taken instead, the command would give the part their tempo of 120.
    view->setCurrentPosition(part->getExternalTime() - 0.003);
    send("SXSetFollowingBarsToSameTempoAction");
    EXPECT_NEAR(part->getTempo(), 100, 0.01);
    // With null for the bar position, the change goes to the bars at the current position: the
    // part gets 90, and the first bars keep 120.
    view->changeTempo(90, nullptr, false, false);
    EXPECT_NEAR(part->getTempo(), 90, 0.01);
    view->setCurrentPosition(part->getExternalTime() - 0.003);
    view->setSignatureNumerator(nullptr, 3);
    view->setSignatureDenominator(nullptr, 8);
    EXPECT_EQ(part->getSignatureNum(), 3);
    EXPECT_EQ(part->getSignatureDenom(), 8);
    EXPECT_EQ(getTimeTrack()->getFirstBarPosition()->getSignatureNum(), 4);
    EXPECT_NEAR(getTempo(), 120, 0.01);
}

TEST_F(SXZoroViewCommands, AreNoStepWhereTheTempoMapStaysAsItIs) {
    ASSERT_TRUE(getTimeTrack()->toggleBarPositionAtTime(false, 4));
    view->setSignatureNumerator(getTimeTrack()->getLastBarPosition(), 3);
    view->changeTempo(90, getTimeTrack()->getLastBarPosition(), false, false);
    takeStepName();
    // A command that finds nothing to change must not leave an entry in the undo menu, so the
    // number of titles is compared before and after it.
    const auto expectNoStep = [&](const char* action) {
        const int32_t count = sample.phrase->getUndoManager()->getUndoMenuItemTitles()->getCount();
        send(action);
        takeStepName();
        EXPECT_EQ(sample.phrase->getUndoManager()->getUndoMenuItemTitles()->getCount(), count) << action;
    };
    view->setCurrentPosition(10); // in the last bars
    for (const char* action : {"SXSetFollowingBarsToSameSignatureAction", "SXSetFollowingBarsToSameTempoAction",
                               "SXSetEqualBeatsInCurrentBarAction", "SXSetEqualBeatsInFollowingBarsAction",
                               "SXSetFollowingBarsToSameTempoAndStretchAction"})
        expectNoStep(action);
    // From here the command has something to do once, since the last bars run at 90. Afterwards
    // all bars have the same tempo, and neither repeating it nor asking for an equal tempo may add
    // a step.
    view->setCurrentPosition(0);
    send("SXSetFollowingBarsToSameTempoAction");
    EXPECT_EQ(takeStepName(), "Changing Tempo");
    expectNoStep("SXSetFollowingBarsToSameTempoAction");
    expectNoStep("SXArrTakeEqualTempoAction");
}

TEST_F(SXZoroViewCommands, TakeTheTempoFromTheMelody) {
    // Gives the map a wrong tempo and a wrong beginning, so that a command without effect is
    // noticed. The name of this step is taken at once to keep it out of the later checks.
    const auto reset = [&] {
        getTimeTrack()->setTempoOfBarPosition(getTimeTrack()->getFirstBarPosition(), 100, true);
        getTimeTrack()->setStartTime(0.3);
        takeStepName();
    };
    reset();
    send("SXSetStartToSoundZeroAction");
    EXPECT_NEAR(getTimeTrack()->getFirstBarPosition()->getExternalTime(), 0, 0.001);
    EXPECT_NEAR(getTempo(), 100, 0.01);

    for (const char* action : {"SXDeriveTempoFromFileDurationAction", "SXTakeTimeFromMelodyDefinitionAction"}) {
        reset();
        send(action);
        EXPECT_NEAR(getTempo(), 120, 0.01) << action;
        EXPECT_NEAR(getLength(), 4, 0.01) << action;
        EXPECT_EQ(takeStepName(), "Changing Tempo") << action;
    }

    reset();
    send("SXDefineBarDurationFromSelectionAction");
    EXPECT_NEAR(getTempo(), 100, 0.01) << "nothing is selected";
    // The selection is taken as one bar. Two notes last 1 second, and four beats in a second make
    // 240. Four notes last 2 seconds, and with three beats to the bar that makes 3 * 60 / 2 = 90.
    select({0, 1});
    send("SXDefineBarDurationFromSelectionAction");
    EXPECT_NEAR(getTempo(), 240, 0.01);
    view->setSignatureNumerator(nullptr, 3);
    select({0, 1, 2, 3});
    send("SXDefineBarDurationFromSelectionAction");
    EXPECT_NEAR(getTempo(), 90, 0.01);
}

TEST_F(SXZoroViewCommands, TakeTheCorrectedTempoOfARecordingWithItsNotes) {
    sample.melody->removeNoteRuns(sample.melody->getNotesInTimeRange(2, 4));
    SXTimeTrack* detected = getSourceWave()->getTimeTrack();
    detected->setTempoOfBarPosition(detected->getFirstBarPosition(), 60, true); // it was heard twice as fast
    send("SXTakeTimeFromMelodyDefinitionAndStretchAction");
    EXPECT_NEAR(getTempo(), 60, 0.01);
    // At 60 a beat lasts 1 second, so notes sung half a second apart are now 1536 quanta apart.
    // Their times stay, and their score positions are halved.
    for (const int32_t index : {0, 1, 2}) {
        EXPECT_NEAR(sample.getNote(index)->getStartTime(), index * 0.5, 0.01) << "as they were sung";
        EXPECT_EQ(sample.getNote(index)->getCurrentScorePositionQuanta(), index * 1536);
    }
}

TEST_F(SXZoroViewCommands, TakeTheCorrectedTempoOfARecordingInPiecesWithItsNotes) {
    // With two segments the second has to keep its time as well: note 4 stays at 2 seconds and
    // gets the position 4 * 1536 = 6144.
    ASSERT_EQ(sample.melody->getAllWaveSegments()->getCount(), 2);
    SXTimeTrack* detected = getSourceWave()->getTimeTrack();
    detected->setTempoOfBarPosition(detected->getFirstBarPosition(), 60, true);
    send("SXTakeTimeFromMelodyDefinitionAndStretchAction");
    EXPECT_NEAR(getTempo(), 60, 0.01);
    for (const int32_t index : {0, 1, 2, 4, 5, 6}) {
        EXPECT_NEAR(sample.getNote(index)->getStartTime(), index * 0.5, 0.01) << "as they were sung";
        EXPECT_EQ(sample.getNote(index)->getCurrentScorePositionQuanta(), index * 1536);
    }
}

TEST_F(SXZoroViewCommands, LeaveTracksInTheirBarsWhenTheSongTakesTheTempoOfOne) {
    const ZKRef<SXSourceWave> recording = SampleSourceWave::make(32);
    SXMelody* chosen = addTrack({{recording, 0}});
    SXMelody* other = addTrack({{recording, 0}});
    // Declared after the recording and therefore destroyed before it, so the notes are released
    // while this reference to their wave is still held.
    const auto release = releaseAtEnd(chosen, other);
    view->setNoteAdaptionToTempoActive(true);
    const auto getStarts = [&] {
        return std::vector{sample.melody->getFirstNoteStartTime(), chosen->getFirstNoteStartTime(),
                           other->getFirstNoteStartTime()};
    };
    struct Case {
        double songTempo, tempo;
        int32_t beatsPerBar;
        int32_t beatsInFront = 0; ///< of the recording, in its own bars
        double beatsBefore = 8;   ///< in the song
    };
    // A case begins with the tempo of the song, then that of the recording. With 3 beats in front
    // at 160, the first bar of the recording begins 3 * 60 / 160 = 1.125 seconds before its time
    // zero.
    const std::vector<Case> cases = {{120, 100, 4},        {120, 160, 4},         {120, 160, 3},
                                     {160, 120, 4},        {90, 120, 3},          {120, 100, 4, 16},
                                     {120, 126, 4, 0, 10}, {120, 90, 4, 1, 6.67}, {120, 160, 4, 3, 5}};
    for (const auto& [songTempo, tempo, beatsPerBar, beatsInFront, beatsBefore] : cases) {
        SCOPED_TRACE(testing::Message() << songTempo << " to " << tempo << " in " << beatsPerBar << " at "
                                        << beatsBefore);
        recording->getTimeTrack()->getFirstBarPosition()->setSignatureTempoAndTime(beatsPerBar, 4, tempo,
                                                                                   -beatsInFront * 60 / tempo);
        view->changeTempo(static_cast<float>(songTempo), nullptr, true, true); // the notes are stretched
        for (SXMelody* melody : {chosen, other})
            melody->moveInTime(beatsBefore * 60 / songTempo - melody->getFirstNoteStartTime(), 0);
        takeStepName();
        const std::vector<double> oldStarts = getStarts();
        send("SXTakeTimeFromMelodyDefinitionAndStretchAction");
        // The beat is kept and the time follows from the new tempo: beat 8 goes from 4 seconds at
        // 120 to 4.8 at 100. The sample's melody begins at 0 and stays there.
        const double start = beatsBefore * 60 / tempo;
        EXPECT_THAT(getStarts(), areAbout({0, start, start}));
        // The last of the 32 notes begins 31 note lengths behind the first, so the chosen
        // recording plays at its own speed whatever the song's tempo was before.
        EXPECT_NEAR(chosen->getMelodyNotes()->getLastObject<SXMelodyNote>()->getStartTime() - start,
                    31 * SampleSourceWave::noteLength, 0.01);
        // Bars in front of the sound have 4 beats even if the recording has 3, so beat 6.67 lies
        // in bar 1 and beat 10 in bar 2. The added 0.01 keeps the time clear of a bar line.
        EXPECT_EQ(getTimeTrack()->getBarIndexForTime(start + 0.01), static_cast<int32_t>(beatsBefore / 4));
        EXPECT_EQ(getTimeTrack()->getLastBarPosition()->getSignatureNum(), beatsPerBar);
        takeStepName();
        sample.phrase->getUndoManager()->undo();
        EXPECT_THAT(getStarts(), areAbout(oldStarts));
    }
}

TEST_F(SXZoroViewCommands, LeaveEachSoundOfATrackOnItsBeatWhenTheSongTakesTheTempoOfTheFirst) {
    constexpr double firstBeat = 2;
    constexpr double secondBeat = 20;
    const ZKRef<SXSourceWave> firstSound = SampleSourceWave::make(8);
    const ZKRef<SXSourceWave> secondSound = SampleSourceWave::make(3);
    const auto addPair = [&] {
        return addTrack({{firstSound, firstBeat * SampleSourceWave::noteLength},
                         {secondSound, secondBeat * SampleSourceWave::noteLength}});
    };
    SXMelody* chosen = addPair();
    SXMelody* other = addPair();
    const auto release = releaseAtEnd(chosen, other);
    const auto getNote = [](SXMelody* melody, int32_t index) {
        return melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    };
    // The notes are picked before one is removed, because that shifts the indices behind it.
    // Indices 0 and 6 belong to the first sound, 8 and 10 to the second.
    const std::vector<SXMelodyNote*> notes = {getNote(chosen, 0), getNote(chosen, 6), getNote(chosen, 8),
                                              getNote(chosen, 10)};
    SXMelodyNote* otherSecond = getNote(other, 8);
    // Without note 4 the first sound falls into two pieces, which makes three segments with the
    // second sound. Note 6 lies behind the gap and has to keep its 3 seconds from note 0.
    chosen->removeNoteRuns(ZKList::createWithObjects(getNote(chosen, 4)));
    ASSERT_EQ(chosen->getAllWaveSegments()->getCount(), 3);
    view->setNoteAdaptionToTempoActive(true);
    for (const double tempo : {90, 200, 300}) {
        SCOPED_TRACE(tempo);
        firstSound->getTimeTrack()->getFirstBarPosition()->setSignatureTempoAndTime(4, 4, tempo, 0);
        takeStepName();
        send("SXTakeTimeFromMelodyDefinitionAndStretchAction");
        const double first = firstBeat * 60 / tempo;
        // The second sound goes to beat 20 unless the first one still sounds then. At 200 that
        // beat is at 6 seconds, behind the end of the first at 0.6 + 4 = 4.6. At 300 it would be
        // at 4, but the first ends at 0.4 + 4 = 4.4, so the second begins there.
        const double second = std::max(secondBeat * 60 / tempo, first + 8 * SampleSourceWave::noteLength);
        std::vector<double> starts;
        for (SXMelodyNote* note : notes)
            starts.push_back(note->getStartTime());
        EXPECT_THAT(starts, areAbout({first, first + 3, second, second + 1}));
        // In the track that was not chosen, the second sound is expected on beat 20 at all three
        // tempos, so at 300 it begins at 4 seconds and does not wait.
        EXPECT_NEAR(otherSecond->getStartTime(), secondBeat * 60 / tempo, 0.01);
        takeStepName();
        sample.phrase->getUndoManager()->undo();
    }
}

TEST_F(SXZoroViewCommands, BeginBarsWithASoundThatIsStretched) {
    view->setNoteAdaptionToTempoActive(true);
    view->changeTempo(60, nullptr, true, true);
    // The notes were stretched to 8 seconds, but the recording still has its own tempo of 120, and
    // that is what the song takes. This command does not stretch, so the length remains 8.
    send("SXTakeTimeFromMelodyDefinitionAction");
    EXPECT_NEAR(getTempo(), 120, 0.01);
    EXPECT_NEAR(getTimeTrack()->getFirstBarPosition()->getExternalTime(), 0, 0.001);
    EXPECT_NEAR(getLength(), 8, 0.1);
}

TEST_F(SXZoroViewCommands, LeaveNotesBesideTheBeatsWhenBarsMove) {
    // The grid is one beat of 3072 quanta. Bars that begin 0.25 seconds later leave each note half
    // a beat ahead of its old place, so note 1 goes from 3072 to 1536. Rounding to the grid would
    // lose that half beat.
    view->setQuantizeQuanta(3072);
    getTimeTrack()->setStartTime(0.25);
    view->retimeNotesForTimeChanges(nullptr);
    for (const int32_t index : {0, 1, 2, 4, 5, 6})
        EXPECT_EQ(sample.getNote(index)->getCurrentScorePositionQuanta(), index * 3072 - 1536) << index;
}

TEST_F(SXZoroViewCommands, StretchTheMelody) {
    // There is no undo between the two, so the second action has to bring the 8 seconds of the
    // first back to 4.
    for (const auto& [action, length] : {std::pair{"SXStretchByTwoAction", 8.0}, {"SXReduceByTwoAction", 4.0}}) {
        send(action);
        EXPECT_NEAR(getLength(), length, 0.1) << action;
        EXPECT_EQ(takeStepName(), "Changing Notes Time");
    }
    EXPECT_NEAR(getTempo(), 120, 0.01);
}

TEST_F(SXZoroViewCommands, LetNotesFollowTheTempoOrNot) {
    view->toggleNoteAdaptionToTempo();
    EXPECT_TRUE(view->host.adaptsNotes);
    view->changeTempo(60, nullptr, true, true);
    EXPECT_NEAR(getLength(), 8, 0.1);
    view->setNoteAdaptionToTempoActive(false);
    // The same arguments as before now leave the length at 8 seconds, so it is the view's setting
    // that decides whether notes follow.
    view->changeTempo(120, nullptr, true, true);
    EXPECT_NEAR(getLength(), 8, 0.1);
    // An infinite tempo has to be ignored; the map keeps its 120.
    view->changeTempo(INFINITY, nullptr, true, true);
    EXPECT_NEAR(getTempo(), 120, 0.01);
}

// -- Resetting notes, and chance

TEST_F(SXZoroViewCommands, ResetWhatWasChangedInTheSelectedNotes) {
    SXMelodyNote* note = sample.getNote(1);
    struct Case {
        const char* action;
        const char* undoTitle;
        std::function<void(float)> change;
        std::function<float()> get;
        float neutral;
    };
    // Setter and getter come as member pointers, so one loop can serve eight different properties
    // of the same note.
    const auto make = [&](const char* action, const char* title, void (SXMelodyNote::*set)(float),
                          float (SXMelodyNote::*get)() const, float neutral) {
        return Case{action, title, [=](float value) { (note->*set)(value); }, [=] { return (note->*get)(); }, neutral};
    };
    using Note = SXMelodyNote;
    for (const Case& reset :
         {make("SXResetNotesPitchAction", "Resetting Notes Pitch", &Note::_setPitchOffset, &Note::getPitchOffset, 0),
          make("SXResetNotesPitchAlignAction", "Resetting Pitch Modulation", &Note::_setNoteCurveAlignRate,
               &Note::getNoteCurveAlignRate, 1),
          make("SXResetNotesPitchWideAlignAction", "Resetting Pitch Drift", &Note::_setNoteCurveWideAlignRate,
               &Note::getNoteCurveWideAlignRate, 0),
          make("SXResetNotesPitchTransitionAction", "Resetting Pitch Transition", &Note::_setPitchTransition,
               &Note::getPitchTransition, 1),
          make("SXResetNotesFormantAction", "Resetting Notes Formants", &Note::_setFormant, &Note::getFormant, 1),
          make("SXResetNotesFormantTransitionAction", "Resetting Formant Transition", &Note::_setFormantTransition,
               &Note::getFormantTransition, 0.05F),
          make("SXResetNotesAmpAction", "Resetting Notes Amplitude", &Note::_setAmplitude, &Note::getAmplitude, 1),
          make("SXResetNotesAmpTransitionAction", "Resetting Amplitude Transition", &Note::_setAmpTransition,
               &Note::getAmpTransition, 0.05F)}) {
        SCOPED_TRACE(reset.action);
        // None of the eight has 0.3 as its neutral value, so a reset that does nothing cannot
        // pass.
        reset.change(0.3F);
        takeStepName();
        select({2});
        send(reset.action);
        EXPECT_EQ(reset.get(), 0.3F) << "another note is selected";
        takeStepName();
        select({1});
        send(reset.action);
        EXPECT_EQ(reset.get(), reset.neutral);
        EXPECT_EQ(takeStepName(), reset.undoTitle);
    }
    send("SXMuteNotesAction");
    EXPECT_TRUE(note->isMuted());
    EXPECT_EQ(takeStepName(), "Muting Notes");
    send("SXResetNotesMuteAction");
    EXPECT_FALSE(note->isMuted());
    EXPECT_EQ(takeStepName(), "Unmuting Notes");
}

TEST_F(SXZoroViewCommands, ResetTheTimeOfNotes) {
    select({1});
    // Moves the end of note 1 forward by 0.2 seconds, and note 2 comes along from 1 to 0.8.
    ASSERT_TRUE(sample.melody->stretchNotesTime(view->getSelectedNotes(), false, 0, -0.2));
    EXPECT_NEAR(sample.getNote(2)->getStartTime(), 0.8, 0.01);
    takeStepName();
    send("SXResetNotesTimeCurveToOriginalAction");
    EXPECT_NEAR(sample.getNote(2)->getStartTime(), 1, 0.01);
    EXPECT_EQ(takeStepName(), "Resetting Notes Time");
}

TEST_F(SXZoroViewCommands, LetChanceVaryNotes) {
    send("SXRandomizeNotesPitchPositionsAction");
    EXPECT_EQ(takeStepName(), "") << "nothing is selected";
    select({0, 1, 2});
    const std::vector<float> pitches{6000, 6100, 6200};
    send("SXRandomizeNotesPitchPositionsAction");
    // Each pitch has to be off by 2.49 to 5.01, up or down. The lower bound sees to it that chance
    // leaves no note where it was.
    for (int32_t index = 0; index < 3; ++index)
        EXPECT_THAT(std::abs(sample.getNote(index)->getPitch() - pitches[static_cast<size_t>(index)]),
                    AllOf(Ge(2.49F), Le(5.01F)));
    EXPECT_EQ(takeStepName(), "Randomizing Pitch Positions");

    // Angle and start are read after the pitches were varied, so the comparison below shows the
    // effect of the time command alone.
    const double angle = sample.getNote(1)->getTimeHandle()->getManualEditedSpeedAngle();
    const double start = sample.getNote(1)->getTimeAnchorPlayTime();
    send("SXRandomizeNotesTimeCourseAction");
    EXPECT_NE(sample.getNote(1)->getTimeAnchorPlayTime(), start);
    EXPECT_EQ(sample.getNote(1)->getTimeHandle()->getManualEditedSpeedAngle(), angle) << "only editors change attacks";
}

// -- Separating notes

TEST_F(SXZoroViewCommands, SeparateATrill) {
    // The trill fills the half second from 1 on, which is where note 2 sounds.
    SamplePitches::set(getSourceWave(), 1, 0.5, SamplePitches::trill);
    takeStepName();
    select({1, 2, 3});
    send("SXSeparateTrillAction");
    EXPECT_EQ(getNoteCount(), 8) << "which of them?";
    select({2, 3}); // with the silence behind it
    send("SXSeparateTrillAction");
    // One note becomes five, so the count is 8 - 1 + 5 = 12, and the new notes take the indices 2
    // to 6.
    EXPECT_EQ(getNoteCount(), 12);
    for (const int32_t index : {2, 3, 4, 5, 6})
        EXPECT_EQ(sample.getNote(index)->getNoteType(), SXMelodyNote::Trill) << index;
    EXPECT_EQ(takeStepName(), "Changing Note Separation");
    sample.phrase->getUndoManager()->undo();
    EXPECT_EQ(getNoteCount(), 8);
}

TEST_F(SXZoroViewCommands, SeparateNotesAtBeats) {
    select({1});
    view->setQuantizeQuanta(-1);
    send("SXSeparateNotesToBeatsAction");
    EXPECT_EQ(getNoteCount(), 8) << "a bar is no beat";
    // A grid of 1536 quanta is half a beat. Note 1 lasts from 0.5 to 1 second, so just the line at
    // 0.75 lies inside it and cuts it once.
    view->setQuantizeQuanta(1536);
    send("SXSeparateNotesToBeatsAction");
    EXPECT_EQ(getNoteCount(), 9);
    EXPECT_THAT(getSelection(), IsEmpty());
    EXPECT_EQ(takeStepName(), "Changing Note Separation");
}

TEST_F(SXZoroViewCommands, FindTheScorePositionsOfTheSelectedNotes) {
    SXMelodyNote* note = sample.getNote(1);
    // The note begins one beat into the song, so its proper position is 3072. The wrong value has
    // to survive the command as long as nothing is selected.
    note->_setCurrentScorePositionQuanta(100);
    takeStepName();
    send("SXReAssignScoreNotesAction");
    EXPECT_EQ(note->getCurrentScorePositionQuanta(), 100);
    select({1});
    send("SXReAssignScoreNotesAction");
    EXPECT_EQ(note->getCurrentScorePositionQuanta(), 3072);
    EXPECT_EQ(takeStepName(), "Changing Note Assignment");
}

// -- What sound files say of their notes

TEST_F(SXZoroViewCommands, SeparateTheNotesOfASoundFileAnew) {
    EXPECT_THAT(answer("OK", "SXIncreaseSeparationSensitivityAction"), HasSubstr("No Data for Re-Separation"));
    getSourceWave()->getNoteSeparations()->addObject(SXRawNoteSeparation::create(0.5, 1, 0));
    SXDetectSoundfileParameters* parameters = getSourceWave()->getDetectSoundfileParameters();
    // The limit is set a tenth away from 2 and later from 0, and the commands have to land exactly
    // on these values.
    parameters->setSeparationPeakLimit(1.9F);
    send("SXIncreaseSeparationSensitivityAction");
    EXPECT_EQ(parameters->getSeparationPeakLimit(), 2);
    parameters->setSeparationPeakLimit(0.1F);
    send("SXDecreaseSeparationSensitivityAction");
    EXPECT_EQ(parameters->getSeparationPeakLimit(), 0);
    EXPECT_EQ(getNoteCount(), 2) << "one note for each recording";
}

TEST_F(SXZoroViewCommands, AskBeforeNotesAreAsTheyWereDetected) {
    sample.getNote(1)->_setAmplitude(0.5F);
    EXPECT_EQ(answer("Cancel", "SXResetMelodyToDefinitionAction"),
              "Do you really want to reset all notes to original state?");
    EXPECT_EQ(sample.getNote(1)->getAmplitude(), 0.5F);
    // Note 5 belongs to the second recording. Its changed amplitude has to survive, because with a
    // selection only the segment of the selected note is reset.
    sample.getNote(5)->_setAmplitude(0.5F);
    select({1});
    EXPECT_EQ(answer("Yes", "SXResetMelodyToDefinitionAction"),
              "Do you really want to reset the selected melody segment to its original state?");
    EXPECT_EQ(sample.getNote(1)->getAmplitude(), 1);
    EXPECT_EQ(sample.getNote(5)->getAmplitude(), 0.5F);
    EXPECT_EQ(takeStepName(), "Reset to Original");
}

TEST_F(SXZoroViewCommands, WriteThePhrasesTempoToItsSoundFiles) {
    // The song now runs at 100 while the analysis still says 120, so it can be seen whether the
    // tempo was written.
    getTimeTrack()->setTempoOfBarPosition(getTimeTrack()->getFirstBarPosition(), 100, true);
    const auto getDetectedTempo = [&] { return getSourceWave()->getTimeTrack()->getTempoAtTime(0); };
    answer("Cancel", "SXSetAllToArrangementPropertiesAction");
    EXPECT_EQ(getDetectedTempo(), 120);
    EXPECT_THAT(answer("OK", "SXSetAllToArrangementPropertiesAction"), HasSubstr("(No Undo!)"));
    EXPECT_EQ(getDetectedTempo(), 100);
    const std::string file = SXSourceWavePool::getSharedPool()
                                 ->getSXDFilePath(getSourceWave()->getSoundFilePath())
                                 ->getPosixPath()
                                 ->getUTF8String();
    // The call returns true only if there was a file to remove, so it proves the writing and also
    // leaves nothing behind for the next run.
    EXPECT_TRUE(std::filesystem::remove(file)) << "the analysis was written";
}

TEST_F(SXZoroViewCommands, OpenTheAnalysisOfTheSelectedNote) {
    select({2});
    send("SXEditAdvancedMelodyDefinitionAction");
    EXPECT_EQ(view->host.editedNote, sample.getNote(2));
}
