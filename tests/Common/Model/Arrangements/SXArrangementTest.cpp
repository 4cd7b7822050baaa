/*
 * Checks an arrangement through its public calls: its values, its tracks, its play and sound
 * ranges, and the archives it is written to and read from. The fixture starts with an undo manager
 * and three tracks whose undo frame is already closed, so what a test changes afterwards lies in
 * frames of its own. Track tests compare the arrangement's names with the titles in its mixer, as
 * both lists have to keep the same order. Range tests work in seconds at 120 quarter notes a
 * minute, where a bar of four lasts 2 s. Archive tests build records of versions 1 to 10 by hand,
 * or write an arrangement and read it back.
 */
#include "Common/Model/Arrangements/SXArrangement.h"

#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Counts the notifications that it gets.
class Listener : public ZKObject {
    ZK_OBJECT(Listener, ZKObject)
public:
    Listener() {}
    // The registration has to end with the object, or a later notification would go to a listener
    // that no longer exists.
    ~Listener() override { ZKNotificationCenter::getDefaultCenter()->removeObserver(this); }
    void listen(const char* name) {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKString::createStaticWithConstCString(name));
    }
    void handleNotification(ZKNotification* notification) override { ++count; }
    int32_t count = 0;
};
ZK_DESCRIBE(Listener);

class SXArrangementTest : public Test {
protected:
    // The undo manager comes before the tracks, and the frame is closed after them. Without that,
    // the first undo() of a test would take back the tracks together with the test's own change.
    SXArrangementTest() {
        arrangement->createUndoManager();
        for (int32_t i = 0; i < 3; ++i)
            arrangement->addNewTrack();
        closeFrame();
    }
    // The undo manager keeps the arrangement for as long as there is something to take back.
    ~SXArrangementTest() override { arrangement->releaseResources(); }
    void closeFrame() { arrangement->getUndoManager()->closeCurrentFrame(); }
    // Closes the open frame first, so that everything since the last closeFrame() comes back as
    // one step.
    void undo() {
        closeFrame();
        arrangement->getUndoManager()->undo();
    }
    std::vector<std::string> getNames() const {
        std::vector<std::string> names;
        for (const SXTrack* track : ZKEach<SXTrack>(arrangement->getTracks()))
            names.push_back(textOf(track->getName()));
        return names;
    }
    // Lists one title more than getNames(), because the mixer's first track is the click.
    std::vector<std::string> getMixerTitles() const {
        std::vector<std::string> titles;
        for (const ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(arrangement->getAudioMixer()->getTracks()))
            titles.push_back(textOf(track->getTitle()));
        return titles;
    }
    std::pair<double, double> getPlayRange() const {
        return {arrangement->getArrPlayRangeStartPos(), arrangement->getArrPlayRangeEndPos()};
    }

    // Declared before the arrangement and therefore destroyed after it: the pool is still open
    // when the arrangement is released.
    ZKPoolScope pool;
    ZKRef<SXArrangement> arrangement = ZKNew<SXArrangement>();
};

// -- Values

TEST_F(SXArrangementTest, TakesBackADragInOneStep) {
    arrangement->_setArrPitch(1.5f);
    // Both values fall into the same frame, as they do while a control is dragged. One undo goes
    // back to 1 and not to 1.5, and one redo goes straight to 2.
    arrangement->_setArrPitch(2);
    EXPECT_EQ(arrangement->getPlayParameters()->pitch, 2);
    undo();
    EXPECT_EQ(arrangement->getArrPitch(), 1);
    arrangement->getUndoManager()->redo();
    EXPECT_EQ(arrangement->getArrPitch(), 2);
}

TEST_F(SXArrangementTest, KnowsWhetherItsValuesChangeAnything) {
    // Differences of 0.00005 from 1 count as none, while 0.0002 counts as a change. The tolerance
    // has to lie between the two, on both sides of 1.
    const std::pair<float, bool> cases[] = {{1.00005f, false}, {0.99995f, false}, {1.0002f, true}, {0.5f, true}};
    for (const auto& [pitch, isChanged] : cases) {
        arrangement->_setArrPitch(pitch);
        EXPECT_EQ(arrangement->isPitchChanged(), isChanged) << pitch;
    }
}

TEST_F(SXArrangementTest, TellsPlayersTheTempoOfItsFirstBar) {
    // A new arrangement has 120 quarter notes a minute, hence the 240 expected below.
    arrangement->getTimeTrack()->doubleTempo();
    EXPECT_EQ(arrangement->getPlayParameters()->baseTempo, 240);
}

