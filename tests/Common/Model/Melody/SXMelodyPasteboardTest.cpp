/*
 * Checks how notes and their pitches travel through the pasteboard and where they land. The sample
 * pasteboard stores archived bytes and is installed as the model's services, so a paste works on
 * fresh objects and not on the notes that were copied. Tables of cases cover the search for room
 * and the choice of pitches. Separate tests cover bars of different lengths, empty or percussive
 * targets, damaged bytes and the rules for when pitches are taken over. A paste reports a status,
 * and the tests compare it with the notes that are in the melody afterwards.
 */
#include "Common/Model/Curves/ZTPosValue.h"
#include "Common/Model/Melody/Notes/SXNoteLists.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SXPasteboard.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "tests/Common/Model/Melody/SampleMelody.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

#include <map>
#include <random>
#include <sanitizer/lsan_interface.h>

using namespace testing;

namespace {

/// Keeps bytes, as the system's does, and makes new objects from them each time.
class SamplePasteboard : public SXPasteboard, public SXModelServices {
public:
    // Installs itself for as long as it lives, so there should be one at a time. The destructor
    // takes it out again, because the services would otherwise point to a dead object.
    SamplePasteboard() { install(this); }
    ~SamplePasteboard() override { install(nullptr); }

    SXPasteboard* getPasteboard() override { return this; }
    void clearContents() override { contents.clear(); }
    void setObjectForType(ZKObject* object, ZKString* type) override {
        // Archiving at once freezes the content: later edits of the copied notes do not reach the
        // pasteboard.
        contents[type->getUTF8String()] = bytesOf(ZKNew<ZKArchiver>().autorelease()->getDataForRootObject(object));
    }
    ZKObject* getObjectForType(ZKString* type) override {
        const auto found = contents.find(type->getUTF8String());
        if (found == contents.end())
            return nullptr;
        return ZKNew<ZKUnarchiver>().autorelease()->getRootObjectForData(dataOf(found->second));
    }
    bool hasType(ZKString* type) override { return contents.contains(type->getUTF8String()); }
    ZKDictionary* getNotes() { return ZKCast<ZKDictionary>(getObjectForType("SXNotesPboardType"_zk)); }

    std::map<std::string, std::string> contents;
};

// In these melodies a note begins each half second from 1 on, which is a quarter note, and every fourth is a silence.
// There are ten notes in a wave segment, then half a second without any.

class SXMelodyPasteboard : public Test {
protected:
    SamplePasteboard pasteboard;
    // Two segments of ten: notes 0 to 9 begin at 1.0 to 5.5 seconds, notes 10 to 19 at 6.5 to
    // 11.0.
    SampleMelody sample{2, 10};
    SXMelody* melody = sample.melody;

