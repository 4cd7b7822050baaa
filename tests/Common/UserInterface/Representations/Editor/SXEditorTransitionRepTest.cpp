#include "Common/UserInterface/Representations/Editor/SXEditorTransitionRep.h"

#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "tests/Common/UserInterface/Representations/Editor/SampleEditorItems.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXEditorTransitionRepTest : EditorItemsFixture, Test {
    /// What is shown of the first note that has it.
    ZTDisplayRep* getFirstRep(ZTRepresentationType type) {
        for (ZTDisplayRep* representation : view->getCurrentRepresentation()->getSubRepresentations())
            if (representation->getRepType() == type)
                return representation;
        return nullptr;
    }
    /// Whether there is the colour of transitions anywhere between two points.
    bool isDrawnIn(ZKRect rect) {
        const auto isOrange = [](platform::Color color) { return color == 0xFFFF7F00 || color == 0xFFFFE5CC; };
        for (int y = static_cast<int>(rect.y); y < static_cast<int>(rect.y + rect.height); ++y)
            for (int x = static_cast<int>(rect.x); x < static_cast<int>(rect.x + rect.width); ++x)
                if (isOrange(pixel(x, y)))
                    return true;
        return false;
    }
};

} // namespace

TEST_F(SXEditorTransitionRepTest, LeadsFromLoudnessToLoudness) {
    sample.getNote(0)->_setAmplitude(0.5F);
    sample.getNote(0)->_setAmpTransition(0.1F);
    show(SXEditAmplitudeTool, {SXEditorNoteAmpTransRepType});
    draw();
    ZTDisplayRep* transition = getRep(0, SXEditorNoteAmpTransRepType);
    ASSERT_TRUE(transition);
    // A semitone lies between the notes, but it is at least two high; it lasts from 0.4 to 0.6 seconds.
    EXPECT_EQ(onScreen(transition->getBounds()), (ZKRect{56, middle - 15, 28, 20}));
    EXPECT_EQ(onScreen(transition->getHitRect()), (ZKRect{66, middle - 15, 8, 20}));
    EXPECT_TRUE(isDrawnIn({57, middle - 5, 10, 10})) << "it begins below";
    EXPECT_TRUE(isDrawnIn({74, middle - 15, 10, 10})) << "and rises";
    EXPECT_FALSE(isDrawnIn({57, middle - 15, 10, 8}));

    sample.getNote(0)->_setAmplitude(1);
    sample.getNote(0)->invalidateRepresentations();
    draw();
    EXPECT_EQ(onScreen(transition->getBounds()), (ZKRect{66, middle - 5, 8, 10})) << "there is none";
    EXPECT_FALSE(isDrawnIn({0, 0, windowWidth, windowHeight}));
}

TEST_F(SXEditorTransitionRepTest, ShowsAVoiceThatSlides) {
    const SampleTone tones[] = {{0.1, 0.8, 60}, {0.8, 1.5, 65, true}, {1.5, 2.2, 61, true}};
    record(tones, 2.4);
    setScales(0.3F, 250, 6300);
    select({1});
    sample.melody->shiftSelectedNotesFormant(400);
    sample.melody->setSelectedNotesWantPitchTransition(true);
    view->getCurrentRepresentation()->deselectAllSubRepresentations();
    show(SXEditPitchTransitionTool, {SXEditorNotePitchTransRepType, SXEditorNoteRepType});
    drawPicture("editor-pitch-transitions");
    ZTDisplayRep* slide = getFirstRep(SXEditorNotePitchTransRepType);
    ASSERT_TRUE(slide);
    EXPECT_NEAR(slide->getBounds().height, 0.3F * 400, 6);
    EXPECT_TRUE(isDrawnIn(onScreen(slide->getBounds())));
    show(SXEditFormantTool, {SXEditorNoteRepType, SXEditorNoteFormTransRepType, SXEditorNoteFormantRepType});
    select({0});
    drawPicture("editor-formants");
    ZTDisplayRep* formants = getFirstRep(SXEditorNoteFormTransRepType);
    ASSERT_TRUE(formants);
    EXPECT_TRUE(isDrawnIn(onScreen(formants->getBounds())));
}

TEST_F(SXEditorTransitionRepTest, HasABarAtTheFormantsOfANote) {
    show(SXEditFormantTool, {SXEditorNoteFormantRepType});
    const struct {
        float formant;
        float y;
    } cases[] = {{1, 0}, {2, 120}, {0.5F, -120}, {0, 0}};
    for (const auto& [formant, distance] : cases) {
        sample.getNote(0)->_setFormant(formant);
        sample.getNote(0)->invalidateRepresentations();
        EXPECT_EQ(getPlace(0, SXEditorNoteFormantRepType), (ZKRect{22, middle - distance - 4, 46, 8}));
        EXPECT_EQ(onScreen(getRep(0, SXEditorNoteFormantRepType)->getHitRect()),
                  (ZKRect{22, middle - distance - 8, 46, 16}));
    }
}

TEST_F(SXEditorTransitionRepTest, ShowsTheBarOfASelectedNoteInFrontOfIt) {
    const ProductLook look;
    SXAppearance::selectAppearanceStyle("Flat"_zk);
    const ZKScopeExit end([] { SXAppearance::selectAppearanceStyle("Gray"_zk); });
    record(std::array{SampleTone{0.1, 0.8, 60}, SampleTone{0.8, 1.5, 65}}, 1.6);
    setScales(0.3F);
    show(SXEditFormantTool, {SXEditorNoteRepType, SXEditorNoteFormantRepType});
    select({0});
    view->getCurrentRepresentation()->selectSubRepresentation(getRep(0, SXEditorNoteFormantRepType));
    drawPicture("editor-formant-bars");
    const ZKRect bar = getPlace(0, SXEditorNoteFormantRepType);
    const int x = static_cast<int>(bar.x + bar.width / 2);
    const int y = static_cast<int>(bar.y);
    const platform::Color mark = pixel(x, y + 4);
    EXPECT_EQ(pixel(x, y - 1), mark) << "the note";
    EXPECT_NE(pixel(x, y), mark);
    EXPECT_NE(pixel(x, y + 7), mark);
}
