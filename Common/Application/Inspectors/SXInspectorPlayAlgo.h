#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"

class SXPlayAlgorithmParams;
class ZKMatrixController;
class ZKSlider;

/// How the selected notes are played back, or all of them: as they were recorded, or resynthesized for their kind of
/// sound. Where they differ, nothing is chosen.
class SXInspectorPlayAlgo : public SXNoteInspector {
    ZK_OBJECT(SXInspectorPlayAlgo, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return PlayAlgorithmKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;
    void breakResponderChain() override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    struct Choice {
        const char* title;
        const char* toolTip;
        ZKRect frame;
    };
    ZKRef<ZKMatrixController> newMatrix(const char* actionName, const Choice& first, const Choice& second);
    void nameMaterials(const char* first, const char* second);
    void showMelodicControls(SXPlayAlgorithmParams* common);
    void hideMelodicControls();
    void show(ZKView* view);

    ZKRef<ZKMatrixController> _playbackModeMatrix;
    ZKRef<ZKMatrixController> _timeModeMatrix;
    ZKRef<ZKMatrixController> _algorithmMatrix;
    ZKRef<ZKSlider> _formantCorrectionSlider;
    ZKRef<ZKLabel> _formantCorrectionLabel;
    ZKRef<ZKLabel> _periodMultipleLabel;
    ZKRef<ZKTextField> _periodMultipleField;

    // What the user saw last: changes are sent, since the notes may differ.
    bool _isPlain = false;
    float _lastFormantCorrection = 0;
    int32_t _lastPeriodMultiple = 1;
};