    void copy(const std::vector<int32_t>& indices) { melody->copyNotesToPasteboard(sample.getNotes(indices)); }
    std::vector<double> getStarts(ZKList* notes) {
        std::vector<double> starts;
        for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
            starts.push_back(note->getTimeAnchorPlayTime());
        return starts;
    }
};

// -- Copying and deleting

TEST_F(SXMelodyPasteboard, HoldsWhatOtherVersionsRead) {
    sample.getNote(4)->shiftTimeAnchorPlayTime(0.02);
    // The silence 3 at the front is left out, while silence 7 has sounding notes behind it and
    // stays.
    copy({3, 4, 5, 7, 10, 11});
    ZKDictionary* content = pasteboard.getNotes();
    ASSERT_TRUE(content);
    std::vector<std::vector<int32_t>> indicesBySegment;
    SXWaveSegment* waveSegment = nullptr;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(content->getObjectForKey<ZKList>("Notes"_zk))) {
        EXPECT_EQ(note->getSourceWave(), sample.sourceWave);
        // A new list begins wherever the segment differs from that of the previous note. Note 6
        // was not copied, so 5 and 7 end up in different segments though they came from one.
        if (std::exchange(waveSegment, note->getWaveSegment()) != note->getWaveSegment())
            indicesBySegment.emplace_back();
        indicesBySegment.back().push_back(ZKTruncate(note->getStartInSourceWave() / SampleSourceWave::noteLength));
    }
    EXPECT_THAT(indicesBySegment, ElementsAre(ElementsAre(4, 5), ElementsAre(7), ElementsAre(0, 1)));
    const auto getNumber = [&](ZKString* key) { return content->getObjectForKey<ZKNumber>(key)->getDoubleValue(); };
    // Note 4 was moved from 3.0 to 3.02 and note 5 begins at 3.5, which leaves 0.48 seconds. The
    // copied notes end with note 11 at 7.5, and 7.5 - 3.02 = 4.48.
    EXPECT_NEAR(getNumber("ExternalStart"_zk), 3.02, 1e-9);
    // Whatever the key says, this value is in seconds: 0.02 seconds would be about 123 quanta.
    EXPECT_NEAR(getNumber("FirstNoteTimeOffsetToCurrentPositionQuanta"_zk), 0.02, 1e-9);
    EXPECT_NEAR(getNumber("FirstNoteDuration"_zk), 0.48, 1e-9);
    EXPECT_NEAR(getNumber("PasteDuration"_zk), 4.48, 1e-9);
    // A second holds two quarter notes of 3072 quanta each.
    EXPECT_NEAR(getNumber("PasteDurationQuanta"_zk), 4.48 * 6144, 1);
    EXPECT_EQ(getNumber("SourceTrackWasStereo"_zk), 0);
    EXPECT_TRUE(content->getObjectForKey<ZTToneScale>("ToneScale"_zk));
}

TEST_F(SXMelodyPasteboard, TakesTheNotesThatAreCut) {
    sample.select({1, 2, 3});
    // With false the notes are deleted without going to the pasteboard. The others keep their
    // times, so a gap remains from 1.5 to 3.0.
    melody->deleteNotes(false);
    EXPECT_TRUE(pasteboard.contents.empty());
    EXPECT_THAT(getStarts(melody->getMelodyNotes()), ElementsAreArray({1.0, 3.0, 3.5, 4.0, 4.5, 5.0, 5.5, 6.5, 7.0, 7.5,
                                                                       8.0, 8.5, 9.0, 9.5, 10.0, 10.5, 11.0}));
}

// -- Pasting

struct PasteCase {
    const char* what;
    std::vector<int32_t> copied;
    std::vector<int32_t> selected;
    // Cases without field names give the play time, the grid in quanta and whether to snap, in
    // this order. A grid of -1 stands for whole bars.
    SXMelody::PasteOptions options;
    int32_t status;
    std::vector<double> starts = {};        ///< of the pasted notes
    std::vector<int32_t> removedNotes = {}; ///< from the melody
};

