/*
 * Checks which notes get a representation of a given kind, and what becomes of these objects after
 * an edit. The melody holds the sample sound twice and a single note behind them, so that ends,
 * silences and a lone note all occur. After a change to its notes the melody has to update its
 * representations before they are looked at.
 */
#include "tests/Common/UserInterface/Representations/Editor/SampleEditorItems.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Two times the same four notes, of which the last is a silence.
struct SXEditorMelodyRepTest : EditorItemsFixture, Test {
    SXEditorMelodyRepTest() {
        const ZKRef<SXWaveSegment> second = ZKNew<SXWaveSegment>();
        second->initFromDetectedSourceWave(SampleSourceWave::make(1));
        second->insertIntoMelodyAtTime(sample.melody, sample.getNote(7), 5);
        sample.melody->updateRepresentations();
    }
    // Shows the kind beside the plain notes, picks out its representations and turns each into the
    // index of its note. The order of the list is compared as well.
    std::vector<int32_t> getNotesWith(ZTRepresentationType type) {
        show(SXSelectTool, {SXEditorNoteRepType, type});
        std::vector<int32_t> indices;
        for (ZTDisplayRep* representation : view->getCurrentRepresentation()->getSubRepresentations())
            if (representation->getRepType() == type)
                indices.push_back(
                    sample.melody->getMelodyNotes()->getIndexOfObject(representation->getDisplayedItem()));
        return indices;
    }
};

} // namespace

TEST_F(SXEditorMelodyRepTest, ShowsOfEachNoteWhatItHas) {
    // A transition needs two notes that differ. With the formant of note 1 and the amplitude of
    // note 5 changed, those of formants show at 0 and 1 and those of amplitudes at 4 and 5.
    sample.getNote(1)->_setFormant(1.0011F);
    sample.getNote(5)->_setAmplitude(0.98F);
    for (int32_t index = 0; index < 9; ++index)
        sample.getNote(index)->_setWantsPitchTransition(index == 4);
    // Notes 3 and 7 are silences; note 8 is alone in its sound.
    const struct {
        ZTRepresentationType type;
        // Separators stand only between notes of one sound, so neither 0 nor 8 has one. The back
        // handles belong to the last heard note before a silence or an end, and to note 7, the
        // silence before the lone note.
        std::vector<int32_t> notes;
    } cases[] = {
        {SXEditorNoteRepType, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
        {SXEditorNoteQuantRepType, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
        {SXEditorNoteFormantRepType, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
        {SXEditorNoteAssignmentRepType, {0, 1, 2, 3, 4, 5, 6, 7, 8}},
        {SXEditorRhythmNoteRepType, {}},
        {SXEditorNoteSeparatorRepType, {1, 2, 3, 4, 5, 6, 7}},
        {SXEditorNotePitchTransRepType, {4}},
        {SXEditorNoteFormTransRepType, {0, 1}},
        {SXEditorNoteAmpTransRepType, {4, 5}},
        {SXEditorNoteTimeHandleRepType, {0, 1, 2, 4, 5, 6, 8}},
        {SXEditorNoteBackHandleRepType, {2, 6, 7, 8}},
        {SXEditorSegmStartSepaRepType, {0, 8}},
        {SXEditorSegmEndSepaRepType, {7, 8}},
        {SXScoreNoteRepType, {}},
    };
    for (const auto& [type, notes] : cases)
        EXPECT_EQ(getNotesWith(type), notes) << type;
}

TEST_F(SXEditorMelodyRepTest, FollowsEdits) {
    show(SXEditTimeHandleTool, {SXEditorNoteRepType, SXEditorNoteTimeHandleRepType, SXEditorNoteBackHandleRepType});
    draw();
    // Holding the object keeps its memory in use, so an equal pointer later on really means the
    // same object.
    const ZKRef<ZTDisplayRep> unchanged = getRep(0, SXEditorNoteTimeHandleRepType);
    sample.getNote(2)->_setNoteType(SXMelodyNote::Silence);
    sample.melody->updateRepresentations();
    draw();
    // A silence has no time handle. Note 1 is now the last one heard and gets a back handle, while
    // the handle of note 0 is kept and not made anew.
    EXPECT_FALSE(getRep(2, SXEditorNoteTimeHandleRepType));
    EXPECT_TRUE(getRep(1, SXEditorNoteBackHandleRepType)) << "nothing is heard behind it any more";
    EXPECT_EQ(getRep(0, SXEditorNoteTimeHandleRepType), unchanged);
}
