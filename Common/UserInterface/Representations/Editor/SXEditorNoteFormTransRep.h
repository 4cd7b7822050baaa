/*
 * Fills in the hooks of a fade with the formant values of notes, and keeps no state of its own.
 */
#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorFadeRep.h"

/// The way from a note's formants to the next one's.
class SXEditorNoteFormTransRep : public SXEditorFadeRep {
    ZK_OBJECT(SXEditorNoteFormTransRep, SXEditorFadeRep)
public:
    SXEditorNoteFormTransRep() : SXEditorFadeRep(SXEditorNoteFormTransRepType) {}

protected:
    double getLength(SXMelodyNote* note) override;
    float getLevel(SXMelodyNote* note) override;
    bool hasTransition(SXMelodyNote* note) override;
    // Asks more than hasTransition, as the next note counts too.
    bool showsCurve(SXMelodyNote* note, SXMelodyNote* next) override;
};
