#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorTransitionRep.h"

/// The way from a note's pitch to the next one's, as the voice takes it.
class SXEditorNotePitchTransRep : public SXEditorTransitionRep {
    ZK_OBJECT(SXEditorNotePitchTransRep, SXEditorTransitionRep)
public:
    SXEditorNotePitchTransRep() : SXEditorTransitionRep(SXEditorNotePitchTransRepType) {}

    void curveDidChange() override { invalidate(Appearance, OnlyThis); }

protected:
    Span getSpan(SXMelodyNote* note, SXMelodyNote* next) override;
    bool hasTransition(SXMelodyNote* note) override;
    bool showsCurve(SXMelodyNote* note, SXMelodyNote* next) override { return true; }
    std::vector<ZKPoint> getCurve(float width, float height) override;

private:
    /// For each frame of the sound between the two pitches, the part of the way that is behind it.
    std::vector<float> getWay();
};