// -- Tracks

TEST_F(SXArrangementTest, NamesAndOrdersNewTracks) {
    arrangement->insertTracks(2, SXBeforeReferenceTrack, arrangement->getTrackAtIndex(1));
    // A track added at the end is numbered by the count that it brings about: 3 tracks, 2 inserted
    // ones and itself make "Track 6". Those inserted before another track count from 1 as "New
    // Track".
    arrangement->insertTracks(1, SXAtEnd, nullptr);
    const std::vector<std::string> names = {"Track 1", "New Track 1", "New Track 2", "Track 2", "Track 3", "Track 6"};
    EXPECT_EQ(getNames(), names);
    std::vector<std::string> titles = getMixerTitles();
    ASSERT_EQ(titles.size(), names.size() + 1);
    titles.erase(titles.begin()); // the click
    EXPECT_EQ(titles, names);
    // Index 5 is the last of the six tracks. In the mixer it arrives at index 1, as the click
    // stays in front.
    arrangement->moveTrackToIndex(arrangement->getTrackAtIndex(5), 0);
    EXPECT_EQ(getNames()[0], "Track 6");
    EXPECT_EQ(getMixerTitles()[1], "Track 6");
}

TEST_F(SXArrangementTest, InsertsNoMoreThanSixteenTracks) {
    // Stands in for the application's services, so that the question to the user is counted and
    // not shown. The destructor uninstalls it, since it lives on the stack of this test only.
    struct Services : SXModelServices {
        Services() { install(this); }
        ~Services() override { install(nullptr); }
        int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override { return ++count; }
        int32_t count = 0;
    } services;
    // Of the 20 tracks asked for, 16 are added to the 3 that exist, which makes 19. The user hears
    // of it once, not once for each track left out.
    arrangement->insertTracks(20, SXAtEnd, nullptr);
    EXPECT_EQ(arrangement->getTracks()->getCount(), 19);
    EXPECT_EQ(services.count, 1);
}

TEST_F(SXArrangementTest, BringsRemovedTracksBack) {
    SXTrack* track = arrangement->getTrackAtIndex(1);
    arrangement->setCurrentTrack(track);
    // Archives stand for the whole state here, including the current track. Comparing them shows
    // that undo brings back the track, its place and its being current, and that redo leads to
    // exactly the state after the removal.
    const std::string before = archiveOf(arrangement);
    arrangement->removeTrack(track);
    EXPECT_FALSE(arrangement->getCurrentTrack());
    EXPECT_EQ(getNames(), (std::vector<std::string>{"Track 1", "Track 3"}));
    const std::string after = archiveOf(arrangement);
    undo();
    EXPECT_EQ(archiveOf(arrangement), before);
    arrangement->getUndoManager()->redo();
    EXPECT_EQ(archiveOf(arrangement), after);
    arrangement->removeTrack(arrangement->getTrackAtIndex(0));
    // Two tracks are left before these calls. The second call has no effect, because an
    // arrangement keeps its last track.
    arrangement->removeTrack(arrangement->getTrackAtIndex(0));
    EXPECT_EQ(arrangement->getTracks()->getCount(), 1);
}

TEST_F(SXArrangementTest, MutesAllOtherTracks) {
    SXTrack* track = arrangement->getTrackAtIndex(1);
    // The list names the tracks that stay audible, and the others are muted by the application. A
    // null list lifts this again.
    arrangement->setAudibleTracks(ZKList::createWithObjects(track));
    EXPECT_FALSE(track->getMixerTrack()->isApplicationMuted());
    EXPECT_TRUE(arrangement->getTrackAtIndex(0)->getMixerTrack()->isApplicationMuted());
    arrangement->setAudibleTracks(nullptr);
    EXPECT_FALSE(arrangement->getTrackAtIndex(0)->getMixerTrack()->isApplicationMuted());
}

TEST_F(SXArrangementTest, NamesAMelodyAsItsMixerTrack) {
    SXTrack* track = arrangement->getTrackAtIndex(0);
    track->getMixerTrack()->setTitle("Voice"_zk);
    EXPECT_EQ(textOf(track->getMelody()->getMelodyName()), "Voice");
    EXPECT_FALSE(track->getMelody()->isMelodyNameInitial());
}

// -- Ranges

