#pragma once

#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"

/// Shows a melody as a score, below an editor.
class SXScoreMelodyRep : public SXMelodyDisplayRep {
    ZK_OBJECT(SXScoreMelodyRep, SXMelodyDisplayRep)
public:
    SXScoreMelodyRep() : SXMelodyDisplayRep(SXScoreMelodyRepType) {}

    /// A group of notes is written as one, where the editor groups notes.
    ZKList* getItemsForRepType(ZTRepresentationType type) override;
    ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType type) override;
};
