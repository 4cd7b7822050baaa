#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"

/// The base of the upright lines that part notes and segments: a narrow strip, two tones higher than what it parts and
/// two tones lower.
class SXEditorSeparatorRep : public SXEditorItemRep {
    ZK_OBJECT(SXEditorSeparatorRep, SXEditorItemRep)
public:
    using SXEditorItemRep::SXEditorItemRep;

protected:
    static constexpr float stripWidth = 7;

    /// The pitches are those of the notes on both sides.
    void placeStrip(float x, float pitch, float otherPitch);
    /// Whether the tool moves separators.
    bool isSeparationToolActive() const;
};