TEST_F(SXArrangementTest, MovesTheOtherEndOfThePlayRangeAlong) {
    arrangement->setPlayRangeEndTime(4);
    // The new start lies behind the end at 4, so the end is pushed along to 6. Below, an end at 2
    // pulls the start back in the same way. The range may become empty but not inverted.
    arrangement->setPlayRangeStartTime(6);
    EXPECT_EQ(getPlayRange(), std::pair(6.0, 6.0));
    EXPECT_EQ(arrangement->getArrPlayRangeStartQuanta(), arrangement->getArrPlayRangeEndQuanta());
    arrangement->setPlayRangeEndTime(2);
    EXPECT_EQ(getPlayRange(), std::pair(2.0, 2.0));
}

TEST_F(SXArrangementTest, RefusesPlacesThatNoSongHas) {
    constexpr double day = 24 * 60 * 60;
    arrangement->setPlayRangeUnsnapped(2, 4, true);
    arrangement->_setArrCurrentPos(3);
    // Values that are not finite are ignored, and the former range and position stay. A finite one
    // that is too large, such as 1e30 below, is cut to a day, 86400 s.
    for (const double nowhere : {std::nan(""), HUGE_VAL, -HUGE_VAL}) {
        arrangement->setPlayRangeStartTime(nowhere);
        arrangement->_setArrCurrentPos(nowhere);
        EXPECT_EQ(getPlayRange(), std::pair(2.0, 4.0));
        EXPECT_EQ(arrangement->getArrCurrentPos(), 3);
    }
    arrangement->_setArrCurrentPos(1e30);
    EXPECT_EQ(arrangement->getArrCurrentPos(), day);
}

TEST_F(SXArrangementTest, SnapsThePlayRange) {
    // With -1 the range opens to whole bars: the start goes back to a bar line and the end goes on
    // to one, unless a line is very close. So 1.95 becomes 2 but 1.7 becomes 0, and 2.05 becomes 2
    // but 2.2 becomes 4. A positive snap is a grid in quanta: a second has 6144 of them here, so
    // 3072 is half a second. With 0 nothing is snapped.
    const struct {
        double start, end;
        int32_t snap;
        double snappedStart, snappedEnd;
    } cases[] = {{1.95, 2.2, -1, 2, 4}, {1.7, 2.05, -1, 0, 2}, {0.6, 1.9, 3072, 0.5, 2}, {0.6, 1.9, 0, 0.6, 1.9}};
    for (const auto& [start, end, snap, snappedStart, snappedEnd] : cases) {
        arrangement->setPlayRange(snap, start, end, true);
        EXPECT_EQ(getPlayRange(), std::pair(snappedStart, snappedEnd)) << start;
    }
    // An inverted or empty range becomes a proper one.
    for (const auto& [start, end] : {std::pair(10.0, 0.1), {3.1, 3.1}}) {
        arrangement->setPlayRangeUnsnapped(start, end, false);
        arrangement->snapPlayRangeStart(-1);
        EXPECT_LT(getPlayRange().first, getPlayRange().second) << start;
    }
}

TEST_F(SXArrangementTest, OpensThePlayRangeToBarsThatDiffer) {
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    // Starts a new bar position at 4 s and gives it three quarter notes. Bars last 2 s before it
    // and 1.5 s from there on.
    timeTrack->toggleBarPositionAtTime(false, 4);
    timeTrack->setSignatureNumeratorAt(timeTrack->getLastBarPosition(), 3);
    // 3.8 is too far from the line at 4 and goes back to 2, while 4.1 is close enough to end
    // there. In the next case 3.9 counts as 4, and 4.2 opens the range to the end of the shorter
    // bar, at 5.5.
    arrangement->setPlayRange(SXArrangement::SXSnapToBars, 3.8, 4.1, true);
    EXPECT_EQ(getPlayRange(), std::pair(2.0, 4.0));
    arrangement->setPlayRange(SXArrangement::SXSnapToBars, 3.9, 4.2, true);
    EXPECT_EQ(getPlayRange(), std::pair(4.0, 5.5));
}

TEST_F(SXArrangementTest, ShiftsThePlayRangeByItsLength) {
    arrangement->setPlayRangeUnsnapped(2, 4, true);
    // The argument counts lengths of the range, not seconds: the range is 2 s long, so 1 moves it
    // by 2 s.
    arrangement->shiftPlayRange(1);
    EXPECT_EQ(getPlayRange(), std::pair(4.0, 6.0));
    arrangement->shiftPlayRange(-1);
    EXPECT_EQ(getPlayRange(), std::pair(2.0, 4.0));
}

