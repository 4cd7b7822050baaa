#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"

class ZKPopUpButton;

/// For the time tools: the track whose timing others follow when they are quantized.
class SXInspectorEditTime : public SXNoteInspector {
    ZK_OBJECT(SXInspectorEditTime, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return TimeKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;
    void listTracks();

private:
    ZKRef<ZKPopUpButton> _quantizeMasterPopUp; ///< null where notes can't be edited
};

/// For the quantize tool: the same, and how much the selected notes are quantized.
class SXInspectorEditQuant : public SXInspectorEditTime {
    ZK_OBJECT(SXInspectorEditQuant, SXInspectorEditTime)
public:
    int32_t getInspectorKind() override { return QuantizeKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    ZKRef<ZKTextField> _quantizeAmountField;
};
