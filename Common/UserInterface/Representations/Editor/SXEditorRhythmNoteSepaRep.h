#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorNoteSeparatorRep.h"

/// Where a rhythm note begins. It stands at the view's pitch 0, whatever the pitch of the notes.
class SXEditorRhythmNoteSepaRep : public SXEditorNoteSeparatorRep {
    ZK_OBJECT(SXEditorRhythmNoteSepaRep, SXEditorNoteSeparatorRep)
public:
    SXEditorRhythmNoteSepaRep() : SXEditorNoteSeparatorRep(SXEditorRhythmNoteSeparatorRepType) {}

protected:
    void placeItem() override;
    ZKColor* getColor() override;
};
