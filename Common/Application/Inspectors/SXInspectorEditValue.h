#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"

#include <optional>

class ZKNumberFormatter;

/// One value of the selected notes. Of several notes it shows only how far the pointer has changed them; what is typed
/// changes all of them by as much.
class SXInspectorEditValue : public SXNoteInspector {
    ZK_OBJECT(SXInspectorEditValue, SXNoteInspector)
public:
    void loadView() override;
    void updateFromSelection(bool forced) override;
    void releaseObjects() override;

protected:
    struct Texts {
        const char* toolTip;
        const char* actionName;
    };
    virtual Texts getTexts() { return {"", ""}; }
    virtual ZKRef<ZKNumberFormatter> newFormatter() { return nullptr; }
    /// Whether the tool changes this value.
    virtual bool isForTool(int32_t tool) { return true; }
    virtual float getValueOfNote(SXMelodyNote* note) { return 0; }
    /// How the notes were changed by a pointer that rose so far.
    virtual float getDraggedValue(float cents) { return 0; }
    /// What changes nothing. Shown as "---" where there is no value.
    virtual float getNeutralValue() { return 1; }
    virtual bool hidesNeutralValue() { return true; }

    bool sendValue(ZKAction* action) override;
    ZKNumberFormatter* getFormatter() const { return _formatter; }

private:
    ZKRef<ZKTextField> _field;
    ZKRef<ZKNumberFormatter> _formatter;
};

/// How much is left of a note's vibrato, or of its drift.
class SXInspectorEditPitchAlign : public SXInspectorEditValue {
    ZK_OBJECT(SXInspectorEditPitchAlign, SXInspectorEditValue)
public:
    int32_t getInspectorKind() override { return PitchAlignKind; }
    void updateFromSelection(bool forced) override;

protected:
    Texts getTexts() override { return {"Selected Notes Pitch Alignment", "SXTakePitchAlignmentAction"}; }
    ZKRef<ZKNumberFormatter> newFormatter() override;
    float getValueOfNote(SXMelodyNote* note) override;
    float getDraggedValue(float cents) override { return cents * 0.005f; }
    float getNeutralValue() override { return hasSelectedNotes() ? 0 : 1; }
};

class SXInspectorEditFormant : public SXInspectorEditValue {
    ZK_OBJECT(SXInspectorEditFormant, SXInspectorEditValue)
public:
    int32_t getInspectorKind() override { return FormantKind; }

protected:
    Texts getTexts() override { return {"Selected Notes Formant Offset", "SXTakeFormantOffsetAction"}; }
    ZKRef<ZKNumberFormatter> newFormatter() override;
    bool isForTool(int32_t tool) override;
    float getValueOfNote(SXMelodyNote* note) override;
    float getDraggedValue(float cents) override;
};

class SXInspectorEditAmp : public SXInspectorEditValue {
    ZK_OBJECT(SXInspectorEditAmp, SXInspectorEditValue)
public:
    int32_t getInspectorKind() override { return AmplitudeKind; }

protected:
    Texts getTexts() override { return {"Selected Notes Amplitude Offset", "SXTakeAmpOffsetAction"}; }
    ZKRef<ZKNumberFormatter> newFormatter() override;
    bool isForTool(int32_t tool) override;
    float getValueOfNote(SXMelodyNote* note) override;
    float getDraggedValue(float cents) override;
};

/// How fast a note begins.
class SXInspectorEditTimeHandle : public SXInspectorEditValue {
    ZK_OBJECT(SXInspectorEditTimeHandle, SXInspectorEditValue)
public:
    int32_t getInspectorKind() override { return TimeHandleKind; }

protected:
    Texts getTexts() override { return {"Selected Notes Attack Modification", "SXTakeSpeedAngleOffsetAction"}; }
    ZKRef<ZKNumberFormatter> newFormatter() override;
    float getValueOfNote(SXMelodyNote* note) override;
    float getNeutralValue() override { return 0; }
    bool hidesNeutralValue() override { return false; }
};

/// Separations have no value.
class SXInspectorEditSeparation : public SXNoteInspector {
    ZK_OBJECT(SXInspectorEditSeparation, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return SeparationKind; }
};
