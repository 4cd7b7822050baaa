/*
 * Tests where the note editor places a note and how it paints it, by the bounds of its
 * representation and by single pixels of the drawn window. The fixture shows a small melody in a
 * SamplePhraseView at fixed scales, so that expected places follow from times and pitches by plain
 * arithmetic. Tests that read pixels call draw() or drawPicture() first, since a change to the
 * melody or the selection only gets into the picture there. Scaling and muting act on the selected
 * notes, so those tests select a representation first and deselect it before they draw.
 */
#include "Orvo/UserInterface/NoteEditor/OVEditorNoteRep.h"

#include "SamplePhraseView.h"
#include "tests/Common/Model/Detection/SampleAnalysedFile.h"
#include "tests/Common/Model/Melody/SampleMelody.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Four notes of half a second from the first second on, a semitone apart from C5; the last one is a silence.
class OVEditorNoteRepTest : public Test, protected WindowFixture {
protected:
    // The view lies at the window's origin, so places in it and in the window's picture are the
    // same. The scales are 60 pixels a second and 0.2 pixels a cent, with 6100 cents in the middle
    // row, 50. Note 0 at 6000 cents therefore lies 100 * 0.2 = 20 pixels lower, around row 70.
    OVEditorNoteRepTest() {
        OVAppearance::getSharedAppearance()->loadAppearanceColors();
        window->setContentSize({220, 140});
        view->setFrame({0, 0, 200, 100});
        window->getRootView()->addSubview(view);
        view->showMelody(phrase.melody);
        view->setScales(60, 0.2F, 6100);
    }
    ~OVEditorNoteRepTest() override {
        view->getCurrentRepresentation()->removeRepresentation();
        view->removeFromSuperview();
    }

    // The search asks for this type of representation, which is what makes the cast valid.
    OVEditorNoteRep* getRep(int32_t index) {
        return static_cast<OVEditorNoteRep*>(
            view->getCurrentRepresentation()->findSubRepresentation(phrase.getNote(index), OVEditorNoteRepType));
    }
    size_t countReps() { return view->getCurrentRepresentation()->getSubRepresentations().size(); }
    void draw() {
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    /// How far what was drawn there reaches upwards from a point in its middle.
    int measureHeight(int x, int middle) {
        int height = 0;
        // Goes up row by row until one is dark. Green has to be above 0x60, which wave (0x9F) and
        // accent (0xD6) are and ground (0x22) is not. The bound on the height ends the search at
        // row 0.
        while (height < middle && (pixel(x, middle - height - 1) & 0xFF00) > 0x6000)
            ++height;
        return height;
    }
    void drawPicture(const std::string& name) {
        draw();
        keepPicture(window->getRootView()->getPlatformWindow()->picture(), name);
    }

    const ProductLook look;
    SampleMelody phrase{1, 4};
    ZKRef<SamplePhraseView> view = ZKNew<SamplePhraseView>();
    const platform::Color ground = 0xFF1C2220;
    const platform::Color accent = 0xFF8FD67E;
    const platform::Color wave = 0xFF7A9F80;
};

} // namespace

TEST_F(OVEditorNoteRepTest, HasABandAtThePitchThatTheNoteBelongsTo) {
    EXPECT_EQ(countReps(), 3U) << "a silence has none";
    // A second is 60 pixels wide and a semitone 20 pixels high; C#5 is in the middle.
    EXPECT_EQ(getRep(0)->getBounds(), (ZKRect{60, 60, 31, 20}));
    // Note 1 starts at 1.5 s, hence x = 90. Half a second is 30 pixels and a band takes one more,
    // so neighbours share a column.
    EXPECT_EQ(getRep(1)->getBounds(), (ZKRect{90, 40, 31, 20}));
    EXPECT_EQ(view->getCurrentRepresentation()->hitTest({100, 50}), getRep(1));
    EXPECT_EQ(view->getCurrentRepresentation()->hitTest({100, 80}), nullptr);

    // 40 cents are less than half a semitone, so the band stays on its step. The extended bounds
    // reach 15 pixels beyond it on each side.
    phrase.getNote(1)->_setPitchOffset(40);
    phrase.getNote(1)->invalidateRepresentations();
    EXPECT_EQ(getRep(1)->getBounds(), (ZKRect{90, 40, 31, 20})) << "still the nearest step";
    EXPECT_EQ(getRep(1)->getExtendedBounds(), (ZKRect{75, 25, 61, 50}));
}

TEST_F(OVEditorNoteRepTest, IsAsHighAsTheNoteIsLoud) {
    // At 0.2 pixels a cent the greatest loudness is 12 pixels to each side, and shown by its square root.
    const struct {
        float factor; ///< to the loudness before
        int height;
    } cases[] = {{1, 12}, {0.25F, 6}, {0, 0}};
    // Each factor applies to what the one before has left. After 1 and 0.25 a quarter of the
    // loudness remains, its root is a half, and 12 pixels become 6. The 0 has to come last, as no
    // factor leads back from it.
    for (const auto& [factor, height] : cases) {
        view->getCurrentRepresentation()->selectSubRepresentation(getRep(1));
        phrase.melody->scaleSelectedNotesAmplitude(factor);
        view->getCurrentRepresentation()->deselectAllSubRepresentations();
        draw();
        EXPECT_EQ(measureHeight(105, 50), height) << factor;
    }
}

