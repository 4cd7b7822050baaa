#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorTransitionRep.h"

/// The base of transitions that last some time around the border between the notes, and run as all of them do.
class SXEditorFadeRep : public SXEditorTransitionRep {
    ZK_OBJECT(SXEditorFadeRep, SXEditorTransitionRep)
public:
    using SXEditorTransitionRep::SXEditorTransitionRep;

protected:
    /// To each side of the border, in seconds of the sound. It reaches to the middle of a note at most.
    virtual double getLength(SXMelodyNote* note) { return 0; }

private:
    Span getSpan(SXMelodyNote* note, SXMelodyNote* next) override;
    std::vector<ZKPoint> getCurve(float width, float height) override;
};
