#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"

/// A bar that lies as far above or below the note as its formants are shifted.
class SXEditorNoteFormantRep : public SXEditorItemRep {
    ZK_OBJECT(SXEditorNoteFormantRep, SXEditorItemRep)
public:
    SXEditorNoteFormantRep() : SXEditorItemRep(SXEditorNoteFormantRepType) {}

    /// The note's pitch, shifted as its formants are.
    static float getFormantPitch(SXMelodyNote* note);

protected:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;
};
