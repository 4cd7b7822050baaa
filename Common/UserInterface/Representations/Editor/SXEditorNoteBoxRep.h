#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"
#include "Common/UserInterface/Representations/Editor/SXNoteOutline.h"

/// The base of the boxes that show where a note could be, with its loudness in them.
class SXEditorNoteBoxRep : public SXEditorItemRep {
    ZK_OBJECT(SXEditorNoteBoxRep, SXEditorItemRep)
public:
    using SXEditorItemRep::SXEditorItemRep;

    void noteDidChange() override { invalidate(Everything, OnlyThis); }

protected:
    void placeBox(ZKRect box);
    /// After a change of shape: the loudness is worked out anew.
    void setEnergyScale(float pixelsPerEnergy);
    /// How much wider the box is than the note. A note or a box without length keeps its width.
    static double getStretch(double boxWidth, double noteWidth);
    /// Begins at a time in the sound.
    void followNote(double startInSourceWave, double stretch, bool showsMuted);
    /// From 0, 0 on: the loudness alone, or in a box that is shaded like a tube. A note without a pitch has neither.
    void drawOutline(ZKGraphicsContext* context, bool drawsBox);
    void paintBox(ZKGraphicsContext* context);

    SXNoteOutline _outline;
    float _energyScale = 0; ///< in pixels
};
