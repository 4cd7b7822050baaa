#pragma once

#include "ZKUserInterface/Controllers/ZKDisplayGroupDelegate.h"
#include "ZKUserInterface/Windows/ZKViewController.h"

class OVProcessorController;
class ZKControlMatrix;

/// The panel's settings, as a sheet over it: which soundbanks there are and in which order, whether the program follows
/// the host's tempo, the panel's colour, and how the phrase browser shows phrases.
class OVSetupController : public ZKViewController, public ZKDisplayGroupDelegate {
    ZK_OBJECT(OVSetupController, ZKViewController)
public:
    /// Retained: the panel takes itself away here when its view goes.
    void setProcessorController(OVProcessorController* controller);

    void loadView() override;
    void installViewInView(ZKView* superview, ZKRect rect) override;
    bool validateAction(ZKString* actionName) override;

    /// Shows in all controls what holds now.
    void refresh();
    /// For a document with controls of the instrument's parameters, as the panel has them.
    void showParameterValue(int32_t index);
    void learnKeyZone();

    // -- Soundbanks

    /// ZKFilePath. Those with an agreement wait until the user has accepted it.
    void addSoundbankFiles(ZKList* filePaths);
    void performAddSoundbanks(ZKAction* action);
    void performDeleteSoundbanks(ZKAction* action);
    /// Finds soundbanks that have moved: all in the folder of a file that the user chooses.
    void performReassignSoundbanks(ZKAction* action);
    /// By the names of their files.
    void performSortSoundbanks(ZKAction* action);

    // -- The other controls

    void takeAutosyncTempo(ZKAction* action);
    void takeColor(ZKAction* action);
    void takeDisplayMode(ZKAction* action);
    void closeSheet(ZKAction* action);

    // -- The table of soundbanks

    bool displayGroupShouldRemoveObjects(ZKDisplayGroup* group, ZKList* objects) override;
    void displayGroupDidRemoveObjects(ZKDisplayGroup* group, ZKList* objects) override;
    void displayGroupDidMoveObjects(ZKDisplayGroup* group, ZKList* objects, int32_t index) override;
    int32_t displayGroupValidateDrop(ZKDisplayGroup* group, ZKPasteboard* pasteboard, int32_t row,
                                     ZKTableView* tableView) override;
    bool displayGroupAcceptDrop(ZKDisplayGroup* group, ZKPasteboard* pasteboard, int32_t row,
                                ZKTableView* tableView) override;

private:
    ZKRef<ZKControlMatrix> _valueMatrix;
    ZKRef<ZKControlMatrix> _targetMatrix;
    ZKRef<ZKControlMatrix> _keyZoneMatrix;
    ZKRef<ZKSwitchButton> _autosyncTempoButton;
    ZKRef<ZKPopUpButton> _colorPopUpButton;
    ZKRef<ZKPopUpButton> _displayModePopUpButton;
    ZKRef<ZKDisplayGroup> _soundBanks;
    ZKRef<ZKTableView> _soundBanksTableView;
    ZKRef<OVProcessorController> _processorController;
};
