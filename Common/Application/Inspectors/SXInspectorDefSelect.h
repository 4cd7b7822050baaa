#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"
#include "Common/Application/Inspectors/SXNotePitchFields.h"

class ZKPopUpButton;

/// For the analysis of a sound: the selected note, how pitches are found again, and how the sound is cut into notes.
class SXInspectorDefSelect : public SXNoteInspector {
    ZK_OBJECT(SXInspectorDefSelect, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return DefinitionKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    void buildDetectionSwitches();
    void buildSeparationControls();
    void chooseSeparationMode(ZKAction* action);

    SXNotePitchFields _pitchFields;
    ZKRef<ZKButton> _emphasisSwitch;
    ZKRef<ZKButton> _roughnessSwitch;
    ZKRef<ZKTextField> _separationSensitivityField;
    ZKRef<ZKTextField> _silenceField;
    ZKRef<ZKPopUpButton> _separationModePopUp;
};

/// For finding pitches again in a note editor.
class SXInspectorDefRedetect : public SXNoteInspector {
    ZK_OBJECT(SXInspectorDefRedetect, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return RedetectionKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    SXNotePitchFields _pitchFields;
    ZKRef<ZKButton> _forcePitchSwitch;
    ZKRef<ZKButton> _roughnessSwitch;
};
