#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorNoteRep.h"

/// Shows a rhythm note as one blob over all of its notes.
class SXEditorRhythmNoteRep : public SXEditorNoteRep {
    ZK_OBJECT(SXEditorRhythmNoteRep, SXEditorNoteRep)
public:
    SXEditorRhythmNoteRep() : SXEditorNoteRep(SXEditorRhythmNoteRepType) {}

protected:
    Body getBody() override;
};
