#include "Common/UserInterface/Rulers/SXRulerCornerView.h"

#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

ZK_DESCRIBE(SXRulerCornerView);

void SXRulerCornerView::drawRect(ZKRect) {
    const ZKRect bounds = getBounds();
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->saveGraphicsState();
    const ZKScopeExit end([&] { context->restoreGraphicsState(); });
    context->clipToRect(bounds);
    context->translate(-1, 0); // the background begins with the mark of a beat, of which there is none here
    appearance->drawRulerBackground(bounds.width + 1, bounds.height, true, SXAppearance::MediumShade);
    appearance->drawRulerEdge(0, bounds.height - 1, bounds.width + 1, bounds.height - 1);
}