// Note 5 begins at 3.52 in these cases, hence 12.3 + 0.52 = 12.82. A grid of 3072 is half a
// second: with snapping 12.3 goes to 12.5, without it the 0.02 of note 5 is kept. Note 14 is on
// the second beat, so for 13.5 both 12.5 and 14.5 are a second away, and the earlier one is taken.
// If the place on the grid is occupied, one further step is tried, as from 2 to 2.5. A selection
// overrides the play time, and the silences 3 and 7 around it are removed as well.
const PasteCase pasteCases[] = {
    {"nothing", {}, {}, {.playTime = 20}, SXMelody::NothingToPaste},
    {"at a time", {4, 5}, {}, {.playTime = 12.3}, SXMelody::NotesWerePasted, {12.3, 12.82}},
    {"notes of two sounds", {9, 10}, {}, {.playTime = 12}, SXMelody::NotesWerePasted, {12, 13}},
    {"on a grid", {4}, {}, {12.3, 3072, true}, SXMelody::NotesWerePasted, {12.5}},
    {"as far from a grid as before", {5}, {}, {12.3, 3072, false}, SXMelody::NotesWerePasted, {12.52}},
    {"on the second beat of the next bar", {14}, {}, {13.75, -1, true}, SXMelody::NotesWerePasted, {14.5}},
    {"on the second beat of the same bar", {14}, {}, {13.5, -1, true}, SXMelody::NotesWerePasted, {12.5}},
    {"into a note", {4}, {}, {.playTime = 1.1}, SXMelody::NotEnoughSpace},
    {"behind the first part of a note", {4}, {}, {.playTime = 1.2}, SXMelody::NotesWerePasted, {1.2}},
    {"too much", {4, 5, 6}, {}, {.playTime = 2.5}, SXMelody::NotEnoughSpaceAfterPosition},
    {"in place of a silence", {4}, {}, {.playTime = 2.6}, SXMelody::NotesWerePasted, {2.6}, {3}},
    {"one step on", {4}, {}, {2, 3072, true}, SXMelody::NotesWerePasted, {2.5}, {3}},
    {"where one step on is no room, either", {4}, {}, {3, 3072, true}, SXMelody::NotEnoughSpaceOnGrid},
    {"where it was", {4}, {}, {.playTime = 20, .pastesAtCopiedTime = true}, SXMelody::NotEnoughSpace},
    {"at no time", {4}, {}, {.playTime = INFINITY}, SXMelody::NotEnoughSpace},
    {"in place of others", {0, 1}, {4, 5, 6}, {20, 3072}, SXMelody::NotesWerePasted, {3, 3.5}, {3, 4, 5, 6, 7}},
    {"longer than the selection", {0, 1, 2}, {18, 19}, {}, SXMelody::TooLongForSelection},
    {"over what is not selected", {0, 1, 2}, {4, 5}, {}, SXMelody::NotEnoughSpaceAfterPosition},
};

TEST(SXMelodyPaste, FindsRoomAndLeavesAllOtherNotes) {
    for (const PasteCase& example : pasteCases) {
        SCOPED_TRACE(example.what);
        // Pasteboard and melody are made anew for each case, so that no paste can affect the next.
        SamplePasteboard pasteboard;
        SampleMelody sample(2, 10);
        sample.getNote(5)->shiftTimeAnchorPlayTime(0.02);
        sample.melody->copyNotesToPasteboard(sample.getNotes(example.copied));
        sample.select(example.selected);
        // Notes are remembered by pointer and before the paste, because indices shift once notes
        // come and go.
        std::vector<SXMelodyNote*> expected = SXGetNotes(sample.melody->getMelodyNotes());
        for (int32_t index : example.removedNotes)
            std::erase(expected, sample.getNote(index));

        const SXMelody::PasteResult result = sample.melody->pasteNotesFromPasteboard(example.options);
        EXPECT_EQ(result.status, example.status);
        const std::vector<SXMelodyNote*> pasted = SXGetNotes(result.notes);
        // The sizes must agree before the loop below reads both lists by index.
        ASSERT_EQ(pasted.size(), example.starts.size());
        for (size_t index = 0; index < pasted.size(); ++index)
            EXPECT_NEAR(pasted[index]->getTimeAnchorPlayTime(), example.starts[index], 1e-6);
        expected.insert(expected.end(), pasted.begin(), pasted.end());
        std::ranges::stable_sort(expected, {}, &SXMelodyNote::getTimeAnchorPlayTime);
        // Comparing the pointers shows that the other notes are the very same objects, not copies,
        // and that no further ones were removed.
        EXPECT_EQ(SXGetNotes(sample.melody->getMelodyNotes()), expected);
        EXPECT_NEAR(result.endTime, pasted.empty() ? 0 : pasted.back()->getEndTime(), 0.01);
    }
}

// A click on a note that begins the other bars a little early leaves the song there.
TEST_F(SXMelodyPasteboard, PutsNotesIntoTheNextBarThoughBarsDiffer) {
    SXTimeTrack* timeTrack = sample.track->timeTrack;
    timeTrack->toggleBarPositionAtTime(false, 14);
    // From 14 on a bar has three quarter notes and lasts 1.5 seconds, so the next one begins at
    // 15.5.
    timeTrack->setSignatureNumeratorAt(timeTrack->getLastBarPosition(), 3);
    copy({2}); // on the first beat
    // Both rounds paste at the same play time. The first takes the bar at 14.0, which is then
    // occupied, so the second has to move on by a bar.
    for (const double time : {14.0, 15.5}) {
        const SXMelody::PasteResult result =
            melody->pasteNotesFromPasteboard({.playTime = 13.98, .gridQuanta = -1, .snaps = true});
        EXPECT_THAT(getStarts(result.notes), areAbout({time}));
    }
}

