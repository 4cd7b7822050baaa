#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"

class ZKPopUpButton;

/// For the analysis of a sound: which notes of which scale its pitches belong to.
class SXInspectorDefPitchAssign : public SXNoteInspector {
    ZK_OBJECT(SXInspectorDefPitchAssign, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return DefinitionAssignmentKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    void addActionMenu();
    void addScaleControls();

    ZKRef<ZKTextField> _snapRangeField;
    ZKRef<ZKPopUpButton> _baseNotePopUp;
    ZKRef<ZKPopUpButton> _scaleTypePopUp;
    ZKRef<ZKTextField> _tuningOffsetField;
};

/// For the analysis of a sound: whether its notes glide into their neighbours, and a way to hear that.
class SXInspectorDefPitchTrans : public SXNoteInspector {
    ZK_OBJECT(SXInspectorDefPitchTrans, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return DefinitionTransitionKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    ZKRef<ZKButton> _wantsTransitionButton;
};

/// Empty, for the tools of a definition window that have nothing to choose.
class SXInspectorDefToneScale : public SXNoteInspector {
    ZK_OBJECT(SXInspectorDefToneScale, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return DefinitionToneScaleKind; }
};
