/*
 * Gives a transition its stretch of time around the border and the shape of its curve. Subclasses
 * supply the length, and the shape is the shared fade table scaled to the size asked for.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorFadeRep.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Signal/SXSupportingTables.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(SXEditorFadeRep);

SXEditorTransitionRep::Span SXEditorFadeRep::getSpan(SXMelodyNote* note, SXMelodyNote* next) {
    const double border = note->getEndInSourceWave();
    const double length = getLength(note);
    // A length of 0.3 s between notes of 0.4 s and 1 s reaches 0.2 s back and 0.3 s forward.
    return {border - std::min(length, note->getDurationInSourceWave() / 2),
            border + std::min(length, next->getDurationInSourceWave() / 2)};
}

std::vector<ZKPoint> SXEditorFadeRep::getCurve(float width, float height) {
    std::vector<ZKPoint> curve{{0, 0}};
    // Too narrow a curve becomes an upright step.
    if (width < leastWidthOfCurve) {
        curve.push_back({0, height});
        return curve;
    }
    const auto& fade = SXSupportingTables::getSharedSupportingTables()->fadeTable;
    for (float x = 1; x < width; ++x)
        curve.push_back({x, fade[static_cast<size_t>(x * static_cast<float>(fade.size()) / width)] * height});
    return curve;
}
