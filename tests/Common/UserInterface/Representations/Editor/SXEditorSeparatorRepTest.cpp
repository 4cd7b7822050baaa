#include "Common/UserInterface/Representations/Editor/SXEditorNoteSeparatorRep.h"

#include "Common/Model/Melody/Notes/SXRhythmNote.h"
#include "tests/Common/UserInterface/Representations/Editor/SampleEditorItems.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXEditorSeparatorRepTest : EditorItemsFixture, Test {
    const ZTRepresentationTypes separators{SXEditorNoteRepType, SXEditorNoteSeparatorRepType,
                                           SXEditorSegmStartSepaRepType, SXEditorSegmEndSepaRepType};
    /// In the middle of the strip.
    platform::Color getColorOf(ZTDisplayRep* representation, float column) {
        draw();
        const ZKRect bounds = onScreen(representation->getBounds());
        return pixel(static_cast<int>(bounds.x + column), static_cast<int>(bounds.y + 5));
    }
};

} // namespace

TEST_F(SXEditorSeparatorRepTest, ReachesTwoTonesBeyondTheNotes) {
    sample.getNote(1)->_setPitchOffset(200); // three semitones above the first note
    sample.getNote(1)->invalidateRepresentations();
    show(SXNoteSeparationTool, separators);
    EXPECT_EQ(getPlace(1, SXEditorNoteSeparatorRepType), (ZKRect{67, middle - 50, 7, 70}));
    EXPECT_EQ(getPlace(0, SXEditorSegmStartSepaRepType), (ZKRect{19, middle - 20, 7, 40}));
    const ZKRect end = getPlace(7, SXEditorSegmEndSepaRepType);
    EXPECT_EQ(end.x, 20 + 400 - 6);
    setScales(0.001F);
    EXPECT_EQ(getRep(0, SXEditorSegmStartSepaRepType)->getBounds().height, 1);
}

TEST_F(SXEditorSeparatorRepTest, IsDrawnForTheTool) {
    const struct {
        SXNoteTool tool;
        bool isSelected;
        platform::Color note;
        platform::Color segment;
    } cases[] = {
        {SXSelectTool, false, 0xFF999999, 0xFF7F7F7F},
        {SXSelectTool, true, 0xFF999999, 0xFF7F7F7F},
        {SXNoteSeparationTool, false, 0xFF4C4C4C, 0xFF191919},
        {SXSegmentSeparationTool, true, 0xFFFF0000, 0xFFFF0000},
        {SXCorrectDefinitionTool, true, 0xFF000000, 0xFF7F7F7F},
    };
    for (const auto& [tool, isSelected, note, segment] : cases) {
        show(tool, {SXEditorNoteSeparatorRepType, SXEditorSegmStartSepaRepType});
        view->getCurrentRepresentation()->deselectAllSubRepresentations();
        if (isSelected)
            view->getCurrentRepresentation()->selectAllSubRepresentations();
        EXPECT_EQ(getColorOf(getRep(1, SXEditorNoteSeparatorRepType), 3), note) << tool;
        EXPECT_EQ(getColorOf(getRep(0, SXEditorSegmStartSepaRepType), 2), segment) << tool;
    }
    show(SXSegmentSeparationTool, separators);
    drawPicture("editor-separators");
}

TEST_F(SXEditorSeparatorRepTest, PartsRhythmNotesAtPitchZero) {
    const ZKRef<SXRhythmNote> rhythmNote = ZKNew<SXRhythmNote>();
    for (int32_t index : {1, 2, 3})
        rhythmNote->_addMelodyNote(sample.getNote(index));
    sample.melody->_addRhythmNote(rhythmNote);
    setScales(0.1F, 100, 0);
    show(SXRhythmNoteSeparationTool,
         {SXEditorNoteRepType, SXEditorRhythmNoteSeparatorRepType, SXEditorRhythmNoteRepType});
    ZTDisplayRep* melody = view->getCurrentRepresentation();
    EXPECT_EQ(onScreen(melody->findSubRepresentation(rhythmNote, SXEditorRhythmNoteSeparatorRepType)->getBounds()),
              (ZKRect{67, onScreen({0, view->getOriginY()}).y - 20, 7, 40}));
    const ZKRect blob = onScreen(melody->findSubRepresentation(rhythmNote, SXEditorRhythmNoteRepType)->getBounds());
    EXPECT_EQ(blob.x, 70);
    EXPECT_EQ(blob.width, 151) << "all three notes";
    drawPicture("editor-rhythm-notes");
    sample.melody->_removeRhythmNote(rhythmNote);
}
