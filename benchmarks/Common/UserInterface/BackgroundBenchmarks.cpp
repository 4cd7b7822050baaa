/*
 * Times how the editor view draws its empty background, against drawing each lane piece and grid
 * line by itself. Both sides draw into the same picture, which holds the focus from before the
 * first round until after the last, and the peer takes its beat and lane sizes from the view.
 */
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "benchmarks/Support/Comparison.h"

namespace {

constexpr ZKRect area{0, 0, 800, 440};

/// An empty phrase at 120 quarter notes a minute.
class EmptyEditor : public SXEditorView {
public:
    // Gives the view a phrase of its own, so it needs no document to draw.
    SXArrangement* getArrangement() override { return _phrase; }

private:
    const ZKRef<SXArrangement> _phrase = ZKNew<SXArrangement>();
};

} // namespace

ZK_COMPARE("lanes and beats behind notes, beside drawing each of them", 0.1) {
    const ZKPoolScope outerPool;
    const ZKRef<EmptyEditor> view = ZKNew<EmptyEditor>();
    const ZKRef<ZKImage> picture = ZKNew<ZKImage>();
    picture->initOpaqueWithSize(area.width, area.height);
    // Makes the picture the target of all drawing until unlockFocus, so it comes before the view
    // prepares itself.
    picture->lockFocus();
    view->prepareForDrawing();
    compare(
        [&] {
            const ZKPoolScope pool;
            view->drawBackground(area);
        },
        [&] {
            const ZKPoolScope pool;
            SXAppearance* appearance = SXAppearance::getSharedAppearance();
            ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
            // At 120 quarter notes a minute a beat lasts half a second.
            const float beatWidth = view->getPixelsPerSecond() / 2;
            const float laneHeight = 100 * view->getPixelsPerCent();
            for (float x = 0; x < area.width; x += beatWidth)
                for (float y = 0; y < area.height; y += laneHeight) {
                    context->translate(x, y);
                    appearance->drawLaneBackground(beatWidth, laneHeight, SXAppearance::DarkShade, true,
                                                   SXAppearance::PlainLanes);
                    appearance->drawGridLine(0, 0, beatWidth, 0, SXAppearance::PlainLanes);
                    // Undoes the shift, since x and y count from the origin and not from the last
                    // cell.
                    context->translate(-x, -y);
                }
        });
    picture->unlockFocus();
}
