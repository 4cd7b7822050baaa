/*
 * Draws notes, lanes and grid lines with images and colours that loadAppearanceColors() takes from
 * the current skin, at creation and again when the appearance changes. For notes, a caller first
 * picks a tube style by scale and then calls drawTubeLayer() with the passes 0 to 3 in order. The
 * chosen style stays until the next choice.
 */
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"

#include "Common/UserInterface/Appearances/SXNoteShape.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"
#include "ZKUserInterface/Appearances/ZKControlPicture.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Views/ZKView.h"

ZK_DESCRIBE(OVAppearance);

void OVAppearance::select() {
    registerAppearanceStyle("OVAppearance"_zk, "Orvo"_zk);
    selectAppearanceStyle("Orvo"_zk);
}

OVAppearance* OVAppearance::getSharedAppearance() {
    if (auto* appearance = ZKCast<OVAppearance>(SXAppearance::getSharedAppearance()))
        return appearance;
    select();
    return ZKCast<OVAppearance>(SXAppearance::getSharedAppearance());
}

// -- What the skin brings

void OVAppearance::initObject() {
    Inherited::initObject();
    loadAppearanceColors();
}

void OVAppearance::loadAppearanceColors() {
    _glow = {ZKImage::imageNamed("tube_12_lightness"_zk), {15, 14, 52, 10}};
    // Shares the band of the glow, which therefore has to be set first.
    _outline = {ZKImage::imageNamed("tube_12_outline"_zk), _glow.band};
    _tubeStyles = {{
        {0.1F,
         {ZKImage::imageNamed("tube_6_bottom"_zk), {8, 3, 104, 24}},
         {ZKImage::imageNamed("tube_6_top"_zk), {8, 3, 104, 24}}},
        {0.05F,
         {ZKImage::imageNamed("tube_12_bottom"_zk), {4, 2, 52, 10}},
         {ZKImage::imageNamed("tube_12_top"_zk), {4, 2, 52, 10}}},
        {0, {}, {ZKImage::imageNamed("tube_24"_zk), {2, 1, 23, 5}}},
    }};

    // Under an appearance that is no ZKBitmapAppearance all five colours become null, so none of
    // the former skin's remain.
    auto* skin = ZKCast<ZKBitmapAppearance>(ZKAppearance::getCurrentAppearance());
    const auto getColor = [&](ZKString* name) { return skin ? skin->getNamedColor(name) : nullptr; };
    _editorGridColor = getColor("editorGidColor"_zk);
    _lineColor = getColor("lineColor"_zk);
    _cycleRangeColor = getColor("cycleRangeColor"_zk);
    _waveFillColor = getColor("waveFillColor"_zk);
    _waveBorderColor = getColor("waveBorderColor"_zk);
}

void OVAppearance::startObservingPreferences() {
    Inherited::startObservingPreferences();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAppearanceChangedNotification"_zk);
}

void OVAppearance::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual("ZKAppearanceChangedNotification"_zk)) {
        // Loaded before the change is told, so that whoever redraws in answer finds the new
        // colours.
        loadAppearanceColors();
        tellOfChange();
    } else {
        Inherited::handleNotification(notification);
    }
}

// -- Behind the notes

void OVAppearance::drawLaneBackground(float width, float height, Shade shade, bool, LaneMode) {
    if (shade != DarkShade)
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(ZKColor::colorWithRGBA(0, 0, 0, 0.2F));
    context->fillRect({0, 0, width, height});
}

void OVAppearance::drawTintedRulerBackground(float, float height, bool isSubdued, Shade, bool) {
    if (!isSubdued)
        drawThinLine(0, 0, 0, height, _lineColor);
}

void OVAppearance::drawGridLine(float x1, float y1, float x2, float y2, LaneMode) {
    drawThinLine(x1, y1, x2, y2, _editorGridColor);
}

void OVAppearance::drawEtchedLine(float x1, float y1, float x2, float y2) {
    drawThinLine(x1, y1, x2, y2, _editorGridColor);
}

// -- Notes

void OVAppearance::selectTubeStyleForScale(float pixelsPerCent) {
    _currentTubeStyle = 0;
    // The limits fall from style to style. At 0.07 pixels per cent the first, 0.1, is passed over
    // and the second, 0.05, is kept; exactly 0.05 goes on to the third. The test of the size comes
    // first and stops at the last style, even for a scale of 0.
    while (_currentTubeStyle + 1 < _tubeStyles.size() && pixelsPerCent <= _tubeStyles[_currentTubeStyle].smallestScale)
        ++_currentTubeStyle;
}

void OVAppearance::drawTubeLayer(Envelope envelope, NoteState state, bool isMuted, int32_t pass, ZKRect tubeRect,
                                 ZKRect envelopeRect) {
    ZKGraphicsContext* gc = ZKGraphicsContext::getCurrentContext();
    ZKAssert(gc);
    // Glow, bottom, loudness and top are stacked by pass number, so changing the numbers changes
    // what covers what.
    const TubeStyle& style = _tubeStyles[_currentTubeStyle];
    switch (pass) {
    case 0:
        if (state == SelectedNote)
            drawLayer(_glow, tubeRect);
        break;
    case 1: drawLayer(style.bottom, tubeRect); break;
    case 2: drawEnvelope(envelope, !isMuted, envelopeRect); break;
    case 3:
        drawLayer(style.top, tubeRect);
        if (state == SelectedNote)
            drawLayer(_outline, tubeRect); // a loud note covers what lies around its band
        break;
    }
}

void OVAppearance::drawLayer(const Layer& layer, ZKRect tubeRect) {
    ZKImageStretching{ZKViewWidthSizable | ZKViewHeightSizable}.draw(layer.image, layer.band, tubeRect);
}

void OVAppearance::drawEnvelope(Envelope envelope, bool isFilled, ZKRect rect) {
    if (envelope.empty())
        return;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    // The shape starts at 0, 0, so the context is moved to the rectangle. The clip is asked for
    // after that, to be in the shape's coordinates. No state is saved, so the move back has to
    // happen even when nothing of the shape is visible.
    context->translate(rect.x, rect.y);
    SXNoteShape shape({rect.width, rect.height}, envelope);
    if (shape.limitToRect(context->getClipRect())) {
        if (isFilled) {
            context->setColor(_waveFillColor);
            shape.fill(context);
        }
        context->setColor(_waveBorderColor);
        shape.stroke(context);
    }
    context->translate(-rect.x, -rect.y);
}

ZKRect OVAppearance::getTubeDrawingBounds(ZKRect tubeRect, ZKRect envelopeRect) {
    // The glow lies outside the band by as much as its image has around it, 15 on the left, which
    // the default margin just covers. An image with more around its band needs a larger margin.
    return ZKUnionRect(ZKGrowRect(tubeRect, getTubeMargin()), envelopeRect);
}
