#pragma once

#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Common/UserInterface/Views/SXSavedTimeTrack.h"

/// Checks and corrects what the analysis of a recording has found: its notes, their pitches and places in the bars, and
/// the tone scale. Saving writes that beside the recording.
class SXDefEditorView : public SXEditorView, public SXSavedTimeTrack {
    ZK_OBJECT(SXDefEditorView, SXEditorView)
public:
    void initObject() override;
    void releaseObjects() override;

    /// The melody must have notes. The phrase takes over the recording's bars and tone scale.
    void setDefinitionMelody(SXMelody* melody);
    void saveMelodyDefinition();
    bool hasUnsavedDefinitionChanges();
    /// For settings that can't be undone.
    void setDefinitionChanged(bool isChanged) { _definitionChanged = isChanged; }

    int32_t getRepresentationMode() override { return DefinitionMode; }
    /// Asks whether to save.
    void removeAllRepresentations() override;
    SXTimeTrack* getSavedTimeTrack() override { return _savedTimeTrack; }

private:
    ZKRef<SXMelody> _melody;
    ZKRef<SXSourceWave> _sourceWave;
    ZKRef<SXTimeTrack> _savedTimeTrack;
    bool _definitionChanged = false;
};
