#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"

/// For the analysis of a sound: its signature and tempo, where it is played.
class SXInspectorDefTimeTrack : public SXNoteInspector {
    ZK_OBJECT(SXInspectorDefTimeTrack, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return DefinitionTimeKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

private:
    ZKRef<ZKTextField> _numeratorField;
    ZKRef<ZKTextField> _denominatorField;
    ZKRef<ZKTextField> _tempoField;
};
