#pragma once

#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"

/// Shows a melody in a note editor: its notes, and whatever else the tool works on.
class SXEditorMelodyRep : public SXMelodyDisplayRep {
    ZK_OBJECT(SXEditorMelodyRep, SXMelodyDisplayRep)
public:
    SXEditorMelodyRep() : SXMelodyDisplayRep(SXEditorMelodyRepType) {}

    ZKList* getItemsForRepType(ZTRepresentationType type) override;
    ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType type) override;
    void didAddRepresentations() override;
    /// Ends, handles and transitions depend on the notes beside.
    bool updatesNeighbourRepresentations() override { return true; }
};
