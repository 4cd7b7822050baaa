#pragma once

#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/SXNoteTool.h"

class SXArrangement;
class SXEditorView;
class SXMelody;
class SXMelodyNote;
class SXNotePitchFields;
class ZKButton;
class ZKControl;
class ZKFormatter;
class ZKLabel;
class ZKTextField;

/// What the inspectors of a note editor have in common: how they make their controls, and how they send values. Actions
/// that an inspector doesn't know go on to its editor.
class SXNoteInspector : public SXInspector {
    ZK_OBJECT(SXNoteInspector, SXInspector)
public:
    void performAction(ZKAction* action) override;

protected:
    /// Sends the value of one of its own controls. False for any other action.
    virtual bool sendValue(ZKAction* action) { return false; }
    void send(ZKAction* action, float value, ZKObject* object = nullptr);
    /// Whole numbers come as that and a half, so that they stay what they are however they are rounded.
    void sendChoice(ZKAction* action, int32_t choice) { send(action, static_cast<float>(choice) + 0.5f); }
    static bool isNamed(ZKAction* action, const char* name);

    // -- The editor

    /// Null where it stands beside another kind of view.
    SXEditorView* getEditor();
    /// Null where nothing can be selected.
    ZKList* getSelectedNotes();
    SXMelodyNote* getOnlySelectedNote();
    bool hasSelectedNotes();
    SXNoteTool getTool();
    SXMelody* getMelody();
    SXArrangement* getArrangement();

    // -- Controls. Texts are looked up in the table.

    template <class Control>
    ZKRef<Control> addControl(ZKRect frame, ZKString* toolTip, const char* actionName);
    /// One whose value may be typed, or dragged up and down.
    ZKRef<ZKTextField> addField(ZKRect frame, ZKString* toolTip, const char* actionName, ZKFormatter* formatter);
    ZKRef<ZKButton> addSwitch(ZKRect frame, ZKString* title, ZKString* toolTip, const char* actionName);
    ZKRef<ZKLabel> addLabel(ZKRect frame, ZKString* title, int32_t textAlignment);
    /// They tell the pitch of the selected note, for tools that don't change it.
    SXNotePitchFields addPitchTexts(const char* table);
    /// Whether the selected notes glide into their neighbours, as a switch shows it.
    void showTransition(ZKButton* button);
    void resizeView(float width, float height);
};
