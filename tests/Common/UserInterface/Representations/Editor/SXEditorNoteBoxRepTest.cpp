/*
 * Checks the boxes drawn around or behind a note: the scale note it belongs to, its written place,
 * and its place before the bars were edited. Their rectangles are compared with the sample notes,
 * which last half a second or 50 pixels each and start behind a margin of 20. Some values are set
 * directly on a note or a track, so the representations are invalidated by hand before they are
 * measured again.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteAssignmentRep.h"

#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "tests/Common/UserInterface/Representations/Editor/SampleEditorItems.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXEditorNoteBoxRepTest : EditorItemsFixture, Test {};

} // namespace

TEST_F(SXEditorNoteBoxRepTest, ShowsTheScaleNoteThatANoteBelongsTo) {
    show(SXEditPitchTool, {SXEditorNoteAssignmentRepType, SXEditorNoteRepType});
    view->setPitchSnapMode(SXPitchModeRelativeNotes);
    // Up to 40 cents off, the note still belongs to the same semitone. Its box is one semitone
    // high, 10 pixels, around middle - 10, and must not follow the offset.
    for (const float offset : {0.0F, 40.0F, -40.0F}) {
        sample.getNote(1)->_setPitchOffset(offset);
        sample.getNote(1)->invalidateRepresentations();
        EXPECT_EQ(getPlace(1, SXEditorNoteAssignmentRepType), (ZKRect{70, middle - 15, 50, 10})) << offset;
    }
    setScales(0.3F);
    drawPicture("editor-assignments");
}

TEST_F(SXEditorNoteBoxRepTest, ShowsWhereANoteIsWritten) {
    show(SXEditTimeTool, {SXEditorNoteQuantRepType, SXEditorNoteRepType});
    draw();
    const ZKRect written = getPlace(1, SXEditorNoteQuantRepType);
    EXPECT_EQ(written.x, 70);
    EXPECT_EQ(written.width, 51);
    EXPECT_GE(written.height, 10);
    select({1});
    // The note moves by 0.15 seconds, or 15 pixels, from 70 to 85, while its box stays at the
    // written place.
    sample.melody->moveSelectedNotesTime(0, 0.15);
    sample.getNote(1)->_setCurrentScorePositionQuanta(3072); // still the second quarter
    sample.getNote(1)->invalidateRepresentations();
    drawPicture("editor-quantize");
    EXPECT_EQ(getPlace(1, SXEditorNoteRepType).x, 85);
    EXPECT_EQ(getPlace(1, SXEditorNoteQuantRepType).x, 70) << "it is played late";
}

TEST_F(SXEditorNoteBoxRepTest, ShowsWhereANoteWasBeforeTheBarsWereEdited) {
    const ZKRef<SXTimeTrack> saved = ZKNew<SXTimeTrack>();
    saved->takeBarPositionsFrom(sample.phrase->getTimeTrack());
    view->savedTimeTrack = saved;
    show(SXAssignScoreNoteTool, {SXEditorNoteOrigRepType});
    draw();
    // With the same bars nothing has moved: note 2 starts after one second, at 20 + 100.
    EXPECT_EQ(getPlace(2, SXEditorNoteOrigRepType).x, 120);
    EXPECT_EQ(getPlace(2, SXEditorNoteOrigRepType).width, 51);
    saved->getFirstBarPosition()->_setTempo(60); // then a note lasted half as long on the same map
    view->invalidateAllRepresentations();
    drawPicture("editor-original-places");
    // On the saved map one second was a single beat, and today a beat takes half a second, so the
    // note was at 20 + 50. Its length shrinks from 50 to 25 pixels, plus one for the edge.
    EXPECT_EQ(getPlace(2, SXEditorNoteOrigRepType).x, 70);
    EXPECT_EQ(getPlace(2, SXEditorNoteOrigRepType).width, 26);
}
