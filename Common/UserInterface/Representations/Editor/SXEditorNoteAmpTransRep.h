#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorFadeRep.h"

/// The way from a note's loudness to the next one's.
class SXEditorNoteAmpTransRep : public SXEditorFadeRep {
    ZK_OBJECT(SXEditorNoteAmpTransRep, SXEditorFadeRep)
public:
    SXEditorNoteAmpTransRep() : SXEditorFadeRep(SXEditorNoteAmpTransRepType) {}

protected:
    double getLength(SXMelodyNote* note) override;
    bool hasTransition(SXMelodyNote* note) override;
};
