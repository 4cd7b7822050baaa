#pragma once

#include "ZKAudio/UserInterface/ZKGenericAudioProcessorCtrl.h"

class ZKAudioVSTPlugIn;
class ZKVstPlugInView;

/// The editor of somebody else's effect: its own where it has one, else a row for each parameter. Below it the user
/// chooses, names, loads and saves its programs.
class ZKAudioProcessorVSTController : public ZKGenericAudioProcessorCtrl {
    ZK_OBJECT(ZKAudioProcessorVSTController, ZKGenericAudioProcessorCtrl)
public:
    void loadView() override;
    void installViewInView(ZKView* superview, ZKRect rect) override;
    void viewWillBeRemoved() override;
    void windowDidClose() override;
    void performAction(ZKAction* action) override;

private:
    static const ZKActionTable<ZKAudioProcessorVSTController>& getActions();
    ZKAudioVSTPlugIn* getPlugIn();
    void addProgramControls();
    ZKMenu* createFileMenu();
    void fillProgramMenu(ZKList* names);
    void checkProgram(int32_t index, bool isChecked);

    void renameProgram();
    void chooseProgram(int32_t index);
    void toggleReplacingMode(ZKMenuItem* item);
    void save(bool isBank);
    void load(bool isBank);
    void reloadProgramNames();

    ZKRef<ZKVstPlugInView> _plugInView; ///< while the effect's own editor is shown
    ZKRef<ZKTextField> _programNameField;
    ZKRef<ZKPullDownButton> _programButton;
};
