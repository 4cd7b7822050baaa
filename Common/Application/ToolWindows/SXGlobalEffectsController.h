#pragma once

#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

class SXArrangement;
class SXMelody;
class ZKPopUpButton;

/// Transposes the current arrangement while it plays, moves its formants and changes its speed, and leaves the notes as
/// they are; or does the first two with the selected track. The offsets can be written into the notes.
class SXGlobalEffectsController : public ZKWindowController {
    ZK_OBJECT(SXGlobalEffectsController, ZKWindowController)
public:
    static SXGlobalEffectsController* getSharedController();

    void showPanel();
    // What its controls show. They do nothing without a window; the arrangement may be null.
    void updateFromArrangement(SXArrangement* arrangement);
    void refreshFromCurrentArrangement();
    void updateTempoField(SXArrangement* arrangement);

    void openWindow() override;
    void breakResponderChain() override;
    void performAction(ZKAction* action) override;
    void handleNotification(ZKNotification* notification) override;

private:
    static const ZKActionTable<SXGlobalEffectsController>& getActions();
    struct Row;
    /// Of a step of undo.
    struct Titles {
        const char* forAll;
        const char* forTrack;
    };

    template <class Control>
    ZKRef<Control> addControl(ZKRect frame, const char* title, const char* actionName);
    void addRow(const Row& row);
    void showTrack(SXMelody* melody);
    void showArrangement(SXArrangement* arrangement);
    void setDisplayMode(bool isTrackMode);

    void takePitch(float ratio, Titles titles);
    void takeFormant(float ratio, Titles titles);
    void takeGlobalsSwitch();
    void fixOffsets();
    /// Names the user's step, and shows what has come of it.
    void finishEdit(const char* title);

    ZKRef<ZKTextField> _pitchField;
    ZKRef<ZKTextField> _formantField;
    ZKRef<ZKTextField> _tempoField;
    ZKRef<ZKButton> _fixButton;
    ZKRef<ZKButton> _pitchResetButton;
    ZKRef<ZKButton> _formantResetButton;
    ZKRef<ZKButton> _tempoResetButton;
    ZKRef<ZKSwitchButton> _globalsSwitch; ///< only for a track
    ZKRef<ZKPopUpButton> _displayModePopUp;
    bool _isTrackMode = false;
};