TEST_F(SXMelodyPasteboard, GivesAnEmptyTrackWhatItNeedsForTheSound) {
    sample.track->mixerTrack = ZKNew<ZKAudioMixerTrack>();
    sample.track->mixerTrack->setChannelFormat(ZKAudioStereo);
    copy({0, 1, 2});
    // Without any segment the target has no sound settings of its own to keep, so it adopts
    // channel format, tonal meaning and reference pitch from what is pasted.
    SampleMelody target(0, 4);
    target.track->mixerTrack = ZKNew<ZKAudioMixerTrack>();
    target.melody->pasteNotesFromPasteboard({.playTime = 3, .scoreGridQuanta = 3072});
    EXPECT_EQ(target.track->mixerTrack->getChannelFormat(), ZKAudioStereo);
    EXPECT_TRUE(target.melody->notesHaveTonalMeaning());
    EXPECT_EQ(target.melody->getReferencePitch(), sample.sourceWave->getMainPitch());
    EXPECT_EQ(target.track->timeTrack->getDetectionState(), SXTimeIsFromUser);
}

TEST_F(SXMelodyPasteboard, PutsNotesBackWhereTheyWereThoughABreathComesFirst) {
    sample.getNote(0)->_setNoteType(SXMelodyNote::Noise);
    sample.select({0, 1, 2, 3, 4, 5, 6, 7, 8, 9});
    // The noise at 1.0 is not among the pasted notes. The rest must return to 1.5 and later, and
    // not slide forward to where the selection begins.
    const std::vector<double> starts = getStarts(sample.getNotes({1, 2, 3, 4, 5, 6, 7, 8, 9}));
    melody->copyNotesToPasteboard(ZKList::createWithList(melody->getSelectedNotes()));
    const SXMelody::PasteResult result = melody->pasteNotesFromPasteboard({});
    ASSERT_EQ(result.status, SXMelody::NotesWerePasted);
    EXPECT_THAT(getStarts(result.notes), areAbout(starts));
}

TEST_F(SXMelodyPasteboard, BringsItsPitchesWhereItReplacesASoundWithoutAny) {
    copy({0, 1, 2});
    SampleMelody target(1, 4);
    ASSERT_FALSE(target.melody->notesHaveTonalMeaning());
    // The whole melody is selected, so none of its own notes remains after the paste.
    target.select({0, 1, 2, 3});
    ASSERT_EQ(target.melody->pasteNotesFromPasteboard({}).status, SXMelody::NotesWerePasted);
    EXPECT_TRUE(target.melody->notesHaveTonalMeaning());

    // Where others stay, the user may have chosen it.
    target.melody->_setNotesHaveTonalMeaning(false);
    ASSERT_EQ(target.melody->pasteNotesFromPasteboard({.playTime = 20}).status, SXMelody::NotesWerePasted);
    EXPECT_FALSE(target.melody->notesHaveTonalMeaning());
}

