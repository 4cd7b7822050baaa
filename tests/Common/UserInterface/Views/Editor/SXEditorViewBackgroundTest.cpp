/*
 * Checks the editor's background by the colours of single pixels: lanes of the keys, lines of the
 * time grid, marks of the tempo. The fixture hides the notes and sets a known scale, so that a
 * time and a pitch lead to a pixel. Tests change grid, bars or scale, draw, and then read, as a
 * pixel shows a change only after drawing.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "tests/Common/UserInterface/Views/SampleEditorView.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

struct SXEditorViewBackground : EditorFixture, Test {
    SXEditorViewBackground() : EditorFixture(2) {
        // With no types left to show, no note covers the pixels that are read.
        view->shownTypes.clear();
        view->updateRepresentationTypes();
        // The factors lead to 128 pixels a second and 0.16 a cent: a beat at 120 is 64 pixels
        // wide, an octave 192 high.
        view->zoomBy(128 / view->getPixelsPerSecond(), 0.16F / view->getPixelsPerCent(), 0); // bars, and octaves
        draw();
    }

    /// A place of the phrase, as the window shows it.
    platform::Color getColor(double time, float cents) const {
        const ZKRect visibleRect = view->getVisibleRect();
        // Higher pitches have a smaller y. The place must lie in the visible part, as the window's
        // picture has nothing else.
        const float y = view->getOriginY() - cents * view->getPixelsPerCent();
        return pixel(static_cast<int>(std::lround(view->getXForTime(time) - visibleRect.x)),
                     static_cast<int>(y - visibleRect.y));
    }
    // The sum of the three colour channels, from 0 to 765.
    static int getLightness(platform::Color color) {
        return static_cast<int>((color >> 16 & 0xFF) + (color >> 8 & 0xFF) + (color & 0xFF));
    }
    // Each row holds a start in seconds, the quarters in a bar and the tempo. The click table is
    // rebuilt from the new positions before the view hears of them.
    void setMap(const std::vector<std::array<double, 3>>& startsNumeratorsAndTempos) {
        const ZKRef<ZKList> barPositions = ZKNew<ZKList>();
        for (const auto& [start, numerator, tempo] : startsNumeratorsAndTempos) {
            const ZKRef<SXBarTimeDefinition> barPosition = ZKNew<SXBarTimeDefinition>();
            barPosition->setSignatureTempoAndTime(static_cast<int32_t>(numerator), 4, tempo, start);
            barPositions->addObject(barPosition);
        }
        sample.phrase->getTimeTrack()->_setBarPositions(barPositions);
        sample.phrase->getTimeTrack()->rebuildClickTable();
        view->timeScaleDidChange(true);
    }
    /// Whether what is drawn in small pieces fits together.
    bool looksTheSameInPieces() {
        const auto readPixels = [&] {
            std::vector<platform::Color> pixels;
            for (int y = 0; y < windowHeight; ++y)
                for (int x = 0; x < windowWidth; ++x)
                    pixels.push_back(pixel(x, y));
            return pixels;
        };
        view->discardDrawing();
        draw();
        const std::vector<platform::Color> whole = readPixels();
        // Beats of 64 pixels are no multiple of this, so the seams fall on ever other places
        // within a beat.
        constexpr float pieceSize = 53;
        const ZKRect visibleRect = view->getVisibleRect();
        for (float y = 0; y < windowHeight; y += pieceSize)
            for (float x = 0; x < windowWidth; x += pieceSize) {
                view->setNeedsDisplayInRect({visibleRect.x + x, visibleRect.y + y, pieceSize, pieceSize});
                // Draws each piece by itself. Left until the end, they could be drawn together.
                window->displayIfNeeded();
            }
        return readPixels() == whole;
    }
};

} // namespace

TEST_F(SXEditorViewBackground, HasADarkLaneForEachBlackKey) {
    constexpr float firstCents = 6000;
    constexpr double time = 2.4; // where a beat's shading is over
    std::string keys;
    for (int key = 0; key < 12; ++key) {
        const float cents = firstCents + 100 * static_cast<float>(key);
        // C is the measure for the others and counts as white itself.
        keys += getLightness(getColor(time, cents)) < getLightness(getColor(time, firstCents)) ? 'b' : 'w';
        // A lane is 100 cents high, so 40 to either side is still within it.
        for (const float distance : {-40.0F, 40.0F})
            EXPECT_EQ(getColor(time, cents + distance), getColor(time, cents)) << key;
    }
    EXPECT_EQ(keys, "wbwbwwbwbwbw");
}

TEST_F(SXEditorViewBackground, DividesBeatsByTheGrid) {
    const auto getLines = [&](int32_t mode, int32_t quanta) {
        view->setTimeGrid(mode, quanta);
        draw();
        std::vector<double> times;
        // Steps of 8 pixels. A line is a place darker by more than 30 than the one about 3 pixels
        // to its right.
        for (double time = 0; time < 4; time += 0.0625)
            if (getLightness(getColor(time, 6000)) < getLightness(getColor(time + 0.02, 6000)) - 30)
                times.push_back(time);
        return times;
    };
    // A quarter is 3072 quanta and lasts 0.5 s here, so 4608 make 0.75 s, and 768 give 32 lines in
    // 4 s. With -1, only the bars remain, every 2 s.
    EXPECT_THAT(getLines(SXEditorView::BarsAndBeats, 3072), ElementsAre(0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5));
    EXPECT_THAT(getLines(SXEditorView::BarsAndBeats, -1), ElementsAre(0, 2));
    EXPECT_THAT(getLines(SXEditorView::BarsAndBeats, 6144), ElementsAre(0, 1, 2, 3)) << "half notes";
    EXPECT_THAT(getLines(SXEditorView::BarsAndBeats, 4608), ElementsAre(0, 0.75, 1.5, 2.25, 3, 3.75)) << "dotted ones";
    EXPECT_EQ(getLines(SXEditorView::BarsAndBeats, 768).size(), 32u);
    EXPECT_THAT(getLines(SXEditorView::Seconds, 768), IsEmpty());
}

TEST_F(SXEditorViewBackground, MarksBarsWithATempoOfTheirOwnWhileTheTempoIsEdited) {
    view->setTimeGrid(SXEditorView::BarsAndBeats, 3072);
    setMap({{0, 4, 120}, {4, 4, 60}});
    draw();
    const platform::Color plain = getColor(4, 6000);
    // Ends with false, to see the mark vanish again.
    for (const bool editsTempo : {true, false}) {
        view->setEditsTimeTrack(editsTempo);
        draw();
        EXPECT_EQ(getColor(4, 6000) != plain, editsTempo);
    }
}

TEST_F(SXEditorViewBackground, FitsTogetherWhereverItIsDrawn) {
    // The bars meet without a gap: three quarters at 40 last 4.5 s, from 4 to 8.5.
    setMap({{0, 4, 120}, {4, 3, 40}, {8.5, 5, 200}});
    for (const float zoom : {1.0F, 3.0F, 0.01F})
        for (const int32_t mode : {SXEditorView::BarsAndBeats, SXEditorView::Seconds, SXEditorView::SMPTE}) {
            // Zooms from the scale reached so far, so each factor is applied three times, once for
            // each mode.
            view->zoomBy(zoom, zoom, 0);
            view->setTimeGrid(mode, 1536);
            EXPECT_TRUE(looksTheSameInPieces()) << zoom << " " << mode;
            keepPicture("SXEditorViewBackground-" + std::to_string(static_cast<int>(view->getPixelsPerSecond())) + "-" +
                        std::to_string(mode));
        }
}

TEST_F(SXEditorViewBackground, OutlivesDamagedMapsAndScales) {
    ZTToneScale* toneScale = sample.phrase->getToneScale();
    for (const float cents : {1e30F, -1e30F, 5000.0F}) {
        toneScale->_setTuningOffset(cents);
        toneScale->_setKeyNoteCentAtIndex(cents, 3);
        view->toneScaleDidChange();
        draw();
    }
    // Leaves the maps below to be tested with a usable tuning.
    toneScale->_setTuningOffset(0);
    for (const double start : {1e12, -1e12, 1e300}) {
        setMap({{start, 1, SXHighestTempo}});
        draw();
        view->updateFrameToContent();
        draw();
    }
    // Up to 2^24, a float can tell each whole pixel from the next.
    EXPECT_LE(view->getBounds().width, 1 << 24);
}
