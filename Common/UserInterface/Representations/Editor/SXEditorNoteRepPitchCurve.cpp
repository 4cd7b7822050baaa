/*
 * Builds the pitch curve from the wave segment's tables, measures it and draws it over the note.
 * The paths are kept until the shape or the curve changes, and their area is asked for both when
 * the extended bounds are worked out and when the curve is drawn. They start at the note's left
 * edge and at pitch 0, so a move of the note needs only another translation.
 */
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Appearances/SXNoteShape.h"
#include "Common/UserInterface/Representations/Editor/SXEditorNoteRep.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>

bool SXEditorNoteRep::showsPitchCurve() {
    constexpr float leastPixelsPerSecond = 30; // below that the line would fill the note
    if (SXAppearance::getSharedAppearance()->isFlat() && getEditorView() &&
        getEditorView()->getPixelsPerSecond() < leastPixelsPerSecond)
        return false;
    // The other methods of the curve use the note and its wave segment without a test, so
    // getExtendedBounds and paintItem ask here first.
    SXMelodyNote* note = getNote();
    return note && note->getWaveSegment() && !note->isNonTonal() && !note->isMuted() && note->hasTonalMeaning() &&
           getParentRep() && getParentRep()->isSelected() && getEditorView() && getEditorView()->showsPitchCurves();
}

// The curve may reach elsewhere than before.
void SXEditorNoteRep::curveDidChange() {
    _pitchCurvePathIsValid = false;
    if (showsPitchCurve())
        invalidate(Appearance | Geometry, OnlyThis);
}

void SXEditorNoteRep::updatePitchCurve() {
    if (_pitchCurvePathIsValid)
        return;
    constexpr float leastEnergy = 0.000001F;
    constexpr int32_t mostPoints = 100'000; // in a damaged song a note may last for hours
    SXWaveSegment* waveSegment = getNote()->getWaveSegment();
    const SXElements<float> pitches = waveSegment->lockPitchTable();
    const SXWaveSegment::SourceTable energies = waveSegment->lockSourcePeriodChecks();
    const double start = waveSegment->getPlayTimeForSourceFrame(getNote()->getStartInSourceWave());
    const double secondsPerColumn = 1.0 / getEditorView()->getPixelsPerSecond();
    const float pixelsPerCent = getEditorView()->getPixelsPerCent();
    // Without energies there are no columns. The curve is then empty but still valid, so it isn't
    // tried again at each painting.
    const int32_t columnCount = energies ? ZKTruncate(_bounds.width) : 0;
    // Up to 99,999 columns each one is read. With 250,000 the step is 1 + 2 = 3, which leaves
    // 83,334 points at most.
    const int64_t step = 1 + columnCount / mostPoints;

    _pitchCurvePaths.clear();
    float top = 0;
    float bottom = 0;
    bool isInterrupted = true;
    for (int64_t column = 0; column < columnCount; column += step) {
        const int32_t frame = waveSegment->getFrameIndexForPlayTime(start + column * secondsPerColumn);
        // Too quiet to have a pitch worth showing, so the line breaks here.
        if (energies[frame] < leastEnergy) {
            isInterrupted = true;
            continue;
        }
        // Higher pitches lie further up, where y is smaller.
        const float y = -pitches[frame] * pixelsPerCent;
        // Asked before a path is added. The first audible point sets both limits, or else pitch 0
        // would always be part of the range.
        const bool isFirst = _pitchCurvePaths.empty();
        top = isFirst ? y : std::min(top, y);
        bottom = isFirst ? y : std::max(bottom, y);
        // Each audible stretch gets a path of its own: if only columns 10 to 12 are silent, there
        // are two.
        if (std::exchange(isInterrupted, false))
            _pitchCurvePaths.push_back(ZKNew<ZKDrawPath>());
        _pitchCurvePaths.back()->lineTo(static_cast<float>(column), y);
    }
    const auto topPixel = ZKWholePixels(top);
    _curveRect = {0, topPixel, _bounds.width, ZKWholePixels(bottom) - topPixel};
    _pitchCurvePathIsValid = true;
}

/// With the note, and with room for the line.
ZKRect SXEditorNoteRep::getPitchCurveArea() {
    constexpr float margin = 3;
    updatePitchCurve();
    ZKRect area = _bounds;
    if (!_pitchCurvePaths.empty()) {
        // The curve is measured from pitch 0, and the view's origin brings it to where the note
        // is.
        const float top = std::min(area.y, _curveRect.y + getEditorView()->getOriginY());
        const float bottom =
            std::max(area.y + area.height, _curveRect.y + _curveRect.height + getEditorView()->getOriginY() + 1);
        area = {area.x, top, area.width, bottom - top};
    }
    return {area.x, area.y - margin, area.width, area.height + 2 * margin};
}

void SXEditorNoteRep::drawPitchCurve(ZKGraphicsContext* context, bool isOnSelectedNote) {
    // This also brings the paths up to date, so it has to come before they are drawn.
    const ZKRect area = getPitchCurveArea();
    const ZKRect visible = getEditorView()->getVisibleRect();
    SXNoteShape shape({_bounds.width, _bounds.height}, _outline);
    // The shape begins at 0, 0, so the visible part is given relative to the note. Leaving here is
    // possible because the graphics state isn't saved yet.
    if (!shape.limitToRect({visible.x - _bounds.x, visible.y - _bounds.y, visible.width, visible.height}))
        return;
    context->saveGraphicsState();
    context->clipToRect({area.x, area.y, area.width - 1, area.height - 1});
    context->translate(_bounds.x, getEditorView()->getOriginY());
    // The context now has pitch 0 at its top, so the note is shifted against it: with its top at
    // 300 and the origin at 500 it begins at -200.
    const ZKRef<ZKDrawPath> note = shape.createPath({0, _bounds.y - getEditorView()->getOriginY()});
    for (ZKDrawPath* path : _pitchCurvePaths)
        SXAppearance::getSharedAppearance()->strokeCurvePath(path, getEditorView()->showsPitchCenters(), note,
                                                             isOnSelectedNote);
    context->translate(-_bounds.x, -getEditorView()->getOriginY());
    context->restoreGraphicsState();
}