TEST_F(SXMelodyPasteboard, MayBeDamaged) {
    copy({0, 1, 2, 4, 5});
    // This reference stays valid because pasting leaves the map's entry in place. The loop damages
    // the stored bytes through it.
    std::string& content = pasteboard.contents["SXNotesPboardType"];
    const std::string original = content;
    const std::vector<double> starts = getStarts(melody->getMelodyNotes());
    // Seeded by default, so that each run damages the same bytes and the traced attempt number is
    // enough to repeat a failure.
    std::mt19937 generator;
    ZKLogOff();
    const ZKScopeExit logAgain([] { ZKLogOn(); });
    int32_t pasteCount = 0;
    for (int32_t attempt = 0; attempt < 2000; ++attempt) {
        SCOPED_TRACE(attempt);
        const ZKPoolScope pool;
        content = original;
        // Overwrites one to four bytes, counted down from attempt % 4 to 0. Each attempt starts
        // from the original, so damage does not add up.
        for (int32_t count = attempt % 4; count >= 0; --count)
            content[generator() % content.size()] = static_cast<char>(generator());
        const __lsan::ScopedDisabler circlesMayStay; // a damaged list can hold itself
        // The remainders vary independently: the grid is 0 or 768 quanta, and every third attempt
        // snaps.
        const SXMelody::PasteResult result = melody->pasteNotesFromPasteboard(
            {.playTime = 13, .gridQuanta = attempt % 2 * 768, .snaps = attempt % 3 == 0});
        SXWaveSegment::flushPendingTableUpdates();
        if (result.status == SXMelody::NotesWerePasted) {
            ++pasteCount;
            // Taking the pasted notes out again must restore the melody. After a refused paste it
            // has to be unchanged already.
            melody->removeNoteRuns(result.notes);
        }
        ASSERT_EQ(getStarts(melody->getMelodyNotes()), starts);
    }
    // If each attempt were refused, the loop would not test pasting at all.
    EXPECT_GT(pasteCount, 0);
}

// -- Pitches

struct PatternCase {
    std::vector<std::pair<double, double>> points;
    std::vector<float> pitches; ///< of the first four notes, which begin at 6144
};

// Each point holds from its position up to the next, and -1 ends the pattern. In the second case
// 70 covers 1456 quanta of the first note and 75 covers 1616, so 75 wins. A pitch has to cover
// more than a sixth of a note: of 3072 quanta 512 are too few and 513 are enough. A last point
// without an end changes nothing.
const PatternCase patternCases[] = {
    {{{6144, 70}, {7680, 75}, {9216, -1}}, {7000, 6100, 6200, 6300}}, // half of the note each: the lower one
    {{{6144, 70}, {7600, 75}, {9216, -1}}, {7500, 6100, 6200, 6300}},
    {{{0, 70}, {6144 + 512, -1}}, {6000, 6100, 6200, 6300}},
    {{{0, 70}, {6144 + 513, -1}}, {7000, 6100, 6200, 6300}},
    {{{12288, 70}, {15360, -1}}, {6000, 6100, 7000, 7000}}, // the silence behind the note follows
    {{{0, 130}, {15360, -1}}, {6000, 6100, 6200, 6300}},    // there is no such note
    {{{0, 70}}, {6000, 6100, 6200, 6300}},
};

TEST_F(SXMelodyPasteboard, PitchesComeFromTheSamePlaceInTheScore) {
    melody->_setNotesHaveTonalMeaning(true);
    for (const PatternCase& example : patternCases) {
        const ZKRef<ZKList> pattern = ZKNew<ZKList>();
        // The positions are shifted by 1000 and the call gets -1000, which shows that its offset
        // is added to them.
        for (auto [position, value] : example.points)
            pattern->addObject(ZTPosValue::create(position + 1000, value));
        // One note is passed, yet the pattern can change later ones too, as the case that begins
        // at 12288 shows.
        melody->applyPitchPattern(sample.getNotes({0}), pattern, -1000);
        std::vector<float> pitches;
        for (int32_t index = 0; index < 4; ++index) {
            pitches.push_back(sample.getNote(index)->getPitch());
            // A new pitch is stored as an offset from the note's own, so 0 restores the note for
            // the next case.
            sample.getNote(index)->_setPitchOffset(0);
        }
        EXPECT_EQ(pitches, example.pitches);
    }
}