TEST_F(SXArrangementTest, KeepsTheBarsOfThePlayRangeWhenTheTempoChanges) {
    arrangement->setPlayRangeUnsnapped(2, 4, true);
    const ZKRef<Listener> listener = ZKNew<Listener>();
    listener->listen("ArrangementTimeScaleDidChangeNotification");
    arrangement->getTimeTrack()->halveTempo();
    // The range is musical at this point, so it stays on its bars: at half the tempo these take
    // twice as long, and 2 to 4 becomes 4 to 8.
    arrangement->postTimeScaleChange(0);
    EXPECT_EQ(getPlayRange(), std::pair(4.0, 8.0));
    arrangement->setPlayRangeIsMusical(false); // from now on
    // The step was recorded while the range was musical. Undo and redo therefore still move it,
    // although the setting has changed since.
    undo();
    EXPECT_EQ(getPlayRange(), std::pair(2.0, 4.0));
    arrangement->getUndoManager()->redo();
    EXPECT_EQ(getPlayRange(), std::pair(4.0, 8.0));
    // Notifications wait in a queue until the application is idle, which this call imitates.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(listener->count, 1); // for all that came before the application was idle
}

TEST_F(SXArrangementTest, KeepsThePlayRangeWhereItIsWhileTheMapMovesBelowIt) {
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    ZKUndoManager* undoManager = arrangement->getUndoManager();
    arrangement->setPlayRangeUnsnapped(2, 4, true);
    arrangement->setPlayRangeIsMusical(false);
    // Moves the first bar from 0 to 1 s. The range is not musical now and stays at 2 to 4 s, which
    // puts it on other beats than before.
    timeTrack->nudgeBarPositions(2 * SXQuantaPerQuarterNote); // to 1 s
    arrangement->postTimeScaleChange(0);
    arrangement->setPlayRangeIsMusical(true);
    closeFrame();
    // The tempo halves from the first bar on, which is at 1 s, so distances from there double: 2
    // becomes 1 + 2 * 1 = 3, and 4 becomes 1 + 2 * 3 = 7.
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 60, true);
    arrangement->postTimeScaleChange(0);
    closeFrame();
    EXPECT_EQ(getPlayRange(), std::pair(3.0, 7.0)) << "on the beats where it was";
    // Ends on an undo, so that the step before, the moved bar, is the next to be taken back.
    for (const bool isRedo : {false, true, false}) {
        if (isRedo)
            undoManager->redo();
        else
            undo();
        EXPECT_EQ(getPlayRange(), isRedo ? std::pair(3.0, 7.0) : std::pair(2.0, 4.0));
    }
    // Takes back the moved bar. That step left the range alone, so neither its undo nor its redo
    // may shift it, although the range is musical by now.
    undo();
    EXPECT_EQ(timeTrack->getFirstBarPosition()->getExternalTime(), 0);
    EXPECT_EQ(getPlayRange(), std::pair(2.0, 4.0));
    undoManager->redo();
    EXPECT_EQ(timeTrack->getFirstBarPosition()->getExternalTime(), 1);
    EXPECT_EQ(getPlayRange(), std::pair(2.0, 4.0));
    undoManager->redo();
    EXPECT_EQ(getPlayRange(), std::pair(3.0, 7.0));
}

TEST_F(SXArrangementTest, TakesSoundRangesBackInAnyCase) {
    arrangement->getUndoManager()->disableUndoRegistration();
    // The range is recorded even while undo registration is disabled, and registration has to be
    // disabled still afterwards. Given 3 and 2, the end becomes 3.
    arrangement->setSoundRange(3, 2);
    EXPECT_EQ(arrangement->getSoundEndTime(), 3);
    EXPECT_TRUE(arrangement->getUndoManager()->isUndoRegistrationDisabled());
    undo();
    EXPECT_EQ(arrangement->getSoundEndTime(), 0);
}

// -- Archives

