#pragma once

#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"

/// Shows the notes of a phrase in the instrument's editor, but no silences and noises. While the view selects whole
/// groups of notes, each of them is shown as one note.
class OVEditorMelodyRep : public SXMelodyDisplayRep {
    ZK_OBJECT(OVEditorMelodyRep, SXMelodyDisplayRep)
public:
    OVEditorMelodyRep() : SXMelodyDisplayRep(OVEditorMelodyRepType) {}

    ZKList* getItemsForRepType(ZTRepresentationType type) override;
    ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType type) override;
    bool updatesNeighbourRepresentations() override { return true; }
    /// All notes of a group that is selected.
    ZKList* getSelectedItems() override;
};
