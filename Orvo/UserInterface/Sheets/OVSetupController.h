#pragma once

#include "Orvo/UserInterface/Sheets/OVSheetController.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroupDelegate.h"

class OVSoundbank;
class ZKControlMatrix;

/// The panel's settings: which soundbanks there are and in which order, whether the program follows the host's tempo,
/// the instrument's colour, and how the phrase browser shows phrases.
class OVSetupController : public OVSheetController, public ZKDisplayGroupDelegate {
    ZK_OBJECT(OVSetupController, OVSheetController)
public:
    void loadView() override;
    void breakResponderChain() override;
    void installViewInView(ZKView* superview, ZKRect rect) override;
    void viewWasInstalled() override;
    void viewWillBeRemoved() override;
    void handleNotification(ZKNotification* notification) override;
    bool validateAction(ZKString* actionName) override;

    /// Shows in all controls what holds now.
    void refresh();
    /// For a document with controls of the instrument's parameters, as the panel has them.
    void showParameterValue(int32_t index);
    void learnKeyZone();

    // -- Soundbanks

    /// ZKFilePath. Soundbanks with an agreement wait until the user has accepted it.
    void addSoundbankFiles(ZKList* filePaths);
    void performAddSoundbanks(ZKAction* action);
    void performDeleteSoundbanks(ZKAction* action);
    /// Finds soundbanks that have moved: all in the folder of the file that the user chooses.
    void performReassignSoundbanks(ZKAction* action);
    /// By the names of their files.
    void performSortSoundbanks(ZKAction* action);

    // -- The other controls

    void takeAutosyncTempo(ZKAction* action);
    void takeColor(ZKAction* action);
    void takeDisplayMode(ZKAction* action);

    // -- The table of soundbanks

    bool displayGroupShouldRemoveObjects(ZKDisplayGroup* group, ZKList* objects) override;
    void displayGroupDidRemoveObjects(ZKDisplayGroup* group, ZKList* objects) override;
    void displayGroupDidMoveObjects(ZKDisplayGroup* group, ZKList* objects, int32_t index) override;
    int32_t displayGroupValidateDrop(ZKDisplayGroup* group, ZKPasteboard* pasteboard, int32_t row,
                                     ZKTableView* tableView) override;
    bool displayGroupAcceptDrop(ZKDisplayGroup* group, ZKPasteboard* pasteboard, int32_t row,
                                ZKTableView* tableView) override;

private:
    void showSoundbanks(ZKAction* action);
    void fillColorPopUp();
    void selectNewSoundbanks();
    void addSoundbankFile(ZKFilePath* filePath);
    void addDroppedSoundbanks(ZKAction* action);
    void passToPanel(ZKAction* action);

    ZKRef<ZKControlMatrix> _valueMatrix;
    ZKRef<ZKControlMatrix> _targetMatrix;
    ZKRef<ZKControlMatrix> _keyZoneMatrix;
    ZKRef<ZKSwitchButton> _autosyncTempoButton;
    ZKRef<ZKPopUpButton> _colorPopUpButton;
    ZKRef<ZKPopUpButton> _displayModePopUpButton;
    ZKRef<ZKDisplayGroup> _soundBanks;
    ZKRef<ZKTableView> _soundBanksTableView;
    ZKRef<ZKList> _droppedFiles; ///< until the drag is over
};