/// An arrangement without tracks, as each version has written it.
std::string getRecord(int32_t version) {
    // Positions and the play tempo were floats up to version 6 and are doubles since.
    const std::string number = version < 7 ? "f" : "d";
    std::string record = "i1 i6 i1 i" + std::to_string(version) +
                         " *SXArrangement i2 i3 *ZKList i3 i3 *ZTToneScale i4 i2 *ZKData i5 i7 *SXTimeTrack "
                         "i6 i1 *SXBarTimeDefinition i8 i1 i2 i3 i4 i4 i5 i2 i6 ";
    if (version > 8)
        record += "i0 ";
    record += "i2 i3 i6 " + number + "0.5 ";
    // Only versions before 6 hold this number. It has to be read all the same, or the values
    // behind it would be taken from the wrong places.
    if (version < 6)
        record += "f9 ";
    record += "f2 f3 ";
    if (version >= 8)
        record += "f0.25 ";
    record += number + "1 ";
    if (version >= 2)
        record += number + "2 ";
    record += number + "4 cN ";
    // Versions 4, 5 and 10 have each added one entry here: version 3 has none of them, version 5
    // has two and version 10 all three.
    for (const int32_t added : {3, 4, 9})
        if (version > added)
            record += "i0 ";
    return items(record + "cN cN i0 "                                  // tracks
                          "i4 i4 i5 i5 i0 i1 i0 i0 f0 cN cY i0 i0 "    // tone scale
                          "i2 i1 i4 b00000000 i0 i1 b01 "              // its notes
                          "i0 i7 i0 i0 i0 cN cN i1 i8 i4 i4 f120 f0"); // tempo map
}

// A record that can't be read is reported here with the unarchiver's reason, but the test goes on.
// Callers have to check for null before they use the result.
SXArrangement* decode(const std::string& record) {
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    auto* arrangement = ZKCast<SXArrangement>(unarchiver->getRootObjectForData(dataOf(record)));
    EXPECT_TRUE(arrangement) << textOf(unarchiver->getFailureReason());
    return arrangement;
}

TEST(SXArrangementArchives, AreReadInAllVersions) {
    for (int32_t version = 1; version <= 10; ++version) {
        ZKPoolScope pool;
        const SXArrangement* arrangement = decode(getRecord(version));
        ASSERT_TRUE(arrangement) << version;
        EXPECT_EQ(arrangement->getArrPlayTempo(), 0.5);
        EXPECT_EQ(arrangement->getArrPitch(), 2);
        EXPECT_EQ(arrangement->getArrFormant(), 3);
        // Versions before 8 hold no portamento time, so the default of 0.03 remains.
        EXPECT_EQ(arrangement->getArrPortamentoTime(), version >= 8 ? 0.25f : 0.03f);
        EXPECT_EQ(arrangement->getArrCurrentPos(), 1);
        // Version 1 holds no start of the play range. It then starts at 1 s, where the current
        // position is: 6144 quanta, against 12288 for the 2 s of later versions.
        EXPECT_EQ(arrangement->getArrPlayRangeStartQuanta(), version >= 2 ? 12288 : 6144);
        EXPECT_EQ(arrangement->getArrPlayRangeEndQuanta(), 24576);
        EXPECT_FALSE(arrangement->getArrLoopMode());
        EXPECT_TRUE(arrangement->getUserInfo());
        EXPECT_EQ(arrangement->getTimeTrack()->getArrangement(), arrangement);
        EXPECT_EQ(arrangement->getToneScale()->getSuperobject(), arrangement);
    }
}

TEST_F(SXArrangementTest, ComesBackByteForByte) {
    arrangement->_setArrPitch(1.5f);
    arrangement->setPlayRangeUnsnapped(1, 3, true);
    arrangement->setCurrentTrack(arrangement->getTrackAtIndex(2));
    const std::string archive = archiveOf(arrangement);
    SXArrangement* copy = decode(archive);
    ASSERT_TRUE(copy);
    EXPECT_EQ(archiveOf(copy), archive);
    // Compares addresses: the current track has to be the very object in the list and not a second
    // copy of it. The melody's link to its track is checked likewise.
    EXPECT_EQ(copy->getTrackAtIndex(2), copy->getCurrentTrack());
    EXPECT_EQ(copy->getTrackAtIndex(0)->getMelody()->getTrack(), copy->getTrackAtIndex(0));
}

TEST_F(SXArrangementTest, IsReadFromFiles) {
    const TestFolder folder;
    ZKFilePath* path = pathOf(folder / "Song.sar");
    // A file holds a dictionary with the arrangement under the key "DATA", not the bare
    // arrangement.
    ZKNew<ZKArchiver>()->writeObjectsToFile(ZKDictionary::createWithObjectsAndKeys(arrangement, "DATA"_zk, nullptr),
                                            path);
    SXArrangement* copy = SXArrangement::createWithContentsOfFile(path);
    ASSERT_TRUE(copy);
    EXPECT_TRUE(copy->getUndoManager());
    // The path is known only while a file is being read and must not outlast it.
    EXPECT_FALSE(SXArrangement::getCurrentArchivePath());
    // Bytes that are no archive give null.
    dataOf("no phrase")->writeToFile(path);
    EXPECT_FALSE(SXArrangement::createWithContentsOfFile(path));
}

} // namespace
