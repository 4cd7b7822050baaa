/*
 * Draws a column of twelve buttons and turns a click into a call to the controller; _kind decides
 * both what the buttons show and which method is called. A row is a place counted from the bottom,
 * an index is the note or step shown there, and getRowOfIndex leads from index to row. The two can
 * differ only in the TuningRoot column. The view asks the controller for the tone scale each time,
 * so a redraw is enough to show a change.
 */
#include "Common/Application/ToneScales/ZTToneScaleKeyView.h"

#include "Common/Application/ToneScales/ZTToneScaleController.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKShapes.h"

#include <algorithm>

ZK_DESCRIBE(ZTToneScaleKeyView);

namespace {

constexpr int32_t rowCount = 12;
constexpr float gap = 6;

constexpr const char* stepLabels[rowCount] = {"Do", "", "Re", "", "Mi", "Fa", "", "So", "", "La", "", "Si"};

/// Seven of twelve are in most scales: they are told apart quietly, so that the key stands out.
void drawStep(ZKAppearance* appearance, ZKGraphicsContext* context, ZKRect button, bool isInScale) {
    constexpr float corner = 2;
    context->setColor(appearance->getColorForKey(isInScale ? "deep"_zk : "line"_zk));
    if (isInScale)
        ZKFillRoundedRect(context, button, corner);
    else
        ZKStrokeRoundedRect(context, button, corner);
}

} // namespace

void ZTToneScaleKeyView::setController(ZTToneScaleController* controller, int32_t kind) {
    _controller = controller;
    _kind = kind;
    setNeedsDisplay();
}

void ZTToneScaleKeyView::setEditable(bool isEditable) {
    _isEditable = isEditable;
    setNeedsDisplay();
}

// Needs a controller: drawRect and mouseDown return without one before they get here.
ZTToneScale* ZTToneScaleKeyView::getToneScale() const { return _controller->getToneScale(); }

// -- Rows

ZKRect ZTToneScaleKeyView::getButtonRect(int32_t row) const {
    // y grows downwards, so at a height of 312 row 0 starts at 286 and row 11 at 0. Each button is
    // 26 - 6 = 20 high, with the gap below it.
    const ZKRect bounds = getBounds();
    const float rowHeight = bounds.height / rowCount;
    return {0, bounds.height - static_cast<float>(row + 1) * rowHeight, bounds.width, rowHeight - gap};
}

// The steps stand beside the notes that they are tuned from.
int32_t ZTToneScaleKeyView::getRowOfIndex(int32_t index) const {
    // With the root at 2, step 0 is on row 2 and step 11 on (11 + 2) % 12 = 1.
    return _kind == TuningRoot ? (index + getToneScale()->getScaleBaseNote()) % rowCount : index;
}

bool ZTToneScaleKeyView::isOn(int32_t index) const {
    switch (_kind) {
    case Key: return index == getToneScale()->getKeyBaseNote();
    case ReferenceNote: return index == _controller->getReferenceNote();
    // ScaleSteps and TuningRoot both show which steps are used. The remainder keeps the index in
    // range where an octave has fewer than twelve notes.
    default: return getToneScale()->isScaleNoteUsedAtIndex(index % getToneScale()->getNotesPerOctave());
    }
}

ZKString* ZTToneScaleKeyView::getLabel(int32_t index) const {
    if (_kind == ScaleSteps || _kind == TuningRoot)
        return ZKString::createStaticWithConstCString(stepLabels[index]);
    ZKString* name = getToneScale()->getNoteName(index, false);
    // Only the tonic's button gets the suffix, so A reads Am in a minor scale.
    if (_kind == Key && isOn(index) && getToneScale()->isMinorPattern())
        return ZKString::createWithFormat("%@m", name ? name : ""_zk);
    return name;
}

void ZTToneScaleKeyView::drawRect(ZKRect rect) {
    if (!_controller)
        return;
    constexpr int32_t borderStyle = 4;
    ZKAppearance* appearance = getAppearance();
    const bool hasQuietSteps = (_kind == ScaleSteps || _kind == TuningRoot) && appearance->isFlat();
    ZKGraphicsContext* context = getGraphicsContext();
    // Runs by index, to which label and state belong; the row decides just the place.
    for (int32_t index = 0; index < rowCount; ++index) {
        const ZKRect button = getButtonRect(getRowOfIndex(index));
        if (hasQuietSteps)
            drawStep(appearance, context, button, isOn(index));
        else
            appearance->drawControl(context, ZKAppearance::PushButton, button, borderStyle, isOn(index), _isEditable, 0,
                                    false);
        if (ZKString* label = getLabel(index))
            appearance->drawTitle(context, hasQuietSteps ? ZKAppearance::Generic : ZKAppearance::PushButton, button,
                                  label, appearance->getSystemFont(), ZKGraphicsContext::AlignCenter, _isEditable,
                                  false, 0);
    }
}

// -- Clicks

void ZTToneScaleKeyView::mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {
    if (!_controller || !_isEditable)
        return;
    // At a height of 312, y 300 gives 12 * 300 / 312 = 11.5, truncated to 11, hence row 0. A point
    // on the lower edge gives 12 and so -1, which the clamp brings back to 0.
    const int32_t rowFromTop = ZKTruncate(rowCount * point.y / getBounds().height);
    const int32_t row = std::clamp(rowCount - 1 - rowFromTop, 0, rowCount - 1);
    switch (_kind) {
    case Key: return _controller->takeKeyFromKeyView(row, flags & ZKEvent::ShiftKey);
    case ScaleSteps: return _controller->toggleScaleStep(row);
    // The clicked row itself becomes the root, not the step that was shown there.
    case TuningRoot: return _controller->takeTuningRoot(row);
    case ReferenceNote: return _controller->takeReferenceNote(row);
    default: return;
    }
}
