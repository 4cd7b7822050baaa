#pragma once

#include "Common/Application/Inspectors/SXNoteInspector.h"
#include "Common/Application/Inspectors/SXNotePitchFields.h"

class ZKNumberFormatter;

/// For the pitch tool: the note, how far it is from the middle of its key, and whether it glides into its neighbours.
class SXInspectorEditPitch : public SXNoteInspector {
    ZK_OBJECT(SXInspectorEditPitch, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return PitchKind; }
    void loadView() override;
    void installViewInView(ZKView* superview, ZKRect rect) override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    void showOneNote(SXMelodyNote* note);
    void showSeveralNotes();

    SXNotePitchFields _pitchFields;
    ZKRef<ZKTextField> _centOffsetField;
    ZKRef<ZKNumberFormatter> _centFormatter;
    ZKRef<ZKButton> _wantsTransitionButton; ///< null where there is no room for it
};

/// For the selection, and for tools that have no inspector of their own: it only tells which note is selected.
class SXInspectorEditSelect : public SXNoteInspector {
    ZK_OBJECT(SXInspectorEditSelect, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return SelectionKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

private:
    SXNotePitchFields _pitchFields;
};

/// For the transition tool: whether the selected notes glide into their neighbours.
class SXInspectorEditPitchTrans : public SXNoteInspector {
    ZK_OBJECT(SXInspectorEditPitchTrans, SXNoteInspector)
public:
    int32_t getInspectorKind() override { return PitchTransitionKind; }
    void loadView() override;
    void updateFromSelection(bool forced) override;

protected:
    bool sendValue(ZKAction* action) override;

private:
    ZKRef<ZKButton> _wantsTransitionButton;
};
