/*
 * Checks the blob of a note: its size, its colors in various states, where it can be hit, and what
 * is left on the screen when its curve changes. Rectangles are compared with values worked out
 * from the scale of the view, and colors are read from the picture of the window. Drawing has to
 * follow a change of tool or of a note before pixels are read. A recorded phrase stands in for the
 * sample where a real pitch curve is needed.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorNoteRep.h"

#include "ZKUserInterface/Graphics/ZKImage.h"
#include "tests/Common/UserInterface/Representations/Editor/SampleEditorItems.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXEditorNoteRepTest : EditorItemsFixture, Test {
    SXEditorNoteRep* getNoteRep(int32_t index) { return getRep<SXEditorNoteRep>(index, SXEditorNoteRepType); }
    /// Those that anybody would see: a part of a blob is drawn a little coarser than the whole.
    static int countOtherPixels(const std::vector<platform::Color>& before, const std::vector<platform::Color>& after) {
        // Compares only the green parts and lets a difference of up to 60 pass, such as that from
        // 100 to 160.
        const auto isOther = [](platform::Color one, platform::Color other) {
            const auto getGreen = [](platform::Color color) { return static_cast<int>(color >> 8 & 0xFF); };
            return std::abs(getGreen(one) - getGreen(other)) > 60;
        };
        int count = 0;
        // Runs over the first list only, so both must come from a window of the same size.
        for (size_t index = 0; index < before.size(); ++index)
            count += isOther(before[index], after[index]);
        return count;
    }
    // Copies the picture row by row into one list, as the next drawing goes to the same surface
    // and would change what is to be compared.
    std::vector<platform::Color> getPixels() const {
        const platform::Surface& picture = window->getRootView()->getPlatformWindow()->picture();
        std::vector<platform::Color> pixels;
        for (int y = 0; y < picture.height(); ++y)
            std::ranges::copy(picture.row(y), std::back_inserter(pixels));
        return pixels;
    }
    void recordPhrase() {
        const SampleTone tones[] = {{0.1, 0.7, 60}, {0.7, 1.3, 64, true}, {1.3, 1.9, 62}, {2.1, 3, 67}};
        record(tones, 3.2);
        setScales(0.2F, 200, 6350);
    }
};

} // namespace

TEST_F(SXEditorNoteRepTest, IsAsHighAsTheNoteIsLoud) {
    // How many pixels one unit of energy reaches to each side at this scale. Dividing by it gives
    // the energy that a wanted height needs.
    const float unit = 0.4F * view->getAmplitudeScale() * view->getPixelsPerCent();
    const struct {
        float energy; ///< in pixels to each side
        // Each side has 10 pixels plus the rounded energy, and 2 more are added for the edges: 3.4
        // gives 2 * (10 + 3) + 2 = 28, and 3.6 gives 2 * (10 + 4) + 2 = 30.
        float height;
    } cases[] = {{0, 22}, {10, 42}, {3.4F, 28}, {3.6F, 30}};
    for (const auto& [energy, height] : cases) {
        sample.getNote(1)->_setMaximumEnergy(energy / unit);
        sample.getNote(1)->invalidateRepresentations();
        // From half a second to the next, a semitone above the middle.
        EXPECT_EQ(getPlace(1, SXEditorNoteRepType), (ZKRect{70, middle - 10 - height / 2, 51, height})) << energy;
    }
}

TEST_F(SXEditorNoteRepTest, ShowsAPhraseInEveryState) {
    recordPhrase();
    show(SXSelectTool, {SXEditorNoteRepType});
    select({1});
    sample.getNote(2)->_setIsMuted(true);
    drawPicture("editor-notes");
    const auto getColor = [&](int32_t index) { // of the blob, above the line through its middle
        const ZKRect place = getPlace(index, SXEditorNoteRepType);
        return pixel(static_cast<int>(place.x + place.width / 2), static_cast<int>(place.y + place.height / 2) - 4);
    };
    // Gray has as much red as blue, so a clear lead of red tells a colored note from a muted one.
    const auto isRed = [](platform::Color color) { return (color >> 16 & 0xFF) > (color & 0xFF) + 50; };
    EXPECT_TRUE(isRed(getColor(0)));
    EXPECT_TRUE(isRed(getColor(1)));
    EXPECT_NE(getColor(1), getColor(0)) << "it is selected";
    EXPECT_FALSE(isRed(getColor(2))) << "it is muted";
    show(SXEditPitchTool, {SXEditorNoteRepType});
    drawPicture("editor-notes-with-pitch");
    show(SXCorrectDefinitionTool, {SXEditorNoteRepType});
    drawPicture("editor-notes-of-definition");
}

TEST_F(SXEditorNoteRepTest, MarksWhatADefinitionTakesForSilenceOrNoise) {
    sample.getNote(7)->_setNoteType(SXMelodyNote::Noise);
    show(SXCorrectDefinitionTool, {SXEditorNoteRepType});
    draw();
    // The upper left pixel of the note's place, where the mark of a definition begins: red for a
    // silence, blue for a noise.
    const auto getCorner = [&](int32_t index) {
        const ZKRect place = getPlace(index, SXEditorNoteRepType);
        return pixel(static_cast<int>(place.x), static_cast<int>(place.y));
    };
    EXPECT_EQ(getCorner(3), 0xFFFF0000);
    EXPECT_EQ(getCorner(7), 0xFF0000FF);
}

TEST_F(SXEditorNoteRepTest, LetsThePitchCurveBeHitWhileItIsCorrected) {
    recordPhrase();
    view->alwaysShowsPitchCurves = true;
    // Returns the height that can be hit with this tool. The representations are invalidated
    // first, so that the answer does not stem from the tool before.
    const auto getCurveHeight = [&](SXNoteTool tool) {
        show(tool, {SXEditorNoteRepType});
        view->invalidateAllRepresentations();
        draw();
        return getNoteRep(1)->getHitRect().height;
    };
    const float height = getNoteRep(1)->getBounds().height;
    EXPECT_EQ(getCurveHeight(SXSelectTool), height);
    EXPECT_EQ(getCurveHeight(SXEditPitchTool), height);
    // Only this tool makes the area higher than the note, by at least 6 pixels, so that a curve at
    // its edge can still be taken hold of.
    EXPECT_GE(getCurveHeight(SXCorrectPitchCenterTool), height + 6);
}

TEST_F(SXEditorNoteRepTest, LeavesNothingOfAPitchCurveThatHasChanged) {
    recordPhrase();
    show(SXEditPitchTool, {SXEditorNoteRepType});
    draw();
    for (const float rate : {0.0F, 2.0F, 1.0F}) {
        select({1});
        // The change works on the selection, so the note is selected before and deselected after.
        // Otherwise the pictures would show it in the color of a selected note.
        sample.melody->setSelectedNotesModulation(rate);
        view->getCurrentRepresentation()->deselectAllSubRepresentations();
        drawPicture("editor-changed-curve");
        const std::vector<platform::Color> changed = getPixels();
        // The first picture was made over the old one. Now the drawing is thrown away and made
        // from nothing; a visible difference would be a trace of the old curve or a part that was
        // not redrawn.
        view->discardDrawing();
        drawPicture("editor-redrawn-curve");
        EXPECT_EQ(countOtherPixels(changed, getPixels()), 0) << rate;
    }
}

// As in a damaged song, where it may last for hours. Whoever makes a point for each of its pixels never comes to an
// end.
TEST_F(SXEditorNoteRepTest, IsDrawnHoweverManyPixelsItHas) {
    recordPhrase();
    show(SXEditPitchTool, {SXEditorNoteRepType});
    // The second tone lasts 0.6 seconds, which makes about 180 million pixels at this scale.
    setScales(0.2F, 300'000'000, 6350);
    draw();
    EXPECT_GT(getNoteRep(1)->getBounds().width, 100'000'000);
}

TEST_F(SXEditorNoteRepTest, IsStretchedWhileItIsDragged) {
    draw();
    // The note is 50 pixels wide in place and is dragged to a width of 150. The outline must take
    // the new width, while the plain body keeps its own.
    getNoteRep(0)->setDragRect(0, 0, 150, 40);
    const auto countDarkColumns = [&](const std::function<void()>& drawNote) {
        const ZKRef<ZKImage> image = ZKNew<ZKImage>();
        image->initWithSize(200, 100);
        image->lockFocus();
        drawNote();
        image->unlockFocus();
        int count = 0;
        // Counts the columns with at least one pixel more than half opaque. The break lets a
        // column count once, so the result is the width of what was drawn, whatever its height.
        for (int x = 0; x < 200; ++x)
            for (int y = 0; y < 100; ++y)
                if (image->getSurface()->pixel(x, y) >> 24 > 0x80) {
                    ++count;
                    break;
                }
        return count;
    };
    // Two pixels of tolerance leave room for the thickness of the outline and its soft edges.
    EXPECT_NEAR(countDarkColumns([&] { getNoteRep(0)->drawDragOutline(10, 10); }), 150, 2);
    EXPECT_NEAR(countDarkColumns([&] { getNoteRep(0)->drawPlainSelectedBody(10, 10); }), 50, 2);
}
