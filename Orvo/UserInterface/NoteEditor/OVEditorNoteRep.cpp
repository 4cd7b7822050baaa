#include "Orvo/UserInterface/NoteEditor/OVEditorNoteRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Orvo/UserInterface/NoteEditor/OVAppearance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKWholePixels.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(OVEditorNoteRep);

namespace {

constexpr float smallestScaleOfOutlines = 0.05F; // in pixels per cent: smaller notes are plain bars

double getPlayTime(SXMelodyNote* note, double sourceTime) {
    return note->getWaveSegment()->getPlayTimeForSourceFrame(sourceTime);
}

} // namespace

/// The notes that it stands for.
struct OVEditorNoteRep::Span {
    SXMelodyNote* first;
    SXMelodyNote* last;
    float peakEnergy;

    double getStart() const { return getPlayTime(first, first->getStartInSourceWave()); }
    double getEnd() const { return getPlayTime(last, last->getEndInSourceWave()); }
};

bool OVEditorNoteRep::showsGroups(ZTRepresentationView* view) {
    auto* noteView = ZKCast<SXZoroView>(view);
    return noteView && noteView->shouldSelectNoteGroups();
}

OVEditorNoteRep::Span OVEditorNoteRep::getSpan() {
    SXMelodyNote* note = getNote();
    if (!note->isInNoteGroup() || !showsGroups(getRepresentationView()))
        return {note, note, note->getScaledMaximumEnergy()};
    Span span{nullptr, nullptr, 0};
    for (SXMelodyNote* member : ZKEach<SXMelodyNote>(note->getNoteGroup())) {
        span.first = span.first ? span.first : member;
        span.last = member;
        span.peakEnergy = std::max(span.peakEnergy, member->getScaledMaximumEnergy());
    }
    return span;
}

void OVEditorNoteRep::placeItem() {
    SXMelodyNote* note = getNote();
    SXEditorView* view = getEditorView();
    OVAppearance* appearance = OVAppearance::getSharedAppearance();
    const float pixelsPerCent = view->getPixelsPerCent();
    const Span span = getSpan();
    const float x = getXAtPlayTime(span.getStart());
    const float width = std::max(getXAtPlayTime(span.getEnd()) - x + 1, 1.0F);

    if (_invalidFlags & Shape) {
        constexpr float partOfNoteHeight = 0.4F;
        _energyScale = partOfNoteHeight * std::max(appearance->getNoteHeightInCents() * pixelsPerCent, 1.0F);
        const float peak = std::pow(std::max(span.peakEnergy, 0.0F), appearance->getEnvelopeScale()) * _energyScale;
        _tubeBounds.height = 2 * ZKWholePixels(peak + 0.5F) + 2;
        _outline.clear();
    }
    _tubeBounds = {x, getYAtPitch(note->getDisplayPitch()) - _tubeBounds.height / 2, width, _tubeBounds.height};

    constexpr float centsPerStep = 100;
    const float height = std::max(ZKWholePixels(centsPerStep * pixelsPerCent + 0.5F), 1.0F);
    const float pitch = note->getAssignedPitch(SXPitchModeWithCorrection, view->getEditorToneScale());
    _bounds = {x, ZKWholePixels(view->getOriginY() - pitch * pixelsPerCent - height / 2 + 0.5F), width, height};
    _hitRect = _bounds;
    _extendedBounds = appearance->getTubeDrawingBounds(_bounds, _tubeBounds);
}

void OVEditorNoteRep::updateOutline() {
    _outline.follow({.note = getNote(),
                     .startTime = getSpan().getStart(),
                     .secondsPerColumn = 1.0 / getEditorView()->getPixelsPerSecond(),
                     .pixelsPerEnergy = _energyScale,
                     .exponent = OVAppearance::getSharedAppearance()->getEnvelopeScale()},
                    _tubeBounds.width);
}

void OVEditorNoteRep::paintItem(ZKGraphicsContext*) {
    SXEditorView* view = getEditorView();
    const bool hasOutline = view->getPixelsPerCent() >= smallestScaleOfOutlines;
    if (hasOutline)
        updateOutline();
    OVAppearance::getSharedAppearance()->drawTubeLayer(
        hasOutline ? _outline : SXAppearance::Envelope(),
        isSelected() ? SXAppearance::SelectedNote : SXAppearance::PlainNote, getNote()->isMuted(),
        view->getDrawingPass(), _bounds, _tubeBounds);
}
