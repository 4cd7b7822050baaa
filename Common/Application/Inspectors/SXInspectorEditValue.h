#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"

class ZKNumberFormatter;
struct SXNoteValue;

/// A value of the selected notes, as the tool's row of SXNoteValue describes it. Of several notes it shows only how far
/// the pointer has changed them; what is typed changes all of them by as much.
class SXInspectorEditValue : public SXNoteInspector {
    ZK_OBJECT(SXInspectorEditValue, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return NoteValueKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;
    /// For the present selection. Without one note whose value is shown, "---" stands for what changes nothing.
    virtual void prepareFormatter(ZKNumberFormatter* formatter);

private:
    void describe(const SXNoteValue* value);

    const SXNoteValue* _value = nullptr; ///< that the field is made for
    ZKRef<ZKTextField> _field;
    ZKRef<ZKNumberFormatter> _formatter;
};

/// How much is left of a note's vibrato, or of its drift.
class SXInspectorEditPitchAlign : public SXInspectorEditValue {
    ZK_OBJECT(SXInspectorEditPitchAlign, SXInspectorEditValue)
public:
    int32_t getInspectorKind() override { return PitchAlignKind; }

protected:
    /// The value of one note is a part of the whole; that of several is a change.
    void prepareFormatter(ZKNumberFormatter* formatter) override;
};

class SXInspectorEditFormant : public SXInspectorEditValue {
    ZK_OBJECT(SXInspectorEditFormant, SXInspectorEditValue)
public:
    int32_t getInspectorKind() override { return FormantKind; }
};

class SXInspectorEditAmp : public SXInspectorEditValue {
    ZK_OBJECT(SXInspectorEditAmp, SXInspectorEditValue)
public:
    int32_t getInspectorKind() override { return AmplitudeKind; }
};

/// How fast a note begins.
class SXInspectorEditTimeHandle : public SXInspectorEditValue {
    ZK_OBJECT(SXInspectorEditTimeHandle, SXInspectorEditValue)
public:
    int32_t getInspectorKind() override { return TimeHandleKind; }

protected:
    void prepareFormatter(ZKNumberFormatter*) override {}
};

/// Separations have no value.
class SXInspectorEditSeparation : public SXNoteInspector {
    ZK_OBJECT(SXInspectorEditSeparation, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return SeparationKind; }
};
