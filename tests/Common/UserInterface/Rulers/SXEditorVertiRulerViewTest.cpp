#include "Common/UserInterface/Rulers/SXEditorVertiRulerView.h"

#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/SXEditorView.h"
#include "tests/Common/UserInterface/Rulers/SampleRulers.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A note editor whose pitches may snap to the scale.
class Editor : public SXEditorView {
public:
    ZTToneScale* getToneScale() override { return toneScale; }
    bool shouldAdaptPastedNotesToScale() override { return showsScale; }
    void setPitchScale(int32_t octaveHeight, float originY) {
        _octaveHeight = octaveHeight;
        _pixelsPerCent = static_cast<float>(octaveHeight) / 1200;
        _originY = originY;
        _backgroundTileOffset = std::trunc(_pixelsPerCent * _gridCentOffset + 0.5F);
    }

    ZKRef<ZTToneScale> toneScale = ZTToneScale::getDefaultToneScale()->copy();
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