TEST_F(OVEditorNoteRepTest, LeavesMutedNotesHollow) {
    draw();
    EXPECT_EQ(pixel(105, 50), wave);
    view->getCurrentRepresentation()->selectSubRepresentation(getRep(1));
    phrase.melody->muteSelectedNotes();
    view->getCurrentRepresentation()->deselectAllSubRepresentations();
    drawPicture("muted-note");
    EXPECT_NE(pixel(105, 50), wave);
    // Row 38 is 12 pixels above the middle row, as far as the wave reaches at full loudness.
    EXPECT_GT(pixel(105, 38) & 0xFF00, 0x6000U) << "its outline";
}

TEST_F(OVEditorNoteRepTest, OutlinesSelectedNotesAtEveryScale) {
    for (float pixelsPerCent : {0.04F, 0.1F, 0.2F, 0.3F}) {
        view->setScales(60, pixelsPerCent, 6100);
        view->getCurrentRepresentation()->deselectAllSubRepresentations();
        draw();
        const ZKRect band = getRep(1)->getBounds();
        // Both rows lie just outside the band. At 0.2 pixels a cent it covers rows 40 to 59, so
        // the outline is looked for in 39 and 60.
        const auto above = static_cast<int>(band.y) - 1;
        const auto below = static_cast<int>(band.y + band.height);
        EXPECT_NE(pixel(105, above), accent) << pixelsPerCent;
        view->getCurrentRepresentation()->selectSubRepresentation(getRep(1));
        drawPicture("selected-note-" + std::to_string(pixelsPerCent));
        EXPECT_EQ(pixel(105, above), accent) << pixelsPerCent;
        EXPECT_EQ(pixel(105, below), accent) << pixelsPerCent;
        EXPECT_EQ(pixel(105, static_cast<int>(band.y + band.height / 2)), wave) << pixelsPerCent;
    }
}

TEST_F(OVEditorNoteRepTest, StandsForAGroupThatIsSelectedAsOne) {
    phrase.getNote(0)->_setIsGroupedWithNextNote(true);
    phrase.getNote(1)->_setIsNoteGroupMainNote(true);
    phrase.getNote(1)->_setMaximumEnergy(0.2F);
    view->showsGroups = true;
    view->setScales(60, 0.2F, 6100);
    EXPECT_EQ(countReps(), 2U);
    ASSERT_TRUE(getRep(1));
    EXPECT_EQ(getRep(1)->getBounds(), (ZKRect{60, 40, 61, 20})) << "both notes, at the pitch of the main one";
    view->showsGroups = false;
    view->setScales(60, 0.2F, 6100);
    EXPECT_EQ(countReps(), 3U);
    EXPECT_EQ(getRep(1)->getBounds().width, 31);
}

TEST_F(OVEditorNoteRepTest, DrawsNotesThatAreHardlyWideEnoughToBeSeen) {
    for (float pixelsPerSecond : {0.1F, 1.0F, 2.0F, 4.0F, 7.0F}) {
        view->setScales(pixelsPerSecond, 0.2F, 6100);
        draw();
        // At 0.1 pixels a second the note would be 0.05 pixels wide, so the band needs a least
        // width to be seen at all. Row 50 is the middle of its pitch.
        const ZKRect band = getRep(1)->getBounds();
        EXPECT_GE(band.width, 1);
        EXPECT_NE(pixel(static_cast<int>(band.x), 50), ground) << pixelsPerSecond;
    }
}

TEST_F(OVEditorNoteRepTest, FollowsTheLoudnessOfARecording) {
    const SampleTone tones[] = {{0, 1, 61}};
    std::vector<float> samples = renderTones(tones, 1, 44100);
    for (size_t frame = 0; frame < samples.size() / 2; ++frame) // it fades in
        samples[frame] *= static_cast<float>(frame) / static_cast<float>(samples.size() / 2);
    const SampleAnalysedFile recording(std::move(samples));
    SampleMelody recorded(0, 1);
    recorded.sourceWave = recording.sourceWave;
    recorded.addWaveSegment(0);
    view->getCurrentRepresentation()->removeRepresentation();
    view->showMelody(recorded.melody);
    view->setScales(180, 0.2F, 6100);
    drawPicture("recorded-note");
    // At 180 pixels a second column 30 stands for 0.17 s and column 130 for 0.72 s. Quiet sound
    // must still be visible there, and the loud part must stay within the 12 pixels of the
    // greatest loudness.
    const int quiet = measureHeight(30, 50);
    const int loud = measureHeight(130, 50);
    EXPECT_GT(quiet, 2);
    EXPECT_GT(loud, quiet + 2);
    EXPECT_LE(loud, 12);
}
