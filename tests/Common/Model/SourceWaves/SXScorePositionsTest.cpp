/*
 * Checks where notes land in the score, given their times in a sound and a grid. Positions are
 * counted in quanta, 3072 to a quarter note, which makes 6144 to a second here. Small waves are
 * built by hand, without any detection, and their positions are compared with values worked out
 * beforehand. Further tests place single notes among others, make sure that the search ends, and
 * check the steps from one grid to a finer one.
 */
#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

/// Times in seconds; a quarter note lasts half a second.
struct Note {
    double start;
    int32_t noteType = SXMelodyNote::Tonal;
};

constexpr int32_t silence = SXMelodyNote::Silence;

// Each note lasts until the next one starts, and the last until the given end. The pitch is the
// same for all, as only times and types vary between the cases.
ZKRef<SXSourceWave> makeWave(const std::vector<Note>& notes, double end) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (size_t index = 0; index < notes.size(); ++index) {
        const double next = index + 1 < notes.size() ? notes[index + 1].start : end;
        const ZKRef<SXMelodyNote> note = ZKNew<SXMelodyNote>();
        note->initWithTimesAndPitch(notes[index].start, notes[index].start, next, 6000);
        note->_setNoteType(notes[index].noteType);
        list->addObject(note);
    }
    ZKRef<SXSourceWave> wave = ZKNew<SXSourceWave>();
    wave->setNotesFromList(list);
    wave->setNoteTimeHandles(0.3f, 0.2f, 0.2f, 0.1f);
    return wave;
}

std::vector<int32_t> getPositions(SXSourceWave* wave) {
    std::vector<int32_t> positions;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(wave->getNotes()))
        positions.push_back(note->getOrigScorePositionQuanta());
    return positions;
}

TEST(SXScorePositions, PutEachNoteOnALineOfItsOwn) {
    constexpr int32_t eighths = 1536;
    constexpr int32_t eighthTriplets = 1024;
    constexpr int32_t adaptive = 0;
    // Multiply a start by 6144 to follow a case. 0.26 and 0.27 s give 1597 and 1659, both nearest
    // to 1536; the second note moves on to 1728, which is 9 × 192, a line of an eighth of the
    // grid. 0.9 s gives 5530, nearest to the end at 6144, so it takes 5376 on the grid of 768.
    // Silences ignore the grid: 0.3 s gives 1843.2 and is expected at 1842, the nearest multiple
    // of 6.
    const struct {
        const char* name;
        int32_t grid;
        std::vector<Note> notes;
        double end;
        std::vector<int32_t> positions;
    } cases[] = {
        {"close to their lines", eighths, {{0.01}, {0.24}, {0.77}}, 2, {0, 1536, 4608}},
        {"two for one line: the other shares a finer grid", eighths, {{0}, {0.26}, {0.27}}, 2, {0, 1536, 1728}},
        {"the end of the last note is no place for it", eighths, {{0}, {0.9}}, 1, {0, 5376}},
        {"negative stands for quarters", -1, {{0.1}, {0.45}}, 2, {0, 3072}},
        {"triplets", eighthTriplets, {{0}, {0.17}, {0.33}, {0.5}}, 2, {0, 1024, 2048, 3072}},
        {"a silence lies between its neighbours", eighths, {{0}, {0.3, silence}, {0.5}}, 1, {0, 1842, 3072}},
        {"however close they are", eighths, {{0}, {0.499, silence}, {0.5}}, 1, {0, 3066, 3072}},
        {"a silence at the start keeps its distance", eighths, {{0.1, silence}, {0.52}}, 2, {492, 3072}},
        {"a silence at the end follows the last note", eighths, {{0}, {0.5, silence}}, 1, {0, 3072}},
        {"silences alone stay at their times", eighths, {{0.25, silence}, {0.5, silence}}, 1, {1536, 3072}},
        {"as fine as each note needs", adaptive, {{0}, {0.49}, {0.76}, {0.88}, {1.01}}, 2, {0, 3072, 4608, 5376, 6144}},
    };
    for (const auto& each : cases) {
        ZKPoolScope pool;
        const ZKRef<SXSourceWave> wave = makeWave(each.notes, each.end);
        SXSourceWave::findScoreNotePositionsWithGrid(wave->getNotes(), nullptr, wave->getTimeTrack(), each.grid, true,
                                                     true);
        EXPECT_EQ(getPositions(wave), each.positions) << each.name;
    }
}

TEST(SXScorePositions, MoveNeighboursOnlyWhereTheyAreInTheWay) {
    ZKPoolScope pool;
    const ZKRef<SXSourceWave> wave = makeWave({{0}, {0.25}, {0.3}, {1}}, 2);
    const auto getNote = [&](int32_t index) { return wave->getNotes()->getObjectAtIndex<SXMelodyNote>(index); };
    const auto place = [&](int32_t index) {
        wave->findScoreNotePositionsForNotes(wave->getNotes(), ZKList::createWithObjects(getNote(index)), nullptr, 1536,
                                             true);
    };
    // Starts from positions that do not fit the times, so that it shows which notes a call has
    // moved.
    for (int32_t index = 0; index < 4; ++index)
        getNote(index)->setOrigScorePosition(nullptr, index * 3072, true);
    place(2); // would come before the second note, which goes to its own line
    // 0.3 s gives 1843, nearest to 1536, but the second note belongs there and moves from 3072 to
    // it. The third then takes 1920, or 5 × 384. The fourth is not in the way and stays at 9216.
    EXPECT_EQ(getPositions(wave), std::vector<int32_t>({0, 1536, 1920, 9216}));
    place(3);
    EXPECT_EQ(getPositions(wave), std::vector<int32_t>({0, 1536, 1920, 6144}));
}

TEST(SXScorePositions, EndForNotesAtOneTime) {
    ZKPoolScope pool;
    // No grid is fine enough to part notes that start together, so a search that refines until
    // each has its own line must give up at some point.
    const ZKRef<SXSourceWave> wave = makeWave(std::vector<Note>(20, {0.5}), 1);
    for (const int32_t grid : {1536, 1024, 0})
        SXSourceWave::findScoreNotePositionsWithGrid(wave->getNotes(), nullptr, wave->getTimeTrack(), grid, true, true);
    EXPECT_EQ(wave->getNotes()->getCount(), 20);
}

TEST(SXScorePositions, RefineGrids) {
    // 1024 is a third of a quarter note, so 768 becomes 512, two thirds of itself. 1536 and 0 ask
    // for no triplets and leave it alone.
    EXPECT_EQ(SXSourceWave::adaptGridToTriplets(768, 1024), 512);
    EXPECT_EQ(SXSourceWave::adaptGridToTriplets(768, 1536), 768);
    EXPECT_EQ(SXSourceWave::adaptGridToTriplets(768, 0), 768);
    EXPECT_EQ(SXSourceWave::getFinerGrid(1536, 1024, nullptr), 1024);
    EXPECT_EQ(SXSourceWave::getFinerGrid(3072, 1024, nullptr), 1024);
    // Goes one step at a time: 3072 is halved to 1536, although 768 was asked for.
    EXPECT_EQ(SXSourceWave::getFinerGrid(3072, 768, nullptr), 1536);
    EXPECT_EQ(SXSourceWave::getFinerGrid(3072, 0, nullptr), 3072);
}

} // namespace
