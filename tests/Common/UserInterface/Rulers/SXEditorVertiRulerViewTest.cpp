#include "Common/UserInterface/Rulers/SXEditorVertiRulerView.h"

#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "tests/Common/UserInterface/Rulers/SampleRulers.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace testing;

namespace {

/// A note editor whose pitches may snap to the scale.
class Editor : public SXEditorView {
public:
    bool shouldAdaptPastedNotesToScale() override { return showsScale; }
    void setPitchScale(int32_t octaveHeight, float originY) {
        _octaveHeight = octaveHeight;
        _pixelsPerCent = static_cast<float>(octaveHeight) / 1200;
        _originY = originY;
    }

    bool showsScale = false;
};

class SXEditorVertiRulerViewTest : public Test, protected SampleRuler<Editor> {
protected:
    SXEditorVertiRulerViewTest() : SampleRuler({200, 500}) { scrollView->setVerticalRulerView(ruler); }

    ZKRef<SXEditorVertiRulerView> ruler = ZKNew<SXEditorVertiRulerView>();
};

} // namespace

TEST_F(SXEditorVertiRulerViewTest, LooksTheSameWhateverPartIsDrawn) {
    for (const bool showsScale : {false, true}) {
        view->showsScale = showsScale;
        for (const int32_t octaveHeight : {36, 84, 120, 240, 1800}) {
            view->setPitchScale(octaveHeight, 1000);
            scrollView->getClipView()->scrollToPoint({0, 400});
            EXPECT_TRUE(looksTheSameInPieces(ruler)) << octaveHeight;
            keepPicture(getPicture(),
                        std::string(showsScale ? "scale" : "keyboard") + "-ruler-" + std::to_string(octaveHeight));
        }
    }
}

TEST_F(SXEditorVertiRulerViewTest, ChoosesTheKey) {
    view->setPitchScale(240, 1000);
    scrollView->getClipView()->scrollToPoint({0, 400});
    ruler->discardTiles();
    window->displayIfNeeded();
    const auto click = [&](float cents) {
        const ZKPoint point = ruler->convertPointToScreen({10, 1000 - cents * view->getPixelsPerCent()});
        desktop.click({static_cast<int>(point.x), static_cast<int>(point.y)});
        return view->getEditorToneScale()->getKeyBaseNote();
    };
    EXPECT_EQ(click(1400), 0) << "a keyboard only shows the notes";
    view->showsScale = true;
    EXPECT_EQ(click(1400), 2);
    EXPECT_EQ(click(1940), 7);
    EXPECT_EQ(click(1960), 8);
    EXPECT_EQ(click(1160), 0);
    desktop.holdModifiers(platform::ShiftModifier);
    EXPECT_EQ(click(900), 9);
    desktop.holdModifiers(0);
    EXPECT_TRUE(view->getEditorToneScale()->isMinorPattern());
}

TEST_F(SXEditorVertiRulerViewTest, ChoosesTheKeyThatIsSeenAlsoInATuningOfOnesOwn) {
    view->showsScale = true;
    view->setPitchScale(240, 1000);
    ZTToneScale* toneScale = view->getEditorToneScale();
    for (int32_t step = 0; step < 12; ++step) // the overtones 12 to 24
        toneScale->_setKeyNoteCentAtIndex(1200 * std::log2(1 + static_cast<float>(step) / 12), step);
    toneScale->_setTuningOffset(30);
    scrollView->getClipView()->scrollToPoint({0, 400});
    ruler->discardTiles();
    window->displayIfNeeded();
    const SXEditorView::LaneBorders rows = view->getLaneBorders();
    const float octaveTop = view->getOriginY() + view->getBackgroundTileOffset() - 480;
    for (int32_t step = 11; step >= 0; --step) {
        const auto row = static_cast<size_t>(step);
        for (const float y : {rows[row + 1] + 2, rows[row] - 2}) {
            const ZKPoint point = ruler->convertPointToScreen({10, octaveTop + y});
            desktop.click({static_cast<int>(point.x), static_cast<int>(point.y)});
            EXPECT_EQ(toneScale->getKeyBaseNote(), step) << y;
        }
    }
}