TEST_F(SXMelodyPasteboard, PitchesBeginAtTheSamePlaceInTheBar) {
    melody->_setNotesHaveTonalMeaning(true);
    // An empty pasteboard is reported before a missing selection is.
    EXPECT_EQ(melody->pastePitchesFromPasteboard(), SXMelody::NoPitchesToPaste);
    copy({16}); // on the fourth beat
    EXPECT_EQ(melody->pastePitchesFromPasteboard(), SXMelody::NoNotesToReplace);
    sample.select({0, 1, 2}); // from the third beat on
    EXPECT_EQ(melody->pastePitchesFromPasteboard(), SXMelody::PitchesWerePasted);
    EXPECT_EQ(sample.getNote(0)->getPitch(), 6000);
    // Note 1 is the one on the fourth beat and takes the 6600 of note 16. Its neighbours get
    // nothing from the pattern and keep their pitches.
    EXPECT_EQ(sample.getNote(1)->getPitch(), 6600);
    EXPECT_EQ(sample.getNote(2)->getPitch(), 6200);
}

TEST_F(SXMelodyPasteboard, PitchesEndWithTheShortNoteThatHadThem) {
    melody->_setNotesHaveTonalMeaning(true);
    SXTimeTrack* timeTrack = sample.track->timeTrack;
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 60, true); // they are eighth notes now
    // The notes need new score positions after the change of tempo, now on a grid of eighth notes.
    melody->findScorePositions(nullptr, SXQuantaPerQuarterNote / 2);
    // A quarter note now lasts a second, so note 8 at 5.0 and note 0 at 1.0 are both on the second
    // beat of a bar.
    copy({8});
    sample.select({0});
    EXPECT_EQ(melody->pastePitchesFromPasteboard(), SXMelody::PitchesWerePasted);
    EXPECT_EQ(sample.getNote(0)->getPitch(), 6800);
    // The pattern ends after an eighth note, just where this note begins.
    EXPECT_EQ(sample.getNote(1)->getPitch(), 6100);
}

TEST_F(SXMelodyPasteboard, PitchesAreThoseThatTheMelodyShowsThoughTheSoundIsPercussive) {
    melody->_setNotesHaveTonalMeaning(true);
    // Sound and melody disagree here, and the melody's setting decides whether pitches are copied.
    sample.sourceWave->getDetectSoundfileParameters()->setNotesHaveTonalMeaning(false);
    copy({0, 1, 2});
    sample.select({0, 1, 2});
    EXPECT_EQ(melody->pastePitchesFromPasteboard(), SXMelody::PitchesWerePasted);
    for (const int32_t index : {0, 1, 2})
        EXPECT_EQ(sample.getNote(index)->getPitch(), 6000 + 100 * index);
}

TEST_F(SXMelodyPasteboard, NotesMayTakeThePitchesOfThoseThatTheyReplace) {
    melody->_setNotesHaveTonalMeaning(true);
    copy({0, 1});
    sample.select({4, 5});
    const SXMelody::PasteResult result = melody->pasteNotesFromPasteboard({.takesReplacedPitches = true});
    ASSERT_EQ(result.status, SXMelody::NotesWerePasted);
    // Without the option the notes would bring their own 6000 and 6100.
    EXPECT_EQ(result.notes->getObjectAtIndex<SXMelodyNote>(0)->getPitch(), 6400);
    EXPECT_EQ(result.notes->getObjectAtIndex<SXMelodyNote>(1)->getPitch(), 6500);
}

TEST_F(SXMelodyPasteboard, LeavesDrumsTheirPitches) {
    melody->_setNotesHaveTonalMeaning(false);
    sample.sourceWave->getDetectSoundfileParameters()->setNotesHaveTonalMeaning(false);
    copy({0, 1});
    sample.select({4, 5});
    EXPECT_EQ(melody->pastePitchesFromPasteboard(), SXMelody::NoPitchesToPaste);
    EXPECT_EQ(sample.getNote(5)->getPitch(), 6500);
    // The option has no effect here: a percussive note's pitch tells which drum it is, so the
    // pasted notes keep theirs.
    const SXMelody::PasteResult result = melody->pasteNotesFromPasteboard({.takesReplacedPitches = true});
    ASSERT_EQ(result.status, SXMelody::NotesWerePasted);
    EXPECT_EQ(result.notes->getObjectAtIndex<SXMelodyNote>(0)->getPitch(), 6000);
    EXPECT_EQ(result.notes->getObjectAtIndex<SXMelodyNote>(1)->getPitch(), 6100);
}

} // namespace
